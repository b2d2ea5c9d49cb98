/** Measures the drawn paper: its blocks as runs of lines, in pixels of the page, whatever its zoom. */
import type { Node } from "@tiptap/pm/model";
import type { EditorView } from "@tiptap/pm/view";
import { BLANK_HEAD } from "./blank-heads";
import type { LayoutBlock } from "./page-breaks";

/** Never divided between pages. */
const UNSPLITTABLE = [
  "heading",
  "courtCaption",
  "courtSignature",
  "courtCertificate",
  "fieldGrid",
  "checkboxGroup",
  "authorities",
  "table",
];
/** Their last line is one of text, while that of the others ends a table. */
const FORM_LINES = ["checkboxGroup", "authorities"];
const ATOM_LINES = "courtWherefore";

export type LayoutUnit = {
  block: LayoutBlock;
  element: HTMLElement;
  /** The document's place of the block that it belongs to. */
  pos: number;
  /** Whether it begins that block. */
  isFirst: boolean;
  /**
   * Which part of its block this is, counted from 0. Despite the name it is set for all blocks,
   * such as the paragraphs of a list or the rows of a long table.
   */
  atomLine: number;
  /** Below the top of the paper's text. */
  top: number;
};
/**
 * Drawn rectangles are divided by this to get lengths of the unzoomed page. A scale that is
 * missing, zero or no number counts as 1, so the division always works.
 */
export const scaleOf = (view: EditorView): number =>
  Number(view.dom.closest<HTMLElement>(".tde-sheet")?.dataset.scale) || 1;

/**
 * A length without a number, such as a line height of "normal", becomes 0.
 */
const px = (length: string): number => Number.parseFloat(length) || 0;

/** Lets the text be measured as it would run on one endless page. */
export function withoutGaps<Result>(view: EditorView, measure: () => Result): Result {
  const sheet = view.dom.closest(".tde-sheet") ?? view.dom;
  sheet.classList.add("tde-measuring");
  try {
    return measure();
  } finally {
    // Taken off even if measuring throws, or the paper would stay without its gaps.
    sheet.classList.remove("tde-measuring");
  }
}

/** To be called without gaps. */
export function measureUnits(
  view: EditorView,
  singleLine: number,
  isLongTable: (table: Node) => boolean = () => false,
): { units: LayoutUnit[]; heights: number[] } {
  const scale = scaleOf(view);
  const rootTop = view.dom.getBoundingClientRect().top;
  const heightOf = (element: HTMLElement) => element.getBoundingClientRect().height / scale;
  const lineHeightOf = (element: Element) => px(getComputedStyle(element).lineHeight);
  // The height is shared out evenly, so that the lines add up to what is really drawn: 83 px at a
  // line height of 27.6 are three lines of 27.67 each. With no usable line height the whole
  // element is one line.
  const linesOf = (element: HTMLElement): number[] => {
    const [height, lineHeight] = [heightOf(element), lineHeightOf(element)];
    const count = lineHeight > 0 ? Math.max(1, Math.round(height / lineHeight)) : 1;
    return Array(count).fill(height / count);
  };
  const overhangOf = (element: Element) => Math.max(0, lineHeightOf(element) - singleLine);
  // The last line belongs to the innermost last element, whose line height may differ from that of
  // the block around it.
  const lastOverhang = (element: Element) => {
    let deepest = element;
    while (deepest.lastElementChild) deepest = deepest.lastElementChild;
    return overhangOf(deepest);
  };

  const units: LayoutUnit[] = [];
  const heights: number[] = [];
  const { doc } = view.state;
  doc.forEach((node, pos, index) => {
    const element = view.nodeDOM(pos);
    if (!(element instanceof HTMLElement)) return;
    // Kept by the block's index in the document. A block without an element of its own leaves its
    // place empty, so the later ones don't move up.
    heights[index] = heightOf(element);
    const next = doc.maybeChild(index + 1);
    const isCaption = Boolean(node.attrs.tableCaption) && !node.attrs.textAlign && next?.type.name === "table";
    const own = unitsOf(node, element, next?.type.name === "courtSignature" || isCaption);
    own.forEach((unit, part) => {
      const top = ((unit.element ?? element).getBoundingClientRect().top - rootTop) / scale;
      // The order of the spreads matters: a unit's own element replaces that of the whole block.
      units.push({ element, ...unit, top, atomLine: part, pos, isFirst: part === 0 });
    });
  });
  return { units, heights };

  function unitsOf(
    node: Node,
    element: HTMLElement,
    isAttached: boolean,
  ): { block: LayoutBlock; element?: HTMLElement }[] {
    // A block drawn by a view of its own has its space inside the view's element.
    const drawn = element.matches(".react-renderer") ? (element.firstElementChild ?? element) : element;
    const { marginTop, marginBottom } = getComputedStyle(drawn);
    const [spaceBefore, spaceAfter] = [px(marginTop), px(marginBottom)];
    const name = node.type.name;
    const unit = (part: HTMLElement, more: Partial<LayoutBlock> = {}) => ({
      element: part,
      block: {
        kind: "block" as const,
        lines: [heightOf(part)],
        spaceBefore: 0,
        spaceAfter: 0,
        splittable: true,
        keepNext: false,
        overhang: overhangOf(part),
        ...more,
      },
    });
    const marked = [...element.querySelectorAll<HTMLElement>("[data-tde-line]")];
    if (name === "pageBreak") {
      return [unit(element, { kind: "pageBreak", lines: [], spaceAfter, splittable: false, overhang: 0 })];
    }
    // Each marked line is a unit, so a page may begin between two signatures but not within a
    // chain. Neighbours belong together if their chain values are equal, which is also so when
    // neither has one.
    if (name === "courtSignature" && marked.length > 0) {
      return marked.map((part, index) => {
        const next = marked[index + 1];
        const before = px(getComputedStyle(part).marginTop);
        return unit(part, {
          spaceBefore: index === 0 ? Math.max(before, spaceBefore) : before,
          spaceAfter: next ? 0 : spaceAfter,
          splittable: false,
          keepNext: next !== undefined && next.dataset.tdeChain === part.dataset.tdeChain,
          overhang: lastOverhang(part),
        });
      });
    }
    if (name === "table" && isLongTable(node)) {
      // Rows drawn only for the page gaps or as blank heads aren't in the document and must not be
      // counted. If the rest doesn't match the table's number of rows, no row is taken for its
      // head, and none is kept or repeated.
      const rows = [...element.querySelectorAll<HTMLElement>(`tr:not(.tde-page-gap, .tde-page-gap *, .${BLANK_HEAD})`)];
      const hasHead = rows.length === node.childCount;
      const tops = rows.map((row) => row.getBoundingClientRect().top / scale);
      const end = element.getBoundingClientRect().bottom / scale;
      const head = heightOf(rows[0] ?? element);
      return rows.map((row, index) => {
        // Measured from one row's top to the next, so that whatever lies between them is counted
        // too. For the last row this reaches to the table's end: with 22 px to the end and a row
        // of 20, the other 2 go to the space after it.
        const height = (tops[index + 1] ?? end) - (tops[index] ?? end);
        const isLast = index === rows.length - 1;
        return unit(row, {
          lines: [isLast ? heightOf(row) : height],
          spaceBefore: index === 0 ? spaceBefore : 0,
          spaceAfter: isLast ? height - heightOf(row) + spaceAfter : 0,
          splittable: false,
          keepNext: hasHead && index === 0,
          overhang: 0,
          ...(hasHead && index > 0 && { repeatedHead: head }),
        });
      });
    }
    // One piece with a single "line" of its full height. Tables that aren't long come here as
    // well, and so do signatures without marked lines.
    if (UNSPLITTABLE.includes(name)) {
      const hasOverhang = name === "courtSignature" || name === "courtCertificate";
      return [
        unit(element, {
          spaceBefore,
          spaceAfter,
          splittable: false,
          // A caption that fills its page stands there without the title, as in the Word file.
          keepNext: name === "heading",
          overhang: hasOverhang ? lastOverhang(element) : FORM_LINES.includes(name) ? overhangOf(element) : 0,
        }),
      ];
    }
    if (name === ATOM_LINES) {
      // The first line always stays with what follows it; the last does so only if a signature
      // comes next. Without marked lines the block yields no units.
      return marked.map((part, index) =>
        unit(part, { lines: linesOf(part), keepNext: index === 0 || (isAttached && index === marked.length - 1) }),
      );
    }
    // Those of a list inside a list, too.
    const paragraphs = [...element.querySelectorAll<HTMLElement>("p")];
    // A plain paragraph has no paragraph inside it and goes on to the end; this is for blocks that
    // hold some, such as lists. The block's own margins count only at its first and last
    // paragraph, where the larger of the two is taken.
    if (paragraphs.length > 0) {
      return paragraphs.map((part, index) => {
        const own = getComputedStyle(part);
        const isLast = index === paragraphs.length - 1;
        return unit(part, {
          lines: linesOf(part),
          spaceBefore: Math.max(px(own.marginTop), index === 0 ? spaceBefore : 0),
          spaceAfter: Math.max(px(own.marginBottom), isLast ? spaceAfter : 0),
          keepNext: isLast && isAttached,
        });
      });
    }
    return [
      unit(element, { lines: linesOf(element), spaceBefore, spaceAfter, keepNext: isAttached && name === "paragraph" }),
    ];
  }
}
