/*
 * Checks the decision by rows of facts, then walks one ticker through a series of refusals to a
 * single install. The second test keeps one ticker and one mutable snapshot throughout, so its
 * steps depend on their order: staging and idle time change between ticks. The clock is faked, so
 * the wait for a silent window takes no real time.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { type AutoInstallInput, autoInstallDecision } from "./decision";
import { createAutoInstall } from "./ticker";

const MINUTE_MS = 60_000;

/**
 * Unchanged, these facts give "in-use": an hour after launch, at noon, with input just now. A row
 * names just the facts that differ.
 */
const quiet: AutoInstallInput = {
  packaged: true,
  sinceLaunchMs: 60 * MINUTE_MS,
  systemIdleS: 0,
  localHour: 12,
  activeTurns: 0,
  activeUploads: 0,
  window: { busy: [], touched: true },
  windowSilent: false,
};
const untouched = { busy: [], touched: false };

// Several rows sit on the edge of a rule. Exactly three minutes after launch is too late, because
// the comparison is strict, and hour 5 is no longer night. 660 idle seconds pass the night's 600
// but not the day's 1,800.
test.each<[string, Partial<AutoInstallInput>, boolean]>([
  ["launch", { sinceLaunchMs: MINUTE_MS, window: untouched }, true],
  ["in-use", { sinceLaunchMs: MINUTE_MS }, false],
  ["in-use", { sinceLaunchMs: 3 * MINUTE_MS, window: untouched }, false],
  ["night", { localHour: 2, systemIdleS: 660 }, true],
  ["in-use", { localHour: 5, systemIdleS: 660 }, false],
  ["idle", { systemIdleS: 1800, window: undefined }, true],
  ["window-silent", { systemIdleS: 1800, window: undefined, windowSilent: true }, false],
  ["busy:dialog,unsent-text", { systemIdleS: 1800, window: { busy: ["dialog", "unsent-text"], touched: true } }, false],
  ["uploading", { systemIdleS: 1800, activeUploads: 1 }, false],
  ["turn-running", { sinceLaunchMs: 0, window: untouched, activeTurns: 1 }, false],
  ["dev-build", { systemIdleS: 1800, packaged: false }, false],
])("%s for %j", (why, facts, install) => {
  expect(autoInstallDecision({ ...quiet, ...facts })).toEqual({ install, why });
});

beforeEach(() => void vi.useFakeTimers({ now: new Date(2027, 0, 1, 12) }));
afterEach(() => void vi.useRealTimers());

test("a held update installs itself once, when the window agrees and the computer is idle", async () => {
  const snapshot = { packaged: true, downloadedVersion: "1.1.0", stalled: false, nativeStaged: false };
  let idle = 0;
  const ask = vi.fn();
  const install = vi.fn(async () => {});
  const announce = vi.fn();
  const { tick, hearReply } = createAutoInstall({
    snapshot: () => snapshot,
    hasWindow: () => true,
    ask,
    announce,
    install,
    activeTurns: () => 0,
    activeUploads: () => 0,
    systemIdleS: () => idle,
    reportError: (_area, error) => expect.fail(String(error)),
    now: () => new Date(),
  });
  await tick();
  expect(ask).not.toHaveBeenCalled(); // the system has not staged it yet

  snapshot.nativeStaged = true;
  // The tick runs synchronously up to its question, so the id is already recorded when the reply
  // is given.
  const answerAfter = async (reply: object) => {
    const ticked = tick();
    hearReply({ id: ask.mock.lastCall?.[0].id, ...reply });
    await ticked;
  };
  await answerAfter({ busy: [], touched: true });
  idle = 1800;
  await answerAfter({ busy: "nothing" });
  await answerAfter({ busy: Array(12).fill("dialog"), touched: false });
  const silent = tick();
  await vi.advanceTimersByTimeAsync(3_000);
  await silent;
  expect(install).not.toHaveBeenCalled();

  await answerAfter({ busy: [], touched: true });
  // The first install leaves the ticker marked as installing, so this tick returns before it asks
  // anything.
  await tick();
  expect(install).toHaveBeenCalledExactlyOnceWith("1.1.0");
  expect(announce).toHaveBeenCalledExactlyOnceWith({ version: "1.1.0", why: "idle" });
});
