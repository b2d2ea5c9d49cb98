/** A firm's open matters, for those who see all of them: thousands, of which a page shows a few. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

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
