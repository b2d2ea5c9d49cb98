import { v } from "convex/values";
import type { TableNames } from "./_generated/dataModel";
import { internalMutation } from "./_generated/server";

/**
 * Puts rows into the tables as they are, and answers their ids in the same order. For the example firm, and for
 * records that only the web site or the product's staff make. The schema still checks every row.
 */
export const insertRows = internalMutation({
  args: { rows: v.array(v.object({ table: v.string(), row: v.any() })) },
  handler: async (ctx, { rows }): Promise<string[]> => {
    const ids: string[] = [];
    for (const { table, row } of rows) ids.push(await ctx.db.insert(table as TableNames, row));
    return ids;
  },
});

/** Names the company whose legal department an organisation is; each of the two rows needs the other's id. */
export const setCompany = internalMutation({
  args: { organizationId: v.id("organizations"), companyPartyId: v.id("parties") },
  handler: async (ctx, { organizationId, companyPartyId }) => {
    await ctx.db.patch(organizationId, { companyPartyId });
  },
});
