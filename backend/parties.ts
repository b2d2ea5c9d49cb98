/**
 * The firm's directory of persons and organisations: who may change, merge, archive and delete them, and what prevents
 * it.
 */
import { paginationOptsValidator } from "convex/server";
import { v } from "convex/values";
import { isBirthDay } from "../shared/is-day";
import { RESTORE_WINDOW_MS } from "../shared/matters/restore-window";
import { capitalized } from "../shared/text/capitalized";
import { counted } from "../shared/text/counted";
import { plainLetters } from "../shared/text/plain-letters";
import { withStop } from "../shared/text/with-stop";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { createMayOpen, findOrg, findRecord, mayKnowParty, requireOrg, requireRecord, requireUser } from "./access";
import { replaceSites } from "./lib/companySites/sites";
import { CLOSED, findClosedPlace, placeForCheck, standings } from "./lib/conflicts/conflictHits";
import { allNamesOf, changeParty, fileNames, insertParty } from "./lib/conflicts/filedNames";
import { keepFormerNames } from "./lib/conflicts/formerNames";
import { isCompanyName } from "./lib/conflicts/matchNames";
import { refuseOpponentKnownAsGuest } from "./lib/conflicts/opponentAsGuest";
import { refuseOpponentsNames } from "./lib/conflicts/refuseRoleConflict";
import { conflictsSeen } from "./lib/conflicts/reviewedHits";
import { cleanEmail } from "./lib/emailAddresses";
import { invalid, refuse } from "./lib/errors";
import { recordsOfClients } from "./lib/matters/placesOnMatters";
import { mutation } from "./lib/mutation";
import { refuseOverNewer, seenTexts } from "./lib/newerTexts";
import { takeMattersAlong } from "./lib/parties/clientWithMatters";
import { findKeptParty } from "./lib/parties/keptParty";
import { withNotes } from "./lib/parties/longNotes";
import { mergeParties } from "./lib/parties/mergeParties";
import { logContacts, writerOfNote } from "./lib/parties/partyContactsLog";
import {
  checkRelationshipAttorney,
  findClientNamed,
  toPartyForGuests,
  toPartyRecord,
  uniqueNames,
} from "./lib/parties/partyRecords";
import { changes, trimmed } from "./lib/patch";
import { createRowReader, WHOLE_ANSWER } from "./lib/rowsWithRoom";
import { activityOfMatter } from "./lib/today/matters";
import { audit } from "./lib/writeAudit";
import { maybeFlag, maybeText } from "./schema/fields";
import { contactMethod, entityType, partyFacts, partyPhone } from "./schema/parties";

/**
 * Made once and shared by all calls. It sorts by English rules and not by character codes, which
 * would put "adams" behind "Zimmer".
 */
const BY_NAME = new Intl.Collator("en");

export const list = query({
  args: { organizationId: v.string(), search: maybeText, limit: v.optional(v.number()) },
  handler: async (ctx, { organizationId, search = "", limit }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    if (!firm) return [];
    const parties = ctx.db.query("parties").withIndex("by_org", (q) => q.eq("organizationId", firm._id));
    const directory = await createRowReader(WHOLE_ANSWER)(parties);
    const wanted = plainLetters(search.trim());
    // Sorting comes before cutting, so a limit keeps the first names of the alphabet. A negative
    // limit is raised to 0, because slice would read -1 as "all but the last". A blank search lets
    // every party through that isn't deleted.
    return directory
      .filter(
        (party) => !party.deletedAt && (!wanted || namesOf(party).some((name) => plainLetters(name).includes(wanted))),
      )
      .sort((a, b) => BY_NAME.compare(a.name, b.name))
      .slice(0, limit === undefined ? undefined : Math.max(0, limit))
      .map(toPartyRecord);
  },
});

/** The same people in pages, for whoever needs all of them: a large firm knows more than one answer may hold. */
export const listPage = query({
  args: { organizationId: v.string(), paginationOpts: paginationOptsValidator },
  handler: async (ctx, { organizationId, paginationOpts }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    // isDone is true here so that a caller who pages until the end stops at once.
    if (!firm) return { page: [], isDone: true, continueCursor: "" };
    const found = await ctx.db
      .query("parties")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .paginate(paginationOpts);
    // Deleted parties are dropped after the page is cut, so a page can be short or even empty
    // while more follow. Callers must go by isDone, not by the length.
    return { ...found, page: found.page.filter((party) => !party.deletedAt).map(toPartyRecord) };
  },
});

/**
 * Serves the search in the list and the check in addAlias whether a name is already there.
 */
const namesOf = (party: Doc<"parties">) => [party.name, ...(party.aliases ?? [])].map((name) => name.toLowerCase());

export const get = query({
  args: { partyId: v.string() },
  handler: async (ctx, { partyId }) => {
    // Takes any text: one that is no id of this table becomes null, and the answer is null instead
    // of an error.
    const id = ctx.db.normalizeId("parties", partyId);
    const party = id && (await ctx.db.get(id));
    // A merged record answers itself, so that its page leads on to the kept one.
    if (party && (await findRecord(ctx, "member", "parties", partyId)))
      return toPartyRecord(await withNotes(ctx, party));
    // Reached by callers without the member's right to the record. They get the shorter guest form
    // if they may know the party, and otherwise the same null as for a record that doesn't exist.
    return party && (await mayKnowParty(ctx, party)) ? toPartyForGuests(party) : null;
  },
});

/**
 * The optional fields are those left out when the matter is closed to the caller; the required
 * ones are filled in for every place.
 */
type PartyMatter = {
  matterPartyId: Id<"matterParties">;
  role: Doc<"matterParties">["role"];
  clientOfRecord: boolean;
  matterName: string;
  observed: boolean;
  matterId?: Id<"projects">;
  matterType?: Doc<"projects">["matterType"];
  matterStatus?: Doc<"projects">["status"];
  updatedAt?: number;
  clientOfRecordName?: string;
};

/**
 * Every member sees how often and as what a party stands on the firm's matters: conflicts are everybody's duty. Of those
 * that are closed to them they learn no more.
 */
export const listMatters = query({
  args: { partyId: v.string() },
  handler: async (ctx, { partyId }) => {
    const party = await findRecord(ctx, "member", "parties", partyId);
    if (!party) return [];
    const places = await standings(ctx, party._id);
    const mayOpen = await createMayOpen(ctx, party.organizationId);
    // Collects clients of openable matters only, so that the client of a closed one is never
    // looked up. The set asks for each client once, and matters without a client add nothing.
    const clientIds = new Set(places.flatMap(({ matter }) => (mayOpen(matter) && matter.clientPartyId) || []));
    const clients = await recordsOfClients(ctx, party.organizationId, clientIds);
    const rows = places.map(({ link, matter }): PartyMatter => {
      // Both must hold: a party that stands as a client on a matter kept for another client is not
      // its client of record.
      const clientOfRecord = matter.clientPartyId === party._id && link.role === "client";
      const place = { matterPartyId: link._id, role: link.role, clientOfRecord };
      if (!mayOpen(matter)) return { ...place, matterName: capitalized(CLOSED), observed: false };
      return {
        ...place,
        matterId: matter._id,
        matterName: matter.name,
        matterType: matter.matterType,
        matterStatus: matter.status,
        observed: matter.firmRole === "observer",
        // The same that every list of matters shows.
        updatedAt: activityOfMatter(matter),
        clientOfRecordName: matter.clientPartyId && clients.get(matter.clientPartyId)?.name,
      };
    });
    // Closed matters carry no date, count as 0 and so come last, which gives away nothing about
    // when they were active.
    return rows.sort((a, b) => (b.updatedAt ?? 0) - (a.updatedAt ?? 0));
  },
});

export const listDeleted = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    // Parties that aren't deleted have no deletedAt, and Convex orders a missing value before
    // numbers, so the range above 0 holds the deleted ones alone. Read downwards, the latest
    // deletion comes first.
    const deleted = ctx.db
      .query("parties")
      .withIndex("by_org_deleted", (q) => q.eq("organizationId", firm._id).gt("deletedAt", 0));
    return (await createRowReader(WHOLE_ANSWER)(deleted.order("desc"))).flatMap(
      ({ _id, name, entityType: kind, deletedAt }) =>
        deletedAt ? [{ _id, name, entityType: kind, deletedAt, recoverableUntil: deletedAt + RESTORE_WINDOW_MS }] : [],
    );
  },
});

export const create = mutation({
  args: {
    organizationId: v.id("organizations"),
    name: v.string(),
    entityType: v.optional(entityType),
    email: maybeText,
    phones: v.optional(v.array(partyPhone)),
    confirmNew: maybeFlag,
    /** An import means the client of exactly this name, if there is one by now. */
    orTakeClient: maybeFlag,
  },
  handler: async (ctx, { organizationId, confirmNew, orTakeClient, phones, ...fields }) => {
    await requireOrg(ctx, "member", organizationId);
    const name = fields.name.trim();
    if (!name) invalid("The name is missing.");
    // Only a check, as the result isn't used. A blank address skips it.
    if (fields.email?.trim()) cleanEmail(fields.email);
    const known = orTakeClient && (await findClientNamed(ctx, organizationId, name));
    // The client found is returned as it is: the phones, email and other fields sent along are not
    // written to it, and no creation is audited.
    if (known) return known;
    // Later entries win: a kind guessed from the name gives way to one that was sent, and the
    // trimmed name stands last. An empty list of phones is left out altogether.
    const id = await insertParty(ctx, {
      organizationId,
      ...(isCompanyName(name) && { entityType: "corporation" }),
      ...changes(trimmed(fields)),
      name,
      ...(phones?.length && { phones: onePreferred(phones) }),
    });
    // confirmNew changes nothing about the creation; it is only noted in the audit.
    await audit(ctx, { action: "party.create", organizationId, partyId: id, metadata: { name, confirmNew } });
    return id;
  },
});

export const update = mutation({
  args: {
    partyId: v.id("parties"),
    name: maybeText,
    ...partyFacts,
    /** One other name that was changed, added (`from` nothing) or taken away (`to` nothing); the others stay. */
    alias: v.optional(v.object({ from: v.string(), to: v.string() })),
    seenTexts,
    relationshipAttorneyId: v.optional(v.union(v.id("users"), v.null())),
    preferredContactMethod: v.optional(v.union(contactMethod, v.literal(""))),
    roleConflictReason: maybeText,
    conflictsSeen,
  },
  // The checks come first and work on the names as they would be after the change; then the record
  // is written, its names are filed again, and the logs compare it with the party as read at the
  // start.
  handler: async (
    ctx,
    { websites, phones, addresses, aliases: list, alias, roleConflictReason: reason, conflictsSeen: seen, ...args },
  ) => {
    const { partyId: asked, seenTexts: seenNotes, ...fields } = args;
    const party = await withNotes(ctx, await requireRecord(ctx, "member", asked));
    // Not the id that was asked for: a merged record is answered by the one that was kept, and all
    // writes below must go there.
    const partyId = party._id;
    const given = trimmed(fields);
    // Stays undefined when neither a list nor a single alias was sent, which leaves the other
    // names alone. If both come, the single change is applied to the list that was sent.
    const names = alias ? withAlias(list ?? party.aliases ?? [], alias) : list;
    await refuseOverNewer(party, given, seenNotes, (field) => writerOfNote(ctx, partyId, field));
    if (given.name === "") invalid("The name is missing.");
    if (given.email) cleanEmail(given.email);
    if (given.dateOfBirth && !isBirthDay(given.dateOfBirth)) invalid("The date of birth is not a date in the past.");
    // A form sends all its fields: the attorney who has left the firm since must not hold up the others.
    if (given.relationshipAttorneyId !== party.relationshipAttorneyId) {
      await checkRelationshipAttorney(ctx, party.organizationId, given.relationshipAttorneyId);
    }
    // The kind the record will have after this call, with a missing one taken as a person. Turning
    // a company into a person while sending sites is therefore refused; an empty list of sites
    // passes.
    const kind = given.entityType ?? party.entityType ?? "individual";
    if (kind === "individual" && websites && websites.length > 0) invalid("Web sites are kept for organisations only.");
    // The whole set of names after the change. An empty legal name counts as sent and replaces the
    // old one; only a missing one falls back.
    const named = {
      name: given.name ?? party.name,
      legalName: given.legalName ?? party.legalName,
      aliases: names ? uniqueNames(names) : party.aliases,
    };
    // Only names that are new to the record are checked against opponents. Renaming "Ann Lee" to
    // "Ann Ray" checks "Ann Ray"; changing only capitals checks nothing.
    const added = namesOnlyIn(allNamesOf(named), allNamesOf(party));
    await refuseOpponentsNames(ctx, party, added, { reason, seen });
    // From here on the aliases returned by keepFormerNames count, not those in named: the guest
    // check, the write and the log all use them.
    const { aliases, replacedNames } = await keepFormerNames(ctx, party, named);
    await refuseOpponentKnownAsGuest(ctx, party, { ...changes(given), ...(aliases && { aliases }) });
    // The lists follow the plain fields so that their adjusted form is what gets stored. A list
    // that wasn't sent is left out and stays as it is.
    await changeParty(ctx, partyId, {
      ...changes(given),
      ...(aliases && { aliases }),
      replacedNames,
      ...(phones && { phones: onePreferred(phones) }),
      ...(addresses && { addresses: onePreferred(addresses) }),
      ...(websites && { websites: await replaceSites(ctx, party, websites) }),
    });
    // Must follow changeParty, as it gets only the id and has to find the new names on the record.
    // An empty list of aliases counts too, since it takes names away.
    if (given.name !== undefined || given.legalName !== undefined || names) await fileNames(ctx, partyId);
    await logNames(ctx, party, { ...named, aliases });
    await logContacts(ctx, party);
    // Written only if a new name came with a reason; it keeps that reason next to the names it was
    // given for.
    if (added.length > 0 && reason?.trim()) {
      const metadata = { partyName: party.name, alias: added.join(", "), roleConflictReason: reason.trim() };
      await audit(ctx, { action: "party.alias_added", organizationId: party.organizationId, partyId, metadata });
    }
  },
});

type Named = Pick<Doc<"parties">, "name" | "legalName" | "aliases">;

/** Tells which name somebody had before, and which other ones were taken off their record. */
async function logNames(ctx: MutationCtx, party: Doc<"parties">, after: Named): Promise<void> {
  const { _id: partyId, organizationId } = party;
  // Compared without regard to capitals, so "ann lee" becoming "Ann Lee" is not logged as a
  // rename.
  const [former] = namesOnlyIn([party.name], [after.name]);
  // The first entry is skipped because the main name is reported as the former one. The rest is
  // compared with all names after the change, so an alias that became the main name doesn't count
  // as removed.
  const removed = namesOnlyIn(allNamesOf(party).slice(1), allNamesOf(after)).join(", ");
  const partyName = after.name;
  if (former !== undefined) {
    await audit(ctx, { action: "party.rename", organizationId, partyId, metadata: { partyName, former } });
  }
  if (removed) {
    await audit(ctx, { action: "party.name_removed", organizationId, partyId, metadata: { partyName, removed } });
  }
}

/** By its text: a colleague may have taken the former name off the list meanwhile. */
function withAlias(names: readonly string[], { from, to }: { from: string; to: string }): string[] {
  // With the names A and B, from A to C gives C, B in the same place, and from A to nothing gives
  // B. If from is empty or no longer on the list, the new name is added at the end.
  const added = to.trim() ? [to] : [];
  return from && names.includes(from)
    ? names.flatMap((name) => (name === from ? added : [name]))
    : [...names, ...added];
}

/**
 * Ignores capitals when comparing, but returns the names in their own spelling and order.
 */
function namesOnlyIn(names: readonly string[], others: readonly string[]): string[] {
  const known = new Set(others.map((name) => name.toLowerCase()));
  return names.filter((name) => !known.has(name.toLowerCase()));
}

/**
 * The first preferred entry keeps its mark and later ones lose it: true, true becomes true, false.
 * If none is marked, none is chosen, and the entries come back unchanged.
 */
function onePreferred<Entry extends { preferred?: boolean }>(entries: Entry[]): Entry[] {
  const first = entries.findIndex((entry) => entry.preferred);
  return entries.map((entry, index) => (entry.preferred && index !== first ? { ...entry, preferred: false } : entry));
}

export const addAlias = mutation({
  args: {
    partyId: v.id("parties"),
    alias: v.string(),
    matterId: v.id("projects"),
    roleConflictReason: maybeText,
    conflictsSeen,
  },
  // Needs the right to write on the matter where the name turned up as well as membership for the
  // party itself.
  handler: async (ctx, { partyId, alias, matterId, roleConflictReason, conflictsSeen: seen }) => {
    const matter = await requireRecord(ctx, "write", matterId);
    const party = await findKeptParty(ctx, partyId);
    const name = alias.trim();
    // Also catches a party that wasn't found: its firm is then undefined and equals no matter's
    // firm.
    if (party?.organizationId !== matter.organizationId) return invalid("This party belongs to another firm.");
    await requireRecord(ctx, "member", party._id);
    // A name the party already has, in whatever capitals, ends the call quietly, so repeating it
    // writes and audits nothing.
    if (!name || namesOf(party).includes(name.toLowerCase())) return;
    await refuseOpponentsNames(ctx, party, [name], { reason: roleConflictReason, seen });
    const aliases = [...(party.aliases ?? []), name];
    await refuseOpponentKnownAsGuest(ctx, party, { aliases });
    // Both refusals stand before this write. The names are filed after it, from the record as
    // changed.
    await changeParty(ctx, party._id, { aliases });
    await fileNames(ctx, party._id);
    const metadata = { partyName: party.name, alias: name, roleConflictReason: roleConflictReason?.trim() };
    await audit(ctx, { action: "party.alias_added", matterId, partyId: party._id, metadata });
  },
});

export const archive = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    const party = await requireRecord(ctx, "member", partyId);
    // Asked before the shortcut below, so the company's own record is refused whatever its state.
    await keepCompany(ctx, party, "closed");
    // A second call keeps the first date and adds no second audit entry.
    if (party.archivedAt) return;
    await ctx.db.patch(party._id, { archivedAt: Date.now() });
    await auditParty(ctx, "party.archive", party);
  },
});

export const unarchive = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    const party = await requireRecord(ctx, "member", partyId);
    if (!party.archivedAt) return;
    // In a Convex patch, undefined removes the field.
    await ctx.db.patch(party._id, { archivedAt: undefined });
    await auditParty(ctx, "party.unarchive", party);
  },
});

/** Makes two records of one person or organisation one. */
export const merge = mutation({
  args: { keepId: v.id("parties"), mergeId: v.id("parties") },
  handler: async (ctx, { keepId, mergeId }) => {
    const keep = await requireRecord(ctx, "member", keepId);
    const merged = await requireRecord(ctx, "member", mergeId);
    // Compares the records found, not the ids sent: two different ids can lead to the same record
    // after an earlier merge.
    if (keep._id === merged._id) return invalid("A record can't be merged with itself.");
    if (keep.organizationId !== merged.organizationId) return invalid("The two records belong to different firms.");
    if (keep.deletedAt || merged.deletedAt) return invalid("A deleted record can't be merged.");
    // Only the record that would disappear is checked; the company's own record may be the one
    // that is kept.
    await keepCompany(ctx, merged, "merged into another one");
    await mergeParties(ctx, await withNotes(ctx, keep), await withNotes(ctx, merged));
    // Both names come from the records as read before the merge.
    await audit(ctx, {
      action: "party.merge",
      organizationId: keep.organizationId,
      partyId: keep._id,
      metadata: { mergedName: merged.name, keepName: keep.name },
    });
  },
});

// Deleting a client takes its matters along

export const deleteBlockers = query({
  args: { partyId: v.string() },
  handler: async (ctx, { partyId }) => {
    const party = await findRecord(ctx, "member", "parties", partyId);
    if (!party) return [];
    const mayOpen = await createMayOpen(ctx, party.organizationId);
    // Lists every matter of the client, including those already deleted. Their sweeps is false, as
    // they are gone before the party is; the others would go along with it. A closed matter
    // appears without its name.
    return (await mattersOfClient(ctx, party._id)).map((matter) => {
      const { _id: matterId, status } = matter;
      return { matterId, name: mayOpen(matter) ? matter.name : CLOSED, status, sweeps: status !== "deleted" };
    });
  },
});

/**
 * Reads matters by their client of record and in every status, so callers sort out the deleted
 * ones themselves.
 */
function mattersOfClient(ctx: QueryCtx, id: Id<"parties">): Promise<Doc<"projects">[]> {
  return ctx.db
    .query("projects")
    .withIndex("by_client", (q) => q.eq("clientPartyId", id))
    .collect();
}

export const remove = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    const party = await requireUnmerged(ctx, "member", partyId);
    // A repeated call must not overwrite who deleted the record and when, since restore goes by
    // that person.
    if (party.deletedAt) return;
    await keepCompany(ctx, party, "deleted");
    const user = await requireUser(ctx);
    // A member may delete a plain entry alone. An admin is needed if matters would go along, if
    // the library holds files of others, or if the party has a place that findClosedPlace reports.
    // The tests run in this order and stop at the first that holds.
    const hasMatters = (await mattersOfClient(ctx, partyId)).some((matter) => matter.status !== "deleted");
    if (hasMatters || (await holdsOthersFiles(ctx, partyId, user._id)) || (await findClosedPlace(ctx, party)))
      await requireOrg(ctx, "orgAdmin", party.organizationId);
    await ctx.db.patch(partyId, { deletedAt: Date.now(), deletedByUserId: user._id });
    // Runs in the same transaction as the mark on the party, so client and matters are deleted
    // together or not at all.
    await takeMattersAlong(ctx, { partyId, fate: "deleted", byUserId: user._id });
    await auditParty(ctx, "party.delete", party);
  },
});

/** The client's library goes along for good, of which people delete only what they added. */
async function holdsOthersFiles(ctx: QueryCtx, id: Id<"parties">, userId: Id<"users">): Promise<boolean> {
  const library = ctx.db.query("documents").withIndex("by_client", (q) => q.eq("clientPartyId", id));
  // Web captures don't count, whoever is entered for them. One match is enough, so the library is
  // not read to its end.
  const others = library.filter((q) =>
    q.and(q.neq(q.field("uploadedBy"), userId), q.neq(q.field("source"), "web_capture")),
  );
  return (await others.first()) !== null;
}

export const restore = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    const party = await requireUnmerged(ctx, "member", partyId);
    if (!party.deletedAt) return;
    const user = await requireUser(ctx);
    // Whoever deleted it with its matters may be no admin any more.
    const takesMatters = (await mattersOfClient(ctx, partyId)).some((matter) => matter.deletedWithPartyId === partyId);
    // Members can undo only their own deletion, and only if no matter comes back with it; anything
    // else needs an admin.
    if (takesMatters || party.deletedByUserId !== user._id) await requireOrg(ctx, "orgAdmin", party.organizationId);
    // Removing both fields also takes the record off the list of deleted ones, which is read by
    // deletedAt.
    await ctx.db.patch(partyId, { deletedAt: undefined, deletedByUserId: undefined });
    // Uses the same call as the deletion, with the opposite fate, so the matters return in the
    // same transaction.
    await takeMattersAlong(ctx, { partyId, fate: "restored", byUserId: user._id });
    await auditParty(ctx, "party.restore", party);
  },
});

export const purge = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    // A record already erased ends the call quietly; requireUnmerged is asked only about a row
    // that still exists.
    if (!(await ctx.db.get(partyId))) return;
    const party = await requireUnmerged(ctx, "orgOwner", partyId);
    await keepCompany(ctx, party, "erased");
    // Throws if the party is still needed elsewhere, and so must come before the first write.
    await keepForOthers(ctx, party);
    const user = await requireUser(ctx);
    // A record not yet deleted is marked first. One deleted earlier keeps its date and the person
    // who deleted it.
    if (!party.deletedAt) await ctx.db.patch(partyId, { deletedAt: Date.now(), deletedByUserId: user._id });
    // This handler removes no row itself; the erasing is handed over with the fate "erased".
    await takeMattersAlong(ctx, { partyId, fate: "erased", byUserId: user._id });
  },
});

/** Who asks to delete a closed record doesn't mean the one that took everything over. */
async function requireUnmerged(ctx: MutationCtx, right: "member" | "orgOwner", partyId: Id<"parties">) {
  // A merged id is answered by the kept record, so a different id in the answer shows the merge.
  // Without this check, deleting the old entry would delete the kept one.
  const party = await requireRecord(ctx, right, partyId);
  return party._id === partyId ? party : invalid(`This record was merged into ${withStop(party.name)}`);
}

/** Erased, somebody would be missing on matters of other clients, and no conflict check would find them there. */
async function keepForOthers(ctx: QueryCtx, party: Doc<"parties">): Promise<void> {
  // Places on deleted matters count as well, because such a matter may be restored and would then
  // lack the party.
  const all = await standings(ctx, party._id, { withDeleted: true });
  // Matters whose client of record is this party don't hold it back, as they go along with it.
  const places = all.filter(({ matter }) => matter.clientPartyId !== party._id);
  // Keyed by matter, so a party with two roles on one matter is counted once. With places on three
  // matters, the message names the first and counts the other 2.
  const [first, ...more] = [...new Map(places.map(({ matter }) => [matter._id, matter])).values()];
  if (!first) return;
  const where = `${await placeForCheck(ctx, first)}${more.length > 0 ? ` and ${counted(more.length, "other matter")}` : ""}`;
  invalid(`${party.name} still stands on ${where}. Take them off there first: conflict checks would miss them.`);
}

/** A legal department works for one company, the client on all its matters: they would all go with its record. */
async function keepCompany(ctx: QueryCtx, party: Doc<"parties">, change: string): Promise<void> {
  // Where the organisation has no companyPartyId, the comparison fails for every party and nothing
  // is refused.
  const isCompany = (await ctx.db.get(party.organizationId))?.companyPartyId === party._id;
  // The caller's word completes the sentence, as in "can't be deleted", so it has to be a
  // participle.
  if (isCompany) refuse("FORBIDDEN", `The company's own record can't be ${change}.`);
}

/**
 * Shared by archiving, deleting and their reversals. The name goes in under both keys, as it stood
 * when the record was read.
 */
function auditParty(ctx: MutationCtx, action: string, party: Doc<"parties">): Promise<void> {
  const { organizationId, _id, name } = party;
  return audit(ctx, { action, organizationId, partyId: _id, metadata: { name, partyName: name } });
}
