/** Reads a cited case's name, court and year, and says for which reporters and years the case index has gaps. */
import { STATE_OF_COURT } from "../tables/courts-of-states";
import { NEUTRAL_COURTS } from "../tables/reporters";
import { caseNameBefore } from "./case-name-before";
import { readPlainly } from "./plain-text";

/** What a writer puts around a case citation: "Smith v. Jones, 123 So. 3d 456 (Fla. 4th DCA 2013)". */
export type CaseContext = Dating & { name?: string };
export type Dating = { court?: string; year?: number };

const FIRST_WINDOW = 200;
const PARENTHETICAL_WINDOW = 90;
const YEAR_WINDOW = 80;

const YEAR = "((?:1[6-9]|20)\\d\\d)";
/** "2020 NY Slip Op 50137(U)" too. */
const PARALLEL_BEHIND = "\\d{1,4} [A-Z][A-Za-z\\d.' ]{0,20}? \\d{1,5}(?:[([][AU][)\\]])?";
const PINPOINT_BEHIND = "(?:at |(?:Syl\\. )?¶¶? ?)?[*\\d][*\\d–-]*(?: ?&? ?nn?\\. ?\\d[\\d–-]*| ¶¶? ?\\d[\\d–-]*)?";
/** Georgia: "261 Ga. 491, 492 (1) (a) (405 SE2d 474) (1991)" */
const DIVISIONS_BEHIND = `(?: \\((?:\\d{1,2}|[a-z]|¶¶? ?\\d[\\d, –-]{0,12})\\)){0,3}(?: \\(${PARALLEL_BEHIND}\\))?`;
/** Texas: "(Tex. App.—Houston [14th Dist.] 2020, pet. denied)" */
const COURT_BEHIND = "((?:[^()[\\]]|\\[\\d{1,2}[a-z]{1,2} Dist\\.\\]){0,60}?)";
const WHAT_BECAME_OF_IT = "(?:, (?:no |orig\\. )?(?:pet|writ|proceeding)[^()[\\]]{0,30})?";
/** Behind pinpoints and parallel citations; New York writes its years in brackets. */
const COURT_AND_YEAR = new RegExp(
  `^(?:\\)(?= \\(\\d{4}\\)))?(?: ?[,;] ?(?:${PARALLEL_BEHIND}|${PINPOINT_BEHIND}))*${DIVISIONS_BEHIND} ?(?:\\(|\\[(?!\\d+ [A-Z]))${COURT_BEHIND} ?\\b${YEAR}${WHAT_BECAME_OF_IT}[)\\]]`,
);
/** California writes them before the citation: "People v. Doe (2021) 11 Cal.5th 66". */
const COURT_AND_YEAR_FIRST = new RegExp(
  ` \\(([^()]{0,40}?) ?\\b${YEAR}\\) (?:${PARALLEL_BEHIND}[\\d, –-]{0,20} \\[(?:${PARALLEL_BEHIND}, ){0,2})?$`,
);
/** Louisiana too: "Doe v. Roe, 2007-1726, p. 4 (La. 2/26/08), 977 So. 2d 880". */
const COURT_AND_DAY_FIRST = / \((La\.[^()]{0,20}?) \d{1,2}\/\d{1,2}\/(\d\d)\), $/;
/** A parallel citation that names the year: "896 N.E.2d 124" behind "2008-Ohio-4912", "373 P.3d 588" behind "2016 CO 50, ¶ 9". */
const NEUTRAL = `\\b((?:19|20)\\d\\d)[- ](?:${NEUTRAL_COURTS.map((court) => court.replace(/[.()]/g, "\\$&")).join("|")}|Ark\\.(?: App\\.)?|S\\.D\\.)[- ]\\d`;
const NEUTRAL_BEFORE = new RegExp(`${NEUTRAL}[^;()]{0,40}, $`);
const NEUTRAL_BEHIND = new RegExp(`^[^;()]{0,40}, ${NEUTRAL}`);
/** Some volumes are years: "2015 IL 117090", "T.C. Memo. 2011-84". */
const YEAR_AS_VOLUME = /^(?:T\. ?C\. [A-Z][A-Za-z. ]{1,12})?((?:19|20)\d\d)[ -]/;

/** The caption before a citation, and the court and year in the parentheses around it. */
export function caseCiteContext(text: string, start: number, end: number): CaseContext {
  const caption = caseNameBefore(text, start);
  return { ...(caption?.kind === "certain" && { name: caption.name }), ...datingAt(text, start, end) };
}

/** The court and year in the parentheses around a citation. */
export function datingAt(text: string, start: number, end: number): Dating {
  const before = plain(text.slice(Math.max(0, start - FIRST_WINDOW), start));
  const found =
    courtAndYearAfter(text, end, PARENTHETICAL_WINDOW) ??
    COURT_AND_YEAR_FIRST.exec(before) ??
    COURT_AND_DAY_FIRST.exec(before);
  const court = normalizeCourtText(found?.[1] ?? "");
  const year =
    (found?.[2]?.length === 2 ? wholeYear(found[2]) : found?.[2]) ??
    YEAR_AS_VOLUME.exec(text.slice(start, end))?.[1] ??
    (NEUTRAL_BEHIND.exec(plain(text.slice(end, end + PARENTHETICAL_WINDOW))) ?? NEUTRAL_BEFORE.exec(before))?.[1];
  return { ...(court && { court }), ...(year && { year: Number(year) }) };
}

/** "98" and "08": no court has written so before 1940. */
const wholeYear = (year: string) => (Number(year) < 40 ? `20${year}` : `19${year}`);

/** The year of decision in the parentheses behind a citation. */
export function decisionYearAfter(text: string, end: number): number | undefined {
  const year = courtAndYearAfter(text, end, YEAR_WINDOW)?.[2];
  return year ? Number(year) : undefined;
}

function courtAndYearAfter(text: string, end: number, window: number): RegExpExecArray | null {
  return COURT_AND_YEAR.exec(plain(text.slice(end, end + window)));
}

/** On one line and without the marks of emphasis that drafts set case names in. */
function plain(piece: string): string {
  return readPlainly(piece.replace(/[*_]+/g, "")).text;
}

/** "Jan. 15," in "(Fla. 4th DCA Jan. 15, 2020)" is no part of the court. */
const DAY_AT_END = /,? ?(?:Jan|Feb|Mar|Apr|May|June?|July?|Aug|Sept?|Oct|Nov|Dec)[a-z]*\.? \d{1,2},?$/;

function normalizeCourtText(court: string): string {
  const text = court
    .replace(/\s+/g, " ")
    .trim()
    .replace(DAY_AT_END, "")
    .replace(/,\s*$/, "")
    .trim()
    .replace(/(?<!1|[A-Za-z])2d\b/g, "2nd")
    .replace(/(?<!1|[A-Za-z])3d\b/g, "3rd");
  return /^Fla\. ?DCA$/i.test(text) ? "Fla. Dist. Ct. App." : text;
}

/** The form in which the resolver of case names knows its courts. */
export function courtForResolver(court: string): string {
  return court
    .trim()
    .replace(/\b2d\b/gi, "2nd")
    .replace(/\b3d\b/gi, "3rd");
}

const FEDERAL_COURT =
  /^(?:\d+(?:st|nd|rd|th|d)|d\.c\.|fed\.)\s*cir\.|bankr\.|b\.a\.p\.|fed\.\s*cl\.|t\.c\.|j\.p\.m\.l\./;
const STATE_STARTS = STATE_OF_COURT.map(([abbreviation, state]) => {
  const pattern = abbreviation.replace(/\./g, "\\.\\s*");
  return { state, start: new RegExp(`^${pattern}${abbreviation.endsWith(".") ? "" : "(?![a-z])"}`) };
});

/** The state whose court it is; nothing for a federal court. */
export function stateOfCourt(court: string): string | undefined {
  const text = court.trim().toLowerCase();
  if (FEDERAL_COURT.test(text)) return undefined;
  const found = stateAtStart(text);
  // "S.D. Fla." and "N.D. Cal." are federal districts, not the Dakotas.
  if (found && /^[sn]d$/.test(found.state) && stateAtStart(text.slice(found.length).trim())) return undefined;
  return found?.state;
}

function stateAtStart(text: string): { state: string; length: number } | undefined {
  let longest: { state: string; length: number } | undefined;
  for (const { state, start } of STATE_STARTS) {
    const length = start.exec(text)?.[0].length ?? 0;
    if (length > (longest?.length ?? 0)) longest = { state, length };
  }
  return longest;
}

/** Since when the open indexes carry most opinions no longer by this reporter's citations. */
const REPORTER_INDEX_THINS_FROM: Record<string, number> = {
  "so.3d": 2019,
  "so.2d": 2008,
  "s.e.2d": 2019,
  "cal.rptr.3d": 2019,
  "n.w.2d": 2020,
  "s.ct.": 2019,
  "a.3d": 2022,
  "s.w.3d": 2021,
  "n.y.s.3d": 2023,
  "n.e.3d": 2024,
  "p.3d": 2024,
  "f.4th": 2025,
  "f.supp.3d": 2020,
  "f.3d": 2020,
  "u.s.": 2014,
};
/** From then on the case index lacks reporter citations of most courts. */
export const CASE_CITE_INDEX_GAP_FROM_YEAR = 2019;

/** Whether a miss says nothing about the case, because the index lacks this reporter for that year. */
export function isIndexGap(
  row: { reason?: string; source?: string },
  raw: string,
  year: number | undefined,
  now = Date.now(),
): boolean {
  if (row.reason === "reporter_not_indexed") return true;
  if (row.source === "stattera" || year === undefined || year > new Date(now).getUTCFullYear()) return false;
  const reporter = /^\s*\d{1,4}\s+(\S.*?)\s+\d{1,5}\s*$/.exec(raw)?.[1]?.toLowerCase().replace(/\s+/g, "");
  return year >= (REPORTER_INDEX_THINS_FROM[reporter ?? ""] ?? CASE_CITE_INDEX_GAP_FROM_YEAR);
}
