/** Which pages of a company's web site are worth reading, and in which order. */

/** More would tell little new about a company, and take its server and the firm's model long. */
export const MAX_PAGES = 40;
const TELLING =
  /about|company|who-we-are|what-we-do|team|leadership|management|people|service|product|solution|brand|location|office|contact|history|investor|imprint|legal/;
const PASSING =
  /blog|news|press|event|tag|category|archive|author|login|signin|account|cart|checkout|search|privacy|cookie|terms|career|job|\d{4}/;
const FILE = /\.(?!html?$|php$|aspx?$)[a-z\d]{2,5}$/i;

/** The path of a page below the site's own address; undefined for what lies elsewhere or is no page. */
export function pathOnSite(siteUrl: string, link: string, page = siteUrl): string | undefined {
  if (!URL.canParse(link, page)) return undefined;
  const [site, url] = [new URL(siteUrl), new URL(link, page)];
  const isSameHost = withoutWww(url.host) === withoutWww(site.host);
  if (!isSameHost || !/^https?:$/.test(url.protocol) || FILE.test(url.pathname)) return undefined;
  const base = site.pathname.replace(/\/$/, "");
  const path = url.pathname.replace(/\/+$/, "");
  return path === base || path.startsWith(`${base}/`) ? path.slice(base.length) : undefined;
}

const withoutWww = (host: string) => host.toLowerCase().replace(/^www\./, "");

/** The most telling pages first; of two alike the one nearer to the front. */
export function byWorth(a: string, b: string): number {
  return worthOf(b) - worthOf(a) || a.length - b.length || (a < b ? -1 : 1);
}

function worthOf(path: string): number {
  const plain = path.toLowerCase();
  const depth = plain.split("/").length - 1;
  return (TELLING.test(plain) ? 3 : 0) - (PASSING.test(plain) ? 4 : 0) - depth;
}

/** The addresses that a sitemap names: pages, or in its index further sitemaps. */
export function readSitemap(xml: string): { pages: string[]; maps: string[] } {
  const addresses = [...xml.matchAll(/<loc>\s*(?:<!\[CDATA\[)?\s*([^<\]\s]+)/gi)].map(([, address = ""]) =>
    address.replaceAll("&amp;", "&"),
  );
  return /<sitemapindex/i.test(xml) ? { pages: [], maps: addresses } : { pages: addresses, maps: [] };
}
