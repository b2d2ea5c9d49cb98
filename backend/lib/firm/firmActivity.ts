/** Whose activity a person sees: on matters they may read. Guests see only papers and chats, since they came. */
import type { FilterBuilder, NamedTableInfo } from "convex/server";
import type { DataModel, Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import {
  createReadable,
  currentUser,
  isFirmAdmin,
  isGuest,
  isOfFirm,
  type MatterAccess,
  matterAccess,
  matterScope,
} from "../../access";
import { mattersAsGuest } from "../guests/mattersAsGuest";
import { nameInLog } from "../namesakes";
import { isOnlyLook } from "../writeAudit";

type Entry = Doc<"auditEntries">;
type Matter = Doc<"projects">;

/** Of a large firm's newest entries, for somebody who works on few of its matters. */
const MOST_LOOKED_THROUGH = 3000;
const MOST_ON_MATTER = 500;

/** An entry below which a log is read on. Many may have been written at one moment. */
type Place = Pick<Entry, "timestamp" | "_creationTime">;
const TOP: Place = { timestamp: Number.MAX_VALUE, _creationTime: Number.MAX_VALUE };

const newestFirst = (a: Place, b: Place) => b.timestamp - a.timestamp || b._creationTime - a._creationTime;

/** Where somebody goes on who has read down to this entry, or begins; null when it is gone with its matter. */
export async function placeBelow(ctx: QueryCtx, entryId: string | undefined): Promise<Place | null> {
  if (entryId === undefined) return TOP;
  const id = ctx.db.normalizeId("auditEntries", entryId);
  return id && ctx.db.get(id);
}

const isBelow =
  ({ timestamp, _creationTime }: Place) =>
  (q: FilterBuilder<NamedTableInfo<DataModel, "auditEntries">>) =>
    q.or(q.lt(q.field("timestamp"), timestamp), q.lt(q.field("_creationTime"), _creationTime));

/** Who comes into the firm, leaves it and runs it. */
const isForAdmins = ({ action }: Entry): boolean => /^(?:support|member|firm)\./.test(action);
/** What somebody only looked at stays in the matter's own log; and who leaves the firm leaves all their matters at once. */
const isForHome = (entry: Entry): boolean => !isOnlyLook(entry) && entry.metadata?.via !== "left_firm";

/** What the less important entries may take of a list's newest part. Whoever reads on finds them all. */
const roomBeside = (others: number, limit: number, place: Place) =>
  place === TOP ? Math.max(limit / 2, limit - others) : limit;

/**
 * Which entries of a matter's log the caller may see. Who stands on the matter, and why, is its firm's own affair: guests
 * follow its chats, and those of its papers that are open to them.
 */
async function createIsShown(ctx: QueryCtx, matter: Matter): Promise<(entry: Entry) => boolean> {
  if (!(await isGuest(ctx, matter))) return () => true;
  const isReadable = await createReadable(ctx, matter);
  return ({ action, documentId }) => /^(?:doc|chat)\./.test(action) && isReadable(documentId);
}

/**
 * Since when the caller reads the log. It goes on naming files that the firm had deleted before it let a guest in, and
 * chats by their first question.
 */
const startOfLog = ({ guestSince = 0 }: Partial<MatterAccess>): number => Math.floor(guestSince);

/**
 * A matter's newest entries, for its guests as far as they may see them. Files that people open take half of the list, or
 * what is left of it: whoever may only look must not push out what others have changed.
 */
export async function activityOnMatter(ctx: QueryCtx, matter: Matter, limit: number, place: Place): Promise<Entry[]> {
  const access = await matterAccess(ctx, matter);
  if (!access) return [];
  const since = startOfLog(access);
  const isShown = await createIsShown(ctx, matter);
  const done = await newestShown(ctx, matter._id, limit, isShown, place, since);
  const looks = (await newestOn(ctx, matter._id, true, place, since).take(limit)).filter(isShown);
  let room = roomBeside(done.filter((entry) => !isOnlyLook(entry)).length, limit, place);
  return [...done, ...looks]
    .sort(newestFirst)
    .filter((entry) => !isOnlyLook(entry) || room-- >= 1)
    .slice(0, limit);
}

/** What was done there, or only looked at. */
export const newestOn = (ctx: QueryCtx, matterId: string, isLook?: true, place = TOP, since = 0) =>
  ctx.db
    .query("auditEntries")
    .withIndex("by_matter", (q) =>
      q.eq("matterId", matterId).eq("isLook", isLook).gte("timestamp", since).lte("timestamp", place.timestamp),
    )
    .order("desc")
    .filter(isBelow(place));

async function newestShown(
  ctx: QueryCtx,
  matterId: string,
  limit: number,
  isShown: (entry: Entry) => boolean,
  place: Place,
  since: number,
): Promise<Entry[]> {
  const shown: Entry[] = [];
  let looked = 0;
  for await (const entry of newestOn(ctx, matterId, undefined, place, since)) {
    if (isShown(entry)) shown.push(entry);
    if (shown.length === limit || ++looked === MOST_ON_MATTER) break;
  }
  return shown;
}

/**
 * The newest entries that concern matters the caller may read, those that other firms share among them, or the firm's
 * clients. The firm's admins also see who let colleagues and support staff in, and what the latter opened.
 */
export async function activityOf(
  ctx: QueryCtx,
  organizationId: Id<"organizations"> | undefined,
  limit: number,
  place = TOP,
) {
  const user = organizationId && (await currentUser(ctx));
  if (!user) return [];
  const places = await mattersAsGuest(ctx, user, organizationId, []);
  const elsewhere = places.filter((matter) => matter.organizationId !== organizationId);
  const ofOthers = elsewhere.map(async (matter) => {
    const isShown = await createIsShown(ctx, matter);
    const since = startOfLog((await matterAccess(ctx, matter, user)) ?? {});
    const isWanted = (entry: Entry) => isShown(entry) && isForHome(entry);
    const entries = await newestShown(ctx, matter._id, limit, isWanted, place, since);
    return entries.map((entry) => ({ entry, matter }));
  });
  const byTime = (a: Found, b: Found) => newestFirst(a.entry, b.entry);
  const ofFirm = await activityOfFirm(ctx, organizationId, user, limit, places, place);
  // However busy others are on what they share, half of the list is the firm's own.
  const room = roomBeside(ofFirm.length, limit, place);
  const ofShared = (await Promise.all(ofOthers)).flat().sort(byTime).slice(0, room);
  const newest = [...ofFirm, ...ofShared].sort(byTime).slice(0, limit);
  return Promise.all(newest.map(({ entry, matter }) => toHomeEntry(ctx, entry, matter)));
}

type Found = { entry: Entry; matter: Matter | undefined };

async function activityOfFirm(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  user: Doc<"users">,
  limit: number,
  sharedMatters: Matter[],
  from: Place,
): Promise<Found[]> {
  // The firm's clients are its own affair: support staff who were let into some matters don't hear of them.
  const seesClients = await isOfFirm(ctx, organizationId);
  const isAdmin = await isFirmAdmin(ctx, organizationId);
  const scope = await matterScope(ctx, organizationId);
  const own = new Set<string>([...(scope === "all" ? [] : scope), ...sharedMatters.map(({ _id }) => _id)]);
  const open = new Map<string, { matter: Matter; isShown: (entry: Entry) => boolean; since: number } | undefined>();
  const shown: Found[] = [];
  const entries = ctx.db
    .query("auditEntries")
    .withIndex("by_org", (q) =>
      q.eq("organizationId", organizationId).eq("isLook", undefined).lte("timestamp", from.timestamp),
    )
    .order("desc")
    .filter(isBelow(from));
  let looked = 0;
  for await (const entry of entries) {
    if (shown.length === limit || ++looked > MOST_LOOKED_THROUGH) break;
    if (!isForHome(entry)) continue;
    const { matterId } = entry;
    if (matterId) {
      // Most matters of a large firm are closed to most of its people: those are not even looked up.
      if (scope !== "all" && !own.has(matterId) && entry.actorUserId !== user._id) continue;
      if (!open.has(matterId)) open.set(matterId, await readableMatter(matterId));
      const place = open.get(matterId);
      if (!place || entry.timestamp < place.since) continue;
      if (place.isShown(entry)) shown.push({ entry, matter: place.matter });
    } else if ((entry.partyId && seesClients) || (isAdmin && isForAdmins(entry))) {
      shown.push({ entry, matter: undefined });
    }
  }
  return shown;

  async function readableMatter(matterId: string) {
    const id = ctx.db.normalizeId("projects", matterId);
    const matter = id && (await ctx.db.get(id));
    const access = matter && (await matterAccess(ctx, matter, user));
    return access ? { matter, isShown: await createIsShown(ctx, matter), since: startOfLog(access) } : undefined;
  }
}

async function toHomeEntry(ctx: QueryCtx, entry: Entry, matter: Matter | undefined) {
  const partyId = entry.partyId ? ctx.db.normalizeId("parties", entry.partyId) : matter?.clientPartyId;
  const client = partyId ? await ctx.db.get(partyId) : null;
  return {
    id: entry._id,
    action: entry.action,
    timestamp: entry.timestamp,
    metadata: entry.metadata,
    who: await nameInLog(ctx, entry),
    matterId: entry.matterId,
    matterName: matter?.name,
    clientName: client?.name,
    documentId: entry.documentId,
    chatId: entry.chatId,
  };
}
