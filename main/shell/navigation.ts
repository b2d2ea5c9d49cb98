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
  shell.openExternal(url).catch((error) => console.warn("[main] a link can't be opened:", error));
}
