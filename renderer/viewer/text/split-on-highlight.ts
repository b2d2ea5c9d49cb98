/** Cuts a text where it holds a quotation: letter for letter but for case, else also with other blanks. */

export type Segment = { text: string; match: boolean };
type Range = [start: number, end: number];

/** Shorter quotations would be found everywhere once blanks don't count. */
const MIN_TOLERANT = 4;

export function splitOnHighlight(text: string, highlight: string | undefined): Segment[] {
  const needle = highlight?.trim();
  if (!needle) return [{ text, match: false }];
  const exact = findExactMatches(text, needle).map((start): Range => [start, start + needle.length]);
  return wrapRanges(text, exact.length > 0 ? exact : findWhitespaceTolerantMatches(text, needle));
}

/** Letter by letter, so that every place in the folded text is the same place in the text: "İ" has a longer lower case. */
const fold = (text: string): string =>
  text.replace(/[^\u0000-\u007f]|[A-Z]/g, (letter) => {
    const lower = letter.toLowerCase();
    return lower.length === letter.length ? lower : letter;
  });

export function findExactMatches(text: string, needle: string): number[] {
  const [folded, wanted] = [fold(text), fold(needle)];
  const starts: number[] = [];
  for (let at = folded.indexOf(wanted); at >= 0; at = folded.indexOf(wanted, at + Math.max(1, wanted.length))) {
    starts.push(at);
  }
  return starts;
}

export function findWhitespaceTolerantMatches(text: string, needle: string): Range[] {
  const { collapsed, positions } = collapseWhitespace(text);
  const wanted = needle.replace(/\s+/g, " ").trim();
  if (wanted.length < MIN_TOLERANT) return [];
  const placeOf = (index: number) => positions[index] ?? text.length;
  return findExactMatches(collapsed, wanted).map((start) => [placeOf(start), placeOf(start + wanted.length)]);
}

/** With the place in the text that each character of the result came from. */
export function collapseWhitespace(text: string): { collapsed: string; positions: number[] } {
  const positions: number[] = [];
  const collapsed = text.replace(/\s+|\S+/g, (run, at: number) => {
    if (!run.trim()) {
      positions.push(at);
      return " ";
    }
    for (let index = 0; index < run.length; index++) positions.push(at + index);
    return run;
  });
  return { collapsed, positions };
}

function wrapRanges(text: string, ranges: readonly Range[]): Segment[] {
  const segments: Segment[] = [];
  let from = 0;
  for (const [start, end] of ranges) {
    segments.push({ text: text.slice(from, start), match: false }, { text: text.slice(start, end), match: true });
    from = end;
  }
  segments.push({ text: text.slice(from), match: false });
  return segments.filter((segment) => segment.text !== "");
}
