/** Finds the quotations of a text by their marks. Whether the quoted words are true is judged elsewhere. */

export type Quotation = {
  /** The place of the opening mark. */
  start: number;
  /** Both marks included. */
  length: number;
  inner: string;
};
type QuotationScan = { paired: Quotation[]; unpairedOpens: number[] };

const OPENING_PUNCT = new Set("([{—–-:/'‘“");
const CLOSING_PUNCT = new Set(".,;:!?)]}—–-'’”…");

/** The quotations of a text. A curly mark closes only a curly one, a straight mark only a straight one. */
export function scanQuotations(text: string): QuotationScan {
  const paired: Quotation[] = [];
  const unpairedOpens: number[] = [];
  let open: { at: number; isCurly: boolean } | undefined;
  const close = (at: number) => {
    if (!open) return;
    paired.push({ start: open.at, length: at + 1 - open.at, inner: text.slice(open.at + 1, at) });
    open = undefined;
  };
  for (const { index: at, 0: mark } of text.matchAll(/["“”]/g)) {
    if (mark === "“") open ??= { at, isCurly: true };
    else if (mark === "”") {
      if (open?.isCurly) close(at);
    } else if (!open?.isCurly) {
      const before = text[at - 1] ?? " ";
      const after = text[at + 1] ?? " ";
      const opens = (isBlank(before) || OPENING_PUNCT.has(before)) && !isBlank(after);
      const closes = !isBlank(before) && (isBlank(after) || CLOSING_PUNCT.has(after));
      if (open && closes) close(at);
      else if (open && opens) {
        unpairedOpens.push(open.at);
        open = { at, isCurly: false };
      } else if (!open && (opens || !(closes || /\d/.test(before)))) open = { at, isCurly: false };
    }
  }
  if (open) unpairedOpens.push(open.at);
  return { paired, unpairedOpens };
}

/** Between single marks, past "don't" and "the tenants' rights"; "'90s" opens nothing. */
const SINGLE_MARKS =
  /(?<=^|[\s([—–-])(?:'(?!\d\ds?\b)(?=[\p{L}\d[])((?:[^'"“”\n]|(?<=\p{L})'(?=\p{L})){8,600}?)'|‘((?:[^‘“”\n]|\n(?!\s*\n)){8,600}?)’)(?=[\s.,;:?!)\]—]|$)/gmu;

/** Quotations in single marks as in double ones, each at its place; those within another quotation stay. */
export function withDoubleMarks(text: string): string {
  const { paired } = scanQuotations(text);
  return text.replace(SINGLE_MARKS, (written: string, straight?: string, curly?: string, at = 0) =>
    paired.some(({ start, length }) => at > start && at < start + length) ? written : `“${straight ?? curly}”`,
  );
}

function isBlank(character: string): boolean {
  return /\s/.test(character);
}
