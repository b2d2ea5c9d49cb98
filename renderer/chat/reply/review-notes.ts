/**
 * The notes that the checks of a delivered document leave in the chat: each item names a place in the document, and
 * that place becomes a link. The lists of drafts speak of the same items in the same words.
 */
import { CITE_SCHEME } from "../../../shared/cite-link";

export type ReviewItem = { pattern: string; match: string; unit: number; unitKind: "paragraph" | "line" };

/** The words before what was found, in the order in which a note's item is tried against them. */
export const REVIEW_ITEM_LABELS = [
  "quoted words not found in the file",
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
  absence_check_not_run: "the search for a record this says is missing did not run, so that statement is unchecked",
};

/** Tried from the top. */
const LABEL_BY_PATTERN: [pattern: RegExp, label: string][] = [
  [/^quote_not_in_record$/, "quoted words not found in the file"],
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

export function reviewItemLabel(pattern: string): string {
  if (Object.hasOwn(CHECK_NOT_RUN, pattern)) return "check that did not run";
  return LABEL_BY_PATTERN.find(([form]) => form.test(pattern))?.[1] ?? "drafting placeholder";
}

export function reviewItemText(pattern: string, match: string): string {
  if (pattern.startsWith("requirement_")) return /^[a-z0-9][a-z0-9.-]*$/.test(match) ? REQUIREMENT : match;
  if (Object.hasOwn(CHECK_NOT_RUN, pattern)) return CHECK_NOT_RUN[pattern] ?? "";
  return `${reviewItemLabel(pattern)}: ${match}`;
}

export const reviewPlaceLabel = ({ unit, unitKind }: Pick<ReviewItem, "unit" | "unitKind">): string =>
  unit > 0 && unitKind === "line" ? `line ${unit}` : "";

const HEADER = /^[⚠✓]\ufe0f?\s+\*\*(.+?)\*\*\s+(?:was delivered with|— the follow-up citation check)/u;
const ITEM = /^- (?:paragraph|line) \d+(?: · (.*)|: (.*))$/;
const PLACE = /(?:paragraph|line) \d+/;
const REPEAT = /\s\(×\d+\)$/;

/** `documentOf` finds the document of a file name. */
export function linkReviewNotePlaces(text: string, documentOf: (name: string) => string | undefined): string {
  if (!text.includes("needing attorney review")) return text;
  const output: string[] = [];
  let documentId: string | undefined;
  let previous: { line: string; count: number } | undefined;
  for (const line of text.split("\n")) {
    const name = HEADER.exec(line)?.[1];
    if (name) documentId = documentOf(name);
    else if (line.trim() === "") documentId = undefined;

    const item = line.includes(`](${CITE_SCHEME}`) ? null : ITEM.exec(line);
    if (item && previous?.line === line) {
      previous.count += 1;
      output.push(`${output.pop()?.replace(REPEAT, "")} (×${previous.count})`);
      continue;
    }
    previous = item ? { line, count: 1 } : undefined;
    const words = item && documentId ? wordsOf(item[1], item[2]) : undefined;
    const href = `${CITE_SCHEME}${documentId}?as=place&q=${hrefPart(words ?? "")}`;
    output.push(words ? line.replace(PLACE, (place) => `[${place}](${href})`) : line);
  }
  return output.join("\n");
}

/** The words of an item that stand in the document; what only describes a fault has none. */
export function wordsOf(afterDot: string | undefined, afterColon: string | undefined): string | undefined {
  if (afterColon !== undefined) return tidy(afterColon);
  const label = REVIEW_ITEM_LABELS.find((known) => afterDot?.startsWith(`${known}: `));
  return label && tidy(afterDot?.slice(label.length + 2) ?? "");
}

const tidy = (text: string): string | undefined => text.replace(REPEAT, "").replace(/\s*…$/, "").trim() || undefined;

/** Encoded so that the words can stand inside the target of a markdown link. */
export const hrefPart = (text: string): string =>
  encodeURIComponent(text).replace(/[()'!*]/g, (mark) => `%${mark.charCodeAt(0).toString(16).toUpperCase()}`);
