/**
 * Which names of somebody on the firm's matters stay on record when their record is changed: a later conflict check
 * must still find them by each.
 */
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { findOrg } from "../../access";
import { refuse } from "../errors";
import { isMarkedClient, mayKnowMatter, placeForCheck, standings } from "./conflictHits";
import { allNamesOf } from "./filedNames";
import { createConflictMatcher, isHardlyAnother } from "./matchNames";

type Named = Pick<Doc<"parties">, "name" | "legalName" | "aliases">;

/** The other names that the changed record gets: a former own name is among them, unless the new ones lead there, too. */
export async function keepFormerNames(ctx: MutationCtx, party: Doc<"parties">, after: Named): Promise<string[]> {
  const { aliases = [] } = after;
  const isFound = (name: string, { name: own, legalName = "", aliases: others = [] }: Named) => {
    const hit = createConflictMatcher(name)({ name: own, aliases: [legalName, ...others].filter(Boolean) });
    return hit !== undefined && isHardlyAnother(hit);
  };
  if (allNamesOf(party).every((name) => isFound(name, after))) return aliases;
  const places = await standings(ctx, party._id, { withDeleted: true });
  const isFirm = (await ctx.db.get(party.organizationId))?.edition === "firm";
  if (!isFirm || (places.length === 0 && !isMarkedClient(party))) return aliases;

  const former = [party.name, party.legalName ?? ""].filter((name) => name && !isFound(name, after));
  const kept = { ...after, aliases: [...aliases, ...former] };
  const lost = allNamesOf(party).find((name) => !isFound(name, kept));
  if (lost === undefined || (await findOrg(ctx, "orgAdmin", party.organizationId))) return kept.aliases;
  for (const { matter } of places) {
    if (await mayKnowMatter(ctx, matter)) continue;
    const where = await placeForCheck(ctx, matter);
    return refuse(
      "FORBIDDEN",
      `Conflict checks find ${party.name} on ${where} by the name “${lost}”. Only its team or an admin can remove that.`,
    );
  }
  return kept.aliases;
}
