/**
 * Keeps a matter from being renamed to "A v. B" where B is the firm's own client: the name would say what nobody has
 * reviewed. Whoever stands under People on the other side was reviewed there.
 */
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { invalid } from "../errors";
import { linksOfMatter } from "../matters/placesOnMatters";
import { OTHER_SIDE } from "./clashingRoles";
import { checkNames } from "./conflictHits";
import { opponentInCaption } from "./opponentInCaption";

export async function refuseClientInCaption(ctx: QueryCtx, matter: Doc<"projects">, name: string): Promise<void> {
  const client = matter.clientPartyId && (await ctx.db.get(matter.clientPartyId));
  const opponent = client && opponentInCaption(name, client);
  if (!opponent || opponent === opponentInCaption(matter.name, client)) return;
  if ((await ctx.db.get(matter.organizationId))?.edition !== "firm") return;
  const { hits } = await checkNames(ctx, matter.organizationId, [], client, name);
  const links = await linksOfMatter(ctx, matter._id);
  const reviewed = new Set(links.filter(({ role }) => OTHER_SIDE.includes(role)).map(({ partyId }) => partyId));
  const hit = hits.find(({ matchedPartyId }) => !reviewed.has(matchedPartyId));
  if (!hit) return;
  const who = hit.matchedPartyName === opponent ? opponent : `${opponent} may be ${hit.matchedPartyName}, who`;
  invalid(
    `${who} is on this firm's side. Add them under People as the other side first: the conflict is reviewed there.`,
  );
}
