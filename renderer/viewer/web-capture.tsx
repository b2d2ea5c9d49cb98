/** For a captured web page: when and where it was taken, and the button that drafts the certificate of capture. */
import { useAction } from "convex/react";
import { useState } from "react";
import { api } from "../../backend/_generated/api";
import { errKind, isUserFacingBackendError, reportCaught, SecondaryButton, Stamp } from "../kit";
import { useSay } from "../platform/firm";
import type { OpenDocument } from "../platform/matter/open-document";
import { type DocumentRecord, webHost } from "./document-record";

/**
 * The stamp itself has room for the host alone; the tip carries the full address, the time, the
 * item's id and the PDF's hash, or says that no hash was recorded.
 */
export function WebStamp({ capture }: { capture: NonNullable<DocumentRecord["webCapture"]> }) {
  const { capturedAt, finalUrl, itemId, pdfSha256 } = capture;
  // toISOString gives UTC whatever the window's time zone, which the tip's “(UTC)” relies on. It
  // throws on an invalid date.
  const taken = new Date(capturedAt).toISOString();
  return (
    <span
      data-tip={`Public web page captured ${taken} (UTC) from ${finalUrl} — ${itemId}, PDF SHA-256 ${pdfSha256 ?? "not recorded"}`}
      className="min-w-0 overflow-hidden"
    >
      <Stamp tone="teal">Web · {webHost(finalUrl)}</Stamp>
    </span>
  );
}

export function CaptureCertificateButton(props: {
  documentId: DocumentRecord["_id"];
  onOpenDoc?: OpenDocument | undefined;
}) {
  const say = useSay();
  const { documentId, onOpenDoc } = props;
  const capture = useAction(api.investigationsNode.captureCertificate);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  // Catches its own failures, so the click handler can drop the promise with void. While it runs
  // the button is disabled, which keeps a second click from starting another draft.
  const draft = async () => {
    setIsBusy(true);
    // Takes the last failure out of the tip while a retry is under way.
    setError(undefined);
    try {
      onOpenDoc?.((await capture({ documentId })).documentId);
    } catch (failure) {
      reportCaught("web-capture-certificate", errKind(failure), { documentId });
      // Only an error that the backend meant for users shows its own message; any other gets a
      // fixed sentence, and its kind goes to the report.
      setError(isUserFacingBackendError(failure) ? failure.data.message : "Couldn't draft the certificate. Try again.");
    } finally {
      // Runs after success and failure alike, so the button can't stay disabled.
      setIsBusy(false);
    }
  };
  // A failure takes the place of the usual tip, and the label turns into an offer to retry.
  return (
    <span data-tip={error ?? say("Draft a certificate of web capture (FRE 902(14)) for the firm to sign")}>
      <SecondaryButton size="sm" disabled={isBusy} onClick={() => void draft()}>
        {isBusy ? "Drafting…" : error ? "Certificate failed — retry" : "Capture certificate"}
      </SecondaryButton>
    </span>
  );
}
