/** After the wake phrase nobody holds a key: how long somebody may be silent, and talk. */

export const FIRST_WAIT_MS = 5000;
export const FOLLOW_UP_MS = 10_000;
export const END_SILENCE_MS = 1200;
export const LONGEST_MS = 60_000;
