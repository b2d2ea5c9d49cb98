/** What was drafted on the caller's open matters. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { createReadable } from "../../access";
import { createRowReader } from "../rowsWithRoom";
import type { Scope } from "./callersMatters";
import { countDrafts, isDraft } from "./counts";
import { activityOfMatter } from "./matters";

/** Drafts on closed matters are passed over, as far back as one transaction can read. */
const MOST_PARTS = 4;
const MOST_MATTERS = 2000;
const MOST_DRAFTS = 3000;
const MATTERS_AT_ONCE = 100;
/** In bytes: Today has to open however many long drafts somebody has put into a matter. */
const ROOM_FOR_OWN = 4_000_000;
const ROOM_FOR_SHARED = 1_000_000;

export async function draftCountOf(ctx: QueryCtx, scope: Scope): Promise<number> {
  const { wholeFirmId, readOpen } = scope;
  return (await draftsOn(ctx, scope)).length + (wholeFirmId ? await countDrafts(ctx, wholeFirmId, readOpen) : 0);
}

/** The newest first. */
export async function newestDrafts(ctx: QueryCtx, scope: Scope, count: number): Promise<Doc<"documents">[]> {
  const found = await draftsOn(ctx, scope);
  if (scope.wholeFirmId) found.push(...(await newestOfFirm(ctx, scope, scope.wholeFirmId, count)));
  return found.sort((a, b) => b._creationTime - a._creationTime).slice(0, count);
}

/** Somebody who leads a whole firm's matters is told of the drafts on those last worked on, as many as can be read. */
async function draftsOn(ctx: QueryCtx, { matters, asGuest, shared }: Scope): Promise<Doc<"documents">[]> {
  const draftsOf = ({ _id: matterId }: Doc<"projects">) =>
    ctx.db
      .query("documents")
      .withIndex("by_matter_source", (q) => q.eq("matterId", matterId).eq("source", "generated"));
  const latest = matters
    .filter((matter) => !shared.includes(matter))
    .sort((a, b) => activityOfMatter(b) - activityOfMatter(a))
    .slice(0, MOST_MATTERS);
  const found: Doc<"documents">[] = [];
  const readOwn = createRowReader(ROOM_FOR_OWN);
  for (let from = 0; from < latest.length && found.length < MOST_DRAFTS; from += MATTERS_AT_ONCE) {
    const some = latest.slice(from, from + MATTERS_AT_ONCE);
    const ofSome = some.map((matter) => readOwn(draftsOf(matter).order("desc"), MOST_DRAFTS));
    found.push(...(await Promise.all(ofSome)).flat().filter(isDraft));
  }
  const read = createRowReader(ROOM_FOR_SHARED);
  for (const matter of shared) found.push(...(await read(draftsOf(matter).order("desc"))).filter(isDraft));
  if (asGuest.length === 0) return found;
  const checks = await Promise.all(asGuest.map((matter) => createReadable(ctx, matter)));
  return found.filter(({ _id }) => checks.every((isReadable) => isReadable(_id)));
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
