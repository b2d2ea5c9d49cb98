/** What each matter and client has cost the firm, and the monthly limit of a member for Deep analysis. */
import { v } from "convex/values";
import { periodBounds } from "../shared/billing-period";
import { SAY } from "../shared/edition-words";
import { groupBy } from "../shared/group-by";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { type ActionCtx, action, internalQuery, type QueryCtx } from "./_generated/server";
import { requireOrg } from "./access";
import { invalid, notFound } from "./lib/errors";
import { recordsOfClients } from "./lib/matters/placesOnMatters";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { findMembership } from "./lib/people";
import { mattersAmong } from "./lib/today/matters";
import { deepAnalysisCents, splitCents, sumOf, type UsageSum } from "./lib/usage/costSums";
import { type Span, usageBetween } from "./lib/usage/readUsage";

/**
 * Usage in a span of time is grouped by matter, turned into cents and, for the report on clients,
 * grouped once more by the matter's client. Both reports go through `costsByMatter`, so they agree
 * on the firm level and the total. The actions fetch names through internal queries, and costs
 * whose matter or client is no longer found are still listed under a general name. Apart from the
 * reports, `setUserCap` writes a limit on a membership, and `limitReached` compares it with what
 * the member has used.
 */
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
  handler: (ctx, args): Promise<ByMatter> => costsByMatter(ctx, args),
});

export const firmClientCosts = action({
  args: span,
  handler: async (ctx, args): Promise<ByClient> => {
    const { matters, ...rest } = await costsByMatter(ctx, args);
    // Matters without a client share the key null. So do deleted matters, whose client can't be
    // told any more, and their costs appear under "No client".
    const groups = groupBy(matters, (matter) => matter.clientPartyId ?? null);
    const ids = [...groups.keys()].filter((id) => id !== null);
    const { organizationId } = args;
    // The names come back in the order of `ids`, which is why they are looked up by position
    // below.
    const names = await ctx.runQuery(internal.spendLimits.clientNames, { organizationId, ids });
    const clients = [...groups].map(([clientPartyId, rows]) => ({
      clientPartyId,
      name: clientPartyId ? (names[ids.indexOf(clientPartyId)] ?? "Deleted client") : "No client",
      matterCount: rows.length,
      sellingCents: sumOf(rows, (row) => row.sellingCents),
    }));
    return { clients: clients.sort((a, b) => b.sellingCents - a.sellingCents), ...rest };
  },
});

async function costsByMatter(ctx: ActionCtx, args: Span): Promise<ByMatter> {
  const sums = await usageBetween(ctx, args);
  const groups = [...groupBy(sums, (sum) => sum.matterId ?? null)];
  // All groups, the firm level included, are split in one call, and the cents are read back by
  // position. `groups` must therefore be neither sorted nor filtered after this.
  const cents = splitCents(groups.map(([, rows]) => sumOf(rows, (row) => row.ticks)));
  // The group for the firm level has the key null and no matter to look up; `flatMap` drops the
  // empty list put in its place.
  const ids = groups.flatMap(([matterId]) => matterId ?? []);
  const { organizationId } = args;
  const known = new Map(
    (await ctx.runQuery(internal.spendLimits.billedMatters, { organizationId, ids })).map((row) => [row.matterId, row]),
  );
  const matters = groups.flatMap(([matterId, rows], place) => {
    if (matterId === null) return [];
    const sellingCents = cents[place] ?? 0;
    // A matter that isn't found keeps its costs, so the list and the firm level still add up to
    // the total.
    const matter = known.get(matterId) ?? { matterId, name: "Deleted matter", archived: false };
    return { ...matter, sellingCents, byFeature: featuresOf(rows, sellingCents) };
  });
  // Null says that no usage lay outside the matters, which isn't the same as usage of 0 cents. The
  // total covers both kinds: matters of 700 and 200 cents and a firm level of 100 make 1000.
  const firmLevel = groups.findIndex(([matterId]) => matterId === null);
  return {
    matters: matters.sort((a, b) => b.sellingCents - a.sellingCents),
    firmLevel: firmLevel < 0 ? null : { sellingCents: cents[firmLevel] ?? 0 },
    totalSellingCents: sumOf(cents, (part) => part),
  };
}

/** Those of the matters that are still there. */
export const billedMatters = internalQuery({
  args: { organizationId: v.id("organizations"), ids: v.array(v.string()) },
  handler: async (ctx, { organizationId, ids }): Promise<Omit<MatterCosts, "sellingCents" | "byFeature">[]> => {
    const wanted = new Set(ids);
    const known = await mattersAmong(ctx, organizationId, wanted);
    // Ids that aren't found are simply absent, and `costsByMatter` fills the gap. A closed matter
    // is reported as archived.
    return [...known.values()]
      .filter(({ _id }) => wanted.has(_id))
      .map(({ _id, name, clientPartyId, status }) => ({
        matterId: _id,
        name,
        ...(clientPartyId && { clientPartyId }),
        archived: status === "archived" || status === "closed",
      }));
  },
});

/**
 * Divides an amount that is already fixed: `total` is the matter's share in cents, so the features
 * are measured against the figure shown for the matter and not reckoned afresh from their ticks.
 */
function featuresOf(rows: UsageSum[], total: number): MatterCosts["byFeature"] {
  // The key is a text because two objects with the same role and effort would still be two
  // different keys. It is parsed back into its fields below.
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
    // One answer for each id, in the order asked and null where there is no record. Leaving out
    // the missing ones would shift the names onto other clients.
    return ids.map((id) => clients.get(id)?.name ?? null);
  },
});

export const setUserCap = mutation({
  args: { organizationId: v.id("organizations"), userId: v.id("users"), capCents: v.union(v.number(), v.null()) },
  handler: async (ctx, { organizationId, userId, capCents }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    // Null lifts the limit, while 0 is a valid limit that is reached from the start.
    // `Number.isInteger` also turns away fractions, NaN and infinity.
    if (capCents !== null && !(Number.isInteger(capCents) && capCents >= 0))
      invalid("The limit is not a valid amount.");
    const seat = await findMembership(ctx, organizationId, userId);
    if (!seat) return notFound((await sayIn(ctx, organizationId))("This person is no longer a member of the firm."));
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
  // No membership, a limit never set and a limit lifted all mean unlimited. A plain test for falsy
  // values would wrongly let 0 through as well.
  if (limit === undefined || limit === null) return undefined;
  const firm = await ctx.db.get(organizationId);
  const { sinceMs } = periodBounds(firm?.billingAnchorDay ?? 1, "this");
  // Reaching the limit is enough: with a limit of 5000 cents, a use of 4999 passes and 5000 brings
  // the message, which then names $50.00.
  if ((await deepAnalysisCents(ctx, organizationId, userId, sinceMs)) < limit) return undefined;
  const amount = (limit / 100).toLocaleString("en-US", { style: "currency", currency: "USD" });
  const say = SAY[firm?.edition ?? "firm"];
  return say`You have reached your monthly limit of ${amount} for Deep analysis. Standard analysis still works; your firm's admins can change the limit.`;
}
