/** A firm's open matters, for those who see all of them: thousands, of which a page shows a few. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { FEW } from "../fewRows";

type Status = Doc<"projects">["status"];

export const OPEN = ["active", "on_hold"] as const;
export const isOpen = (status: Status | undefined): boolean => OPEN.some((open) => open === status);

export const activityOfMatter = (matter: Doc<"projects">): number => matter.lastActivityAt ?? matter.updatedAt;

/** The firm's matters among these ids, in whatever state. */
export async function mattersAmong(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  ids: ReadonlySet<string>,
): Promise<Map<string, Doc<"projects">>> {
  const get = (id: string) => {
    const matterId = ctx.db.normalizeId("projects", id);
    return matterId && ctx.db.get(matterId);
  };
  const found =
    ids.size > FEW
      ? await ctx.db
          .query("projects")
          .withIndex("by_org_status", (q) => q.eq("organizationId", organizationId))
          .collect()
      : await Promise.all([...ids].map(get));
  return new Map(
    found.flatMap((matter) => (matter?.organizationId === organizationId ? [[matter._id, matter] as const] : [])),
  );
}

export async function openMatters(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Doc<"projects">[]> {
  const found = OPEN.map((status) =>
    ctx.db
      .query("projects")
      .withIndex("by_org_status", (q) => q.eq("organizationId", organizationId).eq("status", status))
      .collect(),
  );
  return (await Promise.all(found)).flat();
}

/** Those of a few matters that are the firm's and open, with their names. */
export async function openAmong(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  ids: ReadonlySet<Id<"projects">>,
): Promise<Map<Id<"projects">, string>> {
  const found = await Promise.all([...ids].map((matterId) => ctx.db.get(matterId)));
  const open = found.flatMap((matter) =>
    matter?.organizationId === organizationId && isOpen(matter.status) ? matter : [],
  );
  return new Map(open.map(({ _id, name }) => [_id, name]));
}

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
