/** What was drafted on the caller's open matters. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import type { Scope } from "./callersMatters";
import { countDrafts, isDraft } from "./counts";

/** Drafts on closed matters are passed over, as far back as one transaction can read. */
const MOST_PARTS = 4;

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
  let before = Infinity;
  for (let part = 0; part < MOST_PARTS && newest.length < count; part++) {
    const papers = await ctx.db
      .query("documents")
      .withIndex("by_org_source", (q) =>
        q.eq("organizationId", firm).eq("source", "generated").lt("_creationTime", before),
      )
      .order("desc")
      .take(count);
    newest.push(...(await onOpenMatters(papers.filter(isDraft))));
    if (papers.length < count) break;
    before = papers.at(-1)?._creationTime ?? 0;
  }
  return newest.slice(0, count);
}
