/** One clock for all local services, so that tests can let tokens, addresses and deadlines run out at once. */
export type Clock = {
  now(): number;
  /** Moves the clock by so many milliseconds, or back to the machine's time with "reset". */
  move(by: number | "reset"): void;
  /** By how much it runs ahead, in memory that other threads can share. */
  ahead: Float64Array<SharedArrayBuffer>;
};

export function createClock(ahead: Clock["ahead"] = new Float64Array(new SharedArrayBuffer(8))): Clock {
  const read = () => ahead[0] ?? 0;
  return {
    now: () => Date.now() + read(),
    move: (by) => {
      ahead[0] = by === "reset" ? 0 : read() + by;
    },
    ahead,
  };
}
