/** What was found of each citation in a file of the matter, and as of when; a later check replaces it. */
import { v } from "convex/values";
import { cutText } from "../shared/text/cut-text";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { findRecord, requireRecord } from "./access";
import { cleanFileName } from "./lib/documents/paths";
import { mutation } from "./lib/mutation";
import { publishedCiteCheck } from "./schema/documents";
import { maybeText } from "./schema/fields";

type CiteCheck = Doc<"corpusCiteChecks">["cites"][number];

const checksOf = (ctx: QueryCtx, id: Id<"documents">) =>
  ctx.db
    .query("corpusCiteChecks")
    .withIndex("by_document", (q) => q.eq("documentId", id))
    .first();

/** Of a paper that wasn't in the matter yet. */
const checksAhead = (ctx: QueryCtx, matterId: Id<"projects">, filename: string) =>
  ctx.db
    .query("corpusCiteChecks")
    .withIndex("by_matter_file", (q) => q.eq("matterId", matterId).eq("filename", filename))
    .filter((q) => q.eq(q.field("documentId"), undefined))
    .first();

export const getForDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    if (!document?.matterId) return null;
    const { matterId, filename, source } = document;
    // Another folder may hold a file of this name, which says something else.
    const ahead = source === "generated" ? await checksAhead(ctx, matterId, filename) : null;
    const checks = (await checksOf(ctx, document._id)) ?? ahead;
    if (!checks) return null;
    // The check of the cases begins when the document arrives.
    const awaitingSince = document._creationTime;
    return { documentId: document._id, asOf: checks.asOf, cites: checks.cites, awaitingSince };
  },
});

export const upsertForFile = mutation({
  args: { matterId: v.id("projects"), filename: v.string(), asOf: maybeText, cites: v.array(publishedCiteCheck) },
  handler: async (ctx, { matterId, asOf, ...args }) => {
    // The firm relies on what stands there: an outsider's computer has no say in it.
    await requireRecord(ctx, "write", matterId);
    const filename = cleanFileName(args.filename);
    const [paper, ...others] = await ctx.db
      .query("documents")
      .withIndex("by_matter_filename", (q) => q.eq("matterId", matterId).eq("filename", filename))
      .filter((q) => q.eq(q.field("source"), "generated"))
      .take(2);
    // Which of them is meant nobody can tell; each is checked here, too, when it has been read.
    if (others.length > 0) return;
    await storeChecks(ctx, { matterId, filename, documentId: paper?._id }, args.cites, asOf);
  },
});

/** Takes the place of what was known of the file before. */
export async function storeChecks(
  ctx: MutationCtx,
  file: Pick<Doc<"corpusCiteChecks">, "matterId" | "filename" | "documentId">,
  cites: CiteCheck[],
  asOf?: string,
): Promise<void> {
  const { matterId, filename, documentId } = file;
  const checks = { ...file, asOf, cites: cites.map(cleanCheck) };
  const ahead = await checksAhead(ctx, matterId, filename);
  const known = documentId ? await checksOf(ctx, documentId) : ahead;
  // Else the next paper of that name would pass for checked.
  if (documentId && ahead) await ctx.db.delete(ahead._id);
  if (known) await ctx.db.replace(known._id, checks);
  else await ctx.db.insert("corpusCiteChecks", checks);
}

/** The addresses become links in the window, so nothing but web addresses may stand there. */
function cleanCheck({ sourceUrl, ...check }: CiteCheck): CiteCheck {
  return {
    ...check,
    raw: cutText(check.raw, 200),
    ...(check.detail !== undefined && { detail: cutText(check.detail, 400) }),
    ...(check.disclaimer !== undefined && { disclaimer: cutText(check.disclaimer, 400) }),
    ...(sourceUrl && /^https?:\/\//i.test(sourceUrl) && { sourceUrl }),
  };
}
