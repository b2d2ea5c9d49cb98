/** Which record stands for somebody today: whoever was merged into another one goes on under that. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

const MOST_MERGES = 20;

/** The record itself, or the one it was merged into. */
export async function findKeptParty(ctx: QueryCtx, partyId: Id<"parties">): Promise<Doc<"parties"> | null> {
  let party = await ctx.db.get(partyId);
  for (let step = 0; party?.mergedInto && step < MOST_MERGES; step++) party = await ctx.db.get(party.mergedInto);
  return party;
}
