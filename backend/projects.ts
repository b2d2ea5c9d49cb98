/**
 * A matter's life: opening it, with its conflict check, changing its client, closing, deleting, and bringing it back.
 */
import { v } from "convex/values";
import { groupBy } from "../shared/group-by";
import { isDay } from "../shared/is-day";
import { isStaff } from "../shared/matters/roles";
import { cutText } from "../shared/text/cut-text";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import {
  asBeforeDeletion,
  createMayOpen,
  currentUser,
  findOrg,
  findRecord,
  forbid,
  matterAccess,
  ROOM_FOR_MATTERS,
  readableMatters,
  requireLibrary,
  requireOrg,
  requireRecord,
  requireUser,
} from "./access";
import { type ConflictHit, clientConflicts } from "./lib/conflicts/conflictHits";
import { recordConflictCheck } from "./lib/conflicts/recordCheck";
import { refuseClientInCaption } from "./lib/conflicts/refuseClientInCaption";
import { areReviewed, conflictsSeen } from "./lib/conflicts/reviewedHits";
import { eraseMatter } from "./lib/erase";
import { invalid, refuse } from "./lib/errors";
import { favoritesOf, toggleFavorite as toggleStar } from "./lib/favorites";
import { mattersAsGuest } from "./lib/guests/mattersAsGuest";
import { deleteMatter, restoreMatter } from "./lib/matters/deletedMatters";
import { renewLimitation, waiveLimitation } from "./lib/matters/limitationOnCalendar";
import { logFacts } from "./lib/matters/matterFactsLog";
import { toMatterListRows, toMatterRecord, toShelfRow } from "./lib/matters/matterRecords";
import { openMatter } from "./lib/matters/openMatter";
import { putParty, teamMatterIds } from "./lib/matters/placesOnMatters";
import { findImported } from "./lib/matters/recogniseImportedCase";
import { mutation, refuseLongRemark } from "./lib/mutation";
import { refuseOverNewer, seenTexts } from "./lib/newerTexts";
import { changeClient } from "./lib/parties/changeClient";
import { requireLivingParty, takeOpposingParty } from "./lib/parties/partyRecords";
import { changes, trimmed } from "./lib/patch";
import { createRowReader, withGoesOn } from "./lib/rowsWithRoom";
import { recordMatterState } from "./lib/today/counts";
import { OPEN } from "./lib/today/matters";
import { audit } from "./lib/writeAudit";
import { matterType, maybeFlag, maybeText, oneOf, texts } from "./schema/fields";
import { importSource, matterFacts } from "./schema/matters";

/**
 * archive writes only "archived", but the lists and openAgain treat "closed" just the same, so
 * both must stay in here.
 */
const CLOSED = ["closed", "archived"] as const;
/**
 * A longer remark on conflicts is cut to this length, not refused.
 */
const MAX_RESOLUTION_LENGTH = 2000;
/**
 * importTargets looks at the first 200 probes only: a request with 250 gets 200 answers.
 */
const MAX_PROBES = 200;

// Reading

export const get = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    return matter && toMatterRecord(matter);
  },
});

/**
 * Tells the window how far the caller's rights on a matter go. It asks matterAccess itself instead
 * of findRecord, because it needs the level and the source of the access and not just a yes.
 */
export const myAccess = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    // The id comes in as plain text. One that doesn't belong to this table becomes null, so a
    // mistyped link gives null and not an error.
    const id = ctx.db.normalizeId("projects", matterId);
    const matter = id && (await ctx.db.get(id));
    const access = matter && (await matterAccess(ctx, matter));
    if (!access) return null;
    // Guests don't see the firm anywhere else: the window shows the one they work in.
    const sharing = access.source === "guest" ? await ctx.db.get(matter.organizationId) : null;
    const { level, source, canAsk } = access;
    // Spreading null adds nothing, so sharedBy is missing altogether for those who aren't guests.
    return { level, source, canAsk, ...(sharing && { sharedBy: sharing.name }) };
  },
});

export const list = query({
  args: {
    organizationId: v.string(),
    /** Also what other firms share with the caller; without it only what can be linked and filed to within the firm. */
    withShared: v.optional(v.literal(true)),
  },
  handler: async (ctx, args) => {
    const organization = await findOrg(ctx, "visitor", args.organizationId);
    const user = organization && (await currentUser(ctx));
    if (!user) return [];
    // The same reader is passed to readableMatters and asked at the end whether it is full: that
    // is how the list can say that it goes on.
    const read = createRowReader(ROOM_FOR_MATTERS);
    const matters = await readableMatters(ctx, organization._id, [...OPEN], read);
    // A personal organisation gets the shared matters even when the caller didn't ask for them.
    const isAsked = args.withShared || organization.isPersonal;
    const shared = isAsked ? await mattersAsGuest(ctx, user, organization._id, matters) : [];
    matters.push(...shared);
    const activity = (matter: Doc<"projects">) => matter.lastActivityAt ?? matter.updatedAt;
    // The matters of the caller's teams and those shared with them both count as their own; the
    // rest are merely readable.
    const marks = {
      favorites: await favoritesOf(ctx, user._id, "matter"),
      own: new Set<string>([...(await teamMatterIds(ctx, user._id)), ...shared.map(({ _id }) => _id)]),
    };
    // Sorted only after the shared matters were added, so that these stand among the firm's own by
    // latest activity. A matter without lastActivityAt goes by updatedAt.
    matters.sort((a, b) => activity(b) - activity(a));
    return withGoesOn(await toMatterListRows(ctx, organization._id, matters, marks), read.isFull());
  },
});

export const listArchived = query({
  args: { organizationId: v.string() },
  handler: async (ctx, args) => {
    const organization = await findOrg(ctx, "visitor", args.organizationId);
    const matters = organization ? await readableMatters(ctx, organization._id, [...CLOSED]) : [];
    // A matter without archivedAt takes its place by updatedAt.
    return matters.map(toShelfRow).sort((a, b) => (b.archivedAt ?? b.updatedAt) - (a.archivedAt ?? a.updatedAt));
  },
});

/**
 * Only admins of the organisation get anything here; for others findOrg finds none and the list is
 * empty.
 */
export const listDeleted = query({
  args: { organizationId: v.string() },
  handler: async (ctx, args) => {
    const organization = await findOrg(ctx, "orgAdmin", args.organizationId);
    const matters = organization ? await readableMatters(ctx, organization._id, ["deleted"]) : [];
    // A row without a time of deletion counts as 0 and ends up last.
    return matters.map(toShelfRow).sort((a, b) => (b.deletedAt ?? 0) - (a.deletedAt ?? 0));
  },
});

export const businessUnits = query({
  args: { organizationId: v.string() },
  handler: async (ctx, args) => {
    const organization = await findOrg(ctx, "visitor", args.organizationId);
    if (!organization) return [];
    // Closed matters count too, so a unit stays on offer after its last open matter has been
    // closed.
    const matters = await readableMatters(ctx, organization._id, [...OPEN, ...CLOSED]);
    const units = matters.flatMap((matter) => matter.businessUnit ?? []);
    // Only exact repeats fall together: "Tax" and "tax" both stay in the list.
    return [...new Set(units)].sort((a, b) => a.localeCompare(b));
  },
});

// Opening

export const create = mutation({
  args: {
    organizationId: v.id("organizations"),
    name: v.string(),
    clientPartyId: v.id("parties"),
    matterType: v.optional(matterType),
    phiStatus: v.optional(oneOf("none", "phi")),
    jurisdiction: maybeText,
    courtSystem: v.optional(oneOf("state", "federal", "arbitration")),
    court: maybeText,
    businessUnit: maybeText,
    description: maybeText,
    opposingPartyNames: v.optional(texts),
    conflictResolution: maybeText,
    conflictsSeen,
    synthetic: v.optional(v.literal(true)),
    firmRole: v.optional(v.literal("observer")),
    conflictsAsResult: maybeFlag,
    importSource: v.optional(importSource),
    /** The matters that held this folder when it was decided to make another of it. */
    importKnown: v.optional(v.object({ matterIds: texts, hiddenCount: v.number() })),
  },
  // Checks everything first and writes afterwards: rights, name and client, then a second import,
  // then conflicts. Only after that is the matter opened, its opponents put on it and the check
  // recorded.
  handler: async (
    ctx,
    { opposingPartyNames = [], conflictResolution, conflictsSeen: seen, conflictsAsResult, importKnown, ...fields },
  ): Promise<{ matterId: Id<"projects"> } | { conflicts: ConflictHit[] }> => {
    const organization = await requireOrg(ctx, "member", fields.organizationId);
    const user = await requireUser(ctx);
    if (fields.synthetic && !isStaff(user)) refuse("FORBIDDEN", "Only Tolvo's staff can make test matters.");
    const name = fields.name.trim();
    if (!name) invalid("The matter needs a name.");
    refuseLongRemark(fields.description);
    // Everything below uses the id of the party found here, which is tied to this organisation,
    // and not the raw argument.
    const client = await requireLivingParty(ctx, fields.clientPartyId, organization._id);
    // Runs before the search for conflicts, so nobody reviews hits for a folder that is already
    // in. It gets the trimmed name, as that is what will be stored.
    if (importKnown) await refuseSecondImport(ctx, { ...fields, name, clientPartyId: client._id }, importKnown);
    const resolution = conflictResolution && cutText(conflictResolution.trim(), MAX_RESOLUTION_LENGTH);

    // Trims, drops blanks and removes exact repeats: ["North ", "North", " "] becomes ["North"].
    // "north" would remain as a second entry.
    const opposing = [...new Set(opposingPartyNames.map((typed) => typed.trim()).filter(Boolean))];
    const checks = organization.edition === "firm";
    // Other editions skip the search, which leaves no hits to review, and no check is recorded for
    // them below.
    const { names, hits } = checks ? await clientConflicts(ctx, client, opposing, name) : { names: [], hits: [] };
    if (!areReviewed(hits, { resolution, seen })) {
      // A plain return doesn't undo a mutation as an error does, so this must stay above the first
      // write. Both ways hand over the same hits; the flag only chooses between a result and an
      // error.
      if (conflictsAsResult) return { conflicts: hits };
      return refuse("CONFLICT_REVIEW_REQUIRED", "Please review possible conflicts before this matter is opened.", {
        hits,
      });
    }
    // The spread comes first so that the checked values after it win over the raw ones, such as
    // the trimmed name over the typed one.
    const id = await openMatter(ctx, user, {
      ...changes(trimmed(fields)),
      organizationId: organization._id,
      clientPartyId: client._id,
      name,
      jurisdiction: cleanJurisdiction(fields.jurisdiction),
    });
    // Later checks find only whoever stands on a matter.
    const place = { _id: id, organizationId: organization._id };
    for (const typed of opposing) {
      const partyId = await takeOpposingParty(ctx, organization._id, typed);
      // A typed opponent may turn out to be the client's own record. It is skipped, or the client
      // would stand on both sides.
      if (partyId !== client._id) await putParty(ctx, place, { partyId, role: "opposing_party" });
    }
    if (checks) {
      // Keeps the names searched and the hits as they were when the matter was opened, along with
      // the remark that settled them.
      const check = { organizationId: organization._id, matterId: id, names, hits, resolution, userId: user._id };
      await recordConflictCheck(ctx, check);
    }
    return { matterId: id };
  },
});

/** A colleague may have brought the same folder in since it was chosen, or be at it this very moment. */
async function refuseSecondImport(
  ctx: MutationCtx,
  folder: Pick<Doc<"projects">, "organizationId" | "name" | "clientPartyId" | "importSource">,
  known: { matterIds: string[]; hiddenCount: number },
): Promise<void> {
  const { organizationId, name, clientPartyId, importSource: source } = folder;
  // With an import source, its fingerprint finds matters throughout the organisation, under
  // whatever client or name. Without one, only matters of the same client with the same plain name
  // count.
  const matters = source
    ? await ctx.db
        .query("projects")
        .withIndex("by_fingerprint", (q) =>
          q.eq("organizationId", organizationId).eq("importSource.fingerprint", source.fingerprint),
        )
        .collect()
    : // An empty folder is known by nothing but its name.
      (
        await ctx.db
          .query("projects")
          .withIndex("by_client", (q) => q.eq("clientPartyId", clientPartyId))
          .collect()
      ).filter((matter) => plain(matter.name) === plain(name));
  let hidden = 0;
  for (const matter of matters) {
    // Deleted matters don't stand in the way, nor do those that the caller had before them when
    // deciding on another copy.
    if (matter.status === "deleted" || known.matterIds.includes(matter._id)) continue;
    const isOpen = (await matterAccess(ctx, matter)) !== null;
    // Matters closed to the caller can only be counted, not named. With a hiddenCount of 2 the
    // first two pass and a third is refused as new. Only closed ones raise the counter, because &&
    // stops before it for open ones.
    if (!isOpen && ++hidden <= known.hiddenCount) continue;
    // The name is given only to those who may open the matter.
    const place = isOpen ? `“${matter.name}”` : "a matter that you can't open";
    refuse("ALREADY_IMPORTED", `This folder was imported into ${place} meanwhile — choose the folders again.`);
  }
}

/**
 * Two letters are taken for a code and put in capitals: " ny " becomes "NY", while "Bavaria" is
 * only trimmed. Blank text becomes undefined.
 */
function cleanJurisdiction(text: string | undefined): string | undefined {
  const clean = text?.trim();
  return (clean?.length === 2 ? clean.toUpperCase() : clean) || undefined;
}

// Changing

export const update = mutation({
  args: {
    matterId: v.id("projects"),
    name: maybeText,
    matterType: v.optional(v.union(matterType, v.literal(""))),
    ...matterFacts,
    seenTexts,
  },
  handler: async (ctx, { matterId, seenTexts, ...fields }) => {
    const { solWaived, matterType: kind, ...details } = fields;
    // matterType and solWaived alone need only the right to write. Any other field sent raises it
    // to matterAdmin: { matterType } passes with "write", { matterType, name } doesn't. seenTexts
    // was taken out above and doesn't count.
    const matter = await requireRecord(ctx, Object.keys(details).length > 0 ? "matterAdmin" : "write", matterId);
    if (fields.name?.trim() === "") invalid("The matter needs a name.");
    refuseLongRemark(fields.description);
    // Whoever reads the matter reads its client's library from then on: nobody opens what is closed to them.
    if (fields.clientLibrary === "on" && matter.clientPartyId) await requireLibrary(ctx, "read", matter.clientPartyId);
    // Compares with the matter as it was read, so it must come before the patch.
    await refuseOverNewer(matter, fields, seenTexts);
    // An empty string skips the test for a date, as does a field that wasn't sent.
    if (fields.incidentDate && !isDay(fields.incidentDate)) invalid("The incident date is not a date.");
    if (fields.name !== undefined) await refuseClientInCaption(ctx, matter, fields.name.trim());
    // The cleaned name and jurisdiction replace the raw ones. A blank jurisdiction goes in as ""
    // because undefined is how a field that wasn't sent looks.
    const change = changes({
      ...fields,
      ...(fields.name !== undefined && { name: fields.name.trim() }),
      ...(fields.jurisdiction !== undefined && { jurisdiction: cleanJurisdiction(fields.jurisdiction) ?? "" }),
    });
    await ctx.db.patch(matterId, { ...change, updatedAt: Date.now() });
    // Gets the matter from before the patch, so that old and new values can still be told apart.
    await logFacts(ctx, matter, change);
    if (solWaived !== undefined) await waiveLimitation(ctx, matterId, solWaived);
    // A field that change sets to undefined overwrites the old value in this spread, so emptying a
    // field is noticed below as well.
    const changed = { ...matter, ...change };
    const decides = ["incidentDate", "jurisdiction", "matterType"] as const;
    // Compares values and not which fields were sent: sending the same incident date again doesn't
    // renew the limitation.
    if (decides.some((field) => changed[field] !== matter[field])) {
      await renewLimitation(ctx, changed, changed.incidentDate);
    }
  },
});

export const reassignClient = mutation({
  args: { matterId: v.id("projects"), clientPartyId: v.id("parties"), conflictResolution: maybeText, conflictsSeen },
  handler: async (ctx, { matterId, clientPartyId, conflictResolution, conflictsSeen: seen }) => {
    const matter = await requireRecord(ctx, "matterAdmin", matterId);
    const client = await requireLivingParty(ctx, clientPartyId, matter.organizationId);
    const resolution = conflictResolution && cutText(conflictResolution.trim(), MAX_RESOLUTION_LENGTH);
    // Naming the present client again ends here, with no change and no audit entry.
    if (client._id === matter.clientPartyId) return;
    // The remark and the hits already seen go along, as the review of conflicts for the new client
    // is settled in there and not here.
    await changeClient(ctx, matter, client, { resolution, seen });
    const metadata = { partyName: client.name };
    await audit(ctx, { action: "matter.client_change", matterId, partyId: client._id, metadata });
  },
});

export const toggleFavorite = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    // Reading is enough, so guests can mark a matter as well.
    await requireRecord(ctx, "read", matterId);
    await toggleStar(ctx, "matter", matterId);
  },
});

// Closing and deleting

export const archive = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    const matter = await requireRecord(ctx, "matterAdmin", matterId);
    // A second call leaves the first archivedAt in place and neither counts nor audits again.
    if (matter.status === "archived" || matter.status === "closed") return;
    // Reopened, it would be a matter whose client nobody has named or checked.
    if (matter.status === "draft") invalid("This client is still being taken in. Finish or cancel that first.");
    const now = Date.now();
    await ctx.db.patch(matterId, { status: "archived", archivedAt: now, updatedAt: now });
    // matter was read before the patch, so its status is still the old one, which this needs
    // beside the new one.
    await recordMatterState(ctx, matter, matter.status, "archived");
    await audit(ctx, { action: "matter.archive", matterId, metadata: { name: matter.name } });
  },
});

/**
 * Does exactly what reopen does, and both leave the same "matter.unarchive" entry in the audit.
 */
export const unarchive = mutation({
  args: { matterId: v.id("projects") },
  handler: (ctx, { matterId }) => openAgain(ctx, matterId),
});

export const reopen = mutation({
  args: { matterId: v.id("projects") },
  handler: (ctx, { matterId }) => openAgain(ctx, matterId),
});

/**
 * The one way back from the shelf, for "archived" and "closed" alike. For any other status it does
 * nothing, so a deleted matter can't be opened by this route; that takes restore.
 */
async function openAgain(ctx: MutationCtx, id: Id<"projects">): Promise<void> {
  const matter = await requireRecord(ctx, "matterAdmin", id);
  if (matter.status !== "archived" && matter.status !== "closed") return;
  // The matter comes back as "active", whichever open status it had before. Setting archivedAt to
  // undefined removes the field.
  await ctx.db.patch(id, { status: "active", archivedAt: undefined, updatedAt: Date.now() });
  await recordMatterState(ctx, matter, matter.status, "active");
  await audit(ctx, { action: "matter.unarchive", matterId: id, metadata: { name: matter.name } });
}

export const softDelete = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    const matter = await requireRecord(ctx, "matterAdmin", matterId);
    // Running the matter isn't enough to delete it: the caller must be an admin of the
    // organisation too.
    await requireOrg(ctx, "orgAdmin", matter.organizationId);
    await deleteMatter(ctx, matter);
  },
});

export const restore = mutation({
  args: { matterId: v.id("projects") },
  // The level is asked for on the record itself, so the id alone leads to the organisation whose
  // admin is needed.
  handler: async (ctx, { matterId }) => restoreMatter(ctx, await requireRecord(ctx, "orgAdmin", matterId)),
});

/** Erases a matter at once, with everything that hangs on it. */
export const purgeNow = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    const matter = await requireRecord(ctx, "orgOwner", matterId);
    // Being the owner isn't enough while the matter is still in use: they must also have access to
    // it. For a deleted one this is skipped.
    if (matter.status !== "deleted" && !(await matterAccess(ctx, matter))) return forbid("matterAdmin");
    await eraseMatter(ctx, matter);
  },
});

// Where a matter came from, and copies of it on members' computers

export const importTargets = query({
  args: {
    organizationId: v.string(),
    probes: v.array(v.object({ fingerprint: maybeText, anchors: v.optional(texts), name: v.string() })),
  },
  // Tells, for each folder that may be imported, which matters it could already be. The answers
  // keep the order of the probes, so the caller can pair them by position.
  handler: async (ctx, { organizationId, probes }) => {
    const organization = await findOrg(ctx, "member", organizationId);
    // Even without access there is one empty answer for each probe, which keeps the pairing
    // intact.
    if (!organization) return probes.map(() => ({ byFingerprint: [], fingerprintHiddenCount: 0, byName: [] }));
    const statuses = [...OPEN, ...CLOSED];
    // One query for each status, since the index wants an exact one. Deleted matters aren't among
    // them and are never offered as a target.
    const found = await Promise.all(
      statuses.map((status) =>
        ctx.db
          .query("projects")
          .withIndex("by_org_status", (q) => q.eq("organizationId", organization._id).eq("status", status))
          .collect(),
      ),
    );
    const all = found.flat();
    const mayOpen = await createMayOpen(ctx, organization._id);
    const readable = all.filter(mayOpen).sort((a, b) => b._creationTime - a._creationTime);
    // Searches all matters, also those closed to the caller, because the number of hidden ones is
    // reported below. The search by name sees only the readable ones.
    const findMatches = findImported(all);
    const byName = groupBy(readable, (matter) => plain(matter.name));
    return Promise.all(
      probes.slice(0, MAX_PROBES).map(async (probe) => {
        const matches = findMatches(probe);
        const shown = matches.filter(({ matter }) => mayOpen(matter));
        const listed = new Set(shown.map(({ matter }) => matter._id));
        // A matter already found by its source isn't listed a second time for its name.
        const named = (byName.get(plain(probe.name)) ?? []).filter((matter) => !listed.has(matter._id));
        return {
          byFingerprint: await Promise.all(shown.map(({ matter, matchedBy }) => toCandidate(ctx, matter, matchedBy))),
          fingerprintHiddenCount: matches.length - shown.length,
          byName: await Promise.all(named.map((matter) => toCandidate(ctx, matter))),
        };
      }),
    );
  },
});

/**
 * For comparing only, never for storing: "  Lease   DISPUTE " becomes "lease dispute".
 * refuseSecondImport and importTargets share it, so both mean the same by an equal name.
 */
const plain = (name: string) => name.trim().toLowerCase().replace(/\s+/g, " ");

/**
 * Matches by name are passed without matchedBy, which stays undefined for them. The caller must
 * have checked that the matter may be shown, as nothing is checked here.
 */
async function toCandidate(ctx: QueryCtx, matter: Doc<"projects">, matchedBy?: "fingerprint" | "anchors") {
  const client = matter.clientPartyId && (await ctx.db.get(matter.clientPartyId));
  return {
    matterId: matter._id,
    name: matter.name,
    status: matter.status,
    clientPartyId: matter.clientPartyId,
    clientName: client ? client.name : undefined,
    matchedBy,
    fingerprint: matter.importSource?.fingerprint,
    rootName: matter.importSource?.rootName,
  };
}

export const linkImportSource = mutation({
  args: {
    matterId: v.id("projects"),
    importSource,
    decidedBy: oneOf("fingerprint", "anchors", "user"),
    reason: v.optional(
      oneOf(
        "fingerprint_duplicate",
        "fingerprint_archived",
        "fingerprint_uncorroborated",
        "name_duplicate",
        "name_other_folder",
        "name_unlinked",
      ),
    ),
  },
  handler: async (ctx, { matterId, decidedBy, reason, ...link }) => {
    const matter = await requireRecord(ctx, "write", matterId);
    // link holds nothing but importSource, as the other arguments were taken out above. An earlier
    // source is replaced as a whole, and from then on the matter is found by the new fingerprint.
    await ctx.db.patch(matterId, { ...link, updatedAt: Date.now() });
    // How the decision was made goes only into the audit, not onto the matter.
    const metadata = { name: matter.name, decision: decidedBy, via: reason };
    await audit(ctx, { action: "matter.import_link", matterId, metadata });
  },
});

/** Which local copies must go: of erased matters, and of those that are closed to the caller by now. */
export const localMirrorStates = query({
  args: { matterIds: texts },
  handler: async (ctx, { matterIds }) => {
    const user = await currentUser(ctx);
    return Promise.all(
      matterIds.map(async (id) => {
        // Without a signed-in user there is no reason to go, so every copy is kept: being signed
        // out must not cost anybody their files.
        const reason = user && (await reasonToGo(ctx, user, id));
        return {
          matterId: id,
          state: reason ? ("reclaim" as const) : ("keep" as const),
          isErased: reason === "erased",
        };
      }),
    );
  },
});

/** What a computer asks about still lies there, also when another one of the same person has let its copy go. */
async function reasonToGo(ctx: QueryCtx, user: Doc<"users">, id: string): Promise<"erased" | "closed" | undefined> {
  // An id that isn't one of this table skips the lookup and goes on to the audit, which is
  // searched by the plain text.
  const known = ctx.db.normalizeId("projects", id);
  const matter = known && (await ctx.db.get(known));
  if (matter) {
    // Drafts that lie only on that computer would be lost, so its people keep a matter that may still come back.
    return (await matterAccess(ctx, asBeforeDeletion(matter), user)) ? undefined : "closed";
  }
  // A missing matter alone proves nothing. Only an entry of its purge makes it "erased"; for an id
  // that nobody knows the answer is undefined, and the copy stays.
  const purged = await ctx.db
    .query("auditEntries")
    .withIndex("by_matter", (q) => q.eq("matterId", id))
    .filter((q) => q.eq(q.field("action"), "matter.purge"))
    .first();
  return purged ? "erased" : undefined;
}

/**
 * Takes the id as text and looks up no matter, because the matter may be erased by the time its
 * copy is gone. Each call adds a row, also for the same matter.
 */
export const ackLocalReclaim = mutation({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const user = await requireUser(ctx);
    await ctx.db.insert("reclaimAcks", { userId: user._id, matterId, at: Date.now() });
  },
});
