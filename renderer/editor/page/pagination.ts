/**
 * Shows a court paper as a stack of real pages. The editor has none of its own: after each change the drawn text is
 * measured, and gaps push the first line of each page down to where its text area begins.
 */
import { Extension } from "@tiptap/core";
import { Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { Decoration, DecorationSet, type EditorView } from "@tiptap/pm/view";
import { type CourtPageStyle, PAPER_IN } from "../../../shared/editor/court-page";
import { PAGE_GAP } from "../blocks/lines";
import { courtLineHeightPt, firstPageBandIn, PX_PER_IN, PX_PER_PT } from "./geometry";
import { type LayoutUnit, measureUnits, scaleOf, withoutGaps } from "./measure";
import { paginate } from "./page-breaks";
import { isLongTable } from "./table-columns";

const GAP_PX = 24;
const FOOTER_ABOVE_EDGE_PX = 0.5 * PX_PER_IN;
const MORE_PASSES = 6;

type PageGap = {
  at: "block" | "atom" | "inline" | "row" | "end";
  pos: number;
  /** The part of the block before which the page ends. */
  atomLine?: number;
  height: number;
  /** How much of it the repeated head of a table takes. */
  head?: number;
  /** The space above the page's first line, which the gap pushes into the margin. */
  space?: number;
  /** How far it stands in from the page's text, as within a quotation. */
  inset?: number;
  /** The page that ends here. */
  page: number;
};

type Plan = { gaps: PageGap[]; pages: number };
type PaginationState = Plan & { deco: DecorationSet };

const paginationKey = new PluginKey<PaginationState>("tdeCourtPagination");

type PaginationOptions = {
  page: CourtPageStyle | null;
  pageNumbers: string | null;
  footerTitle: string | null;
  onPages: ((pages: number) => void) | undefined;
};

export const CourtPagination = Extension.create<PaginationOptions>({
  name: "courtPagination",
  addOptions: () => ({ page: null, pageNumbers: null, footerTitle: null, onPages: undefined }),
  addProseMirrorPlugins() {
    const { page } = this.options;
    if (!page) return [];
    const { options } = this;
    return [
      new Plugin<PaginationState>({
        key: paginationKey,
        state: {
          init: () => ({ gaps: [], pages: 1, deco: DecorationSet.empty }),
          apply: (transaction: Transaction, before) => transaction.getMeta(paginationKey) ?? moved(before, transaction),
        },
        props: {
          decorations(state) {
            return this.getState(state)?.deco;
          },
        },
        view: (view) => keepPlanned(view, page, options),
      }),
    ];
  },
});

/** Until the next plan the gaps stay with the text around them. */
function moved(before: PaginationState, { docChanged, mapping, doc }: Transaction): PaginationState {
  if (!docChanged) return before;
  const gaps = before.gaps.map((gap) => ({ ...gap, pos: mapping.map(gap.pos, gap.at === "end" ? 1 : -1) }));
  return { ...before, gaps, deco: before.deco.map(mapping, doc) };
}

/** Plans again after each change, until two plans agree: a gap may itself move what it was planned for. */
function keepPlanned(view: EditorView, page: CourtPageStyle, options: PaginationOptions) {
  let frame = 0;
  let passes = 0;
  let reported = 0;
  let isDestroyed = false;
  /** Of each block, as last measured. */
  let heights: number[] = [];
  /** The blocks whose text has changed since; nothing when more has than text. */
  let changed: Set<number> | undefined;
  const schedule = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(run);
  };
  const show = (state: PaginationState) =>
    view.dispatch(view.state.tr.setMeta(paginationKey, state).setMeta("addToHistory", false));

  function run() {
    if (isDestroyed) return;
    const before = paginationKey.getState(view.state);
    if (!before) return;
    // A new form, such as another alignment, takes away the gap beside its paragraph.
    const isDrawn = before.deco.find().length === before.gaps.length;
    const isAtRest =
      isDrawn &&
      passes === 0 &&
      changed !== undefined &&
      [...changed].every((index) => keepsHeight(view, index, heights[index]));
    changed = new Set();
    if (isAtRest) return;
    const plan = withoutGaps(view, () => planGaps(view, page));
    if (!plan) return;
    heights = plan.heights;
    const isSame = isDrawn && isSamePlan(plan, before);
    if (plan.pages !== reported) {
      reported = plan.pages;
      options.onPages?.(plan.pages);
    }
    const { gaps, pages } = plan;
    if (!isSame) show({ gaps, pages, deco: drawPlan(view, page, options, plan) });
    if (isSame) passes = 0;
    else if (passes < MORE_PASSES) {
      passes++;
      schedule();
    }
  }

  schedule();
  void document.fonts?.ready.then(() => {
    changed = undefined;
    if (!isDestroyed) schedule();
  });
  return {
    update(_view: EditorView, { doc }: EditorView["state"]) {
      const now = view.state.doc;
      if (doc === now) return;
      if (doc.childCount !== now.childCount) changed = undefined;
      now.forEach((block, _position, index) => {
        if (block !== doc.maybeChild(index)) changed?.add(index);
      });
      passes = 0;
      schedule();
    },
    destroy() {
      isDestroyed = true;
      cancelAnimationFrame(frame);
    },
  };
}

/** Most letters move no line: then every page stays as it is. */
function keepsHeight(view: EditorView, index: number, height: number | undefined): boolean {
  const position = view.state.doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0);
  const element = view.nodeDOM(position);
  if (!(element instanceof HTMLElement) || height === undefined || element.querySelector(".tde-page-gap")) return false;
  return Math.abs(element.getBoundingClientRect().height / scaleOf(view) - height) < 0.5;
}

function isSamePlan(plan: Plan, before: Plan): boolean {
  return (
    plan.pages === before.pages &&
    plan.gaps.length === before.gaps.length &&
    plan.gaps.every((gap, index) => {
      const { at, pos, atomLine, inset, height } = before.gaps[index] as PageGap;
      const isThere = gap.at === at && gap.pos === pos && gap.atomLine === atomLine && gap.inset === inset;
      return isThere && Math.abs(gap.height - height) <= 0.5;
    })
  );
}

const ATOM_GAPS = ["courtWherefore", "courtSignature"];

function planGaps(view: EditorView, page: CourtPageStyle): (Plan & { heights: number[] }) | undefined {
  const [, heightIn] = PAPER_IN[page.paper];
  const { top, bottom } = page.margins;
  const pageHeight = heightIn * PX_PER_IN;
  const band = firstPageBandIn(page) * PX_PER_IN;
  const singleLine = courtLineHeightPt({ ...page, lineSpacing: 1 }, "body") * PX_PER_PT;
  const { units, heights } = measureUnits(view, singleLine, (table) => isLongTable(table, page));
  const last = units.at(-1);
  if (!last) return undefined;
  const starts = paginate(
    units.map((unit) => unit.block),
    (heightIn - top - bottom) * PX_PER_IN,
    band,
  );
  const gaps: PageGap[] = [];
  let above = 0;
  starts.forEach(({ block, line }, index) => {
    const unit = units[block];
    if (!unit) return;
    const linesBefore = unit.block.lines.slice(0, line).reduce((sum, height) => sum + height, 0);
    const { repeatedHead: head, spaceBefore } = unit.block;
    const push = Math.max(0, (index + 1) * pageHeight - band - (unit.top + linesBefore) - above) + (head ?? 0);
    above += push;
    const space = line === 0 ? spaceBefore : 0;
    // Only the larger of two spaces that meet counts. With the gap between them both do. Those in a form meet none.
    const spaceAbove = unit.element.matches("[data-tde-line]") ? 0 : (units[block - 1]?.block.spaceAfter ?? 0);
    const height = Math.max(0, push - Math.min(space, spaceAbove));
    const place = placeOf(view, unit, line, linesBefore);
    const inset = insetOf(view, place.at === "inline" ? unit.element : unit.element.parentElement);
    gaps.push({ ...place, height, ...(head && { head }), space, inset, page: index + 1 });
  });
  const pages = starts.length + 1;
  const end = last.top + last.block.lines.reduce((sum, height) => sum + height, 0) + last.block.spaceAfter;
  const rest = Math.max(0, pages * pageHeight - top * PX_PER_IN - band - end - above);
  gaps.push({ at: "end", pos: view.state.doc.content.size, height: rest, page: pages });
  return { gaps, pages, heights };
}

function placeOf(
  view: EditorView,
  unit: LayoutUnit,
  line: number,
  linesBefore: number,
): Pick<PageGap, "at" | "pos" | "atomLine"> {
  const { pos, isFirst, element, atomLine } = unit;
  const atBlock = { at: "block", pos } as const;
  if (line === 0 && isFirst) return atBlock;
  if (element.matches("tr")) return { at: "row", pos: view.posAtDOM(element, 0) - 1 };
  if (ATOM_GAPS.includes(view.state.doc.nodeAt(pos)?.type.name ?? "")) return { at: "atom", pos, atomLine };
  if (line === 0 && element.matches("p")) return { at: "block", pos: view.posAtDOM(element, 0) - 1 };
  const found = lineStart(view, element, linesBefore);
  return found === undefined ? atBlock : { at: "inline", pos: found };
}

function insetOf(view: EditorView, around: Element | null): number {
  if (!around || around === view.dom) return 0;
  const left = around.getBoundingClientRect().left - view.dom.getBoundingClientRect().left;
  return Math.round(left / scaleOf(view) + (Number.parseFloat(getComputedStyle(around).paddingLeft) || 0));
}

/** The document's place at the head of a line. */
function lineStart(view: EditorView, element: HTMLElement, linesBefore: number): number | undefined {
  const y = element.getBoundingClientRect().top + (linesBefore + 2) * scaleOf(view);
  const walker = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const range = document.createRange();
  for (let text = walker.nextNode(); text; text = walker.nextNode()) {
    if (text.parentElement?.closest("[contenteditable=false]") !== element.closest("[contenteditable=false]")) continue;
    range.selectNodeContents(text);
    if (range.getBoundingClientRect().bottom <= y) continue;
    const length = text.textContent?.length ?? 0;
    // The first letter of the text that lies on the line or below it.
    let [low, high] = [0, length];
    while (low < high) {
      const middle = (low + high) >> 1;
      range.setStart(text, middle);
      range.setEnd(text, middle + 1);
      if (range.getBoundingClientRect().bottom > y) high = middle;
      else low = middle + 1;
    }
    if (low < length) return view.posAtDOM(text, low);
  }
  return undefined;
}

function drawPlan(
  view: EditorView,
  page: CourtPageStyle,
  options: PaginationOptions,
  { gaps, pages }: Plan,
): DecorationSet {
  const sheet = view.dom.closest<HTMLElement>(".tde-sheet");
  const width = sheet?.offsetWidth || PAPER_IN[page.paper][0] * PX_PER_IN;
  const { doc } = view.state;
  const decorations = gaps.map((gap) => {
    const render = () => {
      const drawn = drawGap(gap, pages, width, page, options);
      return gap.at === "row" ? betweenRows(view, gap, drawn) : drawn;
    };
    if (gap.at === "atom") {
      const size = doc.nodeAt(gap.pos)?.nodeSize ?? 1;
      return Decoration.node(gap.pos, gap.pos + size, {}, { [PAGE_GAP]: { line: gap.atomLine ?? 0, render } });
    }
    const key = `gap-${[gap.at, gap.page, Math.round(gap.height), gap.inset, pages].join("-")}`;
    // A caret behind the last block stands there, and not at the foot of the page.
    const side = gap.pos === doc.content.size ? 10 : -10;
    return Decoration.widget(gap.pos, render, { side, ignoreSelection: true, key });
  });
  return DecorationSet.create(doc, decorations);
}

/** Among the rows of a table only a row can stand. The table's head is drawn again below it, as Word prints it. */
function betweenRows(view: EditorView, { pos }: PageGap, gap: HTMLElement): HTMLElement {
  const row = document.createElement("tr");
  row.className = "tde-page-gap";
  row.contentEditable = "false";
  const cell = row.appendChild(document.createElement("td"));
  const inTable = view.state.doc.resolve(pos);
  cell.colSpan = inTable.parent.firstChild?.childCount ?? 1;
  cell.append(gap);
  const head = view.nodeDOM(inTable.start());
  if (head instanceof HTMLElement) {
    const copy = document.createElement("table");
    copy.append(head.cloneNode(true));
    gap.append(copy);
  }
  return row;
}

function drawGap(gap: PageGap, pages: number, width: number, page: CourtPageStyle, options: PaginationOptions) {
  const isEnd = gap.at === "end";
  const element = document.createElement(gap.at === "inline" ? "span" : "div");
  element.className = `tde-page-gap${gap.at === "inline" ? " tde-page-gap-inline" : ""}`;
  element.contentEditable = "false";
  element.setAttribute("aria-hidden", "true");
  element.style.height = `${gap.height}px`;
  const edge = isEnd ? 0 : page.margins.top * PX_PER_IN + (gap.head ?? 0) - (gap.space ?? 0);
  const place = (child: HTMLElement, bottom: number) => {
    child.style.cssText += `left: ${-page.margins.left * PX_PER_IN - (gap.inset ?? 0)}px; width: ${width}px; bottom: ${bottom}px;`;
    element.append(child);
  };
  if (!isEnd) {
    const band = document.createElement("span");
    band.className = "tde-page-band-between";
    band.style.height = `${GAP_PX}px`;
    place(band, edge);
  }
  if (options.pageNumbers) {
    const footer = document.createElement("span");
    footer.className = "tde-page-number";
    const number = options.pageNumbers === "number" ? String(gap.page) : `Page ${gap.page} of ${pages}`;
    footer.textContent = options.footerTitle ? `${options.footerTitle}\n${number}` : number;
    place(footer, edge + (isEnd ? 0 : GAP_PX) + FOOTER_ABOVE_EDGE_PX);
  }
  return element;
}
