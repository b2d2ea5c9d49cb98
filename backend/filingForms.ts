/*
 * Keeps the form in which a matter's court papers are set. A form starts as a pending proposal;
 * deciding on it makes it confirmed or declined, and a confirmed one can later be stopped.
 * Proposing and confirming first retire the row that held the state before, so a lookup by matter
 * and state needs only the newest row. Reading the confirmed form takes the read right on the
 * matter, while seeing a proposal or changing anything takes the filing right.
 */
import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { findRecord, requireRecord, requireUser } from "./access";
import { notFound } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { audit } from "./lib/writeAudit";
import { maybeFlag, maybeNumber, maybeText, texts } from "./schema/fields";
import { formRow } from "./schema/matters";

/**
 * A caption row comes either as bare text or as an object that can also carry an indent. Stored
 * forms hold objects only, see asRow.
 */
type Row = string | Doc<"filingForms">["form"]["captionLeft"][number];
const rows = v.array(v.union(v.string(), formRow));

/**
 * Within one matter and state the index runs by creation time, so descending order gives the
 * newest row, or null if there is none.
 */
export function formsIn(ctx: QueryCtx, matterId: Id<"projects">, state: Doc<"filingForms">["state"]) {
  return ctx.db
    .query("filingForms")
    .withIndex("by_matter_state", (q) => q.eq("matterId", matterId).eq("state", state))
    .order("desc")
    .first();
}

const toRecord = (row: Doc<"filingForms">) => ({
  formId: row._id,
  sourceTitle: row.sourceTitle,
  decidedAt: row.decidedAt,
  form: row.form,
});

export const current = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    // Null means that no matter was found for this caller. A readable matter without any form
    // gives an empty object instead.
    if (!matter) return null;
    // Somebody who may read the matter but not decide gets the confirmed form and no sign that a
    // proposal is waiting.
    const canDecide = (await findRecord(ctx, "filing", "projects", matterId)) !== null;
    const proposal = canDecide ? await formsIn(ctx, matter._id, "pending") : null;
    const confirmed = await formsIn(ctx, matter._id, "confirmed");
    return {
      ...(proposal && { proposal: toRecord(proposal) }),
      ...(confirmed && { confirmed: toRecord(confirmed) }),
    };
  },
});

/** How the firm's papers on this matter look, read from one that was filed. Somebody of the firm decides on it. */
export const propose = mutation({
  args: {
    matterId: v.id("projects"),
    sourceTitle: v.string(),
    captionLeft: rows,
    captionRight: rows,
    footerTitle: maybeFlag,
    signatureLines: texts,
    signatureIndentIn: maybeNumber,
    certificateText: maybeText,
  },
  handler: async (ctx, { matterId, sourceTitle, ...args }): Promise<{ noted: true } | { error: string }> => {
    // It is shown as what Tolvo has read in the firm's papers: an outsider's computer has no say in it.
    await requireRecord(ctx, "filing", matterId);
    const user = await requireUser(ctx);
    const asRow = (row: Row) => (typeof row === "string" ? { text: row } : row);
    const form = { ...args, captionLeft: args.captionLeft.map(asRow), captionRight: args.captionRight.map(asRow) };
    // Faults are returned, not thrown, and before anything is written, so a refused proposal
    // leaves the older one pending.
    const error =
      !sourceTitle.trim() || sourceTitle.length > 200 ? "Name the paper in 1 to 200 characters." : faultOf(form);
    if (error) return { error };
    // The older proposal is declined without a decidedAt, and that is what lets decide still
    // accept it.
    const older = await formsIn(ctx, matterId, "pending");
    // It may be on somebody's screen, who can still decide on it.
    if (older) await ctx.db.patch(older._id, { state: "declined" });
    const proposal = { matterId, sourceTitle: sourceTitle.trim(), proposedByUserId: user._id, form };
    await ctx.db.insert("filingForms", { ...proposal, state: "pending" });
    return { noted: true };
  },
});

/**
 * Gives the first fault it finds, or undefined for a sound form. Left-out indents count as 0 and a
 * left-out certificate as empty, so both pass.
 */
function faultOf(form: Doc<"filingForms">["form"]): string | undefined {
  const { captionLeft, captionRight, signatureLines, signatureIndentIn = 0, certificateText = "" } = form;
  const captions = [...captionLeft, ...captionRight];
  if (captionLeft.length < 2 || captionLeft.length > 24) return "The left side of the caption has 2 to 24 rows.";
  if (captionRight.length < 1 || captionRight.length > 24) return "The right side of the caption has 1 to 24 rows.";
  if (signatureLines.length < 2 || signatureLines.length > 20) return "The signature block has 2 to 20 lines.";
  if ([...captions.map((row) => row.text), ...signatureLines].some((text) => text.length > 200)) {
    return "A line has at most 200 characters.";
  }
  const indents = [signatureIndentIn, ...captions.map((row) => row.indentIn ?? 0)];
  // Asked this way round, NaN is refused too: it fails both comparisons, whereas a test for below
  // 0 or above 4 would let it through.
  if (indents.some((indent) => !(indent >= 0 && indent <= 4))) return "An indent is 0 to 4 inches.";
  return certificateText.length > 1200 ? "The certificate has at most 1,200 characters." : undefined;
}

export const decide = mutation({
  args: { matterId: v.id("projects"), formId: v.id("filingForms"), use: v.boolean() },
  handler: async (ctx, { matterId, formId, use }) => {
    await requireRecord(ctx, "filing", matterId);
    const form = await ctx.db.get(formId);
    // The right was checked for matterId alone, so a form of another matter is answered just like
    // one that doesn't exist.
    if (form?.matterId !== matterId) return notFound("This form is no longer there.");
    if (form.decidedAt !== undefined) return;
    // The form in use is stopped before the new one is confirmed, so two are never in force. A
    // declined proposal leaves it as it is.
    const former = use ? await formsIn(ctx, matterId, "confirmed") : null;
    if (former) await ctx.db.patch(former._id, { state: "stopped" });
    await ctx.db.patch(formId, { state: use ? "confirmed" : "declined", decidedAt: Date.now() });
    // Court papers are signed as it says.
    const metadata = { title: form.sourceTitle, signer: form.form.signatureLines.find((line) => /\p{L}/u.test(line)) };
    // Only a confirmation is logged. The signer is the first signature line with a letter in it,
    // so a line of underscores above the name is passed over.
    if (use) await audit(ctx, { action: "matter.filing_form", matterId, metadata });
  },
});

export const stop = mutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, { matterId }) => {
    await requireRecord(ctx, "filing", matterId);
    const confirmed = await formsIn(ctx, matterId, "confirmed");
    // With nothing confirmed there is nothing to log either, and a pending proposal stays open.
    if (!confirmed) return;
    await ctx.db.patch(confirmed._id, { state: "stopped" });
    await audit(ctx, { action: "matter.filing_form_stop", matterId });
  },
});
