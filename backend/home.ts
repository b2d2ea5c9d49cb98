import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { currentUser, findOrg, matterAccess, readableMatters } from "./access";
import { nameOfUser } from "./lib/people";

const DAY_MS = 24 * 3600_000;
const organization = { organizationId: v.string() };
const EVENT_KINDS = {
  deposition: "depo",
  hearing: "hearing",
  client_meeting: "meeting",
  statute_of_limitations: "deadline",
  filing_deadline: "deadline",
  other: "other",
} as const;

type Task = Doc<"tasks">;
type CalendarEvent = Doc<"matterCalendarEvents">;

export const overview = query({
  args: organization,
  handler: async (ctx, args) => {
    const firm = await openHome(ctx, args.organizationId);
    const today = startOfDay(Date.now());
    // Monday to Sunday, and a day more on both sides for people whose clocks are elsewhere.
    const monday = today - ((new Date(today).getUTCDay() + 6) % 7) * DAY_MS;
    const [weekStart, weekEnd] = [monday - DAY_MS, monday + 8 * DAY_MS];
    const open = firm.tasks.filter(isOpen);
    const events = await firm.eventsBetween(weekStart, weekEnd);
    const late = await firm.eventsBetween(today - 30 * DAY_MS, today);
    const dated = open.filter((task) => task.dueAt !== undefined);
    const dueThisWeek = (at: number) => at >= today && at < monday + 7 * DAY_MS;
    const weekTasks = dated.filter(({ dueAt = 0 }) => dueAt >= weekStart && dueAt < weekEnd);
    return {
      kpis: {
        activeMatters: firm.matters.length,
        deadlinesThisWeek:
          events.filter((event) => isDeadline(event) && dueThisWeek(event.startAt)).length +
          dated.filter(({ dueAt = 0 }) => dueThisWeek(dueAt)).length,
        overdue: late.filter(isDeadline).length + dated.filter(({ dueAt = 0 }) => dueAt < today).length,
        openTasks: open.length,
        workProduct: (await workProductOf(ctx, firm.matters)).length,
      },
      weekEvents: [
        ...events.map(({ _id, title, eventType, matterId, startAt, endAt }) => ({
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
      activity: await activityOf(ctx, firm.organizationId, 12),
    };
  },
});

export const deadlinesAll = query({
  args: organization,
  handler: async (ctx, args) => {
    const firm = await openHome(ctx, args.organizationId);
    const today = startOfDay(Date.now());
    const events = await firm.eventsBetween(today - 30 * DAY_MS, today + 90 * DAY_MS);
    return events.map(({ _id, matterId, title, eventType, startAt, source, confirmedAt }) => ({
      eventId: _id,
      matterId,
      matterName: firm.nameOf(matterId) ?? "",
      title,
      eventType,
      startAt,
      isOverdue: startAt < today,
      confirmed: source === "user_entered" || confirmedAt !== undefined,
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
  handler: async (ctx, args) => {
    const firm = await openHome(ctx, args.organizationId);
    return (await workProductOf(ctx, firm.matters)).slice(0, 100);
  },
});

/** What the caller works on in the organisation; all of it empty for strangers. */
async function openHome(ctx: QueryCtx, id: string) {
  const found = await findOrg(ctx, "member", id);
  const user = found && (await currentUser(ctx));
  const matters = found ? await readableMatters(ctx, found._id, ["active", "on_hold"]) : [];
  const names = new Map<string, string>(matters.map((matter) => [matter._id, matter.name]));
  const nameOf = (matterId: string | undefined) => (matterId ? names.get(matterId) : undefined);
  const tasks = user ? await tasksOf(ctx, user._id) : [];
  return {
    organizationId: found?._id,
    matters,
    nameOf,
    // Personal tasks go with the person into every organisation.
    tasks: tasks.filter((task) => !task.matterId || names.has(task.matterId)),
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
      const events = matters.map((matter) =>
        ctx.db
          .query("matterCalendarEvents")
          .withIndex("by_matter", (q) => q.eq("matterId", matter._id).gte("startAt", from).lt("startAt", to))
          .collect(),
      );
      return (await Promise.all(events)).flat().sort((a, b) => a.startAt - b.startAt);
    },
  };
}

async function tasksOf(ctx: QueryCtx, userId: Id<"users">): Promise<Task[]> {
  const created = await ctx.db
    .query("tasks")
    .withIndex("by_creator", (q) => q.eq("createdBy", userId))
    .order("desc")
    .take(1000);
  const assigned = await ctx.db
    .query("tasks")
    .withIndex("by_assignee", (q) => q.eq("assigneeId", userId))
    .order("desc")
    .take(1000);
  const own = [...assigned, ...created.filter((task) => task.assigneeId === undefined || task.assigneeId === userId)];
  return [...new Map(own.map((task) => [task._id, task])).values()];
}

const isOpen = (task: Task) => task.status === "open" || task.status === "in_progress";
const isDeadline = (event: CalendarEvent) => EVENT_KINDS[event.eventType] === "deadline";
const startOfDay = (time: number) => Math.floor(time / DAY_MS) * DAY_MS;

function byDueDate(a: Task, b: Task): number {
  if (a.dueAt === b.dueAt) return 0;
  return (a.dueAt ?? Number.POSITIVE_INFINITY) - (b.dueAt ?? Number.POSITIVE_INFINITY);
}

async function workProductOf(ctx: QueryCtx, matters: Doc<"projects">[]) {
  const rows = await Promise.all(
    matters.map(async ({ _id: matterId, name: matterName }) => {
      const documents = await ctx.db
        .query("documents")
        .withIndex("by_matter_source", (q) => q.eq("matterId", matterId).eq("source", "generated"))
        .order("desc")
        .take(100);
      const drafts = await ctx.db
        .query("workProduct")
        .withIndex("by_matter", (q) => q.eq("matterId", matterId))
        .order("desc")
        .take(100);
      return [
        ...documents
          .filter((document) => !document.archivedAt)
          .map(({ _id, filename, displayTitle, _creationTime }) => ({
            _id: _id as string,
            kind: "generated",
            matterId,
            matterName,
            name: displayTitle ?? filename,
            status: "draft",
            createdAt: _creationTime,
          })),
        ...drafts
          .filter((draft) => !draft.documentId && draft.status !== "superseded")
          .map(({ _id, title, kind, status, _creationTime }) => ({
            _id: _id as string,
            kind,
            matterId,
            matterName,
            name: title,
            status,
            createdAt: _creationTime,
          })),
      ];
    }),
  );
  return rows.flat().sort((a, b) => b.createdAt - a.createdAt);
}

/** The newest entries that concern matters the caller may read, or the firm's clients. */
async function activityOf(ctx: QueryCtx, organizationId: Id<"organizations"> | undefined, limit: number) {
  if (!organizationId) return [];
  const user = await currentUser(ctx);
  const open = new Map<string, Doc<"projects"> | null>();
  const shown = [];
  const entries = ctx.db
    .query("auditEntries")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .order("desc");
  for (const entry of await entries.take(limit * 10)) {
    if (shown.length === limit) break;
    if (!entry.matterId && !entry.partyId) continue;
    const matter = await readableMatter(entry.matterId);
    if (entry.matterId && !matter) continue;
    const partyId = entry.partyId ? ctx.db.normalizeId("parties", entry.partyId) : matter?.clientPartyId;
    const client = partyId ? await ctx.db.get(partyId) : null;
    shown.push({
      id: entry._id,
      action: entry.action,
      timestamp: entry.timestamp,
      metadata: entry.metadata,
      who: entry.metadata?.system === true ? "Tolvo" : ((await nameOfUser(ctx, entry.actorUserId)) ?? ""),
      matterId: entry.matterId,
      matterName: matter?.name,
      clientName: client?.name,
      documentId: entry.documentId,
      chatId: entry.chatId,
    });
  }
  return shown;

  async function readableMatter(matterId: string | undefined): Promise<Doc<"projects"> | null> {
    if (!matterId) return null;
    const known = open.get(matterId);
    if (known !== undefined) return known;
    const id = ctx.db.normalizeId("projects", matterId);
    const matter = id && (await ctx.db.get(id));
    const readable = matter && (await matterAccess(ctx, matter, user)) ? matter : null;
    open.set(matterId, readable);
    return readable;
  }
}
