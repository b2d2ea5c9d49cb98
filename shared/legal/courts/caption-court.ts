/** Finds the lines of a paper's caption that name its court, and those with its case number. */
import { CAPTION_LABEL } from "./case-number";

const CAPTION_LINES = 40;
const COURT_TEXT_LINES = 4;

const LABELLED_NUMBER = new RegExp(CAPTION_LABEL, "i");
const BARE_NUMBER = /(?:^|\)\s*)no\.\s*(?::\s*)?[\d[_]/i;
const STATE_ALONE = /^(?:(?:STATE|COMMONWEALTH) OF [A-Z ]+|VIRGINIA:)$/;
const COURT_WORDS =
  /\b(?:IN AND FOR|COUNTY|PARISH|DISTRICT|DIVISION|CIRCUIT|DEPARTMENT|STATE OF|COMMONWEALTH|APPEALS?|COURT)\b/;

/** The court as a caption names it, on one line. */
export function captionCourtText(text: string, maxLines = CAPTION_LINES): string | undefined {
  const lines = firstLines(text, maxLines);
  const first = lines.findIndex(isCaptionCourtLine);
  if (first < 0) return undefined;
  const court = [plain(lines[first])];
  // Some states stand above their court: "STATE OF SOUTH CAROLINA", "COUNTY OF YORK", "IN THE COURT OF COMMON PLEAS".
  const state = lines.slice(0, first).findLast((line) => STATE_ALONE.test(plain(line)));
  if (state) court.unshift(plain(state));
  for (const line of lines.slice(first + 1)) {
    if (court.length === COURT_TEXT_LINES) break;
    if (line.trim() === "") continue;
    if (!isCourtContinuation(line)) break;
    court.push(plain(line));
  }
  return court.join(" ");
}

/** Without cutting the rest of a long text into lines. */
function firstLines(text: string, count: number): string[] {
  let end = -1;
  for (let line = 0; line < count; line++) {
    end = text.indexOf("\n", end + 1);
    if (end < 0) return text.split(/\r?\n/);
  }
  return text.slice(0, end).split(/\r?\n/);
}

function isCaptionCourtLine(line: string): boolean {
  const text = plain(line);
  if (text === "" || text.length > 200 || !/\b(?:COURT|TRIBUNAL)\b/i.test(text)) return false;
  if (isInCapitals(text)) return true;
  return text.length <= 160 && !/[.;:]$/.test(text) && /^in the\b.{0,160}?\bcourt\b(?!['’]s)/i.test(text);
}

function isCourtContinuation(line: string): boolean {
  const text = plain(line);
  if (text === "" || text.length > 160 || text.endsWith(",") || isCaseNumberLine(line)) return false;
  return isInCapitals(text) && COURT_WORDS.test(text);
}

function isCaseNumberLine(line: string): boolean {
  const text = plain(line);
  return text !== "" && text.length <= 200 && (LABELLED_NUMBER.test(text) || BARE_NUMBER.test(text));
}

function isInCapitals(text: string): boolean {
  return /[A-Z]/.test(text) && !/[a-z]/.test(text);
}

/** Without the marks of bold type. */
function plain(line = ""): string {
  return line.replace(/\*\*|__/g, "").trim();
}
