/**
 * Renews the sign-in at the web site, one renewal at a time since each voids the tokens before it, and ends the
 * sign-in when the site refuses.
 */
import type { RefreshOutcome } from "../../bridge/records";
import { tokenExpiry } from "../../shared/access-token";
import type { ReportCaught, ReportError } from "../../shared/reports";
import { isExpectedNetworkFailure, resilientFetch } from "./network";
import { isJwtExpired, parseStoredTokens, type StoredTokens } from "./sign-in-rules";
import type { TokenStore } from "./token-store";

const REFRESH_TIMEOUT_MS = 15_000;
const DEFAULT_WAIT_MS = 12_000;
const HOUR_MS = 3600_000;

export function createTokenRefresh(dependencies: {
  store: Pick<TokenStore, "rotationTokens" | "persistTokens" | "getStoredAccessToken" | "sealedPairAge">;
  /** Ends the whole sign-in after the web site refused its refresh token. */
  clearAuthState: () => Promise<void>;
  webUrl: string;
  reportCaught: ReportCaught;
  reportError: ReportError;
  now: () => number;
  fetch?: typeof globalThis.fetch;
}) {
  const { store, reportCaught, reportError, now } = dependencies;
  let running: Promise<RefreshOutcome> | undefined;
  /** Run out by our clock when it had just been issued: the clock is wrong, and only a server can tell its end. */
  let beyondClock: string | undefined;

  /** Runs one refresh, or joins the one under way. */
  const refreshOnce = (): Promise<RefreshOutcome> => {
    if (running) return running;
    const started = attemptRefresh().finally(() => {
      if (running === started) running = undefined;
    });
    running = started;
    return started;
  };

  const attemptRefresh = async (): Promise<RefreshOutcome> => {
    const spent = store.rotationTokens()?.refreshToken;
    if (!spent) return { outcome: "locked" };
    const answer = await buyTokens(spent);

    // Signed out, or in as somebody else, meanwhile: this answer belongs to a pair that is gone.
    const present = store.rotationTokens();
    if (!present) return { outcome: "locked" };
    if (present.refreshToken !== spent) return { outcome: "ok", accessToken: present.accessToken };

    if (answer === "dead") {
      await dependencies.clearAuthState();
      return { outcome: "dead" };
    }
    if ("reason" in answer) return { outcome: "transient", reason: answer.reason };
    const { accessToken } = answer;
    beyondClock = tokenExpiry(accessToken) && isJwtExpired(accessToken, now()) ? accessToken : undefined;
    await store.persistTokens(answer);
    return { outcome: "ok", accessToken };
  };

  /** Sent once: the web site takes the refresh token on receipt, whether or not its answer arrives. */
  const buyTokens = async (refreshToken: string): Promise<StoredTokens | "dead" | { reason: string }> => {
    let response: Response;
    try {
      response = await resilientFetch(
        `${dependencies.webUrl}/api/desktop/refresh`,
        {
          method: "POST",
          headers: { "Content-Type": "application/json" },
          body: JSON.stringify({ refreshToken }),
        },
        { attempts: 1, attemptTimeoutMs: REFRESH_TIMEOUT_MS, fetch: dependencies.fetch },
      );
    } catch (error) {
      if (!isExpectedNetworkFailure(error)) reportError("auth-token-refresh", error, undefined, { message: true });
      return { reason: "network" };
    }
    const { status } = response;
    if (status === 401) {
      const age = store.sealedPairAge();
      const idleHours = age === undefined ? "unknown" : String(Math.round(age / HOUR_MS));
      console.warn(
        `[auth] stored sign-in refused by the server (401); last saved ${idleHours}h ago — signing out, the browser sign-in follows`,
      );
      reportCaught("auth-token-refresh", "dead-401", { idleHours });
      return "dead";
    }
    if (!response.ok) {
      reportCaught("auth-token-refresh", "http-error", { status: String(status) });
      return { reason: `http-${status}` };
    }
    try {
      return parseStoredTokens(await response.json());
    } catch {
      console.error(
        "[auth] /api/desktop/refresh returned 200 but not a token pair (likely an auth redirect to HTML). Check that /api/desktop is public in the web app's middleware.",
      );
      reportCaught("auth-token-refresh", "non-token-200", { status: String(status) });
      return { reason: "non-token-200" };
    }
  };

  /** The access token to call a server with, or nothing when nobody is signed in. */
  const getFreshAccessToken = async (
    waitMs: number = DEFAULT_WAIT_MS,
    { force = false }: { force?: boolean } = {},
  ): Promise<string | undefined> => {
    const stored = store.getStoredAccessToken();
    if (!stored) return undefined;
    if (!force && (stored === beyondClock || !isJwtExpired(stored, now()))) return stored;

    let timer: NodeJS.Timeout | undefined;
    const timeout = new Promise<RefreshOutcome>((resolve) => {
      timer = setTimeout(resolve, waitMs, { outcome: "transient", reason: "timeout" });
    });
    const result = await Promise.race([refreshOnce(), timeout]).finally(() => clearTimeout(timer));
    if (result.outcome === "ok") return result.accessToken;
    return result.outcome === "transient" ? store.getStoredAccessToken() : undefined;
  };

  return {
    refreshOnce,
    getFreshAccessToken,
    /** After a sign-in or sign-out nobody may join a refresh of the pair before. */
    leaveRunning: () => {
      running = undefined;
    },
  };
}
