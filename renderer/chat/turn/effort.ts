/** How much effort Tolvo puts into an answer, normal or turbo: as chosen for the matter, else for all matters. */
import { errName } from "../../kit/errors";
import { reportCaught } from "../../kit/report";

export type Effort = "normal" | "turbo";

/** Nothing lets the user choose yet; every turn runs with normal effort. */
export const EFFORT_PICKER_ENABLED: boolean = false;

const GLOBAL_KEY = "tolvo-law.effort";

/** The effort chosen for the matter, else the one for all. */
export function readEffortPref(matterId?: string): Effort {
  try {
    const keys = [...(matterId ? [`tolvo-law.compose.effort.${matterId}`] : []), GLOBAL_KEY];
    const stored = keys.map((key) => localStorage.getItem(key));
    return stored.find((value): value is Effort => value === "normal" || value === "turbo") ?? "normal";
  } catch (error) {
    reportCaught("storage", errName(error), { key: "effort.read" });
    return "normal";
  }
}
