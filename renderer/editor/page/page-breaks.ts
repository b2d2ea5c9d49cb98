/** Decides where the pages of a court paper begin, by the rules that a word processor follows. All lengths in pixels. */

export type LayoutBlock = {
  kind: "block" | "pageBreak";
  /** The heights of its lines. */
  lines: readonly number[];
  spaceBefore: number;
  spaceAfter: number;
  splittable: boolean;
  /** Stands on the page on which the next block begins. */
  keepNext: boolean;
  /** The head of a table that is drawn again above it where it begins a page. */
  repeatedHead?: number;
  /** How far its last line on a page may reach below the text area: the part of the line above single spacing. */
  overhang?: number;
};

/** The first line of a page. The first page is never listed. */
type PageStart = { block: number; line: number };

/** `band`: by how much the text area of the first page is shorter than the others'. */
export function paginate(blocks: readonly LayoutBlock[], pageHeight: number, band = 0): PageStart[] {
  if (band <= 0 || blocks.length === 0) return planPages(blocks, pageHeight);
  const spacer: LayoutBlock = {
    kind: "block",
    lines: [band],
    spaceBefore: 0,
    spaceAfter: 0,
    splittable: false,
    keepNext: true,
  };
  return planPages([spacer, ...blocks], pageHeight).map(({ block, line }) => ({ block: block - 1, line }));
}

const sum = (heights: readonly number[]) => heights.reduce((total, height) => total + height, 0);
const spaceAbove = (block: Pick<LayoutBlock, "spaceBefore" | "repeatedHead">, isTop: boolean) =>
  isTop ? (block.repeatedHead ?? 0) : block.spaceBefore;
/** What has to stand together where a block begins. Of three lines none can be parted from the others. */
const headOf = ({ splittable, lines, ...block }: LayoutBlock, isTop: boolean) =>
  spaceAbove(block, isTop) + sum(splittable && lines.length !== 3 ? lines.slice(0, 2) : lines);
const wholeOf = (block: LayoutBlock, isTop: boolean) => spaceAbove(block, isTop) + sum(block.lines) + block.spaceAfter;
const isKeptPiece = (block: LayoutBlock) => !block.splittable && block.keepNext;

/** Only the larger of two spaces that meet counts. */
function collapseSpaces(blocks: readonly LayoutBlock[]): LayoutBlock[] {
  return blocks.map((block, index) => {
    const before = blocks[index - 1];
    if (!before || before.kind === "pageBreak" || block.kind === "pageBreak") return block;
    return { ...block, spaceBefore: Math.max(0, block.spaceBefore - before.spaceAfter) };
  });
}

function planPages(given: readonly LayoutBlock[], pageHeight: number): PageStart[] {
  const blocks = collapseSpaces(given);
  const at = (index: number) => blocks[index] as LayoutBlock;
  const isText = (index: number) => index < blocks.length && at(index).kind !== "pageBreak";
  const starts: PageStart[] = [];
  /** The height used on the current page. */
  let y = 0;
  let runStart = 0;
  const begin = (block: number, line: number) => {
    starts.push({ block, line });
    y = 0;
  };

  /** The room that a block needs to begin here, with all that must stay with it. */
  const chainNeed = (index: number, isTop: boolean): { need: number; tail: LayoutBlock } => {
    const first = at(index);
    const alone = { need: headOf(first, isTop), tail: first };
    if (!isKeptPiece(first)) return alone;
    let need = wholeOf(first, isTop) - first.spaceAfter;
    let last = index;
    while (isKeptPiece(at(last)) && isText(last + 1)) {
      const next = at(last + 1);
      need += at(last).spaceAfter + (isKeptPiece(next) ? wholeOf(next, false) - next.spaceAfter : headOf(next, false));
      last++;
    }
    return need > pageHeight ? alone : { need, tail: at(last) };
  };
  const fits = ({ need, tail }: { need: number; tail: LayoutBlock }) => y + need - (tail.overhang ?? 0) <= pageHeight;

  for (let index = 0; index < blocks.length; index++) {
    const block = at(index);
    if (block.kind === "pageBreak") {
      if (index < blocks.length - 1) begin(index + 1, 0);
      continue;
    }
    const before = blocks[index - 1];
    if (!before || before.kind === "pageBreak" || !before.keepNext) runStart = index;
    if (y > 0 && !fits(chainNeed(index, false))) {
      // A run that already heads its page gains nothing by moving.
      const headsPage = index !== runStart && (starts.at(-1)?.block ?? 0) >= runStart;
      if (!(headsPage && fits({ need: headOf(block, false), tail: block }))) begin(index, 0);
    }
    if (!block.splittable) {
      y += wholeOf(block, y === 0);
      continue;
    }
    const placed = placeLines(block, index);
    const isAttached = block.keepNext && isText(index + 1);
    if (isAttached) keepWithNext(block, index, placed);
  }
  return starts;

  /** Puts a paragraph's lines on the page, and on the next ones; no line stays behind or goes ahead alone. */
  function placeLines(block: LayoutBlock, index: number): { startsPage: boolean; firstOnPage: number } {
    const { lines, overhang = 0 } = block;
    let startsPage = y === 0;
    let firstOnPage = 0;
    y += spaceAbove(block, startsPage);
    lines.forEach((height, line) => {
      if (y > 0 && y + height - overhang > pageHeight) {
        const placed = line - firstOnPage;
        const left = lines.length - line;
        let start = line;
        if (placed < 2) start = firstOnPage;
        else if (left === 1) start = placed >= 3 ? line - 1 : firstOnPage;
        if (start === 0 && firstOnPage === 0) startsPage = true;
        begin(index, start);
        y = sum(lines.slice(start, line));
        firstOnPage = start;
      }
      y += height;
    });
    y += block.spaceAfter;
    return { startsPage, firstOnPage };
  }

  /** No signature stands alone on a page: the paragraph before it goes along, or at least its last lines. */
  function keepWithNext(
    block: LayoutBlock,
    index: number,
    { startsPage, firstOnPage }: { startsPage: boolean; firstOnPage: number },
  ): void {
    const { lines, spaceAfter } = block;
    const fitsAfter = fits(chainNeed(index + 1, false));
    const isMovable = !startsPage && sum(lines) + spaceAfter <= pageHeight;
    if (isMovable && (firstOnPage > 0 || !fitsAfter)) {
      let first = index;
      while (first > 0 && isText(first - 1) && isKeptPiece(at(first - 1))) first--;
      if (first === 0) return;
      while ((starts.at(-1)?.block ?? -1) >= first) starts.pop();
      begin(first, 0);
      for (let moved = first; moved <= index; moved++) y += wholeOf(at(moved), moved === first);
    } else if (!fitsAfter && !startsPage && lines.length >= 4 && lines.length - firstOnPage >= 4) {
      begin(index, lines.length - 2);
      y = sum(lines.slice(-2)) + spaceAfter;
    }
  }
}
