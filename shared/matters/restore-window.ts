import { DAY_MS } from "../day-ms";

/** How long a deleted matter or client can be brought back before it is erased. The screens say "30 days" in words. */
export const RESTORE_WINDOW_MS = 30 * DAY_MS;
