/**
 * The firm's list of clients, with their matters and the attorney who looks after each; and how a new client is added.
 */
import { v } from "convex/values";
import { cutText } from "../shared/text/cut-text";
import { plainLetters } from "../shared/text/plain-letters";
import type { Doc, Id } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { currentUser, findOrg, requireOrg, requireRecord, requireUser } from "./access";
import { type ConflictHit, checkNames } from "./lib/conflicts/conflictHits";
import { allNamesOf, insertParty } from "./lib/conflicts/filedNames";
import { recordConflictCheck } from "./lib/conflicts/recordCheck";
import { areReviewed, conflictsSeen } from "./lib/conflicts/reviewedHits";
import { cleanEmail } from "./lib/emailAddresses";
import { invalid } from "./lib/errors";
import { favoritesOf, toggleFavorite as toggleStar } from "./lib/favorites";
import { shortDay } from "./lib/firm/firmDays";
import { openMatter } from "./lib/matters/openMatter";
import { allClients, clientPlacesInFirm, teamMatterIds } from "./lib/matters/placesOnMatters";
import { mutation } from "./lib/mutation";
import { markAsClient, reopenClient } from "./lib/parties/clientMark";
import { checkRelationshipAttorney, completeParty, requireLivingParty } from "./lib/parties/partyRecords";
import { changes, trimmed } from "./lib/patch";
import { initials, nameOfUser } from "./lib/people";
import { activityOfMatter, isOpen } from "./lib/today/matters";
import { audit } from "./lib/writeAudit";
import { matterType, maybeFlag, maybeText, oneOf } from "./schema/fields";

export const list = query({
  args: {
    organizationId: v.string(),
    search: maybeText,
    status: v.optional(v.literal("prospect")),
    sort: v.optional(v.literal("recent")),
    view: v.optional(oneOf("active", "archived")),
  },
  handler: async (ctx, { organizationId, search = "", status, sort, view = "active" }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const user = firm && (await currentUser(ctx));
    if (!user) return [];
    // Gathered before the rows are built, so that a row looks things up in memory instead of
    // querying for itself.
    const known: Known = {
      userId: user._id,
      favorites: await favoritesOf(ctx, user._id, "client"),
      own: new Set<string>(await teamMatterIds(ctx, user._id)),
      matters: await mattersByClient(ctx, firm._id),
      people: new Map(),
    };
    // Both sides of the comparison go through `plainLetters`, so they meet in the same form. A
    // blank search becomes empty and lets everybody through.
    const wanted = plainLetters(search.trim());
    const clients = await allClients(ctx, firm._id, new Set(known.matters.keys()));
    // A party belongs here through its mark, its status or a matter it is the client on; any one
    // is enough. The status filter compares the stored value, so a party without one is not among
    // prospects, though its row will say "active".
    const listed = [...clients.values()].filter(
      (party) =>
        !party.deletedAt &&
        !party.mergedInto &&
        !party.benchmark &&
        (party.archivedAt !== undefined) === (view === "archived") &&
        (party.clientOfFirm || party.clientStatus || known.matters.has(party._id)) &&
        (!status || party.clientStatus === status) &&
        (!wanted || searchedTexts(party).some((text) => plainLetters(text).includes(wanted))),
    );
    const rows = await Promise.all(listed.map((party) => toClientListRow(ctx, party, known)));
    return rows.sort((a, b) => (sort === "recent" ? b.lastActivity - a.lastActivity : BY_NAME.compare(a.name, b.name)));
  },
});

const searchedTexts = ({ name, aliases = [], primaryContact = "", email = "" }: Doc<"parties">) => [
  name,
  ...aliases,
  primaryContact,
  email,
];

/** Read once for the whole list: a firm has thousands of clients, and many more people who are none. */
type Known = {
  userId: Id<"users">;
  favorites: Set<string>;
  own: Set<string>;
  matters: Map<Id<"parties">, Doc<"projects">[]>;
  /**
   * Holds promises, not names, so that rows built at the same time share one read of the same
   * attorney.
   */
  people: Map<string, Promise<string | undefined>>;
};

/**
 * Joins two reads of the firm, its matters and the places clients hold on them, into a list of
 * matters for each client. Clients without a matter are absent from the map, and callers take that
 * as an empty list.
 */
async function mattersByClient(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Known["matters"]> {
  // The index puts the status after the firm, so each status is its own query. A matter in a
  // status not named here would be missing from the counts and the activity.
  const ofFirm = await Promise.all(
    (["active", "on_hold", "closed", "archived"] as const).map((status) =>
      ctx.db
        .query("projects")
        .withIndex("by_org_status", (q) => q.eq("organizationId", organizationId).eq("status", status))
        .collect(),
    ),
  );
  const matters = new Map(ofFirm.flat().map((matter) => [matter._id, matter]));
  const found = new Map<Id<"parties">, Set<Doc<"projects">>>();
  for (const { partyId, matterId } of await clientPlacesInFirm(ctx, organizationId)) {
    const matter = matters.get(matterId);
    // A set, because a client can hold several places on one matter and it should count once. This
    // works by identity: each lookup in `matters` returns the same object. A place whose matter
    // was not read above is skipped.
    if (matter) found.set(partyId, (found.get(partyId) ?? new Set()).add(matter));
  }
  return new Map([...found].map(([partyId, those]) => [partyId, [...those]]));
}

/**
 * The promise is stored before anything is awaited, so a second row asking for the same attorney
 * finds it there, even while the name is still being read.
 */
function leadOf(ctx: QueryCtx, { relationshipAttorneyId: id }: Doc<"parties">, { people }: Known) {
  if (!id) return undefined;
  const name = people.get(id) ?? nameOfUser(ctx, id);
  people.set(id, name);
  return name;
}

async function toClientListRow(ctx: QueryCtx, party: Doc<"parties">, known: Known) {
  const matters = known.matters.get(party._id) ?? [];
  const lead = await leadOf(ctx, party, known);
  // Whoever brings a client in finds them among their own, until somebody else looks after them.
  const lookedAfterBy = party.relationshipAttorneyId ?? party.clientOfFirm?.byUserId;
  // Without matters the last activity is the day the party was filed, as the maximum of an empty
  // list would be minus infinity. `mine` holds for whoever looks after the client and also for
  // those with one of its matters among their own.
  return {
    _id: party._id,
    name: party.name,
    aliases: party.aliases ?? [],
    isOrg: (party.entityType ?? "individual") !== "individual",
    primaryContact: party.primaryContact,
    email: party.email,
    status: party.clientStatus ?? ("active" as const),
    matters: matters.length,
    activeMatters: matters.filter((matter) => isOpen(matter.status)).length,
    lead: lead ? { name: lead, initials: initials(lead) } : undefined,
    lastActivity: matters.length > 0 ? Math.max(...matters.map(activityOfMatter)) : party._creationTime,
    favorite: known.favorites.has(party._id),
    mine: lookedAfterBy === known.userId || matters.some((matter) => known.own.has(matter._id)),
    since: shortDay(party.clientOfFirm?.since ?? party._creationTime),
  };
}

/**
 * Made once and used for each comparison. It orders as a reader expects, "beta" before "Carter",
 * where plain string comparison puts capitals first.
 */
const BY_NAME = new Intl.Collator("en");

export const toggleFavorite = mutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, { partyId }) => {
    const { _id } = await requireRecord(ctx, "member", partyId);
    await toggleStar(ctx, "client", _id);
  },
});

/**
 * Ends in one of two ways: with `conflicts`, returned ahead of the writes below, or with the ids
 * of the client and of the matter, if one was opened. After the first, the caller can send the
 * same request again with a resolution or the hits seen.
 */
export const createWithOptionalMatter = mutation({
  args: {
    organizationId: v.id("organizations"),
    name: v.string(),
    entityType: oneOf("individual", "corporation"),
    email: maybeText,
    phone: maybeText,
    primaryContact: maybeText,
    relationshipAttorneyId: v.optional(v.id("users")),
    clientStatus: oneOf("prospect", "active"),
    openMatter: maybeFlag,
    matterName: maybeText,
    matterType: v.optional(matterType),
    conflictResolution: maybeText,
    conflictsSeen,
    useExistingPartyId: v.optional(v.id("parties")),
  },
  handler: async (
    ctx,
    {
      organizationId,
      phone,
      openMatter: opensMatter,
      matterName,
      matterType: kind,
      conflictResolution,
      conflictsSeen: seen,
      ...args
    },
  ): Promise<{ conflicts: ConflictHit[] } | { partyId: Id<"parties">; matterId?: Id<"projects"> }> => {
    await requireOrg(ctx, "member", organizationId);
    const user = await requireUser(ctx);
    // The existing party's id is taken out here, so that it doesn't end up among the fields stored
    // on a new party.
    const { useExistingPartyId, ...fields } = trimmed(args);
    if (!fields.name) invalid("The client needs a name.");
    if (fields.email) cleanEmail(fields.email);
    await checkRelationshipAttorney(ctx, organizationId, fields.relationshipAttorneyId);
    if (opensMatter && !matterName?.trim()) invalid("The matter needs a name.");
    const resolution = conflictResolution && cutText(conflictResolution.trim(), 2000);
    // Set only when the client is already on file; from here on it decides between completing that
    // record and inserting a new one.
    const known = useExistingPartyId && (await requireLivingParty(ctx, useExistingPartyId, organizationId));
    // Who is known under one name may stand on the other side under another.
    const own = [...new Set([fields.name, ...(known ? allNamesOf(known) : [])])];
    // Empty unless a matter is really to be opened, so a matter name sent without `openMatter`
    // plays no part in the check.
    const caption = (opensMatter && matterName) || "";
    const { names, hits } = await checkNames(ctx, organizationId, own, known ?? fields, caption);
    // That it is the same client settles nothing about others of that name, nor about where the firm is against them.
    const others = hits.filter((hit) => hit.matchedPartyId !== known?._id || hit.matchedRole !== "client");
    // All hits go back, including those left out of `others`, so the caller sees the whole
    // picture. This has to stand before the first write: a mutation that returns normally keeps
    // what it wrote, and the client would be on file despite the open conflicts.
    if (!areReviewed(others, { resolution, seen })) return { conflicts: hits };

    // A blank number counts as none. For a new party it becomes the preferred phone; for a known
    // one it is handed to `completeParty`.
    const cell = phone?.trim() ? { kind: "cell" as const, number: phone.trim() } : undefined;
    const partyId = known
      ? known._id
      : await insertParty(ctx, {
          organizationId,
          ...changes(fields),
          name: fields.name,
          ...(cell && { phones: [{ ...cell, preferred: true }] }),
        });
    // An insert gives back only an id, while the steps below need the record. Reading it here
    // serves both cases alike.
    const party = await requireRecord(ctx, "member", partyId);
    const { email, primaryContact, relationshipAttorneyId } = fields;
    // The name typed in is not passed on, so a known client keeps the name on file, and the audit
    // entries use that one too.
    if (known) await completeParty(ctx, party, { email, primaryContact, relationshipAttorneyId, phone: cell });
    const entry = { organizationId, partyId, metadata: { name: party.name, partyName: party.name } };
    if (!known) await audit(ctx, { action: "party.create", ...entry });
    // The answer tells whether the mark is new. Somebody who was a client already gets no second
    // entry in the audit, while a new party can get two, one for the record and one for the mark.
    const isNewClient = await markAsClient(ctx, party, {
      userId: user._id,
      source: "new_client",
      status: fields.clientStatus,
    });
    if (isNewClient) await audit(ctx, { action: "client.mark", ...entry });
    await reopenClient(ctx, partyId);

    // Opened only now because the matter needs the client's id, which a new client has only after
    // the insert.
    const matterId = opensMatter
      ? await openMatter(ctx, user, {
          organizationId,
          clientPartyId: partyId,
          name: matterName?.trim() ?? "",
          matterType: kind,
        })
      : undefined;
    // Comes last to take in the matter's id, which stays undefined when none was opened. It is
    // recorded even without hits, and with the full list, including hits that needed no review.
    await recordConflictCheck(ctx, { organizationId, matterId, names, hits, resolution, userId: user._id });
    return { partyId, ...(matterId && { matterId }) };
  },
});
