/** How names of persons and organisations are compared, so that one of them doesn't become two records. */

export const MIN_TOKEN_LEN = 2;
export const NEAR_MATCH_THRESHOLD = 0.7;

export type NameMatch = { score: number; matchType: "exact" | "alias" | "fuzzy" };

const SUFFIXES = /\b(?:jr|sr|i|ii|iii|iv|esq|esquire|md|phd|jd|cpa)\b\.?/g;
const SEPARATORS = /[.,/#!$%^&*;:{}=\-_`~()'"]/g;

export function compareNameToParty(name: string, party: { name: string; aliases?: readonly string[] }): NameMatch {
  let best = compareNames(name, party.name);
  for (const alias of party.aliases ?? []) {
    const match = compareNames(name, alias, { isAliasSource: true });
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

export function normalizeName(name: string): string {
  return name
    .normalize("NFKD")
    .replace(/[\u0300-\u036f]/g, "")
    .toLowerCase()
    .replace(SUFFIXES, "")
    .replace(SEPARATORS, " ")
    .replace(/\s+/g, " ")
    .trim();
}

export const tokenize = (normalized: string): string[] =>
  normalized.split(" ").filter((token) => token.length >= MIN_TOKEN_LEN);

export function tokenOverlap(a: readonly string[], b: readonly string[]): number {
  if (a.length === 0 || b.length === 0) return 0;
  const [first, second] = [new Set(a), new Set(b)];
  const shared = [...first].filter((token) => second.has(token)).length;
  return shared / (first.size + second.size - shared);
}

export function levSimilarity(a: string, b: string): number {
  const length = Math.max(a.length, b.length);
  return length === 0 ? 1 : 1 - editDistance(a, b) / length;
}

function editDistance(a: string, b: string): number {
  let previous = Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let i = 1; i <= a.length; i++) {
    const row = [i];
    for (let j = 1; j <= b.length; j++) {
      const change = (previous[j - 1] ?? 0) + (a[i - 1] === b[j - 1] ? 0 : 1);
      row.push(Math.min((previous[j] ?? 0) + 1, (row[j - 1] ?? 0) + 1, change));
    }
    previous = row;
  }
  return previous[b.length] ?? 0;
}
