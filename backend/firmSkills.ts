/** The firm's own instructions for kinds of work that the assistant follows, as far as they are turned on. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findOrg } from "./access";

export const listEnabledForFirm = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    if (!firm) return [];
    const skills = await ctx.db
      .query("firmSkills")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .collect();
    return skills
      .filter((skill) => skill.enabled)
      .map(({ name, skillMdText }) => ({ name, skillMdText }))
      .sort((a, b) => a.name.localeCompare(b.name));
  },
});
