/** What the jurisdiction and court pickers offer, and how a stored choice reads. */
import { FEDERAL_DISTRICTS, FLORIDA_STATE_COURTS, STATES } from "./forum-rows";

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

export type CourtOption = {
  id: string;
  label: string;
  /** Shorter ways to write it, in small letters without stops and blanks. */
  short: readonly string[];
  /** Stands in the list only once something is typed. */
  isFurther?: boolean;
};

/**
 * What a field for the court finds. The law of one state may govern a case in another one's federal court, so whoever
 * types finds all districts, those of the matter's own state first.
 */
export function courtOptions(stateCode: string | undefined, system: string | undefined): readonly CourtOption[] {
  const own = courtsFor(stateCode, system);
  const further = system === "federal" ? FEDERAL_DISTRICTS.filter((court) => !own.includes(court)) : [];
  return [...own.map((court) => toOption(court)), ...further.map((court) => ({ ...toOption(court), isFurther: true }))];
}

const toOption = ({ id, name }: ForumCourt): CourtOption => ({ id, label: name, short: shortNamesOf(id) });

/** "edpa" for "E.D. Pa.", "EDPA" and "ED PA": the first letters of the district, then the state, shortened or by code. */
function shortNamesOf(id: string): string[] {
  const district = FEDERAL_DISTRICTS.find((court) => court.id === id);
  const state = STATES.find(({ code }) => code === district?.state);
  if (!district || !state) return [];
  const part = /^(Northern|Eastern|Southern|Western|Middle|Central) /.exec(district.name)?.[1]?.[0] ?? "";
  return [state.short, state.code].map((written) => squeezed(`${part}D${written}`));
}

/** However the stops and blanks of a short name are set. */
const squeezed = (text: string): string => text.toLowerCase().replace(/[\s.]+/g, "");

/** "PA" for the Eastern District of Pennsylvania. */
export const stateOfDistrict = (court: string | undefined): string | undefined =>
  FEDERAL_DISTRICTS.find(({ id }) => id === court)?.state;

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
