import { v } from "convex/values";
import { internalMutation } from "./_generated/server";
import { monthOf } from "./lib/months";
import { maybeText, oneOf } from "./schema/fields";

/** One billed piece of the assistant's work, told by the gateway. */
export const record = internalMutation({
  args: {
    organizationId: v.id("organizations"),
    userId: v.optional(v.id("users")),
    matterId: maybeText,
    chatId: maybeText,
    at: v.number(),
    turn: v.boolean(),
    staff: v.optional(v.literal(true)),
    role: v.string(),
    effort: oneOf("normal", "turbo", ""),
    sellingCents: v.number(),
    costs: v.array(v.object({ category: v.string(), units: v.number(), costCents: v.number() })),
  },
  handler: async (ctx, event) => {
    await ctx.db.insert("usageEvents", event);
    const { organizationId, matterId, at, sellingCents } = event;
    const month = monthOf(at, (await ctx.db.get(organizationId))?.timeZone);
    const total = await ctx.db
      .query("usageTotals")
      .withIndex("by_org_matter_month", (q) =>
        q.eq("organizationId", organizationId).eq("matterId", matterId).eq("month", month),
      )
      .first();
    if (total) await ctx.db.patch(total._id, { cents: total.cents + sellingCents });
    else await ctx.db.insert("usageTotals", { organizationId, matterId, month, cents: sellingCents });
  },
});
