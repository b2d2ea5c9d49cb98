/** Who may do what: the rights on a matter and in a firm, and the records that they open. */
import { SAY, type Say } from "../shared/edition-words";
import { isStaff, runsFirm, runsMatter } from "../shared/matters/roles";
import type { Doc, Id, TableNames } from "./_generated/dataModel";
import type { MutationCtx, QueryCtx } from "./_generated/server";
import { findUser } from "./lib/caller";
import { isAgainstClient } from "./lib/conflicts/opponentAsGuest";
import { notFound, refuse } from "./lib/errors";
import { FEW } from "./lib/fewRows";
import { closedPapers } from "./lib/guests/closedPapers";
import { type AddedFile, isGuestsOwn } from "./lib/guests/guestsOwnFiles";
import { linksOfParty, matterIdsOf, teamMatterIds } from "./lib/matters/placesOnMatters";
import { sayIn } from "./lib/ownWords";
import { findKeptParty } from "./lib/parties/keptParty";
import { libraryReach } from "./lib/parties/libraryReach";
import { findMembership } from "./lib/people";
import { createRowReader } from "./lib/rowsWithRoom";
import { audit } from "./lib/writeAudit";

/** What the caller may do on a matter; a record's right is that of the matter it belongs to. */
export type MatterRight = "read" | "ask" | "contribute" | "write" | "erase" | "filing" | "matterAdmin";
/** What the caller may do in an organisation. A visitor sees that it is there, and those of its matters open to them. */
export type OrgRight = "visitor" | "member" | "orgAdmin" | "orgOwner";
export type Right = MatterRight | OrgRight;

export type MatterAccess = {
  level: 1 | 2 | 3;
  source: "team" | "guest" | "support";
  canAsk: boolean;
  /** Since when an outside guest takes part. */
  guestSince?: number;
};

/** The caller's place in an organisation: a member's role, or the product's support staff and what they were let into. */
export type Seat =
  | { support: false; role: Doc<"organizationMembers">["role"] }
  | { support: true; role: "member"; matterIds?: Id<"projects">[] };

const MATTER_RIGHTS: Record<MatterRight, (access: MatterAccess) => boolean> = {
  read: () => true,
  ask: ({ canAsk }) => canAsk,
  // Guests add documents and notes. Of a record in the matter they have this right only when they added it: see `allows`.
  contribute: ({ level }) => level >= 2,
  write: ({ level, source }) => level >= 2 && source !== "guest",
  // Support staff can put a matter's papers aside; only the firm's own people delete them for good.
  erase: ({ level, source }) => level >= 2 && source === "team",
  filing: ({ source }) => source !== "guest",
  matterAdmin: ({ level, source }) => level === 3 && source !== "guest",
};

const ORG_RIGHTS: Record<OrgRight, (seat: Seat) => boolean> = {
  visitor: () => true,
  member: (seat) => !isLimited(seat),
  orgAdmin: ({ role }) => runsFirm(role),
  orgOwner: ({ role }) => role === "owner",
};

/** Support staff who were let into some matters only, and into nothing else of the firm. */
const isLimited = (seat: Seat) => seat.support && seat.matterIds !== undefined;

const REFUSALS: Record<Right, string> = {
  read: "You don't have access to this.",
  ask: "Asking Tolvo here stays with the firm.",
  contribute: "You can look at this, but not change it.",
  write: "Only the firm's own people who work on this can do this.",
  erase: "Deleting for good stays with the firm.",
  filing: "Only the firm's own people can decide this.",
  matterAdmin: "Only matter admins can change this.",
  visitor: "You are not a member of this firm.",
  member: "You are not a member of this firm.",
  orgAdmin: "Only the firm's owners and admins can do this.",
  orgOwner: "Only an owner of the firm can do this.",
};

const OLDER_FILE = "This was here before your matter. Ask an owner or admin of the firm to change it.";

/** The signed-in person, or null; a disabled account counts as nobody. */
export async function currentUser(ctx: QueryCtx): Promise<Doc<"users"> | null> {
  const user = await findUser(ctx);
  return user?.accountStatus === "active" ? user : null;
}

export async function requireUser(ctx: QueryCtx): Promise<Doc<"users">> {
  const user = await findUser(ctx);
  if (!user) return refuse("UNAUTHENTICATED", "Please sign in again.");
  if (user.accountStatus === "disabled") return refuse("FORBIDDEN", "This account has been disabled.");
  return user;
}

/** What the caller may do on the matter; null when it is closed to them. */
export async function matterAccess(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  caller?: Doc<"users"> | null,
): Promise<MatterAccess | null> {
  const user = caller === undefined ? await currentUser(ctx) : caller;
  if (!user || matter.status === "deleted") return null;
  const seat = await findSeat(ctx, user, matter.organizationId);
  if (matter.status === "draft") {
    return seat && matter.createdByUserId === user._id ? { level: 3, source: "team", canAsk: true } : null;
  }
  if (seat?.support && (!seat.matterIds || seat.matterIds.includes(matter._id))) {
    return { level: 3, source: "support", canAsk: true };
  }
  if (seat && !seat.support) {
    if (runsFirm(seat.role)) return { level: 3, source: "team", canAsk: true };
    const place = await ctx.db
      .query("matterTeam")
      .withIndex("by_matter_user", (q) => q.eq("matterId", matter._id).eq("userId", user._id))
      .first();
    // No invitation from the time before they joined outlives their place on the team.
    return place && { level: runsMatter(place.role) ? 3 : 2, source: "team", canAsk: true };
  }
  const guest = await ctx.db
    .query("projectMembers")
    .withIndex("by_matter_user", (q) => q.eq("matterId", matter._id).eq("userId", user._id))
    .first();
  if (!guest) return null;
  const { role, _creationTime: guestSince } = guest;
  return { level: role === "viewer" ? 1 : 2, source: "guest", canAsk: role === "admin", guestSince };
}

/** Whether the caller runs the matter, or would if it weren't deleted. */
export async function isMatterAdmin(ctx: QueryCtx, matter: Doc<"projects">): Promise<boolean> {
  const access = await matterAccess(ctx, asBeforeDeletion(matter));
  return access !== null && MATTER_RIGHTS.matterAdmin(access);
}

/** The matter as it would come back. */
export const asBeforeDeletion = (matter: Doc<"projects">): Doc<"projects"> =>
  matter.status === "deleted" ? { ...matter, status: matter.statusBeforeDelete ?? "active" } : matter;

/** Whether the caller comes from outside the firm. */
export const isGuest = async (ctx: QueryCtx, matter: Doc<"projects">): Promise<boolean> =>
  (await matterAccess(ctx, matter))?.source === "guest";

/** Since when the caller is a guest of the matter: what the firm had taken away before was not for them. Else 0. */
export async function cameAsGuestAt(ctx: QueryCtx, matterId: Id<"projects"> | undefined): Promise<number> {
  const matter = matterId && (await ctx.db.get(matterId));
  return (matter && (await matterAccess(ctx, matter))?.guestSince) || 0;
}

/** Whether the whole firm is open to the caller: not to guests, nor to support staff who were let into some matters. */
export const isOfFirm = async (ctx: QueryCtx, organizationId: Id<"organizations">): Promise<boolean> =>
  (await findOrg(ctx, "member", organizationId)) !== null;

/** Whether the caller is one of the firm's owners and admins. */
export const isFirmAdmin = async (ctx: QueryCtx, organizationId: Id<"organizations">): Promise<boolean> =>
  (await findOrg(ctx, "orgAdmin", organizationId)) !== null;

/** The caller's place in the organisation; null for strangers and for guests of single matters. */
export async function findSeat(
  ctx: QueryCtx,
  user: Doc<"users">,
  organizationId: Id<"organizations">,
): Promise<Seat | null> {
  const member = await findMembership(ctx, organizationId, user._id);
  if (!isStaff(user)) return member?.status === "active" ? { support: false, role: member.role } : null;

  // Support staff with a seat of their own stay support staff: every look of theirs is written down.
  if (member?.status === "active") {
    const organization = await ctx.db.get(organizationId);
    return organization?.isPersonal ? { support: false, role: member.role } : { support: true, role: "member" };
  }
  const grants = (await activeGrants(ctx, user._id)).filter((grant) => grant.organizationId === organizationId);
  if (grants.length === 0) return null;
  const isWholeFirm = grants.some((grant) => !grant.matterIds?.length);
  return {
    support: true,
    role: "member",
    ...(!isWholeFirm && { matterIds: grants.flatMap((grant) => grant.matterIds ?? []) }),
  };
}

/** Where the person works: the organisation they chose, while they have a seat in it. Else a firm comes before their own. */
export async function workingOrg(ctx: QueryCtx, user: Doc<"users">): Promise<Id<"organizations"> | undefined> {
  const chosen = user.activeOrganizationId;
  if (chosen && (await findSeat(ctx, user, chosen))) return chosen;
  const seats = await ctx.db
    .query("organizationMembers")
    .withIndex("by_user", (q) => q.eq("userId", user._id))
    .collect();
  const open = await Promise.all(
    seats.filter(({ status }) => status === "active").map((seat) => ctx.db.get(seat.organizationId)),
  );
  return (open.find((each) => each && !each.isPersonal) ?? open.find((each) => each))?._id;
}

export async function activeGrants(ctx: QueryCtx, staffUserId: Id<"users">): Promise<Doc<"supportGrants">[]> {
  const grants = await ctx.db
    .query("supportGrants")
    .withIndex("by_staff_status", (q) => q.eq("staffUserId", staffUserId).eq("status", "active"))
    .collect();
  return grants.filter((grant) => grant.expiresAt === undefined || grant.expiresAt > Date.now());
}

/** The record; for a person who was merged into another one, that one. */
async function getKept<Table extends TableNames>(ctx: QueryCtx, id: Id<Table>): Promise<Doc<Table> | null> {
  const partyId = ctx.db.normalizeId("parties", id);
  return partyId ? ((await findKeptParty(ctx, partyId)) as Doc<Table> | null) : ctx.db.get(id);
}

/** For queries: the record, or null when it is missing or closed to the caller. Their ids are outside text. */
export async function findRecord<Table extends TableNames>(
  ctx: QueryCtx,
  right: Right,
  table: Table,
  id: string,
): Promise<Doc<Table> | null> {
  const known = ctx.db.normalizeId(table, id);
  const row = known && (await getKept(ctx, known));
  if (!row) return null;
  const user = await currentUser(ctx);
  return user && (await allows(ctx, user, right, row)) ? row : null;
}

/** For mutations: the record, or a refusal. */
export async function requireRecord<Table extends TableNames>(
  ctx: MutationCtx,
  right: Right,
  id: Id<Table>,
): Promise<Doc<Table>> {
  const user = await requireUser(ctx);
  const row = await getKept(ctx, id);
  if (!row) return notFound();
  const allowed = await allows(ctx, user, right, row);
  if (!allowed) {
    const isClosed = !isOrgRight(right) && !(await allows(ctx, user, "read", row));
    const say = await sayIn(ctx, await organizationOf(ctx, row));
    if (!isClosed && !isOrgRight(right) && (await isOlderFile(ctx, user, row))) {
      return refuse("FORBIDDEN", say(OLDER_FILE));
    }
    return forbid(isClosed ? "read" : right, say);
  }
  if (allowed.support && right !== "read") await auditSupport(ctx, row);
  return row;
}

/** Whether somebody who works for the client is held from a file of its library only by its age. */
async function isOlderFile(ctx: QueryCtx, user: Doc<"users">, row: Row): Promise<boolean> {
  const { clientPartyId } = row as Placed;
  if (!clientPartyId || !ctx.db.normalizeId("documents", row._id)) return false;
  return (await libraryAccess(ctx, user, "write", clientPartyId)) !== null;
}

/** For queries: the organisation, or null. */
export async function findOrg(
  ctx: QueryCtx,
  right: OrgRight,
  organizationId: string,
): Promise<Doc<"organizations"> | null> {
  const id = ctx.db.normalizeId("organizations", organizationId);
  const user = id && (await currentUser(ctx));
  const seat = user && (await findSeat(ctx, user, id));
  return seat && ORG_RIGHTS[right](seat) ? ctx.db.get(id) : null;
}

/** For mutations: the organisation, or a refusal. */
export async function requireOrg(
  ctx: MutationCtx,
  right: OrgRight,
  organizationId: Id<"organizations">,
): Promise<Doc<"organizations">> {
  const user = await requireUser(ctx);
  const organization = await ctx.db.get(organizationId);
  if (!organization) return notFound();
  const seat = await findSeat(ctx, user, organizationId);
  if (!seat || !ORG_RIGHTS[right](seat)) return forbid(right, SAY[organization.edition]);
  if (seat.support) await auditSupport(ctx, organization);
  return organization;
}

/** Whether somebody has the right now, whoever calls: what they have only offered ends with it. */
export async function holdsRight(ctx: QueryCtx, userId: Id<"users">, right: Right, row: Row): Promise<boolean> {
  return (await rightOf(ctx, userId, right, row)) !== null;
}

/** Whether they may also let others in. Support staff hand on nothing. */
export async function mayInvite(ctx: QueryCtx, userId: Id<"users">, right: Right, row: Row): Promise<boolean> {
  return (await rightOf(ctx, userId, right, row))?.support === false;
}

async function rightOf(ctx: QueryCtx, userId: Id<"users">, right: Right, row: Row) {
  const user = await ctx.db.get(userId);
  return user?.accountStatus === "active" ? allows(ctx, user, right, row) : null;
}

/** Refuses with the sentence that belongs to the right. Most of them name the organisation, as it calls itself. */
export function forbid(...[right, say = SAY.firm]: ["read" | "contribute" | "matterAdmin"] | [Right, Say]): never {
  return refuse("FORBIDDEN", say(REFUSALS[right]));
}

type Row = { _id: string };

/** Fields by which a row tells what it belongs to. */
type Placed = Row & {
  organizationId?: Id<"organizations">;
  matterId?: Id<"projects">;
  clientPartyId?: Id<"parties">;
  documentId?: Id<"documents">;
  chatId?: Id<"chats">;
  ownerId?: Id<"users">;
  userId?: Id<"users">;
};

/** Where a row belongs, by itself or through what it hangs on. */
async function organizationOf(ctx: QueryCtx, row: Row): Promise<Id<"organizations"> | undefined> {
  const { organizationId, matterId, documentId, chatId } = row as Placed;
  const holderId = matterId ?? documentId ?? chatId;
  return (
    ctx.db.normalizeId("organizations", row._id) ??
    organizationId ??
    (holderId && (await ctx.db.get(holderId)))?.organizationId
  );
}

/** For lists of a matter's documents, and of what names them: tells which of them the caller may know. */
export async function createReadable(
  ctx: QueryCtx,
  matter: Doc<"projects">,
): Promise<(id: string | undefined) => boolean> {
  const closed = (await isGuest(ctx, matter)) ? await closedPapers(ctx, matter._id) : undefined;
  return (id) => !id || !closed?.has(id);
}

/** For a guest of the matter, which of its documents are theirs to change; undefined for everybody else. */
export async function guestsOwn(
  ctx: QueryCtx,
  matter: Doc<"projects">,
): Promise<((document: AddedFile) => Promise<boolean>) | undefined> {
  const user = await currentUser(ctx);
  const { guestSince, level = 0 } = (user && (await matterAccess(ctx, matter, user))) ?? {};
  if (!user || guestSince === undefined) return undefined;
  return async (document) => level >= 2 && isGuestsOwn(ctx, document, user._id, guestSince);
}

type Allowed = { support: boolean } | null;

/** Whether the caller has the right to the row, and whether as support staff. */
async function allows(ctx: QueryCtx, user: Doc<"users">, right: Right, row: Row): Promise<Allowed> {
  const placed = row as Placed;
  const matterId = ctx.db.normalizeId("projects", row._id) ?? placed.matterId;
  const matter = matterId === row._id ? (row as Row as Doc<"projects">) : matterId && (await ctx.db.get(matterId));
  if (matter) {
    return isOrgRight(right)
      ? allowsInOrg(ctx, user, right, matter.organizationId)
      : allowsOnMatter(ctx, user, right, matter, row);
  }
  if (matterId) return null;

  const holderId = placed.documentId ?? placed.chatId;
  const holder = holderId && (await ctx.db.get(holderId));
  if (holder) return allows(ctx, user, right, holder);

  if (placed.clientPartyId && !isOrgRight(right)) {
    const isOpen = await libraryAccess(ctx, user, right === "read" ? "read" : "write", placed.clientPartyId);
    return isOpen?.(row as Doc<"documents">) ? { support: false } : null;
  }
  const organizationId = ctx.db.normalizeId("organizations", row._id) ?? placed.organizationId;
  if (!organizationId) return null;
  // Desk chats and desk drafts are private: no right of the firm opens them.
  const owner = placed.ownerId ?? placed.userId;
  if (owner && owner !== user._id) return null;
  return allowsInOrg(ctx, user, isOrgRight(right) ? right : "member", organizationId);
}

/** `row`: the matter itself, or something in it. */
async function allowsOnMatter(
  ctx: QueryCtx,
  user: Doc<"users">,
  right: MatterRight,
  matter: Doc<"projects">,
  row: Row,
): Promise<Allowed> {
  const access = await matterAccess(ctx, matter, user);
  if (!access || !MATTER_RIGHTS[right](access)) return null;
  const { source, guestSince } = access;
  if (source !== "guest" || row._id === matter._id) return { support: source === "support" };

  const { documentId: holderId } = row as Placed;
  const documentId = holderId ?? ctx.db.normalizeId("documents", row._id);
  if (documentId && (await closedPapers(ctx, matter._id)).has(documentId)) return null;
  if (right !== "contribute" || guestSince === undefined) return { support: false };
  // What hangs on a document, such as its versions, is whose the document is.
  const added = holderId ? await ctx.db.get(holderId) : (row as Doc<"documents">);
  return added && (await isGuestsOwn(ctx, added, user._id, guestSince)) ? { support: false } : null;
}

async function allowsInOrg(ctx: QueryCtx, user: Doc<"users">, right: OrgRight, organizationId: Id<"organizations">) {
  const seat = await findSeat(ctx, user, organizationId);
  return seat && ORG_RIGHTS[right](seat) ? { support: seat.support } : null;
}

function isOrgRight(right: Right): right is OrgRight {
  return right in ORG_RIGHTS;
}

/**
 * A client's library is open to the firm, and to whoever reads a matter of that client with the library on, unless they
 * are a guest there and against the client elsewhere.
 * Changing it takes somebody of the firm who works on one of the client's matters, or an admin: it is read on all.
 * Anybody can open a matter for a client, which alone gives nobody on it a right to a document that was there before.
 *
 * Null where the person has no right in the library at all, else to which of its documents.
 */
export async function libraryAccess(
  ctx: QueryCtx,
  user: Doc<"users">,
  right: "read" | "write",
  clientPartyId: Id<"parties">,
): Promise<((document: Pick<Doc<"documents">, "uploadedBy" | "_creationTime">) => boolean) | null> {
  const party = await ctx.db.get(clientPartyId);
  const seat = party && (await findSeat(ctx, user, party.organizationId));
  const seesFirm = seat !== null && ORG_RIGHTS.member(seat);
  if (seesFirm && (right === "read" || ORG_RIGHTS.orgAdmin(seat))) return () => true;
  // Of an insurer's thousands somebody works on a few. The first that is open reaches furthest back.
  const places = await placesOf(ctx, user, seat);
  const isTheirs = new Set(places);
  const matters = await ctx.db
    .query("projects")
    .withIndex("by_client", (q) => q.eq("clientPartyId", clientPartyId))
    .collect();
  const reach = right === "write" ? libraryReach(ctx, matters) : async () => 0;
  const theirs = matters.filter((matter) => !places || isTheirs.has(matter._id));
  const reaching = await Promise.all(theirs.map(async (matter) => ({ matter, since: await reach(matter) })));
  for (const { matter, since } of reaching.sort((a, b) => a.since - b.since)) {
    // Where it is turned off it is there for the firm alone.
    const access = seesFirm || matter.clientLibrary !== "off" ? await matterAccess(ctx, matter, user) : null;
    if (access && (right === "read" || MATTER_RIGHTS.write(access))) {
      if (access.source === "guest" && (await isAgainst(ctx, user, clientPartyId, matters))) return null;
      return ({ uploadedBy, _creationTime }) => uploadedBy === user._id || _creationTime > since;
    }
  }
  return null;
}

/**
 * Whether a guest of one matter is against its client on another: what the client shares with all of them tells of that
 * one, too. Each call of the server, which has a `db` of its own, finds it out once.
 */
function isAgainst(
  ctx: QueryCtx,
  user: Doc<"users">,
  clientPartyId: Id<"parties">,
  matters: readonly Doc<"projects">[],
): Promise<boolean> {
  const known = opponents.get(ctx.db) ?? new Map<string, Promise<boolean>>();
  opponents.set(ctx.db, known);
  const key = `${user._id} ${clientPartyId}`;
  const answer = known.get(key) ?? isAgainstClient(ctx, user, matters);
  known.set(key, answer);
  return answer;
}

const opponents = new WeakMap<object, Map<string, Promise<boolean>>>();

/** The matters to which somebody's access comes from a place on each; undefined for support staff who see all. */
const placesOf = async (ctx: QueryCtx, user: Doc<"users">, seat: Seat | null): Promise<Id<"projects">[] | undefined> =>
  seat?.support ? seat.matterIds : matterIdsOf(ctx, user._id);

/**
 * Whether the caller may know that this person or company is on file: the firm's members know its whole directory,
 * others whoever stands on a matter that is open to them.
 */
export async function mayKnowParty(ctx: QueryCtx, { _id, organizationId }: Doc<"parties">): Promise<boolean> {
  const user = await currentUser(ctx);
  if (!user) return false;
  const seat = await findSeat(ctx, user, organizationId);
  if (seat && ORG_RIGHTS.member(seat)) return true;
  const standsOn = new Set((await linksOfParty(ctx, _id)).map(({ matterId }) => matterId));
  for (const matterId of (await placesOf(ctx, user, seat)) ?? []) {
    const matter = standsOn.has(matterId) && (await ctx.db.get(matterId));
    if (matter && (await matterAccess(ctx, matter, user))) return true;
  }
  return false;
}

/** For mutations on a client's library. */
export async function requireLibrary(ctx: MutationCtx, right: "read" | "write", partyId: Id<"parties">) {
  const user = await requireUser(ctx);
  const party = await findKeptParty(ctx, partyId);
  if (!party) return notFound();
  if (!(await libraryAccess(ctx, user, right, party._id))) return forbid(right, await sayIn(ctx, party.organizationId));
  // What came in now would be erased with the record, and nobody finds it until then.
  return party.deletedAt ? notFound(`${party.name} has been deleted. Bring the record back first.`) : party;
}

/** For queries on a client's library. */
export async function findLibrary(ctx: QueryCtx, partyId: string): Promise<Doc<"parties"> | null> {
  const id = ctx.db.normalizeId("parties", partyId);
  const user = id && (await currentUser(ctx));
  const party = user && (await findKeptParty(ctx, id));
  return party && (await libraryAccess(ctx, user, "read", party._id)) ? party : null;
}

/** For many matters of one organisation: tells which of them a member may open, or could before they were deleted. */
export async function createMayOpen(ctx: QueryCtx, organizationId: Id<"organizations">) {
  const user = await currentUser(ctx);
  const scope = await matterScope(ctx, organizationId);
  const open = scope === "all" ? undefined : new Set<string>(scope);
  return (matter: Doc<"projects">): boolean => {
    const { _id, status, createdByUserId } = asBeforeDeletion(matter);
    return status === "draft" ? createdByUserId === user?._id : (open?.has(_id) ?? true);
  };
}

/** The matters that the caller may read in an organisation: all of them, or these. */
export async function matterScope(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
): Promise<"all" | Id<"projects">[]> {
  const user = await currentUser(ctx);
  const seat = user && (await findSeat(ctx, user, organizationId));
  if (!seat) return [];
  if (seat.support) return seat.matterIds ?? "all";
  return seat.role === "member" ? teamMatterIds(ctx, user._id) : "all";
}

/** In bytes. A query can read more, which the names of their clients and leads take. */
export const ROOM_FOR_MATTERS = 9_000_000;

/**
 * The matters of an organisation that the caller may read, in these states. Of a firm that has more than can be read at
 * once these are the newest, and `read` is full.
 */
export async function readableMatters(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  statuses: Doc<"projects">["status"][],
  read = createRowReader(ROOM_FOR_MATTERS),
): Promise<Doc<"projects">[]> {
  const some = await matterScope(ctx, organizationId);
  if (some !== "all") {
    // Of a large firm's thousands, somebody works on a few. Whoever brought its old cases in leads them all.
    const ids = new Set(some);
    const matters =
      ids.size > FEW
        ? (await allMatters()).filter(({ _id }) => ids.has(_id))
        : await Promise.all([...ids].map((id) => ctx.db.get(id)));
    return matters
      .filter((matter) => matter !== null)
      .filter((matter) => matter.organizationId === organizationId && statuses.includes(matter.status))
      .sort((a, b) => b._creationTime - a._creationTime);
  }
  return allMatters();

  async function allMatters() {
    const ofFirm: Doc<"projects">[] = [];
    for (const status of statuses) {
      const matters = ctx.db
        .query("projects")
        .withIndex("by_org_status", (q) => q.eq("organizationId", organizationId).eq("status", status))
        .order("desc");
      ofFirm.push(...(await read(matters)));
    }
    return ofFirm;
  }
}

function auditSupport(ctx: MutationCtx, row: Row) {
  const { organizationId, matterId } = row as Placed;
  const isMatter = ctx.db.normalizeId("projects", row._id) !== null;
  return audit(ctx, {
    action: "support.access_used",
    organizationId: ctx.db.normalizeId("organizations", row._id) ?? organizationId,
    matterId: isMatter ? row._id : matterId,
  });
}
