/** What was found of each citation in a file of the matter, and as of when; a later check replaces it. */
import { v } from "convex/values";
import { cutText } from "../shared/cut-text";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, mutation, type QueryCtx, query } from "./_generated/server";
import { findRecord, requireRecord } from "./access";
import { cleanFileName } from "./lib/paths";
import { publishedCiteCheck } from "./schema/documents";
import { maybeText } from "./schema/fields";

type CiteCheck = Doc<"corpusCiteChecks">["cites"][number];

function checksOf(ctx: QueryCtx, matterId: Id<"projects">, filename: string): Promise<Doc<"corpusCiteChecks"> | null> {
  return ctx.db
    .query("corpusCiteChecks")
    .withIndex("by_matter_file", (q) => q.eq("matterId", matterId).eq("filename", filename))
    .first();
}

export const getForDocument = query({
  args: { documentId: v.string() },
  handler: async (ctx, { documentId }) => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    const checks = document?.matterId && (await checksOf(ctx, document.matterId, document.filename));
    if (!document || !checks) return null;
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
    await storeChecks(ctx, matterId, cleanFileName(args.filename), args.cites, asOf);
  },
});

/** Takes the place of what was known of the file before. */
export async function storeChecks(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  filename: string,
  cites: CiteCheck[],
  asOf?: string,
): Promise<void> {
  const checks = { matterId, filename, asOf, cites: cites.map(cleanCheck) };
  const known = await checksOf(ctx, matterId, filename);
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
