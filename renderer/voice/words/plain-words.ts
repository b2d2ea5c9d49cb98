/** Evens out the spelling of words before they are compared: capitals, accents, apostrophes and points. */

/** Letters that are no letter with a mark on it, and so don't come apart by themselves. */
const LETTERS = new Map(Object.entries({ ø: "o", ł: "l", đ: "d", ß: "ss", æ: "ae", œ: "oe", ı: "i", þ: "th", ð: "d" }));

/** In lower case and without accents, which a recogniser writes or leaves out as it likes. */
export const plainLetters = (text: string): string =>
  text
    .toLowerCase()
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .replace(/[øłđßæœıþð]/g, (letter) => LETTERS.get(letter) ?? letter)
    .replace(/[‘’]/g, "'");

/** The same for words that a recogniser hears again and then writes with other points, blanks and capitals. */
export const withoutPoints = (text: string): string => text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, "");
