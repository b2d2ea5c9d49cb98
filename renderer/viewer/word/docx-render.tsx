/*
 * Shows a Word document in one of two ways. The first lays out its pages in the window from the
 * download address; if that fails, a backend action supplies HTML, which is cleaned before it
 * enters the page. The switch goes one way, through a flag that the page layout's error callback
 * sets. When the action fails too, or returns no HTML, an error view with the reason takes over.
 * The quote to be marked is handed along on both ways.
 */
import { useAction } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api } from "../../../backend/_generated/api";
import { errKind, extractError, reportCaught } from "../../kit";
import { useFullDebug } from "../../platform/use-full-debug";
import type { DocumentRecord } from "../document-record";
import { BodySkeleton, WhitePage } from "../loading-or-failed";
import { NoPreview } from "../other/fallback-render";
import { type Quoted, useMarkedQuote } from "../text/use-marked-quote";
import { useDownloadUrl } from "../use-download-url";
import { DocxPreviewRender } from "./docx-preview-render";
import { cleanHtml } from "./remove-what-loads-or-runs";

type DocxProps = Quoted & { doc: DocumentRecord };

/** A Word file's own pages; when they can't be laid out here, the backend's plain rendering of its words. */
export function DocxPaginatedRender({ doc, ...quoted }: DocxProps) {
  const { url } = useDownloadUrl(doc._id);
  // Nothing here sets this back: after one failure the component keeps to the backend's rendering
  // until it is mounted anew.
  const [hasFailed, setHasFailed] = useState(false);
  if (hasFailed) return <DocxRender doc={doc} {...quoted} />;
  // A url of null counts as a failure and leads to the fallback; undefined only keeps the skeleton
  // up.
  return (
    <DocxPreviewRender src={url} onError={() => setHasFailed(true)} reportIds={{ documentId: doc._id }} {...quoted} />
  );
}

/**
 * With 8 warnings the list shows 5 and then “+ 3 more”.
 */
const SHOWN_WARNINGS = 5;

/**
 * The two outcomes are told apart by whether the key failure is present; while the action runs,
 * the state is undefined instead.
 */
type Rendered = { html: string; warnings: string[] } | { failure: string };

export function DocxRender({ doc, ...quoted }: DocxProps) {
  const { _id: documentId } = doc;
  const renderHtml = useAction(api.extraction.renderDocxHtml);
  const [rendered, setRendered] = useState<Rendered>();
  const column = useRef<HTMLDivElement>(null);
  useEffect(() => {
    // Set by the cleanup when the document changes or the component goes, so that a late answer
    // for an earlier document can't overwrite the present one.
    let isStale = false;
    // Brings the skeleton back, so the former document's text doesn't stand under the new one
    // while the action runs.
    setRendered(undefined);
    renderHtml({ documentId }).then(
      ({ html, warnings }) => isStale || setRendered({ html: cleanHtml(html), warnings }),
      (error) => {
        if (isStale) return;
        console.warn("[DocxRender]", error);
        reportCaught("docx-render", errKind(error), { documentId });
        // Falls back from the extracted message to the error as a string, so that failure always
        // holds something to show.
        setRendered({ failure: extractError(error) ?? String(error ?? "unknown error") });
      },
    );
    return () => {
      isStale = true;
    };
  }, [documentId, renderHtml]);
  // Must stay above the early returns to keep the order of hooks. After a failure rendered is set
  // as well, but column then has no element.
  useMarkedQuote(column, rendered !== undefined, quoted);
  if (!rendered) return <BodySkeleton />;
  if ("failure" in rendered) return <DocxRenderError doc={doc} message={rendered.failure} />;
  const { html, warnings } = rendered;
  // Empty HTML is treated as a failure, with the warnings as its explanation, one to a line.
  // Without warnings the message is empty and the red box is left out.
  if (!html) return <DocxRenderError doc={doc} message={warnings.join("\n")} />;
  return (
    <WhitePage>
      <div ref={column} className="mx-auto max-w-[48rem] px-8 py-8">
        {/* biome-ignore lint/security/noDangerouslySetInnerHtml: cleaned above */}
        <div className="prose-docx" dangerouslySetInnerHTML={{ __html: html }} />
        {warnings.length > 0 && (
          <div className="mt-8 border-t border-line pt-4 text-small text-muted">
            Rendering notes:
            <ul className="mt-1 list-disc pl-4">
              {warnings.slice(0, SHOWN_WARNINGS).map((warning) => (
                <li key={warning}>{warning}</li>
              ))}
              {warnings.length > SHOWN_WARNINGS && <li>+ {warnings.length - SHOWN_WARNINGS} more</li>}
            </ul>
          </div>
        )}
      </div>
    </WhitePage>
  );
}

function DocxRenderError({ doc, message }: { doc: DocumentRecord; message?: string }) {
  // Decides whether the advice mentions the “Extracted text” tab or only the download.
  const hasTextTab = useFullDebug();
  return (
    <NoPreview title="Could not render this document" doc={doc}>
      {message && (
        <p className="mb-3 rounded-control border border-danger-line bg-danger-soft px-3 py-2 text-ui whitespace-pre-wrap text-danger">
          {message}
        </p>
      )}
      {hasTextTab
        ? "The extracted text is still available in the “Extracted text” tab. You can also download the original to open in Word."
        : "You can download the original to open in Word."}
    </NoPreview>
  );
}
