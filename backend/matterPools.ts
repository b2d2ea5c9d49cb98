/** Pools of matters that share their files; across clients only after somebody has reviewed the conflict. */
import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, query } from "./_generated/server";
import { currentUser, findOrg, findRecord, forbid, isOfFirm, matterAccess, requireRecord } from "./access";
import { invalid, notFound } from "./lib/errors";
import {
  livingMatters,
  logJoins,
  namedMatters,
  poolsOf,
  refuseMorePools,
  requireEachSide,
  sharesFiles,
  spansClients,
} from "./lib/matters/relatedMatters";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { audit } from "./lib/writeAudit";
import { maybeText } from "./schema/fields";

export const listForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    // The firm's people see a pool even when none of its other matters can be named to them.
    const seesAll = await isOfFirm(ctx, matter.organizationId);
    // Each pool answers with a list of one row or none, and `flat` below removes the empty ones.
    const pools = await Promise.all(
      (await poolsOf(ctx, matter)).map(async (pool) => {
        const members = await livingMatters(ctx, pool.memberIds);
        const others = members.filter((member) => member._id !== matter._id);
        const named = await namedMatters(ctx, matter, others);
        // Its name may tell of matters that are closed to outsiders, also of deleted ones.
        if (!seesAll && named.length === 0) return [];
        // `members` lists only the other matters that may be named, while `crossClient` and
        // `corpusActive` are worked out from all living members, this matter included. The two can
        // therefore differ from what the visible names suggest.
        return [
          {
            poolId: pool._id,
            name: pool.name,
            members: named.map(({ _id, name, status, mayOpen }) => ({ _id, name, status, mayOpen })),
            crossClient: spansClients(members),
            conflictReviewed: pool.conflictReviewed,
            corpusActive: sharesFiles(pool, members),
          },
        ];
      }),
    );
    return pools.flat();
  },
});

export const listAccessible = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const user = firm && (await currentUser(ctx));
    if (!user) return [];
    const pools = await ctx.db
      .query("matterPools")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .collect();
    const rows = await Promise.all(
      pools.map(async (pool) => {
        const members = await livingMatters(ctx, pool.memberIds);
        const access = await Promise.all(members.map((member) => matterAccess(ctx, member, user)));
        // Access to one living member is enough for the pool to be listed. A pool whose members
        // are all closed to the user, or all deleted, drops out.
        if (!access.some((each) => each !== null)) return [];
        const shown = members.map(({ _id, name, clientPartyId }) => ({ _id, name, clientPartyId }));
        return [{ poolId: pool._id, name: pool.name, members: shown, crossClient: spansClients(members) }];
      }),
    );
    return rows.flat();
  },
});

export const createPool = mutation({
  args: { name: v.string(), matterIds: v.array(v.id("projects")), conflictsReviewed: v.optional(v.literal(true)) },
  handler: async (ctx, { matterIds, name, conflictsReviewed }) => {
    const members = await requireMatters(ctx, matterIds);
    const [first] = members;
    // `requireMatters` has already dropped repeats, so the same matter given twice counts as one
    // and is refused here.
    if (!first || members.length < 2) return invalid("A pool joins at least two matters.");
    if (!name.trim()) return invalid("The pool needs a name.");
    await refuseMorePools(ctx, members);
    // The tick counts only where there is something to review. For a pool of one client it is
    // stored as false, and no review is audited.
    const conflictReviewed = conflictsReviewed === true && spansClients(members);
    const memberIds = members.map((member) => member._id);
    const pool = { organizationId: first.organizationId, name: name.trim(), memberIds, conflictReviewed };
    await ctx.db.insert("matterPools", pool);
    await logJoins(ctx, "matter.joined", memberIds);
    if (conflictReviewed) await auditReview(ctx, members);
  },
});

export const addMatters = mutation({
  args: {
    poolId: v.id("matterPools"),
    matterIds: v.array(v.id("projects")),
    conflictsReviewed: v.optional(v.literal(true)),
  },
  handler: (ctx, { poolId, matterIds, conflictsReviewed }) =>
    changePool(ctx, poolId, { addMatterIds: matterIds, removeMatterIds: [], conflictsReviewed }),
});

export const removeMatter = mutation({
  args: { poolId: v.id("matterPools"), matterId: v.id("projects") },
  handler: async (ctx, { poolId, matterId }) => {
    // `changePool` answers a missing pool with an error. Taking a matter out of a pool that is
    // gone has nothing left to do, so it ends quietly.
    if (!(await ctx.db.get(poolId))) return;
    await changePool(ctx, poolId, { addMatterIds: [], removeMatterIds: [matterId] });
  },
});

export const updatePool = mutation({
  args: {
    poolId: v.id("matterPools"),
    name: maybeText,
    addMatterIds: v.array(v.id("projects")),
    removeMatterIds: v.array(v.id("projects")),
    conflictsReviewed: v.optional(v.literal(true)),
  },
  handler: (ctx, { poolId, ...change }) => changePool(ctx, poolId, change),
});

/**
 * The one place where an existing pool changes, used for adding, removing and renaming alike. It
 * works out the new members first, then whether the conflict review still holds, and writes at the
 * end.
 */
async function changePool(
  ctx: MutationCtx,
  poolId: Id<"matterPools">,
  change: {
    name?: string;
    addMatterIds: Id<"projects">[];
    removeMatterIds: Id<"projects">[];
    conflictsReviewed?: true;
  },
): Promise<void> {
  const pool = await ctx.db.get(poolId);
  if (!pool) return notFound("This pool is no longer there.");
  // Write access to one present member is enough to change the pool. `findRecord` is used because
  // a closed member should count as null here and not end the call.
  const access = await Promise.all(pool.memberIds.map((id) => findRecord(ctx, "write", "projects", id)));
  if (!access.some((matter) => matter !== null)) return forbid("write", await sayIn(ctx, pool.organizationId));
  const added = await requireMatters(ctx, change.addMatterIds);
  // `requireMatters` compares the added matters only with each other, so the firm of the pool
  // itself is checked here.
  if (added.some((matter) => matter.organizationId !== pool.organizationId)) {
    return invalid("A pool holds matters of one firm only.");
  }
  // Matters already in the pool are left out, as naming them again brings them into no further
  // pool.
  await refuseMorePools(
    ctx,
    added.filter(({ _id }) => !pool.memberIds.includes(_id)),
  );
  // Joins first and removes afterwards, so an id in both lists ends up outside. Pool [A, B] with C
  // added and A removed becomes [B, C].
  const memberIds = [...new Set([...pool.memberIds, ...added.map((matter) => matter._id)])].filter(
    (id) => !change.removeMatterIds.includes(id),
  );
  // A pool of one shares nothing. Taking B out of [A, B] leaves [A], so the pool is deleted and
  // the parting is logged for both A and B.
  if (memberIds.length < 2) {
    await ctx.db.delete(poolId);
    return logJoins(ctx, "matter.parted", pool.memberIds);
  }
  const members = await livingMatters(ctx, memberIds);
  // Judged by the members after the change, so a tick counts only if the new set still spans
  // clients.
  const isReviewed = change.conflictsReviewed === true && spansClients(members);
  const newIds = memberIds.filter((id) => !pool.memberIds.includes(id));
  // A matter that comes in anew was not part of what somebody had reviewed.
  const hasNew = newIds.length > 0;
  const isJoined = hasNew || isReviewed;
  // Asked when a matter comes in or a review is given. A mere removal or new name does not need
  // it.
  if (isJoined) await requireEachSide(ctx, members);
  // For a deleted matter nobody was asked: once it is back, its people join it anew.
  const keptIds = isJoined ? members.map((member) => member._id) : memberIds;
  // An earlier review lasts only while nothing new comes in and the pool still spans clients. If
  // the last matter of the second client leaves, this turns false, and bringing one back later
  // needs a new review.
  const conflictReviewed = isReviewed || (pool.conflictReviewed && !hasNew && spansClients(members));
  // A blank name becomes an empty string, which the patch below skips, so the pool keeps the name
  // it has.
  const name = change.name?.trim();
  await ctx.db.patch(poolId, { memberIds: keptIds, conflictReviewed, ...(name && { name }) });
  await logJoins(ctx, "matter.joined", newIds);
  // Compared with what is really kept, so this also covers deleted matters dropped above and not
  // only those the caller asked to remove.
  const goneIds = pool.memberIds.filter((id) => !keptIds.includes(id));
  await logJoins(ctx, "matter.parted", goneIds);
  if (isReviewed) await auditReview(ctx, members);
}

/**
 * Gives each matter once, in the order of its first mention, and needs write access to every one.
 * An empty list passes and gives an empty list, which `changePool` relies on when it only removes
 * or renames.
 */
async function requireMatters(ctx: MutationCtx, ids: Id<"projects">[]): Promise<Doc<"projects">[]> {
  const matters = [];
  for (const id of new Set(ids)) matters.push(await requireRecord(ctx, "write", id));
  if (new Set(matters.map((matter) => matter.organizationId)).size > 1)
    invalid("A pool holds matters of one firm only.");
  return matters;
}

/**
 * Writes one entry per matter, so that the review can be found from each of them and not only from
 * the pool.
 */
async function auditReview(ctx: MutationCtx, members: Doc<"projects">[]): Promise<void> {
  for (const { _id, name } of members) {
    await audit(ctx, { action: "matter.conflict_reviewed", matterId: _id, metadata: { name } });
  }
}
