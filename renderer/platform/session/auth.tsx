/** The sign-in as the window sees it: a mirror of the desktop process's session, with its access token kept fresh. */
import { createContext, type ReactNode, useCallback, useContext, useEffect, useMemo, useRef, useState } from "react";
import type { AuthSession, SessionUser } from "../../../bridge/records";
import { tellFailure } from "../../kit/layers/passing-notices";
import { reportCaught, reportError } from "../../kit/report";
import { claimDrafts } from "../unsent-text";
import { renewalDelay, runRefreshLadder, sleepUntilOnline } from "./token-refresh-rules";

export type SessionTokens = { accessToken: string; user: SessionUser };

export type AuthContextValue = {
  /** Only while the sign-in is unlocked. */
  tokens: SessionTokens | null;
  /** True until the desktop process has answered for the first time. */
  isLoading: boolean;
  session: AuthSession | null;
  /** Brings up the system's prompt; call it only from a trusted click. */
  unlock: () => Promise<void>;
  unlocking: boolean;
  signIn: () => Promise<void>;
  /** Tells the user when it fails. */
  signOut: () => Promise<void>;
  /** A fresh access token, or null when the sign-in is gone. */
  refreshTokens: () => Promise<string | null>;
};

export const SIGNED_OUT: AuthSession = {
  state: "signed-out",
  kind: "none",
  protection: false,
  protectionLabel: "",
  unlockLabel: "",
  notice: null,
  hintEmail: null,
};

const SIGN_OUT_FAILED =
  "Signing out didn’t go through, and you may still be signed in on this computer. Please try again.";
const SIGNED_OUT_POLL_MS = 1_500;
const UNCHANGED_TOKEN_RETRY_MS = 30_000;

export const AuthContext = createContext<AuthContextValue | null>(null);

export function useAuth(): AuthContextValue {
  const value = useContext(AuthContext);
  if (!value) throw new Error("useAuth must be used within AuthProvider");
  return value;
}

export function AuthProvider({ children }: { children: ReactNode }) {
  const { session, isLoading, latest, show } = useMirroredSession();
  const tokens = useMemo(() => tokensOf(session), [session]);
  const refreshTokens = useRefresh(latest);
  useRenewal(tokens?.accessToken, refreshTokens);
  useSignedOutPoll(!isLoading && (!session || session.state === "signed-out"), show);
  const { unlock, unlocking } = useUnlock();

  const signOut = useCallback(() => {
    show(SIGNED_OUT);
    return api.auth.signOut().catch(tellFailure("auth-signout", undefined, SIGN_OUT_FAILED));
  }, [show]);

  const value = useMemo(
    () => ({ tokens, isLoading, session, unlock, unlocking, signIn, signOut, refreshTokens }),
    [tokens, isLoading, session, unlock, unlocking, signOut, refreshTokens],
  );
  return <AuthContext value={value}>{children}</AuthContext>;
}

export function tokensOf(session: AuthSession | null): SessionTokens | null {
  if (session?.state !== "unlocked" || !session.accessToken || !session.user) return null;
  return { accessToken: session.accessToken, user: session.user };
}

const signIn = () => api.auth.signIn();

type Latest = { readonly current: AuthSession | null };

function useMirroredSession() {
  const [session, setSession] = useState<AuthSession | null>(null);
  const [isLoading, setIsLoading] = useState(true);
  const latest = useRef<AuthSession | null>(null);
  const personHere = useRef<string>(undefined);
  const show = useCallback((next: AuthSession) => {
    if (next.user) {
      const before = personHere.current;
      personHere.current = next.user.id;
      claimDrafts(next.user.id);
      // A change that the connection still owes the one before would be made with the rights of the next, and in their name.
      if (before !== undefined && before !== next.user.id) return window.location.reload();
    }
    latest.current = next;
    setSession(next);
  }, []);

  useEffect(() => {
    const stop = api.auth.onSession(show);
    api.auth
      .getSession()
      .catch((error) => {
        reportError("auth-bootstrap", error, undefined, { message: true });
        return SIGNED_OUT;
      })
      .then(show)
      .finally(() => setIsLoading(false));
    return stop;
  }, [show]);

  return { session, isLoading, latest, show };
}

/** All who ask while a refresh runs wait for the same one. */
function useRefresh(latest: Latest): () => Promise<string | null> {
  const running = useRef<Promise<string | null>>(undefined);
  return useCallback(() => {
    running.current ??= runRefreshLadder({
      attempt: () =>
        api.auth.refresh().catch((error) => {
          reportError("auth-token-refresh", error, undefined, { message: true });
          return { outcome: "transient", reason: "ipc" } as const;
        }),
      sleep: sleepUntilOnline,
      lockedToken: () => tokensOf(latest.current)?.accessToken ?? null,
      onQuickDelaysUsedUp: () => reportCaught("auth-token-refresh", "retries-exhausted"),
    }).finally(() => {
      running.current = undefined;
    });
    return running.current;
  }, [latest]);
}

/** Renews the token shortly before it runs out. A new one arrives as a session push and starts this afresh. */
function useRenewal(accessToken: string | undefined, refreshTokens: () => Promise<string | null>): void {
  useEffect(() => {
    if (!accessToken) return;
    let timer = setTimeout(renew, renewalDelay(accessToken, Date.now()));
    let isCurrent = true;
    async function renew() {
      const next = await refreshTokens();
      if (isCurrent && next === accessToken) timer = setTimeout(renew, UNCHANGED_TOKEN_RETRY_MS);
    }
    return () => {
      isCurrent = false;
      clearTimeout(timer);
    };
  }, [accessToken, refreshTokens]);
}

/** Finds a sign-in that the browser finished even when its push was missed. */
function useSignedOutPoll(isSignedOut: boolean, show: (session: AuthSession) => void): void {
  useEffect(() => {
    if (!isSignedOut) return;
    let isCurrent = true;
    const timer = setInterval(async () => {
      try {
        const session = await api.auth.getSession();
        if (isCurrent && session.state !== "signed-out") show(session);
      } catch (error) {
        reportError("auth-token-poll", error, undefined, { message: true });
      }
    }, SIGNED_OUT_POLL_MS);
    return () => {
      isCurrent = false;
      clearInterval(timer);
    };
  }, [isSignedOut, show]);
}

function useUnlock() {
  const [unlocking, setUnlocking] = useState(false);
  const isOut = useRef(false);
  const unlock = useCallback(async () => {
    if (isOut.current) return;
    isOut.current = true;
    setUnlocking(true);
    try {
      // Refusals and notices reach the screens through the pushed session, not through this answer.
      await api.auth.unlock({ gestureId: newGestureId(), gestureIssuedAt: Date.now() });
    } catch (error) {
      reportError("auth-unlock", error, undefined, { message: true });
    } finally {
      isOut.current = false;
      setUnlocking(false);
    }
  }, []);
  return { unlock, unlocking };
}

function newGestureId(): string {
  return crypto.randomUUID?.() ?? `${Date.now()}-${Math.random()}`;
}
