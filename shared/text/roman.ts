const SIGNS: readonly (readonly [value: number, sign: string])[] = [
  [1000, "m"],
  [900, "cm"],
  [500, "d"],
  [400, "cd"],
  [100, "c"],
  [90, "xc"],
  [50, "l"],
  [40, "xl"],
  [10, "x"],
  [9, "ix"],
  [5, "v"],
  [4, "iv"],
  [1, "i"],
];

/** Roman numerals in small letters, as subdivisions of rules and the pages before a text are counted. */
export function toRoman(number: number): string {
  let rest = number;
  let roman = "";
  for (const [value, sign] of SIGNS) for (; rest >= value; rest -= value) roman += sign;
  return roman;
}

export function fromRoman(text: string): number | undefined {
  let rest = text;
  let number = 0;
  for (const [value, sign] of SIGNS) for (; rest.startsWith(sign); rest = rest.slice(sign.length)) number += value;
  return rest === "" && number > 0 ? number : undefined;
}
