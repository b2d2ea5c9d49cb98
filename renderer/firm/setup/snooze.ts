/** Puts the firm's first steps off for a day, on this computer only. */
import { DAY_MS } from "../../../shared/day-ms";
import { errName, reportCaught } from "../../kit";

export const FIRM_SNOOZE_KEY = "tolvo:firm-setup-snooze";

/** Whether the firm's steps are put off on this computer. */
export function isFirmSetupSnoozed(now = Date.now()): boolean {
  try {
    return Number(localStorage.getItem(FIRM_SNOOZE_KEY)) > now;
  } catch (error) {
    reportCaught("storage", errName(error), { key: "firm-setup-snooze-read" });
    return false;
  }
}

export function snoozeFirmSetup(now = Date.now()): void {
  try {
    localStorage.setItem(FIRM_SNOOZE_KEY, String(now + DAY_MS));
  } catch (error) {
    reportCaught("storage", errName(error), { key: "firm-setup-snooze" });
  }
}
