/** What a restart for an update would interrupt or lose: talking, an open dialog, unsent or unsaved text. */
import { hasUnsaved } from "../../kit";

let isTouched = false;

/** Notes the first press of a key or pointer, before any other listener can keep it to itself. */
export function watchForTouch(): void {
  const note = () => {
    isTouched = true;
  };
  for (const name of ["keydown", "pointerdown"]) {
    window.addEventListener(name, note, { capture: true, once: true });
  }
}

export const touchedSinceLaunch = (): boolean => isTouched;

export function restartBusyReasons(page: Document = document): string[] {
  const reasons: string[] = [];
  if (page.documentElement.hasAttribute("data-voice")) reasons.push("voice");
  if (page.querySelector(":is([role=dialog], [role=alertdialog]):not([data-updater-surface])")) reasons.push("dialog");
  for (const blocker of page.querySelectorAll<HTMLElement>("[data-restart-blocker]")) {
    reasons.push(blocker.dataset.restartBlocker || "blocker");
  }
  const fields = [...page.querySelectorAll<HTMLElement>("[data-draft-field]")];
  if (fields.some((field) => draftIn(field).trim())) reasons.push("unsent-text");
  if (hasUnsaved()) reasons.push("unsaved-text");
  return [...new Set(reasons)];
}

const draftIn = (field: HTMLElement): string =>
  "value" in field && typeof field.value === "string" ? field.value : (field.textContent ?? "");
