/** Puts the firm's first steps off for a day, on this computer only. */
import { DAY_MS } from "../../../shared/day-ms";
import { errName, reportCaught } from "../../kit";

const keyOf = (organizationId: string) => `tolvo:firm-setup-snooze:${organizationId}`;

/** Whether the firm's steps are put off on this computer. */
export function isFirmSetupSnoozed(organizationId: string, now = Date.now()): boolean {
  try {
    return Number(localStorage.getItem(keyOf(organizationId))) > now;
  } catch (error) {
    reportCaught("storage", errName(error), { key: "firm-setup-snooze-read" });
    return false;
  }
}

export function snoozeFirmSetup(organizationId: string, now = Date.now()): void {
  try {
    localStorage.setItem(keyOf(organizationId), String(now + DAY_MS));
  } catch (error) {
    reportCaught("storage", errName(error), { key: "firm-setup-snooze" });
  }
}
