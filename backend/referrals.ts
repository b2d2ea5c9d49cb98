/** Referring other firms: who may, on which terms, who gets the fee, and the contact card that goes along. */
import { v } from "convex/values";
import { runsFirm } from "../shared/matters/roles";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalAction, internalMutation, type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { currentUser, findSeat, requireUser } from "./access";
import { signedAddress } from "./lib/documents/fileAddresses";
import { writeObject } from "./lib/documents/objectStorage";
import { cleanEmail, firmDomain } from "./lib/emailAddresses";
import { invalid, refuse } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { changes, trimmed } from "./lib/patch";
import { personName } from "./lib/people";
import { platformSettings } from "./lib/platformSettings";
import { createRowReader } from "./lib/rowsWithRoom";
import { oneOf } from "./schema/fields";
import { contactCard, referral } from "./schema/people";

type Account = Doc<"referralAccounts">;
/** The longest a signed address may live. */
const CARD_ADDRESS_S = 7 * 24 * 3600;
const MAX_INTRO = 300;
const MAX_COLLEAGUES = 50;
const MOST_SEATS = 20;

/**
 * Gives null until the person's first change, since patchAccount is what creates the row.
 */
function findAccount(ctx: QueryCtx, userId: Id<"users">): Promise<Account | null> {
  return ctx.db
    .query("referralAccounts")
    .withIndex("by_user", (q) => q.eq("userId", userId))
    .first();
}

/**
 * Changes the signed-in person's account, or creates it with the change laid over the defaults.
 * The change is spread last so that it wins: registerInterest on a new account stores interested
 * true with payout "cash". It gives back the user so that callers needn't load them again.
 */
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
  // A personal organization is no firm here, and neither is one where the person has no seat. A
  // member without a deciding role still gets the firm back, with runsFirm false.
  const seat = firm && !firm.isPersonal && (await findSeat(ctx, user, firm._id));
  return seat ? { firm, runsFirm: runsFirm(seat.role) } : { firm: null, runsFirm: false };
}

/** The firm that earns the next referral's fee: the one it was agreed for, as long as the person works and decides there. */
async function creditedFirm(ctx: QueryCtx, user: Doc<"users">, account: Account | null) {
  if (account?.payoutMode !== "firm_credit") return undefined;
  const { firm, runsFirm } = await activeFirm(ctx, user);
  // Checked anew at each call and never written back. If credit was agreed for firm A and the
  // person now has firm B active, the result is undefined and the fee falls to the person;
  // switching back to A brings the credit back, as the stored choice is untouched.
  return runsFirm && firm?._id === account.creditTo ? account.creditTo : undefined;
}

export const mine = query({
  args: {},
  // Answers without a signed-in person too: the settings and the terms' title are real then, while
  // the list is empty and the personal fields hold their defaults.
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
    const items = await Promise.all(
      referrals.map(async ({ _id, _creationTime, firmName, contactName, stage, closerName, payTo, creditTo }) => ({
        id: _id,
        firmName,
        contactName,
        createdAt: _creationTime,
        stage,
        closerName,
        payTo,
        creditedFirm: creditTo && (await ctx.db.get(creditTo))?.name,
      })),
    );
    const { title = "", version = "" } = terms ?? {};
    // Acceptance belongs to one version. An account that accepted "1" counts as not accepted once
    // "2" is current, and refer turns it away until acceptTerms has stored "2".
    const accepted = terms !== null && account?.acceptedTermsVersion === version;
    const firmName = firm?.name ?? "";
    const cardDefaults = {
      name: user ? personName(user) : "",
      title: user?.title ?? "",
      company: firmName,
      mobile: user?.phone ?? "",
      web: firm?.website ?? "",
    };
    // The payout mode is what creditedFirm yields right now, not the stored payoutMode, so it can
    // read "cash" although firm credit was chosen. The card's address is signed afresh on each
    // run, for 604,800 seconds.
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
        mode: user && (await creditedFirm(ctx, user, account)) ? ("firm_credit" as const) : ("cash" as const),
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
    // Null both when nobody is signed in and when no terms are current.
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
    // The version comes from the terms just read, not from the caller, so nobody can accept one
    // that isn't current.
    await patchAccount(ctx, { acceptedTermsVersion: current.version });
  },
});

export const setPayout = mutation({
  args: { mode: oneOf("cash", "firm_credit") },
  handler: async (ctx, { mode }) => {
    const { firm, runsFirm } = await activeFirm(ctx, await requireUser(ctx));
    // Only firm credit needs a deciding role; anybody signed in can go back to cash.
    if (mode === "firm_credit" && !runsFirm)
      return refuse("FORBIDDEN", "Only a firm's owners and admins can choose firm credit.");
    // The firm is stored along with the mode because creditedFirm later compares it with the
    // active one. Choosing cash passes undefined, which removes the field on a patch, so the
    // earlier firm is forgotten.
    await patchAccount(ctx, { payoutMode: mode, creditTo: mode === "firm_credit" ? firm?._id : undefined });
  },
});

export const refer = mutation({
  args: referral,
  handler: async (ctx, args): Promise<{ status: "received" | "known" }> => {
    const user = await requireUser(ctx);
    const account = await findAccount(ctx, user._id);
    const current = await currentTerms(ctx);
    // Missing terms stop this as well: without a current version there is nothing that could have
    // been accepted.
    if (!current || account?.acceptedTermsVersion !== current.version) return invalid("Please accept the terms first.");
    if (!args.consent) return invalid("The contact has to agree to being introduced.");
    // What isn't named here stays in facts and goes into the row through changes; the checks below
    // work on the trimmed values.
    const { firmName, contactName, contactEmail, consent, introRequested, introLine, ...facts } = trimmed(args);
    if (!firmName || !contactName) return invalid("Name the firm and the person.");
    if ((introLine?.length ?? 0) > MAX_INTRO) return invalid("The introduction has at most 300 characters.");
    const email = cleanEmail(contactEmail);
    // This has to run before the insert, because the check also walks through the referrals and
    // would otherwise find the new row itself.
    const isKnown = await isKnownFirm(ctx, firmName, email);
    // A known firm earns nobody a fee, so the payout choice isn't even looked up. Otherwise payTo
    // is "firm" when creditedFirm names one and "user" when it doesn't. The outcome is stored in
    // the row, so a later setPayout doesn't alter this referral.
    const creditTo = isKnown ? undefined : await creditedFirm(ctx, user, account);
    await ctx.db.insert("referrals", {
      userId: user._id,
      firmName,
      contactName,
      contactEmail: email,
      consent,
      introRequested,
      ...changes({ ...facts, introLine }),
      stage: isKnown ? "known" : "with_tolvo",
      payTo: isKnown ? "none" : creditTo ? "firm" : "user",
      ...(creditTo && { creditTo }),
    });
    // A known firm is no error: the referral is stored all the same and appears in the person's
    // list with stage "known".
    return { status: isKnown ? "known" : "received" };
  },
});

/**
 * A customer already, or somebody else's referral. The newest are looked at, as many as there is room for: anybody may
 * found firms and refer others, and must not close this to everybody.
 */
async function isKnownFirm(ctx: QueryCtx, firmName: string, email: string): Promise<boolean> {
  const name = firmName.toLowerCase();
  const domain = firmDomain(email);
  // Without the first test, an address that yields no domain would match every other one that
  // yields none, as undefined equals undefined.
  const isThere = (address = "") => domain !== undefined && firmDomain(address) === domain;
  const firms = ctx.db.query("organizations").withIndex("by_personal", (q) => q.eq("isPersonal", false));
  // First way to be known: a firm with the same name, capitals aside, or an address at the same
  // domain. Personal organizations are left out by the index.
  for (const firm of await createRowReader()(firms.order("desc"))) {
    if (firm.name.toLowerCase() === name || isThere(firm.email)) return true;
  }
  // Second way: a firm may carry another name and no matching address, yet people with this mail
  // domain already work in one. Without a domain there is nobody to look for.
  const colleagues = domain
    ? await ctx.db
        .query("users")
        .withIndex("by_mail_domain", (q) => q.eq("mailDomain", domain))
        .take(MAX_COLLEAGUES)
    : [];
  // One after the other, so that the first hit spares the remaining lookups.
  for (const { _id } of colleagues) if (await worksInFirm(ctx, _id)) return true;
  // Third way: an earlier referral by name or domain. Rows aren't told apart by who made them, so
  // the person's own earlier referrals count too.
  for (const other of await createRowReader()(ctx.db.query("referrals").order("desc"))) {
    if (other.firmName.toLowerCase() === name || isThere(other.contactEmail)) return true;
  }
  return false;
}

async function worksInFirm(ctx: QueryCtx, userId: Id<"users">): Promise<boolean> {
  const seats = await ctx.db
    .query("organizationMembers")
    .withIndex("by_user", (q) => q.eq("userId", userId))
    .take(MOST_SEATS);
  const firms = await Promise.all(seats.map((seat) => ctx.db.get(seat.organizationId)));
  // A personal organization doesn't make somebody a customer's colleague, and a seat whose
  // organization is gone is passed over.
  return firms.some((firm) => firm && !firm.isPersonal);
}

export const emailMyPhoneLink = mutation({
  args: {},
  handler: async (ctx) => {
    const user = await requireUser(ctx);
    const account = await findAccount(ctx, user._id);
    // An account that never had the link mailed counts as 0 and passes.
    if ((account?.linkMailedAt ?? 0) > Date.now() - 60_000)
      return refuse("TOO_SOON", "The link is on its way. Try again in a minute.");
    // This notes the time of the request, not of delivery. It is saved in the same transaction as
    // the scheduling below, so either both take effect or neither does.
    await patchAccount(ctx, { linkMailedAt: Date.now() });
    await ctx.scheduler.runAfter(0, internal.mail.deliver, { about: { kind: "referral link", id: user._id } });
  },
});

// The contact card that goes along with introductions

export const saveMyCard = mutation({
  args: contactCard.fields,
  handler: async (ctx, fields) => {
    const { name, mobile, ...more } = trimmed(fields);
    if (!name || !mobile) return invalid("The card needs a name and a mobile number.");
    // The patch replaces the card as a whole, so a title or office number left out this time
    // doesn't survive from the earlier card.
    const card = { name, mobile, ...changes(more) };
    const user = await patchAccount(ctx, { card });
    // A mutation can't reach the object storage, so an action writes the file once this has been
    // committed. Until noteCard has run, the account's vcardKey still names the earlier file, if
    // there is one.
    await ctx.scheduler.runAfter(0, internal.referrals.writeCard, { userId: user._id, email: user.email, card });
  },
});

export const writeCard = internalAction({
  args: { userId: v.id("users"), email: v.string(), card: contactCard },
  handler: async (ctx, { userId, email, card }): Promise<void> => {
    // A new random part for each write keeps the new card from overwriting the one that the
    // account still points to.
    const key = `user_${userId}/card/${crypto.randomUUID()}/contact.vcf`;
    // The file comes first and the key second: if writing fails, noteCard doesn't run and the
    // account keeps its earlier key.
    await writeObject(key, toVcard(card, email), "text/vcard; charset=utf-8");
    await ctx.runMutation(internal.referrals.noteCard, { userId, key });
  },
});

export const noteCard = internalMutation({
  args: { userId: v.id("users"), key: v.string() },
  handler: async (ctx, { userId, key }) => {
    const account = await findAccount(ctx, userId);
    // The account may have gone between saving the card and this call; then no key is noted.
    if (!account) return;
    await ctx.db.patch(account._id, { vcardKey: key });
    // The account was read before the patch, so its vcardKey is still the earlier key. That file
    // is deleted only now that nothing in the account points to it.
    if (account.vcardKey) await ctx.scheduler.runAfter(0, internal.storage.deleteObjects, { keys: [account.vcardKey] });
  },
});

function toVcard(card: NonNullable<Account["card"]>, email: string): string {
  // Backslash, comma and semicolon separate or escape values in a vCard, so "Miller, Ross" becomes
  // "Miller\, Ross". Line breaks are turned second; the other way round, the backslash of the new
  // "\n" would itself be doubled.
  const safe = (text: string) => text.replace(/([\\,;])/g, "\\$1").replace(/\r?\n/g, "\\n");
  const { name, mobile, title, company, office, web } = card;
  // The last word is taken as the family name. "Anna Maria Berg" has its last space at 10, so
  // familyAt is 11 and the line reads "N:Berg;Anna Maria;;;". A single word gives -1 + 1 = 0: all
  // of it is the family name and the given name stays empty.
  const familyAt = name.lastIndexOf(" ") + 1;
  const lines = [
    "BEGIN:VCARD",
    "VERSION:3.0",
    `FN:${safe(name)}`,
    `N:${safe(name.slice(familyAt))};${safe(name.slice(0, familyAt).trim())};;;`,
    ...(title ? [`TITLE:${safe(title)}`] : []),
    ...(company ? [`ORG:${safe(company)}`] : []),
    `TEL;TYPE=CELL:${safe(mobile)}`,
    ...(office ? [`TEL;TYPE=WORK:${safe(office)}`] : []),
    `EMAIL:${safe(email)}`,
    ...(web ? [`URL:${safe(web)}`] : []),
    "END:VCARD",
  ];
  // The vCard format ends each line with CRLF, the last one included.
  return `${lines.join("\r\n")}\r\n`;
}
