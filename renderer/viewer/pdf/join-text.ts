/** Puts the pieces in which a PDF stores its text together into lines and words. */
import type { TextContent, TextItem } from "pdfjs-dist/types/src/display/api";

export type PdfItem = TextContent["items"][number] | { str?: unknown };
export type Span = { start: number; end: number };
type Geometry = { x: number; y: number; end: number; size: number };

const WORD_GAP_EM = 0.15;
const LINE_MOVE_EM = 0.6;
const SKEW = 0.001;
const LIGATURES = /[\uFB00-\uFB06]/g;

export const isTextItem = (item: unknown): item is TextItem =>
  typeof item === "object" && item !== null && "str" in item && typeof item.str === "string";

/**
 * U+FB01 becomes "fi", so a piece can grow; spans are measured on the folded text.
 */
export const foldLigatures = (text: string): string =>
  text.replace(LIGATURES, (ligature) => ligature.normalize("NFKD"));

/** Where upright text stands on its page; nothing for text that is turned or mirrored. */
export function geometry({ transform, width, height }: Partial<TextItem>): Geometry | undefined {
  if (transform?.length !== 6) return undefined;
  const [a, b, c, d, x, y] = transform.map(Number) as [number, number, number, number, number, number];
  // `!(a > 0)` also turns away NaN, which `a <= 0` would let through.
  if (Math.abs(b) > SKEW || Math.abs(c) > SKEW || !(a > 0)) return undefined;
  const size = Math.abs(d) || height || a;
  return size > 0 ? { x, y, end: x + (width ?? 0), size } : undefined;
}

/** Pieces apart from each other are words apart. */
export function separator(before: Geometry | undefined, next: Geometry | undefined): "" | " " {
  if (!before || !next) return "";
  const size = Math.max(before.size, next.size);
  // At size 10, a baseline more than 6 away or a start more than 6 left of the previous end gives
  // a space, even when the piece before had no `hasEOL`.
  const isMoved = Math.abs(before.y - next.y) > LINE_MOVE_EM * size || before.end - next.x > LINE_MOVE_EM * size;
  return isMoved || next.x - before.end > WORD_GAP_EM * size ? " " : "";
}

/** The text, and for every piece the stretch of it that it became. */
export function joinPdfTextItems(
  items: readonly PdfItem[],
  normalize: (piece: string) => string = (piece) => piece,
): { text: string; spans: Span[] } {
  let text = "";
  let last: Geometry | undefined;
  let isLineStart = true;
  const spans = items.map((item): Span => {
    if (!isTextItem(item)) return { start: text.length, end: text.length };
    let piece = normalize(foldLigatures(item.str).replace(/[ \t\u00A0]+/g, " "));
    const place = geometry(item);
    if (piece) {
      // Spaces on both sides of a seam become one, and a line doesn't begin with one.
      if (isLineStart || text.endsWith(" ")) piece = piece.replace(/^ +/, "");
      else if (!piece.startsWith(" ")) text += separator(last, place);
    }
    // Taken after the separator, so an added space belongs to no piece.
    const start = text.length;
    text += piece;
    if (piece) isLineStart = false;
    // An empty piece doesn't count as a neighbour; the next gap is measured from the last placed
    // piece with characters.
    if (place && item.str) last = place;
    const span = { start, end: text.length };
    // The newline takes the place of a trailing space, so "One " stays four long and its span
    // still fits. At a line start nothing is added, so empty lines don't arise.
    if (item.hasEOL && !isLineStart) {
      text = text.endsWith(" ") ? `${text.slice(0, -1)}\n` : `${text}\n`;
      isLineStart = true;
    }
    return span;
  });
  // This can cut off what the last spans cover, so their ends are clamped to the shorter text.
  text = text.trimEnd();
  const clamp = (place: number) => Math.min(place, text.length);
  return { text, spans: spans.map(({ start, end }) => ({ start: clamp(start), end: clamp(end) })) };
}
