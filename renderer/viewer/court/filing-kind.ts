/** Which papers a court may want as Word files, told by their titles: proposed orders, briefs and memoranda. */
import type { FilingKind } from "../../../shared/legal/courts/word-only-filings";

export const normTitle = (title: string): string =>
  title
    .replace(/\.[a-z\d]{2,5}$/i, "")
    .replaceAll("_", " ")
    .replace(/\s+-\s+|(?<=\S)-(?=\S)/g, " ")
    .replace(/\s+/g, " ")
    .trim();

const ORDER = /\bproposed\b[\])]?(?:\s+\S+){0,3}?\s+order\b|^\s*[[(]?order\b/i;
const MEMORANDUM =
  /\bmemorandum\s+(?:of\s+(?:law|points)|in\s+(?:further\s+)?support|in\s+opposition|opposing|supporting)\b/i;

export function filingDocKind(title: string): FilingKind | undefined {
  const name = normTitle(title);
  if (ORDER.test(name)) return "proposed-order";
  if (/\bbrief\b/i.test(name)) return "brief";
  return MEMORANDUM.test(name) ? "memorandum" : undefined;
}
