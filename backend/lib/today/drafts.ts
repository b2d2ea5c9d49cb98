/** What was drafted on the caller's open matters. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { Scope } from "./callersMatters";
import { countDrafts, isDraft } from "./counts";

export async function draftCountOf(ctx: QueryCtx, { wholeFirmId, matters }: Scope): Promise<number> {
  return (await draftsOn(ctx, matters)).length + (wholeFirmId ? await countDrafts(ctx, wholeFirmId) : 0);
}

/** The newest first. */
export async function newestDrafts(ctx: QueryCtx, scope: Scope, count: number): Promise<Doc<"documents">[]> {
  const found = await draftsOn(ctx, scope.matters);
  if (scope.wholeFirmId) found.push(...(await newestOfFirm(ctx, scope, scope.wholeFirmId, count)));
  return found.sort((a, b) => b._creationTime - a._creationTime).slice(0, count);
}

async function draftsOn(ctx: QueryCtx, matters: Doc<"projects">[]): Promise<Doc<"documents">[]> {
  const found = matters.map(({ _id: matterId }) =>
    ctx.db
      .query("documents")
      .withIndex("by_matter_source", (q) => q.eq("matterId", matterId).eq("source", "generated"))
      .collect(),
  );
  return (await Promise.all(found)).flat().filter(isDraft);
}

async function newestOfFirm(
  ctx: QueryCtx,
  { onOpenMatters }: Scope,
  firm: Id<"organizations">,
  count: number,
): Promise<Doc<"documents">[]> {
  const newest: Doc<"documents">[] = [];
  const papers = ctx.db
    .query("documents")
    .withIndex("by_org_source", (q) => q.eq("organizationId", firm).eq("source", "generated"))
    .order("desc");
  for await (const paper of papers) {
    if (isDraft(paper)) newest.push(...(await onOpenMatters([paper])));
    if (newest.length === count) break;
  }
  return newest;
}
