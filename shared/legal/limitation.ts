/**
 * When the statute of limitations runs out: computed for Florida injury and criminal matters, elsewhere a lawyer enters
 * the date.
 */
import { stateCodeFor } from "./courts/forums";

const STATE = "FL";
/** Florida halved the period for negligence for everything that happened from this day on. */
const SHORTER_SINCE = "2023-03-24";
/** The years by the kind of matter, for something that happened on a day. */
const YEARS: Record<string, (incidentDate: string) => number> = {
  pi: (incidentDate) => (incidentDate >= SHORTER_SINCE ? 2 : 4),
  criminal: () => 3,
};

export const isComputedType = (matterType: string | undefined): boolean => Object.hasOwn(YEARS, matterType ?? "");

export const isComputedState = (jurisdiction: string | undefined): boolean => stateCodeFor(jurisdiction) === STATE;

/** `incidentDate` is a day that exists, as "2024-02-29". */
export function limitationDate(
  { matterType, jurisdiction }: { matterType?: string; jurisdiction?: string },
  incidentDate: string,
): string | undefined {
  const years = YEARS[matterType ?? ""]?.(incidentDate);
  if (!years || !isComputedState(jurisdiction)) return undefined;
  const date = new Date(`${incidentDate}T00:00:00Z`);
  const month = date.getUTCMonth();
  date.setUTCFullYear(date.getUTCFullYear() + years);
  // 29 February has no counterpart in most years; the earlier day is the safe one.
  if (date.getUTCMonth() !== month) date.setUTCDate(0);
  return date.toISOString().slice(0, 10);
}
