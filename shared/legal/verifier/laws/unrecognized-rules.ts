import type { ParsedCitation, Span } from "../../citations/citation";
import { RULE_NUMBER_SRC } from "../../citations/known-rule-forms";
import { parseCitations } from "../../citations/parse-citations";
import { readPlainly } from "../../citations/plain-text";

/** A court rule cited in a form that the parser does not know, and that is therefore checked against nothing. */
export type UnrecognizedRuleCite = Span & { raw: string };

const COURT_WORD =
  /\b(?:Court|Ct\.|Chancery|Ch\.|Superior|Super\.|Supr?\.|Supreme|Circuit|Cir\.|District|Dist\.|Appellate|App\.|Family|Fam\.|Probate|Prob\.|Juvenile|Juv\.|Bankr\.|Bankruptcy|Civil|Civ\.|Criminal|Crim\.|Evidence|Evid\.|Local|Loc\.|Uniform|Unif\.|Procedure)/;

// A word is never directly followed by another letter: otherwise a long run of capitals could be cut into words in
// more ways than anyone can wait for.
// A full stop belongs to an abbreviation, and ends a sentence behind a whole word.
const WORD = "[A-Z][A-Za-z']{0,40}(?![A-Za-z'])(?:(?<![a-z]{6}|Courts?|Appeal|Circuit|Rules?)\\.)?";
const JOINER = "(?:of|the|and|&)";
const PINPOINTS = "(?:\\([A-Za-z0-9]{1,6}\\))*";
const LEADING = new RegExp(
  `(?<![A-Za-z0-9])(${WORD} ?(?:(?:${WORD}|${JOINER}(?![A-Za-z])) ?){0,7}?)(?:R\\.|Rules?) ?${RULE_NUMBER_SRC}${PINPOINTS}`,
  "g",
);
const RULE = `${RULE_NUMBER_SRC}${PINPOINTS}`;
/** "Ariz. R. Civ. P. 12(b)". */
const OF_PROCEDURE = new RegExp(
  `(?<![A-Za-z0-9.])(?:${WORD} ?){1,3}?R\\. ?(?:App|Civ|Crim|Evid)\\.(?: ?P\\.)? ?${RULE}`,
  "g",
);
/** "HRCP 56(c)" and "Md. Rule 2-501". */
const SHORT_SET = new RegExp(
  `(?<![A-Za-z0-9.])(?:[A-Z]{1,3}RC(?:iv|r(?:im)?)?P|(?:[A-Z]\\.){1,2}R\\.(?:C|Civ|Cr|Crim|App|A)\\.P\\.|(?:Md|Me|Va|Vt)\\. Rules?|Maryland Rules?|HR(?:E|AP))(?: Rule)? ${RULE}`,
  "g",
);
const OF_THE = new RegExp(
  `\\bRules? ${RULE}(?:(?:,? (?:and|or|&) |, )${RULE}){0,8} of the (${WORD}(?: (?:${WORD}|${JOINER}(?![A-Za-z]))){0,9})`,
  "g",
);
/** "Federal Rules of Civil Procedure 12(b)(6)". */
const WHOLE_SET = new RegExp(
  `(?<![A-Za-z0-9])(?:${WORD} ){0,3}Rules of (?:(?:${WORD}|${JOINER}(?![A-Za-z])) ){1,6}?${RULE}(?= ?[,.;:)]| and | or |$)`,
  "g",
);
const WORDS_BEFORE = /^(?:Pursuant|Under|Per|See|The|Cf|Compare|And|But|Also|As|In) /;

export function findUnrecognizedRuleCitations(
  source: string,
  parsed: readonly Pick<ParsedCitation, "occurrences">[] = parseCitations(source),
): UnrecognizedRuleCite[] {
  const { text, spanOf } = readPlainly(source);
  const claimed = new Uint8Array(source.length);
  for (const { occurrences } of parsed) for (const { start, end } of occurrences) claimed.fill(1, start, end);
  const found: UnrecognizedRuleCite[] = [];
  const accept = (from: number, to: number) => {
    const { start, end } = spanOf(from, to);
    if (claimed.subarray(start, end).includes(1)) return;
    claimed.fill(1, start, end);
    found.push({ raw: text.slice(from, to).trim(), start, end });
  };

  for (const { index, 0: whole, 1: prefix = "" } of text.matchAll(LEADING)) {
    if (!COURT_WORD.test(prefix)) continue;
    const lead = WORDS_BEFORE.exec(prefix)?.[0] ?? "";
    const skipped = COURT_WORD.test(prefix.slice(lead.length)) ? lead.length : 0;
    accept(index + skipped, index + whole.length);
  }
  for (const { index, 0: whole, 1: name = "" } of text.matchAll(OF_THE)) {
    const court = name.replace(/(?: (?:of|the|and|&))+$/, "").replace(/(?<=[a-z]{4})\.$/, "");
    if (COURT_WORD.test(court) || /\bRules\b/.test(court)) {
      accept(index, index + whole.length - name.length + court.length);
    }
  }
  for (const pattern of [OF_PROCEDURE, SHORT_SET, WHOLE_SET]) {
    for (const { index, 0: whole } of text.matchAll(pattern)) {
      accept(index + (WORDS_BEFORE.exec(whole)?.[0].length ?? 0), index + whole.length);
    }
  }
  return found.sort((a, b) => a.start - b.start);
}
