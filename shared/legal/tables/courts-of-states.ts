/** How courts are cited: the abbreviation that a state's courts begin with. */
import { STATES } from "../courts/forum-rows";

/** No source at hand serves their law. */
const TERRITORIES: ReadonlySet<string> = new Set(["PR", "GU", "VI", "MP"]);

export const STATE_OF_COURT: readonly (readonly [abbreviation: string, state: string])[] = STATES.filter(
  ({ code }) => !TERRITORIES.has(code),
).map(({ short, code }) => [short.toLowerCase().replaceAll(". ", "."), code.toLowerCase()]);
