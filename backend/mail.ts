import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalAction, internalQuery } from "./_generated/server";
import { nameOfUser } from "./lib/people";
import { services } from "./lib/services";

type Letter = { to: string; subject: string; text: string };

export const teamInvite = internalAction({
  args: { inviteId: v.id("teamInvites") },
  handler: async (ctx, args): Promise<void> => send(await ctx.runQuery(internal.mail.teamInviteLetter, args)),
});

export const projectInvite = internalAction({
  args: { inviteId: v.id("projectInvites") },
  handler: async (ctx, args): Promise<void> => send(await ctx.runQuery(internal.mail.projectInviteLetter, args)),
});

export const teamInviteLetter = internalQuery({
  args: { inviteId: v.id("teamInvites") },
  handler: async (ctx, { inviteId }): Promise<Letter | null> => {
    const invite = await ctx.db.get(inviteId);
    const firm = invite && (await ctx.db.get(invite.organizationId));
    if (!firm) return null;
    const inviter = (await nameOfUser(ctx, invite.inviterUserId)) ?? "A colleague";
    return {
      to: invite.email,
      subject: `Join ${firm.name} on Tolvo Law`,
      text: `${inviter} invited you to join ${firm.name} on Tolvo Law.\n\nSign in with this e-mail address to accept.`,
    };
  },
});

export const projectInviteLetter = internalQuery({
  args: { inviteId: v.id("projectInvites") },
  handler: async (ctx, { inviteId }): Promise<Letter | null> => {
    const invite = await ctx.db.get(inviteId);
    const matter = invite && (await ctx.db.get(invite.matterId));
    const firm = matter && (await ctx.db.get(matter.organizationId));
    if (!firm) return null;
    const inviter = (await nameOfUser(ctx, invite.inviterUserId)) ?? firm.name;
    return {
      to: invite.email,
      subject: `${firm.name} shared a matter with you`,
      // The matter's name stays inside: mail is read by others than its addressee.
      text: `${inviter} of ${firm.name} shared a matter with you on Tolvo Law.\n\nSign in with this e-mail address to open it.`,
    };
  },
});

async function send(letter: Letter | null): Promise<void> {
  if (!letter) return;
  const response = await fetch(`${services().web}/local/mail`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(letter),
  });
  if (!response.ok) throw new Error(`The mail service answered ${response.status}.`);
}
