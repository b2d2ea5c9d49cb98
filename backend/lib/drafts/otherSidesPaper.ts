/** Keeps papers of guests and of the firm apart where a disk would take two for one file, and open one as the other. */
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { findRecord, isGuest } from "../../access";
import { type DocumentRow, diskPlaceOf, isFromOutside } from "../documents/documentRecords";
import { FEW } from "../fewRows";

export const mayChange = async (ctx: MutationCtx, { _id }: DocumentRow): Promise<boolean> =>
  (await findRecord(ctx, "contribute", "documents", _id)) !== null;

/**
 * The paper of the other side that a Mac or Windows takes for the one at this path. Among the firm's own, Drafts/Memo.md
 * and drafts/Memo.md stay two: whoever has both on a disk that tells them apart would else find one in the other.
 */
export async function findOtherSidesPaper(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  sourcePath: string,
  own?: DocumentRow,
): Promise<DocumentRow | undefined> {
  const alike = await ctx.db
    .query("documents")
    .withIndex("by_disk_place", (q) => q.eq("diskPlace", diskPlaceOf(matter._id, sourcePath)))
    .take(FEW);
  const byGuest = await isGuest(ctx, matter);
  for (const paper of alike) {
    if (paper.sourcePath === sourcePath || paper._id === own?._id) continue;
    if (byGuest ? !(await mayChange(ctx, paper)) : await isFromOutside(ctx, paper)) return paper;
  }
  return undefined;
}
