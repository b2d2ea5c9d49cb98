/** Whether a new matter's client and team are right: what stands in the way of confirming them, and how to undo it. */
import { v } from "convex/values";
import { RESTORE_WINDOW_MS } from "../shared/matters/restore-window";
import { withStop } from "../shared/text/with-stop";
import type { Doc, Id } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { findRecord, isOfFirm, requireRecord, requireUser } from "./access";
import { type ConflictHit, nameForCheck, standings } from "./lib/conflicts/conflictHits";
import { refuse } from "./lib/errors";
import { renewLimitation } from "./lib/matters/limitationOnCalendar";
import { logFacts } from "./lib/matters/matterFactsLog";
import { presentTeamOf, teamOf } from "./lib/matters/matterRecords";
import { linksOfMatter, putOnTeam, putParty } from "./lib/matters/placesOnMatters";
import { forgetReviews } from "./lib/matters/relatedMatters";
import { mutation } from "./lib/mutation";
import { changeClient, conflictsOfNext } from "./lib/parties/changeClient";
import { rememberPlace } from "./lib/parties/formerPlaces";
import { findKeptParty } from "./lib/parties/keptParty";
import { requireKnownParty, requireLivingParty } from "./lib/parties/partyRecords";
import { activeMembers } from "./lib/people";
import { audit } from "./lib/writeAudit";
import { assignToMatter, requireRoleRight } from "./matterTeam";

/** What somebody should look at before the matter's setup is confirmed. */
export const propose = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "write", "projects", matterId);
    if (!matter) return { client: { cautions: [] }, team: [], roster: [] };
    // Who works in the firm is closed to support staff who were let into this matter alone.
    const isOpen = await isOfFirm(ctx, matter.organizationId);
    const members = isOpen ? await activeMembers(ctx, matter.organizationId) : [];
    const roster = await Promise.all(
      members.map(async ({ userId, seatType = "attorney" as const }) => {
        const user = await ctx.db.get(userId);
        // An empty array stands for somebody to leave out, and flat() drops it below: an account
        // that is gone, or a seat that is view only. A membership without a seat type counts as an
        // attorney's.
        if (!user || seatType === "view_only") return [];
        return [{ userId, firstName: user.firstName, lastName: user.lastName, email: user.email, seatType }];
      }),
    );
    const nameOf = (person: { firstName?: string; lastName?: string; email: string }) =>
      [person.firstName, person.lastName].filter(Boolean).join(" ") || person.email;
    return {
      client: { cautions: await cautionsFor(ctx, matter, matter.clientPartyId) },
      team: (await presentTeamOf(ctx, matter)).map(({ userId, role }) => ({ userId, role })),
      roster: roster.flat().sort((a, b) => nameOf(a).localeCompare(nameOf(b))),
    };
  },
});

/**
 * Shared by propose, which shows these sentences, and confirm, which refuses while there is one.
 * No client, or an id that leads to no record, gives no cautions.
 */
async function cautionsFor(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  clientPartyId: Id<"parties"> | undefined,
): Promise<string[]> {
  const client = clientPartyId && (await ctx.db.get(clientPartyId));
  if (!client) return [];
  const accepted = await acceptedConflicts(ctx, matter._id, client._id);
  // The client's place on this very matter doesn't count, nor does a matter whose conflict was
  // waived here for this client. Each other matter where the client is the opposing party gives a
  // caution of its own.
  const adverse = (await standings(ctx, client._id)).filter(
    ({ link, matter: other }) =>
      other._id !== matter._id && link.role === "opposing_party" && !accepted.includes(other._id),
  );
  const matters = await Promise.all(adverse.map(({ matter: other }) => nameForCheck(ctx, other)));
  // Each condition gives a sentence or an empty string, and the filter drops the empty ones. A
  // merged client that is also archived is only called merged, so with one adverse matter it gets
  // two sentences, not three.
  return [
    client.deletedAt ? `${client.name} has been deleted.` : "",
    client.mergedInto ? `${client.name} was merged into another record.` : "",
    client.archivedAt && !client.mergedInto ? `${client.name} is a closed client.` : "",
    ...matters.map((name) => `${client.name} is the opposing party on ${withStop(name)}`),
  ].filter(Boolean);
}

/**
 * Checks come first, then the picture of what stood before, then the changes and the record of
 * them. A mutation is one transaction: if the new lead is refused, the change of client is taken
 * back too.
 */
export const confirm = mutation({
  args: { matterId: v.id("projects"), clientPartyId: v.id("parties"), leadUserId: v.optional(v.id("users")) },
  handler: async (ctx, { matterId, clientPartyId, leadUserId }) => {
    const matter = await requireRecord(ctx, "write", matterId);
    const user = await requireUser(ctx);
    // The cautions name the client, and matters where they stand.
    await requireKnownParty(ctx, clientPartyId, matter.organizationId);
    // Worked out anew, because what propose showed may be out of date by the time somebody
    // confirms.
    const cautions = await cautionsFor(ctx, matter, clientPartyId);
    if (cautions.length > 0) return refuse("INVALID", `This setup can't be confirmed yet. ${cautions.join(" ")}`);
    const client = await requireLivingParty(ctx, clientPartyId, matter.organizationId);
    const { clientChosen, jurisdiction, setupConfirmedAt } = matter;
    // Has to be read before changeClient and assignToMatter write, or the undo would bring back
    // the new state. Designation and notes are kept because a link that the undo puts back is a
    // new row, filled from here.
    const before = {
      clientPartyId: matter.clientPartyId,
      clientChosen,
      jurisdiction,
      setupConfirmedAt,
      team: (await teamOf(ctx, matterId)).map(({ userId, role }) => ({ userId, role })),
      parties: (await linksOfMatter(ctx, matterId)).map(({ partyId, role, designation, matterNotes }) => ({
        partyId,
        role,
        designation,
        matterNotes,
      })),
    };
    const clientChanged = client._id !== matter.clientPartyId;
    // Whoever works on the matter may confirm what stands there.
    if (clientChanged) await changeClient(ctx, await requireRecord(ctx, "matterAdmin", matterId), client);
    // Without a chosen lead the team stays as it is. With one, assignToMatter turns the former
    // lead into second chair, so an undo may have two people to set right.
    if (leadUserId) {
      const lead = { userId: leadUserId, role: "lead_attorney" as const };
      await assignToMatter(ctx, await requireRoleRight(ctx, matterId, lead), { ...lead, via: "setup_confirm" });
    }
    // The undo finds its audit entry by this very moment.
    const at = Date.now();
    await ctx.db.patch(matterId, { setupConfirmedAt: at, updatedAt: at });
    await ctx.db.insert("setupConfirmations", { matterId, at, byUserId: user._id, before });
    // Written after the entry that the lead's assignment leaves. hasChangedSince reads from the
    // newest entry back and stops here; the other way round, the setup's own assignment would
    // count as a later change and block its undo.
    await audit(ctx, { action: "matter.setup_confirm", matterId, timestamp: at, metadata: { clientChanged } });
  },
});

/** The matters on whose other side the firm has knowingly taken this client. */
async function acceptedConflicts(
  ctx: QueryCtx,
  matterId: Id<"projects">,
  clientPartyId: Id<"parties">,
): Promise<(Id<"projects"> | undefined)[]> {
  // A hit without a matter comes out as undefined, which equals no matter's id and so silences no
  // caution.
  return (await waivedHits(ctx, matterId))
    .filter(({ matchedPartyId }) => matchedPartyId === clientPartyId)
    .map(({ matchedMatterId }) => matchedMatterId);
}

async function waivedHits(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"conflictChecks">["hits"]> {
  const checks = ctx.db.query("conflictChecks").withIndex("by_matter", (q) => q.eq("matterId", matterId));
  return (await checks.collect()).filter(({ status }) => status === "waived").flatMap(({ hits }) => hits);
}

/** While another was the client, the firm may have taken on somebody against the one who comes back. */
async function refuseNewConflicts(ctx: QueryCtx, matter: Doc<"projects">, client: Doc<"parties">): Promise<void> {
  const { hits = [] } = (await conflictsOfNext(ctx, matter, client)) ?? {};
  if (hits.length === 0) return;
  const waived = await waivedHits(ctx, matter._id);
  // Party, matter and role must all agree. A hit waived with the party as client on some matter
  // doesn't cover the same party as opponent there.
  const isWaived = (hit: ConflictHit) =>
    waived.some(
      ({ matchedPartyId, matchedMatterId, matchedRole }) =>
        matchedPartyId === hit.matchedPartyId &&
        matchedMatterId === hit.matchedMatterId &&
        matchedRole === hit.matchedRole,
    );
  if (hits.every(isWaived)) return;
  const wayOut = "Change the client in the matter's settings instead, where the conflict can be reviewed.";
  refuse("CONFLICT", `There may be a conflict of interest with ${client.name} by now. ${wayOut}`);
}

/**
 * Only the newest confirmation counts: once it is undone, no older one comes up in its place. One
 * that is exactly RESTORE_WINDOW_MS old is already too old.
 */
async function findUndoable(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"setupConfirmations"> | null> {
  const newest = await ctx.db
    .query("setupConfirmations")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .order("desc")
    .first();
  return newest && !newest.undoneAt && newest.at > Date.now() - RESTORE_WINDOW_MS ? newest : null;
}

export const undoAvailable = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    // The answer rests on the time window and the undone mark alone. The undo itself asks more,
    // and may still refuse over changed people or a new conflict.
    const matter = await findRecord(ctx, "orgAdmin", "projects", matterId);
    const confirmation = matter && (await findUndoable(ctx, matter._id));
    return confirmation && { at: confirmation.at };
  },
});

export const undo = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    const matter = await requireRecord(ctx, "orgAdmin", matterId);
    const confirmation = await findUndoable(ctx, matterId);
    if (!confirmation) return refuse("NOT_FOUND", "There is no setup left to undo.");
    if (await hasChangedSince(ctx, matterId)) {
      return refuse("CONFLICT", "The matter's people have changed since. Change them back one by one.");
    }
    const { team, jurisdiction, setupConfirmedAt, ...before } = confirmation.before;
    // The one that the setup put aside may have been merged into another record since, or deleted.
    const client = before.clientPartyId && (await requireLivingParty(ctx, before.clientPartyId, matter.organizationId));
    if (client && client._id !== matter.clientPartyId) await refuseNewConflicts(ctx, matter, client);
    // Has to come before the comparison: a link to a merged record now carries the id of the kept
    // one. With the old id the same party would look both missing and surplus.
    const parties = await stillThere(ctx, before.parties);
    const now = Date.now();
    const links = await linksOfMatter(ctx, matterId);
    // Who was there before and still is keeps what was written about them since.
    const isSame = (a: (typeof parties)[number]) => (b: (typeof parties)[number]) =>
      a.partyId === b.partyId && a.role === b.role;
    // If the setup swapped client A for client B and a witness stayed, missing holds A,
    // formerLinks holds B, and the witness is in neither and keeps their row.
    const missing = parties.filter((link) => !links.some(isSame(link)));
    const formerLinks = links.filter((link) => !parties.some(isSame(link)));
    const places = await teamOf(ctx, matterId);
    const isSamePlace = (a: (typeof team)[number]) => (b: (typeof team)[number]) =>
      a.userId === b.userId && a.role === b.role;
    const missingPlaces = team.filter((place) => !places.some(isSamePlace(place)));
    // Say A led and the setup made B, who was new, the lead. Now A is second chair and B is lead:
    // both rows are former, and A's place as lead is missing. Deleting first keeps A from having
    // two rows.
    const former = [...places.filter((place) => !team.some(isSamePlace(place))), ...formerLinks];
    for (const link of formerLinks) await rememberPlace(ctx, link);
    for (const row of former) await ctx.db.delete(row._id);
    for (const place of missingPlaces) await putOnTeam(ctx, matter, place);
    for (const link of missing) await putParty(ctx, matter, link);
    const clientPartyId = client?._id;
    if (clientPartyId !== matter.clientPartyId) {
      await forgetReviews(ctx, matter);
      // The client comes back with no more of their library than whoever had chosen them could give.
      await ctx.db.patch(matterId, { clientChosen: before.clientChosen });
    }
    // A field patched with undefined is removed, so a matter that had no client, or was never
    // confirmed, is without one again.
    await ctx.db.patch(matterId, { clientPartyId, jurisdiction, setupConfirmedAt, updatedAt: now });
    // The matter still holds what was read at the start, so this compares the state before the
    // undo with the restored one. The log needs that former value, while the limitation date is
    // worked out with the restored jurisdiction.
    if (jurisdiction !== matter.jurisdiction) {
      await logFacts(ctx, matter, { jurisdiction });
      await renewLimitation(ctx, { ...matter, jurisdiction }, matter.incidentDate);
    }
    // From here on findUndoable finds nothing until the setup is confirmed again.
    await ctx.db.patch(confirmation._id, { undoneAt: now });
    const metadata = { restoredRows: missingPlaces.length + missing.length, removedRows: former.length };
    await audit(ctx, { action: "matter.setup_undo", matterId, metadata });
  },
});

/** Whether somebody has come, gone or changed roles since the last setup: an undo would lose it, opponents among it. */
async function hasChangedSince(ctx: QueryCtx, matterId: Id<"projects">): Promise<boolean> {
  const log = ctx.db
    .query("auditEntries")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId).eq("isLook", undefined));
  // The newest telling entry decides. A party added after the setup is met first and gives true; a
  // calendar date added since matches neither test and is passed over, until the setup's own entry
  // gives false.
  for await (const { action } of log.order("desc")) {
    if (action === "matter.setup_confirm") return false;
    if (/^matter_(?:party|team)\.|^matter\.client_change$/.test(action)) return true;
  }
  return false;
}

/**
 * Links to deleted parties are dropped, so the undo doesn't put them back. The others take the id
 * of the kept record, which differs from the stored one after a merge.
 */
async function stillThere<Link extends { partyId: Id<"parties"> }>(ctx: QueryCtx, links: Link[]): Promise<Link[]> {
  const found = links.map(async (link) => {
    const party = await findKeptParty(ctx, link.partyId);
    return party && !party.deletedAt ? [{ ...link, partyId: party._id }] : [];
  });
  return (await Promise.all(found)).flat();
}
