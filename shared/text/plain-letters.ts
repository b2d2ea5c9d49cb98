/**
 * Evens out how letters are written before texts are compared. Whoever searches types "kohler" for "Köhler", and the
 * plain hyphen and apostrophe of the keyboard for those that Word puts into a name.
 */

/** Letters that are no letter with a mark on it, and so don't come apart by themselves. */
const LETTERS = new Map(Object.entries({ ø: "o", ł: "l", đ: "d", ß: "ss", æ: "ae", œ: "oe", ı: "i", þ: "th", ð: "d" }));
const PLAIN = /^[\u0000-\u007f]*$/;

/** In lower case, without accents, and with the marks of a keyboard. */
export function plainLetters(text: string): string {
  const small = text.toLowerCase();
  // Long lists are searched with every letter typed, and most of their names are plain.
  if (PLAIN.test(small)) return small;
  return small
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .replace(/[øłđßæœıþð]/g, (letter) => LETTERS.get(letter) ?? letter)
    .replace(/[‘’]/g, "'")
    .replace(/[“”]/g, '"')
    .replace(/[‐-―−]/g, "-");
}
