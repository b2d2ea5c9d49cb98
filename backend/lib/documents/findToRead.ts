/** Finds a document whose file is handed out. What support staff fetch is written into the firm's log first. */
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { ActionCtx } from "../../_generated/server";

export async function findToRead(
  ctx: ActionCtx,
  documentId: Id<"documents">,
  isHandedOut: (document: Doc<"documents">) => boolean = () => true,
): Promise<{ document: Doc<"documents">; byGuest: boolean } | null> {
  const found = await ctx.runQuery(internal.storage.documentToRead, { documentId });
  if (found?.bySupport && isHandedOut(found.document))
    await ctx.runMutation(internal.supportAccess.noteDownload, { documentId });
  return found;
}
