/**
 * Which names of somebody on the firm's matters stay on record when their record is changed: a later conflict check
 * must still find them by each.
 */
import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { isFirmAdmin } from "../../access";
import { refuse } from "../errors";
import { isMarkedClient, mayKnowMatter, placeForCheck, standings } from "./conflictHits";
import { allNamesOf } from "./filedNames";
import { createConflictMatcher, isHardlyAnother } from "./matchNames";
import { SCORE } from "./scores";

type Named = Pick<Doc<"parties">, "name" | "legalName" | "aliases">;
type Names = Pick<Doc<"parties">, "aliases" | "replacedNames">;

/**
 * The other names that the changed record gets: a former own name is among them, unless the new ones lead there, too.
 * The spellings that a correction replaced are remembered: several small changes can make another name.
 */
export async function keepFormerNames(ctx: MutationCtx, party: Doc<"parties">, after: Named): Promise<Names> {
  const { aliases = [] } = after;
  const { replacedNames = [] } = party;
  const staying = allNamesOf(after);
  if (allNamesOf(party).every((name) => staying.includes(name))) {
    return { aliases, replacedNames: party.replacedNames };
  }
  const likeness = (name: string, { name: own, legalName = "", aliases: others = [] }: Named) => {
    const hit = createConflictMatcher(name)({ name: own, aliases: [legalName, ...others].filter(Boolean) });
    return hit && isHardlyAnother(hit) ? hit.score : 0;
  };
  const earlier = [...new Set([...replacedNames, ...allNamesOf(party)])];
  if (earlier.every((name) => likeness(name, after) === SCORE.same)) return { aliases };
  const places = await standings(ctx, party._id, { withDeleted: true });
  const isFirm = (await ctx.db.get(party.organizationId))?.edition === "firm";
  if (!isFirm || (places.length === 0 && !isMarkedClient(party) && !party.formerlyAgainst)) return { aliases };

  const kept = { ...after, aliases: [...aliases] };
  const replacedOwn = replacedNames.filter((name) => likeness(name, { ...party, aliases: [] }));
  for (const name of [party.name, party.legalName ?? "", ...replacedOwn]) {
    if (name && !likeness(name, kept)) kept.aliases.push(name);
  }
  const names = {
    aliases: kept.aliases,
    replacedNames: earlier.filter((name) => ![0, SCORE.same].includes(likeness(name, kept))),
  };
  const lost = earlier.find((name) => !likeness(name, kept));
  if (lost === undefined || (await isFirmAdmin(ctx, party.organizationId))) return names;
  for (const { matter } of places) {
    if (await mayKnowMatter(ctx, matter)) continue;
    const where = await placeForCheck(ctx, matter);
    return refuse(
      "FORBIDDEN",
      `Conflict checks find ${party.name} on ${where} by the name “${lost}”. Only its team or an admin can remove that.`,
    );
  }
  return names;
}
