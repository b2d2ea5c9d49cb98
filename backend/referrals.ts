import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import {
  internalAction,
  internalMutation,
  type MutationCtx,
  mutation,
  type QueryCtx,
  query,
} from "./_generated/server";
import { currentUser, findSeat, requireUser } from "./access";
import { cleanEmail } from "./lib/email";
import { invalid, refuse } from "./lib/errors";
import { changes, trimmed } from "./lib/patch";
import { personName } from "./lib/people";
import { platformSettings } from "./lib/platform";
import { signedAddress, writeObject } from "./lib/storage";
import { maybeText, oneOf } from "./schema/fields";
import { contactCard } from "./schema/people";

type Account = Doc<"referralAccounts">;
/** The longest a signed address may live. */
const CARD_ADDRESS_S = 7 * 24 * 3600;
const MAX_INTRO = 300;

function findAccount(ctx: QueryCtx, userId: Id<"users">): Promise<Account | null> {
  return ctx.db
    .query("referralAccounts")
    .withIndex("by_user", (q) => q.eq("userId", userId))
    .first();
}

async function patchAccount(ctx: MutationCtx, change: Partial<Account>): Promise<Doc<"users">> {
  const user = await requireUser(ctx);
  const account = await findAccount(ctx, user._id);
  if (account) await ctx.db.patch(account._id, change);
  else await ctx.db.insert("referralAccounts", { userId: user._id, interested: false, payoutMode: "cash", ...change });
  return user;
}

function currentTerms(ctx: QueryCtx): Promise<Doc<"referralTerms"> | null> {
  return ctx.db
    .query("referralTerms")
    .withIndex("by_current", (q) => q.eq("current", true))
    .first();
}

/** The firm whose credit a referral could go to: the active one, when the person runs it. */
async function activeFirm(ctx: QueryCtx, user: Doc<"users">) {
  const firm = user.activeOrganizationId && (await ctx.db.get(user.activeOrganizationId));
  if (!firm || firm.isPersonal) return { firm: null, runsFirm: false };
  const seat = await findSeat(ctx, user, firm._id);
  return { firm, runsFirm: seat !== null && seat.role !== "member" };
}

export const mine = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    const settings = await platformSettings(ctx);
    const account = user && (await findAccount(ctx, user._id));
    const terms = await currentTerms(ctx);
    const { firm, runsFirm } = user ? await activeFirm(ctx, user) : { firm: null, runsFirm: false };
    const referrals = user
      ? await ctx.db
          .query("referrals")
          .withIndex("by_user", (q) => q.eq("userId", user._id))
          .order("desc")
          .take(1000)
      : [];
    const items = referrals.map(({ _id, _creationTime, firmName, contactName, stage, closerName, payTo }) => ({
      id: _id,
      firmName,
      contactName,
      createdAt: _creationTime,
      stage,
      closerName,
      payTo,
    }));
    const { title = "", version = "" } = terms ?? {};
    const accepted = terms !== null && account?.acceptedTermsVersion === version;
    const firmName = firm?.name ?? "";
    const cardDefaults = {
      name: user ? personName(user) : "",
      title: user?.title ?? "",
      company: firmName,
      mobile: user?.phone ?? "",
      web: firm?.website ?? "",
    };
    return {
      open: settings.referralsOpen,
      soon: settings.referralsSoon,
      interested: account?.interested ?? false,
      terms: { accepted, title, version },
      items,
      firmName,
      card: account?.card ?? null,
      cardDefaults,
      payout: {
        noFee: settings.referralsNoFee,
        mode: account?.payoutMode ?? ("cash" as const),
        canChooseFirmCredit: runsFirm,
      },
      vcardUrl: account?.vcardKey
        ? await signedAddress({ method: "GET", key: account.vcardKey, expiresInSeconds: CARD_ADDRESS_S })
        : undefined,
      email: user?.email ?? "",
    };
  },
});

export const terms = query({
  args: {},
  handler: async (ctx) => {
    const current = (await currentUser(ctx)) && (await currentTerms(ctx));
    return current && { title: current.title, version: current.version, text: current.text };
  },
});

export const registerInterest = mutation({
  args: {},
  handler: async (ctx) => void (await patchAccount(ctx, { interested: true })),
});

export const acceptTerms = mutation({
  args: {},
  handler: async (ctx) => {
    const current = await currentTerms(ctx);
    if (!current) return invalid("There are no terms to accept yet.");
    await patchAccount(ctx, { acceptedTermsVersion: current.version });
  },
});

export const setPayout = mutation({
  args: { mode: oneOf("cash", "firm_credit") },
  handler: async (ctx, { mode }) => {
    const { runsFirm } = await activeFirm(ctx, await requireUser(ctx));
    if (mode === "firm_credit" && !runsFirm)
      return refuse("FORBIDDEN", "Only a firm's owners and admins can choose firm credit.");
    await patchAccount(ctx, { payoutMode: mode });
  },
});

export const refer = mutation({
  args: {
    firmName: v.string(),
    contactName: v.string(),
    contactEmail: v.string(),
    contactRole: maybeText,
    contactPhone: maybeText,
    location: maybeText,
    firmSize: maybeText,
    howKnown: maybeText,
    consent: v.boolean(),
    introRequested: v.boolean(),
    introLine: maybeText,
  },
  handler: async (ctx, args): Promise<{ status: "received" | "known" }> => {
    const user = await requireUser(ctx);
    const account = await findAccount(ctx, user._id);
    const current = await currentTerms(ctx);
    if (!current || account?.acceptedTermsVersion !== current.version) return invalid("Please accept the terms first.");
    if (!args.consent) return invalid("The contact has to agree to being introduced.");
    const { firmName, contactName, contactEmail, consent, introRequested, introLine, ...facts } = trimmed(args);
    if (!firmName || !contactName) return invalid("Name the firm and the person.");
    if ((introLine?.length ?? 0) > MAX_INTRO) return invalid("The introduction has at most 300 characters.");
    const email = cleanEmail(contactEmail);
    const isKnown = await isKnownFirm(ctx, firmName, email);
    const payTo = isKnown ? "none" : account.payoutMode === "firm_credit" ? "firm" : "user";
    await ctx.db.insert("referrals", {
      userId: user._id,
      firmName,
      contactName,
      contactEmail: email,
      consent,
      introRequested,
      ...changes({ ...facts, introLine }),
      stage: isKnown ? "known" : "with_tolvo",
      payTo,
    });
    return { status: isKnown ? "known" : "received" };
  },
});

const OPEN_MAIL = /@(?:gmail|outlook|hotmail|yahoo|icloud|aol|proton(?:mail)?)\./;

/** A customer already, or somebody else's referral. */
async function isKnownFirm(ctx: QueryCtx, firmName: string, email: string): Promise<boolean> {
  const name = firmName.toLowerCase();
  const domain = OPEN_MAIL.test(email) ? undefined : email.slice(email.indexOf("@"));
  for await (const firm of ctx.db.query("organizations")) {
    if (firm.isPersonal) continue;
    if (firm.name.toLowerCase() === name || (domain && firm.email?.toLowerCase().endsWith(domain))) return true;
  }
  for await (const other of ctx.db.query("referrals")) {
    if (other.firmName.toLowerCase() === name || (domain && other.contactEmail.endsWith(domain))) return true;
  }
  return false;
}

export const emailMyPhoneLink = mutation({
  args: {},
  handler: async (ctx) => {
    const user = await requireUser(ctx);
    const account = await findAccount(ctx, user._id);
    if ((account?.linkMailedAt ?? 0) > Date.now() - 60_000)
      return refuse("TOO_SOON", "The link is on its way. Try again in a minute.");
    await patchAccount(ctx, { linkMailedAt: Date.now() });
    await ctx.scheduler.runAfter(0, internal.mail.referralLink, { userId: user._id });
  },
});

// The contact card that goes along with introductions

export const saveMyCard = mutation({
  args: contactCard.fields,
  handler: async (ctx, fields) => {
    const { name, mobile, ...more } = trimmed(fields);
    if (!name || !mobile) return invalid("The card needs a name and a mobile number.");
    const card = { name, mobile, ...changes(more) };
    const user = await patchAccount(ctx, { card });
    await ctx.scheduler.runAfter(0, internal.referrals.writeCard, { userId: user._id, email: user.email, card });
  },
});

export const writeCard = internalAction({
  args: { userId: v.id("users"), email: v.string(), card: contactCard },
  handler: async (ctx, { userId, email, card }): Promise<void> => {
    const key = `user_${userId}/card/${crypto.randomUUID()}/contact.vcf`;
    await writeObject(key, toVcard(card, email), "text/vcard; charset=utf-8");
    await ctx.runMutation(internal.referrals.noteCard, { userId, key });
  },
});

export const noteCard = internalMutation({
  args: { userId: v.id("users"), key: v.string() },
  handler: async (ctx, { userId, key }) => {
    const account = await findAccount(ctx, userId);
    if (!account) return;
    await ctx.db.patch(account._id, { vcardKey: key });
    if (account.vcardKey) await ctx.scheduler.runAfter(0, internal.storage.deleteObjects, { keys: [account.vcardKey] });
  },
});

function toVcard(card: NonNullable<Account["card"]>, email: string): string {
  const safe = (text: string) => text.replace(/([\\,;])/g, "\\$1").replace(/\r?\n/g, "\\n");
  const { name, mobile, title, company, office, web } = card;
  const lines = [
    "BEGIN:VCARD",
    "VERSION:3.0",
    `FN:${safe(name)}`,
    `N:${safe(name)};;;;`,
    ...(title ? [`TITLE:${safe(title)}`] : []),
    ...(company ? [`ORG:${safe(company)}`] : []),
    `TEL;TYPE=CELL:${safe(mobile)}`,
    ...(office ? [`TEL;TYPE=WORK:${safe(office)}`] : []),
    `EMAIL:${safe(email)}`,
    ...(web ? [`URL:${safe(web)}`] : []),
    "END:VCARD",
  ];
  return `${lines.join("\r\n")}\r\n`;
}
