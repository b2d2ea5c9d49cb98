/** Which terms a person still has to accept, and until when that may wait. */
import { v } from "convex/values";
import type { Doc } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { currentUser, requireUser } from "./access";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { maybeText } from "./schema/fields";

export const pending = query({
  args: {},
  // Without a signed-in user the list is empty, so nothing is asked of a visitor.
  handler: async (ctx) =>
    (await pendingDocuments(ctx)).map(({ docId, version, path, title }) => ({ id: docId, version, path, title })),
});

/** Until when the open terms may wait; null when one of them may not. */
export const grace = query({
  args: {},
  handler: async (ctx) => {
    const open = await pendingDocuments(ctx);
    // The day in UTC as year, month and day. Texts of this form sort like the days they name, so
    // graceUntil must have the same form for the comparison and the sorting below.
    const today = new Date().toISOString().slice(0, 10);
    const dates = open.map((document) => document.graceUntil);
    // Null also where nothing is open. A single document without a date, or with a past one, ends
    // the grace for all; a date equal to today still counts.
    if (open.length === 0 || dates.some((date) => !date || date < today)) return null;
    // The earliest date binds, since the first document to run out ends the grace.
    return { until: dates.filter((date) => date !== undefined).sort()[0] };
  },
});

export const accept = mutation({
  args: {
    docs: v.array(v.object({ id: v.string(), version: v.string() })),
    platform: v.string(),
    surface: v.string(),
    userAgent: maybeText,
  },
  handler: async (ctx, { docs, ...where }) => {
    const user = await requireUser(ctx);
    const current = await currentDocuments(ctx);
    const accepted = await acceptedBy(ctx, user);
    for (const { id: docId, version } of docs) {
      // invalid has to throw here, or an outdated version would be written down as accepted.
      // Convex then also undoes the rows of the documents before it in the same call.
      if (!current.some((document) => document.docId === docId && document.version === version)) {
        invalid("These terms have changed since. Please read the new version.");
      }
      // Accepting the same version again adds no row.
      if (!accepted.has(`${docId} ${version}`)) {
        await ctx.db.insert("legalAcceptances", { userId: user._id, docId, version, ...where });
      }
    }
  },
});

async function pendingDocuments(ctx: QueryCtx): Promise<Doc<"legalDocuments">[]> {
  const user = await currentUser(ctx);
  if (!user) return [];
  const accepted = await acceptedBy(ctx, user);
  // The version is part of the key, so having accepted "terms 1" leaves "terms 2" pending.
  return (await currentDocuments(ctx)).filter(({ docId, version }) => !accepted.has(`${docId} ${version}`));
}

function currentDocuments(ctx: QueryCtx): Promise<Doc<"legalDocuments">[]> {
  return ctx.db
    .query("legalDocuments")
    .withIndex("by_current", (q) => q.eq("current", true))
    .collect();
}

async function acceptedBy(ctx: QueryCtx, user: Doc<"users">): Promise<Set<string>> {
  const rows = await ctx.db
    .query("legalAcceptances")
    .withIndex("by_user", (q) => q.eq("userId", user._id))
    .collect();
  // accept and pendingDocuments look up this same form, id, space, version; the three must agree.
  return new Set(rows.map(({ docId, version }) => `${docId} ${version}`));
}
