/** The outside guests of a matter; the firm's own people can remove them. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findRecord, requireRecord } from "./access";
import { guestsOf } from "./lib/guests/mattersAsGuest";
import { mutation } from "./lib/mutation";
import { nameOfUser, personName } from "./lib/people";
import { audit } from "./lib/writeAudit";

export const listByMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    return Promise.all(
      (await guestsOf(ctx, matter)).map(async ({ _id, userId, role }) => {
        // A guest whose account is gone is still listed, without a name and with an empty address,
        // so that the row can be removed.
        const user = await ctx.db.get(userId);
        return { _id, userId, role, name: user ? personName(user) : undefined, email: user?.email ?? "" };
      }),
    );
  },
});

/**
 * Takes the person off the matter and closes the way back in. The second half also runs when no
 * guest row was found, so it revokes the pending invitation of somebody who never accepted.
 */
export const remove = mutation({
  args: { matterId: v.id("projects"), targetUserId: v.id("users") },
  handler: async (ctx, { matterId, targetUserId }) => {
    await requireRecord(ctx, "write", matterId);
    const guest = ctx.db
      .query("projectMembers")
      .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", targetUserId));
    // Deletes every row for this pair, should there be more than one, with an audit entry for
    // each. Without a row nothing is audited.
    for await (const row of guest) {
      await ctx.db.delete(row._id);
      const metadata = { name: await nameOfUser(ctx, targetUserId) };
      await audit(ctx, { action: "matter_guest.remove", matterId, metadata });
    }
    // Somebody who was invited under two addresses, and has the other one by now, would let themselves in again.
    const email = (await ctx.db.get(targetUserId))?.email ?? "";
    const open = ctx.db
      .query("projectInvites")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matterId).eq("status", "pending"));
    for (const invite of await open.collect()) {
      // Compares with the address that the account has now. Pending invitations to other people on
      // the matter stay.
      if (invite.email === email) await ctx.db.patch(invite._id, { status: "revoked" });
    }
  },
});
