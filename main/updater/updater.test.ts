/*
 * Runs the updater against two local HTTP feeds and the library's own Windows updater; only
 * PowerShell and the final install are played. Before each test the engine gets its response guard
 * and signature check, and only then is the updater built on it, so downloads pass through the
 * same steps as in the application. What the window would hear collects in one list and what would
 * be reported in another, and the tests compare both whole, so a message too many fails as well. A
 * check resolves while its download is still running, so tests wait for the download separately.
 */
import { existsSync, mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { createAutoInstall } from "../auto-install/ticker";
import { createSignatureVerifier } from "./ask-for-signature";
import { createInstaller, type InstallDependencies } from "./install";
import { detectFailedInstall, pendingInstallMarkerPath } from "./install-marker";
import { downgradeRefusal } from "./refuse-downgrade";
import {
  type Feed,
  installer,
  PUBLISHER,
  playedPowershell,
  startFeed,
  type WindowsUpdater,
  windowsUpdater,
} from "./testing";
import { guardUpdaterResponses, requireSignature } from "./update-library";
import { createUpdater, type Updater } from "./updater";

const currentVersion = "1.0.0";
const log = { info: () => {}, warn: () => {} };
let feed: Feed;
let fallback: Feed;
let engine: WindowsUpdater;
let updater: Updater;
let told: [name: string, payload: unknown][];
let reports: string[];
let minimum: string | undefined;
let downloadEnded: () => Promise<void>;
let removeFiles: () => Promise<void>;

beforeEach(async () => {
  feed = await startFeed();
  fallback = await startFeed();
  told = [];
  reports = [];
  minimum = undefined;
  ({ updater: engine, downloadEnded, remove: removeFiles } = windowsUpdater(feed.address, currentVersion));
  const report = (area: string, reason: string) => void reports.push(`${area} ${reason}`);
  // The guard and the signature check go on before the updater is created, the order in which the
  // application prepares its engine too.
  guardUpdaterResponses(engine, log, report);
  requireSignature(engine, createSignatureVerifier({ run: playedPowershell, log }), [PUBLISHER]);
  updater = createUpdater({
    engine,
    platform: "win32",
    currentVersion,
    fallbackFeed: fallback.address,
    webHost: "tolvo.example",
    pref: { beta: false },
    // Read anew at each call, so a test can set the minimum after the updater has been built.
    downgradeMinimum: () => minimum,
    send: (name, payload) => void told.push([name, payload]),
    onChange: () => {},
    reportCaught: report,
    log,
    now: Date.now,
  });
});
afterEach(async () => {
  // This waits for a running download to end, so the feeds are stopped only when nothing reads
  // from them any more.
  await removeFiles();
  await Promise.all([feed.stop(), fallback.stop()]);
});

/**
 * A check answers as soon as the download has started; the held version appears only once the file
 * has been verified.
 */
const downloaded = () => vi.waitFor(() => expect(updater.heldVersion()).not.toBeNull());
test("an update is found, downloaded, announced and not downloaded again", async () => {
  feed.offer("1.1.0");
  expect(await updater.checkNow()).toMatchObject({ status: "available", version: "1.1.0" });
  await downloaded();
  expect(told).toEqual([["downloaded", { version: "1.1.0" }]]);
  expect(await updater.checkNow()).toMatchObject({ status: "downloaded", version: "1.1.0" });

  // With 1.1.0 held, the check runs with automatic download off, so 1.2.0 arrives only because the
  // updater then asks for it explicitly.
  feed.offer("1.2.0");
  await updater.checkNow();
  await vi.waitFor(() => expect(updater.heldVersion()).toBe("1.2.0"));
});

// The first file has a correct digest but the wrong organisation, so the name alone refuses it.
// The second is announced with the checksum of its changed content, so it gets past the checksum
// and fails on the signature. The third is announced with the checksum of the unchanged file, so
// it fails before any signature is asked for.
test.each([
  ["signed by somebody else", "ERR_UPDATER_INVALID_SIGNATURE", installer({ signer: "CN=Tolvo Inc., O=Somebody" })],
  ["changed after it was signed", "ERR_UPDATER_INVALID_SIGNATURE", installer().replace("setup", "virus")],
  ["changed on its way", "ERR_CHECKSUM_MISMATCH", installer().replace("setup", "virus"), installer()],
])("an installer %s is refused", async (_, code, file, announced?: string) => {
  feed.offer("1.1.0", file, announced);
  expect(await updater.checkNow()).toMatchObject({ status: "available" });
  // The library delivers the error both as an event and as a rejection; exactly one report may
  // come of it.
  await vi.waitFor(() => expect(reports).toEqual([`updater-download ${code}`]));
  expect(updater.heldVersion()).toBeNull();

  const { status, message } = await updater.checkNow();
  expect(status).toBe("download-failed");
  expect(message).toContain("tolvo.example/download");
  expect(told).toEqual([]);
});

test("three failed downloads of one version in a row stall it, and another version ends that", async () => {
  feed.offer("1.1.0", installer({ signer: "CN=Nobody" }));
  // One round more than the limit of three, to show that the fourth failure sends no second
  // notice.
  for (let time = 0; time < 4; time += 1) {
    await updater.checkNow();
    await downloadEnded();
  }
  expect(told).toEqual([["stalled", { failures: 3, currentVersion: "1.0.0", reason: "download" }]]);
  expect(updater.isStalled()).toBe(true);

  feed.offer("1.1.1");
  await updater.checkNow();
  await downloaded();
  // The stall ends when the new version is found, so its end is told before the download is.
  expect(told.slice(1)).toEqual([
    ["stalled", null],
    ["downloaded", { version: "1.1.1" }],
  ]);
});

test("a version that the feed takes back is dropped", async () => {
  feed.offer("1.1.0");
  await updater.checkNow();
  await downloaded();
  // The feed now names the running version, so nothing is available and the held 1.1.0 counts as
  // taken back.
  feed.offer("1.0.0");
  expect(await updater.checkNow()).toMatchObject({ status: "up-to-date", version: "1.0.0" });
  expect(told.at(-1)).toEqual(["withdrawn", { version: "1.1.0" }]);
  // Otherwise the library would still install the dropped file when the application quits.
  expect(engine.autoInstallOnAppQuit).toBe(false);
  feed.offer("1.1.1");
  await updater.checkNow();
  // Finding the next update turns this on again; the download need not have ended.
  expect(engine.autoInstallOnAppQuit).toBe(true);
});

test("older versions are taken only down to the floor and to what the policy accepts", async () => {
  expect(downgradeRefusal("0.3.8", "0.3.20", undefined)).toBe("below-floor");
  expect(downgradeRefusal("0.3.9", "0.3.20", undefined)).toBeUndefined();

  minimum = "0.9.5";
  feed.offer("0.9.4");
  expect(await updater.checkNow()).toMatchObject({ status: "up-to-date" });
  // The same refused version is offered twice, but reported once.
  expect(await updater.checkNow()).toMatchObject({ status: "up-to-date" });
  expect(reports).toEqual(["updater-downgrade-refused below-policy-minimum"]);

  // The minimum itself is still accepted; only what lies below it is refused.
  feed.offer("0.9.5");
  expect(await updater.checkNow()).toMatchObject({ status: "available", version: "0.9.5" });
});

test("a failing feed gives way to the second one; when both fail for long, the window hears of it once", async () => {
  feed.answerWith(503);
  fallback.offer("1.1.0");
  expect(await updater.checkNow()).toMatchObject({ status: "available", version: "1.1.0" });
  await downloaded();

  // The first check has moved the updater to the second feed for good, so from here on only this
  // one is asked.
  fallback.answerWith(503);
  // The third failure in a row sends the notice and the fourth adds nothing. The single 503
  // answers are not reported one by one, only the stall is.
  for (let time = 0; time < 4; time += 1) expect(await updater.checkNow()).toMatchObject({ status: "error" });
  const notice = { failures: 3, currentVersion: "1.0.0", reason: "check" };
  expect(told.slice(1)).toEqual([["stalled", notice]]);
  expect(reports).toEqual(["updater-stalled check"]);
  fallback.answerWith(200);
  await updater.checkNow();
  expect(told.at(-1)).toEqual(["stalled", null]);
});

test("a user without a network is neither counted nor moved to the second feed", async () => {
  vi.spyOn(engine, "checkForUpdates").mockRejectedValue(new Error("net::ERR_INTERNET_DISCONNECTED"));
  // Three rounds would be enough for a stall if these failures were counted.
  for (let time = 0; time < 3; time += 1) {
    expect((await updater.checkNow()).message).toContain("check your internet connection");
  }
  expect([told, reports]).toEqual([[], []]);
});

test("a change of channel tells the version it leads to", async () => {
  feed.offer("1.1.0");
  expect(await updater.followChannel({ beta: false })).toEqual({ found: "1.1.0", ready: false });
  await downloaded();
  expect(await updater.followChannel({ beta: false })).toEqual({ found: "1.1.0", ready: true });
  // The feeds offer only latest.yml, so the check on the beta channel fails. The failure is
  // swallowed and comes back as no version found, even though 1.1.0 is held.
  expect(await updater.followChannel({ beta: true })).toEqual({ found: null, ready: false });
  expect([engine.channel, engine.allowPrerelease]).toEqual(["beta", true]);
});

/**
 * Builds an installer that agrees to everything and waits for nothing, and gathers its notices and
 * reports in one list in the order they come. A test overrides only the parts it is about.
 */
function createTestInstaller(deps: Partial<InstallDependencies>) {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-install-"));
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const events: string[] = [];
  const install = createInstaller({
    engine,
    platform: "win32",
    folder,
    heldVersion: updater.heldVersion,
    isStaged: updater.isStaged,
    confirmLoss: async () => true,
    letClose: () => () => {},
    showNotice: ({ body }) => void events.push(body),
    onStalled: (version) => void events.push(`stalled ${version}`),
    reportCaught: (area, reason) => void events.push(`${area} ${reason}`),
    reportError: (area) => void events.push(area),
    log,
    sleep: async () => {},
    now: () => 0,
    ...deps,
  });
  return { install, events, folder };
}

test("a downloaded update installs itself once the computer is idle", async () => {
  feed.offer("1.1.0");
  await updater.checkNow();
  await downloaded();
  const { install, events } = createTestInstaller({});
  const noon = new Date(2027, 0, 1, 12).getTime();
  let systemIdleS = 0;
  const { tick } = createAutoInstall({
    snapshot: () => ({ packaged: true, downloadedVersion: updater.heldVersion(), stalled: false, nativeStaged: true }),
    hasWindow: () => false,
    ask: () => {},
    announce: () => {},
    install,
    activeTurns: () => 0,
    activeUploads: () => 0,
    systemIdleS: () => systemIdleS,
    reportError: () => {},
    // The clock moves together with the idle time, so half an hour without input is also half an
    // hour later.
    now: () => new Date(noon + systemIdleS * 1000),
  });
  systemIdleS = 1799;
  await tick();
  expect(engine.installed).toEqual([]);
  // 1800 seconds are half an hour; one second less, above, must not install.
  systemIdleS = 1800;
  await tick();
  await vi.waitFor(() => expect(engine.installed).toEqual([{ isSilent: false, isForceRunAfter: true }]));
  expect(events).toEqual([expect.stringMatching(/^Installing version 1\.1\.0\. Tolvo Law will reopen by itself/)]);
});

test("macOS installs only what the system has staged, and stays open when it never does", async () => {
  let isStaged = false;
  let isAllowed = false;
  const { install, events, folder } = createTestInstaller({
    platform: "darwin",
    heldVersion: () => "1.1.0",
    isStaged: () => isStaged,
    confirmLoss: async () => isAllowed,
  });
  // The user has declined to lose running work, so the install stops before it leaves a marker
  // behind.
  await expect(install()).rejects.toThrow("Tolvo stays open");
  expect(existsSync(pendingInstallMarkerPath(folder))).toBe(false);

  isAllowed = true;
  await install();
  // The marker names 1.1.0 while 1.0.0 is still running, which reads as an install that failed.
  expect(detectFailedInstall(folder, "1.0.0", () => {})).toBe("1.1.0");
  await vi.waitFor(() => expect(events).toEqual(["updater-install squirrel-not-staged", "stalled 1.1.0"]));
  expect(existsSync(pendingInstallMarkerPath(folder))).toBe(false);
  expect(engine.installed).toEqual([]);

  isStaged = true;
  await install();
  // The engine must still be told to install only once.
  await install(); // the second click of an impatient user
  await vi.waitFor(() => expect(engine.installed).toEqual([{ isSilent: true, isForceRunAfter: true }]));
  // The running version now equals the one in the marker, so the install counts as done.
  expect(detectFailedInstall(folder, "1.1.0", () => {})).toBeNull(); // it landed
  expect(existsSync(pendingInstallMarkerPath(folder))).toBe(false);
});
