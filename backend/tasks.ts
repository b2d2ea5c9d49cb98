/** To-dos, of a matter or personal: whoever may write on the matter adds them and ticks them off. */
import { v } from "convex/values";
import type { Doc } from "./_generated/dataModel";
import { mutation, query } from "./_generated/server";
import { findRecord, requireRecord, requireUser } from "./access";
import { invalid, notFound } from "./lib/errors";
import { maybeNumber, maybeText, oneOf } from "./schema/fields";

const OPEN: Doc<"tasks">["status"][] = ["open", "in_progress"];
const CLOSED: Doc<"tasks">["status"][] = ["done", "dismissed"];
const MAX_LISTED = 1000;

export const listByMatter = query({
  args: { matterId: v.string(), includeClosed: v.optional(v.literal(true)) },
  handler: async (ctx, { matterId, includeClosed }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    // By state, so that the many that are done never push out what is open; of too many the newest stay.
    const found = await Promise.all(
      [...OPEN, ...(includeClosed ? CLOSED : [])].map((status) =>
        ctx.db
          .query("tasks")
          .withIndex("by_matter_status", (q) => q.eq("matterId", matter._id).eq("status", status))
          .order("desc")
          .take(MAX_LISTED),
      ),
    );
    const isOpen = (task: Doc<"tasks">) => OPEN.includes(task.status);
    const dueAt = (task: Doc<"tasks">) => task.dueAt ?? Number.MAX_SAFE_INTEGER;
    return found
      .flat()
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
    const matter = fields.matterId && (await requireRecord(ctx, "write", fields.matterId));
    if (!title.trim()) invalid("The task needs a title.");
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
  args: { id: v.id("tasks"), status: oneOf("open", "in_progress", "done", "dismissed") },
  handler: async (ctx, { id, status }) => {
    const user = await requireUser(ctx);
    const task = await ctx.db.get(id);
    if (task?.matterId) await requireRecord(ctx, "write", id);
    else if (task?.createdBy !== user._id && task?.assigneeId !== user._id)
      return notFound("This task is no longer there.");
    await ctx.db.patch(id, { status });
  },
});
