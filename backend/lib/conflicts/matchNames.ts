/**
 * Finds names in a conflict check as a careful clerk would: under another spelling, a married name, a trade name,
 * without the "Inc." or the initial. Somebody too many costs a look; somebody missed is a conflict of interest.
 */
import { levenshtein } from "../../../shared/similar-names";
import { type Name, readNames } from "./nameParts";
import { COMMON, EVERYDAY, FILLERS, FIRST_NAMES, NICKNAMES, SMALL_WORDS, TRADES } from "./nameWords";

export type NameHit = { score: number; matchType: "exact" | "alias" | "fuzzy" };
type Company = NonNullable<Name["company"]>;
type Party = { name: string; aliases?: readonly string[]; legalName?: string };

/** How sure it is that two names mean the same. */
const SCORE = { same: 1, spelling: 0.95, part: 0.85, relative: 0.8, maybe: 0.75 } as const;

/** Not merely somebody with the same family name, or of the same house. */
export const isSurelySame = ({ score }: { score: number }): boolean => score >= SCORE.spelling;

/** Returns a function that looks for one name in party after party. */
export function createConflictMatcher(asked: string): (party: Party) => NameHit | undefined {
  const names = readNames(asked);
  return (party) => {
    let best: NameHit | undefined;
    let known = namesOfParty.get(party);
    if (!known) {
      known = [party.name, ...(party.aliases ?? []), ...(party.legalName ? [party.legalName] : [])].map(readNames);
      namesOfParty.set(party, known);
    }
    for (const [place, read] of known.entries()) {
      for (const name of read) {
        const score = Math.max(...names.map((own) => compare(own, name)), 0);
        if (score <= (best?.score ?? 0)) continue;
        // Whoever is found by another name of theirs was found by an alias, also when it stands behind a "d/b/a".
        const isOwnName = place === 0 && name.isMain;
        best = { score, matchType: isOwnName ? (score === 1 ? "exact" : "fuzzy") : "alias" };
      }
      if (best?.score === 1) break;
    }
    return best;
  };
}

/**
 * Returns a function that finds a known person or organisation in a text, however the text writes them, and answers
 * with the words that name them: "Ms. Reyes" in "what did Ms. Reyes say" for Elena A. Reyes.
 */
export function createNameFinder(text: string): (party: Party) => string | undefined {
  const words = [...text.matchAll(/[\p{L}\p{N}]+(?:['’](?!s\b)[\p{L}\p{N}]+)*/gu)];
  const places = words.flatMap((first, at) =>
    words.slice(at, at + LONGEST_NAME).flatMap((last, more) => {
      if ([first, last].some(([word]) => SMALL_WORDS.has(word.toLowerCase()))) return [];
      const part = text.slice(first.index, last.index + last[0].length);
      if (more === 0 && !isNameAlone(part)) return [];
      return [{ part, match: createConflictMatcher(part) }];
    }),
  );
  return (party) => {
    let best: { part: string; score: number } | undefined;
    for (const { part, match } of places) {
      const score = match(party)?.score ?? 0;
      if (score === 0) continue;
      const isBetter = !best || score > best.score || (score === best.score && part.length > best.part.length);
      if (isBetter) best = { part, score };
    }
    return best?.part;
  };
}

const LONGEST_NAME = 8;

/** A single small word may be a name typed in haste, but "long" is seldom Ms. Long, nor "harbor" Harbor Supply, Inc. */
function isNameAlone(word: string): boolean {
  const small = word.toLowerCase();
  return FILLERS.has(small) ? word === word.toUpperCase() : word !== small || !EVERYDAY.has(word);
}

/** A check asks for many names, and reading a large firm's directory takes longer than comparing it. */
const namesOfParty = new WeakMap<Party, Name[][]>();

/** Whether a name says itself that it is a company's: "Kern Delta Land Company". */
export const isCompanyName = (name: string): boolean => readNames(name).some(({ company }) => company?.hasForm);

const compare = (a: Name, b: Name): number => {
  const score = a.plain === b.plain ? SCORE.same : Math.max(compareCompanies(a, b), comparePersons(a, b));
  return a.isPart || b.isPart ? Math.min(score, SCORE.part) : score;
};

// Comparing companies

function compareCompanies({ company: a }: Name, { company: b }: Name): number {
  if (!a || !b) return 0;
  if (a.joined === b.joined) return SCORE.spelling;
  const [few, many] = (a.words.length - b.words.length || a.joined.length - b.joined.length) <= 0 ? [a, b] : [b, a];
  const isHouse = few.words.length === 1 && many.words.length === 2 && many.hasForm;
  if (isHouse && few.house === many.house && isTelling(few.words)) return SCORE.relative;
  const isSameLength = few.words.length === many.words.length;
  if (isSameLength && few.words.every((word, place) => isSlip(word, many.words[place] ?? ""))) return SCORE.part;
  // Lists that put the family name first often leave out the comma.
  const isTurned = isSameLength && few.joined.length === many.joined.length && inOrder(few) === inOrder(many);
  if (isTurned && !few.words.every((word) => FIRST_NAMES.has(word))) return SCORE.maybe;
  if (isShortFor(few, many)) return SCORE.maybe;

  const hasForm = a.hasForm || b.hasForm;
  const covered = wordsCovered(few.joined, many.words);
  if (covered > 0) {
    const rest = many.words.slice(covered);
    // "Harlow Freight" and "Harlow Freight Lines"; a single word says enough only about a company.
    const isCompany = few.words.length > 1 || covered > 1 || hasForm || rest.every((word) => TRADES.has(word));
    return isCompany && isTelling(many.words.slice(0, covered)) ? SCORE.relative : 0;
  }
  const differs = few.words.findIndex((word, place) => word !== many.words[place]);
  const shared = few.words.slice(0, differs);
  // "Kern Delta Farming" and "Kern Delta Land" may well belong together.
  return hasForm && shared.length > 1 && isTelling(shared) ? SCORE.maybe : 0;
}

const inOrder = ({ words }: Company) => words.toSorted().join(" ");

/** "P&G" for "Procter & Gamble", "GE Capital" for "General Electric Capital"; "JS" says too little about John Smith. */
function isShortFor(short: Company, long: Company): boolean {
  const [letters = "", ...rest] = short.words;
  if (letters.length < 2 || long.words.length <= short.words.length) return false;
  if (rest.length > 0) {
    const spelled = long.words.length - rest.length;
    return (
      letters.length === spelled &&
      !COMMON.has(letters) &&
      long.words.every((word, place) => (place < spelled ? word[0] === letters[place] : word === rest[place - spelled]))
    );
  }
  return letters.length > (long.hasForm || long.isJoint ? 1 : 2) && long.initials.includes(letters);
}

const isTelling = (words: readonly string[]) => words.some((word) => word.length > 2 && !COMMON.has(word));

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

/** A letter too many, missing, wrong or in the wrong place, unless that makes it somebody else's name. */
const isSlip = (a: string, b: string): boolean => a === b || (isNearly(a, b) && !areDifferentPeople(a, b));

function isNearly(a: string, b: string): boolean {
  const length = Math.min(a.length, b.length);
  if (length < 4 || a[0] !== b[0] || Math.abs(a.length - b.length) > 2) return false;
  const distance = levenshtein(a, b);
  const isSwapped = distance === 2 && a.length === b.length && [...a].sort().join() === [...b].sort().join();
  return distance <= (length >= 9 ? 2 : 1) || isSwapped;
}

/** Names that one person may go by, by each of them. */
const OTHER_NAMES = new Map<string, Set<string>>();
for (const names of NICKNAMES) {
  for (const name of names) OTHER_NAMES.set(name, new Set([...(OTHER_NAMES.get(name) ?? []), ...names]));
}
const areNicknames = (a: string, b: string) => OTHER_NAMES.get(a)?.has(b) === true;
/** Marty is not a slip of Mary. */
const areDifferentPeople = (a: string, b: string) => FIRST_NAMES.has(a) && FIRST_NAMES.has(b) && !areNicknames(a, b);

// Comparing persons

function comparePersons({ person: a }: Name, { person: b }: Name): number {
  if (!a || !b) return 0;
  const [first, second] = [a.given[0], b.given[0]];
  // "Ms. Reyes" may be any of them.
  if (!first || !second) return a.family === b.family && a.family.length > 2 ? SCORE.maybe : 0;
  // "Li Xiaoming" and "Xiao-Ming Li": which of them is the family's depends on who filled in the form.
  // Jean Paul and Paul Jean are two people.
  if (a.family === b.given.join("") && b.family === a.given.join("")) {
    return FIRST_NAMES.has(a.family) && FIRST_NAMES.has(b.family) ? 0 : SCORE.maybe;
  }
  const given = compareGiven(a.given, b.given);
  const family = compareFamilies(a, b);
  if (!given || !family) return 0;
  const score = Math.min(given, family);
  // A father is not his son, but their papers are mixed up often enough.
  return a.generation === b.generation ? score : Math.min(score, SCORE.relative);
}

function compareFamilies(a: NonNullable<Name["person"]>, b: NonNullable<Name["person"]>): number {
  if (a.family === b.family) return SCORE.spelling;
  if (a.pieces.some((piece) => b.pieces.includes(piece))) return SCORE.part;
  // "O Brien" is O'Brien, though the O may be an initial as well.
  const hasLooseO = (one: typeof a, other: typeof b) => one.given.at(-1) === "o" && other.family === `o${one.family}`;
  if (hasLooseO(a, b) || hasLooseO(b, a)) return SCORE.spelling;
  // A maiden name often stays on as a middle name.
  const keeps = (one: typeof a, other: typeof b) =>
    one.given.slice(1).some((word) => word.length > 2 && other.pieces.includes(word));
  if (keeps(a, b) || keeps(b, a)) return SCORE.relative;
  return isNearly(a.family, b.family) || withoutUmlauts(a.family) === withoutUmlauts(b.family) ? SCORE.part : 0;
}

/** Müller is filed as Mueller by some and as Muller by others. */
const withoutUmlauts = (word: string) => word.replace(/([aou])e/g, "$1").replace(/aa/g, "a");

function compareGiven(a: readonly string[], b: readonly string[]): number {
  const [first = "", ...middle] = a;
  const [second = "", ...others] = b;
  const same = compareFirst(first, second);
  if (same) {
    const [one, other] = [middle[0], others[0]];
    return one && other && !compareFirst(one, other) ? Math.min(same, SCORE.maybe) : same;
  }
  // Frances Ann is hardly anybody else than Francis Ann.
  if (middle[0] && middle[0].length > 1 && middle[0] === others[0] && isNearly(first, second)) return SCORE.maybe;
  // "J. Robert Oppenheimer" goes by Robert.
  const goesByMiddle = (next: string | undefined, name: string) => next === name && name.length > 2;
  return goesByMiddle(middle[0], second) || goesByMiddle(others[0], first) ? SCORE.relative : 0;
}

function compareFirst(a: string, b: string): number {
  if (a === b) return SCORE.spelling;
  if (a.length === 1 || b.length === 1) return a[0] === b[0] ? SCORE.relative : 0;
  if (areNicknames(a, b)) return SCORE.part;
  return isSlip(a, b) || withoutUmlauts(a) === withoutUmlauts(b) ? SCORE.part : 0;
}
