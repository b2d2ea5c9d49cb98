/** Keeps what the editor needs to open a draft; a paper too large for that can't be edited here. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { latestVersion } from "../documents/documentVersions";

type Structure = Pick<Doc<"editorStructures">, "spec" | "court">;

/** A row holds at most a megabyte. */
const MAX_SPEC_BYTES = 900_000;

export const fitsStructure = (spec: string): boolean => new TextEncoder().encode(spec).length <= MAX_SPEC_BYTES;

/** Keeps the editor structure of the current version. Without one, the draft can't be edited here until it is imported. */
export async function saveStructure(
  ctx: MutationCtx,
  documentId: Id<"documents">,
  structure: Structure | undefined,
): Promise<boolean> {
  const version = await latestVersion(ctx, documentId);
  if (!version || !structure || !fitsStructure(structure.spec)) return false;
  const { spec, court } = structure;
  await ctx.db.insert("editorStructures", { documentId, versionId: version._id, spec, court });
  return true;
}

export const deskStructure = (ctx: MutationCtx, draftId: Id<"workProduct">) =>
  ctx.db.query("deskStructures").withIndex("by_draft", (q) => q.eq("draftId", draftId));

/** Keeps that of a draft on somebody's desk, instead of the one it had, for the matter that it may move to. */
export async function keepDeskStructure(
  ctx: MutationCtx,
  draftId: Id<"workProduct">,
  structure: Structure | undefined,
): Promise<void> {
  const former = await deskStructure(ctx, draftId).first();
  if (former) await ctx.db.delete(former._id);
  if (structure && fitsStructure(structure.spec)) await ctx.db.insert("deskStructures", { draftId, ...structure });
}
