/** Whether a text gives away a client's deal: by words taken from its papers, or by a party's name. */
import { createNameFinder } from "./conflicts/matchNames";

/** So many words in a row are no accident. */
const RUN = 10;
const MIN_WORDS = 6;

const wordsOf = (text: string): string[] => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

function runsOf(words: readonly string[], length: number): string[] {
  return Array.from({ length: Math.max(0, words.length - length + 1) }, (_, at) =>
    words.slice(at, at + length).join(" "),
  );
}

/** Finds words that were taken from a deal's paper. What the firm's own standard says in `known` belongs to the firm. */
export function createLiftedTextCheck(text: string, known: readonly string[]) {
  const words = wordsOf(text);
  const length = Math.min(RUN, words.length);
  const own = new Set(known.flatMap((position) => runsOf(wordsOf(position), length)));
  const runs = new Set(length < MIN_WORDS ? [] : runsOf(words, length).filter((run) => !own.has(run)));
  return (page: string): string | undefined =>
    runs.size === 0 ? undefined : runsOf(wordsOf(page), length).find((run) => runs.has(run));
}

/** Finds the words with which a text speaks of a party to a deal: "Calloway" for Calloway Farms, Inc. */
export function createPartyCheck(text: string) {
  const find = createNameFinder(text);
  return (party: Parameters<typeof find>[0]): string | undefined => {
    const words = find(party);
    // A single small word is the thing itself: "price" is not Mr. Price.
    return words?.includes(" ") || words !== words?.toLowerCase() ? words : undefined;
  };
}
