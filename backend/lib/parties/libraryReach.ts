/**
 * Tells of each of a client's matters since when documents of the library are in its people's hands: it hands on no more
 * than whoever chose its client had by themselves. What an admin opened stays open when they leave.
 */
import { isStaff, runsFirm } from "../../../shared/matters/roles";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { teamMatterIds } from "../matters/placesOnMatters";
import { findMembership } from "../people";

const chosenClient = ({ clientChosen, createdByUserId, _creationTime }: Doc<"projects">) =>
  clientChosen ?? { byUserId: createdByUserId, at: _creationTime };

export function libraryReach(ctx: QueryCtx, matters: readonly Doc<"projects">[]) {
  const isAdmin = remember(async (userId) => {
    const [first] = matters;
    const chooser = await ctx.db.get(userId);
    if (!first || !chooser || isStaff(chooser)) return false;
    return runsFirm((await findMembership(ctx, first.organizationId, userId))?.role);
  });
  const ownReach = async (matter: Doc<"projects">): Promise<number> => {
    const { byUserId, at } = chosenClient(matter);
    return (await isAdmin(byUserId)) ? 0 : at;
  };
  const reachOf = remember(async (userId) => {
    const places = new Set(await teamMatterIds(ctx, userId));
    return Math.min(...(await Promise.all(matters.filter(({ _id }) => places.has(_id)).map(ownReach))));
  });
  return async (matter: Doc<"projects">): Promise<number> =>
    Math.min(await ownReach(matter), await reachOf(chosenClient(matter).byUserId));
}

/** Asks once about each person. */
function remember<Answer>(ask: (userId: Id<"users">) => Promise<Answer>) {
  const known = new Map<Id<"users">, Promise<Answer>>();
  return (userId: Id<"users">): Promise<Answer> => {
    const answer = known.get(userId) ?? ask(userId);
    known.set(userId, answer);
    return answer;
  };
}
