/**
 * Conflict checks: whom the firm already knows by the names of a new client or opponent, and which checks still wait.
 */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findOrg, findRecord } from "./access";
import { clientConflicts, conflictHits, foldHits } from "./lib/conflicts/conflictHits";
import { createRowReader, WHOLE_ANSWER } from "./lib/rowsWithRoom";
import { maybeText, texts } from "./schema/fields";
import { conflictStatus } from "./schema/matters";

const MOST_LISTED = 1000;

const names = { organizationId: v.string(), names: texts };

export const preview = query({
  args: names,
  handler: async (ctx, args) => {
    const firm = await findOrg(ctx, "member", args.organizationId);
    return firm ? conflictHits(ctx, firm._id, args.names) : [];
  },
});

/** What `projects.create` would hold a new matter back for; null where nothing is checked, as in a legal department. */
export const previewMatter = query({
  args: { clientPartyId: v.string(), opposingPartyNames: texts, matterName: maybeText },
  handler: async (ctx, { clientPartyId, opposingPartyNames, matterName }) => {
    const client = await findRecord(ctx, "member", "parties", clientPartyId);
    if (!client || (await ctx.db.get(client.organizationId))?.edition !== "firm") return null;
    return (await clientConflicts(ctx, client, opposingPartyNames, matterName)).hits;
  },
});

export const review = query({
  args: names,
  handler: async (ctx, args) => {
    const firm = await findOrg(ctx, "member", args.organizationId);
    return { parties: firm ? foldHits(await conflictHits(ctx, firm._id, args.names)) : [] };
  },
});

export const listForOrg = query({
  args: { organizationId: v.string(), status: v.optional(conflictStatus) },
  handler: async (ctx, { organizationId, status }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    const checks = ctx.db
      .query("conflictChecks")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .order("desc");
    // Narrowed first: an old check that still waits must not fall behind a thousand cleared ones.
    return createRowReader(WHOLE_ANSWER)(
      status ? checks.filter((q) => q.eq(q.field("status"), status)) : checks,
      MOST_LISTED,
    );
  },
});
