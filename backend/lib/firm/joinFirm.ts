import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { workingOrg } from "../../access";
import { noteNamesake } from "../namesakes";
import { findMembership, personName } from "../people";
import { closeWaysIn, leaveTeams } from "./leaveFirm";

/**
 * Makes the person an active member, also when they were one before. They work there from now on, unless they do so in
 * another firm already: that one stays in their window, and this one is in its list.
 */
export async function joinFirm(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
  role: Doc<"organizationMembers">["role"],
): Promise<void> {
  const user = await ctx.db.get(userId);
  const placeId = user && (await workingOrg(ctx, user));
  const place = placeId && (await ctx.db.get(placeId));
  const seat = await findMembership(ctx, organizationId, userId);
  if (!seat) await ctx.db.insert("organizationMembers", { organizationId, userId, role, status: "active" });
  else if (seat.status !== "active") {
    await ctx.db.patch(seat._id, { status: "active", role });
    // Whoever left before places ended with a seat may still have some.
    await leaveTeams(ctx, { organizationId, userId, until: Date.now(), byUserId: userId });
  }
  if (!user) return;
  const joined = await findMembership(ctx, organizationId, userId);
  if (joined) await noteNamesake(ctx, joined, personName(user));
  if (!place || place.isPersonal) await ctx.db.patch(userId, { activeOrganizationId: organizationId });
  await finishSetup(ctx, user);
  await closeWaysIn(ctx, { organizationId, userId, answer: "approved" });
}

/** Whoever a firm has let in, be it to one matter, has nothing left to set up. */
export async function finishSetup(ctx: MutationCtx, user: Doc<"users">): Promise<void> {
  if (!user.onboardingCompletedAt) await ctx.db.patch(user._id, { onboardingCompletedAt: Date.now() });
}
