/** Ends what lets somebody into a firm and its matters besides a seat, when they leave it and when they join it. */
import { internal } from "../_generated/api";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { activeGrants } from "../access";
import { placesAsGuest } from "./guests/mattersAsGuest";
import { nameOfUser } from "./people";
import { audit } from "./writeAudit";

type Answer = "approved" | "declined";

/**
 * Ends a person's places as a guest of the firm's matters, takes back invitations that nobody has answered, and answers
 * their own request to join. Whoever joins gets a place on a team instead, which ends when somebody takes them off it.
 */
export async function closeWaysIn(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  user: Doc<"users">,
  answer: Answer,
): Promise<void> {
  for (const { placeId, matter } of await placesAsGuest(ctx, user._id, organizationId)) {
    await ctx.db.delete(placeId);
    // The matter's team reads there that they have to take the person on.
    if (answer === "approved")
      await audit(ctx, { action: "matter_guest.join_firm", matterId: matter._id, actorUserId: user._id });
  }

  const isOfFirm = async (matterId: Id<"projects">) => (await ctx.db.get(matterId))?.organizationId === organizationId;
  const toMatters = await ctx.db
    .query("projectInvites")
    .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
    .collect();
  for (const { _id, matterId } of toMatters)
    if (await isOfFirm(matterId)) await ctx.db.patch(_id, { status: "revoked" });

  const toFirm = await ctx.db
    .query("teamInvites")
    .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
    .collect();
  for (const invite of toFirm) {
    if (invite.organizationId === organizationId) await ctx.db.patch(invite._id, { status: "revoked" });
  }
  const requests = await ctx.db
    .query("joinRequests")
    .withIndex("by_user_status", (q) => q.eq("userId", user._id).eq("status", "open"))
    .collect();
  for (const request of requests) {
    if (request.organizationId === organizationId) await ctx.db.patch(request._id, { status: answer });
  }
  await endSupport(ctx, organizationId, user._id);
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
};

/**
 * Ends a person's places on the firm's matters: let in again, they begin without any. Whoever brought the firm's old
 * cases in leads thousands, which takes several steps.
 */
export async function leaveTeams(ctx: MutationCtx, leaving: Leaving): Promise<void> {
  const { organizationId, userId, until, byUserId: actorUserId } = leaving;
  const name = await nameOfUser(ctx, userId);
  const places = ctx.db
    .query("matterTeam")
    .withIndex("by_user", (q) => q.eq("userId", userId).lte("_creationTime", until));
  let ended = 0;
  for await (const { _id, matterId, role, organizationId: firmId } of places) {
    // Right after an update a place may not name its firm yet.
    if ((firmId ?? (await ctx.db.get(matterId))?.organizationId) !== organizationId) continue;
    if (ended++ === AT_ONCE) {
      await ctx.scheduler.runAfter(0, internal.organizationMembers.leaveMore, leaving);
      return;
    }
    await ctx.db.delete(_id);
    const metadata = { role, name, via: "left_firm" };
    await audit(ctx, { action: "matter_team.unassign", organizationId, matterId, actorUserId, metadata });
  }
}
