/** The address of a public web site as somebody types it, with or without its scheme. */
const PRIVATE_IPV4 =
  /^(?:0|10|127|169\.254|192\.168|172\.(?:1[6-9]|2\d|3[01])|100\.(?:6[4-9]|[7-9]\d|1[01]\d|12[0-7]))\./;

export function parseWebAddress(text: string): URL | undefined {
  const address = /^https?:\/\//i.test(text.trim()) ? text.trim() : `https://${text.trim()}`;
  if (!URL.canParse(address)) return undefined;
  const url = new URL(address);
  return isPublicHost(url.hostname) ? url : undefined;
}

/** The one form in which two addresses of a site are compared. */
export const siteAddress = ({ host, pathname }: URL): string => `https://${host}${pathname.replace(/\/$/, "")}`;

export const notWebAddress = (text: string): string => `“${text.trim().slice(0, 80)}” is not a web address.`;

/** Whether an outside address may be fetched at all; names must still be resolved and tested again. */
function isPublicHost(hostname: string): boolean {
  const host = hostname.toLowerCase();
  if (host.includes(":") || host === "localhost" || !host.includes(".")) return false;
  return !PRIVATE_IPV4.test(host) && !/\.(?:local|internal|localhost|home|lan)$/.test(host);
}
