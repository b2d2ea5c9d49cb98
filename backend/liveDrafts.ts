import { v } from "convex/values";
import { cleanRelPath } from "../shared/workspace-paths";
import { query } from "./_generated/server";
import { findRecord } from "./access";

/** What somebody has typed into a draft and not saved yet, as the editors last left it; null when there is nothing. */
export const unsavedTextAt = query({
  args: { matterId: v.string(), path: v.string() },
  handler: async (ctx, { path, ...args }) => {
    const matter = await findRecord(ctx, "read", "projects", args.matterId);
    if (!matter) return null;
    const drafts = await ctx.db
      .query("liveDrafts")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .collect();
    const draft = drafts.find((each) => each.path === cleanRelPath(path));
    if (!draft) return null;
    const snapshot = await ctx.db
      .query("draftSnapshots")
      .withIndex("by_sync_version", (q) => q.eq("syncId", draft.syncId).gt("version", draft.savedSyncVersion))
      .order("desc")
      .first();
    return snapshot && { text: textOf(JSON.parse(snapshot.content)).trim() };
  },
});

type EditorNode = { type: string; text?: string; content?: EditorNode[] };

/** Each paragraph ends its line; only paragraphs and the like hold words themselves. */
function textOf({ type, text, content = [] }: EditorNode): string {
  if (text !== undefined) return text;
  if (type === "hardBreak") return "\n";
  const inside = content.map(textOf).join("");
  return content.length === 0 || content.some((node) => node.text !== undefined) ? `${inside}\n` : inside;
}
