/** Long work in short slices, between which everybody else who waits for this process gets a turn. */
const SLICE_MS = 5;
/** Asking for the time costs more than many a job. */
const JOBS_PER_LOOK = 50;

export async function inSlices<T>(items: Iterable<T>, job: (item: T) => void): Promise<void> {
  let begun = performance.now();
  let jobs = 0;
  for (const item of items) {
    job(item);
    if (++jobs % JOBS_PER_LOOK !== 0 || performance.now() - begun < SLICE_MS) continue;
    await takeTurns();
    begun = performance.now();
  }
}

/** Lets everybody else who waits for this process go first. */
export function takeTurns(): Promise<unknown> {
  // In Node a timer that came due during the last slice runs at once, before anybody else.
  const { setImmediate: afterOthers = setTimeout } = globalThis as { setImmediate?: (done: () => void) => unknown };
  return new Promise<void>((done) => void afterOthers(done));
}
