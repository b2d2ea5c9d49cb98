/** A matter's engagement letters among its papers: they are signed as they were worded, and no business of a guest. */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";

const lettersOf = (ctx: QueryCtx, matterId: Id<"projects">) =>
  ctx.db
    .query("engagementLetters")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();

/** They say what the firm earns; those that a new fee has replaced do, too. */
export const engagementPapers = async (ctx: QueryCtx, matterId: Id<"projects">) =>
  new Set((await lettersOf(ctx, matterId)).map(({ documentId }) => documentId));

/** To be called when a paper is copied, also into another matter: the copy of a letter says what the firm earns, too. */
export async function closeCopy(ctx: MutationCtx, original: Doc<"documents">, copyId: Id<"documents">): Promise<void> {
  const letters = original.matterId ? await lettersOf(ctx, original.matterId) : [];
  const letter = letters.find(({ documentId }) => documentId === original._id);
  await closeAs(ctx, letter, copyId);
}

/** To be called when a paper comes in that goes on from a letter, and nobody can say any more from which one. */
export const closeSuccessor = async (ctx: MutationCtx, { _id, matterId }: Doc<"documents">): Promise<void> =>
  closeAs(ctx, matterId && (await lettersOf(ctx, matterId)).at(-1), _id);

async function closeAs(ctx: MutationCtx, letter: Doc<"engagementLetters"> | undefined, documentId: Id<"documents">) {
  const matterId = letter && (await ctx.db.get(documentId))?.matterId;
  if (!matterId) return;
  const { feeArrangementId } = letter;
  await ctx.db.insert("engagementLetters", { matterId, feeArrangementId, status: "superseded", documentId });
}

/** To be called when a paper gets other words: the client has neither been sent nor signed those. */
export async function reopenEngagement(ctx: MutationCtx, { _id, matterId }: Doc<"documents">): Promise<void> {
  const letters = matterId ? await lettersOf(ctx, matterId) : [];
  for (const letter of letters) {
    const isSettled = letter.status === "sent" || letter.status === "signed";
    if (letter.documentId === _id && isSettled) await ctx.db.patch(letter._id, { status: "draft" });
  }
}
