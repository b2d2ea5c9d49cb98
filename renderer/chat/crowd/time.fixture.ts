/** Time that stands still while anything is being worked out: a slow machine changes nothing. */
import { vi } from "vitest";
import type { Clock } from "../../../main/agent/clock";

const underWay = new Set<Promise<unknown>>();

/** Returns the return to real time. */
export function startTime(): () => void {
  vi.useFakeTimers({
    now: Date.UTC(2027, 2, 8, 9),
    toFake: ["setTimeout", "clearTimeout", "setInterval", "clearInterval", "Date"],
  });
  // React leaves work for later when it has taken too long.
  const watch = vi.spyOn(performance, "now").mockImplementation(() => Date.now());
  return () => {
    watch.mockRestore();
    vi.useRealTimers();
  };
}

export const wait = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));

export const clock: Clock = {
  now: () => Date.now(),
  after(delayMs, callback) {
    const timer = setTimeout(callback, delayMs);
    return () => clearTimeout(timer);
  },
};

/** No time passes before this work is done. */
export function holdTime<Result>(work: Promise<Result>): Promise<Result> {
  const done = work.catch(() => undefined).finally(() => underWay.delete(done));
  underWay.add(done);
  return work;
}

export async function letTimePass(ms: number): Promise<void> {
  let isOver = false;
  setTimeout(() => (isOver = true), ms);
  while (!isOver) {
    vi.advanceTimersToNextTimer();
    await finishWork();
  }
}

/** React draws, runs effects, and draws again what they have changed, each in a turn of its own. */
const TURNS_OF_REACT = 6;

async function finishWork(): Promise<void> {
  for (let turn = 0; turn < TURNS_OF_REACT; turn++) {
    await new Promise((done) => setImmediate(done));
    if (underWay.size === 0) continue;
    await Promise.all(underWay);
    turn = -1;
  }
}
