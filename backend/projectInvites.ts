/** Invitations of outside guests to a single matter: who may send them, and who may accept. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { mutation, query } from "./_generated/server";
import { currentUser, findRecord, requireRecord, requireUser } from "./access";
import { cleanEmail } from "./lib/emailAddresses";
import { notFound, refuse } from "./lib/errors";
import { isMember, nameOfUser } from "./lib/people";
import { requireVerifiedEmail } from "./lib/verifiedEmail";
import { oneOf } from "./schema/fields";

export const listByMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const invites = await ctx.db
      .query("projectInvites")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matter._id).eq("status", "pending"))
      .collect();
    return invites.map(({ _id, email, role }) => ({ _id, email, role }));
  },
});

export const listMyPending = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    // Their names alone may give a client away.
    if (!user?.isEmailVerified) return [];
    const invites = await ctx.db
      .query("projectInvites")
      .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
      .collect();
    const shown = await Promise.all(
      invites.map(async ({ _id, inviterUserId, matterId }) => {
        const matter = await ctx.db.get(matterId);
        const firm = matter && (await ctx.db.get(matter.organizationId));
        if (!firm || matter.status === "deleted") return [];
        const inviterName = (await nameOfUser(ctx, inviterUserId)) ?? "";
        return [{ _id, inviterName, matterName: matter.name, firmName: firm.name }];
      }),
    );
    return shown.flat();
  },
});

export const create = mutation({
  args: { matterId: v.id("projects"), email: v.string(), role: oneOf("viewer", "member") },
  handler: async (ctx, { matterId, role, ...args }) => {
    const matter = await requireRecord(ctx, "write", matterId);
    const user = await requireUser(ctx);
    const email = cleanEmail(args.email);
    const pending = await ctx.db
      .query("projectInvites")
      .withIndex("by_email_status", (q) => q.eq("email", email).eq("status", "pending"))
      .collect();
    if (pending.some((invite) => invite.matterId === matterId)) {
      return refuse("ALREADY_THERE", "This person has already been invited to the matter.");
    }
    const known = await ctx.db
      .query("users")
      .withIndex("by_email", (q) => q.eq("email", email))
      .collect();
    for (const { _id: userId } of known) {
      const guest = await ctx.db
        .query("projectMembers")
        .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", userId))
        .first();
      if (guest) return refuse("ALREADY_THERE", "This person is already a guest on the matter.");
      if (await isMember(ctx, matter.organizationId, userId)) {
        return refuse("ALREADY_THERE", "This person belongs to the firm. Add them to the matter's team instead.");
      }
    }
    const inviteId = await ctx.db.insert("projectInvites", {
      matterId,
      email,
      role,
      inviterUserId: user._id,
      status: "pending",
    });
    await ctx.scheduler.runAfter(0, internal.mail.deliver, { about: { kind: "matter invitation", id: inviteId } });
  },
});

export const revoke = mutation({
  args: { inviteId: v.id("projectInvites") },
  handler: async (ctx, { inviteId }) => {
    const invite = await requireRecord(ctx, "write", inviteId);
    if (invite.status === "pending") await ctx.db.patch(inviteId, { status: "revoked" });
  },
});

export const acceptOwn = mutation({
  args: { inviteId: v.id("projectInvites") },
  handler: async (ctx, { inviteId }) => {
    const user = await requireUser(ctx);
    const invite = await ctx.db.get(inviteId);
    if (invite?.email !== user.email) return notFound("This invitation is no longer there.");
    if (invite.status === "accepted") return;
    if (invite.status !== "pending") return notFound("This invitation has been withdrawn.");
    requireVerifiedEmail(user);
    const { matterId, role } = invite;
    const matter = await ctx.db.get(matterId);
    if (!matter || matter.status === "deleted") return notFound("This matter is no longer there.");
    await ctx.db.patch(inviteId, { status: "accepted" });
    const guest = await ctx.db
      .query("projectMembers")
      .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", user._id))
      .first();
    if (!guest) await ctx.db.insert("projectMembers", { matterId, userId: user._id, role });
  },
});
