/** How many documents are still being read and how many failed, with the button that tries the failed ones again. */
import { CircleAlert } from "lucide-react";
import { counted } from "../../../shared/text/counted";
import { PlainButton, Spinner, StatusDot, Strip } from "../../kit";
import { type IngestDocument, type IngestProgressMap, type IngestSummary, summarizeIngest } from "./reading-progress";
import { useRetryFailed } from "./use-retry-failed";

/**
 * Props of the strip. Numbers about uploads come from the host because such files have no document
 * yet.
 */
type IngestProgressStripProps = {
  /**
   * Undefined means not loaded yet and draws nothing; an empty list is a known state and does
   * count.
   */
  documents?: readonly IngestDocument[];
  progress?: IngestProgressMap;
  /** Stays when nothing is under way and nothing has failed. */
  permanent?: boolean;
  /** Uploads of the host that are on their way, and those it skipped. */
  uploading?: number;
  /**
   * Skipped files are not in flight and don't bring up the busy strip by themselves; they are
   * added to the number on the button that opens the list.
   */
  skipped?: number;
  /** Opens the host's list of what is still in work. */
  onShow?: () => void;
  /** False for those who may only read. */
  canRetry?: boolean;
};

/**
 * Draws one of three things from a single summary: nothing, the quiet line of Calm, or the full
 * strip with its actions. With 2 files in flight and 3 skipped, the button reads "Show 5 ›",
 * provided that the host passes onShow.
 */
export function IngestProgressStrip({
  uploading = 0,
  skipped = 0,
  canRetry = true,
  ...props
}: IngestProgressStripProps) {
  const { documents, permanent, onShow } = props;
  // Stands before the early returns because React needs the same hooks in the same order on each
  // render.
  const { retried, error, retry } = useRetryFailed();
  if (!documents) return null;
  const summary = summarizeIngest(documents, uploading, props.progress);
  const { inFlight, failed, stage, failedLine } = summary;
  // Documents that are held, locked or declined don't count here, so they appear in the words of
  // the quiet line at most.
  if (inFlight === 0 && failed.length === 0) {
    return permanent ? <Calm {...summary} skipped={skipped} onShow={onShow} /> : null;
  }
  // retried is set just while a batch runs, so it drives both the label and the disabled state: 3
  // of 12 done gives "Retrying 3/12…".
  const label = retried ? `Retrying ${retried.done}/${retried.total}…` : "Retry failed";
  return (
    <Strip
      glyph={inFlight > 0 ? <Spinner /> : <CircleAlert aria-hidden="true" className="icon text-danger" />}
      actions={
        <>
          {onShow && inFlight + skipped > 0 && (
            <PlainButton size="sm" title="See every file still uploading or being read" onClick={onShow}>
              Show {inFlight + skipped} ›
            </PlainButton>
          )}
          {canRetry && failed.length > 0 && (
            <PlainButton
              size="sm"
              look="soft"
              title="Re-run processing on every failed document — the files are already uploaded"
              disabled={retried !== undefined}
              onClick={() => retry(failed)}
            >
              {label}
            </PlainButton>
          )}
        </>
      }
    >
      <span aria-live="polite" className="mr-3">
        {summary.line}
      </span>
      {stage && <span className="text-small text-muted">{stage}</span>}
      {failedLine && (
        <span title={failedLine} className="block truncate text-small text-danger">
          {failedLine}
        </span>
      )}
      {error && (
        <span role="alert" className="block text-small text-danger">
          {error}
        </span>
      )}
    </Strip>
  );
}

/**
 * The quiet form, for when nothing is in flight and nothing has failed. It can still have
 * something to tell: if one document is locked, isAllReady is false and the status line replaces
 * the short sentence.
 */
function Calm(props: IngestSummary & { skipped: number; onShow?: () => void }) {
  // lastAdded is undefined when there is no date to show, and the date is then left out. Skipped
  // files are mentioned only together with onShow, as their text is the button that opens the
  // list.
  const { total, isAllReady, line, lastAdded, skipped, onShow } = props;
  return (
    <div data-calm="" className="flex gap-3 border-t border-line px-4 py-1 text-ui text-soft">
      <span className="grid h-5 w-6 flex-none place-items-center">
        <StatusDot />
      </span>
      <p className="flex flex-wrap gap-x-3">
        <span>{isAllReady ? `All ${counted(total, "document")} ready` : line}</span>
        {lastAdded && (
          <span className="text-small leading-5 text-muted">Last added {new Date(lastAdded).toLocaleDateString()}</span>
        )}
        {skipped > 0 && onShow && (
          <button type="button" onClick={onShow} className="font-medium text-ink hover:underline">
            {skipped} skipped ›
          </button>
        )}
      </p>
    </div>
  );
}
