/** How far web sites have been read, as a client's page, a matter and the page of one site say it. */
import type { FunctionReturnType } from "convex/server";
import type { api as backend } from "../../../backend/_generated/api";
import { counted } from "../../../shared/text/counted";
import type { CompanySite } from "./site-address";

export type ReadSite = NonNullable<FunctionReturnType<typeof backend.companySites.forCompany>>["sites"][number];
/**
 * The times are optional, so a site without them can be described too; the sentences then leave
 * the dates out.
 */
type Reading = Pick<ReadSite, "state" | "runDone" | "runTotal" | "pageCount"> &
  Partial<Pick<ReadSite, "lastCheckedAt" | "lastChangedAt" | "lastErrorAt">>;

/**
 * No locale is given, so the order and the words of a date follow the reader's system.
 */
const DATE = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric", year: "numeric" });
export const when = (time: number): string => DATE.format(time);

export const displayHost = (url: string): string => url.replace(/^https?:\/\//, "").replace(/\/$/, "");

/** The one of a list that the address names. */
export const findSite = <Site extends { url: string }>(sites: readonly Site[], place: string): Site | undefined =>
  sites.find(({ url }) => displayHost(url).toLowerCase() === place.toLowerCase());

/**
 * False for a missing site, although `readingLine` calls that same site waiting.
 */
export const isBeingRead = (site: Pick<ReadSite, "state"> | undefined): boolean =>
  site?.state === "queued" || site?.state === "reading";

/** Said before a site is removed: whoever adds it again gets its pages back, and nothing that people have written. */
export const wordsLostWith = (site: { comment?: string; brief?: { edited: boolean } } | undefined): string =>
  site?.comment || site?.brief?.edited ? " What people have written about it is lost." : "";

/**
 * After the queued and reading states only the page count decides: none means a failed reading,
 * and otherwise the dates that are known follow the count.
 */
export function readingLine(site: Reading | undefined): string {
  if (!site || site.state === "queued") return "waiting to be read";
  const { runDone, runTotal, pageCount, lastCheckedAt, lastChangedAt, lastErrorAt } = site;
  // The total is 0 until the pages have been found; without this check the line would say "0 of 0
  // pages".
  if (site.state === "reading") return runTotal > 0 ? `being read · ${runDone} of ${runTotal} pages` : "being read";
  if (pageCount === 0) return lastErrorAt ? `could not be read on ${when(lastErrorAt)}` : "could not be read";
  // A missing time leaves `undefined` in the list, and the filter removes it before joining, so no
  // stray dot appears.
  return [
    `${counted(pageCount, "page")} read`,
    lastCheckedAt && `last checked ${when(lastCheckedAt)}`,
    lastChangedAt && `last changed ${when(lastChangedAt)}`,
  ]
    .filter(Boolean)
    .join(" · ");
}

export function overviewLine(sites: readonly Pick<ReadSite, "url" | "state" | "pageCount">[]): string {
  // Counts the sites being read as well, since pages they already have still count.
  const pages = sites.reduce((sum, { pageCount }) => sum + pageCount, 0);
  const running = sites.filter(isBeingRead).map(({ url }) => displayHost(url));
  // A site in progress outranks the general count: with `a.example` queued and 3 pages in all, the
  // line is "reading a.example · 3 pages so far".
  if (running.length > 0)
    return `reading ${running.join(", ")}${pages > 0 ? ` · ${counted(pages, "page")} so far` : ""}`;
  return `${counted(sites.length, "website")} · ${counted(pages, "page")} read`;
}

/** How far the reading is, from 0 to 1; unknown until its pages have been found. */
export function readingProgress(site: Reading | undefined): { heading: string; value?: number } {
  // Takes in a missing, a queued and even a finished site, because the panel may ask before the
  // server has changed the state.
  if (site?.state !== "reading") return { heading: "Starting the update" };
  const { runDone, runTotal } = site;
  // Has to come before the division: 0 / 0 is NaN, which `Math.min` and `Math.max` pass on to the
  // bar.
  if (runTotal === 0) return { heading: "Finding this website's pages" };
  // A bar without any length looks broken.
  const value = Math.max(0.04, Math.min(1, runDone / runTotal));
  if (runDone >= runTotal) return { heading: "Finishing: updating what Tolvo learned", value };
  // The page in hand is one past those done: with 12 of 40 done it says page 13 and the value is
  // 0.3.
  return { heading: `Checking page ${Math.min(runDone + 1, runTotal)} of ${runTotal}`, value };
}

type ReadState = Pick<CompanySite, "state" | "runDone" | "runTotal" | "pageCount" | "lastCheckedAt" | "lastError">;

export function statusOf(site: ReadState): { text: string; tone: "muted" | "error" } {
  // `||` and not `??`, so a blank error text also gets the general sentence.
  if (site.state === "error") return { text: site.lastError || "Couldn't be read", tone: "error" };
  return { text: progressOf(site), tone: "muted" };
}

/**
 * `statusOf` has dealt with `error` before this is called, so whatever is neither queued nor being
 * read is taken as finished.
 */
function progressOf({ state, runDone, runTotal, pageCount, lastCheckedAt }: ReadState): string {
  if (state === "queued") return "Waiting to be read";
  if (state === "reading") {
    // Capped, so a count that runs past the total, such as 12 of 10, reads "10 of 10".
    return runTotal > 0 ? `Reading ${Math.min(runDone, runTotal)} of ${runTotal} pages` : "Reading";
  }
  const pages = counted(pageCount, "page");
  return lastCheckedAt ? `${pages} · read ${when(lastCheckedAt)}` : pages;
}

/** How far a web site of the client has been read. */
export function siteLine(
  { url, keepUpdated }: { url: string; keepUpdated?: boolean },
  sites: readonly Pick<
    ReadSite,
    "url" | "state" | "runDone" | "runTotal" | "pageCount" | "skippedPages" | "lastCheckedAt" | "lastErrorAt"
  >[],
): string {
  // `findSite` strips the stored addresses but not the place it is given. With the full url,
  // scheme included, nothing would match.
  const site = findSite(sites, displayHost(url));
  // A listed site that has no reading data yet counts as waiting.
  if (!site || site.state === "queued") return "Waiting to be read";
  if (site.state === "reading") {
    return site.runTotal > 0 ? `Being read: ${site.runDone} of ${site.runTotal} pages` : "Being read";
  }
  if (site.pageCount === 0) {
    return site.lastErrorAt ? `Could not be read on ${when(site.lastErrorAt)}` : "Could not be read";
  }
  // 24 pages with 2 skipped, no check time and no `keepUpdated` give "24 pages read, kept updated,
  // 2 left out (text aimed at an AI)". Only an explicit `false` reads as not kept updated.
  return [
    `${counted(site.pageCount, "page")} read`,
    site.lastCheckedAt && `last on ${when(site.lastCheckedAt)}`,
    keepUpdated === false ? "not kept updated" : "kept updated",
    site.skippedPages > 0 && `${site.skippedPages} left out (text aimed at an AI)`,
  ]
    .filter(Boolean)
    .join(", ");
}
