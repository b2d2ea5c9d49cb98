/** Whether a matter may search the web, how much of it a firm has used this month, and what a search found. */
import { SAY } from "../../../shared/edition-words";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { monthOf } from "../firm/firmDays";
import { platformSettings } from "../platformSettings";
import { recordWork } from "../usage/recordWork";

/** Why a firm's people can't search the web, whatever the matter. */
export async function offReasonOf(ctx: QueryCtx, firm: Doc<"organizations"> | null): Promise<string | undefined> {
  // The platform's switch is asked first, so while it is thrown people read that search is paused
  // for everyone, even where their firm has turned it off too.
  if ((await platformSettings(ctx)).webSearchKilled) return "Web search is paused for everyone at the moment.";
  // Only an explicit `false` turns search off: a firm that never set the field, or a `firm` of
  // null, gives no reason here.
  return firm?.webSearchEnabled === false ? SAY[firm.edition]("Your firm has turned web search off.") : undefined;
}

/**
 * Reasons rank platform, firm, the matter's own switch, then deletion, and the first that applies
 * becomes `offReason`. The flags are worked out apart from it, so several can be off while one
 * reason is given.
 */
export async function availabilityOf(ctx: QueryCtx, matter: Doc<"projects">) {
  const { webSearchKilled: platformKilled } = await platformSettings(ctx);
  const firm = await ctx.db.get(matter.organizationId);
  const firmEnabled = firm?.webSearchEnabled !== false;
  const matterEnabled = matter.webSearchEnabled !== false;
  const offReason =
    (await offReasonOf(ctx, firm)) ??
    (!matterEnabled
      ? "Web search is turned off on this matter."
      : matter.status === "deleted"
        ? "This matter was deleted."
        : undefined);
  return { available: !offReason, platformKilled, firmEnabled, matterEnabled, offReason };
}

export async function webUsageOf(ctx: QueryCtx, organizationId: Id<"organizations">) {
  // The month is reckoned in the firm's time zone, so the count starts afresh at the firm's own
  // month's end. A month without a row counts as zero.
  const month = monthOf(Date.now(), (await ctx.db.get(organizationId))?.timeZone);
  const row = await ctx.db
    .query("webUsage")
    .withIndex("by_org_month", (q) => q.eq("organizationId", organizationId).eq("month", month))
    .first();
  return { month, row, queries: row?.queries ?? 0, pages: row?.pages ?? 0 };
}

/** Counts a search or a captured page; false when the firm has used up its month. */
export async function countWebUse(
  ctx: MutationCtx,
  { _id: matterId, organizationId }: Doc<"projects">,
  kind: "queries" | "pages",
  userId: Id<"users"> | undefined,
): Promise<boolean> {
  // The count is read and written within one Convex mutation, which runs as a transaction, so two
  // searches at once can't both take the last place.
  const { month, row, queries, pages } = await webUsageOf(ctx, organizationId);
  const used = { queries, pages };
  // With a ceiling of 100, a count of 99 passes and becomes 100; the next call returns false
  // before anything is written or recorded.
  if (used[kind] >= (await platformSettings(ctx)).webCeilings[kind]) return false;
  // Both counters are carried along, so the month's first search inserts `queries` 1 and `pages`
  // 0.
  const next = { ...used, [kind]: used[kind] + 1 };
  if (row) await ctx.db.patch(row._id, next);
  else await ctx.db.insert("webUsage", { organizationId, month, ...next });
  const units = kind === "queries" ? { web_search: 1 } : { web_capture: 1 };
  await recordWork(ctx, { organizationId, matterId, userId, role: "web_search_planner", units });
  return true;
}
