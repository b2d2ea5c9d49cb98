/** Short forms of cases, such as "Twombly, 550 U.S. at 570": which case each means, and those that mean none. */
import { caseNameBefore } from "../../citations/case-name-before";
import type { ParsedCitation, Span } from "../../citations/citation";
import { servedNameConsistent } from "../../citations/served-case-name";
import { onOneLine } from "../quotes/sentence-bounds";

const SHORT_FORM =
  /(?<![\w$]|\d[.,])(\d{1,4}) ((?:[A-Z][A-Za-z\d.'’]{0,14} ?|[2-9](?:d|th) ?){1,4}?),? ?at (?:pp?\. ?)?\*?(\d{1,5})(?:[-–]\d{1,5})?(?!\w)/g;
export const isShortForm = (written: string): boolean => /\sat\s(?:pp?\.\s?)?\*?\d/.test(written);
const FULL_FORM = /^(\d{1,4}) (\D.*?) (\d{1,5})$/;

const plain = (reporter: string) => reporter.toLowerCase().replace(/[^a-z\d]/g, "");

/**
 * Adds each short form to the places of the case that it means: the last one of its volume that begins before the page.
 * One that no full citation explains is an incomplete citation of its own.
 */
export function withShortForms(text: string, citations: readonly ParsedCitation[]): ParsedCitation[] {
  const known = citations.flatMap((citation) => {
    const [, volume, reporter = "", page] = (citation.kind === "case" && FULL_FORM.exec(citation.raw)) || [];
    const name = page && caseNameBefore(text, citation.occurrences[0]?.start ?? 0)?.name;
    return page ? [{ citation, name, place: `${volume} ${plain(reporter)}`, page: Number(page) }] : [];
  });
  const isTaken = ({ start, end }: Span) =>
    citations.some(({ occurrences }) => occurrences.some((other) => other.start < end && start < other.end));
  const further = new Map<ParsedCitation, Span[]>();
  const alone: ParsedCitation[] = [];
  for (const { index: start, 0: written, 1: volume, 2: reporter = "", 3: page } of onOneLine(text).matchAll(
    SHORT_FORM,
  )) {
    const span = { start, end: start + written.length };
    const place = `${volume} ${plain(reporter)}`;
    if (isTaken(span)) continue;
    const name = nameOfShortForm(text, start);
    const before = known
      .filter((other) => other.place === place && other.page <= Number(page))
      .sort((a, b) => b.page - a.page);
    const meant = before.find((other) => name && other.name && servedNameConsistent(name, other.name)) ?? before[0];
    if (meant) further.set(meant.citation, [...(further.get(meant.citation) ?? []), span]);
    else if (name)
      alone.push({ kind: "case", raw: written.replace(/\s+/g, " "), incomplete: true, occurrences: [span] });
  }
  const joined = citations.map((citation) => {
    const spans = further.get(citation);
    return spans ? { ...citation, occurrences: [...citation.occurrences, ...spans] } : citation;
  });
  return [...joined, ...alone];
}

/** "Twombly" in "Twombly, 550 U.S. at 570": without the comma a sentence ends there. */
export function nameOfShortForm(text: string, start: number): string | undefined {
  if (!/,[\s*_]*$/.test(text.slice(Math.max(0, start - 10), start))) return undefined;
  const found = caseNameBefore(text, start);
  return found && found.kind !== "near" ? found.name.replace(/,? supra$/, "") : undefined;
}
