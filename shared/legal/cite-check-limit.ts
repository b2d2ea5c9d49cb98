/** How long a text may be to have its citations checked at once, on the screen and by the assistant. */

export const MAX_CITE_CHECK_CHARS = 60_000;

const LIMIT = MAX_CITE_CHECK_CHARS.toLocaleString();

/** As much of a file's text as is checked at once, and what is said of it. */
export function cutFileText(filename: string, text: string): { text: string; note: string; isCut: boolean } {
  const isCut = text.length > MAX_CITE_CHECK_CHARS;
  const length = `${filename} — ${text.length.toLocaleString()} characters`;
  const note = isCut
    ? `${length}, over the ${LIMIT} limit. The first ${LIMIT} are loaded; check the rest separately.`
    : `${length}.`;
  return { text: text.slice(0, MAX_CITE_CHECK_CHARS), note, isCut };
}

export const cutPasteNote = (chars: number): string =>
  `The pasted text goes ${chars.toLocaleString()} characters over the ${LIMIT} limit. Its end was left out; check the rest separately.`;
