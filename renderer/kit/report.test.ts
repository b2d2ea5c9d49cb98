/*
 * Checks that repeated failures are held back by time, and that a throwing reporter doesn't reach
 * its caller. Both reporters sit in module variables, so the cleanup disconnects them; the
 * remembered send times stay from test to test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { reportCaught, reportError, setCaughtReporter, setMessageCapture } from "./report";

beforeEach(() => {
  // Also replaces Date, whose clock decides whether a report is a repeat.
  vi.useFakeTimers();
  vi.spyOn(console, "warn").mockImplementation(() => {});
});
afterEach(() => {
  setMessageCapture(undefined);
  setCaughtReporter(undefined);
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test("the same failure is sent once a minute, another matter's at once", () => {
  const sent: [string, Record<string, string>][] = [];
  setMessageCapture((message, tags) => sent.push([message, tags]));
  const error = Object.assign(new Error("open '/home/ann/memo.pdf'"), { code: "ENOENT" });
  const report = (matterId: string) => reportError("matter-upload", error, { matterId }, { message: true });

  // Sent at 0 s, dropped at 59 s, sent again at 61 s: a dropped report doesn't renew the minute.
  report("m1");
  vi.advanceTimersByTime(59_000);
  report("m1");
  report("m2");
  vi.advanceTimersByTime(2_000);
  report("m1");

  expect(sent.map(([message]) => message)).toEqual([
    '[matter-upload] Error {"matterId":"m1"}',
    '[matter-upload] Error {"matterId":"m2"}',
    '[matter-upload] Error {"matterId":"m1"}',
  ]);
  expect(sent[0]?.[1]).toEqual({ err_code: "ENOENT", err_msg: "open '<path>'", area: "matter-upload", caught: "true" });
});

test("a reporter that fails does not fail its caller", () => {
  setCaughtReporter(() => {
    throw new Error("no crash service");
  });
  expect(() => reportCaught("area", "reason")).not.toThrow();
});
