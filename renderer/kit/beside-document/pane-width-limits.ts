import { readStored } from "../stored";

/** How wide the pane is that shows a document beside the page. Its width is kept as a share of the window's. */
export const SLIDE_MS = 360;
export const WIDTH_STORAGE_KEY = "tolvo-law.viewer.width.v2";
export const DEFAULT_WIDTH_FRAC = 0.5;
export const MIN_WIDTH_FRAC = 0.3;
export const MAX_WIDTH_FRAC = 0.85;
/** The narrowest that a share or a drag makes the pane, where the window has room for it. */
export const MIN_WIDTH_PX = 480;
/** The narrowest it ever is. */
export const HARD_MIN_PX = 320;
/** What the pane leaves to the rest of the window. */
export const RESERVED_CHROME_PX = 356;
export const CHAT_MIN_PX = 380;
/** A row with less room shows the document alone. */
export const BESIDE_MIN_PX = MIN_WIDTH_PX + CHAT_MIN_PX;

// The title row, as it is laid out: its actions move below the title when these no longer fit.
export const TITLE_MIN = 160;
export const ACTION_GAP = 12;
export const ROW_GAP = 12;
export const ROW_PADDING = 40;

export const clampFrac = (fraction: number): number =>
  Number.isNaN(fraction) ? DEFAULT_WIDTH_FRAC : Math.min(MAX_WIDTH_FRAC, Math.max(MIN_WIDTH_FRAC, fraction));

export const fitPx = (windowWidth: number): number => Math.max(HARD_MIN_PX, windowWidth - RESERVED_CHROME_PX);

export function widthFromFrac(fraction: number, windowWidth: number): number {
  const fit = fitPx(windowWidth);
  const upper = Math.min(MAX_WIDTH_FRAC * windowWidth, fit);
  const lower = Math.min(MIN_WIDTH_PX, fit);
  return Math.round(Math.max(lower, Math.min(upper, fraction * windowWidth)));
}

export function readSavedFrac(windowWidth: number): number {
  const saved = Number.parseFloat(readStored(WIDTH_STORAGE_KEY) ?? "");
  // Earlier versions kept pixels.
  return clampFrac(saved > 1 ? saved / windowWidth : saved);
}
