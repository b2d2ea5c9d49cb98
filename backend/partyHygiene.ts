import { v } from "convex/values";
import { groupBy } from "../shared/group-by";
import { normalizeName } from "../shared/similar-names";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, mutation, type QueryCtx, query } from "./_generated/server";
import { findOrg, requireOrg } from "./access";
import { OTHER_SIDE } from "./lib/conflicts/clashingRoles";
import { isMarkedClient, standings } from "./lib/conflicts/conflictHits";

const MAX_ENTRIES = 200;
type Report = Omit<Doc<"partyHygieneReports">, "_id" | "_creationTime">;
type Standing = Awaited<ReturnType<typeof standings>>[number];

export const forOrg = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    return firm && findReport(ctx, firm._id);
  },
});

function findReport(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Doc<"partyHygieneReports"> | null> {
  return ctx.db
    .query("partyHygieneReports")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .first();
}

export const recomputeNow = mutation({
  args: { organizationId: v.id("organizations") },
  handler: async (ctx, args) => {
    await requireOrg(ctx, "orgAdmin", args.organizationId);
    await ctx.scheduler.runAfter(0, internal.partyHygiene.compute, args);
  },
});

export const nightly = internalMutation({
  args: {},
  handler: async (ctx) => {
    for await (const organization of ctx.db.query("organizations")) {
      if (organization.isPersonal) continue;
      await ctx.scheduler.runAfter(0, internal.partyHygiene.compute, { organizationId: organization._id });
    }
  },
});

/** Looks through the firm's directory for what somebody should tidy up. */
export const compute = internalMutation({
  args: { organizationId: v.id("organizations") },
  handler: async (ctx, { organizationId }) => {
    const directory = await ctx.db
      .query("parties")
      .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
      .collect();
    const parties = directory.filter((party) => !party.deletedAt && !party.mergedInto && !party.benchmark);
    const places = new Map<string, Standing[]>();
    for (const party of parties) places.set(party._id, await standings(ctx, party._id));
    const found = findFaults(parties, places);
    const { duplicates, roleConflicts, doubledLinks, noEngagement } = found;
    const report: Report = {
      organizationId,
      computedAt: Date.now(),
      counts: {
        duplicates: duplicates.length,
        roleConflicts: roleConflicts.length,
        doubledLinks: doubledLinks.length,
        noEngagement: noEngagement.length,
      },
      duplicates: duplicates.slice(0, MAX_ENTRIES),
      roleConflicts: roleConflicts.slice(0, MAX_ENTRIES),
      doubledLinks: doubledLinks.slice(0, MAX_ENTRIES),
      noEngagement: noEngagement.slice(0, MAX_ENTRIES),
    };
    const former = await findReport(ctx, organizationId);
    if (former) await ctx.db.replace(former._id, report);
    else await ctx.db.insert("partyHygieneReports", report);
  },
});

function findFaults(
  parties: Doc<"parties">[],
  places: Map<string, Standing[]>,
): Pick<Report, "duplicates" | "roleConflicts" | "doubledLinks" | "noEngagement"> {
  const sameName = [...groupBy(parties, (party) => normalizeName(party.name))].filter(
    ([key, group]) => key !== "" && group.length > 1,
  );
  const toMatter = ({ matter }: Standing) => ({ matterId: matter._id, matterName: matter.name });
  const each = parties.map((party) => ({ party, own: places.get(party._id) ?? [] }));
  return {
    duplicates: sameName.map(([key, group]) => ({
      key,
      parties: group.map(({ _id, name }) => ({ partyId: _id, name })),
    })),
    roleConflicts: each.flatMap(({ party, own }) => {
      const clientOn = own.filter(({ link }) => link.role === "client");
      const adverseOn = own.filter(({ link }) => OTHER_SIDE.includes(link.role));
      // Whoever is the firm's client has no need of a matter to be one.
      const isClient = clientOn.length > 0 || isMarkedClient(party);
      if (!isClient || adverseOn.length === 0) return [];
      const adverse = adverseOn.map((place) => ({ ...toMatter(place), role: place.link.role }));
      return [{ partyId: party._id, name: party.name, clientOn: clientOn.map(toMatter), adverseOn: adverse }];
    }),
    doubledLinks: each.flatMap(({ party, own }) =>
      [...groupBy(own, ({ matter }) => matter._id).values()].flatMap((links) => {
        const [first] = links;
        if (!first || links.length < 2) return [];
        return [{ ...toMatter(first), partyId: party._id, name: party.name, rows: links.length }];
      }),
    ),
    noEngagement: each.flatMap(({ party, own }) => {
      const isClient = party.clientOfFirm !== undefined || party.clientStatus === "active";
      return isClient && own.every(({ link }) => link.role !== "client")
        ? [{ partyId: party._id, name: party.name }]
        : [];
    }),
  };
}
