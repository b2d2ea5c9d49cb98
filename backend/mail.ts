import { v } from "convex/values";
import { counted } from "../shared/counted";
import { DAY_MS } from "../shared/day-ms";
import { internal } from "./_generated/api";
import { internalAction, internalMutation, internalQuery } from "./_generated/server";
import { matterAccess, teamMatterIds } from "./access";
import { dayOf } from "./lib/days";
import { dropSecret, dropUrl } from "./lib/dropLinks";
import { nameOfUser } from "./lib/people";
import { services } from "./lib/services";
import { isDeadline, OVERDUE_MS } from "./lib/today/counts";
import { isOpen } from "./lib/today/matters";

type Letter = { to: string; subject: string; text: string };

const tries = v.optional(v.number());
const MAX_TRIES = 10;
const FIRST_PAUSE_MS = 60_000;

/** Whoever invites or asks somebody is told at once that it is done, so a letter that can't leave now leaves later. */
async function sendInTime(letter: Letter | null, tried: number, tryLater: (pauseMs: number) => Promise<unknown>) {
  try {
    await send(letter);
  } catch (error) {
    if (tried >= MAX_TRIES) throw error;
    await tryLater(FIRST_PAUSE_MS * 2 ** tried);
  }
}

export const teamInvite = internalAction({
  args: { inviteId: v.id("teamInvites"), tried: tries },
  handler: async (ctx, { inviteId, tried = 0 }): Promise<void> => {
    const letter = await ctx.runQuery(internal.mail.teamInviteLetter, { inviteId });
    await sendInTime(letter, tried, (pauseMs) =>
      ctx.scheduler.runAfter(pauseMs, internal.mail.teamInvite, { inviteId, tried: tried + 1 }),
    );
  },
});

export const projectInvite = internalAction({
  args: { inviteId: v.id("projectInvites"), tried: tries },
  handler: async (ctx, { inviteId, tried = 0 }): Promise<void> => {
    const letter = await ctx.runQuery(internal.mail.projectInviteLetter, { inviteId });
    await sendInTime(letter, tried, (pauseMs) =>
      ctx.scheduler.runAfter(pauseMs, internal.mail.projectInvite, { inviteId, tried: tried + 1 }),
    );
  },
});

export const teamInviteLetter = internalQuery({
  args: { inviteId: v.id("teamInvites") },
  handler: async (ctx, { inviteId }): Promise<Letter | null> => {
    const invite = await ctx.db.get(inviteId);
    const firm = invite?.status === "pending" ? await ctx.db.get(invite.organizationId) : null;
    if (!invite || !firm) return null;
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
    const matter = invite?.status === "pending" ? await ctx.db.get(invite.matterId) : null;
    const firm = matter && (await ctx.db.get(matter.organizationId));
    if (!invite || !firm) return null;
    const inviter = (await nameOfUser(ctx, invite.inviterUserId)) ?? firm.name;
    return {
      to: invite.email,
      subject: `${firm.name} shared a matter with you`,
      // The matter's name stays inside: mail is read by others than its addressee.
      text: `${inviter} of ${firm.name} shared a matter with you on Tolvo Law.\n\nSign in with this e-mail address to open it.`,
    };
  },
});

export const fileRequest = internalAction({
  args: { requestId: v.id("fileRequests"), tried: tries },
  handler: async (ctx, { requestId, tried = 0 }): Promise<void> => {
    const letter = await ctx.runQuery(internal.mail.fileRequestLetter, { requestId });
    await sendInTime(letter, tried, (pauseMs) =>
      ctx.scheduler.runAfter(pauseMs, internal.mail.fileRequest, { requestId, tried: tried + 1 }),
    );
  },
});

export const fileRequestLetter = internalQuery({
  args: { requestId: v.id("fileRequests") },
  handler: async (ctx, { requestId }): Promise<Letter | null> => {
    const request = await ctx.db.get(requestId);
    const matter = request?.state === "live" ? await ctx.db.get(request.matterId) : null;
    const firm = matter && (await ctx.db.get(matter.organizationId));
    if (!request || !firm) return null;
    const sender = (await nameOfUser(ctx, request.createdByUserId)) ?? "A lawyer";
    const { recipientEmail: to, recipientName, note, linkNumber, expiresAt } = request;
    const link = dropUrl(await dropSecret(requestId, linkNumber));
    const words = [`Dear ${recipientName},`, `${sender} of ${firm.name} asks you for files.`, note];
    const text = [...words, `Send them here until ${dayOf(expiresAt, firm.timeZone)}:\n${link}`];
    return { to, subject: `${firm.name} asks you for files`, text: text.filter(Boolean).join("\n\n") };
  },
});

export const referralLink = internalAction({
  args: { userId: v.id("users") },
  handler: async (ctx, args): Promise<void> => {
    const to = await ctx.runQuery(internal.mail.addressOf, args);
    if (!to) return;
    const text = `Open this page on your phone to refer a colleague:\n${services().web}/refer`;
    await send({ to, subject: "Refer a colleague to Tolvo Law", text });
  },
});

export const addressOf = internalQuery({
  args: { userId: v.id("users") },
  handler: async (ctx, { userId }): Promise<string | undefined> => (await ctx.db.get(userId))?.email,
});

const PEOPLE_AT_ONCE = 200;

/** Each morning everybody hears of the deadlines on their matters that nobody has confirmed. */
export const deadlineDigests = internalMutation({
  args: { cursor: v.optional(v.string()) },
  handler: async (ctx, { cursor = null }) => {
    const { page, isDone, continueCursor } = await ctx.db.query("users").paginate({ cursor, numItems: PEOPLE_AT_ONCE });
    for (const { _id: userId, accountStatus, reminderPrefs } of page) {
      const wantsIt = accountStatus === "active" && reminderPrefs?.deadlineDigest !== false;
      if (wantsIt) await ctx.scheduler.runAfter(0, internal.mail.deadlineDigest, { userId });
    }
    if (!isDone) await ctx.scheduler.runAfter(0, internal.mail.deadlineDigests, { cursor: continueCursor });
  },
});

export const deadlineDigest = internalAction({
  args: { userId: v.id("users") },
  handler: async (ctx, args): Promise<void> => send(await ctx.runQuery(internal.mail.digestLetter, args)),
});

export const digestLetter = internalQuery({
  args: { userId: v.id("users") },
  handler: async (ctx, { userId }): Promise<Letter | null> => {
    const user = await ctx.db.get(userId);
    if (!user) return null;
    const today = Math.floor(Date.now() / DAY_MS) * DAY_MS;
    const lines: { at: number; text: string }[] = [];
    for (const matterId of await teamMatterIds(ctx, userId)) {
      const matter = await ctx.db.get(matterId);
      if (!matter || !isOpen(matter.status) || (await matterAccess(ctx, matter, user))?.source !== "team") continue;
      const events = await ctx.db
        .query("matterCalendarEvents")
        .withIndex("by_matter", (q) =>
          q
            .eq("matterId", matterId)
            .gte("startAt", today - OVERDUE_MS)
            .lt("startAt", today + 8 * DAY_MS),
        )
        .collect();
      for (const { title, source, confirmedAt, startAt: at } of events.filter(isDeadline)) {
        if (source === "user_entered" || confirmedAt !== undefined) continue;
        const day = new Date(at).toLocaleDateString("en-US", { dateStyle: "medium", timeZone: "UTC" });
        lines.push({ at, text: `${day}${at < today ? " (overdue)" : ""}: ${title}, ${matter.name}` });
      }
    }
    if (lines.length === 0) return null;
    const list = lines.sort((a, b) => a.at - b.at).map(({ text }) => `- ${text}`);
    const count = counted(lines.length, "deadline");
    const text = [
      "Tolvo found these deadlines in the papers of your matters, and nobody has confirmed them yet:",
      list.join("\n"),
      "Confirm or correct them on the matter's calendar. You can turn this e-mail off in Settings.",
    ].join("\n\n");
    return { to: user.email, subject: `${count} to confirm`, text };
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
