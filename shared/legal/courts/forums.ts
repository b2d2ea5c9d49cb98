import { FEDERAL_DISTRICTS, FLORIDA_STATE_COURTS, STATES } from "./forum-rows";

/** What the jurisdiction and court pickers offer, and how a stored choice reads. */
type ForumCourt = { id: string; name: string };

const STATE_COURTS: Partial<Record<string, readonly ForumCourt[]>> = { FL: FLORIDA_STATE_COURTS };

/** "FL" for "fl" and for "Florida". */
export function stateCodeFor(text: string | undefined): string | undefined {
  return findState(text)?.code;
}

export function stateNameFor(text: string | undefined): string | undefined {
  return findState(text)?.name;
}

export function courtsFor(stateCode: string | undefined, system: string | undefined): readonly ForumCourt[] {
  if (system === "federal") {
    return stateCode ? FEDERAL_DISTRICTS.filter(({ state }) => state === stateCode) : FEDERAL_DISTRICTS;
  }
  return (system === "state" && stateCode && STATE_COURTS[stateCode]) || [];
}

/** The name of a stored court; typed text stands for itself. */
export function courtNameFor(stored: string | undefined): string {
  const courts: readonly ForumCourt[] = [...FEDERAL_DISTRICTS, ...FLORIDA_STATE_COURTS];
  return courts.find(({ id }) => id === stored)?.name ?? stored ?? "";
}

function findState(text = "") {
  const wanted = text.trim();
  return (
    STATES.find(({ code }) => code === wanted.toUpperCase()) ??
    STATES.find(({ name }) => name.toLowerCase() === wanted.toLowerCase())
  );
}
