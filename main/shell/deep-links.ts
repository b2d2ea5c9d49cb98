/** Links of the application's own scheme, by which web pages and the operating system reach it. */
import { app } from "electron";
import { channels } from "../../bridge/channels";
import { consumeAuthState, ingestCallbackTokens, isReplayedAuthState } from "../account";
import { send } from "./channels";
import { bringForward, createWindow, liveWindow } from "./window";

export const PROTOCOL = "tolvo-law";
const PREFIX = `${PROTOCOL}://`;

/** The only screens that a link may open. */
const OPEN_PATH_ALLOW = /^\/(?:firm-admin|team|settings|home)(?:\?[A-Za-z0-9=&._-]*)?$/;

/**
 * An `open` link with an empty path is one that was refused. `tokens` is absent, not empty, when
 * the link carries none.
 */
export type Link =
  { kind: "open"; path: string } | { kind: "invite" } | { kind: "sign-in"; state: string; tokens?: string };

export const findLink = (argv: string[]): string | undefined => argv.find((argument) => argument.startsWith(PREFIX));

/** What a link asks for; a path that no link may open is left empty. */
export function readLink(link: string): Link | undefined {
  if (!link.startsWith(PREFIX)) return undefined;
  const url = URL.canParse(link) ? new URL(link) : undefined;
  const names = [url?.hostname, url?.pathname.replace(/^\/+/, "")];
  const parameter = (name: string) => url?.searchParams.get(name) ?? undefined;
  if (names.includes("open")) {
    const path = parameter("path") ?? "";
    // The test sees the decoded value: `%2Fteam%3Ftab%3Dinvites` passes as `/team?tab=invites`,
    // while a percent sign that is left after decoding fails.
    return { kind: "open", path: OPEN_PATH_ALLOW.test(path) ? path : "" };
  }
  if (names.includes("invite")) return { kind: "invite" };
  const tokens = parameter("tokens");
  return { kind: "sign-in", state: parameter("state") ?? "", ...(tokens === undefined ? {} : { tokens }) };
}

export function handleAuthDeepLink(address: string): void {
  const link = readLink(address);
  if (!link) return;
  if (link.kind === "open" && !link.path) {
    console.warn("[deeplink] open rejected — path not allowlisted");
    return;
  }
  // Checked before any window is made, so a refused sign-in opens none.
  if (link.kind === "sign-in" && !acceptSignIn(link)) return;

  const existing = liveWindow();
  if (!existing) createWindow();
  const window = liveWindow();
  if (!window) return;
  if (link.kind === "open") {
    const deliver = () => send(window, channels.nav.onOpenPath, link.path);
    // A page that is new or still loading may not listen yet, so the path waits for the end of its
    // load.
    if (existing && !window.webContents.isLoading()) deliver();
    else window.webContents.once("did-finish-load", deliver);
  }
  bringForward(window);
}

/** Links that come before there can be a window wait for it. */
export function createLinkQueue(open: (link: string) => void) {
  // A list while links have to wait, undefined once they may open directly.
  let waiting: string[] | undefined = [];
  return {
    open: (link: string): void => void (waiting ? waiting.push(link) : open(link)),
    start(): void {
      const links = waiting ?? [];
      // Cleared before the links are opened, so one that arrives meanwhile is opened and not left
      // in a list that nobody reads again.
      waiting = undefined;
      links.forEach(open);
    },
  };
}

/**
 * True when the link's state was accepted. For a replayed state it brings the window forward
 * itself, because the caller stops on false.
 */
function acceptSignIn({ state, tokens }: Link & { kind: "sign-in" }): boolean {
  if (consumeAuthState(state)) {
    // Not awaited: the window comes forward while the tokens are still being taken in.
    void ingestCallbackTokens(tokens);
    return true;
  }
  if (isReplayedAuthState(state)) {
    bringForward();
    app.focus({ steal: true });
  } else {
    console.warn("[auth] deep-link callback rejected — state mismatch");
  }
  return false;
}
