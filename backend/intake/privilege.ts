/** Which documents still need a word on their privilege, and what a person decides about it. */
import { v } from "convex/values";
import { canAcceptTogether } from "../../shared/documents/accept-privilege-proposals";
import { query } from "../_generated/server";
import { createReadable, findRecord, requireRecord } from "../access";
import { needingReview } from "../lib/documents/privilegeWords";
import { mutation } from "../lib/mutation";
import { audit } from "../lib/writeAudit";
import { privilegeFlag } from "../schema/documents";
import { maybeNumber } from "../schema/fields";

/**
 * Both the default and the ceiling for one call of acceptAllPrivilegeProposals, so that a single
 * transaction doesn't grow with the matter.
 */
const AT_ONCE = 100;

export const listNeedsReview = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const isReadable = await createReadable(ctx, matter);
    // Reading the matter isn't enough to see each document in it, so the list is narrowed once
    // more, document by document.
    const proposed = (await needingReview(ctx, matter._id)).filter(({ _id }) => isReadable(_id));
    return proposed.map((document) => {
      // A document without a flag is shown as "maybe", which leaves the decision to whoever reads
      // the list.
      const { _id, filename, privilegeFlag: flag = "maybe" as const, privilegeState, privilegeConfidence } = document;
      const { provenance, proposedProvenance, provenanceConfidence } = document;
      return {
        id: _id,
        filename,
        privilegeFlag: flag,
        privilegeState,
        privilegeConfidence,
        provenance,
        proposedProvenance,
        provenanceConfidence,
      };
    });
  },
});

export const confirmPrivilege = mutation({
  args: { documentId: v.id("documents"), flag: privilegeFlag },
  handler: async (ctx, { documentId, flag }) => {
    const { matterId, filename, organizationId } = await requireRecord(ctx, "write", documentId);
    // The person's flag overwrites whatever was proposed, and the state becomes "confirmed"
    // whatever it was before.
    await ctx.db.patch(documentId, { privilegeFlag: flag, privilegeState: "confirmed", updatedAt: Date.now() });
    const metadata = { flag, filename };
    await audit(ctx, { action: "doc.privilege_confirm", organizationId, matterId, documentId, metadata });
  },
});

/**
 * Takes over what was proposed with certainty; a "maybe" is for a person to decide. `most` keeps it to what the person
 * was shown: further documents may have been read since.
 */
export const acceptAllPrivilegeProposals = mutation({
  args: { matterId: v.id("projects"), most: maybeNumber },
  handler: async (ctx, { matterId, most = AT_ONCE }) => {
    await requireRecord(ctx, "write", matterId);
    const sure = (await needingReview(ctx, matterId)).filter(canAcceptTogether);
    // Filtering comes before cutting, so undecided documents take up no places. With 130 certain
    // proposals and `most` at 120, 100 are accepted and 30 reported as remaining.
    const accepted = sure.slice(0, Math.min(most, AT_ONCE));
    for (const { _id: documentId, filename, privilegeFlag: flag } of accepted) {
      // Leaves the flag as it stands, since the proposal itself is what is being accepted; only
      // the state changes.
      await ctx.db.patch(documentId, { privilegeState: "confirmed", updatedAt: Date.now() });
      const metadata = { flag, filename, bulk: true };
      // Uses the same action as a single confirmation, one entry for each document; `bulk` tells
      // the two apart in the log.
      await audit(ctx, { action: "doc.privilege_confirm", matterId, documentId, metadata });
    }
    return { accepted: accepted.length, remaining: sure.length - accepted.length };
  },
});
