/**
 * A person's account and profile, from the first sign-in on: what they may change, and which notices they have seen.
 */
import { v } from "convex/values";
import { addressText } from "../shared/text/address-text";
import type { Doc } from "./_generated/dataModel";
import { internalMutation, type MutationCtx, query } from "./_generated/server";
import { currentUser, findOrg, requireOrg, requireUser } from "./access";
import { hasWebSetup } from "./lib/backendSettings";
import { findUser } from "./lib/caller";
import { consumeTicket } from "./lib/documents/uploadTickets";
import { firmDomain } from "./lib/emailAddresses";
import { deleteFiles } from "./lib/erase";
import { invalid, refuse } from "./lib/errors";
import { findSendersAddress } from "./lib/firm/offices";
import { slugOf } from "./lib/firm/slugs";
import { mutation } from "./lib/mutation";
import { noteNamesake } from "./lib/namesakes";
import { changes, trimmed } from "./lib/patch";
import { findUserState, nameBesideEmail, patchUserState, personName } from "./lib/people";
import { audit } from "./lib/writeAudit";
import { maybeText } from "./schema/fields";
import { clientInfo, ownProfile } from "./schema/people";

/** One-time notices, and the day after which nobody needs them any more. */
const FEATURE_NOTICES: Record<string, number> = { "new-client-from-files": Date.UTC(2027, 5, 30) };

const MAX_BAR_ADMISSIONS = 12;

export const me = query({
  args: {},
  handler: async (ctx) => {
    // Also for a disabled account: the window shows that it is disabled.
    const user = await findUser(ctx);
    if (!user) return null;
    const { subject, betaOptIn, voiceOff, voiceBlockedMessage, ...shown } = user;
    // Whoever is disabled is told of no organisation, and still in the words of theirs.
    const place = user.activeOrganizationId && (await ctx.db.get(user.activeOrganizationId));
    return { ...shown, name: personName(user), edition: place?.edition ?? "firm" };
  },
});

/** Makes or refreshes the row of the person who signed in, with an organisation of their own. */
export const sync = internalMutation({
  args: {
    subject: v.string(),
    email: v.string(),
    isEmailVerified: v.boolean(),
    name: maybeText,
    firstName: maybeText,
    lastName: maybeText,
    picture: maybeText,
  },
  handler: async (ctx, { subject, isEmailVerified, ...profile }) => {
    const email = profile.email.toLowerCase();
    const known = await ctx.db
      .query("users")
      .withIndex("by_subject", (q) => q.eq("subject", subject))
      .unique();
    // Invitations go by the address: whoever only claims to have it must not take up somebody else's.
    if (!isEmailVerified && known?.email !== email) {
      const owner = await ctx.db
        .query("users")
        .withIndex("by_email", (q) => q.eq("email", email))
        .first();
      if (owner) return refuse("FORBIDDEN", "Your e-mail address has not been verified");
    }
    const userId =
      known?._id ??
      (await ctx.db.insert("users", {
        subject,
        ...profile,
        email,
        isEmailVerified,
        mailDomain: firmDomain(email),
        role: "user",
        accountStatus: "active",
      }));
    const user = await ctx.db.get(userId);
    if (!user) return;

    let personal = await ctx.db
      .query("organizations")
      .withIndex("by_owner", (q) => q.eq("ownerUserId", userId))
      .first();
    if (!personal) {
      const name = personName(user);
      const organizationId = await ctx.db.insert("organizations", {
        name,
        isPersonal: true,
        ownerUserId: userId,
        slug: `${slugOf(name)}-${userId.slice(-6)}`,
        edition: "firm",
      });
      await ctx.db.insert("organizationMembers", { organizationId, userId, role: "owner", status: "active" });
      personal = await ctx.db.get(organizationId);
    }
    const seats = await ctx.db
      .query("organizationMembers")
      .withIndex("by_user", (q) => q.eq("userId", userId))
      .collect();
    const firm = seats.find((seat) => seat.status === "active" && seat.organizationId !== personal?._id);
    // Firms let people in by the address they see: one that was proven goes only for another that is.
    const keepsAddress = user.isEmailVerified && !isEmailVerified && user.email !== email;
    const changed = {
      ...(!keepsAddress && {
        ...(user.email !== email && { email }),
        ...(user.mailDomain !== firmDomain(email) && { mailDomain: firmDomain(email) }),
        ...((user.isEmailVerified ?? false) !== isEmailVerified && { isEmailVerified }),
      }),
      // What the person wrote into the profile stays; the provider only fills what is empty.
      ...(!user.firstName && profile.firstName && { firstName: profile.firstName }),
      ...(!user.lastName && profile.lastName && { lastName: profile.lastName }),
      ...(profile.picture && user.picture !== profile.picture && { picture: profile.picture }),
      ...(!user.activeOrganizationId && { activeOrganizationId: firm?.organizationId ?? personal?._id }),
      ...(!user.onboardingCompletedAt && !hasWebSetup() && { onboardingCompletedAt: Date.now() }),
    };
    // Every start of the window comes here: an unchanged row is left alone, so that nobody's screens run again.
    if (Object.keys(changed).length > 0) await ctx.db.patch(userId, changed);
  },
});

export const updateProfile = mutation({
  args: {
    ...ownProfile,
    /** Sent by the profile form, but the sign-in provider alone decides it. */
    email: maybeText,
  },
  handler: async (ctx, { email, mailingAddress, barAdmissions, ...texts }) => {
    const user = await requireUser(ctx);
    if (barAdmissions && barAdmissions.length > MAX_BAR_ADMISSIONS) {
      invalid(`A profile holds at most ${MAX_BAR_ADMISSIONS} bar admissions.`);
    }
    const named = { ...user, ...trimmed(texts) };
    // The parts of an address that was replaced as a text would go on naming the old one.
    const isMoved = texts.address !== undefined && named.address !== (user.address ?? "");
    const renamed = texts.firstName !== undefined || texts.lastName !== undefined;
    const name = renamed ? [named.firstName, named.lastName].filter(Boolean).join(" ") || undefined : user.name;
    await logNewName(ctx, user, personName({ ...named, name }));
    await ctx.db.patch(user._id, {
      ...changes(trimmed(texts)),
      ...(barAdmissions && { barAdmissions }),
      ...(isMoved && { mailingAddress: undefined }),
      ...(mailingAddress && { mailingAddress, address: addressText(mailingAddress) || undefined }),
      ...(renamed && { name }),
    });
  },
});

/** Lists and papers call people by the name that they give: their firms can tell when it becomes a colleague's. */
async function logNewName(ctx: MutationCtx, user: Doc<"users">, name: string): Promise<void> {
  const former = nameBesideEmail(user);
  if (former === name) return;
  const seats = await ctx.db
    .query("organizationMembers")
    .withIndex("by_user", (q) => q.eq("userId", user._id))
    .collect();
  for (const seat of seats.filter(({ status }) => status === "active")) {
    await noteNamesake(ctx, seat, name);
    const { organizationId } = seat;
    if (former) await audit(ctx, { action: "member.rename", organizationId, metadata: { former, name } });
  }
}

export const setActiveOrganization = mutation({
  args: { organizationId: v.id("organizations") },
  handler: async (ctx, { organizationId }) => {
    await requireOrg(ctx, "visitor", organizationId);
    const user = await requireUser(ctx);
    await ctx.db.patch(user._id, { activeOrganizationId: organizationId });
  },
});

export const setDeadlineDigest = mutation({
  args: { enabled: v.boolean() },
  handler: async (ctx, { enabled }) => {
    const user = await requireUser(ctx);
    await ctx.db.patch(user._id, { reminderPrefs: { ...user.reminderPrefs, deadlineDigest: enabled } });
  },
});

export const setPicture = mutation({
  args: { pictureKey: v.union(v.string(), v.null()) },
  handler: async (ctx, { pictureKey }) => {
    const user = await requireUser(ctx);
    if (pictureKey && pictureKey !== user.pictureKey) {
      const ticket = await consumeTicket(ctx, pictureKey, user._id);
      if (ticket.purpose !== "avatar") refuse("FORBIDDEN", "That file was not uploaded as a profile photo.");
    }
    if (user.pictureKey && user.pictureKey !== pictureKey) await deleteFiles(ctx, [user.pictureKey]);
    await ctx.db.patch(user._id, { pictureKey: pictureKey ?? undefined });
  },
});

export const noteClient = mutation({
  args: { ...clientInfo, platform: v.literal("desktop") },
  handler: async (ctx, client) => {
    const user = await requireUser(ctx);
    await patchUserState(ctx, user._id, { client: { ...client, at: Date.now() } });
  },
});

export const ackAvTranscriptNotice = mutation({
  args: {},
  handler: async (ctx) => {
    const user = await requireUser(ctx);
    await ctx.db.patch(user._id, { avTranscriptNoticeAckAt: Date.now() });
  },
});

export const featureNotice = query({
  args: { id: v.string() },
  handler: async (ctx, { id }) => {
    const user = await currentUser(ctx);
    const until = FEATURE_NOTICES[id];
    if (!user || until === undefined) return null;
    const state = await findUserState(ctx, user._id);
    return { seen: state?.seenNotices?.includes(id) ?? false, until };
  },
});

export const markFeatureNoticeSeen = mutation({
  args: { id: v.string() },
  handler: async (ctx, { id }) => {
    const user = await requireUser(ctx);
    if (FEATURE_NOTICES[id] === undefined) return;
    const seen = (await findUserState(ctx, user._id))?.seenNotices ?? [];
    if (!seen.includes(id)) await patchUserState(ctx, user._id, { seenNotices: [...seen, id] });
  },
});

export const settingsContext = query({
  args: { organizationId: v.optional(v.id("organizations")) },
  handler: async (ctx, { organizationId }) => {
    const user = await currentUser(ctx);
    const firmId = organizationId ?? user?.activeOrganizationId;
    const firm = user && firmId && (await findOrg(ctx, "member", firmId));
    const office = firm && (await findSendersAddress(ctx, firm, user._id));
    return {
      barAdmissions: user?.barAdmissions ?? [],
      officeLabel: office?.label ?? null,
      officeAddress: office?.address ?? null,
    };
  },
});

/** What a signature block of the caller is made of. */
export const signerContext = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const user = firm && (await currentUser(ctx));
    if (!user) return { office: null, serviceEmail: null, barAdmissions: [] };
    const { address, phone } = await findSendersAddress(ctx, firm, user._id);
    return {
      office: address ? { address, phone, fax: firm.fax } : null,
      serviceEmail: user.serviceEmail ?? firm.email ?? null,
      barAdmissions: user.barAdmissions ?? [],
    };
  },
});
