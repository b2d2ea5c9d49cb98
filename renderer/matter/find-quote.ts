/** A quotation says what it left out or put in: "[t]he roof . . . and [its] walls". */
const CHANGED = /(?:\.\s?){3,}|…|\*(?:\s?\*){2}|\[[^\]]*\]/;
const LONGEST_GAP = 600;

/** Where a quotation stands in a text whose line breaks, quotation marks and capitals may differ from it. */
export function findQuote(text: string, quote: string): { start: number; end: number } | undefined {
  return findPieces(text, [quote]) ?? findPieces(text, quote.replace(/\[(\p{L})\](?=\p{L})/gu, "$1").split(CHANGED));
}

function findPieces(text: string, quoted: string[]): { start: number; end: number } | undefined {
  const pieces = quoted
    .map((piece) => (piece.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []).join("[^\\p{L}\\p{M}\\p{N}]+"))
    .filter(Boolean);
  if (pieces.length === 0) return undefined;
  const match = new RegExp(pieces.join(`[^]{1,${LONGEST_GAP}}?`), "iu").exec(text);
  return match ? { start: match.index, end: match.index + match[0].length } : undefined;
}

const FULL_LINE_CHARS = 55;
/** No page holds a line this long: such a text breaks at its paragraphs already. */
const PARAGRAPH_CHARS = 150;

/** Text read from a page breaks where the paper did; full lines run on here, unless the next begins a new point. */
export function reflow(text: string): string {
  if (text.split("\n").some((line) => line.length > PARAGRAPH_CHARS)) return text;
  return text.replace(
    /([^\n]+)\n(?!\s*(?:\n|[•*–-]|\(?\w{1,3}[.)]|(?:Article|Section|Exhibit) ))/g,
    (line, words: string) => (words.length >= FULL_LINE_CHARS ? `${words.trimEnd()} ` : line),
  );
}
