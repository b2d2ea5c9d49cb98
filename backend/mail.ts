/**
 * The mails that are sent: invitations, file requests, referrals and deadline reminders, and how often a failed one is
 * tried again.
 */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { isUnconfirmed } from "../shared/matters/is-unconfirmed";
import { counted } from "../shared/text/counted";
import { internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { internalAction, internalMutation, internalQuery, type QueryCtx } from "./_generated/server";
import { matterAccess } from "./access";
import { matterOfRequest } from "./fileRequests";
import { services } from "./lib/backendSettings";
import { dropSecret, dropUrl } from "./lib/documents/fileRequestLinks";
import { dayOf, shortDay } from "./lib/firm/firmDays";
import { teamMatterIds } from "./lib/matters/placesOnMatters";
import { nameInMail } from "./lib/nameInMail";
import { sayIn } from "./lib/ownWords";
import { nameOfUser, personName } from "./lib/people";
import { isDeadline, OVERDUE_MS } from "./lib/today/deadlines";
import { isOpen } from "./lib/today/matters";
import { matterOfInvite } from "./projectInvites";
import { texts } from "./schema/fields";
import { firmOfInvite } from "./teamInvites";

type Letter = { to: string; subject: string; text: string };

/** What a letter is about: its text is written when it leaves, or never, when it has become needless. */
const about = v.union(
  v.object({ kind: v.literal("team invitation"), id: v.id("teamInvites") }),
  v.object({ kind: v.literal("matter invitation"), id: v.id("projectInvites") }),
  v.object({ kind: v.literal("file request"), id: v.id("fileRequests") }),
  v.object({ kind: v.literal("referral link"), id: v.id("users") }),
  v.object({ kind: v.literal("deadline digest"), id: v.id("users") }),
  v.object({ kind: v.literal("join request"), id: v.id("users"), requestId: v.id("joinRequests") }),
  v.object({
    kind: v.literal("two places"),
    id: v.id("users"),
    memberId: v.id("users"),
    organizationId: v.optional(v.id("organizations")),
    places: texts,
  }),
);

/**
 * The first sending isn't counted, so a letter goes out at most eleven times. The pauses double
 * from one minute to 512, together 1023 minutes, or about 17 hours.
 */
const MAX_TRIES = 10;
const FIRST_PAUSE_MS = 60_000;

/** Whoever asked for a letter was told at once that it is on its way, so one that can't leave now leaves later. */
export const deliver = internalAction({
  args: { about, tried: v.optional(v.number()) },
  handler: async (ctx, { about, tried = 0 }): Promise<void> => {
    // The letter is written anew for each try. If its invitation or request has gone in the
    // meantime, write gives null and the trying ends without an error.
    const letter = await ctx.runQuery(internal.mail.write, { about });
    if (!letter) return;
    try {
      await send(letter);
    } catch (error) {
      // Convex doesn't repeat a failed action by itself, so this throw is the end of the letter
      // and marks the run as failed.
      if (tried >= MAX_TRIES) throw error;
      // With tried at 3 the next run comes after 60 seconds times 8, which is eight minutes, and
      // carries 4.
      await ctx.scheduler.runAfter(FIRST_PAUSE_MS * 2 ** tried, internal.mail.deliver, { about, tried: tried + 1 });
    }
  },
});

export const write = internalQuery({
  args: { about },
  // There is no default case: under strict null checks TypeScript then complains when a kind is
  // added to the union without a letter here.
  handler: (ctx, { about }): Promise<Letter | null> => {
    switch (about.kind) {
      case "team invitation":
        return teamInvitation(ctx, about.id);
      case "matter invitation":
        return matterInvitation(ctx, about.id);
      case "file request":
        return fileRequest(ctx, about.id);
      case "referral link":
        return referralLink(ctx, about.id);
      case "deadline digest":
        return deadlineDigest(ctx, about.id);
      case "join request":
        return joinRequest(ctx, about);
      case "two places":
        return twoPlaces(ctx, about);
    }
  },
});

async function send(letter: Letter): Promise<void> {
  const response = await fetch(`${services().web}/local/mail`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify(letter),
  });
  // fetch rejects only when no answer comes at all. An answer such as 500 has to be turned into an
  // error here, or deliver would take the letter for sent.
  if (!response.ok) throw new Error(`The mail service answered ${response.status}.`);
}

/** People choose their own names and those of their firms: by the address the reader knows who writes. */
async function senderOf(ctx: QueryCtx, userId: Id<"users">): Promise<string> {
  const user = await ctx.db.get(userId);
  if (!user) return "Somebody";
  // NFKC turns look-alikes such as the full-width at sign into the plain one, so these are found
  // too. A name with such a sign is left out and the address stands alone.
  const name = nameInMail(personName(user));
  // Nor may a name pass for an address.
  return name.normalize("NFKC").includes("@") ? user.email : `${name} (${user.email})`;
}

async function teamInvitation(ctx: QueryCtx, inviteId: Id<"teamInvites">): Promise<Letter | null> {
  const invite = await ctx.db.get(inviteId);
  // A missing invitation passes down the chain as null, so the single check below covers both it
  // and its firm.
  const firm = invite && (await firmOfInvite(ctx, invite));
  if (!invite || !firm) return null;
  // The inviter may have been deleted since. That doesn't stop the letter, which then comes from
  // "Somebody".
  const inviter = await senderOf(ctx, invite.inviterUserId);
  const firmName = nameInMail(firm.name);
  return {
    to: invite.email,
    subject: `Join ${firmName} on Tolvo Law`,
    text: `${inviter} invited you to join ${firmName} on Tolvo Law.\n\n${toAccept(invite.email, ` until ${dayOf(invite.expiresAt, firm.timeZone)}`)}`,
  };
}

async function matterInvitation(ctx: QueryCtx, inviteId: Id<"projectInvites">): Promise<Letter | null> {
  const invite = await ctx.db.get(inviteId);
  const matter = invite && (await matterOfInvite(ctx, invite));
  // The firm is reached through the matter, so an invitation whose matter isn't found sends
  // nothing.
  const firm = matter && (await ctx.db.get(matter.organizationId));
  if (!invite || !firm) return null;
  const inviter = await senderOf(ctx, invite.inviterUserId);
  const firmName = nameInMail(firm.name);
  return {
    to: invite.email,
    subject: `${firmName} shared a matter with you`,
    // The matter's name stays inside: mail is read by others than its addressee.
    text: `${inviter} of ${firmName} shared a matter with you on Tolvo Law.\n\n${toAccept(invite.email)}`,
  };
}

/** Also for whoever has never heard of the application, or works in another firm with it. */
const toAccept = (email: string, until = "") =>
  `Open this page and sign in as ${email} to accept${until}:\n${services().web}/welcome?for=${encodeURIComponent(email)}`;

async function fileRequest(ctx: QueryCtx, requestId: Id<"fileRequests">): Promise<Letter | null> {
  const request = await ctx.db.get(requestId);
  const matter = request && (await matterOfRequest(ctx, request));
  const firm = matter && (await ctx.db.get(matter.organizationId));
  if (!request || !firm) return null;
  const sender = await senderOf(ctx, request.createdByUserId);
  const { recipientEmail: to, recipientName, note, linkNumber, expiresAt } = request;
  // The link is made from the request's id and its present link number, at the moment of writing.
  // A letter that is tried again after the number has changed therefore carries the new link.
  const link = dropUrl(await dropSecret(requestId, linkNumber));
  const firmName = nameInMail(firm.name);
  // The note is optional: when it is empty, the filter below drops it, so that no blank paragraph
  // remains.
  const words = [`Dear ${nameInMail(recipientName)},`, `${sender} of ${firmName} asks you for files.`, note];
  const text = [...words, `Send them here until ${dayOf(expiresAt, firm.timeZone)}:\n${link}`];
  return { to, subject: `${firmName} asks you for files`, text: text.filter(Boolean).join("\n\n") };
}

async function referralLink(ctx: QueryCtx, userId: Id<"users">): Promise<Letter | null> {
  const user = await ctx.db.get(userId);
  const text = [
    `Open this page on your phone and sign in:\n${services().web}/refer`,
    "To keep it on your home screen, choose Share, then Add to Home Screen (on Android: the browser's menu, then Add to Home screen).",
  ].join("\n\n");
  // Without a user the result is null, and deliver sends nothing.
  return user && { to: user.email, subject: "Tolvo Referrals on your phone", text };
}

async function joinRequest(
  ctx: QueryCtx,
  about: { id: Id<"users">; requestId: Id<"joinRequests"> },
): Promise<Letter | null> {
  // Two people are involved: about.id is who gets the letter, and the request leads to who wants
  // to join.
  const admin = await ctx.db.get(about.id);
  const request = await ctx.db.get(about.requestId);
  // Once a request is no longer open there is no user here, and so no letter. If one admin has
  // decided, a letter to another that still waits for its next try is dropped.
  const user = request?.status === "open" ? await ctx.db.get(request.userId) : null;
  const firm = request && (await ctx.db.get(request.organizationId));
  if (!admin || !user || !firm) return null;
  const asks = `${await senderOf(ctx, user._id)} asks to join ${firm.name}`;
  return {
    to: admin.email,
    subject: asks,
    text: `${asks} on Tolvo Law.\n\nApprove or decline it on the Team page.`,
  };
}

async function twoPlaces(
  ctx: QueryCtx,
  about: { id: Id<"users">; memberId: Id<"users">; organizationId?: Id<"organizations">; places: string[] },
): Promise<Letter | null> {
  const admin = await ctx.db.get(about.id);
  const say = await sayIn(ctx, about.organizationId);
  // The fallback goes through say, with the firm's id where there is one. A missing name doesn't
  // hold the letter back; only a missing recipient does.
  const name = nameInMail((await nameOfUser(ctx, about.memberId)) ?? say("A member of your firm"));
  const text = [
    `${name}’s account was at work in two places at once: ${about.places.map(nameInMail).join(", and ")}.`,
    say(
      "Each account is for one person. If somebody else uses this one, invite them to your firm on the Team page, so that they have their own.",
    ),
  ].join("\n\n");
  return admin && { to: admin.email, subject: `${name}’s account is used in two places`, text };
}

/**
 * Each page is a transaction of its own, which keeps it within what Convex lets one transaction
 * read and schedule. With 450 people the runs take 200, 200 and 50.
 */
const PEOPLE_AT_ONCE = 200;

/** Each morning everybody hears of the deadlines on their matters that nobody has confirmed. */
export const deadlineDigests = internalMutation({
  args: { cursor: v.optional(v.string()) },
  handler: async (ctx, { cursor = null }) => {
    const { page, isDone, continueCursor } = await ctx.db.query("users").paginate({ cursor, numItems: PEOPLE_AT_ONCE });
    for (const { _id: id, accountStatus, reminderPrefs } of page) {
      // Only an explicit false turns the digest off: whoever has never touched the setting gets
      // it.
      const wantsIt = accountStatus === "active" && reminderPrefs?.deadlineDigest !== false;
      // Each person gets a delivery of their own, so one that fails is tried again without sending
      // the others twice. Whether there is anything to say is found out only when the letter is
      // written.
      if (wantsIt) await ctx.scheduler.runAfter(0, internal.mail.deliver, { about: { kind: "deadline digest", id } });
    }
    // The next page is scheduled in the same transaction as this page's letters, so either both
    // are on their way or neither is.
    if (!isDone) await ctx.scheduler.runAfter(0, internal.mail.deadlineDigests, { cursor: continueCursor });
  },
});

/**
 * Gathers lines matter by matter, then sorts them into one list. It gives null when no line is
 * left, so nobody gets an empty digest.
 */
async function deadlineDigest(ctx: QueryCtx, userId: Id<"users">): Promise<Letter | null> {
  const user = await ctx.db.get(userId);
  if (!user) return null;
  // Midnight in UTC, not in the firm's time zone: the clock is rounded down to a whole day.
  const today = Math.floor(Date.now() / DAY_MS) * DAY_MS;
  const lines: { at: number; text: string; firmId: Id<"organizations"> }[] = [];
  for (const matterId of await teamMatterIds(ctx, userId)) {
    const matter = await ctx.db.get(matterId);
    // Being listed on a matter isn't enough. It must still be open, and the person's access must
    // come from the team at this moment.
    if (!matter || !isOpen(matter.status) || (await matterAccess(ctx, matter, user))?.source !== "team") continue;
    // The upper end is excluded: on 10 March the range reaches through 17 March and stops before
    // the 18th begins. It also goes back by OVERDUE_MS, so recently missed deadlines are included.
    const events = await ctx.db
      .query("matterCalendarEvents")
      .withIndex("by_matter", (q) =>
        q
          .eq("matterId", matterId)
          .gte("startAt", today - OVERDUE_MS)
          .lt("startAt", today + 8 * DAY_MS),
      )
      .collect();
    for (const { title, startAt: at } of events.filter(isDeadline).filter(isUnconfirmed)) {
      // A deadline that falls on today isn't overdue yet, since it is compared with the start of
      // the day.
      lines.push({
        at,
        // Tolvo takes titles from papers that strangers wrote.
        text: `${shortDay(at)}${at < today ? " (overdue)" : ""}: ${nameInMail(title)}, ${nameInMail(matter.name)}`,
        firmId: matter.organizationId,
      });
    }
  }
  if (lines.length === 0) return null;
  // Kept as distinct ids: ten deadlines in the matters of one firm still count as one firm.
  const firmIds = [...new Set(lines.map(({ firmId }) => firmId))];
  // Whoever works in one firm knows which it is.
  const named = firmIds.length > 1 ? await Promise.all(firmIds.map((id) => ctx.db.get(id))) : [];
  // With a single firm the map is empty, and each lookup below falls back to no suffix. The same
  // happens for a firm that no longer exists.
  const firmOf = new Map(named.map((firm) => [firm?._id, `, ${nameInMail(firm?.name ?? "")}`]));
  // Sorted across all matters, earliest first, so overdue ones lead the list.
  const list = lines.sort((a, b) => a.at - b.at).map(({ text, firmId }) => `- ${text}${firmOf.get(firmId) ?? ""}`);
  const count = counted(lines.length, "deadline");
  const text = [
    "Tolvo found these deadlines in the papers of your matters, and nobody has confirmed them yet:",
    list.join("\n"),
    "Confirm or correct them on the matter's calendar. You can turn this e-mail off in Settings.",
  ].join("\n\n");
  return { to: user.email, subject: `${count} to confirm`, text };
}
