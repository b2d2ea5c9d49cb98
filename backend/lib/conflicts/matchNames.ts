/**
 * Finds names in a conflict check as a careful clerk would: under another spelling, a married name, a trade name,
 * without the "Inc." or the initial. Somebody too many costs a look; somebody missed is a conflict of interest.
 */
import { compareCompanies } from "./compareCompanies";
import { comparePersons } from "./comparePersons";
import { isFamilyFirm } from "./familyFirms";
import { type Name, readNames } from "./nameParts";
import { COMMON, EVERYDAY, FILLERS, INSTITUTIONS, SMALL_WORDS, TRADES } from "./nameWords";
import { SCORE } from "./scores";

export type NameHit = { score: number; matchType: "exact" | "alias" | "fuzzy" };
type Party = { name: string; aliases?: readonly string[]; legalName?: string };

/** Not merely somebody with the same family name, or of the same house. */
export const isHardlyAnother = ({ score }: { score: number }): boolean => score >= SCORE.part;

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
  const words = [...text.matchAll(/[\p{L}\p{N}]+(?:['’](?![sS]\b)[\p{L}\p{N}]+)*/gu)];
  const places = words.flatMap((first, at) =>
    words.slice(at, at + LONGEST_NAME).flatMap((last, more) => {
      if ([first, last].some(([word]) => SMALL_WORDS.has(word.toLowerCase()))) return [];
      const part = text.slice(first.index, last.index + last[0].length);
      if (/['’]s$|\svs?\.?\s/i.test(part)) return [];
      if (more === 0 && !isNameAlone(part)) return [];
      // "Life insurance" in a question is no Guardian Life Insurance.
      if (more > 0) return [{ part, match: createConflictMatcher(part), least: SCORE.maybe }];
      // "hartwells flour" lacks an apostrophe.
      const owner = /^.{4,}[^s](?=s$)/i.exec(part)?.[0];
      const readings = owner && isNameAlone(owner) ? [part, owner] : [part];
      return readings.map((word) => ({
        part,
        match: createConflictMatcher(word),
        least: isTrade(word.toLowerCase()) ? SCORE.spelling : SCORE.maybe,
      }));
    }),
  );
  return (party) => {
    let best: { part: string; score: number } | undefined;
    for (const { part, match, least } of places) {
      const score = match(party)?.score ?? 0;
      // A "bakery" is Hartwell Bakery no more than any other, but it may be The Bakery, LLC.
      if (score === 0 || score < least) continue;
      const isBetter = !best || score > best.score || (score === best.score && part.length > best.part.length);
      if (isBetter) best = { part, score };
    }
    return best?.part;
  };
}

const LONGEST_NAME = 8;

const isTrade = (word: string) => [TRADES, COMMON, INSTITUTIONS].some((words) => words.has(word));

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
  const companies = a.company && b.company ? compareCompanies(a.company, b.company) : 0;
  const isOwnFirm =
    (a.company && isFamilyFirm(a.company, b.persons)) || (b.company && isFamilyFirm(b.company, a.persons));
  const alike = Math.max(companies, comparePersons(a.persons, b.persons), isOwnFirm ? SCORE.family : 0);
  const score = a.plain === b.plain ? SCORE.same : alike;
  return a.isPart || b.isPart ? Math.min(score, SCORE.part) : score;
};
