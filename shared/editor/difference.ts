/** Finds what has changed between two versions of a text or list, piece by piece. */

/** Where two sequences differ: `from` to `to` of the first one has become the pieces `start` to `end` of the second. */
export type Hunk = { from: number; to: number; start: number; end: number };

/** More work than this for one pair, and the whole middle counts as changed. */
const MAX_CELLS = 4_000_000;

export function differences<Item>(
  before: ArrayLike<Item>,
  after: ArrayLike<Item>,
  isSame: (one: Item, other: Item) => boolean = Object.is,
): Hunk[] {
  const same = (i: number, j: number) => isSame(before[i] as Item, after[j] as Item);
  let head = 0;
  while (head < before.length && head < after.length && same(head, head)) head++;
  let [to, end] = [before.length, after.length];
  while (to > head && end > head && same(to - 1, end - 1)) {
    to--;
    end--;
  }
  if (head === to && head === end) return [];
  const [rows, columns] = [to - head, end - head];
  if (rows === 0 || columns === 0 || rows * columns > MAX_CELLS) return [{ from: head, to, start: head, end }];

  /** How much of the rests behind each pair of places is common to both. */
  const common = new Uint32Array((rows + 1) * (columns + 1));
  const cell = (i: number, j: number) => i * (columns + 1) + j;
  const at = (i: number, j: number) => common[cell(i, j)] ?? 0;
  for (let i = rows - 1; i >= 0; i--) {
    for (let j = columns - 1; j >= 0; j--) {
      common[cell(i, j)] = same(head + i, head + j) ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1));
    }
  }
  const hunks: Hunk[] = [];
  for (let i = 0, j = 0; i < rows || j < columns; ) {
    if (i < rows && j < columns && same(head + i, head + j)) {
      i++;
      j++;
      continue;
    }
    const [fromRow, fromColumn] = [i, j];
    while ((i < rows || j < columns) && !(i < rows && j < columns && same(head + i, head + j))) {
      if (j >= columns || (i < rows && at(i + 1, j) >= at(i, j + 1))) i++;
      else j++;
    }
    hunks.push({ from: head + fromRow, to: head + i, start: head + fromColumn, end: head + j });
  }
  return hunks;
}
