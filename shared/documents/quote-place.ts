/** Finds the place of a quotation in a document, also where words were left out or changed in brackets. */
import { blankLineNumbers, blankNoteNumbers } from "./line-numbers";

/** A quotation says what it left out or put in: "[t]he roof . . . and [its] walls". */
const CHANGED = /(?:\.\s?){3,}|…|\*(?:\s?\*){2}|\[[^\]]*\]/;
const LONGEST_GAP = 600;
/** "depriv[ed]" stands for "depriving": whatever ending the word has, this mark takes its place. */
const CHANGED_ENDING = /(\p{L}{3})\[\p{L}*\](?!\p{L})/gu;
const ANY_ENDING = "\uE000";

export type QuotePlace = { start: number; end: number };

/**
 * Where a quotation stands in a text whose line breaks, quotation marks and capitals may differ from it, and which may
 * have numbers beside its lines and for its notes.
 */
export function findQuote(text: string, quote: string): QuotePlace | undefined {
  const found = findIn(text, quote);
  if (found) return found;
  const bare = blankNoteNumbers(blankLineNumbers(text));
  return bare === text ? undefined : findIn(bare, quote);
}

function findIn(text: string, quote: string): QuotePlace | undefined {
  const wanted = asTyped(quote).text;
  const unchanged = wanted
    .replace(/\[(\p{L})\](?=\p{L})/gu, "$1")
    .replace(CHANGED_ENDING, `$1${ANY_ENDING}`)
    .split(CHANGED);
  const find = (page: string) => findPieces(page, [wanted]) ?? findPieces(page, unchanged);
  const found = find(text);
  if (found) return found;
  const typed = asTyped(text);
  const place = typed.text === text ? undefined : find(typed.text);
  return place && { start: typed.placeOf(place.start), end: typed.placeOf(place.end - 1) + 1 };
}

const LETTERS = "[\\p{L}\\p{M}\\p{N}]";

function findPieces(text: string, quoted: string[]): QuotePlace | undefined {
  const [first, ...others] = quoted
    .map((piece) => (piece.match(/[\p{L}\p{M}\p{N}\uE000]+/gu) ?? []).join("[^\\p{L}\\p{M}\\p{N}]+"))
    .filter(Boolean)
    .map((words) => words.replaceAll(ANY_ENDING, `${LETTERS}*`))
    // "1,200" is not in "$1,2005", nor "the rent" in "bathe rent".
    .map((words) => new RegExp(`(?<!${LETTERS})${words}(?!${LETTERS})`, "giu"));
  for (const begun of first ? text.matchAll(first) : []) {
    let end = begun.index + begun[0].length;
    const isWhole = others.every((piece) => {
      piece.lastIndex = end;
      const found = piece.exec(text);
      if (!found || found.index - end > LONGEST_GAP) return false;
      end = piece.lastIndex;
      return true;
    });
    if (isWhole) return { start: begun.index, end };
  }
  return undefined;
}

/**
 * What a printer does to words: divides them at a line's end, joins "fi" to one letter, sets an accent as a sign of its
 * own, and leaves places without width.
 */
const PRINTED =
  /(?<=\p{L})(?:[-‐]\s*\n\s*(?=\p{Ll})|\u00AD\s*)|[\uFB00-\uFB06]|\p{L}\p{M}+|[\u200B-\u200D\u2060\uFEFF]/gu;

/** The words as they are typed, and where each letter stands in the text. */
function asTyped(text: string): { text: string; placeOf: (place: number) => number } {
  const cuts: { at: number; shift: number }[] = [];
  let shift = 0;
  const typed = text.replace(PRINTED, (found: string, at: number) => {
    const isLigature = /^[\uFB00-\uFB06]$/.test(found);
    const letters = isLigature ? found.normalize("NFKD") : /^\p{L}/u.test(found) ? found.normalize() : "";
    shift += found.length - letters.length;
    cuts.push({ at: at + found.length - shift, shift });
    return letters;
  });
  return { text: typed, placeOf: (place) => place + (cuts.findLast(({ at }) => at <= place)?.shift ?? 0) };
}
