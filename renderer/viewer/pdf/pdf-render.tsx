/** A matter's PDF, or the PDF copy of another document, from its address to the page on which the cited words stand. */
import type { DocumentRecord } from "../document-record";
import { BodyError } from "../loading-or-failed";
import type { QuoteCheck } from "../text/check-quote";
import type { Quoted } from "../text/use-marked-quote";
import { useDownloadUrl } from "../use-download-url";
import { loadPdfRenderer } from "./open-pdf";
import { PdfBuildingState, PdfCanvasRender } from "./pdf-canvas-render";

// The library and the file come at the same time.
loadPdfRenderer().catch(() => {}); // Whoever opens a file asks again, and says what went wrong.

type PdfRenderProps = Quoted & {
  doc: DocumentRecord;
  page?: number | undefined;
  check?: QuoteCheck | undefined;
  /** Shows the PDF copy that was made of a document of another kind. */
  rendition?: boolean;
};

export function PdfRender({ doc, page, quote, check, rendition = false, ...rest }: PdfRenderProps) {
  const { url } = useDownloadUrl(doc._id, rendition);
  if (url === null) return <BodyError message="Could not load preview." />;
  if (!url) {
    return (
      <div className="relative flex-1">
        <PdfBuildingState />
      </div>
    );
  }
  // The text that was read from a PDF has its pages, and holds the words of scans too. A copy breaks into its own.
  const known = rendition ? undefined : check;
  const place = known?.state === "found" ? known.page : page;
  const sought = known?.state === "absent" ? undefined : quote;
  return <PdfCanvasRender {...rest} src={url} filename={doc.filename} page={place} quote={sought} />;
}
