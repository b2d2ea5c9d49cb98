import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { findSeat } from "../../access";
import { reopenClient } from "../parties/clientMark";
import { recordMatterState } from "../today/counts";
import { audit } from "../writeAudit";
import { putOnTeam, putParty } from "./placesOnMatters";

type NewMatter = Omit<
  Doc<"projects">,
  "_id" | "_creationTime" | "status" | "createdByUserId" | "updatedAt" | "clientPartyId"
> & { clientPartyId: Id<"parties"> };

/** Opens a matter: its client stands on it, and who opens it leads it. */
export async function openMatter(ctx: MutationCtx, user: Doc<"users">, fields: NewMatter): Promise<Id<"projects">> {
  const matterId = await ctx.db.insert("projects", {
    ...fields,
    status: "active",
    createdByUserId: user._id,
    updatedAt: Date.now(),
  });
  const matter = { _id: matterId, organizationId: fields.organizationId };
  await recordMatterState(ctx, matter, undefined, "active");
  await putParty(ctx, matter, { partyId: fields.clientPartyId, role: "client" });
  await reopenClient(ctx, fields.clientPartyId);
  // Support staff who set a matter up for the firm don't become its lawyers.
  if (!(await findSeat(ctx, user, fields.organizationId))?.support) {
    await putOnTeam(ctx, matter, { userId: user._id, role: "lead_attorney" });
  }
  await audit(ctx, {
    action: "matter.create",
    matterId,
    partyId: fields.clientPartyId,
    metadata: { name: fields.name },
  });
  return matterId;
}
