/**
 * To-dos, of a matter or personal: whoever may write on the matter adds them and ticks them off. The deadlines on a
 * matter's calendar stand among its tasks.
 */
import { v } from "convex/values";
import { isUnconfirmed } from "../shared/matters/is-unconfirmed";
import type { Doc, Id } from "./_generated/dataModel";
import { query } from "./_generated/server";
import { findRecord, requireRecord, requireUser } from "./access";
import { invalid, notFound } from "./lib/errors";
import { closeEvent, newestDates } from "./lib/matters/calendarEvents";
import { mutation } from "./lib/mutation";
import { createRowReader } from "./lib/rowsWithRoom";
import { isDeadline } from "./lib/today/deadlines";
import { maybeNumber, maybeText, oneOf } from "./schema/fields";

/**
 * Keeps to-dos and shows them in one list with the deadlines of a matter's calendar. Both are
 * brought into the same Row shape for reading, and setStatus goes the other way: it finds out from
 * the id which table a row came from and writes there. New rows are only ever tasks. For a task on
 * a matter the rights on that matter decide, while a personal one hangs on its creator and
 * assignee.
 */
const OPEN: Doc<"tasks">["status"][] = ["open", "in_progress"];
const CLOSED: Doc<"tasks">["status"][] = ["done", "dismissed"];
/**
 * Bounds each read of one status and, once more, the merged list.
 */
const MAX_LISTED = 1000;

type Task = Doc<"tasks">;
type Row = Pick<Task, "_creationTime" | "title" | "description" | "kind" | "status" | "dueAt" | "ruleReference"> &
  Pick<Task, "sourceKey"> & {
    _id: Id<"tasks"> | Id<"matterCalendarEvents">;
    /** Otherwise `dueAt` is a calendar day with a clock time, and no moment. */
    isTask: boolean;
    /** Nobody has checked yet what the assistant found. */
    isUnconfirmed?: boolean;
  };

export const listByMatter = query({
  args: { matterId: v.string(), includeClosed: v.optional(v.literal(true)) },
  handler: async (ctx, { matterId, includeClosed }): Promise<Row[]> => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    // By state, so that the many that are done never push out what is open; of too many the newest stay.
    const read = createRowReader();
    // Deadlines are fetched whether open or closed; the filter at the end drops the closed ones
    // unless they were asked for.
    const deadlines = (await newestDates(ctx, matter._id)).filter(isDeadline).map(deadlineRow);
    const found: Task[] = [];
    // The order of the states matters: the list is later cut from its end, so closed tasks are the
    // first to go.
    for (const status of [...OPEN, ...(includeClosed ? CLOSED : [])]) {
      const tasks = ctx.db
        .query("tasks")
        .withIndex("by_matter_status", (q) => q.eq("matterId", matter._id).eq("status", status))
        .order("desc");
      found.push(...(await read(tasks, MAX_LISTED)));
    }
    const isOpen = (task: Row) => OPEN.includes(task.status);
    // Tasks without a date get the largest safe number and so stand after all dated ones in their
    // group.
    const dueAt = (task: Row) => task.dueAt ?? Number.MAX_SAFE_INTEGER;
    // The cut comes before the sort, while deadlines still lead and the tasks of each state run
    // from newest to oldest. With 20 open deadlines and 990 open tasks, the 20 and the newest 980
    // stay. Sorting first would drop the tasks that are due last or have no date. The result has
    // open rows first, then the earliest due, then the oldest.
    return [...deadlines, ...found.map((task) => ({ ...task, isTask: true }))]
      .filter((task) => includeClosed || isOpen(task))
      .slice(0, MAX_LISTED)
      .sort(
        (a, b) => Number(isOpen(b)) - Number(isOpen(a)) || dueAt(a) - dueAt(b) || a._creationTime - b._creationTime,
      );
  },
});

export const create = mutation({
  args: {
    matterId: v.optional(v.id("projects")),
    title: v.string(),
    description: maybeText,
    dueAt: maybeNumber,
    sourceRef: v.optional(v.array(v.object({ type: v.string(), id: v.string() }))),
    sourceKey: maybeText,
  },
  handler: async (ctx, { title, description, ...fields }) => {
    const user = await requireUser(ctx);
    // Without a matter the task is personal: no right is checked beyond being signed in, and
    // organizationId stays undefined.
    const matter = fields.matterId && (await requireRecord(ctx, "write", fields.matterId));
    if (!title.trim()) invalid("The task needs a title.");
    // A description of blanks only is stored as none. The caller becomes both creator and
    // assignee, and setStatus later checks these two for a personal task.
    await ctx.db.insert("tasks", {
      ...fields,
      organizationId: matter?.organizationId,
      title: title.trim(),
      description: description?.trim() || undefined,
      kind: "todo",
      status: "open",
      priority: "normal",
      createdBy: user._id,
      assigneeId: user._id,
    });
  },
});

export const setStatus = mutation({
  args: {
    id: v.union(v.id("tasks"), v.id("matterCalendarEvents")),
    status: oneOf("open", "in_progress", "done", "dismissed"),
  },
  handler: async (ctx, { id: given, status }) => {
    const user = await requireUser(ctx);
    // Both kinds of id arrive as plain strings. normalizeId gives null for an id of another table,
    // which here leaves only a calendar event.
    const id = ctx.db.normalizeId("tasks", given);
    if (!id) {
      const event = await requireRecord(ctx, "write", given as Id<"matterCalendarEvents">);
      // An event knows only done, dismissed or not closed, so "open" and "in_progress" both pass
      // undefined.
      return closeEvent(ctx, event, status === "done" || status === "dismissed" ? status : undefined);
    }
    const task = await ctx.db.get(id);
    // A missing task has no matterId and matches no user, so it falls through to the same answer
    // as somebody else's personal task.
    if (task?.matterId) await requireRecord(ctx, "write", id);
    else if (task?.createdBy !== user._id && task?.assigneeId !== user._id)
      return notFound("This task is no longer there.");
    await ctx.db.patch(id, { status });
  },
});

/**
 * An event has no status of its own: an empty closed field reads as "open", and "done" or
 * "dismissed" is taken over as it stands. That lets listByMatter filter and sort events like
 * tasks.
 */
const deadlineRow = (event: Doc<"matterCalendarEvents">): Row => ({
  _id: event._id,
  _creationTime: event._creationTime,
  title: event.title,
  description: event.description,
  kind: event.eventType,
  status: event.closed ?? "open",
  dueAt: event.startAt,
  ruleReference: event.ruleReference,
  isTask: false,
  isUnconfirmed: isUnconfirmed(event),
});
