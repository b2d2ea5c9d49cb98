/** What happens to a client happens to its matters. An insurer may have thousands: they follow in steps. */
import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { deleteMatter, restoreMatter } from "../matters/deletedMatters";
import { eraseParty } from "./eraseParty";

/** Each is counted out of Today, with its dates and drafts. */
const STEP = 50;

export type Fate = "deleted" | "restored" | "erased";

/** Lets the client's matters follow it, in the name of who decided so. Somebody who is erased goes after the last one. */
export async function takeMattersAlong(
  ctx: MutationCtx,
  follow: { partyId: Id<"parties">; fate: Fate; byUserId: Id<"users"> },
): Promise<void> {
  const { partyId, fate, byUserId } = follow;
  const party = await ctx.db.get(partyId);
  // Somebody may have decided otherwise since.
  if (!party || (party.deletedAt === undefined) !== (fate === "restored")) return;
  const matters = await ctx.db
    .query("projects")
    .withIndex("by_client", (q) => q.eq("clientPartyId", partyId))
    .collect();
  const left = matters.filter((matter) =>
    fate === "restored" ? matter.deletedWithPartyId === partyId : matter.status !== "deleted",
  );
  for (const matter of left.slice(0, STEP)) {
    if (fate === "restored") await restoreMatter(ctx, matter, byUserId);
    else
      await deleteMatter(ctx, matter, { actorUserId: byUserId, ...(fate === "deleted" && { withPartyId: partyId }) });
  }
  if (left.length > STEP) await ctx.scheduler.runAfter(0, internal.retention.takeMattersAlong, follow);
  else if (fate === "erased") await eraseParty(ctx, party, byUserId);
}
