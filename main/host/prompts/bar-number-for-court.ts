/** Which bar number a filing carries, and how a court labels it. */
import { barLabelForState } from "../../../shared/legal/bar-labels";
import { isStateCode, stateNameOf } from "../../../shared/legal/courts/court-index";
import { STATE_NAMES } from "../../../shared/legal/courts/state-names";
import type { BarAdmission } from "../context/prompt-context";

/** Lawyers are admitted there too, though no court of the index sits there. */
const TERRITORIES: Partial<Record<string, string>> = {
  gu: "Guam",
  vi: "U.S. Virgin Islands",
  mp: "Northern Mariana Islands",
};

/**
 * Lookups use a lower-cased key, so a name is found only if it is stored in lower case. The
 * territory names are lowered here, while those of STATE_NAMES go in as they are. The two extra
 * spellings lead to the same code as "U.S. Virgin Islands".
 */
const CODES_BY_NAME = new Map<string, string>([
  ...Object.entries(STATE_NAMES).map(([code, name]): [string, string] => [name, code]),
  ...Object.entries(TERRITORIES).map(([code, name = ""]): [string, string] => [name.toLowerCase(), code]),
  ["virgin islands", "vi"],
  ["us virgin islands", "vi"],
]);

const NEVER = "Never put another state's number on a paper, and never make one up.";
const WHERE_TO_ADD = "Settings → My Profile";
/**
 * Sent only when at least one admission is on file; the guidance for an empty list leaves it out.
 */
const RULE =
  "A filing carries the admission of the state of the court where it is filed (a federal district court uses its state's). In the signature block the number stands behind the court's own label. These are the signed-in user's admissions: use them only on a paper that this user signs.";

/** The upper-case code of a state or territory, given as code or name. */
export function normalizeBarState(state: string | undefined): string | undefined {
  const key = state?.trim().toLowerCase() ?? "";
  // The test covers both checks before the question mark: a known code stands for itself, and
  // anything else is looked up as a name. " Guam " becomes "guam", is found as "gu" and returns
  // "GU"; a word that is neither gives undefined.
  const code = isStateCode(key) || TERRITORIES[key] ? key : CODES_BY_NAME.get(key);
  return code?.toUpperCase();
}

/**
 * The upper-cased input is the last resort, so an unknown state still prints as something readable
 * in the prompt.
 */
export const barStateName = (state: string): string =>
  stateNameOf(state) ?? TERRITORIES[state.trim().toLowerCase()] ?? state.toUpperCase();

export const barLine = ({ state, number }: BarAdmission): string => `${barLabelForState(state)} ${number}`;

/**
 * The wanted state may be a code or a name, but an admission's own state is merely upper-cased, so
 * it has to be stored as a code. With two admissions for one state, the first in the list wins.
 */
export function admissionForState(
  admissions: readonly BarAdmission[],
  state: string | undefined,
): BarAdmission | undefined {
  const wanted = normalizeBarState(state);
  return wanted ? admissions.find((admission) => admission.state.toUpperCase() === wanted) : undefined;
}

/** A line for the details of the signature block, and how to choose among the numbers. */
export function barAdmissionPrompt(
  admissions: readonly BarAdmission[],
  courtState: string | undefined,
): { line: string; guidance: string } {
  if (admissions.length === 0) {
    return {
      line: "- Bar admissions: none in My Profile",
      guidance: `BAR NUMBER: none is on file, so a filing's signature block keeps [BAR NUMBER]. Say so in your reply; the attorney adds it in ${WHERE_TO_ADD}. ${NEVER}`,
    };
  }
  // The choice for this court goes into the guidance, but the line lists all admissions, so the
  // assistant can still follow an attorney who names another one.
  const listed = admissions.map(
    (admission) => `${barStateName(admission.state)} (${admission.state.toUpperCase()}) ${admission.number}`,
  );
  return {
    line: `- Bar admissions: ${listed.join("; ")}`,
    guidance: `BAR NUMBER: ${RULE} ${chooseNumber(admissions, courtState)}`,
  };
}

function chooseNumber(admissions: readonly BarAdmission[], courtState: string | undefined): string {
  const state = normalizeBarState(courtState);
  // Without a recognized state no number can be picked here, so the assistant is told under which
  // conditions to leave the placeholder.
  if (!state) {
    return `Leave [BAR NUMBER] and say so in your reply when the court's state has no admission listed, or when the court spans states (a federal circuit) and the attorney has not said which admission to use. ${NEVER}`;
  }
  // The state is normalized a second time inside this call, which does no harm: "GU" is lowered,
  // recognized as a code and raised to "GU" again.
  const admission = admissionForState(admissions, state);
  return admission
    ? `This matter's court is in ${barStateName(state)}: a filing there signs with ${admission.number} ("${barLine(admission)}").`
    : `This matter's court is in ${barStateName(state)}, and My Profile has NO admission for that state: leave [BAR NUMBER] in the signature block and say in your reply that the filing needs the user's ${barStateName(state)} bar number (${WHERE_TO_ADD}). ${NEVER}`;
}
