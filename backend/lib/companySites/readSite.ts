/** Reads a company's web site: its first page, then what its sitemap and its own links lead to, the telling ones first. */
import { sha256 } from "../../../shared/sha256";
import { cutText } from "../../../shared/text/cut-text";
import { speaksToMachines } from "../wordsToMachines";
import { byWorth, MAX_PAGES, pathOnSite, readSitemap } from "./sitePages";

export type SitePage = { name: string; path: string; url: string; text: string; hash: string };
export type Fetched =
  { ok: true; url: string; text: string; links?: string[] } | { ok: false; status: number; reason?: string };
export type SiteReading = {
  pages: SitePage[];
  /** Left out because their text was aimed at an AI. */
  skipped: number;
  /** Names of pages that were kept before and couldn't be reached this time: that says nothing about them. */
  unreached: string[];
};

const READ_LIMIT_MS = 8 * 60_000;
const MAX_FOUND = 2_000;
const MAX_SITEMAPS = 3;
const MAX_PAGE_LENGTH = 100_000;
const GONE = [400, 403, 404];
/** Where companies say what they do, for a first page whose links nobody could read. */
const USUAL_PATHS = ["/about", "/about-us", "/company", "/services", "/products", "/contact"];

export async function readSite(options: {
  url: string;
  /** The paths of the pages that are kept of it. */
  known: readonly string[];
  fetchPage: (url: string) => Promise<Fetched>;
  onProgress: (done: number, total: number, pages: readonly SitePage[]) => Promise<unknown>;
  now?: () => number;
}): Promise<SiteReading | { error: string }> {
  const { url, known, fetchPage, onProgress, now = Date.now } = options;
  const end = now() + READ_LIMIT_MS;
  const front = await fetchPage(url);
  if (!front.ok) return { error: front.reason ?? "The site couldn't be reached." };
  // A site may have moved to another name, and its pages with it.
  const site = new URL(front.url).origin + new URL(url).pathname.replace(/\/$/, "");

  const waiting = new Set<string>(known.filter((path) => path !== ""));
  const done = new Set<string>([""]);
  const note = (links: readonly string[], page: string) => {
    for (const link of links) {
      const path = pathOnSite(site, link, page);
      if (path !== undefined && !done.has(path) && waiting.size < MAX_FOUND) waiting.add(path);
    }
  };
  const reading: SiteReading = { pages: [], skipped: 0, unreached: [] };
  const keep = async (path: string, { url, text }: Extract<Fetched, { ok: true }>) => {
    if (speaksToMachines(text)) return void reading.skipped++;
    const page = text.trim() ? await toPage(path, url, text) : undefined;
    if (page && reading.pages.every(({ name, hash }) => name !== page.name && hash !== page.hash))
      reading.pages.push(page);
  };
  await keep("", front);
  note(front.links ?? USUAL_PATHS.map((path) => site + path), front.url);
  note(await sitemapOf(site, fetchPage), site);

  while (waiting.size > 0 && done.size < MAX_PAGES && now() < end) {
    await onProgress(done.size, Math.min(done.size + waiting.size, MAX_PAGES), reading.pages);
    const [path = ""] = [...waiting].sort(byWorth);
    waiting.delete(path);
    done.add(path);
    const page = await fetchPage(site + path);
    if (page.ok) {
      await keep(path, page);
      note(page.links ?? [], page.url);
    } else if (!GONE.includes(page.status)) reading.unreached.push(nameOf(path));
  }
  await onProgress(done.size, done.size, reading.pages);
  return reading;
}

async function sitemapOf(site: string, fetchPage: (url: string) => Promise<Fetched>): Promise<string[]> {
  const found: string[] = [];
  const maps = [`${new URL(site).origin}/sitemap.xml`];
  for (let read = 0; maps.length > 0 && read <= MAX_SITEMAPS; read++) {
    const map = maps.shift() ?? "";
    // Whoever keeps a site could name any other place here.
    const answer =
      pathOnSite(new URL(site).origin, map.replace(/\.xml$/, "")) === undefined ? undefined : await fetchPage(map);
    if (!answer?.ok) continue;
    const { pages, maps: more } = readSitemap(answer.text);
    found.push(...pages);
    maps.push(...more);
  }
  return found;
}

async function toPage(path: string, url: string, wholeText: string): Promise<SitePage> {
  const text = cutText(wholeText, MAX_PAGE_LENGTH);
  return { name: nameOf(path), path, url, text, hash: await sha256(text) };
}

/** The page's file name in the client's library. */
export function nameOf(path: string): string {
  const plain = path
    .replace(/%20/g, " ")
    .replace(/[^\p{L}\p{N}._-]+/gu, " ")
    .trim()
    .slice(0, 150);
  return `${plain || "index"}.txt`;
}
