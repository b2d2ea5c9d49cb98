/** Finds a quotation in a scan that was read with mistakes: a few of its words may differ. */

/** Of shorter quotations too little is left when a word is wrong. */
const MIN_WORDS = 6;
const WRONG_SHARE = 0.12;

type Word = { word: string; start: number; end: number };

/** Words as they are read: one that was parted at the end of a line is whole again. */
function wordsOf(text: string): Word[] {
  return [...text.matchAll(/[\p{L}\p{M}\p{N}]+(?:['’][\p{L}]+|(?:-|\u00AD)\s*\n\s*\p{Ll}[\p{L}\p{M}\p{N}]*)*/gu)].map(
    ({ 0: found, index }) => ({
      word: found.replace(/[^\p{L}\p{M}\p{N}]+/gu, "").toLowerCase(),
      start: index,
      end: index + found.length,
    }),
  );
}

/** The stretch that differs from the quotation by the fewest words, when nearly all stand there in their order. */
export function findNearly(text: string, quote: string): QuotePlace | undefined {
  const wanted = wordsOf(quote).map(({ word }) => word);
  const allowed = wanted.length < MIN_WORDS ? 0 : Math.max(1, Math.floor(wanted.length * WRONG_SHARE));
  if (wanted.length < 2) return undefined;
  const words = wordsOf(text);
  const there = new Set(words.map(({ word }) => word));
  if (wanted.filter((word) => !there.has(word)).length > allowed) return undefined;

  // For each beginning of the quotation: how many words differ when it ends at the word in hand, and where it began.
  const costs = Int32Array.from(wanted, (_, row) => row + 1);
  const starts = new Int32Array(wanted.length);
  let best = { cost: allowed + 1, from: 0, to: 0 };
  for (let place = 0; place < words.length; place++) {
    const word = words[place]?.word;
    let [diagonal, diagonalStart, above, aboveStart] = [0, place, 0, place + 1];
    for (let row = 0; row < wanted.length; row++) {
      const [left = 0, leftStart = 0] = [costs[row], starts[row]];
      let [cost, start] = [diagonal + (wanted[row] === word ? 0 : 1), diagonalStart];
      if (left + 1 < cost) [cost, start] = [left + 1, leftStart];
      if (above + 1 < cost) [cost, start] = [above + 1, aboveStart];
      costs[row] = cost;
      starts[row] = start;
      [diagonal, diagonalStart, above, aboveStart] = [left, leftStart, cost, start];
    }
    const cost = costs.at(-1) ?? allowed + 1;
    if (cost < best.cost) best = { cost, from: starts.at(-1) ?? 0, to: place };
  }
  const [first, last] = [words[best.from], words[best.to]];
  return best.cost <= allowed && first && last
    ? { start: first.start, end: last.end, isExact: best.cost === 0 }
    : undefined;
}

export type QuotePlace = { start: number; end: number; isExact: boolean };
