/** A quotation says what it left out or put in: "[t]he roof . . . and [its] walls". */
const CHANGED = /(?:\.\s?){3,}|…|\*(?:\s?\*){2}|\[[^\]]*\]/;
const LONGEST_GAP = 600;

/** Where a quotation stands in a text whose line breaks, quotation marks and capitals may differ from it. */
export function findQuote(text: string, quote: string): { start: number; end: number } | undefined {
  return findPieces(text, [quote]) ?? findPieces(text, quote.replace(/\[(\p{L})\](?=\p{L})/gu, "$1").split(CHANGED));
}

function findPieces(text: string, quoted: string[]): { start: number; end: number } | undefined {
  const [first, ...others] = quoted
    .map((piece) => (piece.match(/[\p{L}\p{M}\p{N}]+/gu) ?? []).join("[^\\p{L}\\p{M}\\p{N}]+"))
    .filter(Boolean)
    .map((words) => new RegExp(words, "giu"));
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
