/** Shows a PDF as the court gets it, opens it at a page or where the quoted words stand, and marks them. */
import { useEffect, useRef, useState } from "react";
import { errName, reportCaught, Spinner, useLatest } from "../../kit";
import { BodyError } from "../loading-or-failed";
import type { QuoteOutcome } from "../text/check-quote";
import { goTo } from "./go-to-quote";
import { loadPdfRenderer, openPdfDocument } from "./open-pdf";
import { layOutPages, type PdfPages } from "./pdf-pages";
import "./pdf.css";

type PdfCanvasRenderProps = {
  src: string;
  filename: string;
  page?: number;
  quote?: string;
  /** Which of the places that hold the words is meant, counted from 0; without it any. */
  occurrence?: number;
  /** Tells two requests for the same place apart. */
  askedAt?: number;
  onQuote?: (outcome: QuoteOutcome) => void;
};

export function PdfCanvasRender({ src, filename, page, quote, occurrence, askedAt, onQuote }: PdfCanvasRenderProps) {
  const scroller = useRef<HTMLDivElement>(null);
  const [status, setStatus] = useState<"loading" | "ready" | "error" | "damaged">("loading");
  const [pages, setPages] = useState<PdfPages>();
  const tellOutcome = useLatest(onQuote);
  const firstShown = useLatest(page);

  useEffect(() => {
    let isStopped = false;
    let opened: PdfPages | undefined;
    let closeDocument: (() => Promise<void>) | undefined;
    setStatus("loading");
    setPages(undefined);
    const open = async () => {
      const pdfjs = await loadPdfRenderer();
      if (isStopped) return;
      const task = openPdfDocument(pdfjs, src);
      closeDocument = () => task.destroy();
      const pdf = await task.promise;
      const firstPage = await pdf.getPage(1);
      if (isStopped || !scroller.current) return;
      opened = layOutPages(
        { pdfjs, pdf, firstPage, scroller: scroller.current, startAt: firstShown.current ?? 1 },
        () => setStatus("ready"),
      );
      setPages(opened);
    };
    open().catch((error) => {
      if (isStopped) return;
      console.warn("[PdfCanvasRender]", error);
      reportCaught("pdf-render", errName(error));
      setStatus(errName(error) === "InvalidPDFException" ? "damaged" : "error");
    });
    return () => {
      isStopped = true;
      opened?.stop();
      closeDocument?.().catch(() => {}); // It is going away either way.
    };
  }, [src, firstShown]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: asking again for the same place leads there again
  useEffect(() => {
    if (!pages || (page === undefined && !quote)) return;
    const search = new AbortController();
    goTo(pages, { page, quote, occurrence, signal: search.signal }).then(
      (outcome) => outcome && !search.signal.aborted && tellOutcome.current?.(outcome),
      (error) => {
        if (search.signal.aborted) return;
        reportCaught("pdf-render", errName(error));
        // One page can't be read; the others are there, and nobody says that the words are missing.
        if (quote) tellOutcome.current?.({ found: "unmarkable" });
      },
    );
    return () => search.abort();
  }, [pages, page, quote, occurrence, askedAt, tellOutcome]);

  if (status === "error") return <BodyError message="Could not load preview." />;
  if (status === "damaged") return <BodyError message="Could not load preview. The file is damaged." />;
  return (
    <div className="relative min-h-0 flex-1">
      <div
        ref={scroller}
        role="document"
        aria-label={filename}
        aria-busy={status === "loading"}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: without a mouse it is scrolled by keys
        tabIndex={0}
        className={`tl-pdf-scroll -outline-offset-2 transition-opacity duration-500 ${status === "ready" ? "" : "opacity-0"}`}
      />
      {status === "loading" && <PdfBuildingState />}
    </div>
  );
}

export const PdfBuildingState = () => (
  <div role="status" className="absolute inset-0 grid place-content-center justify-items-center gap-3 text-on-action">
    <Spinner size="lg" tone="onDark" />
    Preparing pages…
  </div>
);
