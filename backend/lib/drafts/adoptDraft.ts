/** A draft that the firm brought along and the assistant has revised goes on as one paper, with one name and one history. */
import { baseName } from "../../../shared/file-names";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { type DocumentRow, diskPlaceOf, isFromOutside } from "../documentRecords";
import { recordDocument } from "../today/counts";
import { mayChange } from "./otherSidesPaper";

/**
 * The assistant can only read where uploaded drafts lie. What it makes of one it saves among its own papers under the
 * same name, and the draft moves there.
 */
export async function adoptDraft(
  ctx: MutationCtx,
  { _id: matterId }: Doc<"projects">,
  sourcePath: string,
): Promise<DocumentRow | null> {
  const ownDrafts = ctx.db
    .query("documents")
    .withIndex("by_matter_provenance", (q) => q.eq("matterId", matterId).eq("provenance", "firm_work_product"))
    .filter((q) => q.and(q.eq(q.field("filename"), baseName(sourcePath)), q.eq(q.field("sourcePath"), undefined)));
  const [draft, another] = (await ownDrafts.collect()).filter(({ archivedAt }) => !archivedAt);
  // Of two with one name nobody knows which is meant.
  if (!draft || another || !(await mayChange(ctx, draft)) || (await isFromOutside(ctx, draft))) return null;
  const paper = {
    source: "generated" as const,
    // Else it would be listed twice: lists take what the firm brought along from elsewhere.
    provenance: "tolvo_generated" as const,
    sourcePath,
    diskPlace: diskPlaceOf(matterId, sourcePath),
    relativePath: undefined,
  };
  await ctx.db.patch(draft._id, paper);
  await recordDocument(ctx, { ...draft, ...paper }, 1);
  return { ...draft, ...paper };
}
