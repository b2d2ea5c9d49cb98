/** The small markup in the texts of court blocks and sections: **bold**, *italic*, __underlined__, ~~struck~~. */

const INLINE_MARKS = ["bold", "italic", "underline", "strikethrough"] as const;
export type InlineMark = (typeof INLINE_MARKS)[number];
export type InlineRun = { text: string; marks: { type: InlineMark }[] };

const OPEN: Record<InlineMark, string> = { bold: "**", italic: "*", underline: "__", strikethrough: "~~" };
const ESCAPABLE = "\\*_~";
const MARKERS = "*_~";
const INVISIBLE_ON_SPACE: ReadonlySet<InlineMark> = new Set(["bold", "italic"]);

const isWord = (character: string | undefined) => character !== undefined && /^[\p{L}\p{N}]/u.test(character);
const isSpace = (character: string | undefined) => character !== undefined && /^\s/.test(character);

/**
 * Reads the text once from left to right. `buffer` gathers characters that share a look and is
 * flushed before `on` changes, so that they get the marks they were read under. A marker that
 * neither opens nor closes is kept as text.
 */
export function parseInlineRuns(text: string): InlineRun[] {
  const runs: InlineRun[] = [];
  const on: Record<InlineMark, boolean> = { bold: false, italic: false, underline: false, strikethrough: false };
  let buffer = "";
  const flush = () => {
    if (buffer) push(runs, { text: buffer, marks: INLINE_MARKS.filter((type) => on[type]).map((type) => ({ type })) });
    buffer = "";
  };
  /** A marker counts only when it closes what is open, or when something later closes it. */
  const toggle = (mark: "underline" | "strikethrough", at: number): boolean => {
    const counts = on[mark] ? isCloser(text, at, 2) : isOpener(text, at, 2) && hasCloser(text, at + 2, OPEN[mark]);
    if (!counts) return false;
    flush();
    on[mark] = !on[mark];
    return true;
  };

  let at = 0;
  while (at < text.length) {
    const character = text.charAt(at);
    const next = text.charAt(at + 1);
    // The backslash is dropped only before a character of the markup: "\*" gives a plain asterisk,
    // while "\d" stays as it is.
    if (character === "\\" && next && ESCAPABLE.includes(next)) {
      buffer += next;
      at += 2;
      continue;
    }
    if (!MARKERS.includes(character)) {
      buffer += character;
      at++;
      continue;
    }
    // Equal markers in a row are taken together. Underscores and tildes count in twos, so ten
    // underscores in a row stay text.
    const length = runLength(text, at, character);
    if (character === "*") readAsterisks(at, length);
    else if (character === "_" && length === 4 && on.underline && isCloser(text, at, 2) && isOpener(text, at + 2, 2)) {
      // One underlined piece ends and the next begins: the line goes on.
      flush();
    } else if (length !== 2 || !toggle(character === "_" ? "underline" : "strikethrough", at)) {
      buffer += character.repeat(length);
    }
    at += length;
  }
  flush();
  return runs;

  // Closes before it opens, with the asterisks still left: bold takes two, italic one. In "***a**
  // b*" the first three open both, the next two end bold after "a", and the last one ends italic.
  function readAsterisks(at: number, length: number): void {
    const closes = isCloser(text, at, length);
    const opens = isOpener(text, at, length);
    let left = length;
    flush();
    if (closes && on.bold && left >= 2) {
      on.bold = false;
      left -= 2;
    }
    if (closes && on.italic && left >= 1) {
      on.italic = false;
      left--;
    }
    const opened: InlineMark[] = [];
    if (opens && !on.bold && left >= 2 && hasCloser(text, at + length, "**")) {
      opened.push("bold");
      left -= 2;
    }
    if (opens && !on.italic && left >= 1 && hasCloser(text, at + length, "*")) {
      opened.push("italic");
      left--;
    }
    // Asterisks left over are text without the new marks, so they are flushed before those are on:
    // "****a**" gives two plain asterisks and a bold "a".
    buffer += "*".repeat(left);
    if (opened.length > 0) flush();
    for (const mark of opened) on[mark] = true;
  }
}

function runLength(text: string, at: number, character: string): number {
  let end = at;
  while (text[end] === character) end++;
  return end - at;
}

/** A whole character, also one of two units. */
const charBefore = (text: string, at: number) => Array.from(text.slice(Math.max(0, at - 2), at)).at(-1);

const charAfter = (text: string, at: number) => {
  const code = text.codePointAt(at);
  return code === undefined ? undefined : String.fromCodePoint(code);
};

/**
 * What follows must not be a space, and what stands before must be no letter or digit: "2*3" and
 * "a * b" keep their asterisks.
 */
function isOpener(text: string, at: number, length: number): boolean {
  const after = charAfter(text, at + length);
  return after !== undefined && !isSpace(after) && !isWord(charBefore(text, at));
}

function isCloser(text: string, at: number, length: number): boolean {
  const before = charBefore(text, at);
  return before !== undefined && !isSpace(before) && !isWord(charAfter(text, at + length));
}

/**
 * The lengths of a row in which each marker can close. An odd row has one asterisk to spare beside
 * the pairs; four underscores end one underline and begin the next.
 */
const USABLE: Record<string, (length: number) => boolean> = {
  "*": (length) => length % 2 === 1,
  "**": (length) => length >= 2,
  "~~": (length) => length === 2,
  __: (length) => length === 2 || length === 4,
};

function hasCloser(text: string, start: number, marker: string): boolean {
  const character = marker.charAt(0);
  let at = start;
  while (at < text.length) {
    if (text[at] === "\\" && ESCAPABLE.includes(text.charAt(at + 1) || " ")) at += 2;
    else if (text[at] !== character) at++;
    else {
      const length = runLength(text, at, character);
      if (at > start && USABLE[marker]?.(length) && isCloser(text, at, character === "*" ? length : 2)) return true;
      at += length;
    }
  }
  return false;
}

/**
 * Adds to the last run in place. Both callers hand over runs they have just made, so the runs
 * given to `normalizeInlineRuns` stay unchanged.
 */
function push(runs: InlineRun[], run: InlineRun): void {
  const last = runs.at(-1);
  if (last && sameMarks(last.marks, run.marks)) last.text += run.text;
  else runs.push(run);
}

function sameMarks(one: InlineRun["marks"], other: InlineRun["marks"]): boolean {
  return one.length === other.length && one.every(({ type }) => other.some((mark) => mark.type === type));
}

/** Without empty runs, with the marks in their order, and neighbours of the same look merged. */
function normalizeInlineRuns(runs: readonly InlineRun[]): InlineRun[] {
  const merged: InlineRun[] = [];
  for (const { text, marks } of runs) {
    const known = INLINE_MARKS.filter((type) => marks.some((mark) => mark.type === type)).map((type) => ({ type }));
    if (text) push(merged, { text, marks: known });
  }
  return merged;
}

/** Whether the two look the same on paper. */
export function runsEqual(one: readonly InlineRun[], other: readonly InlineRun[]): boolean {
  return lookOf(one) === lookOf(other);
}

/**
 * Spells out the look character by character, so it doesn't matter how the text is cut into runs:
 * bold "a b" equals bold "a", a plain space and bold "b".
 */
function lookOf(runs: readonly InlineRun[]): string {
  return normalizeInlineRuns(runs)
    .flatMap(({ text, marks }) =>
      [...text].map((character) => {
        const seen = marks.filter(({ type }) => !isSpace(character) || !INVISIBLE_ON_SPACE.has(type));
        return character + seen.map(({ type }) => OPEN[type]).join("");
      }),
    )
    .join("\0");
}

const escapeAll = (text: string) => text.replace(/[\\*_~]/g, "\\$&");

function serializeWith(runs: readonly InlineRun[], escapeText: (text: string) => string): string {
  return normalizeInlineRuns(runs)
    .map(({ text, marks }) => {
      // Spaces at the edges go outside the markers, since a marker with a space on its inner side
      // neither opens nor closes. In a run of nothing but spaces `middle` is empty, and no marker
      // is written.
      const [, before = "", middle = "", after = ""] = /^(\s*)([\s\S]*?)(\s*)$/.exec(text) ?? [];
      const wrapped = marks.reduce((inner, { type }) => OPEN[type] + inner + OPEN[type], escapeText(middle));
      return before + (middle && wrapped) + after;
    })
    .join("");
}

/** A look that goes on is closed at its end only: "***Roe v. Doe*, No. 5**" has no gap for further markers at the comma. */
function serializeNested(runs: readonly InlineRun[], [mark, ...others]: readonly InlineMark[] = INLINE_MARKS): string {
  if (!mark) return escapeAll(runs.map(({ text }) => text).join(""));
  const has = (run: InlineRun | undefined) => run?.marks.some(({ type }) => type === mark) === true;
  const groups: InlineRun[][] = [];
  // Neighbours that agree on this mark form one group, which is then split by the remaining marks
  // inside it.
  for (const run of runs) {
    const last = groups.at(-1);
    if (last && has(last[0]) === has(run)) last.push(run);
    else groups.push([run]);
  }
  return groups
    .map((group) => {
      const text = serializeNested(group, others);
      // The markers go round the first to the last character that is no space. The replacement is
      // a function, so that "$&" in the text isn't read as a pattern.
      return has(group[0]) ? text.replace(/\S(?:[\s\S]*\S)?/, (words) => OPEN[mark] + words + OPEN[mark]) : text;
    })
    .join("");
}

/**
 * A word that changes its look halfway can't be said in the markup: a marker between two letters is text. Such a
 * word takes the look of its longer part, so that no letter is lost and no asterisk gets onto the paper.
 */
export function serializeInlineRuns(runs: readonly InlineRun[]): string {
  const wanted = normalizeInlineRuns(runs);
  // Neither way of writing is sure to survive the reading, so each result is parsed again and used
  // only if it looks like what was wanted.
  for (const write of [(each: InlineRun[]) => serializeWith(each, escapeAll), serializeNested]) {
    const text = write(wanted);
    if (runsEqual(parseInlineRuns(text), wanted)) return text;
  }
  const whole = serializeWith(withWholeWords(wanted), escapeAll);
  // The look may have changed by now, so just the characters are compared. If even they differ,
  // the text goes out without marks.
  const isKept =
    parseInlineRuns(whole)
      .map((run) => run.text)
      .join("") === wanted.map((run) => run.text).join("");
  return isKept ? whole : escapeAll(wanted.map((run) => run.text).join(""));
}

function withWholeWords(runs: readonly InlineRun[]): InlineRun[] {
  const letters = runs.flatMap(({ text, marks }) => [...text].map((character) => ({ character, marks })));
  const result: InlineRun[] = [];
  for (let start = 0; start < letters.length; ) {
    const isGap = isSpace(letters[start]?.character);
    let end = start;
    while (end < letters.length && isSpace(letters[end]?.character) === isGap) end++;
    const piece = letters.slice(start, end);
    // Keyed by the `marks` array that the letters of one run share. With "un" plain and "happy"
    // bold the count is 2 to 5, and the whole word turns bold. On a tie the earlier run wins, as
    // the sort is stable.
    const counts = new Map<InlineRun["marks"], number>();
    for (const { marks } of piece) counts.set(marks, (counts.get(marks) ?? 0) + 1);
    const [marks = []] = [...counts].sort((a, b) => b[1] - a[1])[0] ?? [];
    result.push({ text: piece.map(({ character }) => character).join(""), marks });
    start = end;
  }
  return result;
}

/** The words without their markup. */
export const plainText = (text: string) =>
  parseInlineRuns(text)
    .map((run) => run.text)
    .join("");
