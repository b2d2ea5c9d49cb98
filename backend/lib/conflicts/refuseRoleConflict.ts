/** Holds somebody back from a side that clashes with theirs on other matters, until there is a reason on record. */
import { groupBy } from "../../../shared/group-by";
import { isReason } from "../../../shared/matters/conflict-reason";
import { MOST_PLACES } from "../../../shared/matters/most-places";
import { withStop } from "../../../shared/text/with-stop";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { refuse } from "../errors";
import { sayIn } from "../ownWords";
import { areOpposed, OUR_SIDE, type PartyRole } from "./clashingRoles";
import { opponentsNamed, placeForCheck, type RoleClash, roleConflicts } from "./conflictHits";
import { type ConflictsSeen, wasSeen } from "./reviewedHits";

/** Why a clash is right, and for whom that was said. */
type Answer = { reason?: string; seen?: ConflictsSeen };
type Place = Answer & {
  matterId: Id<"projects">;
  /** The matter's other people: nobody sues themselves, unless in another capacity. */
  others: readonly Doc<"matterParties">[];
};

export async function refuseRoleConflict(
  ctx: QueryCtx,
  party: Doc<"parties">,
  role: PartyRole,
  { matterId, others, ...answer }: Place,
): Promise<void> {
  if (isReason(answer.reason) && !answer.seen) return;
  const matter = (await ctx.db.get(matterId)) ?? undefined;
  const here = others
    .filter((link) => link.partyId === party._id && areOpposed(link.role, role))
    .map((link) => ({ party, role: link.role, matter }));
  // All at once: a reason for what is shown must not settle what isn't.
  const found = [...here, ...(await roleConflicts(ctx, party, role, matterId))];
  if (!isAnswered(found, answer)) await refuseClashes(ctx, party, found, here.length > 0);
}

/** Another name for a client may be the name of somebody whom the firm is against, and the other way round. */
export async function refuseOpponentsNames(
  ctx: QueryCtx,
  party: Doc<"parties">,
  names: readonly string[],
  answer: Answer,
): Promise<void> {
  if (isReason(answer.reason) && !answer.seen) return;
  const found = await opponentsNamed(ctx, party, names);
  if (!isAnswered(found, answer)) await refuseClashes(ctx, { ...party, name: names[0] ?? party.name }, found);
}

const isAnswered = (found: readonly RoleClash[], { reason, seen }: Answer): boolean =>
  isReason(reason) && found.every(({ party, role }) => wasSeen(seen, party._id, role));

async function refuseClashes(
  ctx: QueryCtx,
  party: Doc<"parties">,
  found: readonly RoleClash[],
  isHere = false,
): Promise<void> {
  const first = found.find(({ isFormer, notCompared }) => !isFormer && !notCompared) ?? found[0];
  if (!first) return;
  // An insurer may be the client of thousands: a reason is given for somebody in a role, wherever they have it.
  const inRoles = groupBy(found, (clash) => `${clash.party._id} ${clash.role}`);
  const conflicts = await Promise.all(
    [...inRoles.values()]
      .flatMap((same) => same.slice(0, MOST_PLACES))
      .map(async (clash) => ({
        partyId: clash.party._id,
        matterId: clash.matter?._id ?? "",
        matterName: clash.notCompared
          ? `${clash.notCompared} people of such names, too many to look up one by one`
          : [
              ...(clash.party._id === party._id ? [] : [clash.party.name]),
              clash.matter ? await placeForCheck(ctx, clash.matter) : "no matter at present",
            ].join(" in ") + (clash.isFormer && clash.matter ? " (taken off since)" : ""),
        role: clash.role,
      })),
  );
  const isSameName = first.party.name === party.name;
  const another = isSameName ? "is also the name of somebody who" : `may be ${first.party.name}, who`;
  const who = first.party._id === party._id ? party.name : `${party.name} ${another}`;
  const say = await sayIn(ctx, party.organizationId);
  const place = isHere ? "is on the other side of this very matter already" : say(placeOf(first));
  refuse("ROLE_CONFLICT", `${withStop(`${who} ${place}`)} Say why that is right here.`, { conflicts });
}

function placeOf({ role, matter, isFormer, notCompared }: RoleClash): string {
  if (notCompared) return "shares the name with too many people to look up one by one";
  if (isFormer && !matter) return "was a client of this firm";
  if (isFormer) return "was on the other side of another matter of this firm";
  if (!OUR_SIDE.includes(role)) return "is on the other side of another matter of this firm";
  return matter ? "stands on this firm's side of another matter" : "is a client of this firm";
}
