/** The places of a matter's own documents that a draft cites, and whether the cited words stand there. */
import { citationBrackets } from "../../documents/document-citations";
import { baseName } from "../../file-names";
import { normalizeForQuoteMatch } from "../holds-quotation";
import { lossDetail, lostInAll } from "./lost-words";
import { placeOfQuote, readWhole } from "./place-of-quote";

export type NamedCite = { raw: string; filename: string; page?: number; quote?: string };

/** Words in quotation marks right before a cite are quoted from there. */
const QUOTED_BEFORE = /["“]([^"“”\n]{8,1000})["”][.,;]? ?$/;

/** The places of the matter's own documents that a draft cites, each once. */
export function findRecordCites(text: string): NamedCite[] {
  const cites = [...citationBrackets(text)].flatMap(({ start, end, citations }) => {
    const raw = text.slice(start, end);
    let filename = "";
    return citations.map(({ name, page, quote: ownQuote }, at) => {
      if (name) filename = baseName(name);
      const quote = ownQuote ?? (at === 0 ? QUOTED_BEFORE.exec(text.slice(Math.max(0, start - 1100), start))?.[1] : "");
      return { raw, filename, ...(page && { page: Number(page) }), ...(quote && { quote }) };
    });
  });
  return [...new Map(cites.map((cite) => [`${cite.raw} ${cite.filename} ${cite.page} ${cite.quote}`, cite])).values()];
}

/** The document is there, and its words aren't: whoever relies on the quotation looks at the page. */
export const isUncompared = (cite: { status: string; citedDocumentId?: string | undefined }): boolean =>
  cite.status === "unresolvable" && cite.citedDocumentId !== undefined;

type Found = { status: "verified" | "misquoted" | "fabricated" | "unresolvable"; detail?: string };

export function findCited({ page, quote }: NamedCite, pages: readonly string[]): Found {
  if (pages.length === 0) return { status: "unresolvable", detail: "The document's text can't be read." };
  if (page && page > pages.length) return { status: "fabricated", detail: `The document has no page ${page}.` };
  if (!quote) return { status: "verified" };
  const lost = lostInAll(readWhole(pages).whole, normalizeForQuoteMatch(quote));
  if (lost) return { status: "misquoted", detail: lossDetail(lost) };
  const place = placeOfQuote(pages, quote, page ? [page] : []);
  if (place === "cited") return { status: "verified" };
  // A photo, or a scan that nobody has read: only the eye can tell.
  if (!place && !(page ? pages[page - 1] : pages.join(""))?.trim())
    return {
      status: "unresolvable",
      detail: `The words of ${page ? `page ${page}` : "this document"} could not be compared.`,
    };
  const detail = place ? `These words stand on page ${place}.` : "These words aren't in the document.";
  return { status: "misquoted", detail };
}
