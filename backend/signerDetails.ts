/** Whether a signature block's name, bar number or address goes on file: the person decides, for the firm an admin. */
import { v } from "convex/values";
import { barLabelForState } from "../shared/legal/bar-labels";
import { addressText } from "../shared/text/address-text";
import { formatPhone } from "../shared/text/phone-number";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { currentUser, findOrg, forbid, isFirmAdmin, requireOrg, requireUser } from "./access";
import { isSharedEmail } from "./lib/emailAddresses";
import { notFound } from "./lib/errors";
import { changeOffices, logFirmChange } from "./lib/firm/firmChangesLog";
import { findOfficeOf } from "./lib/firm/offices";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { changes, trimmed } from "./lib/patch";
import { isNameOf } from "./lib/people";
import { maybeText, texts } from "./schema/fields";
import { signatureFacts } from "./schema/people";

/**
 * A signature block handed to `propose` becomes a waiting proposal, is compared with the records
 * of the user, the office and the firm, and is closed once the person has answered. `pending`
 * shows the first waiting block that still differs, and `resolve` writes the values that were
 * chosen. All of them rely on `differences`, which is worked out anew on each call and not stored,
 * so a row vanishes as soon as the records agree with it. A proposal's state goes from waiting to
 * resolved and not back.
 */
type Proposal = Doc<"signerProposals">;
type Field = "nameAsSigned" | "serviceEmail" | "address" | "phone" | "fax" | "firmEmail" | "bar";
type Row = {
  valueKey: string;
  field: Field;
  barLabel?: string;
  value: string;
  onFile: string | null;
  scope: "personal" | "firm";
};

export const pending = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const user = firm && (await currentUser(ctx));
    if (!user) return null;
    const waiting = await waitingOf(ctx, user._id, firm._id);
    for (const proposal of waiting) {
      // Compared with the records as they are now: a proposal whose values have come on file in
      // another way gives no rows and is passed over. It stays waiting, since a query can't write.
      const rows = await differences(ctx, proposal, user);
      if (rows.length > 0) return { proposalId: proposal._id, source: { lines: proposal.blockLines }, rows };
    }
    return null;
  },
});

function waitingOf(ctx: QueryCtx, userId: Id<"users">, organizationId: Id<"organizations">): Promise<Proposal[]> {
  return ctx.db
    .query("signerProposals")
    .withIndex("by_user_org_state", (q) =>
      q.eq("userId", userId).eq("organizationId", organizationId).eq("state", "waiting"),
    )
    .collect();
}

/** What the signature block says otherwise than the records. The firm's own data are for its admins to change. */
async function differences(ctx: QueryCtx, proposal: Proposal, user: Doc<"users">): Promise<Row[]> {
  const firm = await ctx.db.get(proposal.organizationId);
  const isAdmin = firm !== null && (await isFirmAdmin(ctx, firm._id));
  const office = firm ? await findOfficeOf(ctx, firm._id, user._id) : undefined;
  const { nameAsSigned, email, barState, barNumber, phone, fax } = proposal;
  // Without the first test, a block with no e-mail and a firm with none would count as a match,
  // because undefined equals undefined.
  const isOnFile = email !== undefined && email.toLowerCase() === firm?.email?.toLowerCase();
  // Only admins can put the firm's shared address on file for everybody; others may want it on their own papers.
  const isFirmEmail = isOnFile || (isAdmin && isSharedEmail(email ?? ""));
  const bar = user.barAdmissions?.find((admission) => admission.state === barState);
  // An e-mail address can stand in one list only: what counts as the firm's is left out here and
  // goes into `ofFirm`. Someone who isn't an admin and signs with the firm's address is therefore
  // offered no e-mail row at all.
  const personal: [Field, string | undefined, string | undefined][] = [
    ["nameAsSigned", nameAsSigned, user.displayName],
    ["serviceEmail", isFirmEmail ? undefined : email, user.serviceEmail],
    ["bar", barState && barNumber, bar?.number],
  ];
  // The proposal's own `state` is its progress, waiting or resolved, so the state of the address
  // has to be put over it before the text is made.
  const address = addressText({ ...proposal, state: proposal.addressState });
  const ofFirm: typeof personal = [
    ["address", address, office && addressText(office)],
    ["phone", phone, office?.phone],
    ["fax", fax, firm?.fax],
    ["firmEmail", isFirmEmail ? email : undefined, firm?.email],
  ];
  const toRows = (entries: typeof personal, scope: Row["scope"]) =>
    entries.flatMap(([field, value, onFile]): Row[] => {
      // Both sides go through the same two steps, so a difference in writing alone makes no row.
      const isSame = plain(formatPhone(value)) === plain(formatPhone(onFile));
      // What the block leaves out is no wish to clear the record, so a missing value gives no row.
      if (!value || isSame) return [];
      const barLabel = field === "bar" && barLabelForState(barState);
      // `valueKey` is the field's name, so the `save` list of `resolve` holds field names. An
      // empty value on file is answered as null.
      return [{ valueKey: field, field, value, onFile: onFile || null, scope, ...(barLabel && { barLabel }) }];
    });
  // A paralegal who reads a partner's paper must not be offered the partner's name and bar number.
  const isOwn = isNameOf(user, proposal.signerName);
  // The two conditions are independent: an admin who reads somebody else's block gets the firm's
  // rows without the personal ones.
  return [...(isOwn ? toRows(personal, "personal") : []), ...(isAdmin ? toRows(ofFirm, "firm") : [])];
}

/**
 * Drops case, white space, brackets, dots and hyphens: "Suite 4-B." and "suite 4b" both become
 * "suite4b".
 */
const plain = (text: string) => text.toLowerCase().replace(/[\s().-]+/g, "");

export const propose = mutation({
  args: {
    organizationId: v.id("organizations"),
    blockLines: texts,
    signerName: v.string(),
    ...signatureFacts,
    state: maybeText,
  },
  // A malformed block is answered with an error value, not an exception. A block that already
  // waits and one that says nothing new are both answered as noted, so the caller can't tell them
  // from a new one.
  handler: async (ctx, { organizationId, state, ...block }): Promise<{ noted: true } | { error: string }> => {
    await requireOrg(ctx, "member", organizationId);
    const user = await requireUser(ctx);
    if (block.blockLines.length < 2 || block.blockLines.length > 16) {
      return { error: "A signature block has 2 to 16 lines." };
    }
    if (block.blockLines.some((line) => line.length > 200)) return { error: "A line has at most 200 characters." };
    if (!block.signerName.trim()) return { error: "The signer's name is missing." };
    const { signerName, blockLines, ...facts } = trimmed({ ...block, addressState: state?.trim() });
    const proposal = { signerName, blockLines, ...changes(facts) };
    const waiting = await waitingOf(ctx, user._id, organizationId);
    // The lines must agree exactly and in order. Only waiting proposals are compared, so a block
    // that was resolved earlier can be proposed again.
    const isKnown = waiting.some((known) => JSON.stringify(known.blockLines) === JSON.stringify(blockLines));
    if (isKnown) return { noted: true };
    const id = await ctx.db.insert("signerProposals", {
      organizationId,
      userId: user._id,
      state: "waiting",
      ...proposal,
    });
    const saved = await ctx.db.get(id);
    // A block that offers nothing is closed at once, or `pending` would compare it again on each
    // call. It is inserted first because `differences` works on a stored row.
    if (saved && (await differences(ctx, saved, user)).length === 0) await ctx.db.patch(id, { state: "resolved" });
    return { noted: true };
  },
});

export const resolve = mutation({
  args: { organizationId: v.id("organizations"), proposalId: v.id("signerProposals"), save: texts },
  // The caller sends keys, not values: what is written comes from the stored proposal, and only
  // from rows that `differences` still grants this user. An empty `save` closes the proposal
  // without changing a record.
  handler: async (ctx, { organizationId, proposalId, save }) => {
    await requireOrg(ctx, "member", organizationId);
    const user = await requireUser(ctx);
    const proposal = await ctx.db.get(proposalId);
    if (proposal?.userId !== user._id || proposal.organizationId !== organizationId) {
      return notFound("This suggestion is no longer there.");
    }
    if (proposal.state === "resolved") return;
    const rows = (await differences(ctx, proposal, user)).filter((row) => save.includes(row.valueKey));
    // One after another, not at once: if there is no office yet, the address inserts one, and that
    // row must be in the table before the phone looks for an office to patch.
    for (const { field, value } of rows) await saveValue(ctx, field, value, proposal, user);
    await ctx.db.patch(proposalId, { state: "resolved" });
  },
});

async function saveValue(ctx: MutationCtx, field: Field, value: string, proposal: Proposal, user: Doc<"users">) {
  const { organizationId, barState } = proposal;
  switch (field) {
    case "nameAsSigned":
      return ctx.db.patch(user._id, { displayName: value });
    case "serviceEmail":
      return ctx.db.patch(user._id, { serviceEmail: value });
    case "bar": {
      // The old entry for this state is taken out first, so a state keeps one number. With TX 1
      // and CA 2 on file, a new TX 3 leaves CA 2 and TX 3.
      const others = (user.barAdmissions ?? []).filter((admission) => admission.state !== barState);
      return ctx.db.patch(user._id, { barAdmissions: [...others, { state: barState ?? "", number: value }] });
    }
    case "fax":
    case "firmEmail": {
      const firm = await ctx.db.get(organizationId);
      const isFax = field === "fax";
      // The value handed over is the one still on file, read before the patch below replaces it.
      await logFirmChange(
        ctx,
        organizationId,
        isFax ? "fax number" : "e-mail address",
        isFax ? firm?.fax : firm?.email,
      );
      return ctx.db.patch(organizationId, isFax ? { fax: value } : { email: value });
    }
    case "address":
    case "phone": {
      // For an address, `value` is the joined text made for comparing and showing, while the
      // record needs the parts. A part that the block lacks is undefined, which removes the field
      // in a Convex patch, so an old second line doesn't survive a new address.
      const { line1, line2, city, addressState, postalCode, phone } = proposal;
      const change =
        field === "phone" ? { phone: formatPhone(phone) } : { line1, line2, city, state: addressState, postalCode };
      const office = await findOfficeOf(ctx, organizationId, user._id);
      if (office) return changeOffices(ctx, organizationId, () => ctx.db.patch(office._id, change));
      if (!(await isFirmAdmin(ctx, organizationId))) return forbid("orgAdmin", await sayIn(ctx, organizationId));
      const place = { organizationId, label: "Main office", isPrimary: true, position: 0 };
      return changeOffices(ctx, organizationId, () => ctx.db.insert("firmLocations", { ...place, ...change }));
    }
  }
}
