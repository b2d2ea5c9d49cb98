/** Finds the court decisions that a reply cites, and the words that stand for each. */
import { AUTHORITY_HREF_PREFIX } from "../../../shared/chats/cite-link";
import { caseNameBefore } from "../../../shared/legal/citations/case-name-before";
import type { Span } from "../../../shared/legal/citations/citation";
import { parseCitations } from "../../../shared/legal/citations/parse-citations";
import type { ReplyAuthority } from "./contexts";
import { type Change, overlaps, type Passage } from "./passage";

/** "428 F.2d", "2019 WL". Most passages cite no case, and a growing one is read many times a second. */
const VOLUME = /\d\s+[A-Z]/;
const PINPOINT_AFTER = /^,\s*(\d{1,5})(?!\d)/;
/** What else may stand between the first page that is meant and the court: "at *3", "–56", ", 599 & n.4". */
const COURT_YEAR_AFTER = /^(?:,\s*at\s(?=\*))?(?:[\s\d,&–-]|\*(?=\d)|nn?\.)*(\([^()\r\n]{0,40}\b(?:1[89]|20)\d\d\))/;

/** Parties of so many cases that their name alone means none of them. */
const EVERYBODYS = ["state", "united states", "u.s.", "people", "commonwealth"];

/** Where a passage cites a case, with what it says of the case. */
export type CitedCase = Span & Omit<ReplyAuthority, "i">;
type CaseSpan = Span & { citation: string };

export function findCases(passage: Passage): CitedCase[] {
  const { words, links, code } = passage;
  if (!VOLUME.test(words)) return [];
  const taken = [...links, ...code];
  const isTaken = (span: Span) => taken.some((other) => overlaps(span, other));
  const spans = parseCitations(words, { court: undefined })
    .filter(({ kind }) => kind === "case")
    .flatMap(({ raw, occurrences }) => occurrences.map((span) => ({ ...span, citation: raw.replace(/\s+/g, " ") })))
    .filter((span) => !isTaken(span))
    .sort((a, b) => a.start - b.start);
  const cases: CitedCase[] = [];
  let cursor = 0;
  spans.forEach((span, at) => {
    if (span.start < cursor) return;
    const { caseName, start } = findName(passage, cursor, span);
    const { pinpoint, end: pageEnd } = pinpointOf(words, span, spans[at + 1]);
    let end = pageEnd;
    for (let next = at + 1; caseName && isSameCase(words, end, spans[next - 1], spans[next]); next++) {
      end = pinpointOf(words, spans[next] ?? span, spans[next + 1]).end;
    }
    const courtYear = COURT_YEAR_AFTER.exec(words.slice(end, end + 80));
    if (courtYear) end += courtYear[0].length;
    // "Roe v. Wade (410 U.S. 113 (1973))"
    if (words[end] === ")" && hasOpenBracket(words.slice(start, end))) end++;
    cases.push({
      // A name that leads elsewhere already keeps its own link.
      start: isTaken({ start, end: span.start }) ? span.start : start,
      end,
      citation: span.citation,
      ...(caseName && { caseName }),
      ...(pinpoint !== undefined && { pinpoint }),
      ...(courtYear?.[1] && { courtYear: courtYear[1] }),
      display: words.slice(start, end).replace(/\s+/g, " ").trim(),
    });
    cursor = end;
  });
  return cases;
}

/** The links to the cases of a passage. Cases that the list lacks are added to it. */
export const linkCases = (cases: readonly CitedCase[], authorities: ReplyAuthority[]): Change[] =>
  cases.map(({ start, end, ...cited }) => ({ start, end, link: AUTHORITY_HREF_PREFIX + indexOf(cited, authorities) }));

function indexOf(cited: Omit<ReplyAuthority, "i">, authorities: ReplyAuthority[]): number {
  const known = authorities.find(({ citation }) => citation === cited.citation);
  if (known) {
    known.caseName ??= cited.caseName;
    return known.i;
  }
  authorities.push({ i: authorities.length, ...cited });
  return authorities.length - 1;
}

const hasOpenBracket = (words: string) => words.split("(").length > words.split(")").length;

function pinpointOf(text: string, span: Span, next?: Span): { pinpoint?: number; end: number } {
  const found = PINPOINT_AFTER.exec(text.slice(span.end, span.end + 20));
  const end = span.end + (found?.[0].length ?? 0);
  // Of "410 U.S. 113, 93 S. Ct. 705" the second number begins the next citation.
  return found && end <= (next?.start ?? end) ? { pinpoint: Number(found[1]), end } : { end: span.end };
}

/** Of "Roe v. Wade, 410 U.S. 113, 93 S. Ct. 705" the second citation is the same case in another reporter. */
function isSameCase(text: string, end: number, before?: CaseSpan, next?: CaseSpan): boolean {
  const reporterOf = (span?: CaseSpan) => span?.citation.replace(/^\d+ | \S+$/g, "");
  return /^(?:[–-]\d+)?,\s+$/.test(text.slice(end, next?.start ?? end)) && reporterOf(before) !== reporterOf(next);
}

/** "**Citation:** 428 F.2d 1071" has a label there, and no name. */
const LABEL = /:[\s*]*$/;
const IS_NAME = /\svs?\.?\s|^(?:in re|ex parte|matter of)\s/i;

function findName(
  { marked, placeOf, markedAt }: Passage,
  from: number,
  span: Span,
): { caseName?: string; start: number } {
  const place = markedAt(span.start);
  const found = caseNameBefore(marked, place, markedAt(from));
  const isLabel = found && LABEL.test(marked.slice(found.start, place)) && !IS_NAME.test(found.name);
  if (found?.kind !== "certain" || isLabel) return { start: span.start };
  return { caseName: found.name, start: placeOf(found.start) };
}

/** The first parties by which a reply may speak of its cases once it has named them in full. */
export function shortForms(authorities: readonly ReplyAuthority[]): ReadonlyMap<string, number> {
  const byForm = new Map<string, number>();
  for (const { i, caseName } of authorities) {
    const form = caseName && shortForm(caseName);
    if (form && !byForm.has(form)) byForm.set(form, i);
  }
  return byForm;
}

export const linkShortForms = ({ words, emphasised }: Passage, byForm: ReadonlyMap<string, number>): Change[] =>
  emphasised.flatMap(({ start, end }) => {
    const i = byForm.get(words.slice(start, end));
    return i === undefined ? [] : { start, end, link: AUTHORITY_HREF_PREFIX + i };
  });

function shortForm(caseName: string): string | undefined {
  const [firstParty = ""] = caseName.split(/\s+vs?\.\s+/);
  const form = firstParty.replace(/^(?:In re|Ex parte)\s/, "").trim();
  return form.length >= 2 && !EVERYBODYS.includes(form.toLowerCase()) ? form : undefined;
}
