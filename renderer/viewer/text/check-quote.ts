/** Whether quoted words stand in a document at all, told by the text that was read from it, scans included. */
import { locateQuote } from "./quote-place";

export type QuoteCheck =
  | { state: "found"; page: number; isExact: boolean }
  | { state: "absent" }
  /** No words were read from it, so nothing can be said. */
  | { state: "unread" };

type Page = { pageNumber: number; text?: string | undefined };
export type ReadPages = (startPage: number, limit: number) => Promise<readonly Page[]>;

const WINDOW = 100;

export async function checkQuote(readPages: ReadPages, quote: string, citedPage?: number): Promise<QuoteCheck> {
  let near: number | undefined;
  if (citedPage !== undefined) {
    const [cited] = await readPages(citedPage, 1);
    const found = cited?.pageNumber === citedPage ? locateQuote(cited.text ?? "", quote) : undefined;
    if (found?.isExact) return { state: "found", page: citedPage, isExact: true };
    if (found) near = citedPage;
  }
  let hasText = false;
  let before: Page | undefined;
  for (let start = 1; ; ) {
    const pages = await readPages(start, WINDOW);
    for (const page of pages) {
      const { pageNumber, text = "" } = page;
      hasText ||= text.trim() !== "";
      const here = locateQuote(text, quote);
      const across = here || !before ? undefined : locateQuote(seamOf(before.text, text, quote), quote);
      const found = here ?? across;
      const beginsOn = across && before ? before.pageNumber : pageNumber;
      if (found?.isExact) return { state: "found", page: beginsOn, isExact: true };
      if (found) near ??= beginsOn;
      before = page;
    }
    const last = pages.at(-1);
    if (!last || pages.length < WINDOW) break;
    start = last.pageNumber + 1;
  }
  if (near !== undefined) return { state: "found", page: near, isExact: false };
  return { state: hasText ? "absent" : "unread" };
}

/** As much from both sides of a page's end as a quotation can reach. */
function seamOf(before = "", after: string, quote: string): string {
  const reach = quote.length * 2 + 200;
  return `${before.slice(-reach)}\n${after.slice(0, reach)}`;
}

/** What the document's own pages showed: the marked words, or none; a picture and a file without preview have no words. */
export type QuoteOutcome = { found: "exact" | "near"; page?: number } | { found: "none" | "unmarkable" };

export type QuoteNotice = { isMissing: boolean; text: string };

/**
 * What has to be said above the page. An invented quotation must never pass because the right page opened; silence
 * means that these very words are marked.
 */
export function quoteNotice(
  check: QuoteCheck | undefined,
  outcome: QuoteOutcome | undefined,
  citedPage?: number,
): QuoteNotice | undefined {
  if (outcome?.found === "exact") {
    const { page } = outcome;
    return page === undefined || citedPage === undefined || page === citedPage
      ? undefined
      : { isMissing: false, text: `The quoted words are on page ${page}, not on page ${citedPage}.` };
  }
  if (!check) return undefined;
  if (check.state === "unread") {
    return { isMissing: false, text: "No words have been read from this document, so the quotation can't be checked." };
  }
  if (check.state === "absent") return { isMissing: true, text: "The quoted words are not in this document." };
  if (!check.isExact) {
    const place = outcome?.found === "near" ? "is marked" : `is on page ${check.page}`;
    const closest = outcome?.found === "unmarkable" ? "" : ` The passage closest to them ${place}.`;
    return { isMissing: true, text: `These exact words are not in this document.${closest}` };
  }
  if (outcome?.found === "unmarkable") {
    return { isMissing: false, text: "The quoted words are in this document, but they can't be marked here." };
  }
  if (outcome?.found !== "none") return undefined;
  const elsewhere = citedPage !== undefined && citedPage !== check.page ? `, not on page ${citedPage}` : "";
  return {
    isMissing: false,
    text: `The quoted words are on page ${check.page}${elsewhere}. It is a picture of text, so they can't be marked.`,
  };
}
