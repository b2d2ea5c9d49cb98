/** What each matter and client has cost the firm, and the monthly limit of a member for Deep analysis. */
import { v } from "convex/values";
import { periodBounds } from "../shared/billing-period";
import { groupBy } from "../shared/group-by";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { action, internalQuery, mutation, type QueryCtx } from "./_generated/server";
import { forbid, requireOrg } from "./access";
import { deepAnalysisCents, findBilledOrg, splitCents, sumOf, type UsageSum, usageBetween } from "./lib/costSums";
import { invalid, notFound } from "./lib/errors";
import { findMembership } from "./lib/people";
import { recordsOfClients } from "./lib/placesOnMatters";
import { mattersAmong } from "./lib/today/matters";

type FirmLevel = { sellingCents: number } | null;
type MatterCosts = {
  matterId: string;
  name: string;
  clientPartyId?: Id<"parties">;
  archived: boolean;
  sellingCents: number;
  byFeature: { role: string; effort: string; sellingCents: number }[];
};
type ClientCosts = { clientPartyId: Id<"parties"> | null; name: string; matterCount: number; sellingCents: number };
type ByMatter = { matters: MatterCosts[]; firmLevel: FirmLevel; totalSellingCents: number };
type ByClient = { clients: ClientCosts[]; firmLevel: FirmLevel; totalSellingCents: number };

const span = { organizationId: v.id("organizations"), sinceMs: v.number(), untilMs: v.number() };

export const firmMatterCosts = action({
  args: span,
  handler: async (ctx, args): Promise<ByMatter> =>
    (await ctx.runQuery(internal.spendLimits.costsByMatter, args)) ?? forbid("orgAdmin"),
});

export const firmClientCosts = action({
  args: span,
  handler: async (ctx, args): Promise<ByClient> => {
    const { matters, ...rest } = (await ctx.runQuery(internal.spendLimits.costsByMatter, args)) ?? forbid("orgAdmin");
    const groups = groupBy(matters, (matter) => matter.clientPartyId ?? null);
    const ids = [...groups.keys()].filter((id) => id !== null);
    const names = await ctx.runQuery(internal.spendLimits.clientNames, { organizationId: args.organizationId, ids });
    const clients = [...groups].map(([clientPartyId, rows]) => ({
      clientPartyId,
      name: clientPartyId ? (names[ids.indexOf(clientPartyId)] ?? "Deleted client") : "No client",
      matterCount: rows.length,
      sellingCents: sumOf(rows, (row) => row.sellingCents),
    }));
    return { clients: clients.sort((a, b) => b.sellingCents - a.sellingCents), ...rest };
  },
});

export const costsByMatter = internalQuery({
  args: span,
  handler: async (ctx, { organizationId, sinceMs, untilMs }): Promise<ByMatter | null> => {
    if (!(await findBilledOrg(ctx, organizationId))) return null;
    const sums = await usageBetween(ctx, organizationId, sinceMs, untilMs);
    const groups = [...groupBy(sums, (sum) => sum.matterId ?? null)];
    const cents = splitCents(groups.map(([, rows]) => sumOf(rows, (row) => row.ticks)));
    const known = await mattersAmong(ctx, organizationId, new Set(groups.flatMap(([matterId]) => matterId ?? [])));
    const matters = groups.flatMap(([matterId, rows], place) => {
      if (matterId === null) return [];
      const matter = known.get(matterId);
      const sellingCents = cents[place] ?? 0;
      return {
        matterId,
        name: matter ? matter.name : "Deleted matter",
        ...(matter?.clientPartyId && { clientPartyId: matter.clientPartyId }),
        archived: matter?.status === "archived" || matter?.status === "closed",
        sellingCents,
        byFeature: featuresOf(rows, sellingCents),
      };
    });
    const firmLevel = groups.findIndex(([matterId]) => matterId === null);
    return {
      matters: matters.sort((a, b) => b.sellingCents - a.sellingCents),
      firmLevel: firmLevel < 0 ? null : { sellingCents: cents[firmLevel] ?? 0 },
      totalSellingCents: sumOf(cents, (part) => part),
    };
  },
});

function featuresOf(rows: UsageSum[], total: number): MatterCosts["byFeature"] {
  const features = [...groupBy(rows, ({ role, effort }) => JSON.stringify({ role, effort }))];
  const cents = splitCents(
    features.map(([, same]) => sumOf(same, (row) => row.ticks)),
    total,
  );
  return features
    .map(([key], place) => ({
      ...(JSON.parse(key) as { role: string; effort: string }),
      sellingCents: cents[place] ?? 0,
    }))
    .sort((a, b) => b.sellingCents - a.sellingCents);
}

export const clientNames = internalQuery({
  args: { organizationId: v.id("organizations"), ids: v.array(v.id("parties")) },
  handler: async (ctx, { organizationId, ids }): Promise<(string | null)[]> => {
    const clients = await recordsOfClients(ctx, organizationId, new Set(ids));
    return ids.map((id) => clients.get(id)?.name ?? null);
  },
});

export const setUserCap = mutation({
  args: { organizationId: v.id("organizations"), userId: v.id("users"), capCents: v.union(v.number(), v.null()) },
  handler: async (ctx, { organizationId, userId, capCents }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    if (capCents !== null && !(Number.isInteger(capCents) && capCents >= 0))
      invalid("The limit is not a valid amount.");
    const seat = await findMembership(ctx, organizationId, userId);
    if (!seat) return notFound("This person is no longer a member of the firm.");
    await ctx.db.patch(seat._id, { aiOverageCapCents: capCents });
  },
});

/** What a member is told whose limit is used up. It holds back Deep analysis only, for the period that the firm's reports show. */
export async function limitReached(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
): Promise<string | undefined> {
  const limit = (await findMembership(ctx, organizationId, userId))?.aiOverageCapCents;
  if (limit === undefined || limit === null) return undefined;
  const firm = await ctx.db.get(organizationId);
  const { sinceMs } = periodBounds(firm?.billingAnchorDay ?? 1, "this");
  if ((await deepAnalysisCents(ctx, organizationId, userId, sinceMs)) < limit) return undefined;
  const amount = (limit / 100).toLocaleString("en-US", { style: "currency", currency: "USD" });
  return `You have reached your monthly limit of ${amount} for Deep analysis. Standard analysis still works; your firm's admins can change the limit.`;
}
