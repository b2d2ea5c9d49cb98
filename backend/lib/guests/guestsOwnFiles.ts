/** Which files a guest of a matter may still change: those they have added, until the firm relies on them. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

export type AddedFile = Pick<
  Doc<"documents">,
  | "_id"
  | "uploadedBy"
  | "provenance"
  | "evidenceStatus"
  | "isCitedByFirm"
  | "privilegeState"
  | "agentNote"
  | "agentNoteByGuest"
  | "speakersNamedAt"
  | "transcriptDocId"
  | "transcriptPdfDocId"
  | "evidenceLogDocId"
  | "_creationTime"
>;

/**
 * A guest may change what they added as one, until the firm relies on it: until it has written in it, said what it is or
 * is worth, cited it, put it among its exhibits or beside a person, said who speaks in it, made a transcript or a log of
 * it, or put a file of its own aside for it. Somebody who worked for the firm before has added much that isn't a guest's.
 */
export async function isGuestsOwn(
  ctx: QueryCtx,
  document: AddedFile,
  userId: Id<"users">,
  guestSince: number,
): Promise<boolean> {
  const { _id, uploadedBy, provenance, evidenceStatus, privilegeState, _creationTime } = document;
  const { agentNote, agentNoteByGuest } = document;
  if (uploadedBy !== userId || _creationTime < guestSince || document.isCitedByFirm) return false;
  if ((provenance && provenance !== "received") || evidenceStatus === "evidence") return false;
  if (privilegeState === "confirmed" || (agentNote && !agentNoteByGuest)) return false;
  if (document.speakersNamedAt || document.transcriptDocId || document.transcriptPdfDocId) return false;
  if (document.evidenceLogDocId) return false;
  const latest = await ctx.db
    .query("documentVersions")
    .withIndex("by_document", (q) => q.eq("documentId", _id))
    .order("desc")
    .first();
  // Whoever presses Save in the editor saves what others have typed there, too.
  const writers = latest ? [latest.actorUserId, ...(latest.writerIds ?? [])] : [];
  if (writers.some((writerId) => writerId !== userId)) return false;
  for (const table of ["documentSetMembers", "partyDocuments"] as const) {
    const places = ctx.db.query(table).withIndex("by_document", (q) => q.eq("documentId", _id));
    if (await places.first()) return false;
  }
  return !(await standsForFirms(ctx, _id, userId));
}

/** Whether the firm put a file of its own aside for this one, or for one of the guest's that has given way to this. */
async function standsForFirms(ctx: QueryCtx, fileId: Id<"documents">, guestId: Id<"users">): Promise<boolean> {
  const chain = new Set([fileId]);
  // Whatever is added meanwhile has its turn, too, and each only once.
  for (const targetId of chain) {
    const replaced = ctx.db
      .query("duplicateRelationships")
      .withIndex("by_target", (q) => q.eq("targetId", targetId))
      .filter((q) => q.eq(q.field("decision"), "skip"));
    for await (const { documentId } of replaced) {
      if ((await ctx.db.get(documentId))?.uploadedBy !== guestId) return true;
      chain.add(documentId);
    }
  }
  return false;
}

/** Tells of a matter's documents which ones somebody from outside can still change, or take away again. */
export async function findInGuestsHands(ctx: QueryCtx, { _id }: Doc<"projects">) {
  const guests = await ctx.db
    .query("projectMembers")
    .withIndex("by_matter", (q) => q.eq("matterId", _id))
    .collect();
  const since = new Map(guests.map(({ userId, role, _creationTime }) => [userId, role !== "viewer" && _creationTime]));
  return async (document: AddedFile): Promise<boolean> => {
    const guestSince = since.get(document.uploadedBy);
    return Boolean(guestSince) && isGuestsOwn(ctx, document, document.uploadedBy, Number(guestSince));
  };
}
