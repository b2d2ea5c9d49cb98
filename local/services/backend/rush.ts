/** When a window calls so often that updates and scheduled work wait a moment, so that its calls get through first. */

/** More calls than people make by hand: a window works off a long list, such as the files of a folder. */
const CALLS = 20;
const WITHIN_MS = 500;
const OVER_AFTER_MS = 60;

/** Tells whether windows' calls come thick and fast just now. */
export function createRush(now = () => performance.now()) {
  /** The latest calls, the oldest of them first. */
  const calls: number[] = [];
  return {
    note(): void {
      calls.push(now());
      if (calls.length > CALLS) calls.shift();
    },
    isOn(): boolean {
      const [first = 0, last = 0] = [calls[0], calls.at(-1)];
      return calls.length === CALLS && now() - first < WITHIN_MS && now() - last < OVER_AFTER_MS;
    },
  };
}
