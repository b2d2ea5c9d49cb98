/** Whether two names of companies and offices may mean one: abbreviations, trade names, words left out. */
import { areNamesakes, areOfOneHouse, isNamed, isOrdinary, isOrdinaryBeginning, isState } from "./companiesOfOneHouse";
import { areDifferentPeople, areTwoFamilies } from "./comparePersons";
import { ORDINARY_FAMILIES } from "./familyNames";
import { FIRST_NAMES } from "./firstNames";
import type { Company } from "./nameParts";
import { COMMON, INSTITUTIONS, SPELLED, TRADES, WORKS } from "./nameWords";
import { isOfficeOf } from "./publicBodies";
import { SCORE } from "./scores";
import { isSlipOf, isSmallSlip, soundAlike } from "./spelling";

export function compareCompanies(one: Company, b: Company): number {
  const a = { ...one, words: dividedLike(b.words, one.words) };
  if (a.joined === b.joined || a.whole === b.joined || a.joined === b.whole) return SCORE.spelling;
  if (a.written && (a.written === b.written || toSingle(a.run) === toSingle(b.run))) return SCORE.spelling;
  const [few, many] = (a.words.length - b.words.length || a.joined.length - b.joined.length) <= 0 ? [a, b] : [b, a];
  const isHouse = few.words.length === 1 && many.words.length === 2 && many.hasForm;
  if (isHouse && few.house === many.house && isTelling(few.words)) return SCORE.relative;
  const isSameLength = few.words.length === many.words.length;
  if (isSameLength && areAlike(few, many)) return SCORE.part;
  // Lists that put the family name first often leave out the comma.
  const isTurned = isSameLength && inOrder(few) === inOrder(many);
  if (isTurned && !few.words.every((word) => FIRST_NAMES.has(word))) return SCORE.maybe;
  if (isShortFor(few, many)) return SCORE.maybe;
  if (isOfficeOf(a, b) || isOfficeOf(b, a)) return SCORE.maybe;

  const isBusiness = a.hasForm || b.hasForm || many.words.some(isOfBusiness);
  const words = spelledLike(many, few, isBusiness);
  // "Tillman Hardware" is Tillman's Hardware Store.
  const owned = words.length > 1 ? words.map(toSingle).join("") : "";
  const covered = wordsCovered(words.join(""), many.words) || wordsCovered(owned, many.words.map(toSingle));
  if (covered > 0) return scoreOfBeginning(few, many, covered);
  if (isBusiness && leavesOut(few, many)) return SCORE.relative;
  if ((isBusiness || words.some(isNumber)) && isWithinOther(words, many.words)) return SCORE.maybe;
  return scoreOfSharedBeginning(few, many, words, isBusiness);
}

/** Whether each word of one is a spelling, slip or short form of the word in the same place of the other. */
const areAlike = (few: Company, many: Company): boolean =>
  few.words.every((word, place) => {
    const other = many.words[place] ?? "";
    if (areTwoFamilies(word, other)) return false;
    return (
      isSlip(word, other) ||
      isCompass(word, other) ||
      (place === 0 && few.words.length > 2 && isInitial(word, other)) ||
      SHARED_FORMS.some((words) => words.has(word) && words.has(other)) ||
      (place > 0 && (few.hasForm || many.hasForm) && stemOf(word) === stemOf(other)) ||
      ((place > 0 || few.words.length > 2) && !isNumber(word) && isCut(word, other))
    );
  });

/** The words of the shorter name in the spelling of the longer one: "Muller" is short for Müller Bau GmbH, too. */
function spelledLike(many: Company, few: Company, isBusiness: boolean): string[] {
  const mayBePerson = FIRST_NAMES.has(few.words[0] ?? "");
  return few.words.map((word, place) => {
    const other = many.words[place] ?? "";
    // No family is cut short: neither David Harris nor James Ward stands behind a Harrison's or a Wardlow's company.
    const mayBeCut = isBusiness && place > 0 && !isNumber(word) && (!mayBePerson || isOfBusiness(other));
    if (few.words.length > 1 && (toSingle(word) === toSingle(other) || isCompass(word, other))) return other;
    return mayBeCut && isCut(word, other) ? other : spelledAs(other, word);
  });
}

/** For a name that makes up the first words of the other: "Harlow Freight" and "Harlow Freight Lines". */
function scoreOfBeginning(few: Company, many: Company, covered: number): number {
  if (!few.hasForm && isState(few.words)) return 0;
  const beginning = many.words.slice(0, covered);
  // A single word says enough only about a company.
  // "Delta" may be short for Delta Air Lines, "Delta Holdings LLC" is whole.
  const isShort = !few.hasForm || !isOrdinaryBeginning(few.words);
  const isCompany =
    few.words.length > 1 ||
    covered > 1 ||
    ((few.hasForm || many.hasForm) && isShort) ||
    many.words.slice(covered).every((word) => TRADES.has(word));
  const isSpelled = few.words.length > 1 || soundAlike(few.joined, beginning.join(""));
  if (isCompany && isSpelled) return isTelling(beginning) ? SCORE.relative : 0;
  // "Thornquist" for Thornquist Aggregates
  return few.joined.length > 4 && !isOrdinary(few.joined) ? SCORE.ending : 0;
}

/** For names that begin alike and go on differently. `words`: those of `few` in the spelling of `many`. */
function scoreOfSharedBeginning(few: Company, many: Company, words: readonly string[], isBusiness: boolean): number {
  const differs = words.findIndex((word, place) => word !== many.words[place]);
  const shared = words.slice(0, differs);
  // "Kern Delta Farming" and "Kern Delta Land" may well belong together.
  // "St. Aldric School" and "St. Aldric Parish School"
  const isSameKind = few.words.at(-1) === many.words.at(-1) && INSTITUTIONS.has(few.words.at(-1) ?? "");
  const isShared = shared.length > 1 && isTelling(shared) && !isOrdinaryBeginning(shared);
  if ((few.hasForm || many.hasForm || isSameKind) && isShared) return SCORE.maybe;
  if (areOfOneHouse(words, many.words)) return SCORE.maybe;
  if (endsWithName(many, few)) return SCORE.ending;
  const rest = [...few.words.slice(shared.length), ...many.words.slice(shared.length)];
  return isBusiness && areNamesakes(shared, rest) && areNamesakes(few.words.slice(0, shared.length), rest)
    ? SCORE.family
    : 0;
}

/** "Robert Castellano Roofing" for "Castellano Roofing LLC"; a James Smith isn't every Robert James Smith. */
function endsWithName({ words }: Company, { words: end, hasForm, isJoint }: Company): boolean {
  const kinds = [COMMON, TRADES, INSTITUTIONS, ...(end.every(isOrdinary) ? [] : [WORKS])];
  const isBusiness = hasForm || isJoint || end.some((word) => isNumber(word) || kinds.some((set) => set.has(word)));
  return end.length > 1 && isBusiness && isTelling(end) && words.slice(-end.length).join(" ") === end.join(" ");
}

const inOrder = ({ words }: Company) => words.map(toSingle).sort().join(" ");

/** "P&G" for "Procter & Gamble", "GE Capital" for "General Electric Capital"; "JS" says too little about John Smith. */
function isShortFor(short: Company, long: Company): boolean {
  const [letters = "", ...rest] = short.words;
  // "Denby ISD" for Denby Independent School District
  const [before, last = ""] = [short.words.slice(0, -1), short.words.at(-1)];
  const behind = long.words.slice(before.length);
  const isSameBeginning = isTelling(before) && before.every((word, place) => word === long.words[place]);
  if (isSameBeginning && last.length > 1 && last === behind.map((word) => word[0]).join("")) return true;
  if (letters.length < 2 || long.words.length <= short.words.length) return false;
  if (rest.length > 0 && letters.length > 2 && rest.every((word) => TRADES.has(word) || COMMON.has(word))) {
    if (long.initials.includes(letters)) return true;
  }
  if (rest.length > 0) {
    const spelled = long.words.length - rest.length;
    return (
      letters.length === spelled &&
      !COMMON.has(letters) &&
      long.words.every((word, place) => (place < spelled ? word[0] === letters[place] : word === rest[place - spelled]))
    );
  }
  if (isBlend(letters, long.words)) return true;
  const isBusiness = long.hasForm || long.isJoint || long.words.some((word) => COMMON.has(word) || TRADES.has(word));
  return letters.length > (isBusiness ? 1 : 2) && long.initials.includes(letters);
}

/** "FedEx" for Federal Express. */
function isBlend(word: string, [first = "", second = "", ...more]: readonly string[]): boolean {
  if (word.length < 4 || more.length > 0) return false;
  return Array.from({ length: word.length - 3 }, (_, at) => at + 2).some(
    (end) => first.startsWith(word.slice(0, end)) && second.startsWith(word.slice(end)),
  );
}

const isTelling = (words: readonly string[]) => words.some((word) => word.length > 2 && !COMMON.has(word));

const toSingle = (word: string) => word.replace(/(?<=.{3})(?:(?<=i)es|s)$/, "").replace(/(?<=.{4})i$/, "y");

/** With the spaces of the other name: "Boat Yard" beside Boatyard, "ProCut" beside Pro-Cut. */
function dividedLike(others: readonly string[], words: readonly string[]): string[] {
  const divided: string[] = [];
  for (let place = 0; place < words.length; place++) {
    const [word = "", next = ""] = words.slice(place, place + 2);
    const at = others.findIndex((other, behind) => behind > 0 && `${others[behind - 1]}${other}` === word);
    if (next && others.includes(word + next)) {
      divided.push(word + next);
      place++;
    } else divided.push(...(at > 0 ? others.slice(at - 1, at + 1) : [word]));
  }
  return divided;
}

/** How many of the words make up the beginning, written as one or as several: "Walmart" and "Wal-Mart Stores". */
function wordsCovered(beginning: string, words: readonly string[]): number {
  let joined = "";
  for (const [place, word] of words.entries()) {
    joined += word;
    if (joined === beginning) return place + 1;
    if (joined.length > beginning.length) break;
  }
  return 0;
}

/** Another spelling, or a slip, unless that makes it somebody else's name. */
const isSlip = (a: string, b: string): boolean =>
  toSingle(a) === toSingle(b) ||
  (!isNumber(a) &&
    !isNumber(b) &&
    (soundAlike(a, b) || (isSlipOf(a, b) && !areTwoWords(a, b))) &&
    !areDifferentPeople(a, b));

/** "Smith Dental" is no slip of Summit Dental, nor "Printing" one of Painting. */
const areTwoWords = (a: string, b: string): boolean =>
  isOrdinary(a) && isOrdinary(b) && !isSmallSlip(a, b) && !(ORDINARY_FAMILIES.has(a) && ORDINARY_FAMILIES.has(b));

/** The word as the other name has it, if it is only another spelling of that, or a slip in a name that few have. */
function spelledAs(other = "", word: string): string {
  const isRare = Math.min(word.length, other.length) > 5 && !isOrdinary(word) && !isOrdinary(other);
  const isSpelling = soundAlike(word, other) || (isRare && isSmallSlip(word, other));
  const isSame = isSpelling && isSlip(word, other) && !areTwoFamilies(word, other);
  return isSame ? other : word;
}

/** "Duxbrook Port" for the Port Authority of Duxbrook. */
const isWithinOther = (words: readonly string[], all: readonly string[]): boolean =>
  // "Mine Workers Local 1440" has a number of its own.
  words.length > 1 &&
  (isNamed(words) || (words.length > 2 && words.some(isNumber))) &&
  words.every((word) => all.some((other) => isSpelledAs(other, word)));

const isSpelledAs = (other: string, word: string): boolean =>
  toSingle(other) === toSingle(word) || spelledAs(other, word) === other;

/** "Smith Builders" is short for Smith & Sons Builders, "Ferro Concrete" for Ferro Ready-Mix Concrete. */
function leavesOut({ words }: Company, { words: all }: Company): boolean {
  const [first = "", ...rest] = words;
  if (rest.length === 0 || isOrdinaryBeginning([first]) || spelledAs(all[0], first) !== all[0]) return false;
  let place = 0;
  return rest.every((word) => {
    place = all.findIndex((other, at) => at > place && isSpelledAs(other, word));
    return place > 0;
  });
}

/** "Assoc." stands for both, and so does "Comm." */
const SHARED_FORMS = [
  ["associates", "association"],
  ["commission", "community", "commercial", "communications"],
].map((words) => new Set(words));

/** "S. Castellano Trucking" for Samuel Castellano Trucking. */
const isInitial = (a: string, b: string): boolean =>
  Math.min(a.length, b.length) === 1 && a[0] === b[0] && FIRST_NAMES.has(a.length > b.length ? a : b);

/** Brewing is done in a brewery, and by brewers. */
const stemOf = (word: string) => word.replace(/(?<=.{4})(?:ing|ery|ers?)$/, "");

/** "S. Pac." for Southern Pacific. */
const isCompass = (a: string, b: string): boolean =>
  Math.min(a.length, b.length) === 1 && a[0] === b[0] && COMPASS.test(a.length > b.length ? a : b);
const COMPASS = /^(?:north|south|east|west)(?:ern)?$/;

const isOfBusiness = (word: string): boolean => [TRADES, INSTITUTIONS, WORKS].some((set) => set.has(word));

/** "Suite 2499 LLC" is not Suite 2498 LLC. */
const isNumber = (word: string) => /\d/.test(word) || NUMBERS.has(word);
const NUMBERS = new Set(Object.values(SPELLED));

/** "Condo" for Condominium, "Apts" for Apartments, "Reg'l" for Regional, "Pt." for Point. */
function isCut(a: string, b: string): boolean {
  const [short, long] = a.length < b.length ? [a.replace(/s$/, ""), b] : [b.replace(/s$/, ""), a];
  if (short.length < 2 || long.length - short.length < 2 || short[0] !== long[0]) return false;
  const isContracted = long.startsWith(short.slice(0, -1)) && long.endsWith(short.slice(-1));
  if (short.length === 2) return isContracted && /^[^aeiou]+$/.test(short);
  return long.startsWith(short) || isContracted || (/^.[^aeiou]+$/.test(short) && isWithin(short, long));
}

function isWithin(letters: string, word: string): boolean {
  let place = 0;
  for (const letter of word) if (letter === letters[place]) place++;
  return place === letters.length;
}
