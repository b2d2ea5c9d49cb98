import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { internalMutation, mutation, query } from "./_generated/server";
import { findOrg, findRecord, forbid, matterAccess, requireRecord, requireUser } from "./access";
import { deviationBasis, deviationDirection } from "./schema/chats";
import { maybeFlag, maybeText, oneOf } from "./schema/fields";

type Deviation = Doc<"clauseDeviations">;

/** One clause given up (or held) in the same direction on so many matters within a year is worth a word. */
const MIN_MATTERS = 3;
const WINDOW_MONTHS = 12;
const MONTH_MS = 30.44 * 24 * 3600_000;
const MIN_POSITION_LENGTH = 10;

export const positionsForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter || (await matterAccess(ctx, matter))?.source === "guest") return [];
    const positions = await ctx.db
      .query("clausePositions")
      .withIndex("by_org", (q) => q.eq("organizationId", matter.organizationId))
      .collect();
    return positions.map(({ clauseKey, label, standardPosition, acceptableFallbacks, neverAccept }) => ({
      clauseKey,
      label,
      standardPosition,
      acceptableFallbacks,
      neverAccept,
    }));
  },
});

export const logDeviation = mutation({
  args: {
    matterId: v.id("projects"),
    clauseKey: v.string(),
    direction: deviationDirection,
    basis: deviationBasis,
    excludeFromPatterns: maybeFlag,
    detail: maybeText,
  },
  handler: async (ctx, { matterId, clauseKey, ...deviation }): Promise<{ logged: true } | { error: string }> => {
    const matter = await requireRecord(ctx, "ask", matterId);
    const user = await requireUser(ctx);
    if ((await matterAccess(ctx, matter))?.source === "guest") return forbid("firm");
    if (!/^[a-z0-9_]{3,60}$/.test(clauseKey)) {
      return { error: "A clause key has 3 to 60 small letters, digits and underscores." };
    }
    const { organizationId } = matter;
    await ctx.db.insert("clauseDeviations", { organizationId, matterId, userId: user._id, clauseKey, ...deviation });
    await ctx.scheduler.runAfter(0, internal.playbookEvolution.derive, { organizationId, clauseKey });
    return { logged: true };
  },
});

/** Turns repeated departures from one clause into a proposal, or brings the open one up to date. */
export const derive = internalMutation({
  args: { organizationId: v.id("organizations"), clauseKey: v.string() },
  handler: async (ctx, { organizationId, clauseKey }) => {
    const since = Date.now() - WINDOW_MONTHS * MONTH_MS;
    const logged = await ctx.db
      .query("clauseDeviations")
      .withIndex("by_org_clause", (q) => q.eq("organizationId", organizationId).eq("clauseKey", clauseKey))
      .order("desc")
      .take(1000);
    const recent = logged.filter((row) => row._creationTime > since && !row.excludeFromPatterns);
    for (const direction of ["conceded_beyond_standard", "held_stricter_than_standard"] as const) {
      const same = recent.filter((row) => row.direction === direction);
      const matterCount = new Set(same.map((row) => row.matterId)).size;
      if (matterCount < MIN_MATTERS) continue;
      const pattern = {
        count: same.length,
        matterCount,
        windowMonths: WINDOW_MONTHS,
        basisCounts: countBases(same),
        deviationIds: same.map((row) => row._id),
      };
      const proposals = await ctx.db
        .query("playbookProposals")
        .withIndex("by_org_state", (q) => q.eq("organizationId", organizationId))
        .collect();
      const known = proposals.filter((row) => row.clauseKey === clauseKey && row.direction === direction);
      const open = known.find((row) => row.state === "open");
      // What somebody has decided on comes back only with further departures.
      const decided = known.some((row) => row.state !== "open" && row.count >= same.length);
      if (open) await ctx.db.patch(open._id, pattern);
      else if (!decided) {
        const recommendation = direction === "conceded_beyond_standard" ? ("revise" as const) : ("clarify" as const);
        const proposal = { organizationId, clauseKey, direction, recommendation, ...pattern };
        await ctx.db.insert("playbookProposals", { ...proposal, state: "open", views: 0 });
      }
    }
  },
});

function countBases(rows: Deviation[]): { basis: Deviation["basis"]; count: number }[] {
  const counts = new Map<Deviation["basis"], number>();
  for (const { basis } of rows) counts.set(basis, (counts.get(basis) ?? 0) + 1);
  return [...counts].map(([basis, count]) => ({ basis, count })).sort((a, b) => b.count - a.count);
}

export const listProposals = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    const shown = await Promise.all(
      (["open", "verifying"] as const).map((state) =>
        ctx.db
          .query("playbookProposals")
          .withIndex("by_org_state", (q) => q.eq("organizationId", firm._id).eq("state", state))
          .collect(),
      ),
    );
    const rows = await Promise.all(
      shown.flat().map(async (proposal) => {
        const { _id, clauseKey, recommendation, direction, count, windowMonths, matterCount, basisCounts } = proposal;
        const position = await ctx.db
          .query("clausePositions")
          .withIndex("by_org", (q) => q.eq("organizationId", firm._id).eq("clauseKey", clauseKey))
          .first();
        return {
          id: _id,
          clauseKey,
          recommendation,
          direction,
          count,
          windowMonths,
          matterCount,
          basisCounts,
          currentPositionText: position?.standardPosition,
          verifying: proposal.state === "verifying",
          refusal: proposal.refusal,
        };
      }),
    );
    return rows.sort((a, b) => b.count - a.count);
  },
});

export const proposalEvidence = query({
  args: { proposalId: v.string() },
  handler: async (ctx, { proposalId }) => {
    const proposal = await findRecord(ctx, "orgAdmin", "playbookProposals", proposalId);
    const byMatter = new Map<string, Deviation[]>();
    for (const id of proposal?.deviationIds ?? []) {
      const row = await ctx.db.get(id);
      if (row) byMatter.set(row.matterId, [...(byMatter.get(row.matterId) ?? []), row]);
    }
    const evidence = await Promise.all(
      [...byMatter.values()].map(async (rows) => {
        const [first] = rows;
        const matter = first && (await ctx.db.get(first.matterId));
        if (!matter) return [];
        const deviations = rows.map(({ basis, detail }) => ({ basis, detail }));
        return [{ matterId: matter._id, matterName: matter.name, deviations }];
      }),
    );
    return { evidence: evidence.flat() };
  },
});

export const recordEvidenceView = mutation({
  args: { proposalId: v.id("playbookProposals") },
  handler: async (ctx, { proposalId }) => {
    const proposal = await requireRecord(ctx, "orgAdmin", proposalId);
    await ctx.db.patch(proposalId, { views: proposal.views + 1 });
  },
});

export const resolve = mutation({
  args: {
    proposalId: v.id("playbookProposals"),
    action: oneOf("edit", "reject", "defer"),
    positionText: maybeText,
  },
  handler: async (ctx, { proposalId, action, positionText }): Promise<{ error?: string }> => {
    const proposal = await requireRecord(ctx, "orgAdmin", proposalId);
    if (proposal.state !== "open") return { error: "Somebody has already decided on this proposal." };
    if (action !== "edit") {
      await ctx.db.patch(proposalId, { state: action === "reject" ? "rejected" : "deferred" });
      return {};
    }
    const text = positionText?.trim() ?? "";
    if (text.length < MIN_POSITION_LENGTH) return { error: "The new position needs at least 10 characters." };
    const { organizationId, clauseKey } = proposal;
    const position = await ctx.db
      .query("clausePositions")
      .withIndex("by_org", (q) => q.eq("organizationId", organizationId).eq("clauseKey", clauseKey))
      .first();
    if (position?.neverAccept.some((limit) => text.toLowerCase().includes(limit.toLowerCase()))) {
      const message = "This text accepts what the firm never accepts for this clause.";
      await ctx.db.patch(proposalId, { refusal: { message, text } });
      return {};
    }
    if (position) await ctx.db.patch(position._id, { standardPosition: text });
    else {
      const label = clauseKey.replaceAll("_", " ").replace(/^./, (letter) => letter.toUpperCase());
      const lists = { acceptableFallbacks: [], neverAccept: [] };
      await ctx.db.insert("clausePositions", { organizationId, clauseKey, label, standardPosition: text, ...lists });
    }
    await ctx.db.patch(proposalId, { state: "applied", refusal: undefined });
    return {};
  },
});
