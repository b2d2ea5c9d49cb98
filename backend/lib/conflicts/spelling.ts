/** How a word of a name sounds and which consonants it has, so that spellings of one name are told from two names. */
import anyAscii from "any-ascii";
import { levenshtein } from "../../../shared/text/similar-names";

const VOWELLESS = /[\p{Script=Arabic}\p{Script=Hebrew}]+/gu;
const SYLLABLES = /[\p{Script=Han}\p{Script=Hangul}]+/gu;
const OTHER_SCRIPT = /[^\p{Script=Latin}\p{Script=Common}\p{Script=Inherited}]+/gu;
const HAS_OTHER_SCRIPT = new RegExp(OTHER_SCRIPT.source, "u");

/**
 * Writes small letters of any alphabet in Latin ones. What comes from a script without vowels is given in capitals: of
 * such a word only the consonants can be compared.
 */
export function toLatin(text: string): string {
  if (!HAS_OTHER_SCRIPT.test(text)) return text;
  return text
    .replace(VOWELLESS, (word) =>
      anyAscii(word)
        .replace(/[^a-z]/gi, "")
        .toUpperCase(),
    )
    .replace(SYLLABLES, (word) => ` ${[...word].map((sign) => anyAscii(sign).trim().toLowerCase()).join(" ")} `)
    .replace(OTHER_SCRIPT, (word) => anyAscii(word).toLowerCase());
}

/** What clerks of different countries write for one sound. Each rule gets what the one before it has left. */
const SOUNDS: [RegExp, string][] = [
  [/(?<=..)[eyi]*(?:off?|ow|ov|eff?|ew|ev)$/, "of"],
  [/eaux?$/, "o"],
  [/(?<=..)berr?y$/, "bury"],
  [/^pf/, "f"],
  [/^pt/, "t"],
  [/^(?:kn|gn|pn)/, "n"],
  [/^wr/, "r"],
  [/^h(?=[rln])/, "g"],
  [/^gi(?=[ao])/, "i"],
  [/(?<=.[ie])(?:c|ch|cz|tch|tsch)$/, "ʃ"],
  [/ksh|chs/g, "ks"],
  [/kw(?=[ei])/g, "k"],
  [/^(?:ye|je(?=v|ft|fr|l))/, "e"],
  [/^(?:[yi](?=[ao])|j(?=a))/, "i"],
  [/^x(?=[pt])/, "eks"],
  [/^x/, "ʃ"],
  [/^ge/, "ʒe"],
  [/eigh/g, "i"],
  [/^[yi]+u/, "iu"],
  [/tzh/g, "s"],
  [/schtsch|shch|stch/g, "ʃ"],
  [/tsch|tch|sch|sh|ch|cz|sz|hs/g, "ʃ"],
  [/dzh|zh|dj|j/g, "ʒ"],
  [/tz|ts|cc(?=[ei])/g, "s"],
  [/ght/g, "t"],
  [/ph|v|w(?=[aeiouy])/g, "f"],
  [/ck|kh|gh|q(?:u(?=[ei]))?|c(?![eiy])/g, "k"],
  [/x/g, "ks"],
  [/c|z/g, "s"],
  [/th|dt/g, "t"],
  [/mps/g, "ms"],
  [/d$/, "t"],
  [/(?<=.)h/g, ""],
  [/(?<=[^aeiou])yo/g, "o"],
  [/ee|ea/g, "i"],
  [/(?:ae|ai|ay|ei|ey|aj|ej)e?(?=.)/g, "e"],
  [/eo/g, "o"],
  [/ou|oo|w/g, "u"],
  [/(?:i[yije]|yi|ie|ey|[yij])/g, "i"],
  [/ue/g, "u"],
  [/oe/g, "o"],
  [/(.)\1+/g, "$1"],
];

const sounds = new Map<string, string>();
const MOST_REMEMBERED = 50_000;

/** One writing for all usual spellings of a name: "hofman" for Hoffmann, "dmitri" for Dmitriy. */
export function soundOf(word: string): string {
  const known = sounds.get(word);
  if (known !== undefined) return known;
  const sound = SOUNDS.reduce((text, [pattern, written]) => text.replace(pattern, written), word);
  if (sounds.size > MOST_REMEMBERED) sounds.clear();
  sounds.set(word, sound);
  return sound;
}

const CONSONANTS: Record<string, string> = {
  b: "b",
  p: "b",
  f: "f",
  k: "k",
  g: "k",
  s: "s",
  ʃ: "s",
  ʒ: "s",
  t: "t",
  d: "t",
  l: "l",
  m: "m",
  n: "n",
  r: "r",
};

/** The consonants of a sound, those that are taken for each other as one. */
export const consonantsOf = (sound: string): string => Array.from(sound, (letter) => CONSONANTS[letter] ?? "").join("");

/** What is left of a word without its vowels and repetitions: "kn" for Cohen. */
export const bonesOf = (word: string): string => consonantsOf(soundOf(word.toLowerCase())).replace(/(.)\1+/g, "$1");

const isVowelless = (word: string) => /[A-Z]/.test(word);

/** Whether two words are spellings of one name, not counting slips. */
export function soundAlike(a: string, b: string): boolean {
  if (a === b) return true;
  if (!isVowelless(a) && !isVowelless(b)) {
    // Michaela is Mikayla, though a Charles is no Karl.
    return soundOf(a) === soundOf(b) || (a[0] === b[0] && soundOf(hardCh(a)) === soundOf(hardCh(b)));
  }
  const [ways, others] = [waysOf(a), waysOf(b)];
  return ways.some((bones) => bones !== "" && others.includes(bones));
}

const hardCh = (word: string) => word.replace(/(?<=.)ch/g, "k");

const waysOf = (word: string): string[] =>
  isVowelless(word)
    ? // With a vowel before it, since one may be missing: the "gn" of Agnon isn't that of a gnome.
      readingsOf(word).map((reading) => bonesOf(`a${reading}`))
    : [word, word.replace(/ch/g, "kh"), word.replace(/^h/, "kh"), word.replace(/j/g, "y")].map(bonesOf);

/** Hebrew and Arabic write v, b and some vowels with the same letters, and a "ch" that others leave out. */
const OTHER_LETTERS: Record<string, string[]> = {
  V: ["v", "b", ""],
  W: ["w", ""],
  Y: ["y", ""],
  F: ["f", "p"],
  H: ["", "kh"],
};
const MOST_READINGS = 96;

/** What a word from a script without vowels may stand for. */
export function readingsOf(word: string): string[] {
  let readings = [""];
  for (const letter of word) {
    const read = OTHER_LETTERS[letter] ?? [letter.toLowerCase()];
    readings = readings.flatMap((reading) => read.map((each) => reading + each)).slice(0, MOST_READINGS);
  }
  return [...new Set(readings)];
}

/** A letter too many, missing, wrong or in the wrong place; in long names two. */
export function isSlipOf(a: string, b: string): boolean {
  if (isVowelless(a) || isVowelless(b)) return false;
  return areClose(a, b) || areClose(soundOf(a), soundOf(b));
}

/** The wrong letter first, or none: "Jowalski" and "owalski" for Kowalski. A Boyle is hardly a slip of Doyle. */
export const isSlipOfFirst = (a: string, b: string): boolean =>
  Math.min(a.length, b.length) > 5 && (a.slice(1) === b.slice(1) || a.slice(1) === b || b.slice(1) === a);

/** Not more than one letter, or two that changed places. */
export const isSmallSlip = (a: string, b: string): boolean => areClose(a, b, 1);

function areClose(a: string, b: string, most = Math.min(a.length, b.length) >= 7 ? 2 : 1): boolean {
  if (Math.min(a.length, b.length) < 4 || a[0] !== b[0] || Math.abs(a.length - b.length) > 2) return false;
  const distance = levenshtein(a, b);
  const isSwapped = distance === 2 && a.length === b.length && [...a].sort().join() === [...b].sort().join();
  return distance <= most || isSwapped;
}
