/** Finds the blanks that a paper leaves to its user, such as "[BAR NUMBER]", and that no reply has named. */

export type Blank = { blank: string; around: string };

const BLANK = /\[([A-Z][A-Z'’/ -]{2,50})\]/g;
/** Other words in brackets belong to the paper: "[PROPOSED]", "[SIGNATURE PAGE FOLLOWS]". */
const WHAT_IS_MISSING =
  /\b(?:NAME|NUMBER|DATE|TIME|PLACE|ADDRESS|STATE|COUNTY|CITY|TYPE|TITLE|AMOUNT|SUM|DETAILS|LINK|PHONE|E-?MAIL|FIRM)S?$/;
const AROUND_CHARS = 40;

export function unnamedBlanks(text: string, replies: readonly string[]): Blank[] {
  const said = new Set(
    replies
      .join("\n")
      .toUpperCase()
      .match(/[A-Z]+/g),
  );
  const isNamed = (words: string) => words.split(/[^A-Z]+/).some((word) => word.length > 2 && said.has(word));
  const blanks = new Map<string, Blank>();
  for (const { 0: blank, 1: words = "", index } of text.matchAll(BLANK)) {
    if (!WHAT_IS_MISSING.test(words) || blanks.has(blank) || isNamed(words)) continue;
    const around = text.slice(Math.max(0, index - AROUND_CHARS), index + blank.length + AROUND_CHARS);
    blanks.set(blank, { blank, around: around.replace(/\s+/g, " ").trim() });
  }
  return [...blanks.values()];
}
