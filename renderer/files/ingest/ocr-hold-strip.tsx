/*
 * Asks for a decision on documents whose reading is held back, and carries it out. OcrHoldStrip
 * ties one matter's query and its two mutations to HeldBack, which knows nothing of the backend
 * and takes both calls as props, so a client's library can use it too. HeldBack doesn't hide
 * itself after a decision; the matter's strip goes when the query no longer gives a hold.
 */
import { useMutation, useQuery } from "convex/react";
import { CircleHelp } from "lucide-react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { errName, PlainButton, QuietButton, type ReportIds, reportCaught, SteadyLabel, Strip } from "../../kit";

/**
 * allowancePct may be absent or null, and the sentence about the cost is then left out.
 */
type Hold = { count: number; pages: number; allowancePct?: number | null };

/** Asks whether scans of a large drop are worth a part of the monthly allowance. */
export function OcrHoldStrip({ matterId }: { matterId: Id<"projects"> }) {
  // Nothing is drawn while this is loading or gives no hold.
  const hold = useQuery(backend.ocrGate.matterHold, { matterId });
  const confirm = useMutation(backend.ocrGate.confirmHeld);
  const skip = useMutation(backend.ocrGate.skipHeld);
  return (
    hold && (
      <HeldBack
        hold={hold}
        home="matter"
        onRead={() => confirm({ matterId })}
        onSkip={() => skip({ matterId })}
        reportAs={["ocr-hold", { matterId }]}
      />
    )
  );
}

/** Documents whose reading waits for a decision, in a matter or in a client's library. */
export function HeldBack(props: {
  hold: Hold;
  home: "matter" | "library";
  /**
   * Both calls must reject when they fail, since a rejection is what brings up the error; the
   * value they resolve with is ignored.
   */
  onRead: () => Promise<unknown>;
  onSkip: () => Promise<unknown>;
  /**
   * Passed on to the error report, so that each host's failures carry its own area and ids.
   */
  reportAs: [area: string, ids: ReportIds];
}) {
  const { hold, home, onRead, onSkip, reportAs } = props;
  const [area, ids] = reportAs;
  // One state for both buttons: a running decision disables the two of them, which keeps "skip"
  // from being sent while "confirm" is under way, and its value tells which button shows the
  // working label.
  const [running, setRunning] = useState<"confirm" | "skip">();
  const [error, setError] = useState<string>();
  const decide = async (decision: "confirm" | "skip") => {
    setError(undefined);
    setRunning(decision);
    try {
      // Calling inside the try catches a synchronous throw as well as a rejected promise.
      await (decision === "confirm" ? onRead() : onSkip());
    } catch (failure) {
      reportCaught(area, errName(failure), ids);
      setError(`Couldn't ${decision === "confirm" ? "start reading" : "skip"} — try again.`);
    }
    // Reached after success and failure alike, because the catch doesn't throw again; the buttons
    // are then free for another attempt.
    setRunning(undefined);
  };
  return (
    <Strip
      glyph={<CircleHelp aria-hidden="true" className="icon text-accent-ink" />}
      actions={
        <>
          <PlainButton
            size="sm"
            title="Keep the documents stored without reading them now"
            disabled={running !== undefined}
            onClick={() => decide("skip")}
          >
            <SteadyLabel show={running === "skip" ? "Skipping…" : "Skip"} labels={["Skip", "Skipping…"]} />
          </PlainButton>
          <QuietButton
            title="Read every waiting document now"
            disabled={running !== undefined}
            onClick={() => decide("confirm")}
          >
            <SteadyLabel show={running === "confirm" ? "Starting…" : "Read them"} labels={["Read them", "Starting…"]} />
          </QuietButton>
        </>
      }
    >
      <span aria-live="polite">{holdLine(hold)}</span>
      <span className="block text-small text-muted">
        Until then no search finds anything there. What you skip stays in the {home} and can be read later with Re-run
        OCR.
      </span>
      {error && (
        <span role="alert" className="block text-small text-danger">
          {error}
        </span>
      )}
    </Strip>
  );
}

/**
 * Builds the sentence from the hold alone. The verb follows the number of documents, not of pages:
 * 1 document with 12 pages "is" waiting, 2 documents "are".
 */
export function holdLine({ count, pages, allowancePct }: Hold): string {
  const held = counted(count, "document");
  const length = `(about ${counted(pages, "page")})`;
  // The loose comparison catches both null and undefined but lets 0 through, so 0 still reads
  // "about 0%".
  const cost = allowancePct == null ? "" : ` Reading them uses about ${allowancePct}% of your monthly allowance.`;
  return `${held} ${length} ${count === 1 ? "is" : "are"} waiting to be read.${cost}`;
}
