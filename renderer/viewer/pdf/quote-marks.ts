/** The boxes that mark a quotation on a page of a PDF, as shares of the page, so that they fit it at any size. */
import type { PageViewport } from "pdfjs-dist";
import type { TextContent, TextItem } from "pdfjs-dist/types/src/display/api";
import { blankLineNumbers } from "../../../shared/documents/line-numbers";
import { locateQuote } from "../text/locate-quote";
import { isTextItem, joinPdfTextItems, type Span } from "./join-text";

export type MarkBox = { left: number; top: number; width: number; height: number };
/** Boxes for each of the pages that were looked at. */
export type QuoteMarks = { isExact: boolean; boxes: MarkBox[][] /** Where a further search goes on. */; end: number };

type Viewport = Pick<PageViewport, "width" | "height" | "convertToViewportPoint">;
export type PageText = Pick<TextContent, "styles"> & {
  items: TextItem[];
  viewport: Viewport;
  text: string;
  spans: Span[];
};

export function joinPage({ items, styles }: Pick<TextContent, "items" | "styles">, viewport: Viewport): PageText {
  const texts = items.filter(isTextItem);
  return { items: texts, styles, viewport, ...joinPdfTextItems(texts) };
}

const DEFAULT_HEIGHT = 10;
/** What of a letter's height hangs below its line. */
const BELOW_LINE = 0.22;

/** Marks a quotation on pages that follow each other, at its first place behind `after`. */
export function quoteMarks(
  pages: readonly PageText[],
  quote: string,
  after = 0,
  /** The pages' texts, or others in which every letter has the same place. */
  texts: readonly string[] = pages.map(({ text }) => text),
): QuoteMarks | undefined {
  const place = locateQuote(texts.join("\n").slice(after), quote);
  if (!place) return undefined;
  const found = { start: place.start + after, end: place.end + after };
  let offset = 0;
  const boxes = pages.map(({ items, styles, viewport, text, spans }, page) => {
    const words = blankLineNumbers(texts[page] ?? text);
    const [begin, finish] = [found.start - offset, found.end - offset];
    offset += text.length + 1;
    return items.flatMap((item, index) => {
      const { start, end } = spans[index] ?? { start: 0, end: 0 };
      const [from, to] = [Math.max(begin, start), Math.min(finish, end)];
      if (!words.slice(from, to).trim()) return [];
      const share = widthShares(text.slice(start, end), styles[item.fontName]?.fontFamily);
      return [boxOf(item, viewport, share(from - start), share(to - start))];
    });
  });
  return { isExact: place.isExact, boxes, end: found.end };
}

/** The parallelogram on which the piece stands, from one share of its width to another. */
function boxOf({ transform, width = 0, height }: TextItem, viewport: Viewport, from: number, to: number): MarkBox {
  const [a, b, c, d, x, y] = transform.map(Number) as [number, number, number, number, number, number];
  const tall = Math.hypot(c, d) || height || DEFAULT_HEIGHT;
  const along = unit(a, b);
  const up = unit(c, d);
  const corners = [from, to].flatMap((share) =>
    [-BELOW_LINE, 1 - BELOW_LINE].map((rise) =>
      viewport.convertToViewportPoint(
        x + along.x * width * share + up.x * tall * rise,
        y + along.y * width * share + up.y * tall * rise,
      ),
    ),
  );
  const [xs, ys] = [corners.map((corner) => Number(corner[0])), corners.map((corner) => Number(corner[1]))];
  const [left, top] = [Math.min(...xs), Math.min(...ys)];
  return {
    left: left / viewport.width,
    top: top / viewport.height,
    width: (Math.max(...xs) - left) / viewport.width,
    height: (Math.max(...ys) - top) / viewport.height,
  };
}

function unit(x: number, y: number): { x: number; y: number } {
  const length = Math.hypot(x, y) || 1;
  return { x: x / length, y: y / length };
}

let measuring: CanvasRenderingContext2D | null | undefined;

/** How far into a piece its first letters reach; measured in a like face, since the document's own can't be asked. */
function widthShares(piece: string, fontFamily = "serif"): (letters: number) => number {
  if (measuring === undefined) measuring = document.createElement("canvas").getContext("2d");
  const context = measuring;
  if (!context) return (letters) => letters / (piece.length || 1);
  context.font = `32px ${fontFamily}`;
  const whole = context.measureText(piece).width || 1;
  return (letters) => (letters >= piece.length ? 1 : context.measureText(piece.slice(0, letters)).width / whole);
}
