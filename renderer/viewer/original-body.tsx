import { type ReactNode, useState } from "react";
import { Notice, SectionErrorBoundary, Spinner, useLasting } from "../kit";
import { lazyPart } from "../platform/pages";
import { type DocumentRecord, hasPdfCopy } from "./document-record";
import { fileExt, hasWords, isShownAsRead, TEXT_FILES } from "./file-kinds";
import { BodyError, BodySkeleton } from "./loading-or-failed";
import { AwaitedCopy } from "./other/awaited-copy";
import { FallbackRender } from "./other/fallback-render";
import { ImageRender } from "./other/image-render";
import type { QuoteCheck, QuoteOutcome } from "./text/check-quote";
import { outcomeOnCopy, quoteNotice } from "./text/check-quote";
import { EmlRender } from "./text/email-render";
import { ExtractedTextRender, MarkdownRender, PlainTextRender } from "./text/text-renders";
import { useQuoteCheck } from "./text/use-document-text";
import type { Quoted } from "./text/use-marked-quote";
import { useAwaitedCopy } from "./use-awaited-copy";

const PdfRender = lazyPart(() => import("./pdf/pdf-render"), "PdfRender", BodySkeleton);
const DocxPaginatedRender = lazyPart(() => import("./word/docx-render"), "DocxPaginatedRender", BodySkeleton);
const TranscriptRender = lazyPart(() => import("./recording/recording-render"), "TranscriptRender", BodySkeleton);

const SEEKING_AFTER_MS = 800;

type OriginalBodyProps = {
  doc: DocumentRecord;
  page?: number | undefined;
  quote?: string | undefined;
  occurrence?: number | undefined;
  quoteAt?: number | undefined;
};

/** The document in the form that suits its kind, and above it whatever there is to say about the quoted words. */
export function OriginalBody({ doc, page, quote: asked, occurrence, quoteAt }: OriginalBodyProps) {
  useAwaitedCopy(doc);
  const quote = asked?.trim() || undefined;
  const check = useQuoteCheck(doc, quote, page);
  const place = JSON.stringify([doc._id, page, quote, quoteAt]);
  const [marked, setMarked] = useState<{ place: string; outcome: QuoteOutcome }>();
  const onQuote = (outcome: QuoteOutcome) => setMarked({ place, outcome });
  const quoted = { quote, occurrence, askedAt: quoteAt, onQuote };
  const shown = marked?.place === place ? marked.outcome : undefined;
  const own = doc.fileType === "pdf" ? shown : outcomeOnCopy(shown, check);
  const outcome = own ?? (hasWords(doc) ? undefined : { found: "unmarkable" as const });
  const notice = quote ? quoteNotice(check, outcome, page) : undefined;
  // In a long record it takes a while until nothing more than silence can be said.
  const isSeeking = useLasting(Boolean(quote && !check && outcome?.found !== "exact"), SEEKING_AFTER_MS);
  return (
    <>
      {isSeeking && !notice && (
        <Notice glyph={<Spinner />} className="mb-2 flex-none">
          Looking for the quoted words…
        </Notice>
      )}
      {notice && (
        <Notice tone={notice.isMissing ? "warn" : "plain"} title={notice.text} className="mb-2 flex-none">
          {notice.isMissing && <q className="font-serif">{quote}</q>}
        </Notice>
      )}
      <SectionErrorBoundary
        // A new version, or an unlocked copy, takes the place of the pages that are open.
        key={`${doc._id} ${doc.contentUpdatedAt}`}
        quiet
        section="document"
        fallback={<BodyError message="This document could not be shown." />}
      >
        <Rendition doc={doc} page={page} place={place} quoted={quoted} check={check} />
      </SectionErrorBoundary>
    </>
  );
}

type RenditionProps = {
  doc: DocumentRecord;
  page: number | undefined;
  place: string;
  quoted: Quoted;
  check: QuoteCheck | undefined;
};

/** The file type decides; the name only where it says nothing. */
function Rendition({ doc, page, place, quoted: asked, check }: RenditionProps): ReactNode {
  const { hasCopy, onShown } = useCopyInTime(doc, place);
  const quoted = { ...asked, onShown };
  const pdfCopy = hasCopy ? <PdfRender rendition doc={doc} page={page} {...quoted} /> : undefined;
  switch (doc.fileType) {
    case "pdf":
      return <PdfRender doc={doc} page={page} check={check} {...quoted} />;
    case "docx":
    case "doc":
      return pdfCopy ?? <DocxPaginatedRender doc={doc} {...quoted} />;
    case "xlsx":
    case "pptx":
      return pdfCopy ?? <AwaitedCopy doc={doc} />;
    case "image":
      return <ImageRender doc={doc} />;
    case "audio":
    case "video":
      return <TranscriptRender key={doc._id} doc={doc} {...quoted} />;
    case "eml":
    case "msg":
      // The copy of a message has pages of its own, so its quotation says where to look.
      return hasCopy ? (
        <PdfRender rendition doc={doc} page={quoted.quote ? undefined : page} {...quoted} />
      ) : (
        <EmlRender doc={doc} {...quoted} />
      );
    default: {
      const extension = fileExt(doc.filename);
      if (extension === "md" || extension === "markdown") return <MarkdownRender doc={doc} {...quoted} />;
      if (isShownAsRead(doc)) return <ExtractedTextRender doc={doc} {...quoted} />;
      return TEXT_FILES.includes(extension) ? <PlainTextRender doc={doc} {...quoted} /> : <FallbackRender doc={doc} />;
    }
  }
}

/**
 * A copy that gets ready while somebody reads the text itself would take away their place. It is shown when they next
 * open the document or go to a place in it.
 */
function useCopyInTime(doc: DocumentRecord, place: string): { hasCopy: boolean; onShown: () => void } {
  const isReady = hasPdfCopy(doc);
  const [isTextShown, setIsTextShown] = useState(false);
  const [opened, setOpened] = useState({ place, hadCopy: isReady });
  if (opened.place !== place) setOpened({ place, hadCopy: isReady });
  return { hasCopy: isReady && (opened.hadCopy || !isTextShown), onShown: () => setIsTextShown(true) };
}
