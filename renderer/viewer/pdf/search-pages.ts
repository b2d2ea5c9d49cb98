/** Reads the pages of an opened PDF, and looks for quoted words on them. */
import type { PDFDocumentProxy } from "pdfjs-dist";
import { bareTexts } from "../text/check-quote";
import { joinPdfTextItems } from "./join-text";
import { joinPage, type PageText, type QuoteMarks, quoteMarks } from "./quote-marks";

/** The page in hand and those around it, which tell what is printed on every page. */
const KEPT_TEXTS = 5;

/** The words of the whole document, an empty line between its pages. */
export async function readAll(pdf: PDFDocumentProxy): Promise<string> {
  const texts: string[] = [];
  for (let number = 1; number <= pdf.numPages; number++) {
    const content = await (await pdf.getPage(number)).getTextContent();
    texts.push(joinPdfTextItems(content.items).text);
  }
  return texts.join("\n\n");
}

export function searchPages(pdf: PDFDocumentProxy) {
  const texts = new Map<number, Promise<PageText>>();
  function textOf(pageNumber: number): Promise<PageText> {
    const known = texts.get(pageNumber);
    if (known) return known;
    const reading = pdf
      .getPage(pageNumber)
      .then(async (page) => joinPage(await page.getTextContent(), page.getViewport({ scale: 1 })));
    texts.set(pageNumber, reading);
    // A page that could not be read is read again when it is asked for again, and never counts as one without words.
    reading.catch(() => texts.delete(pageNumber));
    const [oldest] = texts.keys();
    if (texts.size > KEPT_TEXTS && oldest !== undefined) texts.delete(oldest);
    return reading;
  }

  async function findAcross(pageNumber: number, quote: string): Promise<QuoteMarks | undefined> {
    const first = Math.max(1, pageNumber - 1);
    const last = Math.min(pdf.numPages, pageNumber + 2);
    const around = await Promise.all(Array.from({ length: last - first + 1 }, (_, place) => textOf(first + place)));
    const both = [pageNumber - first, pageNumber - first + 2] as const;
    const bare = bareTexts(around.map(({ text }) => text)).slice(...both);
    const across = quoteMarks(around.slice(...both), quote, 0, bare);
    return across?.boxes[0]?.length ? across : undefined;
  }

  /** Where the quotation stands on the page, or begins on it and ends on the next. */
  return async function find(pageNumber: number, quote: string, after = 0): Promise<QuoteMarks | undefined> {
    const here = quoteMarks([await textOf(pageNumber)], quote, after);
    if (here?.isExact || after > 0 || pageNumber === pdf.numPages) return here;
    const across = await findAcross(pageNumber, quote);
    return across?.isExact ? across : (here ?? across);
  };
}
