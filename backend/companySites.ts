/** A client's web sites: which are read, their summaries, and who may correct those or have a site read again. */
import { v } from "convex/values";
import { cutText } from "../shared/text/cut-text";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { currentUser, findRecord, forbid, isOfFirm, matterAccess, requireRecord } from "./access";
import { sitesOfParty, websiteBrief } from "./lib/companySites/siteBriefs";
import { hostOf, queueSite, removeSite, siteUrl } from "./lib/companySites/sites";
import { changeParty } from "./lib/conflicts/filedNames";
import { invalid, notFound } from "./lib/errors";
import { linksOfMatter } from "./lib/matters/placesOnMatters";
import { mutation } from "./lib/mutation";
import { refuseOverNewer, seenTexts } from "./lib/newerTexts";
import { sayIn } from "./lib/ownWords";
import { findKeptParty } from "./lib/parties/keptParty";
import { withNotes } from "./lib/parties/longNotes";
import { logContacts, logToldChange } from "./lib/parties/partyContactsLog";
import { maybeText } from "./schema/fields";

type Site = Doc<"companySites">;
/**
 * A longer comment is cut to this length, not refused.
 */
const MAX_COMMENT = 300;
/**
 * Changes name a site by its party and address, not by its row's id; findSite matches the two.
 */
const onParty = { partyId: v.id("parties"), url: v.string() };

const toCompanySite = (site: Site) => ({ ...site, host: hostOf(site.url) });

// Reading

/**
 * What an attorney notes of a site, or writes into its summary, stands there on every matter of the party: only the firm
 * reads it.
 */
async function sitesShown(ctx: QueryCtx, partyId: Id<"parties">, seesWords: boolean): Promise<Site[]> {
  const sites = await sitesOfParty(ctx, partyId);
  if (seesWords) return sites;
  // For others the comment is dropped, and an edited summary leaves no summary at all, not even a
  // sign that there is one.
  return sites.map(({ comment, brief, ...site }) => ({ ...site, ...(brief && !brief.edited && { brief }) }));
}

/**
 * Answers null alike for an unknown id, no user and no access, so the caller can't tell these
 * apart.
 */
export const forCompany = query({
  args: { partyId: v.string(), site: maybeText },
  handler: async (ctx, { partyId, site: chosen }) => {
    const id = ctx.db.normalizeId("parties", partyId);
    const party = id && (await findKeptParty(ctx, id));
    const user = party && (await currentUser(ctx));
    if (!user) return null;
    const canDecide = await isOfFirm(ctx, party.organizationId);
    // Someone outside the firm gets in through a matter of this client that is open to them.
    if (!canDecide && !(await readsForClient(ctx, user, party._id))) return null;
    const sites = (await sitesShown(ctx, party._id, canDecide)).map(({ brief, held, ...site }) => {
      // The choice is compared with the start of the address: "harlow.example" also brings the
      // texts of "harlow.example/retail". Just the address is put in lower case, so the choice
      // must arrive that way.
      const place = site.url.replace(/^https:\/\//, "");
      // The texts are long, and only one of them is open at a time.
      const texts = chosen && place.toLowerCase().startsWith(chosen) ? { brief, held } : {};
      return { ...toCompanySite(site), ...texts };
    });
    return { sites, canDecide };
  },
});

/**
 * One open matter is enough. It must have the party as its client; a matter where the party has
 * another role doesn't count.
 */
async function readsForClient(ctx: QueryCtx, user: Doc<"users">, partyId: Id<"parties">): Promise<boolean> {
  const matters = await ctx.db
    .query("projects")
    .withIndex("by_client", (q) => q.eq("clientPartyId", partyId))
    .collect();
  const access = await Promise.all(matters.map((matter) => matterAccess(ctx, matter, user)));
  return access.some((each) => each !== null);
}

export const forMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return null;
    const companyId = (await ctx.db.get(matter.organizationId))?.companyPartyId;
    const seesWords = await isOfFirm(ctx, matter.organizationId);
    const isClient = (link: Doc<"matterParties">) => link.partyId === matter.clientPartyId && link.role === "client";
    // Puts the client first: true counts as 1, so its link sorts ahead, and the rest keep their
    // order.
    const links = (await linksOfMatter(ctx, matter._id)).sort((a, b) => Number(isClient(b)) - Number(isClient(a)));
    const parties = await Promise.all(
      links.map(async ({ partyId, role, designation }) => {
        const party = await ctx.db.get(partyId);
        // An empty list stands for a party that no longer exists and vanishes when the lists are
        // flattened below.
        if (!party) return [];
        // A party without a type counts as an individual. Witnesses are left out even when they
        // are organisations.
        const canHaveWebsites = (party.entityType ?? "individual") !== "individual" && role !== "witness";
        const sites = (await sitesShown(ctx, partyId, seesWords)).map(toCompanySite);
        // True for the party that stands for the firm's own company.
        const editedElsewhere = partyId === companyId;
        return [{ partyId, name: party.name, role, designation, canHaveWebsites, editedElsewhere, sites }];
      }),
    );
    return { organizationId: matter.organizationId, parties: parties.flat() };
  },
});

export const briefForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const client = matter?.clientPartyId && (await ctx.db.get(matter.clientPartyId));
    if (!client) return null;
    // The filter must come before the summary is put together, or edited words would reach readers
    // outside the firm.
    const known = await sitesShown(ctx, client._id, await isOfFirm(ctx, matter.organizationId));
    const brief = websiteBrief(known);
    if (!brief) return null;
    // The summary lists hosts and not full addresses, so the comments are looked up by host too.
    const comments = new Map(known.map(({ url, comment }) => [hostOf(url), comment]));
    // With a comment, an entry reads "harlow.example, of which the attorney notes: The parent
    // company"; without one, it is the host alone.
    const sites = brief.sites.map((host) => {
      const comment = comments.get(host);
      return comment ? `${host}, of which the attorney notes: ${comment}` : host;
    });
    return { clientName: client.name, ...brief, sites };
  },
});

export const partyBriefsForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const seesWords = await isOfFirm(ctx, matter.organizationId);
    // The client is left out under whatever role it is linked, since briefForMatter answers for
    // it.
    const others = (await linksOfMatter(ctx, matter._id)).filter((link) => link.partyId !== matter.clientPartyId);
    const briefs = await Promise.all(
      others.map(async ({ partyId, role, designation }) => {
        const party = await ctx.db.get(partyId);
        const known = await sitesShown(ctx, partyId, seesWords);
        const brief = websiteBrief(known);
        if (!party || !brief) return [];
        // The comment goes out as a field of its own here; for readers outside the firm,
        // sitesShown has already removed it.
        const sites = known.map(({ url, comment }) => ({ url, comment }));
        const { pageCount, updatedAt, text } = brief;
        return [{ partyName: party.name, role, designation, sites, pageCount, updatedAt, text }];
      }),
    );
    return briefs.flat();
  },
});

// Changing

async function requireSite(ctx: MutationCtx, { partyId, url }: { partyId: Id<"parties">; url: string }): Promise<Site> {
  // Access to the party is checked before the site is looked up, so a refused caller doesn't learn
  // whether the address is listed.
  const party = await requireRecord(ctx, "member", partyId);
  return (await findSite(ctx, party._id, url)) ?? notFound("This web site is no longer listed.");
}

async function findSite(ctx: QueryCtx, partyId: Id<"parties">, url: string): Promise<Site | undefined> {
  const wanted = siteUrl(url);
  return (await sitesOfParty(ctx, partyId)).find((site) => siteUrl(site.url) === wanted);
}

export const editBrief = mutation({
  args: { ...onParty, text: v.string(), seenTexts },
  handler: async (ctx, { text, seenTexts, ...place }) => {
    const site = await requireSite(ctx, place);
    // Must run before the patch, while the stored text can still be compared with what the writer
    // had seen.
    await refuseOverNewer(site.brief ?? {}, { text }, seenTexts);
    const now = Date.now();
    const empty = { shared: false, sites: [hostOf(site.url)], pageCount: site.pageCount, createdAt: now };
    // The later spreads win: the defaults serve a site without a summary, while an existing one
    // keeps its date and sources and changes in text and edited alone.
    await ctx.db.patch(site._id, { brief: { ...empty, ...site.brief, text, edited: true } });
    const party = await ctx.db.get(site.partyId);
    // Saving the same text again still marks it as edited but writes nothing to the log.
    if (party && text !== site.brief?.text) await logToldChange(ctx, party, "web site's summary");
  },
});

export const decideHeldBrief = mutation({
  args: { ...onParty, use: v.boolean() },
  handler: async (ctx, { use, ...place }) => {
    const site = await requireSite(ctx, place);
    // Nothing is waiting, for instance because someone else has already decided.
    if (!site.held) return;
    const { url, pageCount, held } = site;
    const brief = { text: held.text, shared: false, sites: [hostOf(url)], pageCount, createdAt: Date.now() };
    // The held text goes either way. If used, it replaces the present summary and counts as
    // unedited, so readers outside the firm may see it; if not, the present one stays and nothing
    // is logged.
    await ctx.db.patch(site._id, { held: undefined, ...(use && { brief: { ...brief, edited: false } }) });
    const party = use && (await ctx.db.get(site.partyId));
    if (party) await logToldChange(ctx, party, "web site's summary");
  },
});

export const updateNow = mutation({
  args: onParty,
  handler: async (ctx, place) => {
    const site = await requireSite(ctx, place);
    // A reading that is waiting or under way is left alone, so a second request neither resets its
    // counters nor starts another beside it.
    if (site.state === "queued" || site.state === "reading") return;
    // The state and the scheduled reading belong to one transaction: either both take hold or
    // neither does.
    await ctx.db.patch(site._id, { state: "queued", runDone: 0, runTotal: 0, runChanged: 0 });
    await ctx.scheduler.runAfter(0, internal.siteReader.read, { siteId: site._id });
  },
});

/** A party keeps its sites on every matter, also on those that an outsider on this one knows nothing of. */
async function requireSites(ctx: MutationCtx, matterId: Id<"projects">): Promise<void> {
  const matter = await requireRecord(ctx, "write", matterId);
  // The right to write on the matter isn't enough; the caller must also belong to the firm.
  if (!(await isOfFirm(ctx, matter.organizationId))) forbid("member", await sayIn(ctx, matter.organizationId));
}

/**
 * Gives null unless the kept party is linked to this matter, so access to one matter can't be used
 * to change a party that isn't on it.
 */
async function findOnMatter(ctx: QueryCtx, matterId: Id<"projects">, partyId: Id<"parties">) {
  const party = await findKeptParty(ctx, partyId);
  const isThere = (await linksOfMatter(ctx, matterId)).some((link) => link.partyId === party?._id);
  return party && isThere ? withNotes(ctx, party) : null;
}

export const setSiteForMatter = mutation({
  args: { matterId: v.id("projects"), ...onParty, comment: v.string() },
  handler: async (ctx, { matterId, partyId, url: address, ...args }) => {
    await requireSites(ctx, matterId);
    const party = await findOnMatter(ctx, matterId, partyId);
    if (!party) return invalid("This party doesn't stand on the matter.");
    if ((party.entityType ?? "individual") === "individual")
      return invalid("Web sites are kept for organisations only.");
    // A blank comment becomes undefined, which removes the field when an existing site is patched.
    const comment = cutText(args.comment.trim(), MAX_COMMENT) || undefined;
    const url = siteUrl(address);
    const known = await findSite(ctx, party._id, url);
    // For a listed site just the comment changes; nothing is logged and no reading is queued.
    if (known) return void (await ctx.db.patch(known._id, { comment }));
    await changeParty(ctx, party._id, { websites: [...(party.websites ?? []), { url, keepUpdated: true }] });
    // The party was read before the change and so still has the former list, which the log needs.
    await logContacts(ctx, party);
    await queueSite(ctx, party, url, comment);
  },
});

export const removeSiteForMatter = mutation({
  args: { matterId: v.id("projects"), ...onParty },
  handler: async (ctx, { matterId, partyId, url }) => {
    await requireSites(ctx, matterId);
    const party = await findOnMatter(ctx, matterId, partyId);
    // A party that isn't on the matter ends this quietly, whereas setSiteForMatter refuses with a
    // message.
    if (!party) return;
    const wanted = siteUrl(url);
    // Compares the normalized addresses, so an entry goes even if it was written differently.
    const websites = (party.websites ?? []).filter((site) => siteUrl(site.url) !== wanted);
    await ctx.db.patch(party._id, { websites });
    await logContacts(ctx, party);
    // The party's list and the site's own row are separate records. The address leaves the list
    // even when no row is found.
    const site = await findSite(ctx, party._id, url);
    if (site) await removeSite(ctx, site);
  },
});
