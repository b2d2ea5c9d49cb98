/** The sign-in of the desktop process, put together: what is stored, how it is renewed, and what the window hears. */
import type { AuthSession } from "../../bridge/records";
import { createBrowserSignIn } from "./browser-sign-in";
import { createTokenRefresh } from "./renew-sign-in";
import { noticeCopy } from "./sign-in-rules";
import { createIdentityWatch } from "./signed-in-user";
import { createTokenStore, type TokenStoreDependencies } from "./token-store";

export type Account = ReturnType<typeof createAccount>;

/**
 * `onChange` is left out because `createAccount` supplies it itself.
 */
export type AccountDependencies = Omit<TokenStoreDependencies, "onChange"> & {
  webUrl: string;
  isPackaged: boolean;
  openInBrowser: (address: string) => Promise<void>;
  /** Brings the application's window in front of the browser. */
  bringForward: () => void;
  /** Tells every window. */
  sendSession: (session: AuthSession) => void;
  fetch?: typeof globalThis.fetch;
};

/**
 * The parts refer to each other through closures, some to constants defined further down. This
 * holds as long as no part calls back while it is being created: `onChange` during
 * `createTokenStore` would find `identity` not yet set.
 */
export function createAccount(dependencies: AccountDependencies) {
  const pushSession = () => {
    // Noted first, so listeners hear that a user is gone before the windows get the new session.
    identity.noteSignedInIdentity();
    dependencies.sendSession(describeSession());
  };

  const store = createTokenStore({ ...dependencies, onChange: pushSession });
  const identity = createIdentityWatch(store, dependencies.reportError);

  // While locked the email comes from the stored hint. Without tokens the properties `accessToken`
  // and `user` are absent, not undefined.
  const describeSession = (): AuthSession => {
    const state = store.currentState();
    const tokens = store.currentTokens();
    const notice = store.currentNotice();
    return {
      state,
      kind: store.storeKind(),
      protection: store.isProtectionActive(),
      protectionLabel: store.protectionSentence(),
      unlockLabel: store.currentUnlockLabel(),
      notice: notice ? noticeCopy(notice) : null,
      hintEmail: (state === "locked" ? store.sessionHint() : tokens?.user.email) ?? null,
      ...(tokens && { accessToken: tokens.accessToken, user: tokens.user }),
    };
  };

  const clearAuthState = () => {
    // Comes before the clearing, so that a refresh still under way cannot put its pair back
    // afterwards.
    refresh.leaveRunning();
    return store.clearAuthState();
  };

  const refresh = createTokenRefresh({ ...dependencies, store, clearAuthState });

  const browser = createBrowserSignIn({
    ...dependencies,
    storeTokens: (tokens) => {
      // A late answer for the previous pair must not replace the one being stored.
      refresh.leaveRunning();
      return store.persistTokens(tokens);
    },
  });

  return {
    initAuth: async () => {
      await store.open();
      // Sets the starting point against which later changes of user are noticed.
      identity.noteSignedInIdentity();
    },
    describeSession,
    signIn: browser.signIn,
    consumeAuthState: browser.consumeAuthState,
    isReplayedAuthState: browser.isReplayedAuthState,
    ingestCallbackTokens: browser.ingestCallbackTokens,
    unlock: store.unlock,
    refreshOnce: refresh.refreshOnce,
    getFreshAccessToken: refresh.getFreshAccessToken,
    getStoredAccessToken: store.getStoredAccessToken,
    currentSessionOwner: identity.currentSessionOwner,
    onSignedInUserGone: identity.onSignedInUserGone,
    signOut: async () => {
      await clearAuthState();
      identity.fireSignedInUserGone("sign-out");
    },
    // `store.forgetDevice` bypasses `clearAuthState` above, so the running refresh has to be left
    // here as well.
    forgetDevice: async () => {
      refresh.leaveRunning();
      await store.forgetDevice();
      identity.fireSignedInUserGone("forget-device");
    },
    /** Ends the wait for a browser that never came back. */
    stop: browser.stop,
  };
}
