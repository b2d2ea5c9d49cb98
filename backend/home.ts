/** What Today shows: the caller's deadlines, tasks, drafts and matters, and what has happened on them. */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { MOST_DRAFTS } from "../shared/documents/most-drafts";
import { isUnconfirmed } from "../shared/matters/is-unconfirmed";
import type { Doc, Id } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { findOrg } from "./access";
import { favoritesOf } from "./lib/favorites";
import { activityOf, placeBelow } from "./lib/firm/firmActivity";
import { createRowReader, WHOLE_ANSWER, withGoesOn } from "./lib/rowsWithRoom";
import { datesOfOthers, eventsBetween, isOverdue, lateFromTheStart, mondayOf, weekOf } from "./lib/today/calendar";
import { openScope, type Scope, withNames } from "./lib/today/callersMatters";
import { countOpenMatters } from "./lib/today/counts";
import { OVERDUE_MS } from "./lib/today/deadlines";
import { draftCountOf, newestDrafts } from "./lib/today/drafts";
import { activityOfMatter, isOpen as isOpenState, newestMatters } from "./lib/today/matters";
import { maybeText } from "./schema/fields";

const organization = { organizationId: v.string() };
/** So many at most of those that are open, in progress and done. */
const MOST_TASKS = 1000;
const ROOM_FOR_TASKS = 600_000;
const LISTED_DATES = 5000;
const NEWEST_MATTERS = 6;
const EVENT_KINDS = {
  deposition: "depo",
  hearing: "hearing",
  client_meeting: "meeting",
  statute_of_limitations: "deadline",
  filing_deadline: "deadline",
  other: "other",
} as const;

/** The caller's own days: today's date (a calendar day) and the moments at which their days begin. */
const days = v.optional(
  v.object({ today: v.number(), monday: v.number(), midnight: v.number(), nextMonday: v.number() }),
);

type Task = Doc<"tasks">;

export const overview = query({
  args: { ...organization, days },
  handler: async (ctx, args) => {
    const scope = await openScope(ctx, args.organizationId);
    const { monday, nextMonday, ...given } = args.days ?? daysInUtc();
    // Events and deadlines have a date and no time zone, tasks are due at a moment.
    const today = calendarDay(given.today);
    const week = await weekOf(ctx, scope, today);
    const open = (await tasksOf(ctx, scope)).filter((task) => isOpen(task) && isOwn(task, scope.user?._id));
    const dated = open.filter((task) => task.dueAt !== undefined);
    const weekTasks = dated.filter(({ dueAt = 0 }) => dueAt >= monday && dueAt < nextMonday);
    const matters = await mattersOf(ctx, scope);
    return {
      kpis: {
        activeMatters: matters.total,
        deadlinesThisWeek: week.deadlines,
        /** The first day after this week, and less than a week from now, on which something is due. */
        nextDeadline: week.nextDeadline,
        overdue: week.overdue,
        openTasks: open.length,
        workProduct: await draftCountOf(ctx, scope),
      },
      weekEvents: [
        ...week.events.map((event) => ({
          id: event._id as string,
          kind: EVENT_KINDS[event.eventType],
          title: event.title,
          startAt: event.startAt,
          endAt: event.endAt,
          isTask: false,
          isUnconfirmed: isUnconfirmed(event),
          matterId: event.matterId as Id<"projects"> | undefined,
          matterName: scope.nameOf(event.matterId),
        })),
        ...weekTasks.map(({ _id, title, matterId, dueAt = 0 }) => ({
          id: _id as string,
          kind: "task" as const,
          title,
          startAt: dueAt,
          isTask: true,
          matterId,
          matterName: scope.nameOf(matterId),
        })),
      ].sort((a, b) => a.startAt - b.startAt),
      isCut: week.isCut,
      /** How many more events there are on days of which only the first are listed. */
      unlisted: week.unlisted.map(({ day, count }) => ({ startAt: day, isTask: false, count })),
      tasks: open.sort(byDueDate).map((task) => toHomeTask(task, scope)),
      matters,
      activity: await activityOf(ctx, scope.organization?._id, 12),
    };
  },
});

export const deadlinesAll = query({
  args: { ...organization, today: v.optional(v.number()) },
  handler: async (ctx, { organizationId, today = daysInUtc().today }) => {
    const scope = await openScope(ctx, organizationId);
    const read = createRowReader(WHOLE_ANSWER);
    const to = today + 91 * DAY_MS;
    const recent = await eventsBetween(ctx, scope, { from: today - OVERDUE_MS, to }, read);
    const late = await lateFromTheStart(ctx, scope, today, read);
    const ofOthers = await datesOfOthers(ctx, scope, { today, to }, read);
    const events = [...late, ...recent, ...ofOthers.late, ...ofOthers.dates];
    const listed = events.slice(0, LISTED_DATES).sort((a, b) => a.startAt - b.startAt);
    const goesOn = read.isFull() || events.length > listed.length;
    const rows = listed.map((event) => ({
      eventId: event._id,
      matterId: event.matterId,
      matterName: scope.nameOf(event.matterId) ?? "",
      title: event.title,
      eventType: event.eventType,
      startAt: event.startAt,
      isOverdue: isOverdue(event, today),
      confirmed: !isUnconfirmed(event),
    }));
    return withGoesOn(rows, goesOn);
  },
});

export const tasksAll = query({
  args: organization,
  handler: async (ctx, args) => {
    const scope = await openScope(ctx, args.organizationId);
    const recent = Date.now() - 30 * DAY_MS;
    const shown = (await tasksOf(ctx, scope)).filter(
      (task) => isOpen(task) || (task.status === "done" && task._creationTime > recent),
    );
    return shown
      .sort((a, b) => Number(isOpen(b)) - Number(isOpen(a)) || byDueDate(a, b))
      .map((task) => toHomeTask(task, scope));
  },
});

export const activityAll = query({
  args: { ...organization, olderThan: maybeText },
  handler: async (ctx, { organizationId, olderThan }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const place = firm && (await placeBelow(ctx, olderThan));
    return place ? activityOf(ctx, firm._id, 100, place) : [];
  },
});

export const workProductAll = query({
  args: organization,
  handler: async (ctx, args) => {
    const scope = await openScope(ctx, args.organizationId);
    const drafts = await newestDrafts(ctx, scope, MOST_DRAFTS);
    const rows = drafts.map(({ _id, matterId, filename, displayTitle, _creationTime }) => ({
      _id,
      kind: "generated",
      matterId,
      name: displayTitle ?? filename,
      status: "draft",
      createdAt: _creationTime,
    }));
    return withNames(rows, scope);
  },
});

/** The matters that the caller marked, and the few that were last worked on. */
async function mattersOf(ctx: QueryCtx, { user, wholeFirmId, matters, nameOf, readOpen }: Scope) {
  if (!user) return { total: 0, favorites: [], recent: [] };
  const marked = await favoritesOf(ctx, user._id, "matter");
  const ofFirm = wholeFirmId ? await shownOfFirm(ctx, wholeFirmId, marked) : [];
  const sorted = [...matters, ...ofFirm].sort((a, b) => activityOfMatter(b) - activityOfMatter(a));
  const toRow = (matter: Doc<"projects">) => ({
    _id: matter._id,
    name: nameOf(matter._id) ?? matter.name,
    clientReference: matter.clientReference,
    activityAt: activityOfMatter(matter),
  });
  return {
    total: matters.length + (wholeFirmId ? await countOpenMatters(ctx, wholeFirmId, readOpen) : 0),
    favorites: sorted.filter(({ _id }) => marked.has(_id)).map(toRow),
    recent: sorted
      .filter(({ _id }) => !marked.has(_id))
      .slice(0, NEWEST_MATTERS)
      .map(toRow),
  };
}

/** Of all the firm's matters those that the page can show: the marked ones, and enough of the newest beside them. */
async function shownOfFirm(ctx: QueryCtx, organizationId: Id<"organizations">, marked: Set<string>) {
  const newest = await newestMatters(ctx, organizationId, NEWEST_MATTERS + marked.size);
  const starred = await Promise.all(
    [...marked].map((id) => {
      const matterId = ctx.db.normalizeId("projects", id);
      return matterId && ctx.db.get(matterId);
    }),
  );
  const favorites = starred
    .filter((matter) => matter !== null)
    .filter((matter) => matter.organizationId === organizationId && isOpenState(matter.status));
  return [...favorites, ...newest.filter(({ _id }) => !marked.has(_id))];
}

/** What the person has to do, or has asked of others: personal tasks, and those of open matters. */
async function tasksOf(ctx: QueryCtx, { user, onOpenMatters }: Scope): Promise<Task[]> {
  if (!user) return [];
  // Each has room of its own: what others hand somebody never pushes out what they wrote down themselves.
  const newest = (tasks: AsyncIterable<Task>) => createRowReader(ROOM_FOR_TASKS)(tasks, MOST_TASKS);
  // By state, so that the many that are done never push out what is still open.
  const found = await Promise.all(
    (["open", "in_progress", "done"] as const).flatMap((status) => [
      newest(
        ctx.db
          .query("tasks")
          .withIndex("by_creator", (q) => q.eq("createdBy", user._id).eq("status", status))
          .order("desc"),
      ),
      newest(
        ctx.db
          .query("tasks")
          .withIndex("by_assignee", (q) => q.eq("assigneeId", user._id).eq("status", status))
          .order("desc"),
      ),
    ]),
  );
  const tasks = [...new Map(found.flat().map((task) => [task._id, task])).values()];
  const onMatters = new Set(await onOpenMatters(tasks));
  return tasks.filter((task) => !task.matterId || onMatters.has(task));
}

const toHomeTask = ({ _id, title, status, priority, dueAt, matterId }: Task, { nameOf }: Scope) => ({
  id: _id,
  title,
  status,
  priority,
  dueAt: dueAt ?? null,
  matterId,
  matterName: nameOf(matterId),
});

const isOpen = (task: Task) => task.status === "open" || task.status === "in_progress";
/** What was handed to a colleague is on the colleague's day. */
const isOwn = ({ assigneeId }: Task, userId: Id<"users"> | undefined) => !assigneeId || assigneeId === userId;
const calendarDay = (moment: number) => Math.floor(moment / DAY_MS) * DAY_MS;

/** For callers who don't say where they are. */
function daysInUtc(now = Date.now()) {
  const today = calendarDay(now);
  return { today, midnight: today, monday: mondayOf(today), nextMonday: mondayOf(today) + 7 * DAY_MS };
}

function byDueDate(a: Task, b: Task): number {
  if (a.dueAt === b.dueAt) return 0;
  return (a.dueAt ?? Number.POSITIVE_INFINITY) - (b.dueAt ?? Number.POSITIVE_INFINITY);
}
