/** Stands where the transcript of a recording will be, or says why there is none. */
import type { ReactNode } from "react";
import { Spinner } from "../../kit";
import { useSay } from "../../platform/firm";
import type { DocumentRecord } from "../document-record";

/**
 * Handles the states from upload to failure in order: work that is running gets a spinner, and
 * whatever remains gets one sentence from reason(). A status that no branch names ends at the
 * general sentence there, so the place is never left blank.
 */
export function NoTranscript({ doc }: { doc: DocumentRecord }) {
  const say = useSay();
  const { status, statusDetail = "", errorMessage } = doc;
  if (status === "processing_transcribe") {
    return (
      <Running>
        Transcribing this recording — long audio can take several minutes. It will appear here automatically.
      </Running>
    );
  }
  if (status === "pending" || status === "processing") return <Running>Preparing this recording…</Running>;
  return <p className="text-center text-ui text-muted">{reason()}</p>;

  function reason(): string {
    if (status === "queued") {
      return "Waiting for desktop audio extraction — this oversize recording transcribes when a teammate opens the matter in the desktop app.";
    }
    if (status === "error") return errorMessage ?? "This recording could not be processed.";
    // The cause is read from the start of the detail text, in upper or lower case. If the words
    // that are written there change, this match fails without an error and the general sentence
    // below is shown instead.
    if (/^AV transcription not enabled/i.test(statusDetail)) {
      return say("There is no transcript: no speech service is set up for this firm.");
    }
    if (/^No speech detected/i.test(statusDetail)) return "No speech was detected in this recording.";
    return "Transcript is not available for this recording.";
  }
}

/**
 * The status role lets screen readers announce the change when "Preparing" gives way to
 * "Transcribing".
 */
const Running = ({ children }: { children: ReactNode }) => (
  <p role="status" className="flex items-center justify-center gap-2.5 text-ui text-muted">
    <Spinner />
    {children}
  </p>
);
