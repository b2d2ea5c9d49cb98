/** A firm's open matters, for those who see all of them: thousands, of which a page shows a few. */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";

type Status = Doc<"projects">["status"];

export const OPEN = ["active", "on_hold"] as const;
export const isOpen = (status: Status | undefined): boolean => OPEN.some((open) => open === status);

export const activityOfMatter = (matter: Doc<"projects">): number => matter.lastActivityAt ?? matter.updatedAt;

/** The matters that were last worked on, the newest first. */
export async function newestMatters(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  count: number,
): Promise<Doc<"projects">[]> {
  const found = await Promise.all(
    OPEN.flatMap((status) => {
      const ofFirm = () =>
        ctx.db.query("projects").withIndex("by_org_activity", (q) => {
          return q.eq("organizationId", organizationId).eq("status", status).gte("lastActivityAt", 0);
        });
      // Nobody has worked on these yet, so they count from their last change.
      const untouched = () =>
        ctx.db.query("projects").withIndex("by_org_activity", (q) => {
          return q.eq("organizationId", organizationId).eq("status", status).eq("lastActivityAt", undefined);
        });
      return [ofFirm().order("desc").take(count), untouched().order("desc").take(count)];
    }),
  );
  return found
    .flat()
    .sort((a, b) => activityOfMatter(b) - activityOfMatter(a))
    .slice(0, count);
}

export async function countOpenMatters(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<number> {
  return (await findCount(ctx, organizationId))?.count ?? (await readCount(ctx, organizationId));
}

/** Keeps the firm's count right: to be called with every change of a matter's state, with the state before and after. */
export async function recordMatterState(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  before: Status | undefined,
  after: Status | undefined,
): Promise<void> {
  const change = Number(isOpen(after)) - Number(isOpen(before));
  if (change === 0) return;
  const stored = await findCount(ctx, organizationId);
  if (stored) await ctx.db.patch(stored._id, { count: stored.count + change });
}

/** Reads every open matter, so nobody should have to wait for it. */
export async function storeOpenMatterCount(ctx: MutationCtx, organizationId: Id<"organizations">): Promise<void> {
  const stored = await findCount(ctx, organizationId);
  const count = await readCount(ctx, organizationId);
  if (!stored) await ctx.db.insert("openMatterCounts", { organizationId, count });
  else if (stored.count !== count) await ctx.db.patch(stored._id, { count });
}

const findCount = (ctx: QueryCtx, organizationId: Id<"organizations">) =>
  ctx.db
    .query("openMatterCounts")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .first();

async function readCount(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<number> {
  const found = await Promise.all(
    OPEN.map((status) =>
      ctx.db
        .query("projects")
        .withIndex("by_org_status", (q) => q.eq("organizationId", organizationId).eq("status", status))
        .collect(),
    ),
  );
  return found.flat().length;
}
