/** Words that the recogniser is told to expect: legal Latin, and the names of the matter. */

const BUILTIN_KEYTERMS = [
  "Tolvo",
  "Tolvo Law",
  "certiorari",
  "voir dire",
  "in limine",
  "res judicata",
  "subpoena duces tecum",
  "mandamus",
  "habeas corpus",
  "Daubert",
  "estoppel",
  "prima facie",
  "pro hac vice",
  "interrogatories",
  "sua sponte",
  "nunc pro tunc",
];
const MAX_TERMS = 50;
const MAX_TOKENS = 400;

export function normalizeKeyterm(raw: string): string | undefined {
  const term = raw
    .replace(/[,;:]+/g, " ")
    .replace(/\s+/g, " ")
    .trim();
  return term.length >= 2 && term.length <= 80 ? term : undefined;
}

/**
 * Each word counts one, and each of the marks `.` `-` `/` `'` `&` one more: "S.D.N.Y." makes 1 + 4
 * = 5.
 */
export const estimateTokens = (term: string): number =>
  term.split(" ").reduce((sum, word) => sum + 1 + (word.match(/[.\-/'&]/g)?.length ?? 0), 0);

/** The list ends at the first term that would not fit. */
export function buildDictationKeyterms(
  terms: (string | undefined)[],
  firmTerms: (string | undefined)[] = [],
): string[] {
  const taken = new Map<string, string>();
  let tokens = 0;
  // The order is the priority: when the list is full, the matter's terms are the first to be lost,
  // then the firm's.
  for (const raw of [...BUILTIN_KEYTERMS, ...firmTerms, ...terms]) {
    const term = normalizeKeyterm(raw ?? "");
    // Skipped before it is counted, so a repeat uses up no tokens. Case is ignored, and the first
    // spelling stays.
    if (!term || taken.has(term.toLowerCase())) continue;
    tokens += estimateTokens(term);
    // The sum already includes this term, so a total of exactly 400 still fits.
    if (taken.size === MAX_TERMS || tokens > MAX_TOKENS) break;
    taken.set(term.toLowerCase(), term);
  }
  return [...taken.values()];
}

export const matterKeyterms = (matter: {
  parties: { name?: string }[];
  matterName?: string;
  court?: string;
}): string[] => buildDictationKeyterms([...matter.parties.map(({ name }) => name), matter.matterName, matter.court]);
