/** Where a quotation stands in a text whose line breaks, quotation marks and capitals may differ from it. */
export function findQuote(text: string, quote: string): { start: number; end: number } | undefined {
  const words = quote.match(/[\p{L}\p{M}\p{N}]+/gu);
  if (!words) return undefined;
  const match = new RegExp(words.join("[^\\p{L}\\p{M}\\p{N}]+"), "iu").exec(text);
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
