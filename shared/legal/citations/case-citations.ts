import { NATIONAL_REPORTERS, NEUTRAL_COURTS, OTHER_REPORTERS, REPORTERS_LIKE_WORDS } from "../tables/reporters";

/** Where something stands in a plain text. */
export type Piece = { start: number; end: number };
/** `raw` is how the sources know a citation that is written otherwise. */
export type CasePiece = Piece & { raw?: string };

const TOKEN = "[A-Z][A-Za-z0-9.']{0,14}";
/** Early volumes also name the man who reported them: "5 U.S. (1 Cranch) 137". */
const NOMINATIVE = "(?: \\(\\d{1,3} [A-Z][a-z]{2,9}\\.?\\))?";
/** "45 Fair Empl. Prac. Cas. (BNA) 123", "60 Empl. Prac. Dec. (CCH) ¶ 41,960" */
const PUBLISHER = "\\((?:West|BNA|CCH|RIA|P-H|PH|MB|Lexis|LexisNexis|LEXIS)\\)";
const REPORTER_CITATION = `(?<![\\w$]|\\d[.,])(\\d{1,4}) (${TOKEN}(?: (?:${TOKEN}|&|\\d[a-z]{1,2}\\.?)){0,4})(?:${NOMINATIVE} \\d{1,5}| ${PUBLISHER} (?:¶ ?)?\\d{1,5}(?:,\\d{3}|-\\d{1,4})?)(?!\\w)`;
/** "2015 IL App (1st) 133234-U", "T.C. Memo. 2011-84", "45 Fla. L. Weekly D123". */
const NEUTRAL_CITATION = new RegExp(
  [
    `(?<![\\w-])(?:19|20)\\d\\d(?:- ?| )(?:${NEUTRAL_COURTS.map(literal).join("|")})[ -](?:\\d{3,6}(?:- ?U\\b|\\(U\\))?(?!\\w)|\\d{1,2}(?= ?(?:[,;.:)¶([]|$)))`,
    "(?<!\\w)T\\. ?C\\. (?:Memo|Summ\\. Op)\\. (?:19|20)\\d\\d-\\d{1,4}(?!\\w)",
    "(?<!\\w)\\d{1,3} Fla\\. ?L\\. ?Weekly (?:Supp\\. |Fed\\. )?[A-Z]{0,2}\\d{1,5}(?!\\w)",
  ].join("|"),
  "g",
);
const DATABASE_CITATION = /(?<!\w)(?:19|20)\d\d (?:WL|(?:[A-Z][A-Za-z.']{0,14} ){0,4}L(?:EXIS|exis)) \d{1,8}(?!\w)/g;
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
const BLANK_PAGE = "(?: ?[_–—]{2,})?";
const INCOMPLETE_CITATION = new RegExp(
  `(?<!\\w)\\d{1,4} (?:${INCOMPLETE_REPORTER})${BLANK_PAGE}(?=[_–—, ]{0,20}\\((?:[^()]{0,40} )?(?:1[6-9]|20)\\d\\d\\))`,
  "g",
);

/** Volume, reporter and page, unless they are part of an address, a date or a statute. */
export function findReporterCitations(text: string): CasePiece[] {
  const pattern = new RegExp(REPORTER_CITATION, "g");
  const pieces: CasePiece[] = [];
  for (let found = pattern.exec(text); found; found = pattern.exec(text)) {
    const [whole, volume = ""] = found;
    if (isLikelyCaseCite(text, found.index, whole)) {
      const piece = { start: found.index, end: pattern.lastIndex };
      pieces.push(whole.includes(" (West) ") ? { ...piece, raw: whole.replace(" (West)", "") } : piece);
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
    raw: match[0].replace(/- /g, "-"),
  }));
}

/** Westlaw and Lexis numbers. */
export function findDatabaseCitations(text: string): Piece[] {
  return Array.from(text.matchAll(DATABASE_CITATION), toPiece);
}

/** Volume and reporter with a blank, or nothing, for the first page. */
export function findIncompleteCitations(text: string): Piece[] {
  return Array.from(text.matchAll(INCOMPLETE_CITATION), toPiece);
}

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

const NO_REPORTERS = [MONTH, ENACTED_LAW, JOURNAL, GOVERNMENT_PAPER, PART_OF_RECORD, IN_CAPITALS];

/** Whether a number, capitalised words and a number that stand at `start` cite a case. */
export function isLikelyCaseCite(text: string, start: number, matched: string): boolean {
  const middle = matched.replace(/^\d+\s+/, "").replace(/(?:\s+\([^)]*\))?\s+\d+\s*$/, "");
  if (HAS_PUBLISHER.test(matched)) return true;
  if (NO_REPORTERS.some((pattern) => pattern.test(middle))) return false;
  const before = text.slice(Math.max(0, start - CONTEXT_BEFORE), start);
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
  return isAmongCases || isReporter(middle, isFollowedByMark, isFollowedByMark || /,\s*$/.test(before));
}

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

const isNational = (name: string) => nationalReporters.has(withoutBlanks(name).replace(SERIES, ""));

function isReporter(name: string, isFollowedByMark: boolean, isSetOff: boolean): boolean {
  const firstSeries = withoutBlanks(name.replace(/’/g, "'")).replace(SERIES, "");
  const hasSeries = firstSeries.length < withoutBlanks(name).length;
  if (REPORTERS_LIKE_WORDS.has(firstSeries)) return hasSeries || isSetOff;
  if (reporters.has(firstSeries)) return true;
  const letters = bare(firstSeries);
  if (bareReporters.has(letters)) return letters.length > 1 || hasSeries;
  return otherBareReporters.has(letters) && (hasSeries || (isFollowedByMark && letters.length > 2));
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
