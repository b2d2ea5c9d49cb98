/*
 * Gives the watch a made-up process table and a false clock, so that nearly two minutes of a
 * program's life pass at once.
 */
import { expect, test, vi } from "vitest";
import { watchForStall } from "./stalled";

/** Hundredths of a second for each program of the group. */
let used: Record<string, number>;
vi.mock("node:fs", () => ({
  readdirSync: () => [...Object.keys(used), "self"],
  readFileSync: (path: string) => {
    const id = path.split("/")[2] ?? "";
    return `${id} (a) b) S 1 7 7 0 0 0 0 0 0 0 ${used[id]} 0 0 0`;
  },
}));

test.runIf(process.platform === "linux")(
  "a program works on when one that it started has ended, and hangs when none works",
  () => {
    vi.useFakeTimers();
    used = { 7: 10, 8: 6000 };
    const onStall = vi.fn();
    watchForStall(7, 30, onStall);
    vi.advanceTimersByTime(20_000);
    used = { 7: 10, 9: 100 };
    for (let second = 0; second < 60; second++) {
      used[9] = (used[9] ?? 0) + 10;
      vi.advanceTimersByTime(1000);
    }
    expect(onStall).not.toHaveBeenCalled();
    // The last change is seen at the look 80 seconds in. Thirty quiet seconds later, at 110, the
    // call comes; these 36 seconds reach 116.
    vi.advanceTimersByTime(36_000);
    expect(onStall).toHaveBeenCalledOnce();
    vi.useRealTimers();
  },
);
