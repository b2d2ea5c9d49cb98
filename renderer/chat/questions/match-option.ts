/** Which option somebody means who answers a question aloud: told by its number, by yes or no, or by its words. */

export const ORDINALS: Record<string, number> = {
  first: 0,
  one: 0,
  "1": 0,
  second: 1,
  two: 1,
  "2": 1,
  third: 2,
  three: 2,
  "3": 2,
  fourth: 3,
  four: 3,
  "4": 3,
  fifth: 4,
  five: 4,
  "5": 4,
};
/** Words that every option may hold, so that hearing them says nothing. */
export const STOP = new Set("the a an of to and or is it in on for i we that this recommended".split(" "));

/**
 * One of these must be heard before a number counts: "option two" picks the second, but "two"
 * alone picks nothing here, as it may belong to the answer's content.
 */
const POSITION_WORDS = new Set("option number choice one first second third fourth fifth".split(" "));
const YES_OR_NO: Record<string, string> = {
  yes: "yes",
  yeah: "yes",
  yep: "yes",
  yup: "yes",
  no: "no",
  nope: "no",
  nah: "no",
  not: "not",
};
/**
 * Most words an answer may have and still be read as a position.
 */
const SHORT_ANSWER = 5;
const LOOSE_ANSWER = 8;

export function words(text: string): string[] {
  return text
    .toLowerCase()
    .replaceAll("(recommended)", " ")
    .replace(/[^a-z0-9' ]+/g, " ")
    .split(" ")
    .filter(Boolean);
}

/**
 * Goes from the strictest reading to the loosest, and the first result wins. The steps are joined
 * by `??` because 0, the first option, is a valid result that `||` would skip.
 */
export function matchOption(said: string, options: readonly string[]): number | undefined {
  const heard = words(said);
  if (heard.length === 0 || options.length === 0) return undefined;
  return byPosition(heard, options.length) ?? byYesOrNo(heard, options) ?? byWords(heard, options);
}

function byPosition(heard: string[], count: number): number | undefined {
  if (heard.length > SHORT_ANSWER) return undefined;
  const phrase = heard.join(" ");
  if (/\b(?:last one|the last)\b/.test(phrase)) return count - 1;
  const ordinal = heard.find((word) => Object.hasOwn(ORDINALS, word));
  const place = ordinal === undefined ? undefined : ORDINALS[ordinal];
  return place !== undefined && place < count && heard.some((word) => POSITION_WORDS.has(word)) ? place : undefined;
}

function byYesOrNo([first = ""]: string[], options: readonly string[]): number | undefined {
  // The hasOwn check keeps a spoken word such as "constructor" from finding something on the
  // object's prototype.
  const word = Object.hasOwn(YES_OR_NO, first) ? YES_OR_NO[first] : undefined;
  const matching = options.flatMap((option, place) => (word && words(option)[0] === word ? [place] : []));
  // Two options that both begin with "yes" leave it open which was meant, so the choice passes to
  // byWords.
  return matching.length === 1 ? matching[0] : undefined;
}

function byWords(heard: string[], options: readonly string[]): number | undefined {
  const spoken = new Set(heard);
  const scored = options.map((option, place) => {
    const telling = words(option).filter((word) => !STOP.has(word));
    const found = telling.filter((word) => spoken.has(word)).length;
    // The share of an option's telling words that were heard. One with stop words alone scores 0,
    // which also avoids dividing by zero.
    return { place, score: telling.length > 0 ? found / telling.length : 0 };
  });
  const [best, next] = scored.sort((a, b) => b.score - a.score);
  // Up to eight heard words, half is enough: "delaware" scores 0.5 for "Delaware corporation". In
  // longer speech every telling word must occur.
  if (!best || best.score < (heard.length <= LOOSE_ANSWER ? 0.5 : 1)) return undefined;
  // A lead under 0.2 counts as a tie and gives no answer.
  return !next || best.score - next.score >= 0.2 ? best.place : undefined;
}
