/** Whether two names of persons may mean one: first names in their short forms, family names as clerks write them. */
import { ASIAN_FAMILIES, COMMONEST, FAMILY_SPELLINGS, ORDINARY_FAMILIES } from "./familyNames";
import { FIRST_NAMES } from "./firstNames";
import type { Person } from "./nameParts";
import { NICKNAMES } from "./nicknames";
import { SCORE } from "./scores";
import { bonesOf, isSlipOf, isSlipOfFirst, soundAlike, soundOf } from "./spelling";

export function comparePersons(a: readonly Person[], b: readonly Person[]): number {
  let best = 0;
  for (const one of a) {
    for (const other of b) {
      // "Nguyen Thi Hoa" and "Nguyen Thi Lan" share more than a first name.
      const areLong = one.given.length > 1 && other.given.length > 1;
      const areTurned = one.isTurned && other.isTurned;
      if (areTurned && areLong && !(one.isCalled && other.isCalled)) continue;
      // Nor do Ji-hoon Park and Ji-min Park share a family name.
      if (areTurned && !isSameFamily(one.family, other.family)) continue;
      const score = compareReadings(one, other);
      // "Li Xiaoming" and "Xiao-Ming Li": which of them is the family's depends on who filled in the form.
      best = Math.max(best, one.isTurned || other.isTurned ? Math.min(score, SCORE.maybe) : score);
    }
  }
  return best;
}

function compareReadings(a: Person, b: Person): number {
  // "Ms. Reyes" may be any of them.
  if (!a.given[0] || !b.given[0]) {
    const isFamily = (!a.isTurned && !b.isTurned) || IN_ASIA.has(a.family);
    return isFamily && a.family.length > 1 && soundAlike(a.family, b.family) ? SCORE.maybe : 0;
  }
  const family = compareFamilies(a, b);
  const given = family && compareGiven(a, b);
  const score = Math.min(given, family);
  // A father is not his son, but their papers are mixed up often enough.
  return a.generation === b.generation ? score : Math.min(score, SCORE.relative);
}

// Family names

function compareFamilies(a: Person, b: Person): number {
  if (a.family === b.family) return SCORE.spelling;
  if (a.pieces.some((piece) => b.pieces.includes(piece))) return SCORE.part;
  // "O Brien" is O'Brien, though the O may be an initial as well.
  const hasLooseO = (one: Person, other: Person) => one.given.at(-1) === "o" && other.family === `o${one.family}`;
  if (hasLooseO(a, b) || hasLooseO(b, a)) return SCORE.spelling;
  // A maiden name often stays on as a middle name.
  const keeps = (one: Person, other: Person) =>
    !one.isTurned &&
    !other.isTurned &&
    one.given.slice(1).some((word) => word.length > 2 && other.pieces.includes(word));
  if (keeps(a, b) || keeps(b, a)) return SCORE.relative;
  const isPiece = a.pieces.some((piece) => b.pieces.some((other) => isSameFamily(piece, other)));
  if (isPiece || isSameFamily(a.family, b.family)) return SCORE.part;
  return hasOtherFirst(a.family, b.family) ? SCORE.maybe : 0;
}

function isSameFamily(a: string, b: string): boolean {
  if (shareLine(OTHER_SPELLINGS, a, b) || withoutUmlauts(a) === withoutUmlauts(b)) return true;
  const [one, other] = [bareFamily(a), bareFamily(b)];
  if (soundAlike(one, other) || shareLine(OTHER_SPELLINGS, one, other)) return true;
  if (ORDINARY_FAMILIES.has(a) && ORDINARY_FAMILIES.has(b)) return Math.min(a.length, b.length) > 6 && isSlipOf(a, b);
  const bones = bonesOf(a);
  return isSlipOf(a, b) || (bones.length > 2 && bones === bonesOf(b) && Math.abs(a.length - b.length) < 3);
}

/** Clarke is Clark, Chatzis is Hatzis, Zhuravlev Juravlev, and O'Donoghue Donohue. */
const bareFamily = (word: string) => bareBeginning(word).replace(/(?<=..[^aeiou])e$/, "");

/** Without what offices of different countries write differently. */
export const bareBeginning = (word: string): string =>
  word.length > 5
    ? word.replace(/^(?:(?:ch|kh|h)(?=[aeiou])|(?:zh|dj|j|y|i)(?=u)|o(?=[bcdfghkmnrst][hr]?[aeiou]))/, "")
    : word;

/** Müller is filed as Mueller by some and as Muller by others. */
const withoutUmlauts = (word: string) => word.replace(/([aou])e/g, "$1").replace(/aa/g, "a");

// First names

function compareGiven({ given: a, family }: Person, { given: b }: Person): number {
  const [first = "", ...middle] = a;
  const [second = "", ...others] = b;
  // "Mary Ann" and "Maryann"
  const [whole, also] = [a.join(""), b.join("")];
  if (a.length !== b.length && soundAlike(whole, also)) return SCORE.spelling;
  if (a.length !== b.length && isSlipOf(whole, also)) return SCORE.part;
  if (IN_ASIA.has(family) && !FIRST_NAMES.has(first) && !FIRST_NAMES.has(second) && areSameInAsia(a, b)) {
    return SCORE.maybe;
  }
  const same = compareFirst(first, second);
  // "Ji-hoon" and "Ji-min" share half a name.
  const isHalf = IN_ASIA.has(family) && !FIRST_NAMES.has(first) && !areSameSyllables(middle[0], others[0]);
  if (same) return isHalf || areOthers(middle, others) ? 0 : same;
  // Frances Ann is hardly anybody else than Francis Ann.
  if (middle[0] && middle[0].length > 1 && middle[0] === others[0] && isSlipOf(first, second)) return SCORE.maybe;
  // "J. Robert Oppenheimer" goes by Robert; of all the Smiths with a middle name, that says nothing.
  const goesByMiddle = ([own = "", ...more]: readonly string[], name: string) =>
    name.length > 1 &&
    (own.length === 1 || OFTEN_LEFT_OUT.has(own) || !COMMONEST.has(family)) &&
    more.some((next) => next.length > 2 && compareFirst(next, name) > 0);
  const isOther = (others.length === 0 && goesByMiddle(a, second)) || (middle.length === 0 && goesByMiddle(b, first));
  return isOther ? SCORE.relative : 0;
}

/** Thousands of one family begin so, and go by the next name: María Guadalupe, José Luis, Mohammad Reza. */
const OFTEN_LEFT_OUT = new Set("maria jose mohammad mohammed muhammad mohamed".split(" "));

/** "Tse-tung" is Zedong, and "Lan Anh" may be Thi Lan Anh. */
function areSameInAsia(a: readonly string[], b: readonly string[]): boolean {
  const [whole, also] = [a.join(""), b.join("")];
  const bones = bonesOf(whole);
  if (bones.length > 2 && bones === bonesOf(also)) return true;
  const plain = (name: string) => soundOf(name).replace(/[bdgʒ]/g, (letter) => VOICELESS[letter] ?? letter);
  const [few, many] = a.length < b.length ? [a, b] : [b, a];
  return plain(whole) === plain(also) || (few.length > 1 && few.every((name) => many.includes(name)));
}
/** "Hyun" is Hyeon, and "Ling" Lin. */
function areSameSyllables(a = "", b = ""): boolean {
  if (a.length < 2 || b.length < 2) return true;
  const [one, other] = [bonesOf(a), bonesOf(b)];
  return one === other || (one !== "" && other !== "" && (one.startsWith(other) || other.startsWith(one)));
}

const VOICELESS: Record<string, string> = { b: "p", d: "t", g: "k", ʒ: "ʃ" };

/** "John A." and "John B." are two people; a word that is no first name may be a maiden name. */
function areOthers(middle: readonly string[], others: readonly string[]): boolean {
  if (middle.length === 0 || others.length === 0) return false;
  // Between the same first and family name, "Maire" is a slip of Marie sooner than somebody else.
  const isSame = (name: string, other: string) => compareFirst(name, other) > 0 || isSlipOf(name, other);
  if (middle.some((name) => others.some((other) => isSame(name, other)))) return false;
  return [...middle, ...others].every((name) => name.length === 1 || FIRST_NAMES.has(name));
}

function compareFirst(a: string, b: string): number {
  if (a === b) return SCORE.spelling;
  if (a.length === 1 || b.length === 1) return a[0] === b[0] ? SCORE.relative : 0;
  if (areNicknames(a, b) || soundAlike(a, b) || withoutGlides(a) === withoutGlides(b)) return SCORE.part;
  if (areDifferentPeople(a, b))
    return isShortened(a, b) && /(?:ie|y)$/.test(a.length < b.length ? a : b) ? SCORE.maybe : 0;
  if (isSlipOf(a, b) || isShortened(a, b) || withoutUmlauts(a) === withoutUmlauts(b)) return SCORE.part;
  return hasOtherFirst(a, b) || isEnd(a, b) ? SCORE.maybe : 0;
}

const hasOtherFirst = (a: string, b: string) => isSlipOfFirst(a, b) && !areTwoFamilies(a, b);

/** "Emeka" for Chukwuemeka. */
function isEnd(a: string, b: string): boolean {
  const [short, long] = a.length < b.length ? [a, b] : [b, a];
  return short.length > 3 && long.length - short.length > 2 && long.endsWith(short);
}

/** Jayden is Jaden, and Hailey Hayley. */
const withoutGlides = (name: string) => (name.length > 4 ? name.replace(/(?<=[aeiou])[yi](?=[^aeiouy])/g, "") : name);

/** "Vish" for Vishnu, also where no table has it. */
function isShortened(a: string, b: string): boolean {
  const [short, long] = a.length < b.length ? [a, b] : [b, a];
  // "Freddie" for Frederica
  const stem = short.replace(/(.)\1?(?:ie|ey|y|i)$/, "$1");
  return long.length - short.length > 1 && ((short.length > 2 && long.startsWith(short)) || isStem(stem, long));
}

const isStem = (stem: string, name: string) => stem.length > 3 && name.startsWith(stem);

/** For each name, the lines of the table in which it stands. */
type Lines = ReadonlyMap<string, ReadonlySet<readonly string[]>>;

function linesByName(table: readonly (readonly string[])[]): Lines {
  const lines = new Map<string, Set<readonly string[]>>();
  for (const line of table) for (const name of line) lines.set(name, (lines.get(name) ?? new Set()).add(line));
  return lines;
}
const OTHER_NAMES = linesByName(NICKNAMES);
const OTHER_SPELLINGS = linesByName([...ASIAN_FAMILIES, ...FAMILY_SPELLINGS]);
const IN_ASIA = new Set(ASIAN_FAMILIES.flat());

/** The first name of each line that holds the family name: lines that two names share. */
export const spellingsOf = (family: string): string[] =>
  [...(OTHER_SPELLINGS.get(family) ?? [])].flatMap((line) => line[0] ?? []);

function shareLine(lines: Lines, a: string, b: string): boolean {
  const others = lines.get(b);
  return others !== undefined && [...(lines.get(a) ?? [])].some((line) => others.has(line));
}

const areNicknames = (a: string, b: string) => shareLine(OTHER_NAMES, a, b);

/** Nor is Hall a slip of Hill. */
export const areTwoFamilies = (a: string, b: string): boolean =>
  ORDINARY_FAMILIES.has(a) && ORDINARY_FAMILIES.has(b) && !isSameFamily(a, b);

/** Marty is not a slip of Mary. */
export const areDifferentPeople = (a: string, b: string): boolean =>
  FIRST_NAMES.has(a) && FIRST_NAMES.has(b) && !areNicknames(a, b);
