/** When an installed copy looks for a new version by itself. */

export const FIRST_CHECK_MS = 5_000;
export const CHECK_EVERY_MS = 10 * 60_000;
