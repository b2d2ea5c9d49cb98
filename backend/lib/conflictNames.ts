/**
 * Finds names in a conflict check as a careful clerk would: under another spelling, a married name, a trade name,
 * without the "Inc." or the initial. Somebody too many costs a look; somebody missed is a conflict of interest.
 */
import { levenshtein } from "../../shared/party-names";

export type NameHit = { score: number; matchType: "exact" | "alias" | "fuzzy" };
type Party = { name: string; aliases?: readonly string[]; legalName?: string };

/** How sure it is that two names mean the same. */
const SCORE = { same: 1, spelling: 0.95, part: 0.85, relative: 0.8, maybe: 0.75 } as const;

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

/** A check asks for many names, and reading a large firm's directory takes longer than comparing it. */
const namesOfParty = new WeakMap<Party, Name[][]>();

/** Whether a name says itself that it is a company's: "Kern Delta Land Company". */
export const isCompanyName = (name: string): boolean => readNames(name).some(({ company }) => company.hasForm);

type Name = {
  isMain: boolean;
  /** All words in small letters, for names that are simply the same. */
  plain: string;
  company: { words: string[]; joined: string; hasForm: boolean };
  person: { given: string[]; family: string; pieces: string[]; generation: string } | undefined;
};

const compare = (a: Name, b: Name): number => {
  if (a.plain === b.plain) return a.plain ? SCORE.same : 0;
  return Math.max(compareCompanies(a, b), comparePersons(a, b));
};

// Reading a name

const OTHER_NAME =
  /\s*[,;(]?\s*(?:\b(?:d\s?\/\s?b\s?\/\s?a|dba|doing business as|t\s?\/\s?a|trading as|a\s?\/\s?k\s?\/\s?a|aka|also known as|f\s?\/\s?k\s?\/\s?a|fka|n\s?\/\s?k\s?\/\s?a|formerly known as|formerly|now known as)\b\.?:?)\s*/;
const BORN = /\s*[,(]?\s*\b(?:nee|born|geb)\b\.?\s+/;

const FORMS = new Set(
  (
    "inc incorporated corp corporation co company llc llp lllp lp pllc plc pc pa ltd limited gmbh ag kg sa sas srl spa " +
    "bv nv ab oy as pty pte holding holdings group trust foundation na fsb"
  ).split(" "),
);
const SMALL_WORDS = new Set("the a an and of for in at de del della der den von van la le les el et und y".split(" "));
/** Words that stand in many companies' names: alone they make no two of them kin. */
const COMMON = new Set(
  (
    "first second third united american national general international global state federal city county town new old " +
    "north south east west northern southern eastern western central pacific atlantic bank insurance medical health " +
    "hospital center services service university school department office law us usa"
  ).split(" "),
);
const SHORT_FORMS: Record<string, string> = {
  intl: "international",
  natl: "national",
  mfg: "manufacturing",
  bros: "brothers",
  assn: "association",
  assoc: "associates",
  dept: "department",
  univ: "university",
  ctr: "center",
  centre: "center",
  svcs: "services",
  svc: "service",
  hosp: "hospital",
  mgmt: "management",
  mgt: "management",
  tech: "technologies",
  technology: "technologies",
  ins: "insurance",
  saint: "st",
  props: "properties",
  ent: "enterprises",
};
const TITLES = new Set(
  "mr mrs ms miss mx dr prof professor hon judge justice rev fr sir dame atty attorney".split(" "),
);
const DEGREES = new Set("esq esquire md phd jd cpa dds dvm do rn".split(" "));
const GENERATIONS: Record<string, string> = {
  sr: "1",
  senior: "1",
  i: "1",
  jr: "2",
  junior: "2",
  ii: "2",
  iii: "3",
  iv: "4",
};

const HAS_OTHER_NAME = /[/(]|\b(?:dba|aka|fka|doing|trading|known|formerly|nee|born|geb)\b/;

function readNames(text: string): Name[] {
  const folded = fold(text);
  if (!HAS_OTHER_NAME.test(folded)) return [readName(folded, true)].filter((read) => read !== undefined);
  return folded.split(OTHER_NAME).flatMap((part, place) => {
    const [now = "", born] = part.replace(/[)]\s*$/, "").split(BORN);
    const name = readName(now, place === 0);
    if (!born) return name ? [name] : [];
    // "Anna Jones, née Miller" was Anna Miller.
    const before = readName(`${name?.person?.given.join(" ") ?? ""} ${born}`, false);
    return [name, before].filter((read) => read !== undefined);
  });
}

/** Small letters without marks; what stands for one letter in another alphabet becomes what clerks type for it. */
const fold = (text: string): string =>
  text
    .toLowerCase()
    .replace(/[äöüßæœøåłđð]/g, (letter) => LETTERS[letter] ?? letter)
    .normalize("NFKD")
    .replace(/\p{M}/gu, "")
    .replace(/[’‘ʼ`´]/g, "'")
    .replace(/\s+/g, " ")
    .trim();
const LETTERS: Record<string, string> = Object.fromEntries(
  "ä:ae ö:oe ü:ue ß:ss æ:ae œ:oe ø:oe å:aa ł:l đ:d ð:d".split(" ").map((pair) => pair.split(":")),
);

function readName(text: string, isMain: boolean): Name | undefined {
  const words = wordsOf(text.replaceAll("&", " and "));
  if (words.length === 0) return undefined;
  const company = readCompany(words);
  return { isMain, plain: words.join(" "), company, person: company.hasForm ? undefined : readPerson(text) };
}

const wordsOf = (text: string): string[] =>
  text
    .replace(/'/g, "")
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean);

function readCompany(all: readonly string[]): Name["company"] {
  const spelled = joinLetters(all).map((word) => SHORT_FORMS[word] ?? word);
  const words = spelled.filter((word) => !SMALL_WORDS.has(word));
  const core = [...words];
  while (core.length > 1 && FORMS.has(core.at(-1) ?? "")) core.pop();
  return { words: core, joined: core.join(""), hasForm: core.length < words.length };
}

/** "I.B.M." is one word, and so is "L.L.C.". */
function joinLetters(words: readonly string[]): string[] {
  const joined: string[] = [];
  let letters = "";
  for (const word of [...words, ""]) {
    if (word.length === 1) {
      letters += word;
      continue;
    }
    if (letters) joined.push(letters);
    letters = "";
    if (word) joined.push(word);
  }
  return joined;
}

function readPerson(text: string): Name["person"] {
  const [before = "", after = "", ...more] = text.split(",").map((part) => part.trim());
  const isExtra = (word: string) => DEGREES.has(word) || word in GENERATIONS;
  // "Smith, John" is John Smith, but "John Smith, Jr." is not Jr. John Smith.
  const isTurned = after !== "" && !wordsOf(after).every(isExtra);
  const ordered = isTurned ? [after, before, ...more].join(" ") : text;
  const all = ordered
    .replace(/'/g, "")
    .split(/[^\p{L}\p{N}-]+/u)
    .filter((word) => word && !TITLES.has(word) && !DEGREES.has(word));
  const generation = all.findLast((word, place) => place > 0 && word in GENERATIONS && word !== "i");
  const words = all.filter((word, place) => place === 0 || !(word in GENERATIONS) || word === "i");
  const family = words.at(-1);
  if (!family || words.some((word) => /\d/.test(word))) return undefined;
  const particles = words.slice(1, -1).findIndex((word) => SMALL_WORDS.has(word)) + 1;
  const start = particles > 0 ? particles : words.length - 1;
  const whole = words.slice(start).join(" ");
  return {
    given: words.slice(0, Math.min(start, words.length - 1)).flatMap((word) => word.split("-")),
    family: whole.replace(/[ -]/g, ""),
    pieces: whole.split(/[ -]/).filter((word) => word.length > 1 && !SMALL_WORDS.has(word)),
    generation: generation ? (GENERATIONS[generation] ?? "") : "",
  };
}

// Comparing companies

function compareCompanies({ company: a }: Name, { company: b }: Name): number {
  if (a.joined === b.joined) return SCORE.spelling;
  const [few, many] = a.words.length <= b.words.length ? [a.words, b.words] : [b.words, a.words];
  if (few.length === many.length && few.every((word, place) => isSlip(word, many[place] ?? ""))) return SCORE.part;
  // "County of Kern" is Kern County; and lists that put the family name first often leave out the comma.
  if (few.length > 1 && [...few].sort().join() === [...many].sort().join()) return SCORE.maybe;
  const [only = ""] = few;
  if (few.length === 1 && many.length > 2 && only === many.map((word) => word[0]).join("")) return SCORE.maybe;

  const differs = few.findIndex((word, place) => word !== many[place]);
  const shared = differs < 0 ? few : few.slice(0, differs);
  const isTelling = shared.some((word) => word.length > 2 && !COMMON.has(word));
  // "Harlow Freight" and "Harlow Freight Lines"; a single word says enough only about a company.
  if (differs < 0) return isTelling && (few.length > 1 || a.hasForm || b.hasForm) ? SCORE.relative : 0;
  // "Kern Delta Farming" and "Kern Delta Land" may well belong together.
  return (a.hasForm || b.hasForm) && shared.length > 1 && isTelling ? SCORE.maybe : 0;
}

/** A letter too many, missing, wrong or in the wrong place. */
function isSlip(a: string, b: string): boolean {
  if (a === b) return true;
  const length = Math.min(a.length, b.length);
  if (length < 4 || a[0] !== b[0] || Math.abs(a.length - b.length) > 2) return false;
  const distance = levenshtein(a, b);
  const isSwapped = distance === 2 && a.length === b.length && [...a].sort().join() === [...b].sort().join();
  return distance <= (length >= 9 ? 2 : 1) || isSwapped;
}

// Comparing persons

function comparePersons({ person: a }: Name, { person: b }: Name): number {
  if (!a || !b) return 0;
  const [first, second] = [a.given[0], b.given[0]];
  // "Ms. Reyes" may be any of them.
  if (!first || !second) return a.family === b.family && a.family.length > 2 ? SCORE.maybe : 0;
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
  // A maiden name often stays on as a middle name.
  const keeps = (one: typeof a, other: typeof b) =>
    one.given.slice(1).some((word) => word.length > 2 && other.pieces.includes(word));
  if (keeps(a, b) || keeps(b, a)) return SCORE.relative;
  return isSlip(a.family, b.family) || withoutUmlauts(a.family) === withoutUmlauts(b.family) ? SCORE.part : 0;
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
  // "J. Robert Oppenheimer" goes by Robert.
  const goesByMiddle = (initial: string, next: string | undefined, name: string) =>
    next !== undefined &&
    next.length > 2 &&
    name.length > 2 &&
    (initial.length === 1 || next === name) &&
    next === name;
  return goesByMiddle(first, middle[0], second) || goesByMiddle(second, others[0], first) ? SCORE.relative : 0;
}

function compareFirst(a: string, b: string): number {
  if (a === b) return SCORE.spelling;
  if (a.length === 1 || b.length === 1) return a[0] === b[0] ? SCORE.relative : 0;
  if (NICKNAMES.some((names) => names.includes(a) && names.includes(b))) return SCORE.part;
  return isSlip(a, b) || withoutUmlauts(a) === withoutUmlauts(b) ? SCORE.part : 0;
}

const NICKNAMES = [
  "alexander alex sandy",
  "alexandra alex sandra",
  "andrew andy drew",
  "anthony tony",
  "benjamin ben",
  "catherine katherine kathryn cathy kathy kate katie",
  "charles charlie chuck",
  "christopher chris",
  "christine christina chris tina",
  "daniel dan danny",
  "david dave",
  "deborah debra debbie deb",
  "donald don",
  "edward ed eddie ted",
  "elizabeth liz beth betty eliza lizzie",
  "francis francisco frank",
  "frederick fred",
  "gregory greg",
  "henry hank harry",
  "jacob jake",
  "james jim jimmy jamie",
  "jennifer jen jenny",
  "john jack johnny jon",
  "jonathan jon",
  "joseph joe jose",
  "kenneth ken",
  "lawrence larry",
  "margaret maggie peggy meg marge",
  "matthew matt",
  "michael mike mick",
  "nicholas nick",
  "patricia pat patty trish",
  "patrick pat",
  "peter pete",
  "philip phil",
  "rebecca becky",
  "richard rick dick rich",
  "robert bob rob bobby bert",
  "ronald ron",
  "samuel samantha sam",
  "stephen steven steve",
  "susan sue susie",
  "theodore ted theo",
  "thomas tom tommy",
  "timothy tim",
  "victoria vicky",
  "vincent vince",
  "william bill will billy liam",
].map((names) => names.split(" "));
