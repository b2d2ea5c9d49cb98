/** The font of a firm's court papers: its admins choose one of six. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findOrg, findRecord, requireOrg } from "./access";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";

/**
 * `set` compares a choice with these strings exactly, so case and spacing count, and `get` hands
 * the same list to the window. Taking a name out does not change the firms that have already
 * stored it.
 */
const COURT_FONT_CHOICES = [
  "Book Antiqua",
  "Bookman Old Style",
  "Century Schoolbook",
  "Georgia",
  "Palatino Linotype",
  "Times New Roman",
];

export const get = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    // A firm that has chosen nothing still gets the choices, with null as its font.
    return firm && { font: firm.courtFont ?? null, choices: COURT_FONT_CHOICES };
  },
});

export const forMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    return (matter && (await ctx.db.get(matter.organizationId))?.courtFont) ?? null;
  },
});

export const set = mutation({
  args: { organizationId: v.id("organizations"), font: v.union(v.string(), v.null()) },
  handler: async (ctx, { organizationId, font }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    if (font !== null && !COURT_FONT_CHOICES.includes(font)) invalid("Court papers can't be set in that font.");
    // Convex removes a field that is patched with undefined, so null clears the choice and both
    // queries answer null again.
    await ctx.db.patch(organizationId, { courtFont: font ?? undefined });
  },
});
