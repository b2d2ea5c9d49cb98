/** Which dates Today shows: those of this week, and deadlines that were missed. */
import { DAY_MS } from "../../../shared/day-ms";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { createRowReader, type RowReader, WHOLE_ANSWER } from "../rowsWithRoom";
import type { Scope } from "./callersMatters";
import { countByDay, countDays } from "./counts";
import { isDeadline, isPending, OVERDUE_MS } from "./deadlines";

type CalendarEvent = Doc<"matterCalendarEvents">;
type Span = { from: number; to: number };

/** So few matters are asked one by one; for more, the whole firm is asked at once. */
const FEW_MATTERS = 50;
/** An import may bring thousands at once; the newest are looked at. */
const MOST_NEW_LIMITATIONS = 500;
/** A page shows no more of the days around today. */
const FEW_A_DAY = 3;

export const isOverdue = (event: CalendarEvent, today: number) => isDeadline(event) && event.startAt < today;

/**
 * The deadlines that still count as missed on `today`, a calendar day, although they lie further back than others: a
 * limitation date that had long passed when the incident was entered. Somebody has to hear that the claim may be lost.
 */
export async function lateFromTheStart(
  ctx: QueryCtx,
  scope: Scope,
  today: number,
  read: RowReader,
): Promise<CalendarEvent[]> {
  const { organization } = scope;
  const since = today - OVERDUE_MS;
  const ofFirm = organization
    ? await read(
        ctx.db
          .query("matterCalendarEvents")
          .withIndex("by_org_type", (q) =>
            q
              .eq("organizationId", organization._id)
              .eq("eventType", "statute_of_limitations")
              .gte("_creationTime", since),
          )
          .order("desc"),
        MOST_NEW_LIMITATIONS,
      )
    : [];
  const late = await scope.onOpenMatters(ofFirm.filter((event) => isLate(event, since)));
  return late.sort(byDate);
}

const isLate = ({ eventType, startAt, closed, _creationTime }: CalendarEvent, since: number) =>
  eventType === "statute_of_limitations" && !closed && startAt < since && _creationTime >= since;

const byDate = (a: CalendarEvent, b: CalendarEvent) => a.startAt - b.startAt;

/**
 * The dates on matters that other firms share with the caller, and those that still count as missed. To be asked last:
 * whatever others write there, the caller's own deadlines have been read.
 */
export async function datesOfOthers(
  ctx: QueryCtx,
  { shared }: Scope,
  { today, to }: { today: number; to: number },
  read: RowReader,
) {
  const since = today - OVERDUE_MS;
  const coming = await eventsOf(ctx, shared, { from: today, to }, read);
  const past = await eventsOf(ctx, shared, { from: since, to: today }, read);
  const late = await eventsOf(ctx, shared, { from: 0, to: since }, read);
  return { dates: [...past, ...coming].sort(byDate), late: late.filter((event) => isLate(event, since)) };
}

/** The dates on the organisation's open matters, the earliest first, as many as there is room for. */
export async function eventsBetween(
  ctx: QueryCtx,
  scope: Scope,
  { from, to }: Span,
  read: RowReader,
): Promise<CalendarEvent[]> {
  const { organization, wholeFirmId, own, shared, matters } = scope;
  const isFew = !wholeFirmId && own.length <= FEW_MATTERS;
  const ofFirm = isFew ? matters.filter((matter) => !shared.includes(matter)) : [];
  const events = await eventsOf(ctx, ofFirm, { from, to }, read);
  if (organization && !isFew) {
    const ofFirm = await read(
      ctx.db
        .query("matterCalendarEvents")
        .withIndex("by_org", (q) => q.eq("organizationId", organization._id).gte("startAt", from).lt("startAt", to)),
    );
    events.push(...(await scope.onOpenMatters(ofFirm.filter(isPending))));
  }
  return events.sort(byDate);
}

/**
 * The dates of the week that `today`, a calendar day, lies in, its deadlines, and the day of the next one after it: on a
 * Saturday hardly anything is due "this week", and the filing on Tuesday is what matters. In a whole firm's week the other days
 * hold hundreds, of which a page shows a few: of each day that has more, `unlisted` says how many. With `isCut` there
 * are more dates than could be read, and what is to come was read first.
 */
export async function weekOf(ctx: QueryCtx, scope: Scope, today: number) {
  const { wholeFirmId } = scope;
  const monday = mondayOf(today);
  const nextMonday = monday + 7 * DAY_MS;
  const from = today - OVERDUE_MS;
  const to = today + 7 * DAY_MS;
  const read = createRowReader(WHOLE_ANSWER);
  const known: CalendarEvent[] = [];
  if (!wholeFirmId) {
    known.push(...(await eventsBetween(ctx, scope, { from: today, to }, read)));
    known.push(...(await eventsBetween(ctx, scope, { from, to: today }, read)));
  }
  const listed = wholeFirmId ? await firstOfEachDay(ctx, scope, wholeFirmId, today, read) : [];
  const ofFirm = wholeFirmId ? await countDays(ctx, wholeFirmId, { from, to }, scope.readOpen, read) : [];
  const late = await lateFromTheStart(ctx, scope, today, read);
  const ofOthers = await datesOfOthers(ctx, scope, { today, to }, read);
  known.push(...ofOthers.dates);
  late.push(...ofOthers.late);
  const days = [...countByDay(known), ...ofFirm];
  const deadlinesOf = (within: (day: number) => boolean) =>
    days.reduce((sum, { day, deadlines }) => sum + (within(day) ? deadlines : 0), 0);
  return {
    events: [...known.filter(({ startAt }) => startAt >= monday && startAt < nextMonday), ...listed],
    unlisted: ofFirm
      .filter(({ day, dates }) => day >= monday && day < nextMonday && day !== today && dates > FEW_A_DAY)
      .map(({ day, dates }) => ({ day, count: dates - FEW_A_DAY })),
    deadlines: deadlinesOf((day) => day >= today && day < nextMonday),
    nextDeadline: days
      .filter(({ day, deadlines }) => day >= nextMonday && deadlines > 0)
      .reduce<number | undefined>((first, { day }) => Math.min(first ?? day, day), undefined),
    overdue: deadlinesOf((day) => day < today) + late.length,
    isCut: read.isFull(),
  };
}

/** Of the firm's week all of today's dates, and the first few of each other day. */
async function firstOfEachDay(ctx: QueryCtx, scope: Scope, firm: Id<"organizations">, today: number, read: RowReader) {
  const week = Array.from({ length: 7 }, (_, place) => mondayOf(today) + place * DAY_MS);
  const listed = week.map(async (day) => {
    const ofDay = ctx.db.query("matterCalendarEvents").withIndex("by_org", (q) =>
      q
        .eq("organizationId", firm)
        .gte("startAt", day)
        .lt("startAt", day + DAY_MS),
    );
    if (day === today) return scope.onOpenMatters((await read(ofDay)).filter(isPending));
    const first: CalendarEvent[] = [];
    for await (const event of read.each(ofDay)) {
      if (!isPending(event)) continue;
      first.push(...(await scope.onOpenMatters([event])));
      if (first.length === FEW_A_DAY) break;
    }
    return first;
  });
  return (await Promise.all(listed)).flat();
}

export const mondayOf = (day: number) => day - ((new Date(day).getUTCDay() + 6) % 7) * DAY_MS;

async function eventsOf(
  ctx: QueryCtx,
  matters: Doc<"projects">[],
  { from, to }: Span,
  read: RowReader,
): Promise<CalendarEvent[]> {
  const found = matters.map((matter) =>
    read(
      ctx.db
        .query("matterCalendarEvents")
        .withIndex("by_matter", (q) => q.eq("matterId", matter._id).gte("startAt", from).lt("startAt", to)),
    ),
  );
  return (await Promise.all(found)).flat().filter(isPending);
}
