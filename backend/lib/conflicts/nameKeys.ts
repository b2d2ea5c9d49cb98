/**
 * The keys under which a name is filed, so that a conflict check reads only the names that may mean the same: any two
 * that the comparison takes for one share a key.
 */
import { isOrdinary as isKnown } from "./companiesOfOneHouse";
import { bareBeginning, spellingsOf } from "./comparePersons";
import { FIRST_NAMES } from "./firstNames";
import { type Company, type Name, readNames } from "./nameParts";
import { COMMON, FORMS, TRADES } from "./nameWords";
import { bonesOf, consonantsOf, readingsOf, soundOf } from "./spelling";

/** Raised whenever the keys change: everybody is then filed anew. */
export const KEYS_VERSION = 11;

export const keysOfName = (text: string): string[] => [
  ...new Set([houseKeyOf(text), ...readNames(text).flatMap(keysOf)]),
];

/** The keys between these two are one text for all ways of writing a name, with and without its legal form. */
export const HOUSES = "=";
export const AFTER_HOUSES = ">";

/** "Hartwell Bakehouse" and "Hartwell Bakehouse LLC" have one: they may be two, but not on opposite sides unasked. */
function houseKeyOf(text: string): string {
  const words = sureKeyOf(text).split(" ");
  while (words.length > 1 && FORMS.has(words.at(-1) ?? "")) words.pop();
  return HOUSES + words.join(" ");
}

/** "Adams, Gerald" and "Dr. Gerald Adams" have one, "Gerald T. Adams" and "Adams Inc." have others. */
export function sureKeyOf(text: string): string {
  const [name] = readNames(text);
  const [usual, ...others] = name?.persons ?? [];
  const turned = others.find(({ isTurned }) => isTurned);
  if (!usual?.given[0] || name?.company?.hasForm || name?.company?.words.some(isOrdinary)) {
    const words = (name?.plain ?? text).replace(/^the /, "").replace(/\b(\w) (?=\w\b)/g, "$1");
    return words.replace(WRITTEN_OUT, (form) => SHORT[form] ?? form);
  }
  // Lists that put the family name first often leave out the comma.
  const isFamilyFirst = turned !== undefined && FIRST_NAMES.has(usual.family) && !FIRST_NAMES.has(usual.given[0]);
  const { given, family, generation } = isFamilyFirst ? turned : usual;
  return [...given, family, generation].join(" ").trim();
}

const SHORT: Record<string, string> = { incorporated: "inc", corporation: "corp", company: "co", limited: "ltd" };
const WRITTEN_OUT = new RegExp(`\\b(?:${Object.keys(SHORT).join("|")})\\b`, "g");

function keysOf({ company, persons }: Name): string[] {
  const families = new Set(
    persons.flatMap(({ family, pieces, given }) => [family, ...pieces, ...maidenNamesIn(given)]),
  );
  const isPerson =
    company &&
    persons.length > 0 &&
    !company.hasForm &&
    !company.isJoint &&
    FIRST_NAMES.has(company.words[0] ?? "") &&
    !company.words.some(isOrdinary);
  // "JackMahoney" lacks a space.
  const ofWhole = isPerson ? [`+${bonesOf(company.joined)}`] : company ? keysOfCompany(company) : [];
  return [...[...families].flatMap(keysOfWord), ...ofWhole];
}

/** Behind the first name may stand a maiden name, or half of a family name. */
const maidenNamesIn = (given: readonly string[]) => given.slice(1).filter((word) => word.length > 2);

const isOrdinary = (word: string) => COMMON.has(word) || TRADES.has(word);

/** Its first sound and other consonants, and what is left of those when one is missing or wrong. */
function keysOfWord(word: string): string[] {
  // Some write "Chatzis" for Hatzis.
  const bare = bareBeginning(word);
  const ways = bare === word ? vowelledWays(word) : [word, bare];
  return [
    ...ways.flatMap(keysOfSound),
    ...keyOfEnd(word),
    ...[word, bare].flatMap(spellingsOf).map((name) => `~${name}`),
  ];
}

/** "Jowalski" has the other letters of Kowalski. */
function keyOfEnd(word: string): string[] {
  const end =
    word.length > 4 && word === word.toLowerCase()
      ? consonantsOf(letterByLetter(word).slice(1)).replace(/(.)\1+/g, "$1")
      : "";
  return end.length > 2 ? [`*${end}`] : [];
}

/** What comes from a script without vowels, in capitals, may begin with one. */
const vowelledWays = (word: string): string[] =>
  word === word.toLowerCase() ? [word] : readingsOf(word).flatMap((reading) => [reading, `a${reading}`]);

/** By its sound, and letter by letter: a slip in "Mitchell" may break up the "tch". */
const keysOfSound = (word: string): string[] =>
  [soundOf(word.replace(/x/g, "s")), letterByLetter(word)].flatMap((sound, way) => {
    const first = /^[aeiouh]/.test(sound) ? "" : consonantsOf(sound.slice(0, 1));
    const rest = consonantsOf(sound.slice(1));
    const shorter = rest.length < 2 + way ? [] : Array.from(rest, (_, at) => rest.slice(0, at) + rest.slice(at + 1));
    return [rest, ...shorter].map((left) => `${first}:${left.replace(/(.)\1+/g, "$1")}`);
  });

const letterByLetter = (word: string) =>
  word.replace(/(?<=.)[hwy]/g, "").replace(/[cqxzjvwy]/g, (letter) => PLAIN[letter] ?? letter);
const PLAIN: Record<string, string> = { c: "k", q: "k", x: "s", z: "s", j: "s", v: "f", w: "f", y: "i" };

function keysOfCompany({ words, joined, written, initials, hasForm }: Company): string[] {
  // "Raven Bank" has no other word that tells it from the rest.
  const isBusiness = hasForm || words.some(isOrdinary);
  const telling = words.filter(
    (word) => word.length > 1 && !isOrdinary(word) && (isBusiness || !FIRST_NAMES.has(word)),
  );
  const [first = "", second = ""] = words;
  return [
    ...(telling.length > 0 ? telling : words).flatMap(keysOfWord),
    // "Wal-Mart" is Walmart, and "First National" no more than two common words.
    `+${bonesOf(first + second)}`,
    // "Northshore Towing" is North Shore Towing.
    ...(first.length > 6 && !isKnown(first) ? [`+${bonesOf(first)}`] : []),
    `+${bonesOf(joined)}`,
    `+${bonesOf(written)}`,
    // FedEx is Federal Express.
    ...(words.length < 3 ? [`^${first.slice(0, 2)}`] : []),
    // "GE Capital" is General Electric Capital.
    ...[first, ...initials.flatMap((letters) => [letters, letters.slice(0, 2)])]
      .filter((letters) => letters.length > 1 && letters.length < 8)
      .map((letters) => `#${letters}`),
  ];
}
