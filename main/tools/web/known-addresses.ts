/** The web addresses that a session knows: those in the user's message, and what searches have found since. */

/** Ends at whatever closes an address in prose, markdown or JSON. */
const URL_IN_TEXT = /https:\/\/[^\s<>"'`\\)\]}]+/gi;

export function createWebUrlAllowance() {
  const known = new Set<string>();
  const note = (text: string) => {
    // JSON may write its slashes escaped.
    for (const address of webUrlsIn(text.replaceAll("\\/", "/"))) known.add(address);
  };
  return {
    /** A new turn knows only what its message says. */
    reset(userText: string): void {
      known.clear();
      for (const address of webUrlsIn(userText)) known.add(address);
    },
    note,
    has(address: string): boolean {
      const canonical = canonicalWebUrl(address);
      return canonical !== undefined && known.has(canonical);
    },
  };
}

export function webUrlsIn(text: string): string[] {
  const addresses = [...text.matchAll(URL_IN_TEXT)].flatMap(
    ([match]) => canonicalWebUrl(match.replace(/[.,;:!?]+$/, "")) ?? [],
  );
  return [...new Set(addresses)];
}

/**
 * The pages that a search has found. Addresses within their texts don't count: whoever wrote those could learn what
 * stands in the matter from which of many is opened. Nor do those of the query, which the answer may only repeat.
 */
export function pagesFound(body: string, query: string): string[] {
  const asked = new Set(webUrlsIn(query));
  const found: string[] = [];
  try {
    JSON.parse(body, (_, value) => {
      const address = typeof value === "string" && !/\s/.test(value.trim()) ? canonicalWebUrl(value) : undefined;
      if (address && !asked.has(address)) found.push(address);
      return value;
    });
  } catch {
    return []; // the text of one document
  }
  return found;
}

/** One form for every spelling of an https address. What follows "#" never leaves the computer. */
export function canonicalWebUrl(address: string): string | undefined {
  const url = parseHttps(address);
  if (!url) return undefined;
  url.hash = "";
  return url.pathname === "/" && !url.search ? url.href.replace(/\/$/, "") : url.href;
}

/** The name under which the user allows a whole site. Only a named host has one. */
export function siteOf(address: string): string | undefined {
  const url = parseHttps(address);
  if (!url || url.username || url.password) return undefined;
  const host = url.hostname.toLowerCase().replace(/\.$/, "");
  if (/^(\d{1,3}\.){3}\d{1,3}$/.test(host) || !/^[a-z0-9-]+(\.[a-z0-9-]+)+$/.test(host)) return undefined;
  return host.replace(/^www\./, "");
}

function parseHttps(address: string): URL | undefined {
  const text = address.trim();
  const url = URL.canParse(text) ? new URL(text) : undefined;
  return url?.protocol === "https:" ? url : undefined;
}
