/** Invitations to join a firm: its admins send them, and they end after 14 days. */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { internalMutation, type QueryCtx, query } from "./_generated/server";
import { currentUser, findOrg, mayInvite, requireOrg, requireRecord, requireUser } from "./access";
import { cleanEmail } from "./lib/emailAddresses";
import { notFound, refuse } from "./lib/errors";
import { invitesShown, MOST_READ } from "./lib/firm/invitesShown";
import { joinFirm } from "./lib/firm/joinFirm";
import { countLetter, requireVerifiedEmail } from "./lib/firm/verifiedEmail";
import { placesAsGuest } from "./lib/guests/mattersAsGuest";
import { mutation } from "./lib/mutation";
import { nameOfActor } from "./lib/namesakes";
import { sayIn } from "./lib/ownWords";
import { isMember } from "./lib/people";
import { audit } from "./lib/writeAudit";
import { oneOf } from "./schema/fields";

/**
 * Carries an invitation from the letter to the seat in the firm. A row starts as pending and
 * finishes as accepted or revoked, but a pending row isn't proof that the invitation still holds.
 * firmOfInvite decides that at the moment of asking, and the lists, a new invitation and the
 * acceptance all go through it. The timer that runs expire only brings the stored status into line
 * afterwards.
 */
const LIFETIME_MS = 14 * DAY_MS;

type Invite = Doc<"teamInvites">;

/** The firm to which an invitation still leads: not once its sender could no longer send it. */
export async function firmOfInvite(
  ctx: QueryCtx,
  { status, expiresAt, organizationId, inviterUserId }: Invite,
): Promise<Doc<"organizations"> | null> {
  // The firm is read only for a pending invitation whose time isn't over; at the exact moment of
  // expiresAt it already is.
  const firm = status === "pending" && expiresAt > Date.now() ? await ctx.db.get(organizationId) : null;
  // The sender's right is checked afresh each time, so invitations stop working when an admin
  // loses that role, without their rows being touched.
  return firm && (await mayInvite(ctx, inviterUserId, "orgAdmin", firm)) ? firm : null;
}

export const listByOrg = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    const invites = await ctx.db
      .query("teamInvites")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .order("desc")
      .take(1000);
    // A query can't write, so "revoked" is put only into the answer while the row stays pending.
    // Accepted and revoked invitations go out as stored.
    const isOver = async (invite: Invite) => invite.status === "pending" && !(await firmOfInvite(ctx, invite));
    return Promise.all(
      invites.map(async (invite) => ((await isOver(invite)) ? { ...invite, status: "revoked" as const } : invite)),
    );
  },
});

export const listMyPending = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    if (!user) return [];
    // The address comes from the signed-in account and not from an argument, so nobody can list
    // the invitations of others.
    const invites = await ctx.db
      .query("teamInvites")
      .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
      .order("desc")
      .take(MOST_READ);
    // Invitations that no longer lead to a firm become empty arrays, which flat() removes. isGuest
    // tells whether the reader already has a place as a guest in that firm.
    const shown = await Promise.all(
      invitesShown(invites).map(async (invite) => {
        const firm = await firmOfInvite(ctx, invite);
        const { _id, role, inviterUserId } = invite;
        return firm
          ? {
              _id,
              role,
              inviterName: await nameOfActor(ctx, { actorUserId: inviterUserId, organizationId: firm._id }),
              // Anybody can call their firm like the one that the reader waits for.
              inviterEmail: (await ctx.db.get(inviterUserId))?.email ?? "",
              firmName: firm.name,
              edition: firm.edition,
              isGuest: (await placesAsGuest(ctx, user._id, firm._id)).length > 0,
            }
          : [];
      }),
    );
    return shown.flat();
  },
});

export const create = mutation({
  args: { organizationId: v.id("organizations"), email: v.string(), role: oneOf("member", "admin") },
  handler: async (ctx, { organizationId, role, ...args }) => {
    const firm = await requireOrg(ctx, "orgAdmin", organizationId);
    // What the invited person does there would be the inviter's to read.
    if (firm.isPersonal)
      return refuse("FORBIDDEN", "People are invited into a firm, not into somebody's own workspace.");
    const user = await requireUser(ctx);
    await countLetter(ctx, user);
    // The cleaned address is used for both searches and for the new row, so all of them compare
    // the same spelling.
    const email = cleanEmail(args.email);
    // Not by the address: other firms may have invited it thousands of times.
    const pending = await ctx.db
      .query("teamInvites")
      .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
      .filter((q) => q.and(q.eq(q.field("email"), email), q.eq(q.field("status"), "pending")))
      .collect();
    // One invitation that still holds is enough to refuse. Those that have lapsed but still say
    // pending are revoked on the way, so the new one is the only pending invitation for this
    // address in the firm.
    for (const invite of pending) {
      if (await firmOfInvite(ctx, invite)) return refuse("ALREADY_THERE", "This person has already been invited.");
      await ctx.db.patch(invite._id, { status: "revoked" });
    }
    // The code allows for several accounts with one address, and a seat held by any one of them
    // stops the invitation.
    const known = await ctx.db
      .query("users")
      .withIndex("by_email", (q) => q.eq("email", email))
      .collect();
    for (const { _id: userId } of known) {
      if (await isMember(ctx, organizationId, userId)) {
        return refuse(
          "ALREADY_THERE",
          (await sayIn(ctx, organizationId))("This person is already a member of the firm."),
        );
      }
    }
    // The same moment goes into the row and the timer, so firmOfInvite already turns the
    // invitation down when expire comes to run, even if it runs late.
    const expiresAt = Date.now() + LIFETIME_MS;
    const inviteId = await ctx.db.insert("teamInvites", {
      organizationId,
      email,
      role,
      expiresAt,
      inviterUserId: user._id,
      status: "pending",
    });
    await audit(ctx, { action: "member.invite", organizationId, metadata: { email, role } });
    await ctx.scheduler.runAt(expiresAt, internal.teamInvites.expire, { inviteId });
    // The letter is scheduled within the mutation, so it goes out only once the row is committed
    // and can be found by its id.
    await ctx.scheduler.runAfter(0, internal.mail.deliver, { about: { kind: "team invitation", id: inviteId } });
  },
});

export const revoke = mutation({
  args: { inviteId: v.id("teamInvites") },
  handler: async (ctx, { inviteId }) => {
    const { status, organizationId, email } = await requireRecord(ctx, "orgAdmin", inviteId);
    // An accepted invitation can't be withdrawn here: the person has joined by then, and this
    // mutation doesn't touch seats. Repeating a revoke adds no second log entry.
    if (status !== "pending") return;
    await ctx.db.patch(inviteId, { status: "revoked" });
    await audit(ctx, { action: "member.uninvite", organizationId, metadata: { email } });
  },
});

export const acceptOwn = mutation({
  args: { inviteId: v.id("teamInvites") },
  handler: async (ctx, { inviteId }) => {
    const user = await requireUser(ctx);
    const invite = await ctx.db.get(inviteId);
    // An invitation for another address gets the same answer as one that doesn't exist, so the
    // caller can't tell which it is.
    if (invite?.email !== user.email) return notFound("This invitation is no longer there.");
    // Has to come before firmOfInvite, which counts everything but pending as over: a second click
    // would otherwise be told that the invitation has ended.
    if (invite.status === "accepted") return;
    if (!(await firmOfInvite(ctx, invite))) {
      return notFound(
        (await sayIn(ctx, invite.organizationId))("This invitation has ended. Ask the firm for a new one."),
      );
    }
    // The address is all that ties the invitation to this account, so it must be verified before
    // anything is written.
    requireVerifiedEmail(user);
    await ctx.db.patch(inviteId, { status: "accepted" });
    const { organizationId, role, email } = invite;
    // The role is the one written into the invitation, not something the caller can pass. The
    // status, the seat and the log entry are committed together or not at all.
    await joinFirm(ctx, organizationId, user._id, role);
    await audit(ctx, { action: "member.join", organizationId, metadata: { email, role } });
  },
});

export const expire = internalMutation({
  args: { inviteId: v.id("teamInvites") },
  handler: async (ctx, { inviteId }) => {
    const invite = await ctx.db.get(inviteId);
    // The timer isn't cancelled on acceptance or revoke, so it leaves any status but pending
    // alone. An invitation that ran out is stored as revoked, the same as one withdrawn by an
    // admin.
    if (invite?.status === "pending") await ctx.db.patch(inviteId, { status: "revoked" });
  },
});
