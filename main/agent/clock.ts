/** Time as the engine sees it: tests hand in one of their own and wait for nothing. */
export type Clock = {
  now(): number;
  /** Calls back once after the delay, and returns what prevents it. */
  after(delayMs: number, callback: () => void): () => void;
};

export const systemClock: Clock = {
  now: Date.now,
  after: (delayMs, callback) => {
    const timer = setTimeout(callback, delayMs);
    return () => clearTimeout(timer);
  },
};
