/** What can be turned off for everybody (web search, voice, referrals), and a firm's monthly limits of web search. */
import type { Doc } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";

type PlatformSettings = Omit<Doc<"platformSettings">, "_id" | "_creationTime">;

const DEFAULTS: PlatformSettings = {
  promptEnhancer: true,
  webSearchKilled: false,
  webCeilings: { queries: 1000, pages: 2000 },
  voice: true,
  referralsOpen: true,
  referralsSoon: false,
  referralsNoFee: false,
};

/** The switches of the whole service. */
export async function platformSettings(ctx: QueryCtx): Promise<PlatformSettings> {
  return (await ctx.db.query("platformSettings").first()) ?? DEFAULTS;
}
