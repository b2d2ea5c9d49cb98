import { setTimeout as pause } from "node:timers/promises";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import { firstSignal } from "./first-signal";

setFlagsFromString("--expose-gc");
const clearMemory = runInNewContext("gc") as () => void;

test("a time limit holds however often memory is cleared meanwhile", async () => {
  const caller = new AbortController();
  const fired = new Promise((done) => {
    firstSignal(caller.signal, AbortSignal.timeout(100)).addEventListener("abort", () => done("in time"));
  });
  for (let round = 0; round < 5; round++) {
    await pause(10);
    clearMemory();
  }
  expect(await Promise.race([fired, pause(2000, "never")])).toBe("in time");
});

test("the first signal gives its reason, also one that had fired before", () => {
  const [one, other] = [new AbortController(), new AbortController()];
  const first = firstSignal(one.signal, undefined, other.signal);
  other.abort("gone");
  one.abort("later");
  expect([first.reason, firstSignal(one.signal, other.signal).reason]).toEqual(["gone", "later"]);
});
