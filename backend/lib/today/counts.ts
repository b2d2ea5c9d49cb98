/** What Today counts in a whole firm. The numbers are kept where they change: its owner would read thousands of rows for each. */
import { DAY_MS } from "../../../shared/day-ms";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { createRowReader, type RowReader, WHOLE_ANSWER } from "../rowsWithRoom";
import { isDeadline, isPending, OVERDUE_MS } from "./deadlines";
import { isOpen, openMatters } from "./matters";

type Firm = Id<"organizations">;
type CalendarEvent = Doc<"matterCalendarEvents">;
type Change = 1 | -1;
type DayCount = { day: number; deadlines: number; dates: number };

/** The nightly count reaches to the end of the week, whatever day it is where the firm is, and should a night fail. */
const AHEAD_MS = 10 * DAY_MS;
/** A draft with many places to review is a large row. */
const DRAFTS_AT_ONCE = 1000;

const dayOf = ({ startAt }: Pick<CalendarEvent, "startAt">) => Math.floor(startAt / DAY_MS) * DAY_MS;

// Reading

export async function countOpenMatters(ctx: QueryCtx, firm: Firm, readOpen: ReadOpen): Promise<number> {
  return (await findCounts(ctx, firm))?.count ?? (await readOpen()).size;
}

export async function countDrafts(ctx: QueryCtx, firm: Firm, readOpen: ReadOpen): Promise<number> {
  return (await findCounts(ctx, firm))?.drafts ?? (await draftsAfter(ctx, firm, 0, await readOpen())).count;
}

/** The firm's drafts that came after that moment, as many as one transaction should read. */
async function draftsAfter(
  ctx: QueryCtx,
  firm: Firm,
  after: number,
  open: OpenIds,
): Promise<{ count: number; last?: number }> {
  const papers = await ctx.db
    .query("documents")
    .withIndex("by_org_source", (q) =>
      q.eq("organizationId", firm).eq("source", "generated").gt("_creationTime", after),
    )
    .take(DRAFTS_AT_ONCE);
  const { length: count } = papers.filter(isDraft).filter(isOn(open));
  return { count, last: papers.length === DRAFTS_AT_ONCE ? papers.at(-1)?._creationTime : undefined };
}

/** How many dates, and deadlines among them, lie on each calendar day for the firm's open matters. */
export async function countDays(
  ctx: QueryCtx,
  firm: Firm,
  { from, to }: { from: number; to: number },
  readOpen: ReadOpen,
  read: RowReader,
): Promise<DayCount[]> {
  const known = (await storedDays(ctx, firm, from, to)).flatMap(({ day, count, dates }) =>
    dates === undefined ? [] : { day, deadlines: count, dates },
  );
  if (known.length === (to - from) / DAY_MS) return known;
  const days = new Set(known.map(({ day }) => day));
  let first = from;
  while (days.has(first)) first += DAY_MS;
  const others = (await readDates(ctx, firm, { from: first, to }, await readOpen(), read)).filter(
    (event) => !days.has(dayOf(event)),
  );
  return [...known, ...countByDay(others)];
}

export function countByDay(events: CalendarEvent[]): DayCount[] {
  const days = new Map<number, DayCount>();
  for (const event of events) {
    const day = dayOf(event);
    const { deadlines, dates } = days.get(day) ?? { deadlines: 0, dates: 0 };
    days.set(day, { day, deadlines: deadlines + Number(isDeadline(event)), dates: dates + 1 });
  }
  return [...days.values()];
}

// Keeping them right

/** To be called with every change of a matter's state, with the state before and after. */
export async function recordMatterState(
  ctx: MutationCtx,
  { _id: matterId, organizationId: firm }: Pick<Doc<"projects">, "_id" | "organizationId">,
  before: Doc<"projects">["status"] | undefined,
  after: Doc<"projects">["status"] | undefined,
): Promise<void> {
  if (isOpen(before) === isOpen(after)) return;
  const change = isOpen(after) ? 1 : -1;
  const events = await ctx.db
    .query("matterCalendarEvents")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();
  for (const event of events) await addDate(ctx, event, change);
  const counts = await findCounts(ctx, firm);
  if (!counts) return;
  const papers = await ctx.db
    .query("documents")
    .withIndex("by_matter_source", (q) => q.eq("matterId", matterId).eq("source", "generated"))
    .take(DRAFTS_AT_ONCE);
  if (papers.length === DRAFTS_AT_ONCE) {
    await ctx.scheduler.runAfter(0, internal.firmCounts.recount, { organizationId: firm });
  }
  await ctx.db.patch(counts._id, {
    count: counts.count + change,
    drafts: counts.drafts === undefined ? undefined : counts.drafts + change * papers.filter(isDraft).length,
  });
}

/** To be called when a document comes into use (1) or goes out of it (-1). */
export async function recordDocument(
  ctx: MutationCtx,
  document: Pick<Doc<"documents">, "organizationId" | "matterId" | "source">,
  change: Change,
): Promise<void> {
  if (document.source !== "generated" || !(await isOnOpenMatter(ctx, document))) return;
  const counts = await findCounts(ctx, document.organizationId);
  if (counts?.drafts !== undefined) await ctx.db.patch(counts._id, { drafts: counts.drafts + change });
}

/** To be called when a date comes onto a calendar (1) or leaves it (-1). */
export async function recordEvent(
  ctx: MutationCtx,
  event: Omit<CalendarEvent, "_id" | "_creationTime">,
  change: Change,
): Promise<void> {
  if (await isOnOpenMatter(ctx, event)) await addDate(ctx, event, change);
}

async function addDate(ctx: MutationCtx, event: Parameters<typeof recordEvent>[1], change: Change): Promise<void> {
  if (event.closed) return;
  const day = dayOf(event);
  const [stored] = await storedDays(ctx, event.organizationId, day, day + DAY_MS);
  if (!stored) return;
  await ctx.db.patch(stored._id, {
    count: stored.count + (isDeadline(event) ? change : 0),
    dates: stored.dates === undefined ? undefined : stored.dates + change,
  });
}

/** How far a new count of the firm's drafts has come. */
export type SoFar = { drafts: number; after: number };

/** Counts anew, the drafts in steps: answers where to go on, or nothing when all is stored. */
export async function storeCounts(ctx: MutationCtx, firm: Firm, soFar: SoFar): Promise<SoFar | undefined> {
  const open = new Set((await openMatters(ctx, firm)).map(({ _id }) => _id));
  const { count, last } = await draftsAfter(ctx, firm, soFar.after, open);
  const drafts = soFar.drafts + count;
  if (last) return { drafts, after: last };
  const counts = { count: open.size, drafts };
  const stored = await findCounts(ctx, firm);
  if (!stored) await ctx.db.insert("openMatterCounts", { organizationId: firm, ...counts });
  else if (stored.count !== counts.count || stored.drafts !== counts.drafts) await ctx.db.patch(stored._id, counts);
  await storeDays(ctx, firm, open);
  return undefined;
}

async function storeDays(ctx: MutationCtx, firm: Firm, open: OpenIds): Promise<void> {
  const today = Math.floor(Date.now() / DAY_MS) * DAY_MS;
  const from = today - OVERDUE_MS - DAY_MS;
  const to = today + AHEAD_MS;
  for (const { _id } of await storedDays(ctx, firm, 0, from)) await ctx.db.delete(_id);
  const known = new Map((await storedDays(ctx, firm, from, to)).map((row) => [row.day, row]));
  const read = createRowReader(WHOLE_ANSWER);
  const events = await readDates(ctx, firm, { from, to }, open, read);
  const counted = new Map(countByDay(events).map((row) => [row.day, row]));
  // Where there was no room for all of them, the days behind keep what was counted with each change.
  const end = read.isFull() ? Math.max(from, ...counted.keys()) : to;
  for (let day = from; day < end; day += DAY_MS) {
    const { deadlines: count, dates } = counted.get(day) ?? { deadlines: 0, dates: 0 };
    const row = known.get(day);
    if (!row) await ctx.db.insert("deadlineDays", { organizationId: firm, day, count, dates });
    else if (row.count !== count || row.dates !== dates) await ctx.db.patch(row._id, { count, dates });
  }
}

// The rows themselves

const findCounts = (ctx: QueryCtx, firm: Firm) =>
  ctx.db
    .query("openMatterCounts")
    .withIndex("by_org", (q) => q.eq("organizationId", firm))
    .first();

const storedDays = (ctx: QueryCtx, firm: Firm, from: number, to: number) =>
  ctx.db
    .query("deadlineDays")
    .withIndex("by_org_day", (q) => q.eq("organizationId", firm).gte("day", from).lt("day", to))
    .collect();

async function readDates(
  ctx: QueryCtx,
  firm: Firm,
  { from, to }: { from: number; to: number },
  open: OpenIds,
  read: RowReader,
): Promise<CalendarEvent[]> {
  const events = await read(
    ctx.db
      .query("matterCalendarEvents")
      .withIndex("by_org", (q) => q.eq("organizationId", firm).gte("startAt", from).lt("startAt", to)),
  );
  return events.filter(isPending).filter(isOn(open));
}

type OfMatter = { matterId?: Id<"projects"> };
type OpenIds = { size: number; has(matterId: Id<"projects">): boolean };
/** For a firm that nobody has counted yet. Several counts then need them, and the matters are read once. */
export type ReadOpen = () => Promise<OpenIds>;

const isOn =
  (open: OpenIds) =>
  ({ matterId }: OfMatter): boolean =>
    matterId !== undefined && open.has(matterId);

const isOnOpenMatter = async (ctx: QueryCtx, { matterId }: OfMatter): Promise<boolean> =>
  matterId !== undefined && isOpen((await ctx.db.get(matterId))?.status);

/** What was put aside is no draft any more. */
export const isDraft = ({ archivedAt }: Doc<"documents">): boolean => archivedAt === undefined;
