/**
 * Finds cited cases in a text by reporter, neutral, Westlaw or Lexis, or docket number, and citations that lack their
 * page.
 */
import { NATIONAL_REPORTERS, NEUTRAL_COURTS, OTHER_REPORTERS, REPORTERS_LIKE_WORDS } from "../tables/reporters";
import { caseNameBefore } from "./case-name-before";

/** Where something stands in a plain text. */
export type Piece = { start: number; end: number };
/** `raw` is how the sources know a citation that is written otherwise. */
type CasePiece = Piece & { raw?: string };

const TOKEN = "[A-Z][A-Za-z0-9.'&]{0,14}";
/** Early volumes also name the man who reported them: "5 U.S. (1 Cranch) 137". */
const NOMINATIVE = "(?: \\(\\d{1,3} [A-Z][a-z]{2,9}\\.?\\))?";
/** "45 Fair Empl. Prac. Cas. (BNA) 123", "60 Empl. Prac. Dec. (CCH) ¶ 41,960" */
const PUBLISHER = "\\((?:West|BNA|CCH|RIA|P-H|PH|MB|Lexis|LexisNexis|LEXIS)\\)";
const REPORTER_CITATION = `(?<![\\w$]|\\d[.,])(\\d{1,4}) ?(${TOKEN}(?: (?:${TOKEN}|&|\\d[A-Za-z]{1,2}\\.?)){0,4})(?:${NOMINATIVE}(?: |(?<=\\.))\\d{1,5}| ${PUBLISHER} (?:¶ ?)?\\d{1,5}(?:,\\d{3}|-\\d{1,4})?)(?!\\w)`;
/** "2015 IL App (1st) 133234-U", "T.C. Memo. 2011-84", "45 Fla. L. Weekly D123". */
const NEUTRAL_CITATION = new RegExp(
  [
    `(?<![\\w-])(?:19|20)\\d\\d(?:- ?| )(?:${NEUTRAL_COURTS.map(literal).join("|")})[ -](?:\\d{3,6}(?:- ?U\\b|[([]U[)\\]]|M)?(?!\\w)|\\d{1,2}M?(?= ?(?:[,;.:)¶([]|$)))`,
    "(?<!\\w)T\\.? ?C\\.? (?:Memo|Summ\\.? Op)\\.? (?:19|20)\\d\\d-\\d{1,4}(?!\\w)",
    "(?<!\\w)\\d{1,3} Fla\\. ?L\\. ?Weekly (?:Supp\\. |Fed\\. )?[A-Z]{0,2}\\d{1,5}[a-z]?(?!\\w)",
  ].join("|"),
  "g",
);
const DATABASE_CITATION =
  /(?<!\w)(?:19|20)\d\d ?(?:W\.? ?L\.?|BL(?= \d{4})|(?:[A-Z][A-Za-z.']{0,14} ){0,4}(?:[A-Z][A-Za-z.']{0,14}\.)?L(?:EXIS|exis)) ?(?:\d{1,3}(?:,\d{3})+|\d{1,8})(?!\w)/g;
const INCOMPLETE_REPORTER = [
  "So\\.?(?: ?[23]d)?",
  "F\\.? ?(?:[23]d|4th)",
  "F\\.? ?Supp\\.?(?: ?[23]d)?",
  "U\\.? ?S\\.?",
  "S\\.? ?Ct\\.?",
  "L\\.? ?Ed\\.?(?: ?2d)?",
  "[AP]\\.(?: ?[23]d)?",
  "[SN]\\.? ?[EW]\\.?(?: ?[23]d)?",
].join("|");
const BLANK = "[_–—-]{2,10}";
const INCOMPLETE_CITATION = new RegExp(
  `(?<![\\w–—-])(?:\\d{1,4}|${BLANK}) (?:${INCOMPLETE_REPORTER})(?: ?${BLANK})?(?=[_–—, -]{0,20}\\((?:[^()]{0,40} )?(?:1[6-9]|20)\\d\\d\\))`,
  "g",
);

/** "66 Misc 3d 1213(A)", or "[A]": a page of the tables has several cases. */
const TABLE_LETTER = / ?[([]([A-Z])[)\]]/y;
const IN_NEW_YORKS_TABLES = / Misc\.? ?[23]d /;

/** Volume, reporter and page, unless they are part of an address, a date or a statute. */
export function findReporterCitations(text: string): CasePiece[] {
  const pattern = new RegExp(REPORTER_CITATION, "g");
  const pieces: CasePiece[] = [];
  for (let found = pattern.exec(text); found; found = pattern.exec(text)) {
    const [whole, volume = ""] = found;
    const printed = asPrinted(whole);
    if (isLikelyCaseCite(text, found.index, whole, printed)) {
      TABLE_LETTER.lastIndex = pattern.lastIndex;
      const [written = "", letter] = (IN_NEW_YORKS_TABLES.test(whole) && TABLE_LETTER.exec(text)) || [];
      pattern.lastIndex += written.length;
      const piece = { start: found.index, end: pattern.lastIndex };
      const raw = letter ? `${printed}(${letter})` : printed;
      pieces.push(raw === whole + written ? piece : { ...piece, raw });
    }
    // What looked like a page may be a volume: "as in 2007 Bell argued, 550 U.S. 544".
    else pattern.lastIndex = found.index + volume.length;
  }
  return pieces;
}

/** Citations that are the same in every print. */
export function findNeutralCitations(text: string): CasePiece[] {
  // A line may end behind a hyphen.
  return Array.from(text.matchAll(NEUTRAL_CITATION), (match) => ({
    ...toPiece(match),
    // New York writes "[U]" where the citation stands in parentheses itself.
    raw: match[0].replace(/- /g, "-").replace("[U]", "(U)"),
  }));
}

/** Westlaw and Lexis numbers. */
export function findDatabaseCitations(text: string): Piece[] {
  return Array.from(text.matchAll(DATABASE_CITATION), toPiece);
}

/** Volume and reporter with a blank, or nothing, for the first page; or two blanks right behind the case's name. */
export function findIncompleteCitations(text: string): Piece[] {
  return Array.from(text.matchAll(INCOMPLETE_CITATION), toPiece).filter(
    ({ start }) => /\d/.test(text[start] ?? "") || isRightBehindName(text, start),
  );
}

/** "Doe v. Roe, No. 1:19-cv-01234, slip op. at 4 (S.D. Fla. Jan. 15, 2020)" */
const UNREPORTED_CITATION =
  /(?<!\w)(?:(?:Case|Cause|Civ(?:il)?|C|Crim(?:inal)?|Docket)\.? (?:A(?:ction|\.)? )?)?Nos?\. ?(?:[A-Z]{1,3}-)?\d[^,;()\s]{2,30}(?: [^,;()\s]{1,12}){0,2}(?:,? (?:(?:mem\. |slip )op\.|ECF|Dkt\.|Doc\.|D\.E\.|No\.|at|\*?\d[\d*–-]*),?){0,8} \((?:[^()]{1,40} )?(?:19|20)\d\d\)/g;

/** Cases that only their docket's number names. */
export function findUnreportedCitations(text: string): Piece[] {
  return Array.from(text.matchAll(UNREPORTED_CITATION), toPiece).filter(({ start }) => isRightBehindName(text, start));
}

function isRightBehindName(text: string, start: number): boolean {
  const found = caseNameBefore(text, start);
  return found?.kind === "certain" && start - found.start <= found.name.length + LONGEST_MARKS;
}

/** A comma and the marks of emphasis. */
const LONGEST_MARKS = 6;

function toPiece(match: RegExpExecArray): Piece {
  return { start: match.index, end: match.index + match[0].length };
}

const CONTEXT_BEFORE = 120;
const CONTEXT_AFTER = 24;
const CAPTION_BEFORE = /(?:\bv\.|\sv\s|\b(?:In re|Ex parte)\b)[^.;\n]{0,100}$/i;
const YEAR_AFTER = /^\s?(?:,\s?\d{1,6}(?:[-–]\d{1,6})?)?\s?[([](?:1[6-9]|20)\d\d[)\]]/;

const COURT_OR_YEAR_AFTER = /^(?:,\s?\d{1,6}(?:[-–]\d{1,6})?)?\s?\(/;

const MONTH =
  /^(?:Jan(?:uary)?|Feb(?:ruary)?|Mar(?:ch)?|Apr(?:il)?|May|June?|July?|Aug(?:ust)?|Sept?(?:ember)?|Oct(?:ober)?|Nov(?:ember)?|Dec(?:ember)?)\.?$/;
const ENACTED_LAW = /\b(?:Stats?|Codes?|Laws|Acts|Regs?|Const|C\. ?S|U\. ?S\. ?C|C\. ?F\. ?R|USC|CFR)\b/;
/** "Yale L.J.", "J. Legis.", but not "N.J." and "M.J.". */
const JOURNAL = /\b(?:L\. ?(?:Rev|J|Q|F)|Rev)\b|(?<![A-Z]\. ?)\bJ\.|^Law &/;
const GOVERNMENT_PAPER = /\b(?:Cong|Fed\. ?Reg|Ops?\. ?(?:Att|Off)\w*)\b/;
const PART_OF_RECORD = /^(?:App|Art|Ch|Dep|Dkt|Docs?|ECF|Ex|Exh|Nos?|Page|Para|Sec|Tr|Vol)\.?$/;
/** A name between the line numbers of a transcript: no reporter has such a word. */
const IN_CAPITALS = /[A-Z]{4}/;
const DIRECTION = /^(?:[NS]\.? ?[EW]\.?|U\.? ?S\.?)$/;
const STREET_AFTER =
  /^(?:st|nd|rd|th)? (?:Ave|Avenue|Blvd|Boulevard|Cir|Circle|Court|Ct|Dr|Drive|Highway|Hwy|Lane|Ln|Parkway|Path|Pkwy|Pl|Place|Rd|Road|St|Street|Ter|Terrace|Way)\b/;

const NO_REPORTERS = [MONTH, ENACTED_LAW, JOURNAL, GOVERNMENT_PAPER, PART_OF_RECORD];

/** "340U.S.349" and "550 F.3D 12" of a heading, as the reporters are printed. */
function asPrinted(citation: string): string {
  const spaced = citation
    .replace(" (West)", "")
    .replace(/^(\d+)(?=[A-Z])/, "$1 ")
    .replace(/\.(\d+)$/, ". $1");
  const name = middleOf(spaced);
  const known = /[a-z]/.test(name) ? undefined : inCapitals.get(withoutBlanks(name.replace(SERIES_IN_CAPITALS, "")));
  const printed = known
    ? spaced.replace(name, known + (SERIES_IN_CAPITALS.exec(name)?.[0].toLowerCase() ?? ""))
    : spaced;
  // Without its blanks only a known reporter is told from other numbers.
  return spaced === citation || known || (bare(name).length > 1 && isKnown(name)) ? printed : citation;
}

/** What stands between the volume and the page. */
function middleOf(citation: string): string {
  return citation.replace(/^\d+\s+/, "").replace(/(?:\s+\([^)]*\))?\s+\d+\s*$/, "");
}

/** Whether a number, capitalised words and a number that stand at `start` cite a case. */
export function isLikelyCaseCite(text: string, start: number, matched: string, printed = matched): boolean {
  const middle = middleOf(printed);
  if (HAS_PUBLISHER.test(matched)) return true;
  if (/^\d+[A-Z]|\.\d+$/.test(printed) || (!isKnown(middle) && IN_CAPITALS.test(middle))) return false;
  if (!isKnown(middle) && (IS_DOCKET.test(matched) || NO_REPORTERS.some((pattern) => pattern.test(middle))))
    return false;
  const before = text.slice(Math.max(0, start - CONTEXT_BEFORE), start);
  if (middle === "Mass." && RULE_BEFORE.test(before)) return false;
  const after = text.slice(start + matched.length, start + matched.length + CONTEXT_AFTER);
  // A year alone also follows journals whose names are whole words: "40 Anesthesiology 51 (1985)".
  const isAmongCases = CAPTION_BEFORE.test(before) || (middle.includes(".") && YEAR_AFTER.test(after));
  if (DIRECTION.test(middle) && (STREET_AFTER.test(after) || (/^\d{4}/.test(matched) && !isAmongCases))) return false;
  // No volume has such a page, so it was made up, and has to be looked up like any other.
  if (/ \d{5}$/.test(matched)) return isNational(middle) && COURT_OR_YEAR_AFTER.test(after);
  if (
    !isAmongCases &&
    (COUNTED.test(after) || isScore(matched, after) || (DIRECTION.test(middle) && areLineNumbers(matched, after)))
  )
    return false;
  const isFollowedByMark = /^\s?[,;([]/.test(after);
  return isAmongCases || isReporter(middle, isFollowedByMark, /,\s*$/.test(before));
}

/** "1234 EDA 2019" and "56 C.D. 2020" are numbers of Pennsylvania's dockets. */
const IS_DOCKET = /^\d+ (?:[EMW]DA|[EMW]AP|C\. ?D\.) (?:19|20)\d\d$/;
/** Massachusetts says where its rules are printed: "Mass. R. Civ. P. 12 (b) (6), 365 Mass. 754 (1974)". */
const RULE_BEFORE =
  /\b(?:R(?:ule)?\.?|P\.|C\.) ?\d[\w.:]*(?: ?\(\w{1,4}\))*, (?:as (?:amended(?: through)?,?|appearing in) )?$/;
const HAS_PUBLISHER = new RegExp(PUBLISHER);
/** "12-year-olds", "12 points". */
const COUNTED = /^(?:[-–][A-Za-z]| (?:years?|months?|weeks?|days?|hours?|minutes?|points?|miles?|percent)\b)/;

/** "12-3": of a range of pages the second has two figures at least. */
function isScore(matched: string, after: string): boolean {
  return /\D\d{1,2}$/.test(matched) && /^[-–]\d(?!\d)/.test(after);
}

const LINES_OF_A_PAGE = 28;

/** A transcript counts its lines: "12 U.S." and below it "13 Marshals". */
function areLineNumbers(matched: string, after: string): boolean {
  const last = Number(/\d+$/.exec(matched)?.[0]);
  return last <= LINES_OF_A_PAGE && last === Number.parseInt(matched, 10) + 1 && /^\s+\p{L}/u.test(after);
}

const SERIES = /(?:[23]d|[4-9]th)\.?/g;
const nationalReporters = new Set(NATIONAL_REPORTERS.map(withoutBlanks));
const reporters = new Set([...NATIONAL_REPORTERS, ...OTHER_REPORTERS].map(withoutBlanks));
const bareReporters = new Set(NATIONAL_REPORTERS.map(bare));
const otherBareReporters = new Set(OTHER_REPORTERS.map(bare));

/** By their names in capitals, where these differ. */
const inCapitals = new Map(
  [...NATIONAL_REPORTERS, ...OTHER_REPORTERS]
    .filter((name) => /[a-z]/.test(name))
    .map((name) => [withoutBlanks(name).toUpperCase(), name]),
);
const SERIES_IN_CAPITALS = / ?(?:[23]D|[4-9]TH)\.?/;

const isKnown = (name: string) => {
  const firstSeries = withoutBlanks(name).replace(SERIES, "");
  return reporters.has(firstSeries) || otherBareReporters.has(bare(firstSeries));
};

const isNational = (name: string) => nationalReporters.has(withoutBlanks(name).replace(SERIES, ""));

function isReporter(name: string, isFollowedByMark: boolean, isBehindComma: boolean): boolean {
  const firstSeries = withoutBlanks(name.replace(/’/g, "'")).replace(SERIES, "");
  const hasSeries = firstSeries.length < withoutBlanks(name).length;
  if (REPORTERS_LIKE_WORDS.has(firstSeries)) return hasSeries || isFollowedByMark || isBehindComma;
  if (reporters.has(firstSeries)) return true;
  const letters = bare(firstSeries);
  if (bareReporters.has(letters)) return letters.length > 1 || hasSeries;
  return otherBareReporters.has(letters) && (hasSeries || (isFollowedByMark && (letters.length > 2 || isBehindComma)));
}

function literal(text: string): string {
  return text.replace(/[.()]/g, "\\$&");
}

function withoutBlanks(text: string): string {
  return text.replace(/\s+/g, "");
}

function bare(text: string): string {
  return text.replace(/[\s.']+/g, "");
}
