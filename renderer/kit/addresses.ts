/** Which addresses in other people's text may be followed or loaded. */

/** Links that the application writes itself, into a matter's documents and authorities. */
export const APP_LINK_SCHEME = "tolvo-cite:";

export const isNavigableHref = (href: unknown): href is string =>
  typeof href === "string" && /^(https?|mailto|tel):/i.test(href.trim());

export const isExternalHttpHref = (href: unknown): href is string =>
  typeof href === "string" && /^https?:/i.test(href.trim());

/** True for pictures that the application made or ships; any other would tell its server who reads the text. */
export function isAppMintedImageSrc(src: unknown, origin: string): boolean {
  const address = typeof src === "string" ? src.trim() : "";
  if (!address || address.startsWith("//")) return false;
  if (/^(blob:|data:image\/)/i.test(address)) return true;
  if (!/^[a-z][a-z\d+.-]*:/i.test(address)) return staysOnHost(address);
  // Every file address has the origin "null", so an equal one says nothing there.
  return origin !== "" && origin !== "null" && URL.parse(address)?.origin === origin;
}

export const pageOrigin = (): string => (typeof window === "undefined" ? "" : window.location.origin);

/** Browsers read backslashes as slashes, so that "/\host/p.png" leads to another host without naming a scheme. */
function staysOnHost(relative: string): boolean {
  return URL.parse(relative, "https://here.invalid/")?.host === "here.invalid";
}
