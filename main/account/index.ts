/** The desktop process's one account, and the ways the rest of the process uses it. */
import { app, BrowserWindow, safeStorage, shell } from "electron";
import { channels } from "../../bridge/channels";
import { isDevelopmentBuild } from "../../shared/service-addresses";
import { handle, sendToAll } from "../shell/channels";
import { reportCaught, reportError } from "../shell/report";
import { smokeNote } from "../shell/self-test";
import { bringForward } from "../shell/window";
import { type Account, createAccount } from "./account";
import { DEPLOY_SLUG, WEB_URL } from "./endpoints";
import { openPracticeStore } from "./practice-store";
import { createAccountSeal, openSealedStore } from "./sealed-store";

/**
 * Whom a development start signs in without showing a browser, by e-mail address: the page that a browser would
 * open is fetched instead, and the local web site answers as if that person had been chosen on it. All else is the
 * ordinary road: the one-time state, the callback, the stored pair.
 */
const signInAs = isDevelopmentBuild ? process.env.TOLVO_SIGN_IN_AS : undefined;

/** Lets the lock be tried on a machine that has no protected store. */
const isPractice = isDevelopmentBuild && process.env.TOLVO_TRY_LOCK === "1";

/** The window opens while it runs, and waits for it with its first question: who is signed in. */
let signingIn: Promise<void> | undefined;

let made: Account | undefined;

/** Made at its first use: the user-data folder is settled only after this module has loaded. */
function account(): Account {
  made ??= createAccount({
    folder: app.getPath("userData"),
    slug: DEPLOY_SLUG,
    webUrl: WEB_URL,
    isPackaged: app.isPackaged,
    openSealedStore: isPractice ? openPracticeStore : openSealedStore,
    accountSeal: createAccountSeal(safeStorage),
    isWindowFocused: () => BrowserWindow.getFocusedWindow() !== null,
    openInBrowser:
      isDevelopmentBuild && signInAs
        ? (address) => visitAs(signInAs, address)
        : (address) => shell.openExternal(address),
    bringForward,
    sendSession: (session) => sendToAll(channels.auth.onSession, session),
    reportCaught,
    reportError,
    now: Date.now,
  });
  return made;
}

/** Opens the sign-in of the last start. Called once, before the window exists. */
export async function initAuth(): Promise<void> {
  await account().initAuth();
  smokeNote(`token-store kind=${account().describeSession().kind}`);
  if (!signInAs || account().getStoredAccessToken()) return;
  signingIn = account()
    .signIn()
    .catch((error) => console.error(`[auth] could not sign in as ${signInAs}:`, error));
}

export function registerAuthHandlers(): void {
  handle(channels.auth.signIn, () => account().signIn());
  handle(channels.auth.getSession, async () => {
    await signingIn;
    return account().describeSession();
  });
  handle(channels.auth.unlock, (gesture) =>
    account().unlock({
      gestureId: typeof gesture?.gestureId === "string" ? gesture.gestureId : undefined,
      gestureIssuedAt: Number.isFinite(gesture?.gestureIssuedAt) ? gesture.gestureIssuedAt : undefined,
      reason: "Unlock Tolvo Law",
    }),
  );
  handle(channels.auth.refresh, () => account().refreshOnce());
  handle(channels.auth.noteActivity, () => {});
  handle(channels.auth.forgetDevice, () => account().forgetDevice());
  handle(channels.auth.signOut, () => account().signOut());
}

/** The token to call the backend or the gateway with; nothing means that nobody is signed in, or the device is locked. */
export const getFreshAccessToken: Account["getFreshAccessToken"] = (...args) => account().getFreshAccessToken(...args);
/** The stored token, whether or not it has run out. */
export const getStoredAccessToken: Account["getStoredAccessToken"] = () => account().getStoredAccessToken();

export const currentSessionOwner: Account["currentSessionOwner"] = () => account().currentSessionOwner();
/** Tells for the rest of the run when the signed-in person is gone or another. */
export const onSignedInUserGone: Account["onSignedInUserGone"] = (listener) => account().onSignedInUserGone(listener);

// For the links of the application's own scheme, by which a packaged build is called back.
export const consumeAuthState: Account["consumeAuthState"] = (state) => account().consumeAuthState(state);
export const isReplayedAuthState: Account["isReplayedAuthState"] = (state) => account().isReplayedAuthState(state);
export const ingestCallbackTokens: Account["ingestCallbackTokens"] = (tokens) => account().ingestCallbackTokens(tokens);

async function visitAs(email: string, address: string): Promise<void> {
  const response = await fetch(`${address}&as=${encodeURIComponent(email)}`, { signal: AbortSignal.timeout(15_000) });
  if (!response.ok) throw new Error(`The web site answered ${response.status}: ${await response.text()}`);
}
