// @vitest-environment happy-dom
import { act, cleanup, render, renderHook, screen } from "@testing-library/react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Api } from "../../../bridge/channels";
import type { AuthSession, RefreshOutcome } from "../../../bridge/records";
import { PassingNotices } from "../../kit/layers/passing-notices";
import { setCaughtReporter } from "../../kit/report";
import { AuthProvider, SIGNED_OUT, useAuth } from "./auth";
import { rearmWait, renewalDelay } from "./token-refresh-rules";

/**
 * Only the middle part is read. `exp` counts seconds, as in a JWT, while the fake clock counts
 * milliseconds.
 */
const tokenUntil = (exp: number) => `head.${btoa(JSON.stringify({ exp }))}.signature`;
/**
 * Carries both a token and a user, since `tokensOf` gives null when either is missing.
 */
const unlocked = (accessToken: string): AuthSession => ({
  ...SIGNED_OUT,
  state: "unlocked",
  accessToken,
  user: { id: "u1", email: "ann@example.com" },
});

/** Plays the desktop process: its session, and how refreshes go. */
let desktop: {
  session: AuthSession;
  /**
   * The answer to every refresh until a test sets another.
   */
  outcome: RefreshOutcome;
  /**
   * In milliseconds since the test began.
   */
  refreshedAt: number[];
  /**
   * Does nothing until the provider has subscribed; from then on it is the window's own listener.
   */
  push: (session: AuthSession) => void;
  unlocks: unknown[];
};

beforeEach(() => {
  // The clock starts at second 1,000,000, from which the tests reckon when their tokens end.
  vi.useFakeTimers({ now: 1_000_000_000 });
  vi.spyOn(console, "warn").mockImplementation(() => {});
  desktop = { session: SIGNED_OUT, outcome: { outcome: "dead" }, refreshedAt: [], push: () => {}, unlocks: [] };
  const auth: Partial<Api["auth"]> = {
    getSession: async () => desktop.session,
    refresh: async () => {
      desktop.refreshedAt.push(Date.now() - 1_000_000_000);
      return desktop.outcome;
    },
    unlock: async (gesture) => {
      desktop.unlocks.push(gesture);
      return { ok: true };
    },
    // Never settles, which proves that the window shows the sign-out without waiting for the
    // answer.
    signOut: () => new Promise(() => {}),
    onSession: (listener) => {
      desktop.push = listener;
      return () => {};
    },
  };
  globalThis.api = { auth } as Api;
});
afterEach(() => {
  // Unmounting comes first, so that the provider clears its timers while the fake clock still
  // holds them.
  cleanup();
  setCaughtReporter(undefined);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

async function openWindow() {
  const view = renderHook(useAuth, { wrapper: AuthProvider });
  // Advancing by nothing still lets the first `getSession` answer arrive, so the window is past
  // loading when a test starts.
  await act(() => vi.advanceTimersByTimeAsync(0));
  return view.result;
}

test("a sign-in finished in the browser shows without its push, and signing out shows at once", async () => {
  const auth = await openWindow();
  expect(auth.current).toMatchObject({ isLoading: false, tokens: null, session: { state: "signed-out" } });
  desktop.session = unlocked("a");
  // One round of the poll that runs while the window is signed out; nothing was pushed.
  await act(() => vi.advanceTimersByTimeAsync(1_500));
  expect(auth.current.tokens?.accessToken).toBe("a");
  act(() => void auth.current.signOut());
  expect(auth.current.session?.state).toBe("signed-out");
});

test("somebody else who signs in gets a window that holds nothing of the person before", async () => {
  const reload = vi.spyOn(window.location, "reload").mockImplementation(() => {});
  desktop.session = unlocked("a");
  const auth = await openWindow();
  act(() => desktop.push(SIGNED_OUT));
  // The same user with a new token: the provider remembers the person across the sign-out, finds
  // no change and does not reload.
  act(() => desktop.push(unlocked("b")));
  expect([auth.current.tokens?.accessToken, reload.mock.calls.length]).toEqual(["b", 0]);
  act(() => desktop.push(SIGNED_OUT));
  act(() => desktop.push({ ...unlocked("c"), user: { id: "u2", email: "ben@example.com" } }));
  // Another user id reloads the window before the new session is stored, so the tokens are still
  // those of the sign-out: none.
  expect([auth.current.tokens, reload.mock.calls.length]).toEqual([null, 1]);
});

test("a sign-out that fails is told, and the window shows the sign-in that is still there", async () => {
  desktop.session = unlocked("a");
  const auth = await openWindow();
  globalThis.api.auth.signOut = async () => Promise.reject(new Error("EBUSY"));
  render(<PassingNotices />);
  await act(() => auth.current.signOut());
  expect(screen.getByText(/^Signing out didn’t go through/)).toBeTruthy();
  // The failed sign-out had already shown the window as signed out, which started the poll; that
  // finds the session still unlocked.
  await act(() => vi.advanceTimersByTimeAsync(1_500));
  expect(auth.current.tokens?.accessToken).toBe("a");
});

test("the token is renewed 30 s before it runs out, and each new one after that", async () => {
  const start = 1_000_000;
  // Ends 300 s after the start, so the renewal is due at 300 − 30 = 270 s.
  desktop.session = unlocked(tokenUntil(start + 300));
  // Differs from the token in use, so no repeat after 30 s is set; only the push below starts the
  // next wait.
  desktop.outcome = { outcome: "ok", accessToken: "next" };
  await openWindow();
  await act(() => vi.advanceTimersByTimeAsync(269_000));
  expect(desktop.refreshedAt).toEqual([]);
  await act(() => vi.advanceTimersByTimeAsync(1_000));
  expect(desktop.refreshedAt).toEqual([270_000]);
  // Pushed at 270 s with 630 s left: 630 − 30 = 600 s more, which makes 870 s.
  act(() => desktop.push(unlocked(tokenUntil(start + 900))));
  await act(() => vi.advanceTimersByTimeAsync(600_000));
  expect(desktop.refreshedAt).toEqual([270_000, 870_000]);
});

test("while the network is down one ladder serves all who ask, and coming back online cuts its wait", async () => {
  const reported: string[] = [];
  setCaughtReporter((area, reason) => reported.push(`${area} ${reason}`));
  desktop.outcome = { outcome: "transient", reason: "network" };
  const auth = await openWindow();
  const answers = Promise.all([auth.current.refreshTokens(), auth.current.refreshTokens()]);
  await act(() => vi.advanceTimersByTimeAsync(100_000));
  const seconds = desktop.refreshedAt.map((at) => at / 1000);
  // The waits are 1, 2, 4, 8 and 15 s, then 30 s each. Two separate ladders would show every
  // moment twice.
  expect(seconds).toEqual([0, 1, 3, 7, 15, 30, 60, 90]);
  expect(reported).toEqual(["auth-token-refresh retries-exhausted"]);

  desktop.outcome = { outcome: "ok", accessToken: "new" };
  // The next try was due only at 120 s and the clock stands at 100 s, so the answers can come only
  // because this event ends the wait.
  dispatchEvent(new Event("online"));
  expect(await answers).toEqual(["new", "new"]);
});

test("a locked sign-in ends the ladder with the token there is; a dead one with none", async () => {
  desktop.session = unlocked("present");
  const auth = await openWindow();
  desktop.outcome = { outcome: "locked" };
  expect(await auth.current.refreshTokens()).toBe("present");
  desktop.outcome = { outcome: "dead" };
  expect(await auth.current.refreshTokens()).toBeNull();
});

test("a double click unlocks once", async () => {
  const auth = await openWindow();
  // Both calls are made before anything is drawn again, so the state `unlocking` could not stop
  // the second; the ref does.
  await act(async () => void (await Promise.all([auth.current.unlock(), auth.current.unlock()])));
  expect(desktop.unlocks).toEqual([{ gestureId: expect.any(String), gestureIssuedAt: 1_000_000_000 }]);
});

// The time is second 1,000. The first token has 20 s left, less than the 30 s margin, and still
// waits 30 s; the second has 7,200 s left and is held to 600 s. A text without a readable end gets
// 240 s.
test.each([
  [tokenUntil(1_020), 30_000],
  [tokenUntil(8_200), 600_000],
  ["no token", 240_000],
])("token %s is renewed after %d ms", (token, delay) => expect(renewalDelay(token, 1_000_000)).toBe(delay));

test("the backend's authentication is started again ever more patiently", () => {
  // From the fourth try on the wait stays at 30 s, however many follow.
  expect([0, 1, 2, 3, 9].map((attempt) => rearmWait(attempt, "dropped"))).toEqual([
    1_000, 3_000, 10_000, 30_000, 30_000,
  ]);
  expect(rearmWait(0, "checking")).toBe(10_000);
});
