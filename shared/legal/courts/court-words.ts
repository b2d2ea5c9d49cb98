/** Which words of a court's name count when names are compared: "Eleventh" does, "court of the" doesn't. */

/** Words that tell no court from another. */
export const GENERIC: ReadonlySet<string> = new Set(
  (
    "the of in and for a an at to on court courts state states united commonwealth people judicial county counties " +
    "division department statewide practice rules all its sitting"
  ).split(" "),
);

/** Federal courts that the index lacks, and whose names hold the words of others. */
export const COURTS_OF_THEIR_OWN: readonly string[] = [
  "bankruptcy court",
  "court of federal claims",
  "court of international trade",
  "veterans claims",
  "armed forces",
  "tax court",
];

const ORDINAL_UNIT_WORDS =
  "first second third fourth fifth sixth seventh eighth ninth tenth eleventh twelfth thirteenth fourteenth fifteenth " +
  "sixteenth seventeenth eighteenth nineteenth";
const ORDINAL_TEN_WORDS = "twentieth thirtieth fortieth fiftieth sixtieth seventieth eightieth ninetieth";
const TEN_WORDS = "twenty thirty forty fifty sixty seventy eighty ninety";

const ORDINAL_UNITS = numbered(ORDINAL_UNIT_WORDS, (place) => place + 1);
const ORDINAL_TENS = numbered(ORDINAL_TEN_WORDS, (place) => (place + 2) * 10);
export const TENS = numbered(TEN_WORDS, (place) => (place + 2) * 10);

export function tokens(text: string): string[] {
  return text
    .toLowerCase()
    .replaceAll("&", " and ")
    .split(/[^a-z0-9]+/)
    .filter(Boolean);
}

/** Parts numbers such as "2d", "eleventh" and "twenty-first" from the other words. */
export function splitOrdinals(names: readonly string[]): { words: string[]; ordinals: Set<number> } {
  const words: string[] = [];
  const ordinals = new Set<number>();
  for (let place = 0; place < names.length; place++) {
    const word = names[place] ?? "";
    const ten = TENS.get(word);
    const unit = ORDINAL_UNITS.get(names[place + 1] ?? "");
    if (ten !== undefined && unit !== undefined && unit < 10) {
      ordinals.add(ten + unit);
      place++;
      continue;
    }
    const inDigits = /^(\d{1,3})(?:st|nd|rd|d|th)$/.exec(word);
    const ordinal = ORDINAL_UNITS.get(word) ?? ORDINAL_TENS.get(word) ?? (inDigits ? Number(inDigits[1]) : undefined);
    if (ordinal === undefined) words.push(word);
    else ordinals.add(ordinal);
  }
  return { words, ordinals };
}

function numbered(words: string, valueAt: (place: number) => number): ReadonlyMap<string, number> {
  return new Map(words.split(" ").map((word, place) => [word, valueAt(place)]));
}
