/**
 * Cuts a document's text into what one call may return. Paged text carries a line "[p.N]" before each page,
 * by which the model cites; every window that stops short names the exact next call.
 */
import { TOOL_RESULT_MAX_CHARS } from "../../agent/result-budget";

const MAX_CHARS = TOOL_RESULT_MAX_CHARS;

export type PageWindow = {
  text: string;
  /** The character limit cut the window. One that stops at the page limit is whole. */
  truncated: boolean;
  /** Only for paged text. */
  totalPages?: number;
  /** The last page returned whole. */
  endPage?: number;
  /**
   * The page of which only a part was returned. It comes with next.startChar and without endPage,
   * since no page was finished.
   */
  partialPage?: number;
  /**
   * Absent when nothing follows. For paged text, startChar is there only when the next call goes
   * on inside the same page.
   */
  next?: { startPage: number; startChar?: number };
  /** The request lies past the end of the text. */
  isPastEnd?: true;
  /**
   * Empty only when a text without pages was returned whole from its first character.
   */
  note: string;
};

/** `raw` runs from the marker to the next one, `content` is the page's own text. */
export type PageSegment = { page: number; raw: string; content: string };

/** A marker stands alone on its line and page numbers only grow: a "[p.3]" inside a document's text starts no page. */
export function parseSegments(text: string): PageSegment[] {
  const markers: { page: number; start: number; contentStart: number }[] = [];
  for (const { 0: marker, 1: digits, index } of text.matchAll(/^\[p\.(\d+)\](?:\r?\n|$)/gm)) {
    const page = Number(digits);
    // Compared with the last marker accepted, or with 0 for the first. Of the markers 1, 2, 1, 3
    // the second 1 is passed over and stays in the content of page 2. Gaps in the numbers are
    // allowed.
    if (page > (markers.at(-1)?.page ?? 0)) markers.push({ page, start: index, contentStart: index + marker.length });
  }
  return markers.map(({ page, start, contentStart }, index) => {
    // A page ends where the next accepted marker starts, the last one at the end of the text. Text
    // before the first marker belongs to no segment.
    const end = markers[index + 1]?.start ?? text.length;
    return { page, raw: text.slice(start, end), content: text.slice(contentStart, end) };
  });
}

export function pageSlice(
  text: string,
  startPage: number,
  maxPages: number,
  startChar = 0,
  { unpaged = false, totalPages: knownPages }: { unpaged?: boolean; totalPages?: number } = {},
): PageWindow {
  const segments = unpaged ? [] : parseSegments(text);
  // Text without markers is read as one piece, unless the caller knows a page count: then the
  // missing markers mean that the requested pages aren't in this text.
  if (unpaged || (segments.length === 0 && knownPages === undefined)) return unpagedSlice(text, startPage, startChar);
  const last = segments.at(-1);
  // A known count wins over the last marker, because the text may hold only some pages of a longer
  // document.
  const totalPages = knownPages ?? last?.page ?? 0;
  // Takes the first page at or after startPage, so a number missing from the text leads to the
  // next one present.
  const firstIndex = segments.findIndex(({ page }) => page >= startPage);
  const first = segments[firstIndex];
  if (!first) {
    const base = `startPage ${startPage} is past the last page (${totalPages} pages)`;
    const rest =
      last && last.content.length > MAX_CHARS
        ? `. Page ${last.page} is ${last.content.length} characters, longer than one call returns; if a previous call returned it in part, continue it with startPage: ${last.page} and the startChar that call's note gave.`
        : " — nothing further to read.";
    return { text: "", truncated: false, totalPages, isPastEnd: true, note: base + rest };
  }

  // The next page in the text or, after its last one, the next by number while the count allows
  // it. With pages 1–25 extracted of 60, page 25 is followed by 26; with 25 of 25 nothing follows.
  const pageAfter = (index: number): number | undefined => {
    const page = segments[index]?.page ?? totalPages;
    return segments[index + 1]?.page ?? (page < totalPages ? page + 1 : undefined);
  };
  const { page } = first;
  const length = first.content.length;
  // startChar counts within startPage. If a later page had to stand in for that one, the offset
  // means nothing there and reading begins at 0.
  const offset = page === startPage ? startChar : 0;
  // An offset of 0 passes even on an empty page, which is then returned as a whole page with its
  // marker.
  if (offset > 0 && offset >= length) {
    const after = pageAfter(firstIndex);
    const note = `startChar ${offset} is past the end of page ${page} (${length} characters).`;
    if (after === undefined) {
      return { text: "", truncated: false, totalPages, isPastEnd: true, note: `${note} Nothing further to read.` };
    }
    const next = { startPage: after };
    return { text: "", truncated: false, totalPages, next, note: `${note} Continue with startPage: ${after}.` };
  }

  const pages = `${totalPages} page${totalPages === 1 ? "" : "s"}`;
  // A page read from its start must fit with its marker. If only the content fits, the page skips
  // the branch below and is returned complete under a part heading instead of its marker.
  const isWhole = offset === 0 && first.raw.length <= MAX_CHARS;
  if (!isWhole && length - offset > MAX_CHARS) {
    // The end is exclusive and so serves as the next startChar. With a limit of 1,000, a page of
    // 2,500 characters read from 1,000 shows characters 1001–2000 and goes on with startChar 2000.
    const end = offset + MAX_CHARS;
    const hasNoBreaks =
      " This document has no page breaks (Word files, emails and text files read as one page), so it continues by startChar.";
    return {
      text: `${partHeading(page, offset, end, length)}${first.content.slice(offset, end)}`,
      truncated: true,
      totalPages,
      partialPage: page,
      next: { startPage: page, startChar: end },
      note: `Showing page ${page}, characters ${offset + 1}–${end} of ${length} (the document has ${pages}). Page ${page} is longer than one call returns (${MAX_CHARS} characters), so it was returned in part — the rest of it has NOT been read. Continue with startPage: ${page}, startChar: ${end}.${totalPages === 1 ? hasNoBreaks : ""}`,
    };
  }

  const taken = [isWhole ? first.raw : partHeading(page, offset, length, length) + first.content.slice(offset)];
  // The part heading isn't counted: the limit is applied to the document's own text.
  let used = isWhole ? first.raw.length : length - offset;
  let truncated = false;
  let lastIndex = firstIndex;
  for (const segment of segments.slice(firstIndex + 1)) {
    // The limit goes by page number, not by pages found: startPage 5 and maxPages 3 stop before
    // page 8. Leaving here keeps truncated false.
    if (segment.page >= startPage + maxPages) break;
    // Further pages are added whole or not at all, so that the next call can begin at a page's
    // start without a startChar.
    truncated = used + segment.raw.length > MAX_CHARS;
    if (truncated) break;
    taken.push(segment.raw);
    used += segment.raw.length;
    lastIndex++;
  }
  const endPage = segments[lastIndex]?.page ?? page;
  const after = pageAfter(lastIndex);
  const further = endPage > page ? ` and pages ${page + 1}–${endPage}` : "";
  const shown =
    offset > 0
      ? `Showing the rest of page ${page} (characters ${offset + 1}–${length})${further} of ${pages}.`
      : `Showing pages ${page}–${endPage} of ${totalPages}.`;
  return {
    text: taken.join(""),
    truncated,
    totalPages,
    endPage,
    ...(after !== undefined && { next: { startPage: after } }),
    note: `${shown} ${whatFollows(after, truncated)}`,
  };
}

function whatFollows(after: number | undefined, isCut: boolean): string {
  if (after === undefined) return "That is the end of the document.";
  const goOn = `Continue with startPage: ${after}.`;
  return isCut
    ? `Page ${after} did not fit in this call's ${MAX_CHARS}-character limit and has NOT been read. ${goOn}`
    : goOn;
}

/**
 * Keeps "[p.N]" for citing, but with words after it on the line, so parseSegments doesn't take a
 * part for a whole page. Offsets count from 0, the characters shown from 1.
 */
const partHeading = (page: number, from: number, to: number, length: number) =>
  `[p.${page}] (characters ${from + 1}–${to} of ${length})\n`;

/**
 * Here startChar counts through the whole text. A startPage above 1 is answered with a note that
 * points to startChar, not with text from the beginning.
 */
export function unpagedSlice(text: string, startPage: number, startChar: number): PageWindow {
  const { length } = text;
  const pastEnd = (note: string): PageWindow => ({ text: "", truncated: false, isPastEnd: true, note });
  if (startPage > 1) {
    return pastEnd(
      `This document has no page breaks, so there is no page ${startPage}. It is ${length} characters; continue reading it with startChar (startPage 1).`,
    );
  }
  // An empty text read from 0 isn't past its end: it gives an empty window with no note.
  if (startChar > 0 && startChar >= length) {
    return pastEnd(
      `startChar ${startChar} is past the end of the text (${length} characters). Nothing further to read.`,
    );
  }
  const end = Math.min(startChar + MAX_CHARS, length);
  const window = { text: text.slice(startChar, end), truncated: end < length };
  if (startChar === 0 && end === length) return { ...window, note: "" };
  const shown = `Showing characters ${startChar + 1}–${end} of ${length}.`;
  if (end === length) return { ...window, note: `${shown} That is the end of the text.` };
  return {
    ...window,
    next: { startPage: 1, startChar: end },
    note: `${shown} The rest has NOT been read — this call returns at most ${MAX_CHARS} characters. Continue with startChar: ${end}.`,
  };
}

/** What of a window goes into the tool's result. */
export function windowFields({ totalPages, endPage, truncated, partialPage, next }: PageWindow, startChar: number) {
  return {
    ...(totalPages !== undefined && { totalPages }),
    ...(endPage !== undefined && { endPage }),
    ...(startChar > 0 && { startChar }),
    truncated,
    ...(partialPage !== undefined && { partialPage }),
    ...(next && { next }),
  };
}

/**
 * Less strict than parseSegments: it also removes a marker with words after it or a number out of
 * order. It serves to measure how much text there is, not to divide it into pages.
 */
export function withoutPageMarkers(text: string): string {
  return text.replace(/^\[p\.\d+\]/gm, "").trim();
}
