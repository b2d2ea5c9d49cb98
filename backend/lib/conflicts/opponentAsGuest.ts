/** Keeps whoever stands on the other side of a matter from reading it as its guest. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { firmDomain } from "../emailAddresses";
import { refuse } from "../errors";
import { guestsOf } from "../guests/mattersAsGuest";
import { asSeen } from "../lookAlikes";
import { linksOfMatter, linksOfParty } from "../matters/placesOnMatters";
import { personName } from "../people";
import { OTHER_SIDE, type PartyRole } from "./clashingRoles";
import { nameForCheck } from "./conflictHits";
import { allNamesOf } from "./filedNames";

type Person = { email: string; name?: string };

/**
 * The same address; of opposing counsel also another one of their firm. A name alone tells only while no address is on
 * file: two people may well be called John Smith.
 */
function isFrom(party: Doc<"parties">, role: PartyRole, { email, name }: Person): boolean {
  const known = party.email?.trim().toLowerCase();
  if (known) {
    const firm = role === "opposing_counsel" ? firmDomain(known) : undefined;
    return known === email || (firm !== undefined && firm === firmDomain(email));
  }
  return name !== undefined && allNamesOf(party).some((other) => asSeen(other) === asSeen(name));
}

const personOf = (user: Doc<"users">): Person => ({ email: user.email, name: personName(user) });

/** Who of the matter's other side would come in under this address. */
export async function opponentAt(
  ctx: QueryCtx,
  matterId: Id<"projects">,
  email: string,
): Promise<Doc<"parties"> | undefined> {
  const users = await ctx.db
    .query("users")
    .withIndex("by_email", (q) => q.eq("email", email))
    .collect();
  const people = [{ email }, ...users.map(personOf)];
  for (const { partyId, role } of await linksOfMatter(ctx, matterId)) {
    const party = OTHER_SIDE.includes(role) ? await ctx.db.get(partyId) : null;
    if (party && people.some((person) => isFrom(party, role, person))) return party;
  }
  return undefined;
}

/** An insurer may have thousands: the newest are looked through, each with those who stand on its other side. */
const MOST_MATTERS = 500;

/** Whether somebody from outside stands against a client on any of these matters of theirs. */
export async function isAgainstClient(
  ctx: QueryCtx,
  user: Doc<"users">,
  matters: readonly Doc<"projects">[],
): Promise<boolean> {
  const newest = matters.filter(({ status }) => status !== "deleted").slice(-MOST_MATTERS);
  const links = (await Promise.all(newest.map(({ _id }) => linksOfMatter(ctx, _id)))).flat();
  // Counsel may be against the client on most of them.
  const places = new Map(links.map((link) => [`${link.partyId} ${link.role}`, link]));
  const opposing = [...places.values()].filter(({ role }) => OTHER_SIDE.includes(role));
  const found = await Promise.all(
    opposing.map(async ({ partyId, role }) => {
      const party = await ctx.db.get(partyId);
      return party !== null && isFrom(party, role, personOf(user));
    }),
  );
  return found.includes(true);
}

/** An insurer may be the opponent on thousands of matters, so that each is asked for nothing but its guests. */
async function readersOutside(
  ctx: QueryCtx,
  _id: Id<"projects">,
  { organizationId }: Doc<"parties">,
): Promise<Doc<"users">[]> {
  const guests = await guestsOf(ctx, { _id, organizationId });
  const users = await Promise.all(guests.map(({ userId }) => ctx.db.get(userId)));
  return users.filter((user) => user !== null);
}

/** Whoever reads the matter already has to leave it first. */
export async function refuseGuestAsOpponent(
  ctx: QueryCtx,
  matterId: Id<"projects">,
  partyId: Id<"parties">,
  role: PartyRole,
): Promise<void> {
  const party = OTHER_SIDE.includes(role) ? await ctx.db.get(partyId) : null;
  if (!party) return;
  for (const user of await readersOutside(ctx, matterId, party)) {
    if (!isFrom(party, role, personOf(user))) continue;
    const otherwise = party.email ? "" : ` If ${party.name} is somebody else, enter their e-mail address first.`;
    refuse(
      "PRECONDITION_FAILED",
      `${personName(user)} (${user.email}) reads this matter as a guest. Remove that access under Outside counsel first.${otherwise}`,
    );
  }
}

/**
 * The same where somebody who stands on the other side gets another name or address, or becomes one with another record:
 * by that they may turn out to be a guest. To be called before each such change.
 */
export async function refuseOpponentKnownAsGuest(
  ctx: QueryCtx,
  party: Doc<"parties">,
  change: Partial<Doc<"parties">>,
): Promise<void> {
  const changed = { ...party, ...change };
  const isSame = party.email === changed.email && allNamesOf(party).join("\n") === allNamesOf(changed).join("\n");
  if (isSame) return;
  for (const { matterId, role } of await linksOfParty(ctx, party._id)) {
    if (!OTHER_SIDE.includes(role)) continue;
    const found = (await readersOutside(ctx, matterId, party))
      .map(personOf)
      .some((person) => isFrom(changed, role, person) && !isFrom(party, role, person));
    const matter = found && (await ctx.db.get(matterId));
    if (!matter) continue;
    const where = await nameForCheck(ctx, matter);
    refuse(
      "PRECONDITION_FAILED",
      `${party.name} stands on the other side of ${where}, which somebody of that name or address reads as a guest. That access has to be removed first, under Outside counsel.`,
    );
  }
}
