import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { latestVersion } from "./documents";

type Structure = Pick<Doc<"editorStructures">, "spec" | "court">;

/** A row holds at most a megabyte. */
const MAX_SPEC_BYTES = 900_000;

/** Keeps the editor structure of the current version. Without one, the draft can't be edited here until it is imported. */
export async function saveStructure(
  ctx: MutationCtx,
  documentId: Id<"documents">,
  structure: Structure | undefined,
): Promise<boolean> {
  const version = await latestVersion(ctx, documentId);
  const isTooLarge = new TextEncoder().encode(structure?.spec).length > MAX_SPEC_BYTES;
  if (!version || !structure || isTooLarge) return false;
  await ctx.db.insert("editorStructures", { documentId, versionId: version._id, ...structure });
  return true;
}
