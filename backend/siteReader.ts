/** How a client's web site is read: each week anew, and never over a summary that a person wrote. */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalAction, internalMutation, type MutationCtx, type QueryCtx } from "./_generated/server";
import { type Fetched, readSite, type SitePage } from "./lib/companySites/readSite";
import { pathOnSite } from "./lib/companySites/sitePages";
import { quoteSite, sumUp } from "./lib/companySites/siteSummary";
import { folderOf, hostOf, isPageOf, siteUrl } from "./lib/companySites/sites";
import { writeObject } from "./lib/documents/objectStorage";
import { eraseDocument } from "./lib/erase";
import { askResearch } from "./lib/gateway";
import { startIngest } from "./lib/reading/startReading";
import { texts } from "./schema/fields";

/**
 * The reading runs as an action, since it needs the network, and does its database work through
 * mutations: `begin` marks the site and lists the kept pages, `advance` notes progress, and
 * `finish` or `fail` ends the run. Pages are matched by name and hash, so unchanged ones stay and
 * only the others are stored again. Both endings schedule `readAgain` a week ahead, which starts
 * the next reading and so keeps the chain going. `startedAt` and `lastCheckedAt` also serve as
 * marks by which a delayed job sees that a later run has overtaken it.
 */
const WEEK_MS = 7 * DAY_MS;
/** Far more than any reading takes; by then nobody works on it any more. */
const GIVE_UP_MS = 15 * 60_000;
/** Reads a company's site, keeps its pages in the client's library, and sums them up. */
export const read = internalAction({
  args: { siteId: v.id("companySites") },
  handler: async (ctx, { siteId }): Promise<void> => {
    const begun = await ctx.runMutation(internal.siteReader.begin, { siteId });
    // The site's row is gone, so there is nothing to read and no record on which to note a
    // failure.
    if (!begun) return;
    const { site, known } = begun;
    const hashOf = new Map(known.map(({ name, hash }) => [name, hash]));
    // A page counts as changed if its name is new or its hash differs. A kept page without a hash
    // counts as changed too, because undefined equals no hash.
    const changedOf = (pages: readonly SitePage[]) => pages.filter(({ name, hash }) => hashOf.get(name) !== hash);
    const fail = (error: string) => ctx.runMutation(internal.siteReader.fail, { siteId, error });
    try {
      const reading = await readSite({
        url: site.url,
        known: known.flatMap(({ path }) => path ?? []),
        fetchPage,
        onProgress: (runDone, runTotal, pages) =>
          ctx.runMutation(internal.siteReader.advance, {
            siteId,
            runDone,
            runTotal,
            runChanged: changedOf(pages).length,
          }),
      });
      if ("error" in reading) return void (await fail(reading.error));
      const { pages, skipped, unreached } = reading;
      // A kept page that couldn't be reached this time stays in the list, or `finish` would erase
      // it for a passing fault. With a and b kept, a and c read, and b and d unreached, the names
      // are a, c and b.
      const names = [...pages.map(({ name }) => name), ...unreached.filter((name) => hashOf.has(name))];
      if (names.length === 0) return void (await fail("The site has no text that could be read."));
      const changed = changedOf(pages);
      // Both halves are needed. If a and b are kept and the site now has only an unaltered a,
      // nothing has changed, yet b is missing and the site isn't the same.
      const isSame = changed.length === 0 && known.every(({ name }) => names.includes(name));
      // Each run writes to a folder of its own, so a new file can't overwrite one that a kept
      // document still names while the run may yet fail.
      const folder = `org_${site.organizationId}/client_${site.partyId}/${crypto.randomUUID()}`;
      const stored = [];
      for (const { name, url, text, hash } of changed) {
        const storageKey = `${folder}/${name}`;
        // Written before `finish` runs, because a mutation can't reach the network and the
        // documents it inserts must find their files in place.
        await writeObject(storageKey, text, "text/plain; charset=utf-8");
        // The size is counted in UTF-8 bytes, not in characters: "é" has a length of 1 but takes 2
        // bytes.
        stored.push({ name, url, storageKey, sizeBytes: new TextEncoder().encode(text).length, hash });
      }
      const brief = await summarise(site, pages, isSame);
      await ctx.runMutation(internal.siteReader.finish, { siteId, names, changed: stored, isSame, skipped, brief });
    } catch (error) {
      // The cause goes to the log alone; the site's record gets a plain sentence.
      console.error("[sites] a web site couldn't be read:", error);
      await fail("The site couldn't be read.");
    }
  },
});

/**
 * The body has no type that could be relied on, so each field is tested. A missing address falls
 * back to the one asked for, missing text to an empty string, and `links` is left out unless it is
 * a list. A refusal is handed on as it came, without throwing.
 */
async function fetchPage(url: string): Promise<Fetched> {
  const answer = await askResearch("web-fetch", { url });
  if (!answer.ok) return answer;
  const { text, url: finalUrl, links } = answer.body as { text?: unknown; url?: unknown; links?: unknown };
  return {
    ok: true,
    url: typeof finalUrl === "string" ? finalUrl : url,
    text: typeof text === "string" ? text : "",
    ...(Array.isArray(links) && { links: links.map(String) }),
  };
}

/** A summary that a model or a person wrote isn't given up for quotations. */
async function summarise(
  { organizationId, brief }: Doc<"companySites">,
  pages: readonly SitePage[],
  isSame: boolean,
): Promise<{ text: string; isQuoted: boolean } | undefined> {
  // A brief is written if a person edited it or if it doesn't consist of quotations. No brief at
  // all counts as not written.
  const isWritten = brief !== undefined && (brief.edited || !brief.isQuoted);
  // Unchanged pages need no new summary if there is a written one. A quoted one is tried again
  // even then, since the model may answer this time.
  if (isSame && isWritten) return undefined;
  const written = await sumUp(organizationId, pages);
  if (written) return { text: written, isQuoted: false };
  // Quotations fill in only where no written text would be lost. In the other case the answer is
  // undefined, which tells `finish` to leave the brief alone.
  const quoted = isWritten ? undefined : quoteSite(pages);
  return quoted ? { text: quoted, isQuoted: true } : undefined;
}

/** What is kept of the site since it was read last. */
async function keptPages(ctx: QueryCtx, { partyId, url }: Doc<"companySites">): Promise<Doc<"documents">[]> {
  const library = await ctx.db
    .query("documents")
    .withIndex("by_client", (q) => q.eq("clientPartyId", partyId))
    .collect();
  // The index gives the client's whole library. The filter matters because `finish` picks the
  // documents to erase from this list.
  return library.filter((page) => isPageOf(url, page));
}

type Begun = { site: Doc<"companySites">; known: { name: string; hash?: string; path?: string }[] };

export const begin = internalMutation({
  args: { siteId: v.id("companySites") },
  handler: async (ctx, { siteId }): Promise<Begun | null> => {
    const site = await ctx.db.get(siteId);
    if (!site) return null;
    const startedAt = Date.now();
    await ctx.db.patch(siteId, { state: "reading", startedAt, runDone: 0, runTotal: 0, runChanged: 0 });
    // Scheduled in the same transaction that sets the state, so no site can be left in "reading"
    // without this timer.
    await ctx.scheduler.runAfter(GIVE_UP_MS, internal.siteReader.giveUp, { siteId, startedAt });
    // A page without `webCapture` gets no path and isn't passed on as a known path, but its name
    // and hash still take part in the comparison.
    const known = (await keptPages(ctx, site)).map(({ filename, contentHash, webCapture }) => ({
      name: filename,
      hash: contentHash,
      path: webCapture && pathOnSite(site.url, webCapture.finalUrl),
    }));
    return { site, known };
  },
});

export const advance = internalMutation({
  args: { siteId: v.id("companySites"), runDone: v.number(), runTotal: v.number(), runChanged: v.number() },
  handler: async (ctx, { siteId, ...progress }) => {
    // The site may be deleted while it is being read, and patching a row that is gone throws.
    if (await ctx.db.get(siteId)) await ctx.db.patch(siteId, progress);
  },
});

/** Ends what the backend was torn away from, as by a power failure. */
export const giveUp = internalMutation({
  args: { siteId: v.id("companySites"), startedAt: v.number() },
  handler: async (ctx, { siteId, startedAt }) => {
    const site = await ctx.db.get(siteId);
    // A run that has ended has left another state, and a later run has another `startedAt`. In
    // both cases this timer belongs to the past and does nothing.
    if (site?.state === "reading" && site.startedAt === startedAt)
      await noteFailure(ctx, siteId, "The reading was interrupted.");
  },
});

/** Reads a site again each week for as long as its client's record asks for it. */
export const readAgain = internalMutation({
  args: { siteId: v.id("companySites"), checkedAt: v.number() },
  handler: async (ctx, { siteId, checkedAt }) => {
    const site = await ctx.db.get(siteId);
    // Whoever had it read meanwhile has begun another week.
    if (site?.lastCheckedAt !== checkedAt || site.state === "queued" || site.state === "reading") return;
    // Looked up only when the week is over, so a change made to the client's record in the
    // meantime counts.
    const websites = (await ctx.db.get(site.partyId))?.websites ?? [];
    // A missing `keepUpdated` means yes; only an explicit false stops the reading. Both addresses
    // go through `siteUrl`, so they are compared in the same form.
    const isKept = websites.some(({ url, keepUpdated }) => siteUrl(url) === siteUrl(site.url) && keepUpdated !== false);
    // A site that isn't wanted now is looked at again in a week with the same `checkedAt`. The
    // chain thus goes on without reading, and takes up the site again if the record asks for it
    // later.
    if (isKept) await ctx.scheduler.runAfter(0, internal.siteReader.read, { siteId });
    else await ctx.scheduler.runAfter(WEEK_MS, internal.siteReader.readAgain, { siteId, checkedAt });
  },
});

export const fail = internalMutation({
  args: { siteId: v.id("companySites"), error: v.string() },
  handler: async (ctx, { siteId, error }) => {
    if (await ctx.db.get(siteId)) await noteFailure(ctx, siteId, error);
  },
});

/**
 * A failure counts as a check. The same `now` goes into `lastCheckedAt` and to the scheduled job,
 * which acts only if the two are equal. The kept pages and the summary stay as they were.
 */
async function noteFailure(ctx: MutationCtx, siteId: Id<"companySites">, error: string): Promise<void> {
  const now = Date.now();
  await ctx.db.patch(siteId, { state: "error", lastError: error, lastErrorAt: now, lastCheckedAt: now });
  await ctx.scheduler.runAfter(WEEK_MS, internal.siteReader.readAgain, { siteId, checkedAt: now });
}

const changedPage = v.object({
  name: v.string(),
  url: v.string(),
  storageKey: v.string(),
  sizeBytes: v.number(),
  hash: v.string(),
});

export const finish = internalMutation({
  args: {
    siteId: v.id("companySites"),
    /** Of every page that the site has now. */
    names: texts,
    changed: v.array(changedPage),
    isSame: v.boolean(),
    skipped: v.number(),
    brief: v.optional(v.object({ text: v.string(), isQuoted: v.boolean() })),
  },
  handler: async (ctx, { siteId, names, changed, isSame, skipped, brief }) => {
    const site = await ctx.db.get(siteId);
    if (!site) return;
    const party = await ctx.db.get(site.partyId);
    // Each document needs someone as its uploader: the user named in `clientOfFirm`, or else a
    // member of the organization. If there is neither, the run ends as failed before anything is
    // erased.
    const readerId = party && (party.clientOfFirm?.byUserId ?? (await anyMember(ctx, party.organizationId)));
    if (!readerId) return noteFailure(ctx, siteId, "Nobody is there to keep the pages.");
    const now = Date.now();
    // With a, b and c kept, the names a and b, and b changed, the old b and c are erased, b is
    // inserted anew and a isn't touched.
    const isReplaced = (name: string) => !names.includes(name) || changed.some((page) => page.name === name);
    // The old pages must go before the new ones are inserted. Afterwards `keptPages` could find
    // the new rows as well, and as their names are in `changed`, they would be erased at once.
    for (const old of await keptPages(ctx, site)) if (isReplaced(old.filename)) await eraseDocument(ctx, old);
    for (const { name, url, storageKey, sizeBytes, hash } of changed) {
      const documentId = await ctx.db.insert("documents", {
        organizationId: party.organizationId,
        clientPartyId: party._id,
        filename: name,
        sizeBytes,
        contentHash: hash,
        storageKey,
        fileType: "other",
        relativePath: `${folderOf(site.url)}/${name}`,
        source: "web_capture",
        status: "pending",
        uploadedBy: readerId,
        updatedAt: now,
        webCapture: { capturedAt: now, finalUrl: url, itemId: storageKey },
      });
      await startIngest(ctx, documentId);
    }
    const summary = brief && { ...brief, sites: [hostOf(site.url)], pageCount: names.length, createdAt: now };
    // In a Convex patch `lastError: undefined` removes the field, whereas a key that is left out
    // keeps its value. So `lastChangedAt` and the brief stay as they are when there is nothing new
    // for them.
    await ctx.db.patch(siteId, {
      state: "ready",
      runDone: site.runTotal,
      runChanged: changed.length,
      pageCount: names.length,
      skippedPages: skipped,
      lastCheckedAt: now,
      lastError: undefined,
      ...(!isSame && { lastChangedAt: now }),
      ...(summary && newBrief(site, summary)),
    });
    await ctx.scheduler.runAfter(WEEK_MS, internal.siteReader.readAgain, { siteId, checkedAt: now });
  },
});

type Brief = NonNullable<Doc<"companySites">["brief"]>;

/** What somebody has written themselves is never overwritten: the new text waits for their word. */
function newBrief(
  { brief }: Doc<"companySites">,
  summary: Omit<Brief, "shared" | "edited">,
): Partial<Doc<"companySites">> {
  if (brief?.edited) return { held: { text: summary.text, heldReason: "The summary was edited by hand" } };
  // A new text starts as not shared, even if the one it replaces was shared.
  return { brief: { ...summary, shared: false, edited: false } };
}

async function anyMember(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Id<"users"> | undefined> {
  const seat = await ctx.db
    .query("organizationMembers")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .first();
  return seat?.userId;
}
