/** How names of persons and organisations are compared, so that one of them doesn't become two records. */

const MIN_TOKEN_LEN = 2;
export const NEAR_MATCH_THRESHOLD = 0.7;

type NameMatch = { score: number; matchType: "exact" | "alias" | "fuzzy" };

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

const tokenize = (normalized: string): string[] =>
  normalized.split(" ").filter((token) => token.length >= MIN_TOKEN_LEN);

function tokenOverlap(a: readonly string[], b: readonly string[]): number {
  if (a.length === 0 || b.length === 0) return 0;
  const [first, second] = [new Set(a), new Set(b)];
  const shared = [...first].filter((token) => second.has(token)).length;
  return shared / (first.size + second.size - shared);
}

function levSimilarity(a: string, b: string): number {
  const length = Math.max(a.length, b.length);
  return length === 0 ? 1 : 1 - levenshtein(a, b) / length;
}

export type PreparedName = { text: string; tokens: string[]; letters: number };
const prepare = (name: string): PreparedName => {
  const text = normalizeName(name);
  let letters = 0;
  for (let place = 0; place < text.length; place++) letters |= 1 << (text.charCodeAt(place) & 31);
  return { text, tokens: tokenize(text), letters };
};
const preparedNames = new WeakMap<object, PreparedName[]>();

type Named = { name: string; aliases?: readonly string[] };

/** Reads a party's names once; whoever has a moment before somebody types can do it for a whole directory. */
export function prepareNames(party: Named): PreparedName[] {
  const known = preparedNames.get(party);
  if (known) return known;
  const names = [party.name, ...(party.aliases ?? [])].map(prepare);
  preparedNames.set(party, names);
  return names;
}

/**
 * Scores many parties against one name, as `compareNameToParty` does, but fast enough for every letter that is typed
 * in a firm with tens of thousands of people: whoever can't reach `least` gets 0 without a closer look.
 */
export function createNameMatcher(name: string, least: number) {
  const typed = prepare(name);
  const tokens = new Set(typed.tokens);
  return (names: readonly PreparedName[]): number => {
    if (!typed.text) return 0;
    let best = 0;
    for (const own of names) {
      if (!own.text) continue;
      if (own.text === typed.text) return 1;
      const longest = Math.max(own.text.length, typed.text.length);
      // A hair more than the limit, so that a score of exactly `least` is not lost to rounding.
      const mostChanges = (1 - least) * longest + 1e-9;
      if (leastChanges(own, typed) <= mostChanges) best = Math.max(best, levSimilarity(own.text, typed.text));
      if (own.tokens.some((token) => tokens.has(token))) {
        best = Math.max(best, tokenOverlap(own.tokens, typed.tokens));
      }
    }
    return best >= least ? best : 0;
  };
}

/** So many changes it takes at least: for the length, and for letters that only one of the two has. */
function leastChanges(a: PreparedName, b: PreparedName): number {
  const missing = Math.max(countBits(a.letters & ~b.letters), countBits(b.letters & ~a.letters));
  return Math.max(missing, Math.abs(a.text.length - b.text.length));
}

function countBits(bits: number): number {
  const pairs = bits - ((bits >>> 1) & 0x55555555);
  const fours = (pairs & 0x33333333) + ((pairs >>> 2) & 0x33333333);
  return (((fours + (fours >>> 4)) & 0x0f0f0f0f) * 0x01010101) >>> 24;
}

/** The least number of single-character changes that make one text the other. */
export function levenshtein(a: string, b: string): number {
  const row = Uint16Array.from({ length: b.length + 1 }, (_, index) => index);
  for (let i = 1; i <= a.length; i++) {
    let diagonal = i - 1;
    row[0] = i;
    for (let j = 1; j <= b.length; j++) {
      const above = row[j] ?? 0;
      const change = diagonal + (a.charCodeAt(i - 1) === b.charCodeAt(j - 1) ? 0 : 1);
      row[j] = Math.min(above + 1, (row[j - 1] ?? 0) + 1, change);
      diagonal = above;
    }
  }
  return row[b.length] ?? 0;
}
