/** Hands the sign-in's token to the live client, and starts its authentication again when it stalls or drops. */
import { ConvexProviderWithAuth, useConvexAuth } from "convex/react";
import { type ReactNode, useCallback, useEffect, useMemo, useRef, useSyncExternalStore } from "react";
import { reportCaught } from "../../kit/report";
import { useAuth } from "./auth";
import { syncClient } from "./sync-client";
import { rearmWait } from "./token-refresh-rules";

export function SyncClientProvider({ children }: { children: ReactNode }) {
  if (useAuth().isLoading) return <Centered>Loading…</Centered>;
  return (
    <ConvexProviderWithAuth client={syncClient} useAuth={useSyncAuth}>
      <SyncAuthWatchdog />
      {children}
    </ConvexProviderWithAuth>
  );
}

export function Centered({ children }: { children: ReactNode }) {
  return <div className="grid h-screen place-items-center bg-canvas text-muted">{children}</div>;
}

/** The live client's source of tokens. */
export function useSyncAuth() {
  const { tokens, isLoading, refreshTokens } = useAuth();
  const rearmCount = useSyncExternalStore(subscribeToRearm, readRearmCount);
  const accessToken = useRef<string | null>(null);
  accessToken.current = tokens?.accessToken ?? null;

  // A new function makes the client authenticate anew. A rotated token must not do that; only a re-arm does.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the count is there to make a new function
  const fetchAccessToken = useCallback(
    async ({ forceRefreshToken }: { forceRefreshToken: boolean }) =>
      forceRefreshToken ? refreshTokens() : accessToken.current,
    [refreshTokens, rearmCount],
  );
  const isAuthenticated = tokens !== null;
  return useMemo(
    () => ({ isLoading, isAuthenticated, fetchAccessToken }),
    [isLoading, isAuthenticated, fetchAccessToken],
  );
}

export function SyncAuthWatchdog(): null {
  const isSignedIn = useAuth().tokens !== null;
  const { isLoading, isAuthenticated } = useConvexAuth();
  const waiting = !isSignedIn || isAuthenticated ? null : isLoading ? "checking" : "dropped";
  const attempts = useRef(0);

  useEffect(() => {
    if (!waiting) {
      attempts.current = 0;
      return;
    }
    const rearm = () => {
      const attempt = attempts.current++;
      if (attempt === 0) reportCaught("sync-auth-rearm", waiting === "checking" ? "stalled" : "dropped");
      if (attempt === 3) reportCaught("sync-auth-rearm", "still-dropped");
      rearmSyncAuth();
    };
    const rearmWhenSeen = () => {
      if (waiting === "dropped" && document.visibilityState === "visible") rearm();
    };
    const timer = setTimeout(rearm, rearmWait(attempts.current, waiting));
    addEventListener("online", rearm);
    document.addEventListener("visibilitychange", rearmWhenSeen);
    return () => {
      clearTimeout(timer);
      removeEventListener("online", rearm);
      document.removeEventListener("visibilitychange", rearmWhenSeen);
    };
  }, [waiting]);
  return null;
}

let rearmCount = 0;
const rearmListeners = new Set<() => void>();

/** Makes the live client ask for a token and authenticate again. */
export function rearmSyncAuth(): void {
  rearmCount++;
  for (const listener of rearmListeners) listener();
}

const readRearmCount = () => rearmCount;

function subscribeToRearm(listener: () => void): () => void {
  rearmListeners.add(listener);
  return () => rearmListeners.delete(listener);
}
