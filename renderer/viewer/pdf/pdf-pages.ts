/** The pages of an opened PDF, one below the other. Only those near the visible part are drawn and take memory. */
import type { PDFDocumentProxy, PDFPageProxy, RenderTask, TextLayer } from "pdfjs-dist";
import { isAllSelected } from "./copied-text";
import { holdSelection, type TextLayers } from "./hold-selection";
import type { PdfRenderer } from "./open-pdf";
import type { MarkBox, QuoteMarks } from "./quote-marks";
import { readAll, searchPages } from "./search-pages";

const QUALITY = 1.4;
const MAX_CANVAS_PX = 4000;
const RERENDER_TOLERANCE = 0.15;
const RENDER_BAND = "800px 0px";
/** Farther pages give their canvas back: three hundred of them would fill the memory of a computer. */
const KEEP_BAND = "2400px 0px";
/**
 * Each further change of size starts this wait anew, so dragging a window edge doesn't redraw the
 * pages at every step.
 */
const RESIZE_SETTLE_MS = 180;

/** The library lays words out as on the unturned page, and says how far the page is turned. */
const TURNS: Partial<Record<string, string>> = {
  90: "rotate(90deg) translateY(-100%)",
  180: "rotate(180deg) translate(-100%, -100%)",
  270: "rotate(270deg) translateX(-100%)",
};

/**
 * What is known of a page, drawn or not. `drawn`, `task` and `text` go when the page is released;
 * `marks` stay, so that `drawnParts` can put them back. A `renderedWidth` of 0 means that there is
 * no finished picture.
 */
type PdfPageEntry = {
  index: number;
  wrapper: HTMLElement;
  drawn?: { canvas: HTMLCanvasElement; highlights: HTMLElement; textLayer: HTMLElement };
  pointWidth: number;
  renderedWidth: number;
  isNear: boolean;
  task?: RenderTask;
  text?: TextLayer;
  marks: MarkBox[];
};

export type PdfPages = ReturnType<typeof layOutPages>;

type Opened = {
  pdfjs: PdfRenderer;
  pdf: PDFDocumentProxy;
  firstPage: PDFPageProxy;
  scroller: HTMLElement;
  /** The page that will be looked at first. */
  startAt: number;
};

/** `onDrawn` is called when there is something to look at. */
export function layOutPages({ pdfjs, pdf, firstPage, scroller, startAt }: Opened, onDrawn: () => void) {
  // Until a page is read it borrows the proportions of the first one, so that the scroller has a
  // length at once. `render` puts in the page's own.
  const first = firstPage.getViewport({ scale: 1 });
  // Shared with `holdSelection`: `layText` enters a page's layer when its text is complete, and
  // `release` takes it out.
  const layers: TextLayers = new Map();
  const stopHolding = holdSelection(scroller, layers, () => readAll(pdf));
  let isStopped = false;

  const entries = Array.from({ length: pdf.numPages }, (_, index): PdfPageEntry => {
    const wrapper = document.createElement("div");
    wrapper.className = "tl-pdf-page";
    wrapper.dataset.idx = String(index);
    wrapper.style.aspectRatio = `${first.width} / ${first.height}`;
    return { index, wrapper, pointWidth: 0, renderedWidth: 0, isNear: false, marks: [] };
  });
  scroller.replaceChildren(...entries.map(({ wrapper }) => wrapper));

  /** A page that can't be drawn stays blank, and the others are there. */
  const draw = (entry: PdfPageEntry) =>
    render(entry).catch((error) => {
      // Cancelled work may still fail after `stop`, and that is no news. Otherwise `onDrawn` is
      // called here too, or a first page that fails would leave the viewer loading.
      if (isStopped) return;
      console.warn("[PdfCanvasRender] a page can't be drawn:", error);
      onDrawn();
    });

  /** One page at a time, whatever is nearest to the eyes first: the library has a single worker. */
  const waiting = new Set<PdfPageEntry>();
  // Lets one loop run at a time. Whoever calls meanwhile has already put the page in `waiting`,
  // where the running loop finds it.
  let isDrawing = false;
  async function drawWaiting(): Promise<void> {
    if (isDrawing) return;
    isDrawing = true;
    while (waiting.size > 0 && !isStopped) {
      // Measured anew for every page, since the reader may have scrolled while the last one was
      // drawn.
      const middle = scroller.scrollTop + scroller.clientHeight / 2;
      const distance = ({ wrapper }: PdfPageEntry) =>
        Math.abs(wrapper.offsetTop + wrapper.offsetHeight / 2 - scroller.offsetTop - middle);
      const next = [...waiting].reduce((a, b) => (distance(b) < distance(a) ? b : a));
      // Taken out before it is drawn, so that a page queued again meanwhile keeps its new turn.
      waiting.delete(next);
      await draw(next);
    }
    isDrawing = false;
  }

  // Called by the queue, and by `show` directly, so two calls for one page can overlap. What was
  // checked before an `await` is therefore checked again behind it.
  async function render(entry: PdfPageEntry): Promise<void> {
    const width = entry.wrapper.clientWidth;
    // A picture drawn at 800 px serves for widths between 680 and 920. With `renderedWidth` 0 this
    // is false, so a page without a picture gets drawn.
    const isFresh = Math.abs(width - entry.renderedWidth) < RERENDER_TOLERANCE * entry.renderedWidth;
    if (isStopped || width === 0 || isFresh) return;
    const page = await pdf.getPage(entry.index + 1);
    // The page may have left the wide band while it was being read; `release` has then already
    // passed it by.
    if (isStopped || !entry.isNear) return;
    const natural = page.getViewport({ scale: 1 });
    entry.pointWidth = natural.width;
    entry.wrapper.style.aspectRatio = `${natural.width} / ${natural.height}`;
    // The earlier call for this page ends quietly with `RenderingCancelledException`, and its
    // canvas is dropped.
    entry.task?.cancel();
    drawnParts(entry);
    // The next picture is made beside the one that shows, so that a new size doesn't blink.
    const canvas = document.createElement("canvas");
    // 800 px at a pixel ratio of 2 gives 2240. The limit holds for the width; the height follows
    // the page's proportions.
    const pixels = Math.min(MAX_CANVAS_PX, Math.round(width * (window.devicePixelRatio || 1) * QUALITY));
    const viewport = page.getViewport({ scale: pixels / natural.width });
    canvas.width = Math.ceil(viewport.width);
    canvas.height = Math.ceil(viewport.height);
    canvas.className = "tl-pdf-canvas";
    const task = page.render({ canvas, viewport });
    entry.task = task;
    try {
      await task.promise;
    } catch (error) {
      if (error instanceof pdfjs.RenderingCancelledException) return;
      throw error;
    }
    // `release` may have taken the layers away during the drawing.
    if (isStopped || !entry.drawn) return;
    entry.drawn.canvas.replaceWith(canvas);
    // Gives the old pixels back now instead of whenever the canvas is collected.
    entry.drawn.canvas.width = 0;
    entry.drawn.canvas = canvas;
    // Set only once the picture stands, so that a failed or cancelled drawing can be tried again.
    entry.renderedWidth = width;
    // Has to come before `page.cleanup()`, which drops the decoded objects that are looked through
    // here.
    if (lacksPicture(page)) nameMissingPicture(entry.wrapper);
    onDrawn();
    // The text is laid out once, at scale 1; at later sizes `align` merely stretches it.
    if (!entry.text) await layText(entry, page);
    align(entry);
    page.cleanup();
  }

  async function layText(entry: PdfPageEntry, page: PDFPageProxy): Promise<void> {
    const layer = entry.drawn?.textLayer;
    if (!layer) return;
    layer.style.setProperty("--scale-factor", "1");
    layer.style.setProperty("--total-scale-factor", "1");
    const text = new pdfjs.TextLayer({
      textContentSource: page.streamTextContent(),
      container: layer,
      viewport: page.getViewport({ scale: 1 }),
    });
    // Set before the wait, so that `release` can cancel it and an overlapping `render` doesn't lay
    // the text out twice.
    entry.text = text;
    try {
      await text.render();
    } catch (error) {
      if (isStopped || entry.text !== text) return; // Released meanwhile.
      throw error;
    }
    const end = document.createElement("div");
    end.className = "endOfContent";
    layer.append(end);
    layer.addEventListener("mousedown", () => layer.classList.add("selecting"));
    layers.set(layer, end);
  }

  function align({ wrapper, drawn, pointWidth }: PdfPageEntry): void {
    if (!drawn || pointWidth === 0) return;
    const turn = TURNS[drawn.textLayer.dataset.mainRotation ?? ""] ?? "";
    // Works from right to left: the layer is turned first, then scaled. A page 612 points wide,
    // shown at 918 px, gets `scale(1.5)`.
    drawn.textLayer.style.transform = `scale(${wrapper.clientWidth / pointWidth}) ${turn}`;
  }

  function release(entry: PdfPageEntry): void {
    // A page that the selection touches keeps its text, or the selection would lose its ends. When
    // everything is selected this doesn't hold, since no page could be released then.
    const isSelected = document.getSelection()?.containsNode(entry.wrapper, true) && !isAllSelected(scroller);
    if (!entry.drawn || isSelected) return;
    entry.task?.cancel();
    entry.text?.cancel();
    layers.delete(entry.drawn.textLayer);
    entry.drawn.canvas.width = 0;
    entry.wrapper.replaceChildren();
    // Without this, `render` would take the emptied page for fresh when it comes near again.
    entry.renderedWidth = 0;
    entry.drawn = undefined;
    entry.text = undefined;
    entry.task = undefined;
  }

  // `startAt` counts from 1. For a number outside the document there is no entry, and drawing
  // begins with what the observers report.
  const start = entries[startAt - 1];
  if (start) {
    start.isNear = true;
    waiting.add(start);
    void drawWaiting();
  }

  const watch = (band: string, onChange: (entry: PdfPageEntry, isInside: boolean) => void) => {
    const observer = new IntersectionObserver(
      (changes) => {
        for (const { target, isIntersecting } of changes) {
          const entry = entries[Number((target as HTMLElement).dataset.idx)];
          if (entry) onChange(entry, isIntersecting);
        }
      },
      { root: scroller, rootMargin: band },
    );
    for (const { wrapper } of entries) observer.observe(wrapper);
    return observer;
  };
  // Wider than the drawing band, so that scrolling a little back and forth doesn't throw pictures
  // away and draw them again.
  const keeping = watch(KEEP_BAND, (entry, isInside) => {
    entry.isNear = isInside;
    if (!isInside) release(entry);
  });
  const drawing = watch(RENDER_BAND, (entry, isInside) => {
    if (!isInside) {
      // Flown over: what was begun is not worth its end.
      waiting.delete(entry);
      // A page that already has a picture may finish its redrawing; only a first drawing is broken
      // off.
      if (entry.renderedWidth === 0) entry.task?.cancel();
      return;
    }
    entry.isNear = true;
    waiting.add(entry);
    void drawWaiting();
  });

  let settling: ReturnType<typeof setTimeout>;
  const resizing = new ResizeObserver(() => {
    // The text follows the new width at once, and the sharper picture comes after the pause.
    // `render` then skips pages whose width has changed little.
    for (const entry of entries) if (entry.drawn) align(entry);
    clearTimeout(settling);
    settling = setTimeout(() => {
      for (const entry of entries) if (entry.drawn) waiting.add(entry);
      void drawWaiting();
    }, RESIZE_SETTLE_MS);
  });
  resizing.observe(scroller);

  return {
    count: entries.length,

    find: searchPages(pdf),

    /** Brings the page into view, drawn, with these words marked and all others no longer. */
    async show(pageNumber: number, marks?: QuoteMarks): Promise<void> {
      for (const entry of entries) {
        // With `pageNumber` 7, the entry at index 6 takes `boxes[0]` and the one at index 7 takes
        // `boxes[1]`. The others get none, which clears their old marks.
        const boxes = marks?.boxes[entry.index + 1 - pageNumber] ?? [];
        if (boxes.length === 0 && entry.marks.length === 0) continue;
        entry.marks = boxes;
        entry.drawn?.highlights.replaceChildren(...boxes.map(markElement));
      }
      const target = entries[pageNumber - 1];
      if (!target) return;
      // `render` gives up on a page that isn't near, and the observers may not have reported this
      // one yet.
      target.isNear = true;
      target.wrapper.scrollIntoView({ block: "start" });
      // Goes past the queue, so the asked page doesn't wait for others; a failure reaches the
      // caller.
      await render(target);
      if (isStopped) return;
      // The page has its own proportions only now.
      target.wrapper.scrollIntoView({ block: "start" });
      const mark = target.drawn?.highlights.firstElementChild;
      // The top of the page stays in view unless the first mark ends below the visible part.
      if (mark && mark.getBoundingClientRect().bottom > scroller.getBoundingClientRect().bottom) {
        mark.scrollIntoView({ block: "center" });
      }
    },

    stop(): void {
      // Comes first, so that the failures caused by the cancelling below are passed over in
      // silence.
      isStopped = true;
      clearTimeout(settling);
      for (const observer of [keeping, drawing, resizing]) observer.disconnect();
      stopHolding();
      for (const entry of entries) {
        entry.task?.cancel();
        entry.text?.cancel();
        if (entry.drawn) entry.drawn.canvas.width = 0;
      }
      scroller.replaceChildren();
    },
  };
}

/** The library passes over a picture that it can't decode. A scan would look like an empty page. */
const lacksPicture = ({ objs }: PDFPageProxy): boolean =>
  [...(objs as Iterable<[name: string, content: unknown]>)].some(([, content]) => content === null);

function nameMissingPicture(page: HTMLElement): void {
  // A page drawn again at another size keeps its one note.
  if (page.querySelector(".tl-pdf-missing")) return;
  const note = document.createElement("p");
  note.className = "tl-pdf-missing";
  note.textContent = "A picture on this page can't be drawn here. Open the file in the system viewer to see it.";
  page.append(note);
}

function drawnParts(entry: PdfPageEntry): NonNullable<PdfPageEntry["drawn"]> {
  if (entry.drawn) return entry.drawn;
  const make = <Tag extends "canvas" | "div">(tag: Tag, className: string) =>
    Object.assign(document.createElement(tag), { className });
  const canvas = make("canvas", "tl-pdf-canvas") as HTMLCanvasElement;
  const drawn = {
    canvas,
    highlights: make("div", "tl-pdf-highlights"),
    textLayer: make("div", "tl-pdf-textlayer"),
  };
  // Marks may have been set by `show` while the page was not drawn.
  drawn.highlights.append(...entry.marks.map(markElement));
  entry.wrapper.replaceChildren(drawn.canvas, drawn.highlights, drawn.textLayer);
  entry.drawn = drawn;
  return drawn;
}

function markElement({ left, top, width, height }: MarkBox): HTMLElement {
  const mark = document.createElement("div");
  mark.className = "tl-pdf-mark";
  for (const [side, share] of Object.entries({ left, top, width, height })) {
    // A share of 0.25 becomes 25%, so marks fit at any size without being placed again.
    mark.style.setProperty(side, `${share * 100}%`);
  }
  return mark;
}
