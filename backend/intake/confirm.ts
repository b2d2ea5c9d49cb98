import { v } from "convex/values";
import { isBirthDay, isDay } from "../../shared/is-day";
import { cutText } from "../../shared/text/cut-text";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { findSeat, requireUser } from "../access";
import { areOpposed } from "../lib/conflicts/clashingRoles";
import { checkNames, foldHits } from "../lib/conflicts/conflictHits";
import { allNamesOf, insertParty } from "../lib/conflicts/filedNames";
import { recordConflictCheck } from "../lib/conflicts/recordCheck";
import { cleanEmail } from "../lib/emailAddresses";
import { invalid } from "../lib/errors";
import { renewLimitation } from "../lib/matters/limitationOnCalendar";
import { putParty } from "../lib/matters/placesOnMatters";
import { mutation } from "../lib/mutation";
import { markAsClient, reopenClient } from "../lib/parties/clientMark";
import { requireLivingParty, takeOpposingParty } from "../lib/parties/partyRecords";
import { changes, trimmed } from "../lib/patch";
import { recordMatterState } from "../lib/today/counts";
import { audit } from "../lib/writeAudit";
import { assignToMatter } from "../matterTeam";
import { courtSystem, matterType, maybeText, oneOf, partyRole } from "../schema/fields";
import { requireDraft } from "./drafts";

const MAX_RESOLUTION_LENGTH = 2000;

/** Turns an intake into a client and their matter, in one step; possible conflicts nobody has seen stop it. */
export const confirm = mutation({
  args: {
    matterId: v.id("projects"),
    client: v.object({
      existingPartyId: v.optional(v.id("parties")),
      name: v.string(),
      entityType: oneOf("organization", "individual"),
      email: maybeText,
      phone: maybeText,
      address: maybeText,
      employer: maybeText,
      dateOfBirth: maybeText,
    }),
    matter: v.object({
      name: v.string(),
      matterType,
      jurisdiction: maybeText,
      courtSystem: v.optional(courtSystem),
      court: maybeText,
      caseNumber: maybeText,
      description: maybeText,
      incidentDate: maybeText,
      containsPhi: v.boolean(),
    }),
    others: v.array(v.object({ name: v.string(), role: partyRole, designation: maybeText })),
    leadUserId: v.optional(v.id("users")),
    conflictResolution: maybeText,
    conflictAcknowledged: v.array(v.id("parties")),
    note: maybeText,
  },
  handler: async (
    ctx,
    { matterId, client, matter: fields, others, leadUserId, conflictResolution, conflictAcknowledged, note },
  ): Promise<{ conflicts: true; parties: ReturnType<typeof foldHits> } | { matterId: Id<"projects"> }> => {
    const { organizationId } = await requireDraft(ctx, matterId);
    const user = await requireUser(ctx);
    const { containsPhi, name: matterName, incidentDate, ...details } = trimmed(fields);
    if (!client.name.trim() || !matterName) return invalid("The client and the matter need names.");
    if (incidentDate && !isDay(incidentDate)) return invalid("The incident date is not a date.");

    // A name that two papers write is one person.
    const named = [
      ...new Map(
        others.filter(({ name }) => name.trim()).map((party) => [`${party.role} ${party.name.trim()}`, party]),
      ).values(),
    ];
    const known = client.existingPartyId && (await requireLivingParty(ctx, client.existingPartyId, organizationId));
    const opponents = named.filter(({ role }) => areOpposed(role, "client")).map(({ name }) => name.trim());
    const own = client.name.trim();
    if (opponents.some((name) => name.toLowerCase() === own.toLowerCase())) {
      return invalid(`${own} stands on both sides. If these are two, write their names so that they differ.`);
    }
    const names = [...new Set([own, ...(known ? allNamesOf(known) : []), ...named.map((party) => party.name.trim())])];
    const { names: checked, hits } = await checkNames(ctx, organizationId, names, known ?? client, matterName);
    const resolution = conflictResolution && cutText(conflictResolution.trim(), MAX_RESOLUTION_LENGTH);
    // Looked at is not settled: the record needs to say why.
    const seen = new Set<string>(resolution ? conflictAcknowledged : []);
    const unseen = foldHits(hits).filter(
      (hit) => !seen.has(hit.matchedPartyId) && !isClientItself(hit, client.existingPartyId, opponents),
    );
    if (unseen.length > 0) return { conflicts: true, parties: unseen };

    // Support staff who take a client in for the firm don't become its lawyers.
    const isOwn = !(await findSeat(ctx, user, organizationId))?.support;
    const leadId = leadUserId ?? (isOwn ? user._id : undefined);
    const clientPartyId = await takeClient(ctx, organizationId, client, user._id, leadId);
    const isSet = { matterType: details.matterType };
    await ctx.db.patch(matterId, {
      ...changes(details),
      ...isSet,
      name: matterName,
      clientPartyId,
      // The intake may have been begun long before.
      clientChosen: { byUserId: user._id, at: Date.now() },
      status: "active",
      updatedAt: Date.now(),
      // Whom the firm acts for was just asked and answered.
      setupConfirmedAt: Date.now(),
      phiStatus: containsPhi ? "phi" : "none",
      incidentDate: incidentDate || undefined,
    });
    const place = { _id: matterId, organizationId };
    await recordMatterState(ctx, place, "draft", "active");
    await putParty(ctx, place, { partyId: clientPartyId, role: "client" });
    await putOthers(ctx, place, clientPartyId, named);
    const opened = await ctx.db.get(matterId);
    if (!opened) return invalid("This intake was discarded meanwhile.");
    if (leadId) await assignToMatter(ctx, opened, { userId: leadId, role: "lead_attorney" });
    if (isOwn && leadId !== user._id) await assignToMatter(ctx, opened, { userId: user._id, role: "second_chair" });
    if (incidentDate) await renewLimitation(ctx, opened, incidentDate);
    if (note?.trim()) await addNote(ctx, matterId, note.trim(), user._id);
    await recordConflictCheck(ctx, { organizationId, matterId, names: checked, hits, resolution, userId: user._id });
    await audit(ctx, { action: "matter.create", matterId, partyId: clientPartyId, metadata: { name: matterName } });
    return { matterId };
  },
});

/** Whether a check has only found the client's own record, where it stands on no other side. */
const isClientItself = (
  { matchedPartyId, matchedQueryName, roles }: ReturnType<typeof foldHits>[number],
  clientPartyId: Id<"parties"> | undefined,
  opponents: readonly string[],
): boolean =>
  matchedPartyId === clientPartyId && roles.every((role) => role === "client") && !opponents.includes(matchedQueryName);

type Other = { name: string; role: Doc<"matterParties">["role"]; designation?: string };

async function putOthers(
  ctx: MutationCtx,
  place: Pick<Doc<"projects">, "_id" | "organizationId">,
  clientPartyId: Id<"parties">,
  others: readonly Other[],
): Promise<void> {
  // Somebody named in two roles is one person.
  const taken = new Map<string, Id<"parties">>();
  for (const { name, role, designation } of others) {
    const partyId = taken.get(name.trim()) ?? (await takeOpposingParty(ctx, place.organizationId, name.trim()));
    taken.set(name.trim(), partyId);
    if (partyId === clientPartyId) continue;
    await putParty(ctx, place, { partyId, role, designation: designation?.trim() || undefined });
  }
}

const addNote = (ctx: MutationCtx, matterId: Id<"projects">, content: string, authorUserId: Id<"users">) =>
  ctx.db.insert("memories", {
    scope: "matter",
    ownerId: matterId,
    category: "context",
    content,
    state: "active",
    writtenBy: "person",
    byGuest: false,
    authorUserId,
  });

async function takeClient(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  client: {
    existingPartyId?: Id<"parties">;
    name: string;
    entityType: "organization" | "individual";
    email?: string;
    phone?: string;
    address?: string;
    employer?: string;
    dateOfBirth?: string;
  },
  userId: Id<"users">,
  leadId: Id<"users"> | undefined,
): Promise<Id<"parties">> {
  const { existingPartyId, entityType, phone, address, ...facts } = trimmed(client);
  let partyId = existingPartyId;
  // A client on file keeps their record as it is: the review shows none of what the papers say of them, so that nobody
  // could put it right either.
  if (!partyId) {
    if (facts.email) cleanEmail(facts.email);
    if (facts.dateOfBirth && !isBirthDay(facts.dateOfBirth)) invalid("The date of birth is not a date in the past.");
    partyId = await insertParty(ctx, {
      organizationId,
      ...changes(facts),
      name: facts.name,
      entityType: entityType === "organization" ? "corporation" : "individual",
      relationshipAttorneyId: leadId,
      ...(phone && { phones: [{ kind: "cell", number: phone, preferred: true }] }),
      ...(address && { addresses: [{ kind: "mailing", value: address, preferred: true }] }),
    });
    await audit(ctx, { action: "party.create", organizationId, partyId, metadata: { name: facts.name } });
  }
  const party = await requireLivingParty(ctx, partyId, organizationId);
  if (await markAsClient(ctx, party, { userId, source: "intake" })) {
    const metadata = { partyName: party.name };
    await audit(ctx, { action: "client.mark", organizationId, partyId: party._id, metadata });
  }
  await reopenClient(ctx, party._id);
  return party._id;
}
