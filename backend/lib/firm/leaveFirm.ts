/** Ends what lets somebody into a firm and its matters besides a seat, when they leave it and when they join it. */
import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { activeGrants } from "../../access";
import { FEW } from "../fewRows";
import { nameOfUser } from "../people";
import { audit } from "../writeAudit";

type Answer = "approved" | "declined";

export type Closing = {
  organizationId: Id<"organizations">;
  userId: Id<"users">;
  answer: Answer;
  /** What is older has been looked at. */
  after?: number | undefined;
};

/**
 * Ends a person's places as a guest of the firm's matters, takes back invitations that nobody has answered, and answers
 * their own request to join. Whoever joins gets a place on a team instead, which ends when somebody takes them off it.
 *
 * It takes several steps where others have let the person in, or invited them, thousands of times: nobody can keep a
 * firm from ending somebody's access.
 */
export async function closeWaysIn(ctx: MutationCtx, closing: Closing): Promise<void> {
  const { organizationId, userId, answer, after = 0 } = closing;
  const user = await ctx.db.get(userId);
  if (!user) return;
  const places = await ctx.db
    .query("projectMembers")
    .withIndex("by_user", (q) => q.eq("userId", userId).gt("_creationTime", after))
    .take(FEW);
  const isFirmsMatter = async (matterId: Id<"projects">) =>
    (await ctx.db.get(matterId))?.organizationId === organizationId;
  for (const { _id, matterId } of places) {
    if (!(await isFirmsMatter(matterId))) continue;
    await ctx.db.delete(_id);
    // The matter's team reads there that they have to take the person on.
    if (answer === "approved") await audit(ctx, { action: "matter_guest.join_firm", matterId, actorUserId: userId });
  }

  const toMatters = await ctx.db
    .query("projectInvites")
    .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending").gt("_creationTime", after))
    .take(FEW);
  for (const { _id, matterId } of toMatters)
    if (await isFirmsMatter(matterId)) await ctx.db.patch(_id, { status: "revoked" });

  const toFirm = await ctx.db
    .query("teamInvites")
    .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending").gt("_creationTime", after))
    .take(FEW);
  for (const invite of toFirm) {
    if (invite.organizationId === organizationId) await ctx.db.patch(invite._id, { status: "revoked" });
  }
  const requests = await ctx.db
    .query("joinRequests")
    .withIndex("by_user_status", (q) => q.eq("userId", userId).eq("status", "open").gt("_creationTime", after))
    .take(FEW);
  for (const request of requests) {
    if (request.organizationId === organizationId) await ctx.db.patch(request._id, { status: answer });
  }
  await endSupport(ctx, organizationId, userId);
  const unfinished = [places, toMatters, toFirm, requests].filter(({ length }) => length === FEW);
  if (unfinished.length === 0) return;
  const next = Math.min(...unfinished.map((rows) => rows.at(-1)?._creationTime ?? 0));
  await ctx.scheduler.runAfter(0, internal.organizationMembers.closeMore, { ...closing, after: next });
}

/** Somebody of the product's staff may have been let in more than once: who ends their access means all of it. */
export async function endSupport(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  staffUserId: Id<"users">,
): Promise<void> {
  for (const grant of await activeGrants(ctx, staffUserId)) {
    if (grant.organizationId === organizationId) await ctx.db.patch(grant._id, { status: "ended" });
  }
}

const AT_ONCE = 1000;

export type Leaving = {
  organizationId: Id<"organizations">;
  userId: Id<"users">;
  /** Places that they get after this are new ones. */
  until: number;
  byUserId: Id<"users">;
  /** What is older has been looked at. */
  after?: number | undefined;
};

/**
 * Ends a person's places on the firm's matters: let in again, they begin without any. Whoever brought the firm's old
 * cases in leads thousands, which takes several steps.
 */
export async function leaveTeams(ctx: MutationCtx, leaving: Leaving): Promise<void> {
  const { organizationId, userId, until, byUserId: actorUserId, after = 0 } = leaving;
  const name = await nameOfUser(ctx, userId);
  const places = await ctx.db
    .query("matterTeam")
    .withIndex("by_user", (q) => q.eq("userId", userId).gt("_creationTime", after).lte("_creationTime", until))
    .take(AT_ONCE);
  for (const { _id, matterId, role, organizationId: firmId } of places) {
    // Right after an update a place may not name its firm yet.
    if ((firmId ?? (await ctx.db.get(matterId))?.organizationId) !== organizationId) continue;
    await ctx.db.delete(_id);
    const metadata = { role, name, via: "left_firm" };
    await audit(ctx, { action: "matter_team.unassign", organizationId, matterId, actorUserId, metadata });
  }
  if (places.length < AT_ONCE) return;
  const next = { ...leaving, after: places.at(-1)?._creationTime };
  await ctx.scheduler.runAfter(0, internal.organizationMembers.leaveMore, next);
}
