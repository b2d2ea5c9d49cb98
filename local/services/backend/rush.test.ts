/*
 * Drives the counter with a hand-moved clock, so that the gaps between calls are exact and no real
 * time passes.
 */
import { expect, test } from "vitest";
import { createRush } from "./rush";

// The newest 20 calls span 19 gaps: 190 ms at 10 ms each, within the 500 allowed, but 950 ms at 50
// ms each.
test.each([
  ["a folder's files", { calls: 100, everyMs: 10, afterMs: 0 }, true],
  ["the moment after them", { calls: 100, everyMs: 10, afterMs: 100 }, false],
  ["one dropped file", { calls: 3, everyMs: 1, afterMs: 0 }, false],
  ["fast typing", { calls: 100, everyMs: 50, afterMs: 0 }, false],
])("%s: a rush is %o", (_what, { calls, everyMs, afterMs }, isOn) => {
  let time = 1000;
  const rush = createRush(() => time);
  for (let call = 0; call < calls; call++) {
    time += everyMs;
    rush.note();
  }
  time += afterMs;
  expect(rush.isOn()).toBe(isOn);
});
