// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { ConvexError } from "convex/values";
import type { ReactNode } from "react";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { Api } from "../../../bridge/channels";
import { setCaughtReporter } from "../../kit/report";
import { AuthProvider, SIGNED_OUT } from "./auth";
import { SyncAuthWatchdog, useSyncAuth } from "./sync-auth";
import { UserProvider, useUser } from "./user";

/** What the live client says of the backend, and how the backend answers the call for an account. */
const far = vi.hoisted(() => ({
  auth: { isLoading: false, isAuthenticated: true },
  user: undefined as object | null | undefined,
  // Read through far by the mock below when a component renders, so a test can put in its own
  // function before it mounts the window.
  makeAccount: async () => {},
}));
// Only these hooks are replaced, the rest of the library stays real. Each one reads far anew at
// every render, so a test changes far and then has to render again before a component sees it.
vi.mock("convex/react", async (original) => ({
  ...(await original<object>()),
  useConvexAuth: () => far.auth,
  useQuery: () => far.user,
  useMutation: () => async () => {},
  useAction: () => far.makeAccount,
}));

const start = 1_000_000_000;
const seconds = () => (Date.now() - start) / 1000;
const session = (accessToken: string) => ({
  ...SIGNED_OUT,
  state: "unlocked" as const,
  accessToken,
  user: { id: "u1", email: "ann@example.com" },
});
/**
 * The listener that the window hands to onSession. Calling it plays a session change coming from
 * the desktop process.
 */
let push: (next: ReturnType<typeof session>) => void;

beforeEach(() => {
  vi.useFakeTimers({ now: start });
  for (const method of ["log", "warn"] as const) vi.spyOn(console, method).mockImplementation(() => {});
  Object.assign(far, { auth: { isLoading: false, isAuthenticated: true }, user: undefined });
  globalThis.api = {
    app: { platform: "linux", osVersion: "6.1", arch: "x64", getVersion: async () => "1.0.0" },
    auth: {
      getSession: async () => session("a"),
      refresh: async () => ({ outcome: "ok", accessToken: "forced" }),
      onSession: (listener: typeof push) => {
        push = listener;
        return () => {};
      },
    },
  } as unknown as Api;
});
afterEach(() => {
  // The components go first, while the fake timers are still in place, so that their effects clear
  // the timers they have set there.
  cleanup();
  setCaughtReporter(undefined);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** Second by second, because a screen draws between two timers. */
async function wait(ms: number) {
  // Each step has its own act, so effects run in between and can set the next timer: wait(2_999)
  // goes 1,000, 1,000 and 999. One large step could pass the moment at which a timer set by a
  // later render is due.
  for (let left = ms; left > 0; left -= 1_000) await act(() => vi.advanceTimersByTimeAsync(Math.min(left, 1_000)));
}

const Signed = ({ children }: { children: ReactNode }) => (
  <AuthProvider>
    <UserProvider>{children}</UserProvider>
  </AuthProvider>
);
const Watched = ({ children }: { children: ReactNode }) => (
  <AuthProvider>
    <SyncAuthWatchdog />
    {children}
  </AuthProvider>
);

test("the backend is asked for the account ever more patiently, until it refuses", async () => {
  const askedAt: number[] = [];
  let failure = new Error("Server Error");
  far.makeAccount = async () => {
    askedAt.push(seconds());
    throw failure;
  };
  const { result } = renderHook(useUser, { wrapper: Signed });
  // No time passes here. This only lets the promise of getSession settle, so that the first
  // question falls at second 0.
  await act(() => vi.advanceTimersByTimeAsync(0));
  await wait(60_000);
  // The pauses between the questions are 2, 5, 15 and 30 seconds.
  expect(askedAt).toEqual([0, 2, 7, 22, 52]);

  // A ConvexError with a code is a verdict, unlike the plain error before it. The sixth question
  // receives it, and no seventh follows in the two minutes.
  failure = new ConvexError({ code: "FORBIDDEN", message: "An account already uses this address" });
  await wait(120_000);
  expect(askedAt).toHaveLength(6);
  expect(result.current.signInRefusal).toBe("An account already uses this address");
});

test("authentication that stalls or drops is started again; a rotated token does not do that", async () => {
  const reported: string[] = [];
  setCaughtReporter((_area, reason) => reported.push(reason));
  const { result, rerender } = renderHook(useSyncAuth, { wrapper: Watched });
  await wait(1);
  const first = result.current.fetchAccessToken;
  act(() => push(session("b")));
  // The same function means that the client does not authenticate anew. It still gives out "b",
  // because it reads the token from a ref at the moment of the call.
  expect(result.current.fetchAccessToken).toBe(first);
  expect(await first({ forceRefreshToken: false })).toBe("b");
  expect(await first({ forceRefreshToken: true })).toBe("forced");

  const become = (isLoading: boolean, isAuthenticated: boolean) => {
    far.auth = { isLoading, isAuthenticated };
    rerender();
  };
  // These are the waits of REARM_DELAYS_MS. The count of attempts goes up across the rounds, since
  // "checking" and "dropped" are both a waiting state and only success sets it back.
  for (const delay of [1_000, 3_000, 10_000, 30_000]) {
    become(false, false);
    const before = result.current.fetchAccessToken;
    await wait(delay - 1);
    expect(result.current.fetchAccessToken).toBe(before);
    await wait(1);
    expect(result.current.fetchAccessToken).not.toBe(before);
    // The watchdog sets a timer only when its state changes, so each round passes through
    // "checking" before it drops again.
    become(true, false);
  }
  expect(reported).toEqual(["dropped", "still-dropped"]);

  // Success puts the count back to 0, so the next start counts as a first attempt and is reported
  // once more. The online event brings it at once, without the 10 seconds that a stalled check
  // would otherwise get.
  become(false, true);
  become(true, false);
  const before = result.current.fetchAccessToken;
  act(() => void dispatchEvent(new Event("online")));
  expect(result.current.fetchAccessToken).not.toBe(before);
  expect(reported.at(-1)).toBe("stalled");
});
