import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { forbid, libraryAccess, requireUser } from "../../access";
import { type ConflictHit, clientConflicts } from "../conflicts/conflictHits";
import { recordConflictCheck } from "../conflicts/recordCheck";
import { areReviewed } from "../conflicts/reviewedHits";
import { refuse } from "../errors";
import { linksOfMatter, putParty } from "../matters/placesOnMatters";
import { forgetReviews } from "../matters/relatedMatters";
import { sayIn } from "../ownWords";
import { reopenClient } from "./clientMark";
import { forgetOpposition, rememberPlace } from "./formerPlaces";

/** Gives the matter another client, after the same look at conflicts as a new matter gets. */
export async function changeClient(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  client: Doc<"parties">,
  review: Parameters<typeof areReviewed>[1] = {},
): Promise<void> {
  const { _id: matterId, organizationId } = matter;
  const user = await requireUser(ctx);
  // Whoever reads the matter reads the next client's library from then on: nobody opens what is closed to them.
  if (!(await libraryAccess(ctx, user, "read", client._id))) forbid("filing", await sayIn(ctx, organizationId));
  const found = await conflictsOfNext(ctx, matter, client);
  if (found) {
    if (!areReviewed(found.hits, review)) {
      const message = `Please review possible conflicts before ${client.name} becomes the client.`;
      return refuse("CONFLICT_REVIEW_REQUIRED", message, { hits: found.hits });
    }
    const { resolution } = review;
    await recordConflictCheck(ctx, { organizationId, matterId, ...found, resolution, userId: user._id });
  }
  await setClientOfRecord(ctx, matter, client._id);
  await reopenClient(ctx, client._id);
}

/** What stands in the way of this matter's next client. A legal department works for one company, and has no conflicts. */
export async function conflictsOfNext(
  ctx: QueryCtx,
  { _id: matterId, organizationId, clientPartyId: former, name }: Doc<"projects">,
  client: Doc<"parties">,
): Promise<{ names: string[]; hits: ConflictHit[] } | undefined> {
  if ((await ctx.db.get(organizationId))?.edition !== "firm") return undefined;
  const { names, hits } = await clientConflicts(ctx, client, [], name);
  // Whoever makes room on this matter is no reason against the next.
  return { names, hits: hits.filter((hit) => hit.matchedMatterId !== matterId || hit.matchedPartyId !== former) };
}

/** Changes the client of record, whose place among the matter's people always goes along. */
async function setClientOfRecord(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  clientPartyId: Id<"parties"> | undefined,
): Promise<void> {
  const clients = (await linksOfMatter(ctx, matter._id)).filter(({ role }) => role === "client");
  for (const link of clients) {
    const wasClient = link.partyId === matter.clientPartyId && link.partyId !== clientPartyId;
    if (!wasClient) continue;
    await rememberPlace(ctx, link);
    // Else the next change would be held back by it, also the one that takes this one back.
    await forgetOpposition(ctx, link);
    await ctx.db.delete(link._id);
  }
  if (clientPartyId && !clients.some(({ partyId }) => partyId === clientPartyId)) {
    await putParty(ctx, matter, { partyId: clientPartyId, role: "client" });
  }
  const at = Date.now();
  if (clientPartyId !== matter.clientPartyId) {
    await forgetReviews(ctx, matter);
    await ctx.db.patch(matter._id, { clientChosen: { byUserId: (await requireUser(ctx))._id, at } });
  }
  await ctx.db.patch(matter._id, { clientPartyId, updatedAt: at });
}
