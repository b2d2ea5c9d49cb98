/** A reply notes in brackets where it has looked things up: `[verified: SOURCE]`, `[web: ADDRESS]`. */

const SOURCE_TAG = /(?<!\s)\s*\[verified:\s*[^\]\r\n]{1,60}\]/g;
const WEB_PAGES = /\[web:\s*([^\]\r\n]{1,2000})\](?!\()/gi;

/**
 * Leaves out where an authority was looked up: that is for the checks of a reply, not for its reader. Of web pages the
 * reader sees the site, as a link.
 */
export const withLinkedSources = (reply: string): string =>
  readable(reply, ({ hostname, href }) => `[${hostname.replace(/^www\./, "")}](<${href}>)`);

/** The same for what leaves the screen: on paper nobody can press a link. */
export const withWrittenSources = (reply: string): string => readable(reply, ({ href }) => href);

const readable = (reply: string, show: (page: URL) => string): string =>
  reply.replace(SOURCE_TAG, "").replace(WEB_PAGES, (written, list: string) => {
    const addresses = Array.from(list.matchAll(/[^\s<>]+/g), ([word]) => word.replace(/[;,]$/, "")).filter(Boolean);
    const pages = addresses.map(pageAt);
    return pages.every((page) => page !== undefined) ? `(${pages.map(show).join(", ")})` : written;
  });

function pageAt(address: string): URL | undefined {
  const url = /^https?:\/\//i.test(address) ? address : `https://${address}`;
  return URL.canParse(url) && new URL(url).hostname.includes(".") ? new URL(url) : undefined;
}
