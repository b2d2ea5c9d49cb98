/** Writes the firm into places on matters, and into web searches, that were stored before they carried it. */
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { listAsClient } from "./lib/matters/placesOnMatters";
import { oneOf } from "./schema/fields";

const STEP = 500;
const INDEXES = { matterTeam: "by_org_role", matterParties: "by_org_role", investigations: "by_org_status" } as const;

/** A step's worth in each transaction, until no row is left without a firm. */
export const fill = internalMutation({
  args: { table: oneOf("matterTeam", "matterParties", "investigations") },
  handler: async (ctx, { table }) => {
    const rows = await ctx.db
      .query(table as "matterParties")
      .withIndex(INDEXES[table] as "by_org_role", (q) => q.eq("organizationId", undefined))
      .take(STEP);
    for (const row of rows) {
      const { _id, matterId } = row;
      if ("partyId" in row && row.role === "client") await listAsClient(ctx, row.partyId);
      const matter = await ctx.db.get(matterId);
      if (matter) await ctx.db.patch(_id, { organizationId: matter.organizationId });
      // Its matter is being erased, and the row would go next.
      else await ctx.db.delete(_id);
    }
    if (rows.length === STEP) await ctx.scheduler.runAfter(0, internal.firmOfPlaces.fill, { table });
  },
});
