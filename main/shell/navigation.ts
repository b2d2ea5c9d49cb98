/** Holds every page to itself. Safe links to elsewhere open in the system's browser or mail program. */
import { session, shell, type WebContents } from "electron";
import { GATEWAY_SOCKET_ORIGIN, services } from "../account/endpoints";
import { cspFor } from "./content-policy";
import { developmentServer, mayPageLoad } from "./page";

const hardened = new WeakSet<WebContents>();

export function installCsp(): void {
  const policy = cspFor(developmentServer !== undefined, { ...services, gatewaySocket: GATEWAY_SOCKET_ORIGIN });
  session.defaultSession.webRequest.onHeadersReceived(({ responseHeaders }, callback) => {
    callback({ responseHeaders: { ...responseHeaders, "Content-Security-Policy": [policy] } });
  });
}

/**
 * A page that was loaded from a file may load every other file, which its policy counts as its own: those of this
 * computer, and those that a document's styles name on somebody's server, where Windows then signs the user in.
 */
export function keepFromOtherFiles(): void {
  // Elsewhere the page comes from a server, and the browser itself keeps it from files.
  if (!process.versions.electron) return;
  session.defaultSession.webRequest.onBeforeRequest(({ url }, answer) => answer({ cancel: !mayPageLoad(url) }));
}

export function hardenNavigation(page: WebContents, isDevelopment: boolean): void {
  if (hardened.has(page)) return;
  hardened.add(page);
  page.setWindowOpenHandler(({ url }) => {
    openVetted(url, isDevelopment);
    return { action: "deny" };
  });
  page.on("will-navigate", (event, url) => {
    if (isAppOrigin(url, isDevelopment, page.getURL())) return;
    event.preventDefault();
    openVetted(url, isDevelopment);
  });
  page.on("will-attach-webview", (event) => event.preventDefault());
}

export function isAppOrigin(address: string, isDevelopment: boolean, currentPage: string): boolean {
  if (!URL.canParse(address)) return false;
  const url = new URL(address);
  if (!URL.canParse(currentPage)) return false;
  const current = new URL(currentPage);
  // Another server of this machine is another page: the window's preload script would run there too.
  if (url.protocol !== "file:") return isDevelopment && url.hostname === "localhost" && url.origin === current.origin;
  return current.protocol === "file:" && current.host === url.host && current.pathname === url.pathname;
}

export function isVettedExternal(address: string, isDevelopment: boolean): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  if (protocol === "https:" || protocol === "mailto:") return true;
  return isDevelopment && protocol === "http:" && (hostname === "localhost" || hostname === "127.0.0.1");
}

function openVetted(url: string, isDevelopment: boolean) {
  if (!isVettedExternal(url, isDevelopment)) return;
  const opened = /^mailto:/i.test(url) ? plainMailLink(url) : url;
  shell.openExternal(opened).catch((error) => console.warn("[main] a link can't be opened:", error));
}

/**
 * The same letter to the same people, and nothing more. On Linux a link can name a file of this computer to attach, also
 * behind an address or a subject that only seems to go on.
 */
export function plainMailLink(address: string): string {
  const { pathname, search } = new URL(address);
  const fields = search.split(/[?&]/).flatMap((field) => {
    const [, name = "", value = ""] = /^(to|cc|bcc|subject|body)=(.+)/is.exec(field) ?? [];
    const text = /^(?:subject|body)$/i.test(name) ? decode(value) : addressesIn(value);
    return text ? `${name}=${encodeURIComponent(text).replaceAll("'", "%27")}` : [];
  });
  return `mailto:${addressesIn(pathname)}${fields.length > 0 ? "?" : ""}${fields.join("&")}`;
}

/** One with any other sign is left out as a whole: a part of it may be somebody else's address. */
const addressesIn = (text: string): string =>
  decode(text)
    .split(/[\s,;<>]+/)
    .filter((each) => /^[\p{L}\p{N}.+=_'-]+@[\p{L}\p{N}.-]+$/u.test(each))
    .join(",");

function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text; // a stray "%" is no escape
  }
}
