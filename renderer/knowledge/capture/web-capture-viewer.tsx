/*
 * Opens a web result in a side pane and has its page captured if that is still due. The query
 * delivers the result, useCapturing starts the capture and remembers how the attempt went, and
 * captureView turns both into one view. The backend's progress comes back through the same query,
 * so the pane moves from capturing to the page without asking again. The decision bar and the
 * downloads work on the same result.
 */
import { useAction, useQuery } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { plainText } from "../../../shared/text/web-text";
import {
  describeMutationError,
  FieldNote,
  SecondaryButton,
  Spinner,
  Surround,
  useEscapeKey,
  useLatest,
  useSlidePane,
  ViewerPane,
  ViewerTitleBar,
} from "../../kit";
import { CaptureDownloads } from "./capture-downloads";
import { type CapturedResult, captureView, startsCapture } from "./capture-words";
import { CapturedPdf } from "./captured-pdf";
import { DecisionBar } from "./decision-bar";
import { Message } from "./instead-of-page";

type WebCaptureViewerProps = {
  resultId: Id<"investigationResults">;
  onClose: () => void;
  onOpenDocument: (documentId: Id<"documents">) => void;
};

/** The exact copy of a page from the web, made when it is first opened, with the decision whether it is filed. */
export function WebCaptureViewer({ resultId, onClose, onOpenDocument }: WebCaptureViewerProps) {
  // The title bar and Escape call beginClose, not onClose, which is left to useSlidePane.
  const { open, beginClose } = useSlidePane(onClose);
  useEscapeKey(beginClose);
  // Undefined while it loads and null when the result is gone; captureView tells the two apart.
  const result = useQuery(backend.investigations.result, { resultId });
  const { attempt, capture } = useCapturing(resultId, result);
  const view = captureView(result, attempt);
  // Why the last download failed. It is kept here because it is shown twice: on the download
  // button and in a line of its own.
  const [unsaved, setUnsaved] = useState<string>();
  // The key on CapturedPdf mounts it anew for another capture, so no state of the previous one
  // carries over. On failure the viewer's own error comes first, then the reason stored with the
  // result, then a general sentence.
  return (
    <ViewerPane label="Web page viewer" open={open}>
      <ViewerTitleBar
        title={result ? plainText(result.title) || result.host : "Loading…"}
        typeLabel="Web page"
        actionsInline
        actions={
          result?.capture && <CaptureDownloads capture={result.capture} problem={unsaved} onProblem={setUnsaved} />
        }
        onClose={beginClose}
      />
      {result && <DecisionBar result={result} onOpenDocument={onOpenDocument} />}
      {unsaved && (
        <div className="flex-none border-b border-line bg-surface px-5 py-2">
          <FieldNote error={unsaved} />
        </div>
      )}
      <Surround>
        {view === "page" && result?.capture ? (
          <CapturedPdf key={result.capture.evidenceId} capture={result.capture} />
        ) : (
          <Message>
            {view === "loading" && "Loading…"}
            {view === "gone" && "This result is no longer available."}
            {view === "capturing" && (
              <>
                <Spinner size="lg" tone="onDark" />
                Capturing the page — saving an exact copy…
              </>
            )}
            {view === "failed" && (
              <>
                {attempt.error || result?.failure || "The page couldn't be captured."}
                {result?.canRetry && (
                  <SecondaryButton size="sm" onClick={() => void capture()}>
                    Try again
                  </SecondaryButton>
                )}
              </>
            )}
          </Message>
        )}
      </Surround>
    </ViewerPane>
  );
}

/**
 * Starts a capture by itself at most once while mounted; after that only "Try again" does. A new
 * page is due, so it starts. If it then fails and may be retried, isDue is true again, but started
 * holds it back and the button is shown instead of an endless loop.
 */
function useCapturing(resultId: Id<"investigationResults">, result: CapturedResult | null | undefined) {
  const openResult = useAction(backend.investigationsNode.openResult);
  const [error, setError] = useState<string>();
  const [hasStarted, setHasStarted] = useState(false);
  // The ref guards the effect at once, while the hasStarted state causes the render in which
  // captureView stops treating a retryable failure as about to begin.
  const started = useRef(false);
  const capture = async () => {
    // An old error would keep the view on "failed" while the new attempt is under way.
    setError(undefined);
    try {
      // The action can fail in two ways: it resolves with a reason in failed, or it throws. Both
      // end up in error, and without a reason error stays empty.
      setError((await openResult({ resultId })).failed);
    } catch (failure) {
      setError(describeMutationError("web-search-open", failure, { resultId }));
    }
  };
  // capture is a new function on each render; as a dependency it would run the effect every time.
  const latest = useLatest(capture);
  const isDue = result ? startsCapture(result) : false;
  useEffect(() => {
    if (!isDue || started.current) return;
    started.current = true;
    setHasStarted(true);
    void latest.current();
  }, [isDue, latest]);
  // error is left out when there is none, not set to undefined, which suits the optional property
  // captureView expects.
  return { attempt: { hasStarted, ...(error && { error }) }, capture };
}
