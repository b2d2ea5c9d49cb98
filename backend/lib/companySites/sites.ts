/** Which web sites belong to a party, and what is removed with a site that is dropped. */
import { notWebAddress, parseWebAddress, siteAddress } from "../../../shared/web-address";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { eraseDocument } from "../erase";
import { invalid } from "../errors";
import { sitesOfParty } from "./siteBriefs";

type Website = NonNullable<Doc<"parties">["websites"]>[number];

/** The form in which an address is kept; refuses what isn't a public web address. */
export function siteUrl(text: string): string {
  const url = parseWebAddress(text);
  return url ? siteAddress(url) : invalid(notWebAddress(text));
}

export const hostOf = (url: string): string => new URL(url).host;

/** Where a site's pages lie in the client's library. Two sites on one host have a folder each. */
export function folderOf(url: string): string {
  const { host, pathname } = new URL(url);
  return `Website/${host}${pathname.replace(/\/$/, "")}`;
}

export const isPageOf = (url: string, { source, relativePath, filename }: Doc<"documents">): boolean =>
  source === "web_capture" && relativePath === `${folderOf(url)}/${filename}`;

/**
 * Makes the party's sites what the list says: a dropped one takes all that was read along, a kept one stays as it is,
 * a new one waits to be read.
 */
export async function replaceSites(ctx: MutationCtx, party: Doc<"parties">, websites: Website[]): Promise<Website[]> {
  const known = await sitesOfParty(ctx, party._id);
  const readUrls = new Set(known.map((site) => siteUrl(site.url)));
  const wanted = new Map<string, Website>();
  for (const site of websites) {
    const url = siteUrl(site.url);
    const isRepeated = [...wanted.keys()].some((other) => hostOf(other) === hostOf(url));
    // Two sites of one host may come from a matter, and what was read of the second isn't thrown away.
    if (!isRepeated || readUrls.has(url)) wanted.set(url, { ...site, url });
  }
  for (const site of known) if (!wanted.has(siteUrl(site.url))) await removeSite(ctx, site);
  for (const url of wanted.keys()) if (!readUrls.has(url)) await queueSite(ctx, party, url);
  return [...wanted.values()];
}

export async function queueSite(ctx: MutationCtx, party: Doc<"parties">, url: string, comment?: string): Promise<void> {
  const siteId = await ctx.db.insert("companySites", {
    organizationId: party.organizationId,
    partyId: party._id,
    url,
    comment,
    state: "queued",
    runDone: 0,
    runTotal: 0,
    runChanged: 0,
    pageCount: 0,
    skippedPages: 0,
  });
  await ctx.scheduler.runAfter(0, internal.siteReader.read, { siteId });
}

/**
 * Gives the sites of one record to another that takes it over. Of a site that both have one is left, with all that people
 * have written about it: it can't be read on the site again.
 */
export async function moveSites(ctx: MutationCtx, fromId: Id<"parties">, toId: Id<"parties">): Promise<void> {
  const there = await sitesOfParty(ctx, toId);
  for (const site of await sitesOfParty(ctx, fromId)) {
    const same = there.find(({ url }) => url === site.url);
    if (same) {
      await ctx.db.patch(same._id, withWordsOf(same, site));
      await ctx.db.delete(site._id);
    } else await ctx.db.patch(site._id, { partyId: toId });
  }
}

function withWordsOf(kept: Doc<"companySites">, other: Doc<"companySites">): Partial<Doc<"companySites">> {
  const comments = new Set([kept.comment, other.comment].filter(Boolean));
  const written = [kept.brief, other.brief].flatMap((brief) => (brief?.edited ? [brief] : []));
  const text = [...new Set(written.map((brief) => brief.text))].join("\n\n");
  return {
    comment: [...comments].join(" ") || undefined,
    brief: written[0] ? { ...written[0], text } : (kept.brief ?? other.brief),
  };
}

export async function removeSite(ctx: MutationCtx, site: Doc<"companySites">): Promise<void> {
  const pages = ctx.db.query("documents").withIndex("by_client", (q) => q.eq("clientPartyId", site.partyId));
  for await (const page of pages) if (isPageOf(site.url, page)) await eraseDocument(ctx, page);
  await ctx.db.delete(site._id);
}
