/** A draft that the firm brought along and the assistant has revised goes on as one paper, with one name and one history. */
import { baseName } from "../../../shared/file-names";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { diskPlaceOf, isFromOutside } from "../documents/documentRecords";
import { contentTimeOf } from "../documents/documentVersions";
import { recordDocument } from "../today/counts";
import { ownOrigin } from "./generatedOrigin";
import { mayChange } from "./otherSidesPaper";
import type { Base } from "./savedAtSameTime";

type Origin = { sourcePath: string; generatedFromChatId?: string; generatedFromMessageId?: string };

/**
 * The assistant can only read where uploaded drafts lie. What it makes of one it saves among its own papers under the
 * same name, and the draft moves there. Answers from which version its text is made.
 */
export async function adoptDraft(
  ctx: MutationCtx,
  { _id: matterId }: Doc<"projects">,
  { sourcePath, generatedFromChatId, generatedFromMessageId }: Origin,
): Promise<Pick<Base, "contentUpdatedAt"> | null> {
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
  const origin = await ownOrigin(ctx, matterId, { generatedFromChatId, generatedFromMessageId });
  const askedAt = await beginningOf(ctx, origin.generatedFromMessageId);
  // Somebody may have saved it since the assistant read it, and only a version from before the question is surely known.
  const contentUpdatedAt = contentTimeOf(draft);
  return { contentUpdatedAt: contentUpdatedAt < askedAt ? contentUpdatedAt : 0 };
}

/** When the question was asked that this reply answers, perhaps as the last of several; 0 where no reply is known. */
async function beginningOf(ctx: MutationCtx, replyId: Id<"chatMessages"> | undefined): Promise<number> {
  const reply = replyId && (await ctx.db.get(replyId));
  if (!reply) return 0;
  return reply.continuesId ? beginningOf(ctx, reply.continuesId) : reply._creationTime;
}
