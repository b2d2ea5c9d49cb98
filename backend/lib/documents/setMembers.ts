/** How many documents a set has: those that Files shows. Each member says so itself, for a set may hold thousands. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";

/** What was put aside, and the firm's drafts, are listed elsewhere, whatever set they are in. */
export const isInFiles = (document: Doc<"documents"> | null): boolean =>
  document !== null && !document.archivedAt && document.provenance !== "firm_work_product";

export async function countInFiles(ctx: QueryCtx, setId: Id<"documentSets">): Promise<number> {
  const members = await ctx.db
    .query("documentSetMembers")
    .withIndex("by_set_document", (q) => q.eq("setId", setId))
    .collect();
  // To look at the documents would count anew with every step in which one of them is read.
  const shown = members.map(({ documentId, inFiles }) => inFiles ?? ctx.db.get(documentId).then(isInFiles));
  return (await Promise.all(shown)).filter(Boolean).length;
}

/** To be called when a document was put aside or brought back, or has become the firm's draft or ceased to be one. */
export async function noteInSets(ctx: MutationCtx, documentId: Id<"documents">): Promise<void> {
  const members = await ctx.db
    .query("documentSetMembers")
    .withIndex("by_document", (q) => q.eq("documentId", documentId))
    .collect();
  if (members.length === 0) return;
  const inFiles = isInFiles(await ctx.db.get(documentId));
  for (const member of members) if (member.inFiles !== inFiles) await ctx.db.patch(member._id, { inFiles });
}
