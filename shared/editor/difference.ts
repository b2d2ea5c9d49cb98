/** Finds what has changed between two versions of a text or list, piece by piece. */

/** Where two sequences differ: `from` to `to` of the first one has become the pieces `start` to `end` of the second. */
export type Hunk = { from: number; to: number; start: number; end: number };

/** A larger table than this takes too much memory: the sequences are halved first. */
const MAX_CELLS = 4_000_000;

type IsSameAt = (i: number, j: number) => boolean;

export function differences<Item>(
  before: ArrayLike<Item>,
  after: ArrayLike<Item>,
  isSame: (one: Item, other: Item) => boolean = Object.is,
  /** Pairs of places, in their order, whose pieces are known to be the same. */
  known: readonly (readonly [number, number])[] = [],
): Hunk[] {
  const hunks: Hunk[] = [];
  const isSameAt: IsSameAt = (i, j) => isSame(before[i] as Item, after[j] as Item);
  let [from, start] = [0, 0];
  for (const [to, end] of [...known, [before.length, after.length] as const]) {
    compare({ from, to, start, end }, isSameAt, hunks);
    [from, start] = [to, end];
  }
  return hunks;
}

function compare(part: Hunk, isSameAt: IsSameAt, hunks: Hunk[]): void {
  let { from, to, start, end } = part;
  while (from < to && start < end && isSameAt(from, start)) {
    from++;
    start++;
  }
  while (to > from && end > start && isSameAt(to - 1, end - 1)) {
    to--;
    end--;
  }
  const [rows, columns] = [to - from, end - start];
  if (rows === 0 || columns === 0) {
    if (rows + columns > 0) addHunk(hunks, { from, to, start, end });
  } else if (rows * columns > MAX_CELLS) {
    const [row, column] = findMiddle(rows, columns, (i, j) => isSameAt(from + i, start + j));
    compare({ from, to: from + row, start, end: start + column }, isSameAt, hunks);
    compare({ from: from + row, to, start: start + column, end }, isSameAt, hunks);
  } else {
    compareInTable({ from, to, start, end }, isSameAt, hunks);
  }
}

function compareInTable({ from, to, start, end }: Hunk, isSameAt: IsSameAt, hunks: Hunk[]): void {
  const [rows, columns] = [to - from, end - start];
  const same: IsSameAt = (i, j) => isSameAt(from + i, start + j);
  /** How much of the rests behind each pair of places is common to both. */
  const common = new Uint32Array((rows + 1) * (columns + 1));
  const cell = (i: number, j: number) => i * (columns + 1) + j;
  const at = (i: number, j: number) => common[cell(i, j)] ?? 0;
  for (let i = rows - 1; i >= 0; i--) {
    for (let j = columns - 1; j >= 0; j--) {
      common[cell(i, j)] = same(i, j) ? at(i + 1, j + 1) + 1 : Math.max(at(i + 1, j), at(i, j + 1));
    }
  }
  for (let i = 0, j = 0; i < rows || j < columns; ) {
    if (i < rows && j < columns && same(i, j)) {
      i++;
      j++;
      continue;
    }
    const [fromRow, fromColumn] = [i, j];
    while ((i < rows || j < columns) && !(i < rows && j < columns && same(i, j))) {
      if (j >= columns || (i < rows && at(i + 1, j) >= at(i, j + 1))) i++;
      else j++;
    }
    addHunk(hunks, { from: from + fromRow, to: from + i, start: start + fromColumn, end: start + j });
  }
}

/** A change that was halved is still one. */
function addHunk(hunks: Hunk[], hunk: Hunk): void {
  const last = hunks.at(-1);
  if (last?.to === hunk.from && last.end === hunk.start) Object.assign(last, { to: hunk.to, end: hunk.end });
  else hunks.push(hunk);
}

/**
 * A pair of places through which a shortest way from one sequence to the other leads (Myers, "An O(ND) Difference
 * Algorithm and Its Variations", 1986). It is looked for from both ends at once, and takes long only where much differs.
 */
function findMiddle(rows: number, columns: number, same: IsSameAt): [number, number] {
  const delta = rows - columns;
  const isOdd = delta % 2 !== 0;
  const origin = rows + columns + 1;
  /** For each diagonal, how far one gets with the changes so far: from the start, and from the end backwards. */
  const [ahead, back] = [new Int32Array(2 * origin + 1), new Int32Array(2 * origin + 1)];
  const step = (reached: Int32Array, changes: number, diagonal: number, isSame: IsSameAt) => {
    const at = origin + diagonal;
    const [below, above] = [reached[at - 1] ?? 0, reached[at + 1] ?? 0];
    let row = diagonal === -changes || (diagonal !== changes && below < above) ? above : below + 1;
    while (row < rows && row - diagonal < columns && isSame(row, row - diagonal)) row++;
    reached[at] = row;
    return row;
  };
  for (let changes = 0; ; changes++) {
    const lowest = -changes + 2 * Math.max(0, changes - columns);
    const highest = changes - 2 * Math.max(0, changes - rows);
    for (let diagonal = lowest; diagonal <= highest; diagonal += 2) {
      const row = step(ahead, changes, diagonal, same);
      const opposite = delta - diagonal;
      const isMet = isOdd && Math.abs(opposite) < changes && row + (back[origin + opposite] ?? 0) >= rows;
      if (isMet) return [row, row - diagonal];
    }
    for (let diagonal = lowest; diagonal <= highest; diagonal += 2) {
      const row = step(back, changes, diagonal, (i, j) => same(rows - 1 - i, columns - 1 - j));
      const opposite = delta - diagonal;
      const isMet = !isOdd && Math.abs(opposite) <= changes && row + (ahead[origin + opposite] ?? 0) >= rows;
      if (isMet) return [rows - row, columns - row + diagonal];
    }
  }
}
