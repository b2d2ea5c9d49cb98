/*
 * Moves matters onto the Deleted shelf and back. Deleting stores the status that the matter had,
 * and restoring returns to it; both then report the change of status to the counts and write an
 * audit entry.
 */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { markClientsOf } from "../parties/clientMark";
import { recordMatterState } from "../today/counts";
import { audit } from "../writeAudit";

/** Moves a matter to the Deleted shelf, from which it can come back for 30 days. */
export async function deleteMatter(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  { withPartyId, actorUserId }: { withPartyId?: Id<"parties">; actorUserId?: Id<"users"> } = {},
): Promise<void> {
  // A second run would store "deleted" as the status to go back to, and start the time on the
  // shelf anew.
  if (matter.status === "deleted") return;
  const now = Date.now();
  await markClientsOf(ctx, matter);
  await ctx.db.patch(matter._id, {
    status: "deleted",
    statusBeforeDelete: matter.status,
    deletedAt: now,
    updatedAt: now,
    deletedWithPartyId: withPartyId,
  });
  await recordMatterState(ctx, matter, matter.status, "deleted");
  await audit(ctx, { action: "matter.delete", matterId: matter._id, actorUserId, metadata: { name: matter.name } });
}

export async function restoreMatter(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  actorUserId?: Id<"users">,
): Promise<void> {
  if (matter.status !== "deleted") return;
  // Falls back to active where no earlier status was stored.
  const status = matter.statusBeforeDelete ?? "active";
  // In a patch, undefined removes the field, so nothing of the deletion stays on the matter.
  await ctx.db.patch(matter._id, {
    status,
    statusBeforeDelete: undefined,
    deletedAt: undefined,
    deletedWithPartyId: undefined,
    updatedAt: Date.now(),
  });
  // The matter was read before the patch, so its status here is still "deleted".
  await recordMatterState(ctx, matter, matter.status, status);
  await audit(ctx, { action: "matter.restore", matterId: matter._id, actorUserId, metadata: { name: matter.name } });
}
