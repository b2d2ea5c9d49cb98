/** Which versions of a document somebody may read: what the firm had replaced before it let them in was not for them. */
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { cameAsGuestAt } from "../../access";

const MOST_VERSIONS = 1000;

/** The newest first. */
export async function versionsToRead(
  ctx: QueryCtx,
  { _id, matterId }: Doc<"documents">,
): Promise<Doc<"documentVersions">[]> {
  const versions = await ctx.db
    .query("documentVersions")
    .withIndex("by_document", (q) => q.eq("documentId", _id))
    .order("desc")
    .take(MOST_VERSIONS);
  const cameAt = await cameAsGuestAt(ctx, matterId);
  return versions.filter((_, index) => {
    const next = versions[index - 1];
    return !next || next._creationTime > cameAt;
  });
}
