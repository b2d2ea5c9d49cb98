/** The name that a draft gives a case right before citing it. */

const WINDOW_CHARS = 220;
const CAPTION_CHARS = "[\\p{L}\\d_ .,'’&()-]{1,120}";
/**
 * The caption must reach the end of the text but for commas, semicolons and spaces, which stay out
 * of the match. It starts at the earliest capital that fits, so a "See" before the name is caught
 * too.
 */
const CAPTION_AT_END = new RegExp(
  `(?:\\p{Lu}${CAPTION_CHARS}?\\bv\\.?\\s${CAPTION_CHARS}?|(?:In re|Ex parte)${CAPTION_CHARS}?)(?=[,;\\s]*$)`,
  "u",
);
/** In "Doe v. Roe, 100 Fla. 200, rev'd, 1 U.S. 2" the later citation is of the same case. */
const EARLIER_CITATION = /,\s*\d{1,4} \p{Lu}[\p{L}\d.' ]{0,25} \d{1,5}.*$/u;
/** Then it is of another one, whose name stands behind this. */
const OTHER_CASE = /\b(?:quot(?:ing|ed)|cit(?:ing|ed)|by|with)\b/;
/**
 * "see also" stands before "see", or "also" would be left in the name.
 */
const SIGNAL = /^(?:see also|see|accord|but see|cf\.|e\.g\.,?|compare|contra)\s+/i;

/**
 * "See Doe v. Roe, 100 Fla. 200, rev'd, " gives "Doe v. Roe": the earlier citation is cut off the
 * end, then the signal off the front.
 */
export function draftCaseNameBefore(text: string, place: number): string | undefined {
  const window = text
    .slice(Math.max(0, place - WINDOW_CHARS), place)
    .replace(/[*_]+/g, "")
    .replace(/\s*\n\s*/g, " ");
  const sentence = splitSentences(window).at(-1) ?? window;
  const caption = CAPTION_AT_END.exec(sentence)?.[0] ?? "";
  const earlier = EARLIER_CITATION.exec(caption)?.[0] ?? "";
  if (OTHER_CASE.test(earlier)) return undefined;
  return (
    caption
      .slice(0, caption.length - earlier.length)
      .replace(SIGNAL, "")
      .trim() || undefined
  );
}

/** A full stop behind one of these ends no sentence. */
const ABBREVIATIONS = new Set(
  (
    "v vs fla r civ p so stat inc co corp ltd llc no id e.g i.e cf mr mrs ms dr jr sr st ct app dist dca u.s cal n.y tex " +
    "ill mass ga pa ohio wis wash supp fed cir ed art sec ch para ex rptr ann rev u s f l a n e w cnty hous auth assn " +
    "ass'n bd mem'l med ctr sav ins natl nat'l intl int'l dev mgmt prop props bros mfg indus elec am tel comm'n comm " +
    "dept dep't hosp univ cos grp hldgs ry rr trans transp serv servs sys tech enters enter mut gen bldg constr eng'g " +
    "equip fin mach mkt mktg pharm pub publ'g res soc tr trs orgs org p.a l.p l.l.c l.l.p n.a s.a"
  ).split(" "),
);
const SENTENCE_BREAK = /(?<=[.!?"”’'])\s+(?=[A-Z“"'([])/;

export function splitSentences(text: string): string[] {
  const sentences: string[] = [];
  let buffer = "";
  for (const piece of text.split(SENTENCE_BREAK)) {
    buffer = buffer ? `${buffer} ${piece}` : piece;
    // "Doe v. Roe" is split behind "v." and joined again here. A text that ends in an abbreviation
    // stays in the buffer, which the return adds.
    if (endsInAbbreviation(buffer)) continue;
    sentences.push(buffer.trim());
    buffer = "";
  }
  return [...sentences, buffer.trim()].filter(Boolean);
}

function endsInAbbreviation(text: string): boolean {
  const token = /([\p{L}'’.]*)[.!?]["”’']?$/u
    .exec(text.slice(-40))?.[1]
    ?.toLowerCase()
    .replace(/’/g, "'")
    .replace(/\.$/, "");
  if (!token) return false;
  // Tokens of one or two letters count as initials, so a sentence ending in "it." runs on into the
  // next. A number before the stop gives no token and ends the sentence.
  return ABBREVIATIONS.has(token) || token.length <= 2 || /^[a-z](?:\.[a-z])+$/.test(token);
}
