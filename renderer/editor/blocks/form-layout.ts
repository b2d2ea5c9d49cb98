/** How the lines and choices of a printed form share a row. */
import type { FieldItem } from "../../../shared/editor/records";

/** Two pairs share a row only where no label takes more than a quarter of it. */
const ROW_CHARS = 100;
const fieldLabelShare = (labels: string[]) => (Math.max(0, ...labels.map((label) => label.length)) * 100) / ROW_CHARS;

export const fieldGridPairs = (columns: number | null, labels: string[]): 1 | 2 =>
  columns === 2 && fieldLabelShare(labels) <= 25 ? 2 : 1;

/** Which lines begin a row. One that takes the rest of its row ends it. */
export function rowStarts(items: readonly FieldItem[], pairs: number): boolean[] {
  let place = 0;
  return items.map(({ full }) => {
    const isFirst = place === 0;
    place = full ? 0 : (place + 1) % pairs;
    return isFirst;
  });
}

export const checkboxColumns = (columns: number | null, options: number): number =>
  columns && columns > 0 ? columns : Math.min(4, Math.max(1, options));
