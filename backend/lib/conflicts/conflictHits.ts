/**
 * Whom a conflict check finds by a name, former clients without a matter among them, and when that is a conflict of
 * interest: being for and against somebody at once.
 */
import { getDocumentSize } from "convex/values";
import { groupBy } from "../../../shared/group-by";
import { MOST_PLACES } from "../../../shared/matters/most-places";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { asBeforeDeletion, matterAccess, matterScope } from "../../access";
import { FEW } from "../fewRows";
import { linksOfParty } from "../matters/placesOnMatters";
import { areOpposed, CLASHING, OTHER_SIDE, OUR_SIDE, type PartyRole } from "./clashingRoles";
import { allNamesOf, findNamesakes, type Namesake } from "./filedNames";
import { opponentInCaption } from "./opponentInCaption";
import { SCORE } from "./scores";

export type ConflictHit = Doc<"conflictChecks">["hits"][number];

/** Neither deleted nor still being taken in. */
export const isAlive = (matter: Doc<"projects"> | null | undefined): matter is Doc<"projects"> =>
  matter !== null && matter !== undefined && matter.status !== "deleted" && matter.status !== "draft";

/** A deleted matter can come back, with everybody on it: for conflicts of interest it counts until it is erased. */
const mayComeBack = ({ status, statusBeforeDelete }: Doc<"projects">) =>
  status === "deleted" && statusBeforeDelete !== "draft";

/** Where the party stands: its links to the firm's living matters, or also to those that can come back. */
export async function standings(ctx: QueryCtx, partyId: Id<"parties">, { withDeleted = false } = {}) {
  const links = await linksOfParty(ctx, partyId);
  const known = links.length > FEW ? await mattersAround(ctx, partyId) : undefined;
  const found = await Promise.all(
    links.map(async (link) => ({ link, matter: known?.get(link.matterId) ?? (await ctx.db.get(link.matterId)) })),
  );
  return found.flatMap(({ link, matter }) =>
    matter && (isAlive(matter) || (withDeleted && mayComeBack(matter))) ? [{ link, matter }] : [],
  );
}

/** Where the firm was against the party, who was taken off since. Whoever is on a side there today was put right. */
async function formerOpposition(ctx: QueryCtx, party: Doc<"parties">, today: Awaited<ReturnType<typeof standings>>) {
  const sided = today.filter(({ link }) => OUR_SIDE.includes(link.role) || OTHER_SIDE.includes(link.role));
  const corrected = new Set(sided.map(({ matter }) => matter._id));
  const former = (party.formerlyAgainst ?? []).filter(({ matterId }) => !corrected.has(matterId));
  const found = await Promise.all(
    former.map(async ({ matterId, role }) => ({ role, matter: await ctx.db.get(matterId) })),
  );
  return found.flatMap(({ role, matter }) =>
    matter && (isAlive(matter) || mayComeBack(matter)) ? [{ role, matter, isFormer: true as const }] : [],
  );
}

/**
 * An insurer may stand on more matters than a transaction can look up one by one, so all of the firm's are read. That is
 * half of what a transaction can read, and a check may meet several insurers of like names: each call of the server,
 * which has a `db` of its own, reads them once.
 */
async function mattersAround({ db }: QueryCtx, partyId: Id<"parties">): Promise<MattersById> {
  const party = await db.get(partyId);
  const known = firmsMatters.get(db);
  if (!party || known?.organizationId === party.organizationId) return known?.matters ?? new Map();
  const { organizationId } = party;
  const ofFirm = db.query("projects").withIndex("by_org_status", (q) => q.eq("organizationId", organizationId));
  const matters = ofFirm.collect().then((found) => new Map(found.map((matter) => [matter._id, matter])));
  firmsMatters.set(db, { organizationId, matters });
  return matters;
}

type MattersById = Map<Id<"projects">, Doc<"projects">>;
const firmsMatters = new WeakMap<object, { organizationId: Id<"organizations">; matters: Promise<MattersById> }>();

/**
 * Whom the firm knows by names like the given ones: one hit for each party, matter and role. A client without a matter
 * counts too, so that nobody becomes a client twice.
 */
export async function conflictHits(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  names: readonly string[],
): Promise<ConflictHit[]> {
  const hits: ConflictHit[] = [];
  const namesakes = await findNamesakes(ctx, organizationId, names);
  let [bytes, lookUps] = [MOST_BYTES, MOST_LOOK_UPS];
  for (const [place, { partyId, matches }] of namesakes.entries()) {
    if (bytes < 0 || lookUps < 0) return [...hits, ...notCompared(namesakes.slice(place))];
    const party = await ctx.db.get(partyId);
    if (!party) continue;
    // Whose matter as a client was deleted is marked as one.
    const own = await standings(ctx, party._id, { withDeleted: true });
    bytes -= getDocumentSize(party);
    // Whoever reviews a hit is shown its matter, which is looked up again.
    lookUps -= 2 + 2 * Math.min(own.length, FEW);
    const counted = own.filter(({ link, matter }) => isAlive(matter) || link.role !== "client");
    const former = (await formerOpposition(ctx, party, own)).slice(0, MOST_PLACES);
    const places: Pick<ConflictHit, "matchedRole" | "matchedMatterId" | "isDeleted" | "isFormer">[] = [
      ...groupBy(counted, ({ link }) => link.role).values(),
    ].flatMap((inRole) =>
      inRole.slice(0, MOST_PLACES).map(({ link, matter }) => ({ matchedRole: link.role, matchedMatterId: matter._id })),
    );
    places.push(
      ...former.map(({ role, matter, isFormer }) => ({ matchedRole: role, matchedMatterId: matter._id, isFormer })),
    );
    // Whoever was deleted from the directory is still against the firm, or with it, on the matters where they stand.
    if ((await isClientOfFirm(ctx, party)) && places.every(({ matchedRole }) => matchedRole !== "client"))
      places.push({ matchedRole: "client", ...pastOf(party) });
    for (const match of matches) {
      for (const place of places) {
        hits.push({ matchedPartyId: party._id, matchedPartyName: party.name, ...match, ...place });
      }
    }
  }
  return hits;
}

/**
 * In some firms thousands share a family name. A transaction has room to look at so many of them, and for opening a
 * matter besides.
 */
const MOST_BYTES = 6_500_000;
const MOST_LOOK_UPS = 2_400;

/** One hit for each name that was asked for, with the number of people whom there was no room to look at. */
function notCompared(rest: readonly Namesake[]): ConflictHit[] {
  const found = rest.flatMap(({ partyId, name, matches }) =>
    matches.map((match) => ({ matchedPartyId: partyId, matchedPartyName: name, ...match })),
  );
  // The surest by that name: the others may have come first for another one.
  found.sort((a, b) => b.score - a.score);
  return [...groupBy(found, ({ matchedQueryName }) => matchedQueryName).values()].flatMap((same) =>
    same.slice(0, 1).map((first) => ({ ...first, matchedRole: "other" as const, notCompared: same.length })),
  );
}

/** A client, or a former one, also without a matter. */
export const isMarkedClient = ({ clientOfFirm, clientStatus }: Doc<"parties">): boolean =>
  clientOfFirm !== undefined || clientStatus !== undefined;

/** What the firm owes a former client is less than what it owes one of today. */
const pastOf = ({ deletedAt, clientStatus }: Doc<"parties">): Pick<ConflictHit, "isDeleted" | "isFormer"> =>
  deletedAt ? { isDeleted: true } : clientStatus === "inactive" ? { isFormer: true } : {};

/** A client who was deleted comes back with her matters when she is restored. */
async function isClientOfFirm(ctx: QueryCtx, party: Doc<"parties">): Promise<boolean> {
  if (isMarkedClient(party) || !party.deletedAt) return isMarkedClient(party);
  const matters = ctx.db.query("projects").withIndex("by_client", (q) => q.eq("clientPartyId", party._id));
  return (await matters.first()) !== null;
}

/**
 * What stands in the way of being for this client and against the others. That the client stands elsewhere as the
 * firm's client, or beside it, is no conflict.
 */
export async function clientConflicts(
  ctx: QueryCtx,
  client: Doc<"parties">,
  opposing: readonly string[] = [],
  matterName = "",
): Promise<{ names: string[]; hits: ConflictHit[] }> {
  const own = allNamesOf(client).filter((name) => !opposing.includes(name));
  const names = [...own, ...opposing];
  const found = await checkNames(ctx, client.organizationId, names, client, matterName);
  const hits = found.hits.filter(
    ({ matchedPartyId, matchedQueryName, matchedRole, isOpponent, notCompared: more }) =>
      isOpponent ||
      more ||
      matchedPartyId !== client._id ||
      !own.includes(matchedQueryName) ||
      OTHER_SIDE.includes(matchedRole),
  );
  const isNews = await Promise.all(
    hits.map(async ({ matchedQueryName, matchedRole, matchedMatterId }) => {
      // A matter that was deleted is often made anew, against the same people.
      const isAgain = !own.includes(matchedQueryName) && OTHER_SIDE.includes(matchedRole);
      const matter = isAgain && matchedMatterId ? await ctx.db.get(matchedMatterId) : null;
      return matter?.status !== "deleted";
    }),
  );
  return { names: found.names, hits: hits.filter((_, place) => isNews[place]) };
}

/**
 * What a check of these names finds, and of whom the matter's own name puts on the other side: the firm's client may be
 * that in a matter that nobody wrote any opponent down for, as with cases from a disk. Other people of the same family
 * name are no reason to ask there.
 */
export async function checkNames(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  names: readonly string[],
  client: Pick<Doc<"parties">, "name" | "aliases" | "legalName">,
  matterName: string,
): Promise<{ names: string[]; hits: ConflictHit[] }> {
  const opponent = opponentInCaption(matterName, client);
  const asked = [...new Set([...names, ...(opponent ? [opponent] : [])])];
  const found = await conflictHits(ctx, organizationId, asked);
  // "Harlow Freight" is Harlow Freight Lines, but "Harlow" may be anybody.
  const least = opponent?.includes(" ") ? SCORE.relative : SCORE.part;
  const ours = found.filter(
    (hit) =>
      hit.matchedQueryName === opponent &&
      (hit.notCompared || CLASHING.opposing_party.includes(hit.matchedRole)) &&
      hit.score >= least,
  );
  // The firm may well work for somebody and for their company.
  const own = allNamesOf(client);
  const isOfNote = ({ matchedQueryName, matchedRole, score, notCompared: more }: ConflictHit) =>
    more ||
    score > SCORE.family ||
    areOpposed(own.includes(matchedQueryName) ? "client" : "opposing_party", matchedRole);
  const hits = found.filter((hit) => names.includes(hit.matchedQueryName) && isOfNote(hit));
  return { names: asked, hits: [...hits, ...ours.map((hit) => ({ ...hit, isOpponent: true as const }))] };
}

/**
 * The hits as a person reviews them: one for each party and asked name, and one for what is over. That somebody is a
 * client without a matter stands apart: "a client and the opposing party on another matter" would be somebody else.
 */
export function foldHits(hits: readonly ConflictHit[]) {
  const folded = new Map<string, { first: ConflictHit; roles: Set<PartyRole>; matters: Set<string> }>();
  for (const hit of hits) {
    const key = `${hit.matchedPartyId} ${hit.matchedQueryName} ${hit.isFormer} ${hit.matchedMatterId === undefined}`;
    const entry = folded.get(key) ?? { first: hit, roles: new Set(), matters: new Set() };
    entry.roles.add(hit.matchedRole);
    if (hit.matchedMatterId) entry.matters.add(hit.matchedMatterId);
    folded.set(key, entry);
  }
  return [...folded.values()].map(({ first, roles, matters }) => ({
    matchedPartyId: first.matchedPartyId,
    matchedPartyName: first.matchedPartyName,
    matchedQueryName: first.matchedQueryName,
    matchType: first.matchType,
    ...(first.isDeleted && { isDeleted: true }),
    ...(first.isFormer && { isFormer: true }),
    ...(first.notCompared && { notCompared: first.notCompared }),
    roles: [...roles],
    matters: matters.size,
  }));
}

export type RoleClash = {
  party: Doc<"parties">;
  role: PartyRole;
  matter?: Doc<"projects">;
  isFormer?: true;
  notCompared?: number;
};

/**
 * Where the party stands on the opposite side of other matters, or somebody who may be the same under another name: a
 * firm can't be for and against somebody. A legal department has no names to compare: it works for one company.
 */
export async function roleConflicts(
  ctx: QueryCtx,
  party: Doc<"parties">,
  role: PartyRole,
  matterId: Id<"projects">,
): Promise<RoleClash[]> {
  const clashing = CLASHING[role];
  if (clashing.length === 0) return [];
  const own = await standings(ctx, party._id, { withDeleted: true });
  const places = own.map(({ link, matter }) => ({ party, role: link.role, matter }));
  const former = (await formerOpposition(ctx, party, own)).map((place) => ({ party, ...place }));
  const alike = await alikeElsewhere(ctx, party, allNamesOf(party));
  // Whoever is the client of a matter is no client without one.
  const isClient = places.some((place) => place.role === "client");
  const others = alike.filter((clash) => clash.notCompared || !isClient || clash.party._id !== party._id);
  const found: RoleClash[] = [...places, ...others, ...former];
  const isHere = (clash: RoleClash) => clash.matter?._id === matterId;
  const clashes = found.filter((clash) => clash.notCompared || (!isHere(clash) && clashing.includes(clash.role)));
  if (role !== "witness" && role !== "expert") return clashes;
  // This matter's own client may well testify in it.
  const clients = new Set(found.flatMap((clash) => (isHere(clash) && clash.role === "client" ? clash.party._id : [])));
  return clashes.filter((clash) => clash.notCompared || !clients.has(clash.party._id));
}

/** Who stands against the party under names that are to be the party's as well. */
export async function opponentsNamed(
  ctx: QueryCtx,
  party: Doc<"parties">,
  names: readonly string[],
): Promise<RoleClash[]> {
  const own = (await standings(ctx, party._id, { withDeleted: true })).map(({ link }) => link.role);
  if (isMarkedClient(party)) own.push("client");
  const alike = own.length > 0 && names.length > 0 ? await alikeElsewhere(ctx, party, names) : [];
  return alike.filter(
    (clash) => clash.notCompared || (clash.party._id !== party._id && own.some((role) => areOpposed(role, clash.role))),
  );
}

async function alikeElsewhere(ctx: QueryCtx, party: Doc<"parties">, names: readonly string[]): Promise<RoleClash[]> {
  const { organizationId } = party;
  if ((await ctx.db.get(organizationId))?.edition !== "firm") return [];
  const hits = (await conflictHits(ctx, organizationId, names)).filter(
    // Where the party itself stands is known; that it is a client without a matter only the hits say.
    (hit) => hit.matchedPartyId !== party._id || !hit.matchedMatterId,
  );
  const once = new Map(hits.map((hit) => [`${hit.matchedPartyId} ${hit.matchedMatterId} ${hit.matchedRole}`, hit]));
  const clashes = [...once.values()].map(async ({ matchedPartyId, matchedMatterId, matchedRole: role, ...hit }) => {
    const alike = await ctx.db.get(matchedPartyId);
    const matter = matchedMatterId && (await ctx.db.get(matchedMatterId));
    const { isFormer, notCompared: more } = hit;
    const marks = { ...(isFormer && { isFormer }), ...(more && { notCompared: more }) };
    return alike ? [{ party: alike, role, ...(matter && { matter }), ...marks }] : [];
  });
  return (await Promise.all(clashes)).flat();
}

/** Whether the caller may open the matter, or could before it was deleted. */
export async function mayKnowMatter(ctx: QueryCtx, matter: Doc<"projects">): Promise<boolean> {
  return (await matterAccess(ctx, asBeforeDeletion(matter))) !== null;
}

/** A matter that has this party among its people, whom only its team changes, and that is closed to the caller. */
export async function findClosedPlace(ctx: QueryCtx, party: Doc<"parties">): Promise<Doc<"projects"> | undefined> {
  const open = await matterScope(ctx, party.organizationId);
  if (open === "all") return undefined;
  const places = await standings(ctx, party._id, { withDeleted: true });
  return places.find(({ matter }) => !open.includes(matter._id))?.matter;
}

/** What a conflict check may call a matter: the names of those that are closed to the caller stay with their teams. */
export const nameForCheck = async (ctx: QueryCtx, matter: Doc<"projects">): Promise<string> =>
  (await mayKnowMatter(ctx, matter)) ? matter.name : CLOSED;
export const CLOSED = "a matter that you can't open";

/** The same in a sentence of its own, where nobody would look for the matter among the deleted ones. */
export const placeForCheck = async (ctx: QueryCtx, matter: Doc<"projects">): Promise<string> =>
  `${await nameForCheck(ctx, matter)}${matter.status === "deleted" ? " (deleted, but not erased yet)" : ""}`;
