/*
 * Runs the version policy against a fake clock that starts at 0, with a hand-made updater snapshot
 * and spies in place of the window, the reports and the update check. A shared helper builds and
 * starts a policy, and each test then moves time forward or changes the snapshot and looks at the
 * status. Because the dependencies read the same faked Date.now, polls, deadlines and the age of a
 * refusal all follow the advanced time.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { createClientPolicy } from "./required-version";
import type { ClientVersionPolicy } from "./verdict";

const MINUTE_MS = 60_000;

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

function start(version: string | undefined, fetchPolicy: () => Promise<ClientVersionPolicy | null>) {
  // The same object is returned on each snapshot() call, so a test can change its fields and then
  // call publish() to have them seen.
  const snapshot = { packaged: true, downloadedVersion: null as string | null, stalled: false, nativeStaged: true };
  const send = vi.fn();
  const reportError = vi.fn();
  const checkNow = vi.fn(async () => {});
  const policy = createClientPolicy({
    version,
    fetchPolicy,
    updater: { snapshot: () => snapshot, setDowngradeMinimum: () => {}, checkNow },
    send,
    reportError,
    log: { info: () => {}, warn: () => {} },
    now: Date.now,
  });
  policy.start();
  return { policy, snapshot, send, reportError, checkNow };
}

test("a policy above this version warns, then blocks, and names the way out", async () => {
  const published = { minVersion: "2.0.0", blockAt: 40 * MINUTE_MS };
  const { policy, snapshot, send, checkNow } = start("1.0.0", async () => published);
  await vi.advanceTimersByTimeAsync(3_000);
  // The first poll comes at three seconds, well before the deadline at 40 minutes, so the version
  // is only warned.
  expect(send).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ state: "soft", action: "downloading" }));
  expect(checkNow).toHaveBeenCalledOnce();
  expect(policy.block()).toBeNull();

  // Polls follow at 30:03 and 60:03. The first still finds "soft" and sends nothing, as the status
  // is unchanged; the second is past the deadline and blocks, which makes two sends in all.
  await vi.advanceTimersByTimeAsync(60 * MINUTE_MS);
  expect(policy.status()).toMatchObject({ state: "blocked", minVersion: "2.0.0", currentVersion: "1.0.0" });
  expect(policy.block()?.message).toBe("Update Tolvo to continue — this version is no longer supported.");
  expect(send).toHaveBeenCalledTimes(2);

  snapshot.stalled = true;
  policy.publish();
  expect(policy.status().action).toBe("download-page");
  // The snapshot is still stalled, which shows that a downloaded version takes precedence.
  snapshot.downloadedVersion = "2.0.0";
  policy.publish();
  expect(policy.status()).toMatchObject({ action: "relaunch", downloadedVersion: "2.0.0" });
});

test("a policy that can't be read blocks nobody and is asked for again; the third failure is reported", async () => {
  const fetchPolicy = vi.fn(() => Promise.reject(new Error("fetch failed")));
  const { policy, reportError } = start("1.0.0", fetchPolicy);
  await vi.advanceTimersByTimeAsync(7 * MINUTE_MS);
  // The attempts fall at 0:03, 2:03, 4:03 and 6:03. The one at 4:03 is the third and is reported;
  // the fourth is not.
  expect(fetchPolicy).toHaveBeenCalledTimes(4);
  expect(policy.status().state).toBe("ok");
  expect(reportError).toHaveBeenCalledExactlyOnceWith("client-policy-fetch", expect.any(Error), { failedPolls: "3" });
});

test("the gateway's refusal blocks at once, and ends with a later look at the policy", async () => {
  const fetchPolicy = vi.fn(async () => null);
  const { policy, checkNow } = start("1.0.0", fetchPolicy);
  policy.noteGatewayUpdateRequired({ minVersion: "1.1.0", message: "Too old" });
  expect(policy.block()).toEqual({ message: "Too old", minVersion: "1.1.0" });
  // The refusal itself started this fetch, ahead of the timer for the first poll.
  expect(fetchPolicy).toHaveBeenCalledOnce();
  expect(checkNow).toHaveBeenCalledOnce();
  // That fetch put the next poll at 30 minutes. By then the refusal is older than the five minutes
  // it holds, so the new judgement lifts the block.
  await vi.advanceTimersByTimeAsync(31 * MINUTE_MS);
  expect(policy.block()).toBeNull();
});

test("a run without a version asks for no policy", async () => {
  const fetchPolicy = vi.fn(async () => null);
  const { send } = start(undefined, fetchPolicy);
  await vi.advanceTimersByTimeAsync(60 * MINUTE_MS);
  expect(fetchPolicy).not.toHaveBeenCalled();
  // Without a version start() publishes once and sets no timer, so the window still gets a status.
  expect(send).toHaveBeenCalledExactlyOnceWith(expect.objectContaining({ state: "ok", currentVersion: null }));
});
