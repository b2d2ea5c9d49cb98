import { query } from "./_generated/server";

/** The oldest desktop version that may still work; asked before anybody has signed in. */
export const get = query({
  args: {},
  handler: async (ctx) => {
    const policy = await ctx.db.query("clientPolicies").first();
    if (!policy) return null;
    const { minVersion, softMinVersion, blockAt, message } = policy;
    return { minVersion, softMinVersion, blockAt, message };
  },
});
