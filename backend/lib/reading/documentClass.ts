/**
 * Which kind of paper a document is. Every paper speaks of others, so its own form and heading decide, not the words
 * that occur in it; a paper that does not say what it is has no kind, for a wrong one misleads.
 */
import { findCaption, isHeading, isSentence, piecesOf } from "./paperLayout";
import { classOfCourtTitle, classOfTitle } from "./paperTitles";

/** A heading stands on the first page, after a letterhead and addresses at most. */
const MAX_PIECES = 120;
const MAX_CHARS = 6000;

export const GREETING =
  /^(?:dear|gentlemen|ladies and gentlemen|to whom it may concern)\b(?!.*\b(?:is|are|was|were)\b).{0,80}$/i;
const CLOSING =
  /^(?:sincerely|(?:very )?truly yours|yours (?:very )?(?:truly|sincerely|faithfully)|(?:best|kind|warm)? ?regards)\b.{0,12}$/i;
const MEMO =
  /^(?:(?:privileged|confidential|legal|research|intake|case|bench|file|office|inter-?office|internal|draft) )*memo(?:randum)?(?: to (?:the )?(?:file|record))?:?$/i;
/** Any other memorandum, such as one for investors, has to say from whom it is to whom. */
const ANY_MEMO = /\bmemo(?:randum)?:?$/i;
const EXHIBIT =
  /^(?:(?:plaintiff|defendant|petitioner|respondent|joint|trial|government)['’]?s?['’]? )?exhibit\s+["“]?(?:[a-z]{1,2}|\d{1,4})(?:-\d+)?["”]?$/i;
/** Only courts write so of their own papers. */
const BY_COURT =
  /^(?:\(slip opinion\)|published by new york state law reporting bureau\b.*|cases posted with a .30000. identifier\b.*|per curiam\b.{0,3}|before:? .*\b(?:judges|justices)\b.*|.*\bdelivered the opinion of the court\b.*|opinion (?:by|of) (?:(?:chief )?(?:judge|justice)|the court)\b.*)$/i;
/** A section of a statute or rule, whose heading names what it governs, begins with its first subsection. */
const OF_LAW = /^\((?:a|1)\)\s/;
const REPORTED = /\b(?:above-entitled (?:matter|cause|action) came on|P ?R ?O ?C ?E ?E ?D ?I ?N ?G ?S)\b/;

export function documentClassOf(filename: string, beginning: string): string | undefined {
  const text = beginning.slice(0, MAX_CHARS);
  const pieces = piecesOf(text).slice(0, MAX_PIECES);
  if (pieces.slice(0, 2).some((piece) => EXHIBIT.test(piece))) return "exhibit";
  if (pieces.slice(0, 12).some((piece) => BY_COURT.test(piece))) return "order";
  const greeting = pieces.findIndex((piece) => GREETING.test(piece));
  const caption = findCaption(greeting === -1 ? pieces : pieces.slice(0, greeting));
  if (caption) {
    const { after, beside } = caption;
    const found = classOfCourtTitle(after.join(" ")) ?? classOfCourtTitle(beside.join(" "));
    if (found) return found.kind;
    return REPORTED.test(text) ? "transcript" : undefined;
  }
  const isAddressed = [/^to:/i, /^from:/i].every((line) => pieces.slice(0, 16).some((piece) => line.test(piece)));
  const memo = pieces.slice(0, 12).findIndex((piece) => MEMO.test(piece) || (isAddressed && ANY_MEMO.test(piece)));
  if (memo !== -1 && (greeting === -1 || memo < greeting)) return "memo";
  if (isMessage(pieces) || greeting !== -1) return "correspondence";
  if (pieces.some((piece) => /^re:/i.test(piece)) && pieces.some((piece) => CLOSING.test(piece)))
    return "correspondence";
  return classOfHeadings(pieces, text) ?? classByName(filename, pieces, text);
}

/** The lines that mail programs put above a message. */
function isMessage(pieces: readonly string[]): boolean {
  const head = pieces.slice(0, 10);
  const has = (name: RegExp) => head.some((piece) => name.test(piece));
  return has(/^from:/i) && has(/^(?:sent|date|to):/i) && has(/^subject:/i);
}

/** The heading by which a paper names itself: it may stand below a letterhead, or a court's caption. */
export function headingIn(beginning: string): string | undefined {
  const text = beginning.slice(0, MAX_CHARS);
  const pieces = piecesOf(text).slice(0, MAX_PIECES);
  const caption = findCaption(pieces);
  if (caption) return [...caption.after, ...caption.beside].find(classOfCourtTitle);
  return headingsOf(pieces).find((heading) => classOfTitle(heading, text));
}

/** What follows the first sentence are parts of the paper. */
function headingsOf(pieces: readonly string[]): string[] {
  const end = pieces.findIndex(isSentence);
  return (end === -1 ? pieces : pieces.slice(0, end)).filter(isHeading).slice(0, 20);
}

/** The first heading that names a kind of paper is the title. */
function classOfHeadings(pieces: readonly string[], text: string): string | undefined {
  if (pieces.slice(1, 3).some((piece) => OF_LAW.test(piece))) return undefined;
  for (const heading of headingsOf(pieces)) {
    const found = classOfTitle(heading, text);
    if (found) return found.kind;
  }
  const opening = pieces.find(isSentence) ?? "";
  return /^this (?:[\w-]+ ){0,6}(?:agreement|lease)\b.{0,60}\b(?:made|entered|dated|between)\b/i.test(opening)
    ? "agreement"
    : undefined;
}

/** A name counts only where the paper itself has no heading, and its words bear the name out. */
function classByName(filename: string, pieces: readonly string[], text: string): string | undefined {
  const end = pieces.findIndex(isSentence);
  if ((end === -1 ? pieces.slice(0, 5) : pieces.slice(0, end)).some((piece) => classOfTitle(piece, text))) {
    return undefined;
  }
  const name = filename
    .replace(/\.\w{1,5}$/, "")
    .replace(/[_.]+/g, " ")
    .replace(/^[\d\s-]+/, "");
  return classOfTitle(name, text)?.kind;
}
