/** On which page of a document quoted words stand, also over the edge of two. */
import { blankLineNumbers, blankNoteNumbers } from "../../documents/line-numbers";
import { blankRunningHeads } from "../../documents/running-heads";
import { needleMatches, normalizeForQuoteMatch } from "../holds-quotation";

/** Whether words stand where they are cited from, else their page, if there is one. */
export function placeOfQuote(
  pages: readonly string[],
  quote: string,
  cited: readonly number[],
): "cited" | number | undefined {
  const wanted = normalizeForQuoteMatch(quote);
  const holds = (text = "") => readingsOf(text).some((reading) => needleMatches(reading, wanted));
  if (cited.some((page) => holds(pages[page - 1]))) return "cited";
  const { bare, whole } = readWhole(pages);
  if (!whole.some((reading) => needleMatches(reading, wanted))) return undefined;
  if (cited.length === 0) return "cited";
  const alone = pages.findIndex(holds);
  if (alone >= 0) return alone + 1;
  // What stands on no page alone begins on one and ends on the next.
  const goesOver = (first: number) => holds(`${bare[first - 1] ?? ""}\n${bare[first] ?? ""}`);
  if (cited.some((page) => goesOver(page) || goesOver(page - 1))) return "cited";
  return bare.findIndex((_, index) => goesOver(index + 1)) + 1 || undefined;
}

function readingsOf(text: string): string[] {
  const unnoted = blankNoteNumbers(text);
  return (unnoted === text ? [text] : [text, unnoted]).map(normalizeForQuoteMatch);
}

type Whole = { bare: string[]; whole: string[] };
/** A long record is read once for all that is cited from it. */
const wholes = new WeakMap<readonly string[], Whole>();

/** With the pages as they are, and without the heads and feet that part a sentence. */
export function readWhole(pages: readonly string[]): Whole {
  const known = wholes.get(pages);
  if (known) return known;
  const bare = blankRunningHeads(pages.map(blankLineNumbers));
  const read = { bare, whole: [...readingsOf(pages.join("\n")), ...readingsOf(bare.join("\n"))] };
  wholes.set(pages, read);
  return read;
}
