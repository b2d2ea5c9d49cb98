/** Invitations of outside guests to a single matter: who may send them, and who may accept. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { internalMutation, type QueryCtx, query } from "./_generated/server";
import { currentUser, findRecord, mayInvite, requireRecord, requireUser } from "./access";
import { opponentAt } from "./lib/conflicts/opponentAsGuest";
import { cleanEmail } from "./lib/emailAddresses";
import { invalid, notFound, refuse } from "./lib/errors";
import { invitesShown, MOST_READ } from "./lib/firm/invitesShown";
import { finishSetup } from "./lib/firm/joinFirm";
import { countLetter, requireVerifiedEmail } from "./lib/firm/verifiedEmail";
import { mutation } from "./lib/mutation";
import { nameOfActor } from "./lib/namesakes";
import { sayIn } from "./lib/ownWords";
import { isMember } from "./lib/people";
import { audit } from "./lib/writeAudit";
import { maybeText, oneOf } from "./schema/fields";

type Invite = Doc<"projectInvites">;

/** The matter to which an invitation still leads: not once its sender could no longer send it, nor to an opponent. */
export async function matterOfInvite(
  ctx: QueryCtx,
  { status, matterId, inviterUserId, email }: Invite,
): Promise<Doc<"projects"> | null> {
  // An invitation that isn't pending gives null without reading the matter. Callers that only need
  // a yes or no rely on null meaning that it leads nowhere.
  const matter = status === "pending" ? await ctx.db.get(matterId) : null;
  // Who stands against the client of an intake isn't known yet.
  if (!matter || matter.status === "deleted" || matter.status === "draft") return null;
  // Asks about the sender, not the caller, and asks anew each time: an invitation stops working
  // once its sender loses the right, with no change to its own row.
  if (!(await mayInvite(ctx, inviterUserId, "write", matter))) return null;
  // The result is turned round: an opponent found means no matter. An opponent entered after the
  // invitation was sent therefore closes it too.
  return (await opponentAt(ctx, matterId, email)) ? null : matter;
}

export const listByMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const invites = await ctx.db
      .query("projectInvites")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matter._id).eq("status", "pending"))
      .collect();
    // Promise.all keeps the order, so open[index] belongs to invites[index]. With [matter, null,
    // matter] the first and third invitations are listed.
    const open = await Promise.all(invites.map((invite) => matterOfInvite(ctx, invite)));
    return invites.filter((_, index) => open[index]).map(({ _id, email, role }) => ({ _id, email, role }));
  },
});

export const listMyPending = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    // Their names alone may give a client away.
    if (!user?.isEmailVerified) return [];
    // Both index fields are fixed, so the order is by creation time. Newest first means that the
    // limit cuts off the oldest.
    const invites = await ctx.db
      .query("projectInvites")
      .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
      .order("desc")
      .take(MOST_READ);
    const shown = await Promise.all(
      invitesShown(invites).map(async (invite) => {
        // Each invitation gives an empty array or an array of one row, and flat() below drops the
        // empty ones. A dead invitation thus vanishes without a gap.
        const matter = await matterOfInvite(ctx, invite);
        const firm = matter && (await ctx.db.get(matter.organizationId));
        if (!firm) return [];
        const inviterName = await nameOfActor(ctx, { actorUserId: invite.inviterUserId, organizationId: firm._id });
        // A sender whose account is gone has no address to show, so the row carries "".
        const inviterEmail = (await ctx.db.get(invite.inviterUserId))?.email ?? "";
        return [{ _id: invite._id, inviterName, inviterEmail, matterName: matter.name, firmName: firm.name }];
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
    // The right to write in the matter, checked above, doesn't settle who may invite, so mayInvite
    // is asked with the same rule that matterOfInvite applies later.
    if (!(await mayInvite(ctx, user._id, "write", matter))) {
      return refuse(
        "FORBIDDEN",
        (await sayIn(ctx, matter.organizationId))("Only the firm's own people let others into a matter."),
      );
    }
    if (matter.status === "draft") invalid("This client is still being taken in. Finish that first.");
    await countLetter(ctx, user);
    // The cleaned address is used for every comparison below and is what gets stored. acceptOwn
    // compares it exactly with the account's address.
    const email = cleanEmail(args.email);
    const opponent = await opponentAt(ctx, matterId, email);
    if (opponent) {
      const { name, email: known } = opponent;
      // The advice to enter an address is given only while the opponent's record has none.
      const otherwise = known ? "" : ` If this is another ${name}, enter the address of the first on their record.`;
      return refuse(
        "CONFLICT",
        `${name} stands on the other side of this matter, and guests read its files.${otherwise}`,
      );
    }
    // Not by the address: other firms may have invited it thousands of times.
    const pending = await ctx.db
      .query("projectInvites")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matterId).eq("status", "pending"))
      .filter((q) => q.eq(q.field("email"), email))
      .collect();
    // One that still leads to the matter stops the new one. A dead one is revoked first, or it
    // could come back to life beside the new row, for instance when its sender regains their
    // rights.
    for (const invite of pending) {
      if (await matterOfInvite(ctx, invite)) {
        return refuse("ALREADY_THERE", "This person has already been invited to the matter.");
      }
      await ctx.db.patch(invite._id, { status: "revoked" });
    }
    const known = await ctx.db
      .query("users")
      .withIndex("by_email", (q) => q.eq("email", email))
      .collect();
    // The query may find more than one account for the address, so each is tested for belonging to
    // the firm and for being a guest already.
    for (const { _id: userId } of known) {
      if (await isMember(ctx, matter.organizationId, userId)) {
        return refuse(
          "ALREADY_THERE",
          (await sayIn(ctx, matter.organizationId))(
            "This person belongs to the firm. Add them to the matter's team instead.",
          ),
        );
      }
      const guest = await ctx.db
        .query("projectMembers")
        .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", userId))
        .first();
      if (guest) return refuse("ALREADY_THERE", "This person is already a guest on the matter.");
    }
    const inviteId = await ctx.db.insert("projectInvites", {
      matterId,
      email,
      role,
      inviterUserId: user._id,
      status: "pending",
    });
    await audit(ctx, { action: "matter_guest.invite", matterId, metadata: { email, role } });
    // Scheduled within the mutation, so the letter goes out only if the row is really saved.
    // Delivery gets just the id.
    await ctx.scheduler.runAfter(0, internal.mail.deliver, { about: { kind: "matter invitation", id: inviteId } });
  },
});

export const revoke = mutation({
  args: { inviteId: v.id("projectInvites") },
  handler: async (ctx, { inviteId }) => {
    const { status, matterId, email } = await requireRecord(ctx, "write", inviteId);
    // An accepted invitation stays as it is: revoking it wouldn't take the guest off the matter,
    // which is the work of remove in projectMembers.ts.
    if (status !== "pending") return;
    await ctx.db.patch(inviteId, { status: "revoked" });
    await audit(ctx, { action: "matter_guest.uninvite", matterId, metadata: { email } });
  },
});

export const acceptOwn = mutation({
  args: { inviteId: v.id("projectInvites") },
  handler: async (ctx, { inviteId }) => {
    const user = await requireUser(ctx);
    const invite = await ctx.db.get(inviteId);
    // A missing invitation and one for another address get the same answer, so the caller can't
    // learn which ids exist.
    if (invite?.email !== user.email) return notFound("This invitation is no longer there.");
    // A second click ends quietly here. It must come before matterOfInvite, which gives null for
    // anything not pending and would report the invitation as ended.
    if (invite.status === "accepted") return;
    requireVerifiedEmail(user);
    const { matterId, role } = invite;
    if (!(await matterOfInvite(ctx, invite))) {
      // The matter itself may be gone, so the firm for the wording can be undefined.
      const say = await sayIn(ctx, (await ctx.db.get(matterId))?.organizationId);
      return notFound(say("This invitation has ended. Ask the firm for a new one."));
    }
    await ctx.db.patch(inviteId, { status: "accepted" });
    await finishSetup(ctx, user);
    const guest = await ctx.db
      .query("projectMembers")
      .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", user._id))
      .first();
    // Somebody who is already a guest keeps their row and role: a viewer who accepts an invitation
    // as member stays a viewer. The invitation is used up all the same, and no joining is audited.
    if (guest) return;
    await ctx.db.insert("projectMembers", { matterId, userId: user._id, role });
    await audit(ctx, { action: "matter_guest.join", matterId, metadata: { email: invite.email, role } });
  },
});

/**
 * Each pending invitation costs several reads in matterOfInvite, and one Convex transaction may
 * read only so much, hence the small pages.
 */
const AT_ONCE = 50;

/**
 * Every night: an invitation that leads nowhere ends for good. The firm doesn't see it any more, and its sender may be
 * put on the matter again long after everybody has forgotten it.
 */
export const endDead = internalMutation({
  args: { cursor: maybeText },
  handler: async (ctx, { cursor = null }) => {
    // Goes through the whole table, whatever the status. Patching a row doesn't move it in
    // creation order, so the cursor stays valid while rows are revoked.
    const found = await ctx.db.query("projectInvites").paginate({ cursor, numItems: AT_ONCE });
    for (const invite of found.page) {
      if (invite.status !== "pending" || (await matterOfInvite(ctx, invite))) continue;
      // A deleted matter comes back with everybody who was invited to it.
      const isDeleted = (await ctx.db.get(invite.matterId))?.status === "deleted";
      if (!isDeleted) await ctx.db.patch(invite._id, { status: "revoked" });
    }
    if (found.isDone) return;
    // Each run hands its cursor to the next until the table is done: 120 invitations take runs of
    // 50, 50 and 20.
    await ctx.scheduler.runAfter(0, internal.projectInvites.endDead, { cursor: found.continueCursor });
  },
});
