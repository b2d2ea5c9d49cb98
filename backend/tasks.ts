import { v } from "convex/values";
import { mutation, query } from "./_generated/server";
import { findRecord, requireRecord, requireUser } from "./access";
import { invalid, notFound } from "./lib/errors";
import { maybeNumber, maybeText, oneOf } from "./schema/fields";

export const listByMatter = query({
  args: { matterId: v.string(), includeClosed: v.optional(v.literal(true)) },
  handler: async (ctx, { matterId, includeClosed }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const tasks = await ctx.db
      .query("tasks")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matter._id))
      .take(1000);
    const isOpen = (task: (typeof tasks)[number]) => task.status === "open" || task.status === "in_progress";
    return tasks
      .filter((task) => includeClosed || isOpen(task))
      .sort((a, b) => Number(isOpen(b)) - Number(isOpen(a)) || (a.dueAt ?? Infinity) - (b.dueAt ?? Infinity) || 0);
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
      ...{ kind: "todo", status: "open", priority: "normal" },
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
