/** Compares a quotation with its source as lawyers alter and shorten quotations. */

/** One way to write what typesetters write in many. */
export function normQuote(text: string): string {
  return (
    text
      .toLowerCase()
      // A quotation turns the marks within it: what the law calls "employer", it calls ‘employer’.
      .replace(/[“”‘’"]/g, "'")
      .replace(/[‐‑–]/g, "-")
      .replace(/\u2044/g, "/")
      .replace(/\s+/g, " ")
      .trim()
  );
}

/** `source` is already in the form of `normQuote`. */
export function quotedTextAppearsIn(source: string, quotation: string): boolean {
  const readings = new Set([quotation, quotation.replace(LINE_WRAP, ""), quotation.replace(LINE_WRAP, "-")]);
  const sources = haystackReadings(source);
  return [...readings].some((reading) => sources.some((text) => quotedReadingAppearsIn(text, reading)));
}

const LINE_WRAP = /(?<=\S)-[ \t]*\r?\n\s*(?=\S)/g;

/** The served copy may hold words that a line's end once divided. */
function haystackReadings(source: string): string[] {
  const divided = /(?<=\p{L})- (?=\p{L})/gu;
  return [...new Set([source, source.replace(divided, ""), source.replace(divided, "-")])];
}

const ELLIPSIS_OR_INSERTION = / ?(?:…|\.\.\.|\. \. \.|\[[^\]]{1,20}\]) ?/;
const EDGES = /^[\s,;:.—–-]+|[\s,;:.—–-]+$/g;

function quotedReadingAppearsIn(source: string, quotation: string): boolean {
  const needle = normQuote(quotation);
  if (source.includes(needle) || source.includes(needle.replace(/\[([^\]]{1,20})\]/g, "$1"))) return true;
  const fragments = needle
    .replace(/\[([^\]]{1,2})\]/g, "$1")
    .split(ELLIPSIS_OR_INSERTION)
    .map((fragment) => fragment.replace(EDGES, ""))
    .filter(Boolean);
  let from = 0;
  for (const fragment of fragments) {
    const at = findWords(source, fragment, from);
    if (at < 0) return false;
    from = at + fragment.length;
  }
  return fragments.length > 0;
}

/** Where a fragment stands as whole words. */
function findWords(source: string, fragment: string, from: number): number {
  const isWord = (character = "") => /[a-z\d]/.test(character);
  for (let at = source.indexOf(fragment, from); at >= 0; at = source.indexOf(fragment, at + 1)) {
    const end = at + fragment.length;
    const startsInWord = isWord(fragment[0]) && isWord(source[at - 1]);
    const endsInWord = isWord(fragment.at(-1)) && isWord(source[end]);
    if (!startsInWord && !endsInWord) return at;
  }
  return -1;
}
