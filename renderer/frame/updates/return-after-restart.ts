/** The screen that the window comes back to after a restart for an update. */
import { readStoredJson, writeStored, writeStoredJson } from "../../kit";

const RESUME_KEY = "tolvo.resumeRoute";
const RESUME_MAX_AGE_MS = 15 * 60_000;

export function saveResumeRoute(now = Date.now()): void {
  writeStoredJson(RESUME_KEY, { hash: window.location.hash, at: now });
}

/** Returns once to the saved screen, unless the window was opened for another one. */
export function applyResumeRoute(now = Date.now()): void {
  const { hash, at } = (readStoredJson(RESUME_KEY) ?? {}) as { hash?: unknown; at?: unknown };
  writeStored(RESUME_KEY, null);
  const isFresh = typeof at === "number" && now - at <= RESUME_MAX_AGE_MS;
  const hasOwnRoute = !["", "#", "#/"].includes(window.location.hash);
  if (typeof hash === "string" && hash.startsWith("#/") && isFresh && !hasOwnRoute) window.location.hash = hash;
}
