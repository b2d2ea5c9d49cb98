/** Where the engagement letter stands: written, read, sent, signed. */
import { useAction, useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { errKind, extractError, notify, PlainButton, reportCaught, Stamp, type StampTone } from "../../kit";
import type { OpenDocument } from "../../platform/matter/open-document";
import { useDocumentDownload } from "../../viewer/use-document-download";
import type { EngagementLetter } from "./setup-rules";

/**
 * Typed by the letter's status, so a new status won't compile until it has a label and a tone
 * here.
 */
const STATUS: Record<EngagementLetter["status"], { label: string; tone: StampTone }> = {
  draft: { label: "Draft", tone: "slate" },
  sent: { label: "Sent", tone: "gold" },
  signed: { label: "Signed", tone: "green" },
  rejected: { label: "Rejected", tone: "red" },
  superseded: { label: "Superseded", tone: "plain" },
};
/** What happens to the letter next, outside of this application. */
const NEXT = { draft: "sent", sent: "signed" } as const;

type EngagementPillProps = { letter: EngagementLetter; onOpenDoc?: OpenDocument };

/**
 * What is offered follows from the status and from whether there is a document. A draft without
 * one has only "Generate"; with one, it has "Mark sent" and "Download", and "View" if the parent
 * can open documents. A signed letter keeps the last two, without a next step.
 */
export function EngagementPill({ letter, onOpenDoc }: EngagementPillProps) {
  const { _id: engagementLetterId, status, documentId } = letter;
  const generate = useAction(backend.engagementLettersNode.generate);
  const mark = useMutation(backend.engagementLetters.mark);
  const download = useDocumentDownload("engagement-letter");
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Runs generating and marking alike: one at a time, with the old error cleared first. `fallback`
  // is shown when the failure carries no message of its own.
  const act = async (run: () => Promise<unknown>, fallback: string) => {
    setIsBusy(true);
    setError(undefined);
    try {
      await run();
    } catch (failure) {
      // Reports the kind of failure and the letter's id; the message itself goes to the user
      // below.
      reportCaught("engagement-letter", errKind(failure), { engagementLetterId });
      setError(extractError(failure) ?? fallback);
    }
    // The catch doesn't throw again, so this is reached after a failure as well.
    setIsBusy(false);
  };
  // A letter can't be marked before it has a document. Signed, rejected and superseded ones have
  // no next step, so their button is missing.
  const next = documentId && (status === "draft" || status === "sent") ? NEXT[status] : undefined;
  const markNext = async (to: "sent" | "signed") => {
    await mark({ engagementLetterId, status: to });
    // The status to go back to is worked out from the target: undoing "sent" gives "draft",
    // undoing "signed" gives "sent".
    const before = to === "sent" ? "draft" : "sent";
    // Reached only once `mark` has succeeded; if it throws, `act` shows the error and no undo is
    // offered.
    notify(`Engagement letter marked as ${to}`, { undo: () => mark({ engagementLetterId, status: before }) });
  };
  // A failed generating or marking goes before a failed download. The text replaces the tips of
  // "Generate" and "Download" and is read out by the alert at the end.
  const problem = error ?? download.error;
  return (
    <span className="inline-flex flex-wrap items-center gap-1.5">
      <Stamp tone={STATUS[status].tone}>{STATUS[status].label}</Stamp>
      {status === "draft" && !documentId && (
        <PlainButton
          size="sm"
          look="soft"
          disabled={isBusy}
          data-tip={problem ?? "Render the engagement letter as a .docx. Review before sending."}
          onClick={() => void act(() => generate({ engagementLetterId }), "Could not generate")}
        >
          {isBusy ? "…" : "Generate"}
        </PlainButton>
      )}
      {next && (
        <PlainButton
          size="sm"
          look="soft"
          disabled={isBusy}
          data-tip={next === "sent" ? "The client has it" : "It came back signed"}
          onClick={() => void act(() => markNext(next), "Could not save")}
        >
          Mark {next}
        </PlainButton>
      )}
      {documentId && (
        <PlainButton
          size="sm"
          disabled={download.busy}
          data-tip={problem ?? "Download the .docx to your computer"}
          onClick={() => void download.downloadDocument(documentId, "Engagement letter.docx")}
        >
          {download.busy ? "…" : "Download"}
        </PlainButton>
      )}
      {/* Last: it comes under the pointer that has just pressed "Generate". */}
      {documentId && onOpenDoc && (
        <PlainButton size="sm" data-tip="Preview the engagement letter" onClick={() => onOpenDoc(documentId)}>
          View
        </PlainButton>
      )}
      <span role="alert" className="sr-only">
        {problem}
      </span>
    </span>
  );
}
