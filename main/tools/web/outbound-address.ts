/**
 * Which web addresses may be opened: https only, and none that is long or holds an e-mail address or phone number,
 * since it could carry a client's data out.
 */

export type OutboundVerdict = { allow: true } | { allow: false; code: keyof typeof REASONS; reason: string };

const OUTBOUND_URL_MAX_CHARS = 1024;
const OUTBOUND_URL_MAX_QUERY_CHARS = 300;

/**
 * The keys are also the codes of OutboundVerdict, so a new reason extends that type by itself. The
 * figures in two of the texts repeat the limits above and must change with them.
 */
const REASONS = {
  not_a_url: "That is not a valid web address.",
  not_https: "Only https web pages can be read.",
  too_long: "That address is too long to send (over 1024 characters).",
  query_too_long: 'That address carries too much after the "?" to send (over 300 characters).',
  search_engine: "Search-engine pages can't be read as pages: run a search instead.",
  email: "That page's address contains an email address.",
  phone: "That page's address contains a phone number.",
} as const;

const SEARCH_ENGINE_HOSTS =
  /(?:^|\.)(?:(?:google|yandex)(?:\.[a-z]{2,3}){1,2}|bing\.com|duckduckgo\.com|search\.yahoo\.com|yahoo\.com|baidu\.com|search\.brave\.com|ecosia\.org|startpage\.com|ask\.com|aol\.com|perplexity\.ai|you\.com|kagi\.com)\.?$/i;
const EMAIL = /[^\s@]+@[^\s@]+\.[a-z]{2,}/i;
/**
 * The last four digits need a separator before them, so 555-123-4567 matches while ten digits in
 * one run do not.
 */
const PHONE = /(?<!\w)(?:\+?1[ .-]?)?\(?\d{3}\)?[ .-]?\d{3}[ .-]\d{4}(?!\w)/;

export function evaluateOutboundUrl(address: string): OutboundVerdict {
  const code = findFault(address.trim());
  return code ? { allow: false, code, reason: REASONS[code] } : { allow: true };
}

function findFault(address: string): keyof typeof REASONS | undefined {
  // The first fault found decides the answer. This check has to come first, since new URL throws
  // on text it can't parse.
  if (!URL.canParse(address)) return "not_a_url";
  const { protocol, hostname, pathname, search, hash } = new URL(address);
  if (protocol !== "https:") return "not_https";
  if (address.length > OUTBOUND_URL_MAX_CHARS) return "too_long";
  if (search.length + hash.length > OUTBOUND_URL_MAX_QUERY_CHARS) return "query_too_long";
  if (SEARCH_ENGINE_HOSTS.test(hostname)) return "search_engine";
  const text = decode([pathname, search, hash].join(" "));
  if (EMAIL.test(text)) return "email";
  // Separators become blanks, so a number spread over path segments is found too: /555/123/4567 is
  // tested as 555 123 4567.
  return PHONE.test(text.replace(/[/?&=#_.-]+/g, " ")) ? "phone" : undefined;
}

function decode(text: string): string {
  try {
    // Plus signs are turned into blanks before decoding, so an encoded %2B still comes out as a
    // real plus.
    return decodeURIComponent(text.replace(/\+/g, " "));
  } catch {
    return text; // a stray "%" is no escape
  }
}
