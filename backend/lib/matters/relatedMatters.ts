/** Which other matters' files may be read along: linked ones and pools, across clients only after a conflict review. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { currentUser, findRecord, isOfFirm, matterAccess } from "../../access";
import { nameForCheck } from "../conflicts/conflictHits";
import { invalid, refuse } from "../errors";
import { audit } from "../writeAudit";

type Matter = Doc<"projects">;
type Association = Doc<"matterAssociations">;
type Pool = Doc<"matterPools">;

export type RelatedMatter = { matter: Matter; relation: "pool" | Association["type"] };

/** Matters without a client belong to nobody else's. */
const clientKey = (matter: Matter) => matter.clientPartyId ?? `none:${matter._id}`;

export const spansClients = (matters: readonly Matter[]) => new Set(matters.map(clientKey)).size > 1;

/** Files of one client may be read for another only after somebody has looked at the conflict. */
export const sharesFiles = (link: { shareCorpus?: boolean; conflictReviewed: boolean }, matters: readonly Matter[]) =>
  link.shareCorpus !== false && (!spansClients(matters) || link.conflictReviewed);

export async function associationsOf(ctx: QueryCtx, matterId: Id<"projects">): Promise<Association[]> {
  const from = await ctx.db
    .query("matterAssociations")
    .withIndex("by_from", (q) => q.eq("fromMatterId", matterId))
    .collect();
  const to = await ctx.db
    .query("matterAssociations")
    .withIndex("by_to", (q) => q.eq("toMatterId", matterId))
    .collect();
  return [...from, ...to].sort((a, b) => a._creationTime - b._creationTime);
}

const poolsOfFirm = (ctx: QueryCtx, { organizationId }: Matter): Promise<Pool[]> =>
  ctx.db
    .query("matterPools")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .collect();

export const poolsOf = async (ctx: QueryCtx, matter: Matter): Promise<Pool[]> =>
  (await poolsOfFirm(ctx, matter)).filter((pool) => pool.memberIds.includes(matter._id));

const MOST_POOLS = 20;

/** All of the firm's pools are read for each of its matters, so a matter may be in few of them. */
export async function refuseMorePools(ctx: MutationCtx, added: readonly Matter[]): Promise<void> {
  const pools = added[0] ? await poolsOfFirm(ctx, added[0]) : [];
  for (const { _id, name } of added) {
    if (pools.filter(({ memberIds }) => memberIds.includes(_id)).length >= MOST_POOLS)
      invalid(`“${name}” is in ${MOST_POOLS} pools already. Take it out of one of them first.`);
  }
}

/**
 * Who joins matters, or answers for a conflict between them, works on each: what Tolvo reads of one for somebody who may
 * open both it writes into the chats of the other, for everybody there.
 */
export async function requireEachSide(ctx: MutationCtx, matters: readonly Matter[]): Promise<void> {
  for (const matter of matters) {
    if (await findRecord(ctx, "write", "projects", matter._id)) continue;
    const where = await nameForCheck(ctx, matter);
    refuse("FORBIDDEN", `This joins the files of ${where}. Ask somebody who works on all of these matters to do it.`);
  }
}

/** Each matter's log says who did it, also to people who work on that one alone. */
export async function logJoins(
  ctx: MutationCtx,
  action: "matter.joined" | "matter.parted",
  ids: readonly Id<"projects">[],
): Promise<void> {
  for (const matterId of ids) await audit(ctx, { action, matterId });
}

/** To be called when the matter gets another client: whoever looked at a conflict looked at one with the former. */
export async function forgetReviews(ctx: MutationCtx, matter: Matter): Promise<void> {
  for (const { _id, conflictReviewed } of [
    ...(await associationsOf(ctx, matter._id)),
    ...(await poolsOf(ctx, matter)),
  ]) {
    if (conflictReviewed) await ctx.db.patch(_id, { conflictReviewed: false });
  }
}

/**
 * To be called when somebody comes to stand against the client of these matters, which are of one firm: they may be the
 * client of a matter that one of them is joined to.
 */
export async function forgetReviewsWith(
  ctx: MutationCtx,
  matterIds: readonly Id<"projects">[],
  opponentId: Id<"parties">,
): Promise<void> {
  const ofOpponent = ctx.db.query("projects").withIndex("by_client", (q) => q.eq("clientPartyId", opponentId));
  const theirs = matterIds.length > 0 && (await ofOpponent.first());
  if (!theirs) return;
  const links = await Promise.all(matterIds.map((id) => associationsOf(ctx, id)));
  const pools = (await poolsOfFirm(ctx, theirs)).filter(({ memberIds }) =>
    memberIds.some((id) => matterIds.includes(id)),
  );
  for (const join of [...links.flat(), ...pools]) {
    if (!join.conflictReviewed) continue;
    const ids = "memberIds" in join ? join.memberIds : [join.fromMatterId, join.toMatterId];
    // Deleted ones, too: they come back with what they are joined to.
    const matters = await Promise.all(ids.map((id) => ctx.db.get(id)));
    if (matters.some((other) => other?.clientPartyId === opponentId))
      await ctx.db.patch(join._id, { conflictReviewed: false });
  }
}

/**
 * The matters whose names the caller may read in the links of this one. The firm's own people see them all, though they
 * may not open each; a guest of one matter, or support staff let into it alone, learn nothing of the others.
 */
export async function namedMatters(
  ctx: QueryCtx,
  matter: Matter,
  others: readonly Matter[],
): Promise<(Matter & { mayOpen: boolean })[]> {
  const user = await currentUser(ctx);
  const seesAll = await isOfFirm(ctx, matter.organizationId);
  const named = await Promise.all(
    others.map(async (other) => ({ ...other, mayOpen: (await matterAccess(ctx, other, user)) !== null })),
  );
  return named.filter(({ mayOpen }) => mayOpen || seesAll);
}

/** The matters of a pool or link that are still there. */
export async function livingMatters(ctx: QueryCtx, ids: readonly Id<"projects">[]): Promise<Matter[]> {
  const matters = await Promise.all(ids.map((id) => ctx.db.get(id)));
  return matters.filter((matter) => matter !== null && matter.status !== "deleted") as Matter[];
}

/** Every matter whose files may be read along with this one's, as far as the caller may read it. */
export async function relatedMatters(ctx: QueryCtx, matter: Matter): Promise<RelatedMatter[]> {
  const found = new Map<string, RelatedMatter>();
  const note = (other: Matter, relation: RelatedMatter["relation"]) => {
    if (other._id !== matter._id && !found.has(other._id)) found.set(other._id, { matter: other, relation });
  };
  for (const association of await associationsOf(ctx, matter._id)) {
    const both = await livingMatters(ctx, [association.fromMatterId, association.toMatterId]);
    if (both.length === 2 && sharesFiles(association, both)) for (const other of both) note(other, association.type);
  }
  for (const pool of await poolsOf(ctx, matter)) {
    const members = await livingMatters(ctx, pool.memberIds);
    if (sharesFiles(pool, members)) for (const other of members) note(other, "pool");
  }
  const user = await currentUser(ctx);
  const readable = await Promise.all(
    [...found.values()].map(async (related) => ((await matterAccess(ctx, related.matter, user)) ? [related] : [])),
  );
  return readable.flat();
}
