/** Running heads, feet, notes and page numbers: they part a sentence that goes on overleaf, and are no words of it. */

const EDGE_LINES = 6;
/** "12", "Page 3 of 10", "- 4 -" */
export const PAGE_NUMBER = /^\W*(?:page\s*)?\d{1,4}(?:\s*(?:of|\/)\s*\d{1,4})?\W*$/i;

/** Blanks take their place on pages that follow each other, so that every other letter stays where it was. */
export function blankRunningHeads(pages: readonly string[]): string[] {
  const lines = pages.map((page) => withoutNotes(page.split("\n")));
  blankEdges(lines, (page) => [...page.keys()]);
  blankEdges(lines, (page) => [...page.keys()].reverse());
  return lines.map((page) => page.join("\n"));
}

const NOTE = /^\s*(\d{1,3})\s+\S/;
/** "… (2018).1 The clock", "the land12 and" */
const NOTE_MARK = /(?:\p{Ll}{2}|[\p{L}\d][.,;:!?)\]"'”’]{1,3})(\d{1,3})(?![\d\p{L}]|[.,]\d)/gu;

/** Notes begin with the first line that has the number of a mark in the text above it. */
function withoutNotes(lines: string[]): string[] {
  const marks = new Set<string>();
  const first = lines.findIndex((line) => {
    const number = NOTE.exec(line)?.[1];
    if (number && marks.has(number)) return true;
    for (const [, mark = ""] of line.matchAll(NOTE_MARK)) marks.add(mark);
    return false;
  });
  if (first < 0) return lines;
  const isRule = /^[\s—–_-]+$/.test(lines[first - 1] ?? "");
  return lines.map((line, at) => (at < first - (isRule ? 1 : 0) ? line : blank(line)));
}

const blank = (line = ""): string => " ".repeat(line.length);

function blankEdges(pages: string[][], inward: (page: string[]) => number[]): void {
  const edges = pages.map((page) => {
    const edge: { at: number; line: string }[] = [];
    for (const at of inward(page)) {
      const line = sameOnEveryPage(page[at]);
      if (line) edge.push({ at, line });
      if (edge.length === EDGE_LINES) break;
    }
    return edge;
  });
  const counts = new Map<string, number>();
  for (const edge of edges) {
    for (const line of new Set(edge.map((each) => each.line))) counts.set(line, (counts.get(line) ?? 0) + 1);
  }
  for (const [index, edge] of edges.entries()) {
    const page = pages[index] ?? [];
    for (const { at, line } of edge) {
      if (!PAGE_NUMBER.test(line) && (counts.get(line) ?? 0) < 2) break;
      page[at] = blank(page[at]);
    }
  }
}

export const sameOnEveryPage = (line = ""): string => line.trim().replace(/\d+/g, "0");
