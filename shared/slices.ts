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
    await new Promise((done) => setTimeout(done));
    begun = performance.now();
  }
}
