/** Tells by the citations around a quotation whether it is from an authority or from the record. */
import { findReporterCitations, isLikelyCaseCite, type Piece } from "../citations/case-citations";
import { lastUpTo } from "../citations/plain-text";

const AUTHORITY_MARK = "§";
const RECORD_MARK = "¤";

/**
 * Puts a mark in the place of every citation that reads like a page of the record, or like an authority, and is not:
 * "Fla. R. Civ. P. 1.510(c)", "550 U.S. at 570", "Lease § 12", and "Id. at 12" after any. Positions stay as they are.
 */
export function markCitedSources(source: string): string {
  const text = source.replace(/\s/g, " ");
  const authorities = [
    ...piecesOf(text, RULE_CITE),
    ...findReporterCitations(text),
    ...shortCaseCites(text),
    ...piecesOf(text, OWN_OPINION),
    ...piecesOf(text, PRINTED_SOURCE),
  ];
  const own = piecesOf(text, OWN_SECTION);
  const ownSigns = new Set(own.map(({ start, end }) => start + text.slice(start, end).indexOf("§")));
  const others = piecesOf(text, OTHER_AUTHORITY).filter(({ start }) => !ownSigns.has(start));
  authorities.push(...sectionsOfCodes(text).filter(({ start }) => !own.some((piece) => piece.start === start)));
  const named = [
    ...[...authorities, ...others].map(({ start }) => ({ start, mark: AUTHORITY_MARK })),
    ...[...own, ...piecesOf(text, RECORD_NAME)].map(({ start }) => ({ start, mark: RECORD_MARK })),
  ].sort((a, b) => a.start - b.start);
  const places = named.map(({ start }) => start);

  const marked = [
    ...authorities.map((piece) => ({ ...piece, mark: AUTHORITY_MARK })),
    ...own.map((piece) => ({ ...piece, mark: RECORD_MARK })),
    ...piecesOf(text, BACK_REFERENCE).map((piece) => ({
      ...piece,
      mark: named[lastUpTo(places, piece.start - 1)]?.mark ?? AUTHORITY_MARK,
    })),
  ].sort((a, b) => a.start - b.start);
  const kept: string[] = [];
  let place = 0;
  for (const { start, end, mark } of marked) {
    if (start < place) continue;
    kept.push(source.slice(place, start), mark.padEnd(end - start));
    place = end;
  }
  return kept.join("") + source.slice(place);
}

/** "Section 1331", where the paper also cites "28 U.S.C. § 1331". */
function sectionsOfCodes(text: string): Piece[] {
  const cited = new Set(Array.from(text.matchAll(SECTION_OF_CODE), ([, number]) => number));
  return Array.from(text.matchAll(/\b[Ss]ection (\d[\w–-]*(?:\.\d[\w–-]*)*)/g)).flatMap(
    ({ index, 0: found, 1: number }) => (cited.has(number) ? [{ start: index, end: index + found.length }] : []),
  );
}

const SECTION_OF_CODE = /(?:U\. ?S\. ?C\.|C\. ?F\. ?R\.|Stat\.|Code)(?: Ann\.)? §+ ?(\d[\w–-]*(?:\.\d[\w–-]*)*)/g;

const ABBREVIATION = String.raw`[A-Z][A-Za-z]{0,15}\. ?`;
const RULE_NUMBER = String.raw`\d[\w.()]*(?:, ?\([^()]{0,40}\))*`;
const RULE_CITE = new RegExp(
  String.raw`(?:${ABBREVIATION}){0,8}R\. ?(?:${ABBREVIATION}){0,3}P\. ?${RULE_NUMBER}|(?:Fla\. ?)?R\. ?Jud\. ?Admin\. ?${RULE_NUMBER}`,
  "g",
);

const REPORTER_WORD = "[A-Z][A-Za-z0-9.']{0,14}";
const SHORT_CASE_CITE = new RegExp(
  String.raw`(?<![\w$]|\d[.,])\d{1,4} ${REPORTER_WORD}(?: (?:${REPORTER_WORD}|\d[a-z]{1,2}\.?)){0,3},? at \d{1,5}`,
  "g",
);

function shortCaseCites(text: string): Piece[] {
  return piecesOf(text, SHORT_CASE_CITE).filter(({ start, end }) =>
    isLikelyCaseCite(text, start, text.slice(start, end).replace(/,? at /, " ")),
  );
}

/** "Id. § 12" is from whatever "Id." means. */
const OTHER_AUTHORITY =
  /(?<!§|\b(?:[Ii]d\.|[Ii]bid\.|supra),?\*? (?:at )?)§|\bR\. ?(?:[A-Z][a-z]{1,10}\. ?){1,3}\d|\b(?:U\. ?S\. ?C\.|C\. ?F\. ?R\.|Stat\.|Const\.)|\bv\. [A-Z]/g;
export const DOCUMENT =
  "(?:Agreement|Lease|Sublease|Contract|Policy|Handbook|Manual|Guaranty|Note|Deed|Mortgage|Bylaws|Plan|Trust|Exhibit|Ex\\.)(?: [A-Z\\d]{1,3}(?![\\w.]))?";
/** A section of a document that lies in the matter, not of a law. "This Agreement" is the paper itself. */
const OWN_SECTION = new RegExp(
  [
    String.raw`\b${DOCUMENT}(?: (?:states|provides|says|reads))?,?(?: (?:at|in))? (?:§{1,2}|¶{1,2}) ?\d[\w.()-]*`,
    String.raw`(?:§{1,2}|\b[Ss]ections?) ?\d[\w.()-]* (?:of|in|to) (?:the|that|your|our|its|their) (?:[A-Z][\w-]{0,20} ){0,4}${DOCUMENT}\b`,
  ].join("|"),
  "g",
);
const RECORD_NAME =
  /\b(?:Exhibit|Ex\.|Exh\.|Dep\.|Decl\.|Aff\.|Compl\.|Tr\.|App\.|R\.(?= (?:at )?\d)|ECF|Dkt\.|Deposition|Declaration|Affidavit|Transcript)(?= )/g;
/** Judges cite each other's opinions in the same case so. */
const OWN_OPINION = /\b(?:[Aa]nte|[Pp]ost|infra) ?, at \d{1,5}/g;
/** Reports of Congress, journals and the Federalist have pages too. */
const PRINTED_SOURCE =
  /\b(?:[HS]\. ?(?:R\. ?)?(?:Conf\. ?)?(?:Rep|Doc)\.(?: ?(?:No\. ?)?[\d–_-]+)?|Cong\. ?Rec\. ?[HS]?\d+|L\. ?(?:Rev|J)\.(?: \d+)?|Federalist No\. \d+)(?:,? (?:at|pp?\.) \d+)?/g;
const BACK_REFERENCE = /\b(?:[Ii]d\.|[Ii]bid\.|supra)(?: ?,? at \d{1,5})?/g;

function piecesOf(text: string, pattern: RegExp): Piece[] {
  return Array.from(text.matchAll(pattern), ({ index, 0: found }) => ({ start: index, end: index + found.length }));
}
