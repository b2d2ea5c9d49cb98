/** Dates come onto calendars and leave them only here, so that what Today counts of them stays right. */
import type { Doc } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { recordEvent } from "./today/counts";

type CalendarEvent = Doc<"matterCalendarEvents">;

export async function addEvent(ctx: MutationCtx, event: Omit<CalendarEvent, "_id" | "_creationTime">): Promise<void> {
  await ctx.db.insert("matterCalendarEvents", event);
  await recordEvent(ctx, event, 1);
}

export async function removeEvent(ctx: MutationCtx, event: CalendarEvent): Promise<void> {
  await ctx.db.delete(event._id);
  await recordEvent(ctx, event, -1);
}
