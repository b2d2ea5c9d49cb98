import { DAY_MS } from "../../../shared/day-ms";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { countOverdue, isDeadline, OVERDUE_MS } from "./counts";
import type { Scope } from "./scope";

type CalendarEvent = Doc<"matterCalendarEvents">;

/** So few matters are asked one by one; for more, the whole firm is asked at once. */
const FEW_MATTERS = 50;

export const isOverdue = (event: CalendarEvent, today: number) => isDeadline(event) && event.startAt < today;

/** The dates on the caller's open matters, the earliest first. */
export async function eventsBetween(ctx: QueryCtx, scope: Scope, from: number, to: number): Promise<CalendarEvent[]> {
  const { organization, wholeFirmId, own, shared, matters } = scope;
  const isFew = !wholeFirmId && own.length <= FEW_MATTERS;
  const events = await eventsOf(ctx, isFew ? matters : shared, from, to);
  if (organization && !isFew) {
    const ofFirm = await ctx.db
      .query("matterCalendarEvents")
      .withIndex("by_org", (q) => q.eq("organizationId", organization._id).gte("startAt", from).lt("startAt", to))
      .collect();
    events.push(...(await scope.onOpenMatters(ofFirm)));
  }
  return events.sort((a, b) => a.startAt - b.startAt);
}

/** The dates of the week that `today`, a calendar day, lies in, and how many deadlines had passed before it. */
export async function weekOf(ctx: QueryCtx, scope: Scope, today: number) {
  const { wholeFirmId, shared } = scope;
  const monday = mondayOf(today);
  const nextMonday = monday + 7 * DAY_MS;
  if (!wholeFirmId) {
    const events = await eventsBetween(ctx, scope, today - OVERDUE_MS, nextMonday);
    return {
      events: events.filter(({ startAt }) => startAt >= monday),
      overdue: events.filter((event) => isOverdue(event, today)).length,
    };
  }
  const elsewhere = (await eventsOf(ctx, shared, today - OVERDUE_MS, today)).filter(isDeadline);
  return {
    events: await eventsBetween(ctx, scope, monday, nextMonday),
    overdue: (await countOverdue(ctx, wholeFirmId, today)) + elsewhere.length,
  };
}

export const mondayOf = (day: number) => day - ((new Date(day).getUTCDay() + 6) % 7) * DAY_MS;

async function eventsOf(ctx: QueryCtx, matters: Doc<"projects">[], from: number, to: number): Promise<CalendarEvent[]> {
  const found = matters.map((matter) =>
    ctx.db
      .query("matterCalendarEvents")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id).gte("startAt", from).lt("startAt", to))
      .collect(),
  );
  return (await Promise.all(found)).flat();
}
