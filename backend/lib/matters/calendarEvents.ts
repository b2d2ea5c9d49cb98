/** Dates come onto calendars, are closed and leave them only here, so that what Today counts of them stays right. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { invalid } from "../errors";
import { refuseLongRemark } from "../mutation";
import { createRowReader } from "../rowsWithRoom";
import { recordEvent } from "../today/counts";
import { audit } from "../writeAudit";

type CalendarEvent = Doc<"matterCalendarEvents">;

const MOST_DATES = 1000;
/**
 * In bytes, which are some thousand dates. Today reads those of all the firm's matters at once: the dates of one must
 * leave room for the deadlines of the others.
 */
const ROOM_OF_MATTER = 1_000_000;

/** A matter's dates, the earliest first. Of too many, those that are long past are left out. */
export async function newestDates(ctx: QueryCtx, matterId: Id<"projects">): Promise<CalendarEvent[]> {
  return (await createRowReader()(datesOf(ctx, matterId).order("desc"), MOST_DATES)).reverse();
}

const datesOf = (ctx: QueryCtx, matterId: Id<"projects">) =>
  ctx.db.query("matterCalendarEvents").withIndex("by_matter", (q) => q.eq("matterId", matterId));

type NewEvent = Omit<CalendarEvent, "_id" | "_creationTime">;

export const addEvent = (ctx: MutationCtx, event: NewEvent): Promise<void> => addEvents(ctx, event.matterId, [event]);

/** Of one matter, whose calendar is read once for all of them. */
export async function addEvents(ctx: MutationCtx, matterId: Id<"projects">, events: NewEvent[]): Promise<void> {
  const read = createRowReader(ROOM_OF_MATTER);
  await read(datesOf(ctx, matterId));
  if (read.isFull()) invalid("This calendar is full. Remove dates that nobody needs any more.");
  for (const event of events) {
    refuseLongRemark(event.description);
    await ctx.db.insert("matterCalendarEvents", event);
    await recordEvent(ctx, event, 1);
  }
}

/** Marks a deadline as met or not needed; without `closed` it is open again. The log tells who took it off the lists. */
export async function closeEvent(
  ctx: MutationCtx,
  event: CalendarEvent,
  closed: CalendarEvent["closed"],
): Promise<void> {
  if (closed === event.closed) return;
  await recordEvent(ctx, event, -1);
  await ctx.db.patch(event._id, { closed });
  await recordEvent(ctx, { ...event, closed }, 1);
  const { matterId, title } = event;
  await audit(ctx, { action: "matter.deadline_status", matterId, metadata: { title, closed } });
}

export async function removeEvent(ctx: MutationCtx, event: CalendarEvent): Promise<void> {
  await ctx.db.delete(event._id);
  await recordEvent(ctx, event, -1);
}
