/** Where a quotation stands in a text whose line breaks, quotation marks and capitals may differ from it. */
export function findQuote(text: string, quote: string): { start: number; end: number } | undefined {
  const words = quote.match(/[\p{L}\p{M}\p{N}]+/gu);
  if (!words) return undefined;
  const match = new RegExp(words.join("[^\\p{L}\\p{M}\\p{N}]+"), "iu").exec(text);
  return match ? { start: match.index, end: match.index + match[0].length } : undefined;
}
