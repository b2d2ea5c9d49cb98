/** What the checks of a delivered document found, in the same words in the chat and in the lists of drafts. */

type ReviewItem = { pattern: string; match: string; unit: number; unitKind: "paragraph" | "line" };

/** The words before what was found, in the order in which a note's item is tried against them. */
export const REVIEW_ITEM_LABELS = [
  "quoted words not found in the file",
  "quotation leaves out words that change its meaning",
  "says a record is missing, but a page in the file may be it",
  "citation to check",
  "court rule to confirm",
  "over the court's page limit",
  "doesn't meet the court's rules",
  "court formatting to confirm",
  "doesn't match the other papers filed with it",
  "date field that changes when opened",
  "drafting placeholder",
] as const;

const REQUIREMENT = "requirement for this kind of document";

const CHECK_NOT_RUN: Record<string, string> = {
  quote_check_not_run: "the check that quoted words appear in the file did not run, so the quotes are unchecked",
  quote_check_waits: "some quoted words are still to be compared: the texts of other documents are arriving",
  absence_check_waits:
    "a record this says is missing is still to be searched for: the texts of other documents are arriving",
  absence_check_not_run: "the search for a record this says is missing did not run, so that statement is unchecked",
};

/** Tried from the top. */
const LABEL_BY_PATTERN: [pattern: RegExp, label: string][] = [
  [/^quote_not_in_record$/, "quoted words not found in the file"],
  [/^quote_loses_words$/, "quotation leaves out words that change its meaning"],
  [/^absence_claim_has_leads$/, "says a record is missing, but a page in the file may be it"],
  [/^citation_/, "citation to check"],
  [/^court_rule_/, "court rule to confirm"],
  [/^court_page_limit$/, "over the court's page limit"],
  [/^court_format$/, "doesn't meet the court's rules"],
  [/^court_format/, "court formatting to confirm"],
  [/^filing_set_/, "doesn't match the other papers filed with it"],
  [/^requirement_/, REQUIREMENT],
  [/^live_date_field$/, "date field that changes when opened"],
];

/** Findings that end without a change of the paper: texts arrive, or another paper of its set is repaired. */
export const isPassing = (pattern: string): boolean => /_check_waits$|filing_set/.test(pattern);

function reviewItemLabel(pattern: string): string {
  if (Object.hasOwn(CHECK_NOT_RUN, pattern)) return "check that did not run";
  return LABEL_BY_PATTERN.find(([form]) => form.test(pattern))?.[1] ?? "drafting placeholder";
}

export function reviewItemText(pattern: string, match: string): string {
  if (pattern.startsWith("requirement_")) return /^[a-z0-9][a-z0-9.-]*$/.test(match) ? REQUIREMENT : match;
  if (Object.hasOwn(CHECK_NOT_RUN, pattern)) return CHECK_NOT_RUN[pattern] ?? "";
  // Older notes name what was found by its code.
  return match === pattern ? reviewItemLabel(pattern) : `${reviewItemLabel(pattern)}: ${match}`;
}

export const reviewPlaceLabel = ({ unit, unitKind }: Pick<ReviewItem, "unit" | "unitKind">): string =>
  unit > 0 && unitKind === "line" ? `line ${unit}` : "";
