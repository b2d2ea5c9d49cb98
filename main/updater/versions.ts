/** The forgiving way to read versions: a feed's text is compared as far as it can be read, and never fails. */

type Version = { core: [number, number, number]; pre: (number | string)[] | undefined };

export function compareVersions(a: string, b: string): -1 | 0 | 1 {
  const [left, right] = [parse(a), parse(b)];
  for (const [index, number] of left.core.entries()) {
    const order = sign(number - (right.core[index] ?? 0));
    if (order !== 0) return order;
  }
  // A version with a pre-release part sorts below the same core without one, so 1.2.0-beta.1 comes
  // before 1.2.0. Two plain versions with equal cores are equal.
  if (!left.pre || !right.pre) return left.pre ? -1 : right.pre ? 1 : 0;
  return compareLists(left.pre, right.pre, comparePieces);
}

export const versionAtLeast = (current: string, target: string): boolean => compareVersions(current, target) >= 0;

/** Compares piece by piece; the list that ends first is the lower one. */
export function compareLists<Piece>(
  a: Piece[],
  b: Piece[],
  comparePiece: (a: Piece, b: Piece) => -1 | 0 | 1,
): -1 | 0 | 1 {
  for (const [index, piece] of a.entries()) {
    const other = b[index];
    if (other === undefined) return 1;
    const order = comparePiece(piece, other);
    if (order !== 0) return order;
  }
  // Here every piece of `a` matched, so only a longer `b` can still decide: ["beta"] against
  // ["beta", 1] gives -1.
  return a.length < b.length ? -1 : 0;
}

export const sign = (difference: number): -1 | 0 | 1 => (difference < 0 ? -1 : difference > 0 ? 1 : 0);
export const compareTexts = (a: string, b: string): -1 | 0 | 1 => (a < b ? -1 : a > b ? 1 : 0);

function parse(text: string): Version {
  // Only the first hyphen divides core from pre-release; later ones are joined back, so
  // "v1.2.0-rc-1.2" gives the core 1.2.0 and the pieces "rc-1" and 2.
  const [core = "", ...rest] = text.trim().replace(/^v/, "").split("-");
  // Only leading digits count: "3rc" reads as 3 and "x" as 0, which keeps NaN out of the
  // comparison.
  const numbers = core.split(".").map((piece) => Number(/^\d+/.exec(piece)?.[0] ?? 0));
  const pre = rest.length > 0 ? rest.join("-").split(".") : undefined;
  return {
    core: [numbers[0] ?? 0, numbers[1] ?? 0, numbers[2] ?? 0],
    pre: pre?.map((piece) => (/^\d+$/.test(piece) ? Number(piece) : piece)),
  };
}

function comparePieces(a: number | string, b: number | string): -1 | 0 | 1 {
  if (typeof a === "number" && typeof b === "number") return sign(a - b);
  if (typeof a === "string" && typeof b === "string") return compareTexts(a, b);
  // A number sorts below a text, so beta.2 comes before beta.x.
  return typeof a === "number" ? -1 : 1;
}
