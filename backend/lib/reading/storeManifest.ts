/** Stores what a paper is about, and knows when it has to be described anew. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { describeText } from "./manifest";
import { proposedTitle } from "./proposedTitle";

/** Rises when papers are described by new rules. Each matter's are then described anew when it is next opened. */
export const MANIFEST_RULES = 5;

/** Files away what a document is about: in full for the assistant, in short on the document itself. */
export async function addManifest(ctx: MutationCtx, document: Doc<"documents">, pages: string[]): Promise<void> {
  const { summary, documentClass, dates } = describeText(document.filename, pages);
  await dropManifest(ctx, document._id);
  const suggestedTitle = proposedTitle(document.filename, pages[0]);
  await ctx.db.patch(document._id, { manifestLite: { summary, documentClass, dates }, suggestedTitle });
  if (!document.matterId) return;
  await ctx.db.insert("documentManifests", {
    documentId: document._id,
    matterId: document.matterId,
    summary,
    documentClass,
    dates,
    pageCount: document.pageCount,
    madeAt: Date.now(),
    rules: MANIFEST_RULES,
  });
}

/** A file without words may have come in the place of one that had some, which its readers aren't to learn from it. */
export async function dropManifest(ctx: MutationCtx, documentId: Id<"documents">): Promise<void> {
  await ctx.db.patch(documentId, { manifestLite: undefined, suggestedTitle: undefined });
  const old = ctx.db.query("documentManifests").withIndex("by_document", (q) => q.eq("documentId", documentId));
  for (const manifest of await old.collect()) await ctx.db.delete(manifest._id);
}
