import { wait } from "./time.fixture";

export type Line = ReturnType<typeof createLine>;

/** Between two programs: everything arrives, in order, each thing after a delay, and nothing while the line is held. */
export function createLine(delayMs: () => number) {
  let last: Promise<unknown> = Promise.resolve();
  let heldUntil = 0;
  return {
    /** The next thing arrives when this one has been dealt with. */
    carry(deliver: () => unknown): void {
      const due = Date.now() + delayMs();
      last = last.then(async () => {
        while (Date.now() < Math.max(due, heldUntil)) await wait(Math.max(due, heldUntil) - Date.now());
        await deliver();
      });
    },
    hold(ms: number): void {
      heldUntil = Date.now() + ms;
    },
  };
}
