/** Testimony is cited by page and line: tells on which page of a transcript words stand that a paper cites elsewhere. */
import { placeOfQuote } from "./place-of-quote";

/** "Whitlock Dep. 47:18-19", "Trial Tr. at 12:3", and "Id. at 47:18" */
const PLACE_BEHIND =
  /^[\s.,;:”"’)(*_]*(?:[Ss]ee )?(?:Id\.[*_]*|(?:[\p{L}\d][\p{L}\d.’'&-]* ){0,5}(?:Dep|Tr)\.(?: Tr\.)?)(?: at)?,? (\d{1,4}):\d/u;
const BEHIND_CHARS = 120;

/** The transcript's page that is cited right behind a quotation. */
export function transcriptPageBehind(text: string, end: number): number | undefined {
  const [, page] = PLACE_BEHIND.exec(text.slice(end, end + BEHIND_CHARS)) ?? [];
  return page === undefined ? undefined : Number(page);
}

/** Where the words stand instead. Says nothing of pages that don't number themselves one after the other. */
export function actualTranscriptPage(pages: readonly string[], quote: string, cited: number): number | undefined {
  const numbers = printedNumbers(pages);
  const at = numbers.indexOf(cited);
  const place = placeOfQuote(pages, quote, at + 1 || 1);
  if (place === undefined || (place === "cited" && at >= 0)) return undefined;
  return numbers[place === "cited" ? 0 : place - 1];
}

export const wrongTranscriptPage = (actual: number, cited: number): string =>
  `These words stand on page ${actual} of the transcript, not on page ${cited}.`;

const LONE_NUMBER = /^\W*(?:page\s*)?(\d{1,4})\W*$/i;

function printedNumbers(pages: readonly string[]): (number | undefined)[] {
  const edges = pages.map((page) => {
    const lines = page.trim().split("\n");
    return [lines[0], lines.at(-1)].map((line = "") => Number(LONE_NUMBER.exec(line)?.[1]));
  });
  return edges.map((edge, page) =>
    edge.find((number, side) => edges[page - 1]?.[side] === number - 1 || edges[page + 1]?.[side] === number + 1),
  );
}
