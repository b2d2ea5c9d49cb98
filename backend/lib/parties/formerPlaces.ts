/** What is remembered of a place on a matter that somebody loses: conflict checks go on finding on which side it was. */
import { isSlip } from "../../../shared/matters/put-by-slip";
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { OTHER_SIDE } from "../conflicts/clashingRoles";
import { markAsClient } from "./clientMark";

/** To be called before the place is taken away, or becomes another. */
export async function rememberPlace(ctx: MutationCtx, place: Doc<"matterParties">): Promise<void> {
  const party = !isSlip(place) && (await ctx.db.get(place.partyId));
  if (!party || (await ctx.db.get(place.matterId))?.firmRole === "observer") return;
  if (place.role === "client") {
    await markFormerClient(ctx, party, place);
    await forgetOpposition(ctx, place);
  }
  if (OTHER_SIDE.includes(place.role)) await noteFormerOpponent(ctx, party, place);
}

async function markFormerClient(ctx: MutationCtx, party: Doc<"parties">, place: Doc<"matterParties">): Promise<void> {
  const links = ctx.db.query("matterParties").withIndex("by_party", (q) => q.eq("partyId", party._id));
  const other = links.filter((q) => q.and(q.eq(q.field("role"), "client"), q.neq(q.field("_id"), place._id)));
  const status = (await other.first()) ? "active" : "inactive";
  await markAsClient(ctx, party, { source: "matter", since: place._creationTime, status });
}

/** Whoever turned out to be the matter's client had been written down on its other side by mistake. */
export async function forgetOpposition(
  ctx: MutationCtx,
  { partyId, matterId }: Pick<Doc<"matterParties">, "partyId" | "matterId">,
): Promise<void> {
  const { formerlyAgainst = [] } = (await ctx.db.get(partyId)) ?? {};
  const others = formerlyAgainst.filter((place) => place.matterId !== matterId);
  if (others.length < formerlyAgainst.length) {
    await ctx.db.patch(partyId, { formerlyAgainst: others.length > 0 ? others : undefined });
  }
}

async function noteFormerOpponent(
  ctx: MutationCtx,
  { _id, formerlyAgainst = [] }: Doc<"parties">,
  { matterId, role }: Doc<"matterParties">,
): Promise<void> {
  if (formerlyAgainst.some((place) => place.matterId === matterId && place.role === role)) return;
  await ctx.db.patch(_id, { formerlyAgainst: [...formerlyAgainst, { matterId, role }] });
}
