/** The pages of the matter's documents as the search for a missing record looks at them. */
import { PAGE_NUMBER, sameOnEveryPage } from "../../../../shared/documents/running-heads";
import { baseName } from "../../../../shared/file-names";
import type { RecordText } from "./record-texts";

export type RecordPage = {
  /** Nothing when the text isn't parted into pages. */
  number?: number;
  /** Without its ending. */
  fileName: string;
  /** The words of the file's name, then the page. */
  text: string;
  lower: string;
  words: ReadonlySet<string>;
  /** Words that the page writes with a capital only, in lower case. */
  nameLike: readonly string[];
};

const PAGE_MARK = /^\[p\.(\d+)\][^\S\n]*$/gm;

export function* pagesOf({ path, text }: RecordText): Generator<RecordPage> {
  const fileName = baseName(path).replace(/\.[A-Za-z0-9]{2,5}$/, "");
  const fileWords = fileName.replace(/[_\-–—.()[\]]+/g, " ");
  const marks = Array.from(text.matchAll(PAGE_MARK));
  if (marks.length === 0 && text.trim() !== "") yield readPage(fileName, `${fileWords}\n${text}`);
  for (const [place, { 0: mark, 1: number, index }] of marks.entries()) {
    const page = text.slice(index + mark.length, marks[place + 1]?.index);
    if (page.trim() !== "") yield { number: Number(number), ...readPage(fileName, `${fileWords}\n${page}`) };
  }
}

/** Its pages in their places; none when the text isn't parted into pages. */
export function numberedPages(text: string): string[] {
  const [, ...parts] = text.split(PAGE_MARK);
  const pages: string[] = [];
  for (let at = 0; at < parts.length; at += 2) {
    // Anybody can write such a line into a document, with any number.
    if (Number(parts[at]) === pages.length + 1) pages.push(parts[at + 1] ?? "");
    else if (pages.length > 0) pages.push(`${pages.pop()}${parts[at + 1] ?? ""}`);
  }
  return pages;
}

/**
 * The text as one reads it over the edges of pages. Page numbers and running heads, which stand between two halves of a
 * sentence, go to its end.
 */
export function readOverPages(text: string): string {
  const pages = text.split(PAGE_MARK).filter((_, place) => place % 2 === 0);
  if (pages.length < 3) return pages.join("\n");
  const edges = pages.map((page) => {
    const lines = page.trim().split("\n");
    return { lines, first: sameOnEveryPage(lines[0]), last: sameOnEveryPage(lines.at(-1)) };
  });
  const counts = new Map<string, number>();
  for (const { first, last } of edges) {
    for (const line of new Set([first, last])) counts.set(line, (counts.get(line) ?? 0) + 1);
  }
  const isMarginal = (line: string) => line !== "" && (PAGE_NUMBER.test(line) || (counts.get(line) ?? 0) > 2);
  const marginal: string[] = [];
  const read = edges.map(({ lines, first, last }) => {
    const start = isMarginal(first) ? 1 : 0;
    const end = lines.length - (lines.length > 1 && isMarginal(last) ? 1 : 0);
    marginal.push(...lines.slice(0, start), ...lines.slice(end));
    return lines.slice(start, end).join("\n");
  });
  return [...read, "", ...marginal].join("\n");
}

function readPage(fileName: string, text: string): RecordPage {
  const lower = text.toLowerCase();
  const uncapitalized = new Set(text.match(/(?<![A-Za-z])[a-zà-ÿ]{4,}(?![A-Za-z])/g));
  const capitalized = text.match(/(?<![A-Za-z])(?:[A-Z][a-zà-ÿ]{3,}|[A-Z]{4,})(?![A-Za-z])/g) ?? [];
  const nameLike = new Set(capitalized.map((word) => word.toLowerCase()));
  return {
    fileName,
    text,
    lower,
    words: new Set(lower.match(/[a-zà-ÿ]{4,}/g)),
    nameLike: [...nameLike].filter((word) => !uncapitalized.has(word)),
  };
}

/** Where a term stands as a whole word. */
export function* wordPlaces(text: string, term: string): Generator<number> {
  for (let at = text.indexOf(term); at >= 0; at = text.indexOf(term, at + term.length)) {
    if (!isPlainWordChar(text, at - 1) && !isPlainWordChar(text, at + term.length)) yield at;
  }
}

function isPlainWordChar(text: string, place: number): boolean {
  return /[A-Za-z0-9]/.test(text.charAt(place));
}

/** Acronyms are told from words by their capitals alone. */
export function placesOfTerm({ text, lower }: Pick<RecordPage, "text" | "lower">, term: string): Generator<number> {
  return /^[A-Z]{2,6}$/.test(term) ? wordPlaces(text, term) : wordPlaces(lower, term);
}

const TITLE_CHARS = 300;
const TITLE_LINE_CHARS = 70;

/** Whether a term names the page rather than being mentioned on it. */
export function inTitlePosition({ text }: RecordPage, term: string): boolean {
  const stands = (piece: string) => !placesOfTerm({ text: piece, lower: piece.toLowerCase() }, term).next().done;
  if (stands(text.slice(0, TITLE_CHARS))) return true;
  return text.split("\n").some((line) => line.trim().length <= TITLE_LINE_CHARS && stands(line));
}

const RECORDING = /\.(?:m4a|mp3|wav|wma|aac|mp4|mov|avi|wmv|m4v)$/i;
const SPOKEN_LINE = /^\s*(?:\d{1,2}\s+)?[QA][.:]?\s+\S/;
const NUMBERED_LINE = /^[ \t]*\d{1,2}[ \t]+\S|(?:^|[ \t])\d{1,2}[ \t]*$/;
const MIN_SPOKEN_LINES = 4;
const MIN_NUMBERED_LINES = 10;

/** Who testifies speaks of records; the record itself lies elsewhere. */
export function looksLikeTestimony(path: string, pageText: string): boolean {
  if (RECORDING.test(path)) return true;
  const lines = pageText.split("\n").filter((line) => line.trim() !== "");
  if (lines.filter((line) => SPOKEN_LINE.test(line)).length >= MIN_SPOKEN_LINES) return true;
  const numbered = lines.filter((line) => NUMBERED_LINE.test(line)).length;
  return numbered >= MIN_NUMBERED_LINES && numbered >= lines.length / 2;
}
