import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { currentUser, findOrg, matterScope, readableMatters } from "./access";
import { favoritesOf } from "./lib/favorites";
import { activityOf } from "./lib/firmActivity";
import { activityOfMatter, countOpenMatters, isOpen as isOpenState, newestMatters, OPEN } from "./lib/openMatters";
import { mattersAsGuest } from "./projects";

const DAY_MS = 24 * 3600_000;
/** How long a deadline that has passed still counts as overdue. */
const OVERDUE_MS = 30 * DAY_MS;
const organization = { organizationId: v.string() };
/** So few are asked one by one; for more, the whole firm is asked at once. */
const FEW_MATTERS = 50;
/** Of each state. */
const MOST_TASKS = 1000;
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
type CalendarEvent = Doc<"matterCalendarEvents">;

export const overview = query({
  args: { ...organization, days },
  handler: async (ctx, args) => {
    const firm = await openHome(ctx, args.organizationId);
    const { today, monday, midnight, nextMonday } = args.days ?? daysInUtc();
    // Events and deadlines have a date and no time zone, tasks are due at a moment.
    const weekStart = mondayOf(today);
    const weekEnd = weekStart + 7 * DAY_MS;
    const open = firm.tasks.filter((task) => isOpen(task) && isOwn(task, firm.user?._id));
    const dated = open.filter((task) => task.dueAt !== undefined);
    const weekTasks = dated.filter(({ dueAt = 0 }) => dueAt >= monday && dueAt < nextMonday);
    const events = await firm.eventsBetween(Math.min(weekStart, today - OVERDUE_MS), weekEnd);
    const weekEvents = events.filter(({ startAt }) => startAt >= weekStart);
    const matters = await mattersOf(ctx, firm);
    return {
      kpis: {
        activeMatters: matters.total,
        deadlinesThisWeek:
          weekEvents.filter((event) => isDeadline(event) && event.startAt >= today).length +
          weekTasks.filter(({ dueAt = 0 }) => dueAt >= midnight).length,
        overdue:
          events.filter((event) => isOverdue(event, today)).length +
          dated.filter(({ dueAt = 0 }) => dueAt < midnight).length,
        openTasks: open.length,
        workProduct: (await workProductOf(ctx, firm)).length,
      },
      weekEvents: [
        ...weekEvents.map(({ _id, title, eventType, matterId, startAt, endAt }) => ({
          id: _id as string,
          kind: EVENT_KINDS[eventType],
          title,
          startAt,
          endAt,
          isTask: false,
          matterId: matterId as Id<"projects"> | undefined,
          matterName: firm.nameOf(matterId),
        })),
        ...weekTasks.map(({ _id, title, matterId, dueAt = 0 }) => ({
          id: _id as string,
          kind: "task" as const,
          title,
          startAt: dueAt,
          isTask: true,
          matterId,
          matterName: firm.nameOf(matterId),
        })),
      ].sort((a, b) => a.startAt - b.startAt),
      tasks: open.sort(byDueDate).map(firm.toHomeTask),
      matters,
      activity: await activityOf(ctx, firm.organization?._id, 12),
    };
  },
});

export const deadlinesAll = query({
  args: { ...organization, today: v.optional(v.number()) },
  handler: async (ctx, { organizationId, today = daysInUtc().today }) => {
    const firm = await openHome(ctx, organizationId);
    const events = await firm.eventsBetween(today - OVERDUE_MS, today + 91 * DAY_MS);
    return events.map((event) => ({
      eventId: event._id,
      matterId: event.matterId,
      matterName: firm.nameOf(event.matterId) ?? "",
      title: event.title,
      eventType: event.eventType,
      startAt: event.startAt,
      isOverdue: isOverdue(event, today),
      confirmed: event.source === "user_entered" || event.confirmedAt !== undefined,
    }));
  },
});

export const tasksAll = query({
  args: organization,
  handler: async (ctx, args) => {
    const firm = await openHome(ctx, args.organizationId);
    const recent = Date.now() - 30 * DAY_MS;
    const shown = firm.tasks.filter((task) => isOpen(task) || (task.status === "done" && task._creationTime > recent));
    return shown.sort((a, b) => Number(isOpen(b)) - Number(isOpen(a)) || byDueDate(a, b)).map(firm.toHomeTask);
  },
});

export const activityAll = query({
  args: organization,
  handler: async (ctx, args) => {
    const firm = await findOrg(ctx, "member", args.organizationId);
    return firm ? activityOf(ctx, firm._id, 100) : [];
  },
});

export const workProductAll = query({
  args: organization,
  handler: async (ctx, args) => (await workProductOf(ctx, await openHome(ctx, args.organizationId))).slice(0, 100),
});

type Home = Awaited<ReturnType<typeof openHome>>;

/** What the caller works on in the organisation; all of it empty for strangers. */
async function openHome(ctx: QueryCtx, id: string) {
  const found = await findOrg(ctx, "visitor", id);
  const user = found && (await currentUser(ctx));
  /** The thousands that somebody sees as the firm's owner are not read, but looked up where a row names one. */
  const wholeFirmId = found && (await matterScope(ctx, found._id)) === "all" ? found._id : undefined;
  const own = found && !wholeFirmId ? await readableMatters(ctx, found._id, [...OPEN]) : [];
  const asGuest = user ? await mattersAsGuest(ctx, user, found._id, own) : [];
  /** What a look through the organisation's own rows misses. */
  const shared = asGuest.filter((matter) => matter.organizationId !== found?._id);
  const matters = wholeFirmId ? shared : [...own, ...asGuest];
  const names = new Map<string, string | undefined>(matters.map((matter) => [matter._id, matter.name]));
  const nameOf = (matterId: string | undefined) => (matterId ? names.get(matterId) : undefined);

  /** Those of the rows whose matters are open, and open to the caller. */
  async function onOpenMatters<Row extends { matterId?: Id<"projects"> }>(rows: Row[]): Promise<Row[]> {
    const unknown = new Set(rows.flatMap(({ matterId }) => (matterId && !names.has(matterId) ? matterId : [])));
    const looked = wholeFirmId ? [...unknown] : [];
    await Promise.all(
      looked.map(async (matterId) => {
        const matter = await ctx.db.get(matterId);
        const isShown = matter?.organizationId === wholeFirmId && isOpenState(matter?.status);
        names.set(matterId, isShown ? matter?.name : undefined);
      }),
    );
    return rows.filter(({ matterId }) => nameOf(matterId) !== undefined);
  }

  const tasks = user ? await tasksOf(ctx, user._id) : [];
  const onMatters = new Set(await onOpenMatters(tasks));
  return {
    organization: found,
    user,
    wholeFirmId,
    matters,
    shared,
    nameOf,
    onOpenMatters,
    // Personal tasks go with the person into every organisation.
    tasks: tasks.filter((task) => !task.matterId || onMatters.has(task)),
    toHomeTask: ({ _id, title, status, priority, dueAt = undefined, matterId }: Task) => ({
      id: _id,
      title,
      status,
      priority,
      dueAt: dueAt ?? null,
      matterId,
      matterName: nameOf(matterId),
    }),
    async eventsBetween(from: number, to: number): Promise<CalendarEvent[]> {
      if (!found) return [];
      const isFew = !wholeFirmId && own.length <= FEW_MATTERS;
      const asked = (isFew ? matters : shared).map((matter) =>
        ctx.db
          .query("matterCalendarEvents")
          .withIndex("by_matter", (q) => q.eq("matterId", matter._id).gte("startAt", from).lt("startAt", to))
          .collect(),
      );
      const events = (await Promise.all(asked)).flat();
      if (!isFew) {
        const ofFirm = await ctx.db
          .query("matterCalendarEvents")
          .withIndex("by_org", (q) => q.eq("organizationId", found._id).gte("startAt", from).lt("startAt", to))
          .collect();
        events.push(...(await onOpenMatters(ofFirm)));
      }
      return events.sort((a, b) => a.startAt - b.startAt);
    },
  };
}

/** The matters that the caller marked, and the few that were last worked on. */
async function mattersOf(ctx: QueryCtx, { user, wholeFirmId, matters }: Home) {
  if (!user) return { total: 0, favorites: [], recent: [] };
  const marked = await favoritesOf(ctx, user._id, "matter");
  const ofFirm = wholeFirmId ? await shownOfFirm(ctx, wholeFirmId, marked) : [];
  const sorted = [...matters, ...ofFirm].sort((a, b) => activityOfMatter(b) - activityOfMatter(a));
  const toRow = (matter: Doc<"projects">) => ({
    _id: matter._id,
    name: matter.name,
    clientReference: matter.clientReference,
    activityAt: activityOfMatter(matter),
  });
  return {
    total: matters.length + (wholeFirmId ? await countOpenMatters(ctx, wholeFirmId) : 0),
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

/** What the person has to do, or has asked of others. */
async function tasksOf(ctx: QueryCtx, userId: Id<"users">): Promise<Task[]> {
  // By state, so that the many that are done never push out what is still open.
  const found = await Promise.all(
    (["open", "in_progress", "done"] as const).flatMap((status) => [
      ctx.db
        .query("tasks")
        .withIndex("by_creator", (q) => q.eq("createdBy", userId).eq("status", status))
        .order("desc")
        .take(MOST_TASKS),
      ctx.db
        .query("tasks")
        .withIndex("by_assignee", (q) => q.eq("assigneeId", userId).eq("status", status))
        .order("desc")
        .take(MOST_TASKS),
    ]),
  );
  return [...new Map(found.flat().map((task) => [task._id, task])).values()];
}

const isOpen = (task: Task) => task.status === "open" || task.status === "in_progress";
/** What was handed to a colleague is on the colleague's day. */
const isOwn = ({ assigneeId }: Task, userId: Id<"users"> | undefined) => !assigneeId || assigneeId === userId;
const isDeadline = (event: CalendarEvent) => EVENT_KINDS[event.eventType] === "deadline";
const isOverdue = (event: CalendarEvent, today: number) => isDeadline(event) && event.startAt < today;
const mondayOf = (day: number) => day - ((new Date(day).getUTCDay() + 6) % 7) * DAY_MS;

/** For callers who don't say where they are. */
function daysInUtc(now = Date.now()) {
  const today = Math.floor(now / DAY_MS) * DAY_MS;
  return { today, midnight: today, monday: mondayOf(today), nextMonday: mondayOf(today) + 7 * DAY_MS };
}

function byDueDate(a: Task, b: Task): number {
  if (a.dueAt === b.dueAt) return 0;
  return (a.dueAt ?? Number.POSITIVE_INFINITY) - (b.dueAt ?? Number.POSITIVE_INFINITY);
}

/** What was drafted on the caller's matters, the newest first. */
async function workProductOf(
  ctx: QueryCtx,
  { organization, wholeFirmId, matters, shared, nameOf, onOpenMatters }: Home,
) {
  if (!organization || (!wholeFirmId && matters.length === 0)) return [];
  const documents = await ctx.db
    .query("documents")
    .withIndex("by_org_source", (q) => q.eq("organizationId", organization._id).eq("source", "generated"))
    .collect();
  const drafts = await ctx.db
    .query("workProduct")
    .withIndex("by_desk", (q) => q.eq("organizationId", organization._id))
    .collect();
  for (const { _id: matterId } of shared) {
    const generated = ctx.db
      .query("documents")
      .withIndex("by_matter_source", (q) => q.eq("matterId", matterId).eq("source", "generated"));
    documents.push(...(await generated.collect()));
    const written = ctx.db.query("workProduct").withIndex("by_matter", (q) => q.eq("matterId", matterId));
    drafts.push(...(await written.collect()));
  }
  const rows = [
    ...documents
      .filter((document) => !document.archivedAt)
      .map(({ _id, matterId, filename, displayTitle, _creationTime }) => ({
        _id: _id as string,
        kind: "generated",
        matterId,
        name: displayTitle ?? filename,
        status: "draft",
        createdAt: _creationTime,
      })),
    ...drafts
      .filter((draft) => !draft.documentId && draft.status !== "superseded")
      .map(({ _id, matterId, title, kind, status, _creationTime }) => ({
        _id: _id as string,
        kind,
        matterId,
        name: title,
        status,
        createdAt: _creationTime,
      })),
  ];
  return (await onOpenMatters(rows))
    .flatMap(({ matterId, ...row }) => {
      const matterName = nameOf(matterId);
      return matterId && matterName !== undefined ? [{ ...row, matterId, matterName }] : [];
    })
    .sort((a, b) => b.createdAt - a.createdAt);
}
