/**
 * The line between a window and the backend. Every call waits until the run lets it through: which call meets which, and
 * what is typed meanwhile, is then decided by chance alone and can be repeated.
 */
import type { DraftTransport } from "./draft-sync";

export type Fate = "arrives" | "call lost" | "answer lost";

export function holdCalls(transport: DraftTransport) {
  const waiting: ((fate: Fate) => Promise<void>)[] = [];
  const hold = <T>(call: () => Promise<T>): Promise<T> =>
    new Promise((resolve, reject) => {
      waiting.push(async (fate) => {
        if (fate === "call lost") return reject(new Error("The call is lost."));
        const answer = await call();
        if (fate === "answer lost") return reject(new Error("The answer is lost."));
        resolve(answer);
      });
    });
  const held: DraftTransport = {
    getSnapshot: (upTo) => hold(() => transport.getSnapshot(upTo)),
    getSteps: (after) => hold(() => transport.getSteps(after)),
    submitSteps: (batch) => hold(() => transport.submitSteps(batch)),
  };
  return {
    transport: held,
    /** Lets the oldest call through. False when none is waiting. */
    async release(fate: Fate = "arrives"): Promise<boolean> {
      const call = waiting.shift();
      await call?.(fate);
      await answered();
      return call !== undefined;
    },
  };
}

/** Whatever an answer leads to has happened after these turns; nothing here waits for a clock. */
async function answered(): Promise<void> {
  for (let turn = 0; turn < 50; turn++) await undefined;
}
