/** Labelled lines, as forms and letterheads have them. */
import type { Letter } from "./letter";
import type { Mention, Note } from "./mentions";

/**
 * `note` gets the name and the quote from the line itself, so an entry supplies only the remaining
 * facts.
 */
type Labelled = Omit<Mention, "name" | "source">;
/**
 * The same words change sides with the letter: "your client" is the firm's own client in a letter
 * to the firm, the opponent's in a letter from it, and merely somebody when there is no letter or
 * its direction is unclear.
 */
const LABELS: readonly [label: string, meaning: (letter?: Letter) => Labelled][] = [
  [
    "your client",
    (letter) => (letter?.isToUs ? { isProven: true } : letter?.isFromUs ? { role: "adverse" } : { role: "other" }),
  ],
  [
    "our client",
    (letter) => (letter?.isFromUs ? { isProven: true } : letter?.isToUs ? { role: "adverse" } : { role: "other" }),
  ],
  ["our insured|your insured", (letter) => ({ role: letter ? "adverse" : "other" })],
  ["patient(?: name)?|client(?: name)?|injured (?:party|person)", () => ({ role: "other", isSubject: true })],
  ["(?:opposing|adverse|other) part(?:y|ies)|other side", (letter) => ({ role: letter?.isToUs ? "other" : "adverse" })],
  ["(?:opposing|their) (?:counsel|attorney)", () => ({ role: "opposing_counsel" })],
  ["witness(?: \\d+)?", () => ({ role: "witness" })],
  ["(?:claims? )?adjuster|claims? representative", () => ({ role: "adjuster" })],
  ["insurer|insurance(?: company| carrier)?|carrier", () => ({ role: "insurer" })],
  ["insured|policyholder|driver(?: \\d+)?|passenger|owner|spouse|emergency contact", () => ({ role: "other" })],
];
/**
 * The value is read as group 1, so a group inside a label must stay non-capturing. The anchor
 * makes a label fill the line up to its colon: "our insured: Ann Lee" cannot match by "insured"
 * alone.
 */
export const LABEL_LINES = LABELS.map(([label, meaning]) => ({
  meaning,
  pattern: new RegExp(String.raw`^\s*(?:re:\s*)?(?:${label})\s*:\s*(\S.*)$`, "i"),
}));

export function readLabels(lines: readonly string[], letter: Letter | undefined, note: Note): void {
  for (const line of lines) {
    for (const { pattern, meaning } of LABEL_LINES) {
      const value = pattern.exec(line)?.[1];
      if (value) note(nameIn(value), line, meaning(letter));
    }
  }
}

/** Notes of a call write the address behind the name. */
export const nameIn = (value: string) => valueIn(value).split(/\s*,\s*(?=\d)/)[0] ?? "";

/**
 * The listed two-word labels put the cut before their first word: "Ann Lee Home Phone: 555" gives
 * "Ann Lee", where the single-word case alone would leave "Ann Lee Home".
 */
const NEXT_FIELD =
  /\s{2,}|\s*[(;]|\s+(?=(?:date of \w+|(?:home|work|cell|mobile|mailing|account|policy|claim|record) \w+\.?|[a-z][\w.-]*)\s*:)/i;

/** Hospitals print these behind a patient's name, often without a colon. */
const NUMBER_BEHIND =
  /\s+(?=(?:mrn|dob|ssn|acct|account|chart|claim|policy)\b[\s.#]*(?:(?:no|number|id)\b[\s.#]*)?[a-z-]{0,4}\d)/i;

/** A form may hold the next field in the same line. */
export const valueIn = (text: string) => text.split(NEXT_FIELD)[0]?.split(NUMBER_BEHIND)[0] ?? "";
