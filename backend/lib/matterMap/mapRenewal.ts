/** A matter's map is made anew when its files have grown by a fifth. */
const GROWTH = 1.2;
/** Files come in batches: the map waits for the last of them. */
export const QUIET_MS = 20_000;
export const PATIENCE_MS = 10 * 60_000;

export const hasOutgrown = (docCountAtRun: number, readSince: number) => readSince >= docCountAtRun * (GROWTH - 1);

/**
 * Fewer late files get into the map too, such as a scan that took longer than the rest. The more it was made of, the more
 * it costs, and the less it lacks meanwhile: minutes for ten files, an hour or two for hundreds.
 */
export const lateFilesWaitMs = (docCountAtRun: number) => docCountAtRun * QUIET_MS;
