/** One clock for all local services, so that tests can let tokens, addresses and deadlines run out at once. */
export type Clock = {
  now(): number;
  /** Moves the clock by so many milliseconds, or back to the machine's time with "reset". */
  move(by: number | "reset"): void;
};

export function createClock(): Clock {
  let ahead = 0;
  return {
    now: () => Date.now() + ahead,
    move: (by) => {
      ahead = by === "reset" ? 0 : ahead + by;
    },
  };
}
