/*
 * Shows the extracted text of a document as a scrolling column of page blocks, with a quote marked
 * in it and one page singled out. TextBody owns the query and the scroll container and hands each
 * page to a PageBlock, which cuts the text into matched and unmatched pieces. The quote is looked
 * for page by page, so the search sees nothing beyond the end of the page it is in.
 */
import { useQuery } from "convex/react";
import { useEffect, useMemo, useRef } from "react";
import { api } from "../../../backend/_generated/api";
import type { DocumentId, ExtractedPage } from "../document-record";
import { BodyError, BodySkeleton } from "../loading-or-failed";
import { RestNotShown } from "./rest-not-shown";
import { splitOnHighlight } from "./split-on-highlight";

/**
 * A method without an entry here is shown under its raw name, so a new one still gets a heading.
 */
const METHOD_LABELS: Partial<Record<string, string>> = {
  pdf_text: "Native PDF text",
  pdf_ocr: "OCR",
  docx_mammoth: "Word document",
  docx_image_ocr: "Word document + text in pictures",
  email_parse: "Email",
  image_ocr: "Image OCR",
  excel_csv: "Spreadsheet",
};

type TextBodyProps = { documentId: DocumentId; page?: number | undefined; quote?: string | undefined };

/** The text as the assistant reads it, page by page, with the way in which it was read. */
export function TextBody({ documentId, page, quote }: TextBodyProps) {
  const pages = useQuery(api.documents.getExtractedPages, { documentId });
  const list = useRef<HTMLDivElement>(null);
  // Depends on pages as well as page, because on the first run the text is still loading and there
  // is no block to scroll to. A later query result also scrolls back to the cited page.
  useEffect(() => {
    if (pages && page !== undefined) list.current?.querySelector(`[data-page="${page}"]`)?.scrollIntoView();
  }, [pages, page]);
  if (pages === undefined) return <BodySkeleton />;
  // Covers null as well as an empty list; only undefined means that the query is still running.
  if (!pages?.length) {
    return <BodyError message="Extraction hasn't completed yet, or this document has no extractable text." />;
  }
  return (
    <div ref={list} className="min-h-0 flex-1 overflow-y-auto rounded-control bg-canvas p-4">
      {pages.map((each) => (
        <PageBlock key={each.pageNumber} page={each} highlight={quote} isCitedPage={each.pageNumber === page} />
      ))}
      {pages.at(-1)?.goesOn && <RestNotShown />}
    </div>
  );
}

type PageBlockProps = { page: ExtractedPage; highlight: string | undefined; isCitedPage: boolean };

function PageBlock({ page, highlight, isCitedPage }: PageBlockProps) {
  // A page without text becomes "" and is shown as "(empty)". The confidence is a fraction: 0.914
  // is shown as 91%.
  const { pageNumber, text = "", extractionMethod, ocrConfidence } = page;
  const segments = useMemo(() => splitOnHighlight(text, highlight), [text, highlight]);
  return (
    <section
      data-page={pageNumber}
      className={`mx-auto mb-4 max-w-[48rem] scroll-mt-4 rounded-card border bg-surface p-5 ${
        isCitedPage ? "border-accent ring-2 ring-accent-line" : "border-line"
      }`}
    >
      <h3 className="mb-3 flex justify-between gap-4 text-small text-muted">
        <span>
          Page {pageNumber} · {METHOD_LABELS[extractionMethod] ?? extractionMethod}
        </span>
        {ocrConfidence !== undefined && <span>OCR confidence {Math.round(ocrConfidence * 100)}%</span>}
      </h3>
      {text ? (
        <p className="break-words whitespace-pre-wrap">
          {segments.map(({ text: words, match }, index) =>
            match ? (
              // biome-ignore lint/suspicious/noArrayIndexKey: pieces of one text
              <mark key={index} className="bg-[#ffe17a] text-ink">
                {words}
              </mark>
            ) : (
              words
            ),
          )}
        </p>
      ) : (
        <p className="text-muted italic">(empty)</p>
      )}
    </section>
  );
}
