/** Whether a draft's layout passed its check, and whether a person accepted it or wants it done again. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findRecord, requireRecord } from "./access";
import { findDraft } from "./lib/drafts/draftSteps";
import { isEditedSinceSaved } from "./lib/drafts/unsavedEdits";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { withCourtRules } from "./lib/word/layoutLint";
import { oneOf } from "./schema/fields";

export const getForDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    const quality =
      document &&
      (await ctx.db
        .query("docQuality")
        .withIndex("by_document", (q) => q.eq("documentId", document._id))
        .first());
    // Without a document or a record the answer is null. A record that holds only a person's
    // verdict is returned as it is: there is no check yet that edits could have overtaken.
    if (!document || !quality?.lintVerdict) return quality && { ...quality, isEditedSince: false };
    const draft = await findDraft(ctx, document._id);
    return {
      ...quality,
      lintVerdict: withCourtRules(quality.lintVerdict, document.reviewFlags),
      // The file was checked, not what people have written since in the editor.
      isEditedSince: draft !== null && (await isEditedSinceSaved(ctx, draft)),
    };
  },
});

export const setHumanVerdict = mutation({
  args: { documentId: v.id("documents"), status: oneOf("accepted", "reformat_requested") },
  handler: async (ctx, { documentId, status }) => {
    const { matterId } = await requireRecord(ctx, "write", documentId);
    // A record of quality carries its matter, so a document without one can't be given a verdict.
    if (!matterId) return invalid("Only drafts of a matter are checked for their form.");
    const verdict = await ctx.db
      .query("docQuality")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .first();
    // Only this field is patched, so the result of the layout check stays beside it, and a later
    // verdict replaces the earlier one.
    const humanVerdict = { status };
    // A person may judge before any check has run; the new record then has no `lintVerdict`, the
    // case that `getForDocument` answers early.
    if (verdict) await ctx.db.patch(verdict._id, { humanVerdict });
    else await ctx.db.insert("docQuality", { documentId, matterId, humanVerdict });
  },
});
