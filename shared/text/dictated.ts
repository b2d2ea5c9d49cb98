/** Makes a text of what was written down while somebody dictated. */

const IS_OPEN = /[\p{L}\p{N},;]["”’)]?[ \t]*$/u;
/** Words that are no names. "In re Smith" is one. */
const OPENING =
  /^(?:an?|after|although|and|are|as|at|because|before|but|by|for|from|had|has|have|he|her|his|how|if|in(?! re\b)|into|is|its?|no|nor|not|of|on|or|our|she|since|so|than|that|the|their|then|there|these|they|this|those|to|under|unless|until|was|we|were|what|when|where|whether|which|while|who|whose|with|without|yes|you|your)(?=[\s,])/i;

/** Whoever writes speech down begins each piece of it with a capital, also in the middle of a sentence. */
export const goOnWith = (before: string, words: string): string =>
  IS_OPEN.test(before) ? words.replace(OPENING, (word) => (isName(word, before) ? word : word.toLowerCase())) : words;

/** What letters are counted by. Behind any other name a new piece mostly begins with "a letter" or the like. */
const LETTERED =
  /\b(?:Addendum|Annex|Appendix|Attachment|Class|Exhibit|Part|Plan|Schedule|Section|Series|Tab|Unit)[ \t]*$/i;

/** "The" and "IT department", "Exhibit" and "A" */
const isName = (word: string, before: string): boolean =>
  word.length > 1 ? word === word.toUpperCase() : LETTERED.test(before);

const BREAK = /\s*(?<=^|\s)New (paragraph|line)(?:[.,](?=\s|$)|$)\s*/g;

/** "New paragraph" is said to whoever writes. Within a sentence it belongs to the text. */
export const withBreaks = (words: string): string =>
  words.replace(BREAK, (_, what) => (what === "line" ? "\n" : "\n\n"));
