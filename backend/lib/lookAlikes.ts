/** Reads a name as people see it: letters that look alike are the same, and what can't be seen isn't there. */

/** Letters of other alphabets, with the one that each is taken for. */
const TAKEN_FOR: Record<string, string> = {
  a: "АаΑαɑ",
  b: "ВвΒβ",
  c: "СсϹϲ",
  d: "Ԁԁ",
  e: "ЕеΕε",
  g: "ɡ",
  h: "НнΗҺһ",
  j: "Јј",
  k: "КкΚκ",
  l: "1I|ІіΙιıӀӏiłŁ",
  m: "МмΜ",
  n: "Νη",
  o: "0ОоΟοσøØ",
  p: "РрΡρ",
  q: "Ԛԛ",
  s: "Ѕѕ",
  t: "ТтΤτ",
  u: "υ",
  v: "ν",
  w: "Ԝԝω",
  x: "ХхΧχ",
  y: "УуΥγ",
  z: "Ζ",
};
const LETTERS = new Map(Object.entries(TAKEN_FOR).flatMap(([letter, others]) => [...others].map((o) => [o, letter])));

export const asSeen = (name: string): string =>
  [...name.normalize("NFKD").replace(/[^\p{L}\p{N}|]/gu, "")]
    .map((letter) => LETTERS.get(letter) ?? letter.toLowerCase())
    .join("");
