/*
 * Exercises sign-in, renewal, locking and sign-out through the object that `createAccount`
 * returns, with real files in a temporary folder and a clock that moves only when a test moves it.
 * `start` builds an account on the variables below, and calling it again on the same folder plays
 * a restart of the application. A refresh goes through the injected fetch, which notes the refresh
 * token and answers with whatever `webSite` is at that moment, while pushed sessions, reports and
 * opened addresses collect in arrays. `beforeEach` renews all of this, so files carry over between
 * accounts of one test but not between tests. The last two tests leave the account out and check
 * file names alone.
 */
import { existsSync, mkdtempSync, readdirSync, readFileSync, statSync, utimesSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeEach, expect, test, vi } from "vitest";
import type { AuthSession } from "../../bridge/records";
import { type AccountDependencies, createAccount } from "./account";
import { type AccountSeal, openSealedStore, type SealedStore } from "./sealed-store";
import { SIGN_IN_IDLE_LIMIT_MS } from "./sign-in-rules";
import { createTokenFiles } from "./token-files";

const NOW = Date.UTC(2027, 0, 10, 12);
/**
 * Only the middle part carries data, as base64url JSON between two literal words. `exp` counts
 * seconds while the clock counts milliseconds, hence the division by 1000 below.
 */
const claims = (values: object) => `head.${Buffer.from(JSON.stringify(values)).toString("base64url")}.signature`;
/**
 * Ran out a minute before the clock starts. Its `org_id` is what the session owner is later
 * expected to show.
 */
const expired = claims({ exp: NOW / 1000 - 60, org_id: "org1" });
/**
 * Lasts ten minutes from `NOW`. The name makes tokens differ, so an assertion can tell which pair
 * a token came from.
 */
const valid = (name: string) => claims({ exp: NOW / 1000 + 600, name });
/**
 * The access token follows from the refresh token unless one is given: `pair("a")` carries
 * `valid("a")`, so one letter identifies both halves.
 */
const pair = (refreshToken: string, accessToken = valid(refreshToken), id = "u1") => ({
  accessToken,
  refreshToken,
  user: { id, email: `${id}@example.com` },
});

let folder: string;
let clock: number;
let pushed: AuthSession[];
let reports: string[];
/**
 * The refresh token of each request in order, so the length is the number of refreshes.
 */
let requests: string[];
/** How the web site answers a refresh. */
let webSite: (refreshToken: string) => Response | Promise<Response>;
let opened: string[];

/**
 * Reversing the bytes is enough to make a sealed file differ from its plain text, which lets a
 * test notice a pair written unsealed.
 */
const osSeal: AccountSeal = {
  canSeal: () => true,
  seal: (text) => Buffer.from(text).reverse(),
  unseal: (bytes) => Buffer.from(bytes).reverse().toString(),
};

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tolvo-account-"));
  clock = NOW;
  [pushed, reports, requests, opened] = [[], [], [], []];
  // Each refresh adds a plus to the token, so "a" becomes "a+" and then "a++", and the token
  // itself tells how often it was renewed.
  webSite = (token) => Response.json(pair(`${token}+`));
  for (const method of ["log", "warn", "error"] as const) vi.spyOn(console, method).mockImplementation(() => {});
  // Vitest runs a function returned from `beforeEach` after the test, which gives the console
  // back.
  return () => vi.restoreAllMocks();
});

/**
 * The changes are spread last, so a test can replace any dependency. The account is returned after
 * `initAuth`, when the stored sign-in has been read.
 */
async function start(changes: Partial<AccountDependencies> = {}) {
  const account = createAccount({
    folder,
    slug: "quiet-owl",
    webUrl: "https://web.example",
    isPackaged: false,
    openSealedStore,
    accountSeal: osSeal,
    isWindowFocused: () => true,
    openInBrowser: async (address) => void opened.push(address),
    bringForward: () => {},
    sendSession: (session) => pushed.push(session),
    // A caught failure is noted with its reason, an error by its area alone. `toContain` on an
    // array compares whole entries, so a bare area in an assertion matches what came through
    // `reportError`.
    reportCaught: (area, reason) => reports.push(`${area} ${reason}`),
    reportError: (area) => reports.push(area),
    // Read on each call, so moving `clock` also affects an account that is already running.
    now: () => clock,
    fetch: async (_address, init) => {
      const { refreshToken } = JSON.parse(String(init?.body));
      requests.push(refreshToken);
      return webSite(refreshToken);
    },
    ...changes,
  });
  await account.initAuth();
  return account;
}

type Account = Awaited<ReturnType<typeof start>>;
const encode = (value: unknown) => Buffer.from(JSON.stringify(value)).toString("base64url");
/**
 * Signs in the way the browser's callback does, with the pair as base64url JSON, but without a
 * listener or a state.
 */
const signInWith = (account: Account, tokens: unknown) => account.ingestCallbackTokens(encode(tokens));
/**
 * Joins status and body so that one matcher checks both; an empty body leaves the trailing space
 * seen in "404 ".
 */
const visitPort = async (port: string | null | undefined, path: string) => {
  const response = await fetch(`http://127.0.0.1:${port}${path}`);
  return `${response.status} ${await response.text()}`;
};

/** Plays the device's own store; `prompt` is what the user does at the system's question. */
function playHardware(kind = "secure-enclave") {
  // Tests replace `prompt` between unlocks, and the store looks it up at each read, so the change
  // reaches a store that is already open.
  const device = { prompt: async () => {}, prompts: 0, reason: "" };
  const open: AccountDependencies["openSealedStore"] = async ({ storage }) => {
    const store: SealedStore = {
      kind,
      put: (id, bytes) => storage.write(`token-${id}.bin`, bytes),
      get: async (id, request) => {
        // Counted before the prompt runs, so a prompt that fails counts as well.
        device.prompts++;
        device.reason = request.reason;
        await device.prompt();
        // Read after the prompt, so a file that was deleted during it is missing here. The caller
        // then gets bytes that are no pair instead of an empty result.
        return (await storage.read(`token-${id}.bin`)) ?? Buffer.from("nothing");
      },
      delete: (id) => storage.delete(`token-${id}.bin`),
    };
    return store;
  };
  return { device, openSealedStore: open };
}

/**
 * The tests tell failures of the device apart by the error's name; the message stays the same.
 */
const failAs = (name: string) => async () => {
  throw Object.assign(new Error("no"), { name });
};

test("a sign-in outlives a restart, sealed and for its owner alone", async () => {
  const first = await start();
  // This pair uses the spelling `access_token`, the other tests use `accessToken`; both have to be
  // accepted.
  expect(
    await signInWith(first, { access_token: valid("a"), refresh_token: "a", user: { id: "u1", email: "a@b" } }),
  ).toBe(true);
  const file = join(folder, "auth-state-quiet-owl.json");
  expect(readFileSync(file, "utf8")).not.toContain("refreshToken");
  // The mask drops the file type bits; what remains lets the owner read and write and gives nobody
  // else access.
  expect(statSync(file).mode & 0o777).toBe(0o600);

  // Without device protection a restart needs no click: the session is unlocked as soon as the
  // file is read.
  const second = await start();
  expect(second.describeSession()).toEqual({
    state: "unlocked",
    kind: "none",
    protection: false,
    protectionLabel: "Standard (this device's user account)",
    unlockLabel: "Unlock with Touch ID",
    notice: null,
    hintEmail: "a@b",
    accessToken: valid("a"),
    user: { id: "u1", email: "a@b" },
  });
  await second.signOut();
  // The hint of who was signed in must go too, which is why the next start shows no email address.
  expect(readdirSync(folder)).toEqual([]);
  expect((await start()).describeSession()).toMatchObject({ state: "signed-out", hintEmail: null });
});

test("where nothing can seal, the pair never reaches the disk", async () => {
  const account = await start({ accountSeal: { ...osSeal, canSeal: () => false } });
  await signInWith(account, pair("a"));
  // The session lives in memory here, so it works until the application ends.
  expect(account.describeSession().state).toBe("unlocked");
  expect(readdirSync(folder)).toEqual([]);
});

test.each([
  ["auth-token-write", {}],
  ["token-store-seal", playHardware()],
])("a disk that takes nothing costs the next start its sign-in, not this one (%s)", async (report, device) => {
  // An ordinary file stands where a parent folder would have to be, so every write below it fails.
  const file = join(folder, "no-folder");
  writeFileSync(file, "");
  const account = await start({ folder: join(file, "below"), ...device });
  await signInWith(account, pair("a", expired));
  // The refresh has to work from the pair in memory, and the renewed pair cannot be written
  // either.
  expect(await account.refreshOnce()).toMatchObject({ outcome: "ok" });
  expect(await account.getFreshAccessToken()).toBe(valid("a+"));
  expect(account.describeSession().state).toBe("unlocked");
  expect(reports).toContain(report);
});

test("a damaged token file is dropped and an older version's is taken over", async () => {
  writeFileSync(join(folder, "auth-state-quiet-owl.json"), "???");
  expect((await start()).describeSession().state).toBe("signed-out");
  expect(reports).toContain("auth-state-read");
  // The older file has no slug in its name and holds the pair as plain JSON.
  writeFileSync(join(folder, "auth-state.json"), JSON.stringify(pair("old")));
  expect((await start()).getStoredAccessToken()).toBe(valid("old"));
});

// The second column only names the test. The body checks that nobody is signed in and that the
// failure is reported, not its wording.
test.each([
  ["text", "payload must be an object"],
  [{ ...pair("a b") }, "invalid refreshToken"],
  [{ ...pair("a"), user: { id: "u1" } }, "user.id and user.email are required"],
  [{ ...pair("a"), user: { id: "u1", email: "e", x: "x".repeat(8192) } }, "user record too large"],
])("a callback with %j signs nobody in: %s", async (tokens, _why) => {
  const account = await start();
  expect(await signInWith(account, tokens)).toBe(false);
  expect(account.describeSession().state).toBe("signed-out");
  expect(reports).toContain("auth-callback-parse");
});

test("the browser comes back once, with the latest attempt's state", async () => {
  const account = await start();
  await account.signIn();
  await account.signIn();
  const [first, second] = opened.map((address) => {
    // `returnTo` is a path without a host, so it needs some base before its parameters can be
    // read.
    const url = new URL(address);
    expect(url.pathname + url.search).toMatch(/^\/sign-in\?prompt=select_account&returnTo=%2Fdesktop-auth/);
    return new URL(url.searchParams.get("returnTo") ?? "", "http://x").searchParams;
  });
  const visit = (path: string) => visitPort(second?.get("callbackPort"), path);
  // Two tokens of 8000 characters make an address of over 21,000 once encoded. That is more than
  // the 16 KiB of request headers Node's server takes by default, so the listener needs a higher
  // limit.
  const tokens = `tokens=${encode(pair("r".repeat(8000), "a".repeat(8000)))}`;

  expect(await visit("/elsewhere")).toBe("404 ");
  // Resolved against a base, `//` is an address with an empty host, on which `new URL` throws. The
  // listener still has to answer.
  expect(await visit("//")).toMatch(/^404/);
  // State and port are the right ones, so the host name alone causes the 404. The visit must not
  // use up the state, which the real callback below still needs.
  const byAnotherName = `http://localhost:${second?.get("callbackPort")}/auth/callback?state=${second?.get("state")}`;
  expect((await fetch(byAnotherName)).status).toBe(404);
  expect(await visit(`/auth/callback?${tokens}`)).toBe("403 Invalid or expired sign-in request.");
  // The second `signIn` replaced the first one's state, so a tab left over from the first attempt
  // can no longer sign anybody in.
  expect(await visit(`/auth/callback?state=${first?.get("state")}&${tokens}`)).toMatch(/^403/);
  expect(account.describeSession().state).toBe("signed-out");
  const callback = `/auth/callback?state=${second?.get("state")}`;
  expect(await visit(`${callback}&${tokens}`)).toContain("You can close this tab and return to Tolvo.");
  expect(pushed.at(-1)).toMatchObject({ state: "unlocked", accessToken: "a".repeat(8000) });
  // A repeated callback gets a friendly answer, but its pair is ignored: the stored token stays
  // that of the first visit.
  expect(await visit(`${callback}&tokens=${encode(pair("other"))}`)).toBe("200 Already signed in — return to Tolvo.");
  expect(account.getStoredAccessToken()).toBe("a".repeat(8000));

  expect(account.isReplayedAuthState(second?.get("state"))).toBe(true);
  // A used state is remembered for less than 15 minutes; at exactly that age it no longer counts
  // as replayed.
  clock += 15 * 60_000;
  expect(account.isReplayedAuthState(second?.get("state"))).toBe(false);
  account.stop();
});

test("the browser hears of a callback that signs nobody in", async () => {
  const account = await start();
  await account.signIn();
  const returnTo = new URL(opened.at(-1) ?? "").searchParams.get("returnTo") ?? "";
  const { callbackPort, state } = Object.fromEntries(new URL(returnTo, "http://x").searchParams);
  const callback = `/auth/callback?state=${state}`;
  // The state is right but the tokens make no pair. The `s` flag lets the pattern run across the
  // line breaks of the answer.
  expect(await visitPort(callbackPort, `${callback}&tokens=e30`)).toMatch(/^400 .*Return to Tolvo and sign in again/s);
  // The failed attempt used up the state, so a new sign-in is needed and the same address cannot
  // be tried again.
  expect(await visitPort(callbackPort, callback)).toBe("403 Invalid or expired sign-in request.");
  expect(account.describeSession().state).toBe("signed-out");
  account.stop();
});

test("ten callers with an expired token cost one refresh", async () => {
  const account = await start();
  await signInWith(account, pair("a", expired));
  // All ten calls start before any answer arrives, so they have to share the refresh that is
  // running.
  const tokens = await Promise.all(Array.from({ length: 10 }, () => account.getFreshAccessToken()));
  expect(new Set(tokens)).toEqual(new Set([valid("a+")]));
  expect(requests).toEqual(["a"]);
  expect(await account.getFreshAccessToken()).toBe(valid("a+"));
  // `a+` is still valid and costs no request by itself; `force` renews it all the same.
  expect(await account.getFreshAccessToken(12_000, { force: true })).toBe(valid("a++"));
});

test("with a clock that is hours ahead not every call costs a refresh", async () => {
  const account = await start();
  await signInWith(account, pair("a"));
  // By this clock even a new token, which lasts ten minutes from `NOW`, ran out hours ago. Judging
  // by `exp` alone would refresh on each of the three calls.
  clock += 5 * 3600_000;
  for (let call = 0; call < 3; call++) expect(await account.getFreshAccessToken()).toBe(valid("a+"));
  expect(requests).toEqual(["a"]);
});

// The limit lies at about 30 seconds before the end: with 29 left the token is renewed, with 31 it
// is used as it is.
test.each([
  [29, 1],
  [31, 0],
])("a token that runs out in %d s is refreshed %d times", async (seconds, count) => {
  const account = await start();
  await signInWith(account, pair("a", claims({ exp: NOW / 1000 + seconds })));
  await account.getFreshAccessToken();
  expect(requests).toHaveLength(count);
});

test.each([
  [
    "the network fails",
    () => Promise.reject(new TypeError("fetch failed")),
    { outcome: "transient", reason: "network" },
  ],
  ["the site is busy", () => new Response("", { status: 503 }), { outcome: "transient", reason: "http-503" }],
  ["a page answers", () => new Response("<html>"), { outcome: "transient", reason: "non-token-200" }],
  ["the sign-in is dead", () => new Response("", { status: 401 }), { outcome: "dead" }],
])("when %s", async (_what, answer, outcome) => {
  // A transient failure keeps the pair and a dead sign-in drops it. A 200 that carries a web page
  // counts as transient, so a page in between cannot sign the user out.
  const account = await start();
  await signInWith(account, pair("a", expired));
  webSite = answer;
  expect(await account.refreshOnce()).toEqual(outcome);
  const isDead = outcome.outcome === "dead";
  expect(pushed.at(-1)?.state).toBe(isDead ? "signed-out" : "unlocked");
  // A fresh start reads the disk, which shows that the stored pair was kept or dropped and not
  // just the one in memory.
  expect((await start()).getStoredAccessToken()).toBe(isDead ? undefined : expired);
  // After a transient failure the caller gets the expired token rather than none.
  expect(await account.getFreshAccessToken()).toBe(isDead ? undefined : expired);
});

test("a slow refresh leaves its caller with the stored token and is kept when it arrives", async () => {
  const account = await start();
  await signInWith(account, pair("a", expired));
  let arrive = (_: Response) => {};
  webSite = () => new Promise((resolve) => (arrive = resolve));
  // The limit of 5 ms ends the caller's wait, not the request, whose pair is stored once it
  // arrives.
  expect(await account.getFreshAccessToken(5)).toBe(expired);
  arrive(Response.json(pair("b")));
  await vi.waitFor(() => expect(account.getStoredAccessToken()).toBe(valid("b")));
});

test("a refresh that a sign-out or a new sign-in overtook changes nothing", async () => {
  // A late success must not bring the old pair back, and a late 401 must not end the newer
  // sign-in.
  for (const status of [200, 401]) {
    const account = await start();
    await signInWith(account, pair("a", expired));
    const answers: ((response: Response) => void)[] = [];
    webSite = () => new Promise((resolve) => answers.push(resolve));
    // Answers the oldest request still waiting, with the status of this round.
    const answer = () => answers.shift()?.(Response.json(pair("late"), { status }));

    const beforeSignOut = account.refreshOnce();
    await account.signOut();
    answer();
    expect(await beforeSignOut).toEqual({ outcome: "locked" });
    expect(account.describeSession().state).toBe("signed-out");

    await signInWith(account, pair("b", expired));
    const beforeSignIn = account.refreshOnce();
    await signInWith(account, pair("c", valid("c"), "u2"));
    // A new pair must not join the refresh still running for the old one. From here two requests
    // wait, and `answer` settles the old one first.
    const own = account.refreshOnce();
    answer();
    // The overtaken refresh hands its caller the newer pair's token instead of its own late
    // answer.
    expect(await beforeSignIn).toEqual({ outcome: "ok", accessToken: valid("c") });
    answers.shift()?.(Response.json(pair("d", valid("d"), "u2")));
    expect(await own).toEqual({ outcome: "ok", accessToken: valid("d") });
    // Both rounds share one folder, so the next has to begin signed out.
    await account.signOut();
  }
});

test("whoever leaves, their assistant sessions hear of it", async () => {
  const account = await start();
  const heard: string[] = [];
  account.onSignedInUserGone((reason) => heard.push(reason));
  await signInWith(account, pair("a", expired));
  expect(account.currentSessionOwner()).toEqual({ userId: "u1", orgId: "org1" });
  await account.refreshOnce();
  // The renewed token carries no `org_id`, yet nobody is told: the user is still the same.
  expect(heard).toEqual([]);
  await signInWith(account, pair("b", valid("b"), "u2"));
  await account.signOut();
  // One sign-out is heard twice. The identity watch notices first that the user is gone, then
  // `signOut` announces itself by name.
  expect(heard).toEqual(["user-changed", "signed-out", "sign-out"]);
  expect(account.currentSessionOwner()).toBeUndefined();
});

test("with a protected device the pair is sealed, and a click opens it after a restart", async () => {
  const { device, openSealedStore: openHardware } = playHardware();
  writeFileSync(join(folder, "auth-state.json"), JSON.stringify(pair("old")));
  const first = await start({ openSealedStore: openHardware });
  expect(first.describeSession()).toMatchObject({ state: "unlocked", protection: true });
  // The older version's plain file is gone; what remains is the device's blob and the hint that
  // names the user while locked.
  expect(readdirSync(folder).sort()).toEqual(["session-hint-quiet-owl.json", "token-quiet-owl-session.bin"]);

  const second = await start({ openSealedStore: openHardware });
  expect(second.describeSession()).toMatchObject({ state: "locked", hintEmail: "u1@example.com" });
  expect(second.describeSession()).not.toHaveProperty("accessToken");
  expect(await second.getFreshAccessToken()).toBeUndefined();
  expect(await second.refreshOnce()).toEqual({ outcome: "locked" });
  // `age` is how long ago the click was, so a negative one lies in the future.
  const click = (gestureId: string, age = 0) => second.unlock({ gestureId, gestureIssuedAt: clock - age });

  expect(await second.unlock({})).toEqual({ ok: false, refused: "no-gesture" });
  // A click may be exactly 30 seconds old but not a millisecond older. The same distance into the
  // future is accepted further down.
  expect(await click("1", 30_001)).toEqual({ ok: false, refused: "gesture-expired" });
  device.prompt = failAs("AuthFailedError");
  expect(await click("2", 30_000)).toEqual({ ok: false, error: "AuthFailedError", notice: "try-again" });
  expect(pushed.at(-1)?.notice).toBe("That didn't match. Try again.");
  // A click is used up even when its prompt failed, so another try needs a new one.
  expect(await click("2")).toEqual({ ok: false, refused: "gesture-replayed" });
  device.prompt = async () => {};
  // Both start together. The first holds the unlock until its prompt ends, so the second is turned
  // away without a prompt of its own.
  expect(await Promise.all([click("3", -30_000), click("4")])).toEqual([
    { ok: true },
    { ok: false, refused: "in-flight" },
  ]);
  expect(second.getStoredAccessToken()).toBe(valid("old"));
  // The prompts of clicks 2 and 3. Refused clicks, the two starts and the token requests while
  // locked reach no prompt.
  expect(device.prompts).toBe(2);
});

test("an older version's pair that a full disk kept out of the secure store is gone once a newer one is there", async () => {
  const { openSealedStore: openHardware } = playHardware();
  let isFull = true;
  const openFull: typeof openHardware = async (options) => {
    const store = (await openHardware(options)) as SealedStore;
    // `isFull` is looked up at each write, so clearing it later lets the store that is already
    // open write again.
    const put: SealedStore["put"] = async (...blob) => (isFull ? failAs("Error")() : store.put(...blob));
    return { ...store, put };
  };
  writeFileSync(join(folder, "auth-state.json"), JSON.stringify(pair("old")));
  const first = await start({ openSealedStore: openFull });
  // The pair could not be sealed, but it is usable from memory.
  expect(first.getStoredAccessToken()).toBe(valid("old"));
  isFull = false;
  await first.refreshOnce();

  const second = await start({ openSealedStore: openHardware });
  // Had the plain older file been left behind, this start could have taken up the outdated pair
  // instead of asking for the sealed one.
  expect(second.describeSession().state).toBe("locked");
  await second.unlock({ gestureId: "1", gestureIssuedAt: clock });
  expect(second.getStoredAccessToken()).toBe(valid("old+"));
});

test("a sign-out during the system's prompt stands", async () => {
  const { device, openSealedStore: openHardware } = playHardware();
  await signInWith(await start({ openSealedStore: openHardware }), pair("a"));
  // The prompt ends once with success and once with a cancel, because neither may touch what
  // happened while it was open.
  for (const ending of [async () => {}, failAs("UserCancelledError")]) {
    const account = await start({ openSealedStore: openHardware });
    // While the system's question is open the user signs out and in again with another pair; the
    // unlock then has to give up and leave that pair in place.
    device.prompt = async () => {
      await account.signOut();
      await signInWith(account, pair("b"));
      await ending();
    };
    expect(await account.unlock({ gestureId: "1", gestureIssuedAt: clock })).toEqual({
      ok: false,
      refused: "signed-out",
    });
    expect(account.getStoredAccessToken()).toBe(valid("b"));
  }
});

// The columns are the device's error, the notice, the files left behind in sorted order, and how
// the next start begins. A missing key deletes nothing, so that start is locked again. Without a
// device password a marker file stays, and protection remains off.
test.each([
  ["MachineChangedError", "Sign in again on this Mac.", ["safe-storage-quiet-owl.bin"], "signed-out"],
  [
    "KeyNotFoundError",
    null,
    [
      "safe-storage-quiet-owl.bin",
      "se-key-quiet-owl.json",
      "session-hint-quiet-owl.json",
      "token-quiet-owl-session.bin",
    ],
    "locked",
  ],
  [
    "NoDevicePasswordError",
    "Fingerprint protection isn't available on this device.",
    ["protection-off-quiet-owl.json", "safe-storage-quiet-owl.bin", "se-key-quiet-owl.json"],
    "signed-out",
  ],
])("%s signs out and leaves the right files", async (name, notice, left, next) => {
  const { device, openSealedStore: openHardware } = playHardware();
  await signInWith(await start({ openSealedStore: openHardware }), pair("a"));
  // The played device makes no such files, so they are placed here to show which of them each
  // failure removes.
  for (const file of ["se-key-quiet-owl.json", "safe-storage-quiet-owl.bin"]) writeFileSync(join(folder, file), "x");
  const account = await start({ openSealedStore: openHardware });
  device.prompt = failAs(name);
  await account.unlock({ gestureId: "1", gestureIssuedAt: clock });
  expect(pushed.at(-1)).toMatchObject({ state: "signed-out", notice });
  expect(readdirSync(folder).sort()).toEqual(left);
  expect((await start({ openSealedStore: openHardware })).describeSession().state).toBe(next);
});

test.each([
  [0, "locked", null],
  [1, "signed-out", "It has been more than 30 days since you used Tolvo on this Mac. Sign in again."],
])("a pair sealed 30 days and %d ms ago starts %s", async (over, state, notice) => {
  const { openSealedStore: openHardware } = playHardware("windows-hello");
  await signInWith(await start({ openSealedStore: openHardware }), pair("a"));
  const file = join(folder, "token-quiet-owl-session.bin");
  // The age of a sign-in is read from the file's modification time. At exactly 30 days it still
  // opens; one millisecond more signs the user out and deletes the file.
  const sealedAt = new Date(NOW - SIGN_IN_IDLE_LIMIT_MS - over);
  utimesSync(file, sealedAt, sealedAt);
  expect((await start({ openSealedStore: openHardware })).describeSession()).toMatchObject({ state, notice });
  expect(existsSync(file)).toBe(state === "locked");
});

// The slug goes behind a leading `token`, otherwise before the extension. The dot that begins
// `.cfg` starts no extension, so there the slug goes to the end.
test.each([
  ["token-abc.bin", "token-owl-abc.bin"],
  ["notes", "notes-owl"],
  [".cfg", ".cfg-owl"],
  ["safe-storage.bin", "safe-storage-owl.bin"],
])("the device's own file %s is kept as %s", (name, file) => {
  expect(createTokenFiles("/data", "owl", () => {}).blobPath(name)).toBe(join("/data", file));
});

test("the device's own files stay in their folder", () => {
  // Two dots are refused even without a separator, as in `a..b`.
  for (const name of ["../x", "a/b", "a\\b", "a..b"]) {
    expect(() => createTokenFiles("/data", "owl", () => {}).blobPath(name)).toThrow(`refusing blob name "${name}"`);
  }
});
