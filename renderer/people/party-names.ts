/** Finds out whether a name that is about to become a new party is already in the firm's directory. */

export type NameMatch = { score: number; matchType: "exact" | "alias" | "fuzzy" };
export type NamedParty = { name: string; aliases?: readonly string[] };

export const MIN_TOKEN_LEN = 2;
export const NEAR_MATCH_THRESHOLD = 0.7;
const MOST_OFFERED = 4;

const COMBINING_MARKS = /[\u0300-\u036f]/g;
const SUFFIXES = /\b(?:jr|sr|i|ii|iii|iv|esq|esquire|md|phd|jd|cpa)\b\.?/g;
const SEPARATORS = /[.,/#!$%^&*;:{}=\-_`~()'"]/g;

type DirectoryParty = NamedParty & { benchmark?: boolean; mergedInto?: unknown; deletedAt?: number };

/** The first parties that may be the same one under another spelling, in the directory's order. */
export function nearMatches<Party extends DirectoryParty>(typed: string, directory: readonly Party[]): Party[] {
  const isNear = (party: Party) => compareNameToParty(typed, party).score >= NEAR_MATCH_THRESHOLD;
  // A closed party counts: without it, a returning client would get a second record.
  const current = directory.filter((party) => !party.benchmark && !party.mergedInto && !party.deletedAt);
  return current.filter(isNear).slice(0, MOST_OFFERED);
}

/** The best match among the party's name and its aliases; on equal scores the name wins. */
export function compareNameToParty(typed: string, { name, aliases = [] }: NamedParty): NameMatch {
  let best = compareNames(typed, name);
  for (const alias of aliases) {
    const match = compareNames(typed, alias, { isAliasSource: true });
    if (match.score > best.score) best = match;
  }
  return best;
}

export function compareNames(a: string, b: string, { isAliasSource = false } = {}): NameMatch {
  const [first, second] = [normalizeName(a), normalizeName(b)];
  if (!first || !second) return { score: 0, matchType: "fuzzy" };
  if (first === second) return { score: 1, matchType: isAliasSource ? "alias" : "exact" };
  const score = Math.max(levSimilarity(first, second), tokenOverlap(tokenize(first), tokenize(second)));
  return { score, matchType: isAliasSource ? "alias" : "fuzzy" };
}

/** Without accents, case, titles and punctuation. */
export function normalizeName(name: string): string {
  const plain = name.normalize("NFKD").replace(COMBINING_MARKS, "").toLowerCase();
  // Titles first, because the full stop behind one goes with it.
  return plain.replace(SUFFIXES, "").replace(SEPARATORS, " ").replace(/\s+/g, " ").trim();
}

export const tokenize = (normalized: string): string[] =>
  normalized.split(" ").filter((token) => token.length >= MIN_TOKEN_LEN);

/** The share of words that both names have, whatever their order. */
export function tokenOverlap(a: readonly string[], b: readonly string[]): number {
  const [first, second] = [new Set(a), new Set(b)];
  if (first.size === 0 || second.size === 0) return 0;
  const shared = [...first].filter((token) => second.has(token)).length;
  return shared / (first.size + second.size - shared);
}

/** From 0 for nothing in common to 1 for the same text. */
export function levSimilarity(a: string, b: string): number {
  const longer = Math.max(a.length, b.length);
  return longer === 0 ? 1 : 1 - levenshtein(a, b) / longer;
}

/** How many characters have to be put in, taken out or changed to turn one text into the other. */
function levenshtein(a: string, b: string): number {
  let above = Array.from({ length: b.length + 1 }, (_, place) => place);
  for (let row = 1; row <= a.length; row++) {
    const current = [row];
    for (let column = 1; column <= b.length; column++) {
      const changed = (above[column - 1] ?? 0) + (a[row - 1] === b[column - 1] ? 0 : 1);
      current.push(Math.min(changed, (above[column] ?? 0) + 1, (current[column - 1] ?? 0) + 1));
    }
    above = current;
  }
  return above[b.length] ?? 0;
}
