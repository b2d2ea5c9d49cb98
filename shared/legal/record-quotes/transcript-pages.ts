/** Testimony is cited by page and line: tells on which page of a transcript words stand that a paper cites elsewhere. */
import { placeOfQuote } from "./place-of-quote";

const SOURCE = String.raw`(?:[Ii]d\.[*_]*|(?:[\p{L}\d][\p{L}\d.’'&-]* ){0,5}(?:Dep|Tr)\.(?: Tr\.)?)(?: at)?,? `;
/** "Whitlock Dep. 47:18-48:2", "Trial Tr. at 12:3, 14:5", "Id. at 47:18", and "Lee Dep. 3:1; Whitlock Dep. 48:2" */
const PLACES = String.raw`(?:[Ss]ee )?${SOURCE}(\d{1,4}:\d{1,2}(?:(?: ?[-–] ?|[,;]? (?:and |& |[Ss]ee also )?(?:${SOURCE})?)\d{1,4}(?::\d{1,2})?)*)`;
const PLACES_BEHIND = new RegExp(String.raw`^[\s.,;:"”’)(*_]*${PLACES}`, "u");
const QUOTED = new RegExp(String.raw`["”][\s.,;:’)(*_]{0,9}${PLACES}`, "gu");
const CITED = /\b(?:Dep|Tr|[Ii]d)\.[*_]*(?: Tr\.)?(?: at)?,? \d{1,4}:\d{1,2}(?!\d)/g;
const BEHIND_CHARS = 200;

/** The places of transcripts that are cited right behind a quotation, as they are written there. */
export const testimonyBehind = (text: string, end: number): string | undefined =>
  PLACES_BEHIND.exec(text.slice(end, end + BEHIND_CHARS))?.[1];

/** How often a paper cites testimony without its words: nobody has looked whether it says so there. */
export const countUnquotedTestimony = (text: string): number =>
  text.replaceAll("\u00a0", " ").replace(QUOTED, " ").match(CITED)?.length ?? 0;

/** Where the words stand instead. Says nothing of pages that don't number themselves one after the other. */
export function wrongTranscriptPage(
  { quote, testimony }: { quote: string; testimony?: string },
  fileName: string,
  pages: readonly string[],
): string | undefined {
  if (!testimony) return undefined;
  const spans = Array.from(testimony.matchAll(/(\d+):\d+(?: ?[-–] ?(\d+):)?/g), ([, first, last = first]) => ({
    first: Number(first),
    last: Number(last),
  }));
  const numbers = printedNumbers(pages);
  const cited = numbers.flatMap((number = 0, at) =>
    spans.some(({ first, last }) => first <= number && number <= last) ? at + 1 : [],
  );
  // In a document without such a page the words stand on none that is cited.
  const place = placeOfQuote(pages, quote, cited.length > 0 ? cited : [0]);
  const actual = typeof place === "number" ? numbers[place - 1] : undefined;
  return actual ? `These words stand on page ${actual} of ${fileName}, not at ${testimony}.` : undefined;
}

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
