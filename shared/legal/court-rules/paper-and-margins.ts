/** The paper size (letter, legal, A4) and the margins that a court wants, also those of the first page. */
import type { MarginTable } from "./record";

export const TWIPS_PER_INCH = 1440;

const PAPER_TWIPS = new Map([
  ["letter", { width: 12_240, height: 15_840 }],
  ["legal", { width: 12_240, height: 20_160 }],
  ["a4", { width: 11_906, height: 16_838 }],
]);

export function paperTwips(paperSize: string | null): { width: number; height: number } | undefined {
  return PAPER_TWIPS.get(paperSize?.toLowerCase() ?? "");
}

/** In inches. The first page's top is never less than the others'. */
export type PageMargins = Record<"top" | "right" | "bottom" | "left" | "firstPageTop", number>;

export function pageMargins(table: MarginTable | null): PageMargins | undefined {
  if (!table) return undefined;
  const { all = 0, sides = 0 } = table;
  const top = Math.max(all, table.top ?? 0);
  const margins = {
    top,
    right: Math.max(all, table.right ?? 0, sides),
    bottom: Math.max(all, table.bottom ?? 0),
    left: Math.max(all, table.left ?? 0, sides),
    firstPageTop: Math.max(top, table.firstPageTop ?? 0),
  };
  return margins.firstPageTop + margins.right + margins.bottom + margins.left > 0 ? margins : undefined;
}

export function requiredMargins(table: MarginTable | null): Omit<PageMargins, "firstPageTop"> | undefined {
  const margins = pageMargins(table);
  return margins && { top: margins.firstPageTop, right: margins.right, bottom: margins.bottom, left: margins.left };
}
