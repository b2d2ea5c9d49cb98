/** Who stands on a matter and as what, such as opposing counsel or witness; who may add and remove them. */
import { v } from "convex/values";
import type { Id } from "./_generated/dataModel";
import { type MutationCtx, query } from "./_generated/server";
import { findRecord, isGuest, isOfFirm, requireRecord } from "./access";
import { doubledPlaces, OTHER_SIDE, type PartyRole } from "./lib/conflicts/clashingRoles";
import { refuseGuestAsOpponent } from "./lib/conflicts/opponentAsGuest";
import { refuseRoleConflict } from "./lib/conflicts/refuseRoleConflict";
import { conflictsSeen } from "./lib/conflicts/reviewedHits";
import { cleanEmail } from "./lib/emailAddresses";
import { invalid, refuse } from "./lib/errors";
import { otherMattersOfClient } from "./lib/matters/matterRecords";
import { linksOfMatter, noteClient, putParty } from "./lib/matters/placesOnMatters";
import { forgetReviewsWith } from "./lib/matters/relatedMatters";
import { mutation } from "./lib/mutation";
import { lastWriter, refuseOverNewer, seenTexts } from "./lib/newerTexts";
import { sayIn } from "./lib/ownWords";
import { rememberPlace } from "./lib/parties/formerPlaces";
import { findKeptParty } from "./lib/parties/keptParty";
import { completeParty, requireLivingParty, toPartyForGuests, toPartyRecord } from "./lib/parties/partyRecords";
import { changes, trimmed } from "./lib/patch";
import { audit } from "./lib/writeAudit";
import { maybeText, partyRole } from "./schema/fields";
import { partyPhone } from "./schema/parties";

/**
 * The matter's people, the client of record first. Guests see who they are, and no notes; what the firm has on their
 * cards holds for all its matters, and is for those who may open the cards.
 */
export const list = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    // Two separate questions: being a guest on this matter hides the notes, and not being of the
    // firm cuts down the card. Neither answer is derived from the other.
    const isOutside = await isGuest(ctx, matter);
    const seesCards = await isOfFirm(ctx, matter.organizationId);
    // Both conditions are needed, because the client's party may also stand on the matter in a
    // second role, and that link should not move to the top.
    const isClient = (link: { partyId: Id<"parties">; role: PartyRole }) =>
      link.partyId === matter.clientPartyId && link.role === "client";
    const links = await linksOfMatter(ctx, matter._id);
    // The sort compares 1 for the client's link with 0 for the others. It is stable, so the rest
    // keep the order in which `linksOfMatter` gave them.
    return Promise.all(
      links
        .sort((a, b) => Number(isClient(b)) - Number(isClient(a)))
        .map(async ({ matterNotes, ...link }) => {
          // A link whose party is gone stays in the list with `party` null, so readers have to
          // expect that.
          const party = await ctx.db.get(link.partyId);
          return {
            ...link,
            matterNotes: isOutside ? undefined : matterNotes,
            party: party && (seesCards ? toPartyRecord(party) : toPartyForGuests(party)),
          };
        }),
    );
  },
});

/**
 * Gathers people from the client's other matters who do not stand on this one yet, each of them
 * once.
 */
export const recentForClient = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const here = new Set((await linksOfMatter(ctx, matter._id)).map((link) => link.partyId));
    const found = new Map<
      string,
      { partyId: Id<"parties">; name: string; role: PartyRole; matterName: string; designation?: string }
    >();
    for (const other of await otherMattersOfClient(ctx, matter)) {
      for (const { partyId, role, designation } of await linksOfMatter(ctx, other._id)) {
        // The first matter on which somebody turns up decides the role, designation and matter
        // name shown. If a person is a witness on the first and an expert on the second, only the
        // witness entry is returned.
        if (partyId === matter.clientPartyId || here.has(partyId) || found.has(partyId)) continue;
        const party = await ctx.db.get(partyId);
        // A party that is deleted, merged into another or archived keeps its old links, so it has
        // to be left out here.
        if (!party || party.deletedAt || party.mergedInto || party.archivedAt) continue;
        found.set(partyId, { partyId, name: party.name, role, matterName: other.name, designation });
      }
    }
    return [...found.values()];
  },
});

export const add = mutation({
  args: {
    matterId: v.id("projects"),
    partyId: v.id("parties"),
    role: partyRole,
    designation: maybeText,
    matterNotes: maybeText,
    roleConflictReason: maybeText,
    conflictsSeen,
    /** What was typed before the person turned out to be on file. */
    contact: v.optional(v.object({ email: maybeText, phone: v.optional(partyPhone) })),
  },
  handler: async (ctx, { matterId, role, roleConflictReason, conflictsSeen: seen, contact, ...args }) => {
    const matter = await requireRecord(ctx, "write", matterId);
    // The matter's firm is passed along, so that the party is looked for within the firm whose
    // matter it joins.
    const party = await requireLivingParty(ctx, args.partyId, matter.organizationId);
    if (contact?.email) cleanEmail(contact.email);
    if (contact?.email || contact?.phone) {
      // Their card holds for all matters of the firm, and not everybody who works on this one may change it.
      if (!(await isOfFirm(ctx, matter.organizationId))) {
        const refusal = "Only the firm's own people can add to somebody's card. Leave the e-mail and phone out.";
        return refuse("FORBIDDEN", (await sayIn(ctx, matter.organizationId))(refusal));
      }
      // Done before the look for an existing link, so that a new e-mail or phone reaches the card
      // even when the person already stands here in this role and nothing else is left to do.
      await completeParty(ctx, party, contact);
    }
    const links = await linksOfMatter(ctx, matterId);
    // Only the same party in the same role is a repeat, and adding it again ends quietly. The same
    // party in another role goes on to the checks below.
    if (links.some((link) => link.partyId === party._id && link.role === role)) return;
    // Both checks stop the call by throwing, as nothing is done with an answer. A Convex mutation
    // is one transaction, so a refusal here also takes back what was just written to the card.
    await refuseGuestAsOpponent(ctx, matterId, party._id, role);
    await refuseRoleConflict(ctx, party, role, { matterId, others: links, reason: roleConflictReason, seen });
    const { designation, matterNotes } = changes(trimmed(args));
    await putParty(ctx, matter, { partyId: party._id, role, designation, matterNotes });
    // Reviews are dropped only for a role in `OTHER_SIDE`, and only those that concern this matter
    // and this party.
    if (OTHER_SIDE.includes(role)) await forgetReviewsWith(ctx, [matterId], party._id);
    const metadata = { partyName: party.name, role, roleConflictReason: roleConflictReason?.trim() };
    await audit(ctx, { action: "matter_party.add", matterId, partyId: party._id, metadata });
  },
});

export const update = mutation({
  args: {
    id: v.id("matterParties"),
    matterNotes: maybeText,
    seenTexts,
    role: v.optional(partyRole),
    via: v.optional(v.literal("client_page")),
    roleConflictReason: maybeText,
    conflictsSeen,
  },
  // Notes and role can change in one call or separately. The checks on conflicts and on the client
  // of record run only when the role really changes.
  handler: async (ctx, { id, matterNotes, seenTexts, role, via, roleConflictReason, conflictsSeen: seen }) => {
    const link = await requireRecord(ctx, "write", id);
    const party = await ctx.db.get(link.partyId);
    // The last argument finds who wrote the notes last. The audit below puts `role` into the
    // metadata only when the role changed, so entries with a role are passed over as not being
    // plain edits of the notes.
    await refuseOverNewer(link, { matterNotes }, seenTexts, () =>
      lastWriter(
        ctx,
        link.partyId,
        ({ action, matterId, metadata }) =>
          action === "matter_party.update" && matterId === link.matterId && !metadata?.role,
      ),
    );
    // Sending the present role again counts as no change: `roleSince` stays, and no former place
    // is remembered.
    const changesRole = role !== undefined && role !== link.role;
    if (changesRole) {
      await refuseClientOfRecord(ctx, link);
      // The link itself is left out. Otherwise its old role would be held against its new one, as
      // if the party stood there twice.
      const others = (await linksOfMatter(ctx, link.matterId)).filter((other) => other._id !== id);
      if (others.some((other) => other.partyId === link.partyId && other.role === role)) {
        return invalid("They already stand on this matter in that role. Remove one of the two entries instead.");
      }
      const place = { matterId: link.matterId, others, reason: roleConflictReason, seen };
      if (party) {
        await refuseGuestAsOpponent(ctx, link.matterId, party._id, role);
        await refuseRoleConflict(ctx, party, role, place);
      }
    }
    // Has to come before the patch, while the stored link still has the role that is being given
    // up.
    if (changesRole) await rememberPlace(ctx, link);
    // `roleSince` starts anew only with a different role, so editing the notes does not touch it.
    await ctx.db.patch(id, { ...changes({ matterNotes }), ...(changesRole && { role, roleSince: Date.now() }) });
    if (changesRole && role === "client") await noteClient(ctx, link.partyId);
    if (changesRole && OTHER_SIDE.includes(role)) await forgetReviewsWith(ctx, [link.matterId], link.partyId);
    const partyName = party?.name;
    // `link` was read before the patch, so `link.role` is still the former role here.
    const metadata = { partyName, via, ...(changesRole && { role, fromRole: link.role, roleConflictReason }) };
    await audit(ctx, { action: "matter_party.update", matterId: link.matterId, partyId: link.partyId, metadata });
  },
});

export const remove = mutation({
  args: { id: v.id("matterParties") },
  handler: async (ctx, { id }) => {
    // Removing a link that is already gone ends quietly, before any access check could refuse it.
    if (!(await ctx.db.get(id))) return;
    const link = await requireRecord(ctx, "write", id);
    await refuseClientOfRecord(ctx, link);
    // The place is noted down from the link, so this comes before the deletion.
    await rememberPlace(ctx, link);
    await ctx.db.delete(id);
    const metadata = { partyName: (await ctx.db.get(link.partyId))?.name, role: link.role };
    await audit(ctx, { action: "matter_party.remove", matterId: link.matterId, partyId: link.partyId, metadata });
  },
});

/** Leaves one link of a party that stands on the matter more than once. */
export const dedupeOne = mutation({
  args: { matterId: v.id("projects"), partyId: v.id("parties") },
  handler: async (ctx, { matterId, partyId }) => {
    await requireRecord(ctx, "orgAdmin", matterId);
    const party = await findKeptParty(ctx, partyId);
    // Goes by the party that `findKeptParty` answers, which need not have the id passed in. If it
    // finds none, the comparison is with undefined, no link matches and nothing is deleted.
    const links = (await linksOfMatter(ctx, matterId)).filter((link) => link.partyId === party?._id);
    const partyName = party?.name;
    // `doubledPlaces` picks the links to delete. Each gets its own audit entry, which `via` tells
    // apart from a removal by hand.
    for (const link of doubledPlaces(links)) {
      await ctx.db.delete(link._id);
      const metadata = { partyName, role: link.role, via: "dedupe_backfill" };
      await audit(ctx, { action: "matter_party.remove", matterId, partyId: link.partyId, metadata });
    }
  },
});

/**
 * Shared by `update` and `remove`, so the client of record can neither lose that role nor leave
 * the matter through its link. It returns quietly when the link may be changed.
 */
async function refuseClientOfRecord(
  ctx: MutationCtx,
  link: { matterId: Id<"projects">; partyId: Id<"parties">; role: PartyRole },
): Promise<void> {
  const matter = await ctx.db.get(link.matterId);
  // Another party with the role "client" is not held back, nor is the client's own link in a
  // different role. Only the pair of role and `clientPartyId` is fixed.
  if (link.role === "client" && matter?.clientPartyId === link.partyId) {
    invalid(
      (await sayIn(ctx, matter.organizationId))(
        "This is the matter's client. Change the client in the matter's settings.",
      ),
    );
  }
}
