/** Whether quoted words stand in a document at all, told by the text that was read from it, scans included. */
import { blankLineNumbers } from "../../../shared/documents/line-numbers";
import { blankRunningHeads } from "../../../shared/documents/running-heads";
import { locateQuote } from "./locate-quote";

export type QuoteCheck =
  | { state: "found"; page: number; isExact: boolean; attachment?: string }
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
    const run = before ? [before, ...pages] : pages;
    const bare = bareTexts(run.map(({ text = "" }) => text));
    const first = run.length - pages.length;
    for (const [place, { pageNumber, text = "" }] of pages.entries()) {
      hasText ||= text.trim() !== "";
      const here = locateQuote(text, quote);
      if (here?.isExact) return { state: "found", page: pageNumber, isExact: true };
      const index = first + place;
      const previous = run[index - 1];
      const across = previous && locateQuote(seamOf(bare[index - 1], bare[index], quote), quote);
      // Words that begin on one page and end on the next stand on both.
      const beginsOn = citedPage === pageNumber ? pageNumber : (previous?.pageNumber ?? pageNumber);
      if (across?.isExact) return { state: "found", page: beginsOn, isExact: true };
      if (here || across) near ??= here ? pageNumber : beginsOn;
    }
    before = pages.at(-1);
    if (!before || pages.length < WINDOW) break;
    start = before.pageNumber + 1;
  }
  if (near !== undefined) return { state: "found", page: near, isExact: false };
  return { state: hasText ? "absent" : "unread" };
}

/** Names the file attached to an e-mail in which the words were found: the e-mail's own pages don't show it. */
export async function withAttachment(readPages: ReadPages, check: QuoteCheck): Promise<QuoteCheck> {
  if (check.state !== "found" || check.page === 1) return check;
  const start = Math.max(1, check.page - WINDOW + 1);
  const pages = await readPages(start, check.page - start + 1);
  const attachment = pages.flatMap(({ text = "" }) => /^Attachment: (.+)/.exec(text)?.[1] ?? []).at(-1);
  return attachment ? { ...check, attachment } : check;
}

/** Without what a page has besides its text: that would part a sentence which goes on overleaf. */
export const bareTexts = (pages: readonly string[]): string[] => blankRunningHeads(pages.map(blankLineNumbers));

/** What blanks were put for may stand between the halves of a quotation. */
const MARGIN_CHARS = 4000;

/** As much from both sides of a page's end as a quotation can reach. */
function seamOf(before = "", after = "", quote: string): string {
  const reach = quote.length * 2 + MARGIN_CHARS;
  return `${before.slice(-reach)}\n${after.slice(0, reach)}`;
}

/** What the document's own pages showed: the marked words, or none; a picture and a file without preview have no words. */
export type QuoteOutcome = { found: "exact" | "near"; page?: number } | { found: "none" | "unmarkable" };

/**
 * What the pages of a copy showed. They break where the copy does, while a citation counts those of the text that was
 * read; and comments or attached files, which were read as well, are not on them.
 */
export function outcomeOnCopy(outcome: QuoteOutcome | undefined, check: QuoteCheck | undefined) {
  if (outcome?.found === "none") return { found: "unmarkable" } as const;
  if (outcome?.found !== "exact") return outcome;
  return check?.state === "found" ? { ...outcome, page: check.page } : ({ found: "exact" } as const);
}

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
    const text = check.attachment
      ? `The quoted words are in the attached file “${check.attachment}”. Download the e-mail to open it.`
      : "The quoted words are in this document, but they can't be marked here.";
    return { isMissing: false, text };
  }
  if (outcome?.found !== "none") return undefined;
  const elsewhere = citedPage !== undefined && citedPage !== check.page ? `, not on page ${citedPage}` : "";
  return {
    isMissing: false,
    text: `The quoted words are on page ${check.page}${elsewhere}. It is a picture of text, so they can't be marked.`,
  };
}
