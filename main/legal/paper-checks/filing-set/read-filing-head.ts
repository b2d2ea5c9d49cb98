/** Reads the head of a court paper: its court, case number, caption and title, and what kind of paper it is. */
import { baseName } from "../../../../shared/file-names";
import { CASE_LABEL, CASE_NUMBER_IN_WORDS } from "../../../../shared/legal/courts/case-number";
import { collapse, normWords, upperRatio } from "./words";

export type FilingDoc = {
  name: string;
  /** Tabs and line breaks kept. */
  paragraphs: string[];
  /** What Word draws before them. */
  numbers?: string[];
};

export type PaperKind =
  "motion" | "declaration" | "verification" | "order" | "brief" | "notice" | "other" | "certificate_of_service";

/**
 * A key is left out when nothing was found for it, so test it before comparing: two papers without
 * parties share `undefined`, not a case.
 */
export type ParsedFiling = {
  name: string;
  kind: PaperKind;
  title: string;
  court?: string;
  caseNumber?: string;
  captionLines: string[];
  /** What papers of one case share. */
  courtKey?: string;
  /**
   * In capitals and with one kind of hyphen, so "24-cv–12" and "24-CV-12" give the same key.
   */
  caseKey?: string;
  partyKey?: string;
  /**
   * The same words as in `partyKey`, but with " | " where a line ended: captions that name equal
   * parties on differently broken lines differ here alone.
   */
  layoutKey?: string;
  body: string[];
  paragraphs: string[];
  isExhibit: boolean;
};

const HEAD_PARAGRAPHS = 60;
const REGION_WITHOUT_TITLE = 25;
const LONGEST_CAPTION = 40;

/**
 * The order matters: the title is sought after the court, and the caption and case number are read
 * from what lies between the two. Without a title, the file name serves as one and no caption is
 * read.
 */
export function parseFiling({ name, paragraphs }: FilingDoc): ParsedFiling {
  const head = paragraphs.slice(0, HEAD_PARAGRAPHS).map(collapse);
  const { court, afterCourt } = readCourt(head);
  const titleIndex = head.findIndex((line, index) => index >= afterCourt && isTitle(line));
  const stem = stemOf(name);
  const title = head[titleIndex] ?? stem;

  // Taken from `paragraphs`, not from `head`, because `collapse` has removed the line breaks that
  // `readCaption` splits at.
  const region = paragraphs.slice(afterCourt, titleIndex < 0 ? REGION_WITHOUT_TITLE : titleIndex).join("\n");
  const caseNumber = caseNumberIn(region) ?? caseNumberIn(court ?? "");
  // Lines above a title are taken for a caption only if a court or a case number vouches for them.
  // With `afterCourt` at 1 and the title at 5 the distance is 4, well within 40.
  const hasCaption = titleIndex >= 0 && titleIndex - afterCourt <= LONGEST_CAPTION && Boolean(court ?? caseNumber);
  const captionLines = hasCaption ? readCaption(region) : [];
  const partyKey = normWords(captionLines.join(" "));
  const layoutKey = captionLines.map(normWords).filter(Boolean).join(" | ");
  return {
    name,
    kind: kindOfTitle(title) ?? "other",
    title,
    ...(court && { court, courtKey: normWords(court) }),
    ...(caseNumber && { caseNumber, caseKey: caseNumber.toUpperCase().replace(/[‐‑–—]/g, "-") }),
    captionLines,
    ...(partyKey && { partyKey, layoutKey }),
    body: paragraphs.slice(titleIndex < 0 ? afterCourt : titleIndex + 1),
    paragraphs,
    isExhibit: /\bexhibit\b/i.test(stem) || EXHIBIT_PAGE.test(head.find((line) => line !== "") ?? ""),
  };
}

const EXHIBIT_PAGE = /^exhibit [a-z0-9]{1,4}$/i;

const COURT_KINDS =
  "SUPERIOR|DISTRICT|CIRCUIT|COUNTY|FAMILY|BANKRUPTCY|SUPREME|PROBATE|CHANCERY|MUNICIPAL|JUSTICE|MAGISTRATE|SURROGATE['’]?S?|TAX|JUVENILE|APPELLATE";
const COURT_LINE = new RegExp(
  String.raw`\bIN THE\b[A-Za-z .,'’&-]{0,80}?\bCOURT\b|\bCOURT OF [A-Z]+\b|\b(?:${COURT_KINDS}) COURT\b`,
  "i",
);
const COURT_CONTINUATION =
  /^(?:OF THE|FOR THE|IN AND FOR|STATE OF|COUNTY OF|(?:[A-Z]+ )?DISTRICT OF|[A-Z]+ DIVISION|[A-Z ]{1,60}?JUDICIAL (?:CIRCUIT|DISTRICT))\b/i;
const COURT_SEARCHED = 30;
const MORE_COURT_LINES = 3;
const MAX_COURT_CHARS = 200;
const MOSTLY_CAPITALS = 0.6;

/** `head` with one blank for any white space. */
function readCourt(head: readonly string[]): { court?: string; afterCourt: number } {
  const first = head
    .slice(0, COURT_SEARCHED)
    .findIndex((line) => line.length <= MAX_COURT_CHARS && isInCapitals(line) && COURT_LINE.test(line));
  if (first < 0) return { afterCourt: 0 };
  const lines = [head[first]];
  let last = first;
  for (let index = first + 1; index <= first + MORE_COURT_LINES; index++) {
    const line = head[index];
    if (line === "") continue;
    // A case number ends the court's lines even where the wording would go on, so that it stays in
    // the region that `caseNumberIn` reads first. Past the end of `head`, `line` is undefined and
    // ends them too.
    if (!line || !isInCapitals(line) || !COURT_CONTINUATION.test(line) || CASE_NUMBER.test(line)) break;
    lines.push(line);
    // Blank lines don't move this, though each uses up one of the three places.
    last = index;
  }
  return { court: lines.join(" "), afterCourt: last + 1 };
}

function isInCapitals(line: string): boolean {
  return upperRatio(line) >= MOSTLY_CAPITALS;
}

const NUMBER = `${CASE_NUMBER_IN_WORDS}|[A-Za-z0-9]+(?:[-‐‑–—./:][A-Za-z0-9]+)*`;
const CASE_NUMBER = new RegExp(String.raw`${CASE_LABEL}\.?\s*:?\s*(${NUMBER})`, "i");
/**
 * A separate global copy: `test` on a global expression would remember where it stopped and begin
 * the next line from there.
 */
const CASE_NUMBERS = new RegExp(CASE_NUMBER, "gi");

function caseNumberIn(text: string): string | undefined {
  // Passes over a label followed by a mere word, as in "Case No. pending".
  return Array.from(text.matchAll(CASE_NUMBERS), ([, number = ""]) => number).find((number) => /\d/.test(number));
}

/** What stands beside the parties and is each paper's own, such as "[Filed with the Declaration of A. Lee]". */
const BRACKETED = /\[[^[\]]{0,400}\]/g;
const OWN_TO_PAPER =
  /^(?:(?:hearing |trial )?(?:date|time)|place|dept\.?|department|courtroom|judge|(?:complaint|action) filed|reservation (?:id|no\.?)) ?:|^(?:oral argument|hearing|jury trial) (?:is )?(?:requested|demanded)/i;

function readCaption(region: string): string[] {
  // A number or a bracketed note leaves a line break behind, so that the words on either side of
  // it don't run together.
  const lines = region.replace(CASE_NUMBERS, "\n").replace(BRACKETED, "\n").split("\n");
  return lines
    .map((line) => collapse(line.replace(/[)§|]|_{2,}|-{3,}/g, " ")).replace(/ \/$/, ""))
    .filter((line) => /[A-Za-z]/.test(line) && !OWN_TO_PAPER.test(line));
}

const PARTY_LINE =
  /,\s*(?:(?:Petitioner|Respondent|Plaintiff|Defendant|Appellant|Appellee|Movant|Debtor|Intervenor)s?|Deceased)\s*[.,]?$/i;
const CASE_NAME = /^IN (?:RE|THE MATTER OF)\b/i;

/**
 * "IN RE PETITION OF A. LEE" has the look and the word of a title, so case names, party lines and
 * lines with a case number are ruled out expressly.
 */
function isTitle(line: string): boolean {
  if (!looksLikeTitle(line) || kindOfTitle(line) === undefined || OWN_TO_PAPER.test(line)) return false;
  // "[FILED WITH DECLARATION OF A. LEE]" is none, "[PROPOSED ORDER]" is one.
  if (/^\[(?!proposed)[^\]]*\]$/i.test(line)) return false;
  return !CASE_NUMBER.test(line) && !CASE_NAME.test(line) && !PARTY_LINE.test(line);
}

const SERVICE = /\bCERTIFICATE OF SERVICE\b|\b(?:AFFIDAVIT|PROOF|DECLARATION) OF SERVICE\b/i;
const KINDS: readonly [PaperKind, RegExp][] = [
  ["motion", /\b(?:MOTION|PETITION|APPLICATION)\b/i],
  ["declaration", /\b(?:DECLARATION|AFFIDAVIT)\b/i],
  ["verification", /\bVERIFICATION\b/i],
  ["order", /\bORDER\b/i],
  ["brief", /\b(?:BRIEF|MEMORANDUM)\b/i],
  // The notice of a motion is the motion, as the courts of California and New York have it.
  ["notice", /\bNOTICE\b(?! OF (?:\w+['’]s? )?MOTION\b)/i],
  ["other", /\b(?:RESPONSE|REPLY|OPPOSITION|STIPULATION|COMPLAINT|ANSWER|OBJECTION|PRAECIPE|JUDGMENT)\b/i],
];

/** The word that comes first tells: a declaration in support of a motion is a declaration. */
export function kindOfTitle(title: string): PaperKind | undefined {
  // Asked first, or "DECLARATION OF SERVICE" would pass for a declaration.
  if (SERVICE.test(title)) return "certificate_of_service";
  let first: { kind: PaperKind; at: number } | undefined;
  for (const [kind, pattern] of KINDS) {
    const at = pattern.exec(title)?.index;
    // "DECLARATION IN SUPPORT OF MOTION" has its declaration at 0 and its motion at 26, so the
    // declaration wins whatever the order of `KINDS`.
    if (at !== undefined && (!first || at < first.at)) first = { kind, at };
  }
  return first?.kind;
}

const MIN_TITLE_CHARS = 5;
const MAX_TITLE_CHARS = 250;
const MAX_TITLE_WORDS = 16;
const MOSTLY_CAPITALIZED = 0.8;

function looksLikeTitle(line: string): boolean {
  if (line.length < MIN_TITLE_CHARS || line.length > MAX_TITLE_CHARS) return false;
  if (isInCapitals(line)) return true;
  const words = line.split(" ");
  if (words.length > MAX_TITLE_WORDS || /[.;:] [a-z]/.test(line)) return false;
  // Words of up to three letters, such as "to" and "the", aren't counted. "Motion to Dismiss the
  // Complaint" has 3 of 3 long words capitalized; "The court denied the Motion" has 1 of 3 and is
  // no title.
  const long = words.filter((word) => word.replace(/[^A-Za-z]/g, "").length > 3);
  const capitalized = long.filter((word) => /^[["'(]?[A-Z]/.test(word));
  return long.length > 0 && capitalized.length / long.length >= MOSTLY_CAPITALIZED;
}

/**
 * Underscores count as word characters, so they must become blanks before `parseFiling` looks for
 * "exhibit" as a whole word: "Exhibit_A.docx" gives "Exhibit A".
 */
function stemOf(name: string): string {
  const file = baseName(name);
  return file
    .replace(/\.[A-Za-z0-9]{2,5}$/, "")
    .replace(/[_-]+/g, " ")
    .trim();
}
