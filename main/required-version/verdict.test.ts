/*
 * Checks the order of versions and the verdicts drawn from it. The well-formed pairs go through
 * both the updater's comparison and the strict one, which must agree; they part only on a text
 * that is no version. The verdict tests pass the time in as a number, so no clock is faked.
 */
import { expect, test } from "vitest";
import { compareVersions } from "../updater/versions";
import { compareVersions as compareStrictly } from "./strict-versions";
import { evaluateDesktopVersion, reconcileWithGateway } from "./verdict";

const MINUTE_MS = 60_000;

test.each([
  ["1.2", "1.2.0", 0],
  ["1.2.0-beta", "1.2.0", -1],
  ["1.2.0-beta.2", "1.2.0-beta.10", -1],
  ["1.2.0-beta", "1.2.0-beta.1", -1],
  ["1.2.0-1", "1.2.0-alpha", -1],
  ["v1.10.0", "1.9.9", 1],
])("%s against %s", (a, b, order) => {
  for (const compare of [compareVersions, compareStrictly]) {
    expect(compare(a, b)).toBe(order);
    // Zero is handled apart because toBe tells -0 from 0, and negating 0 gives -0.
    expect(compare(b, a)).toBe(order === 0 ? 0 : -order);
  }
});

test("a text that is no version fails the strict comparison alone", () => {
  expect(compareVersions("1.2.x", "1.2.0")).toBe(0);
  expect(() => compareStrictly("1.2.0", "1.2.x")).toThrow('compareVersions: bad version "1.2.x"');
  expect(compareStrictly("1.2.0+7", "1.2.0")).toBe(0);
});

// In the second row the deadline equals the current time 0, which already blocks. "soon" and "dev"
// are no versions, so both end as "ok".
test.each([
  ["0.3.19", { minVersion: "0.3.20", blockAt: MINUTE_MS }, "soft"],
  ["0.3.19", { minVersion: "0.3.20", blockAt: 0 }, "blocked"],
  ["0.3.20", { minVersion: "0.3.20" }, "ok"],
  ["0.3.22", { minVersion: "0.3.20", softMinVersion: "0.3.25" }, "soft"],
  ["0.3.25", { minVersion: "0.3.20", softMinVersion: "0.3.25" }, "ok"],
  ["0.0.1", { minVersion: "soon" }, "ok"],
  ["dev", { minVersion: "0.3.20" }, "ok"],
])("version %s under the policy %j is %s", (version, policy, state) => {
  expect(evaluateDesktopVersion({ policy, version, now: 0 }).state).toBe(state);
});

test("the gateway's refusal blocks for five minutes", () => {
  const verdict = evaluateDesktopVersion({ policy: { minVersion: "0.3.20" }, version: "0.3.20", now: 0 });
  const gateway = { at: 0, minVersion: "0.3.30" };
  // Exactly five minutes still holds, as only a greater age ends it. The gateway's minimum
  // replaces the policy's 0.3.20.
  expect(reconcileWithGateway({ verdict, gateway, now: 5 * MINUTE_MS })).toMatchObject({
    state: "blocked",
    minVersion: "0.3.30",
    message: "Update Tolvo to continue — this version is no longer supported.",
  });
  // Just past the limit, and an hour before the refusal as after a clock set back. Both return the
  // very same verdict object.
  for (const minutes of [5.1, -60]) {
    expect(reconcileWithGateway({ verdict, gateway, now: minutes * MINUTE_MS })).toBe(verdict);
  }
});
