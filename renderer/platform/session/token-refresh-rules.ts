/** When the window renews its access token, and how it goes on while that fails. */
import type { RefreshOutcome } from "../../../bridge/records";
import { tokenExpiry } from "../../../shared/access-token";

export const REFRESH_QUICK_DELAYS_MS = [1_000, 2_000, 4_000, 8_000];
export const REFRESH_SLOW_DELAYS_MS = [15_000, 30_000];
export const REARM_DELAYS_MS = [1_000, 3_000, 10_000, 30_000];
/** The backend may still answer by itself while it checks. */
export const REARM_STALLED_MS = 10_000;

const AHEAD_MS = 30_000;
const SHORTEST_DELAY_MS = 30_000;
const LONGEST_DELAY_MS = 10 * 60_000;
const DELAY_WITHOUT_EXPIRY_MS = 4 * 60_000;

/** How long to use a token before it is renewed. */
export function renewalDelay(accessToken: string, now: number): number {
  const expiry = tokenExpiry(accessToken);
  if (expiry === undefined) return DELAY_WITHOUT_EXPIRY_MS;
  return Math.min(Math.max(expiry - now - AHEAD_MS, SHORTEST_DELAY_MS), LONGEST_DELAY_MS);
}

/** The wait after the failed attempt of this number, counted from 0. */
export function refreshRetryDelay(attempt: number): number {
  return atOrLast([...REFRESH_QUICK_DELAYS_MS, ...REFRESH_SLOW_DELAYS_MS], attempt);
}

/** The wait before the backend's authentication is started again. */
export function rearmWait(attempt: number, state: "checking" | "dropped"): number {
  const delay = atOrLast(REARM_DELAYS_MS, attempt);
  return state === "checking" ? Math.max(delay, REARM_STALLED_MS) : delay;
}

export type RefreshSteps = {
  attempt: () => Promise<RefreshOutcome>;
  sleep: (ms: number) => Promise<void>;
  /** The token to go on with while nothing can be refreshed. */
  lockedToken: () => string | null;
  onQuickDelaysUsedUp: () => void;
};

/** Tries until there is a verdict; only a dead sign-in gives no token. */
export async function runRefreshLadder(steps: RefreshSteps): Promise<string | null> {
  for (let failed = 0; ; failed++) {
    const result = await steps.attempt();
    if (result.outcome === "ok") return result.accessToken;
    if (result.outcome === "dead") return null;
    if (result.outcome === "locked") return steps.lockedToken();
    if (failed === REFRESH_QUICK_DELAYS_MS.length) steps.onQuickDelaysUsedUp();
    await steps.sleep(refreshRetryDelay(failed));
  }
}

/** Waits, or less when the network comes back meanwhile. */
export function sleepUntilOnline(ms: number): Promise<void> {
  return new Promise((resolve) => {
    const wake = () => {
      clearTimeout(timer);
      removeEventListener("online", wake);
      resolve();
    };
    const timer = setTimeout(wake, ms);
    addEventListener("online", wake);
  });
}

/** The value at the index, or the last one for every later index. */
export function atOrLast(values: readonly number[], index: number): number {
  return values[Math.min(index, values.length - 1)] ?? 0;
}
