import { useAction } from "convex/react";
import { useState } from "react";
import { api } from "../../backend/_generated/api";
import { shownFilename } from "../../shared/file-names";
import type { LiveDraft } from "../editor";
import { errKind, isUserFacingBackendError, reportCaught, SecondaryButton, Stamp, ViewerTitleBar } from "../kit";
import type { OpenDocument } from "../platform/open-document";
import { DocActionsButton } from "./doc-actions";
import { type DocumentRecord, isDraft, webHost } from "./document-record";
import { TranscriptActionsButton } from "./recording/transcript-actions";
import { DocQualityChip } from "./reports/doc-quality-chip";
import { VersionHistoryButton } from "./version-history";

type ViewerHeaderProps = {
  doc: DocumentRecord | null | undefined;
  draft: LiveDraft;
  onClose: () => void;
  onOpenDoc?: OpenDocument | undefined;
};

export function ViewerHeader({ doc, draft, onClose, onOpenDoc }: ViewerHeaderProps) {
  if (!doc) return <ViewerTitleBar title={doc === null ? "Document" : "Loading…"} onClose={onClose} />;
  const { _id: documentId, filename, webCapture } = doc;
  const isRecording = doc.fileType === "audio" || doc.fileType === "video";
  const facts = (
    <>
      {doc.source === "generated" && <DocQualityChip documentId={documentId} filename={filename} />}
      {webCapture && <WebStamp capture={webCapture} />}
      {doc.injectionFlag && (
        <span data-tip={INJECTION_TIP}>
          <Stamp tone="bad">⚠ flagged at ingest</Stamp>
        </span>
      )}
    </>
  );
  const actions = (
    <>
      {draft.controls}
      {isDraft(doc) && <VersionHistoryButton documentId={documentId} filename={filename} />}
      {webCapture && <CaptureCertificateButton documentId={documentId} onOpenDoc={onOpenDoc} />}
      {isRecording && doc.status === "ready" && <TranscriptActionsButton doc={doc} />}
      <DocActionsButton documentId={documentId} filename={filename} size="sm" />
    </>
  );
  return (
    <ViewerTitleBar
      title={shownFilename(filename)}
      typeLabel={doc.fileType}
      facts={facts}
      actions={actions}
      stackActions={Boolean(draft.body)}
      primary={draft.primary}
      onClose={onClose}
    />
  );
}

const INJECTION_TIP =
  "Ingest scan flagged instruction-like text in this document (a prompt-injection pattern). Tolvo treats its content as data, never instructions — but read skeptically.";

function WebStamp({ capture }: { capture: NonNullable<DocumentRecord["webCapture"]> }) {
  const { capturedAt, finalUrl, itemId, pdfSha256 } = capture;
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

function CaptureCertificateButton(props: { documentId: DocumentRecord["_id"]; onOpenDoc?: OpenDocument | undefined }) {
  const { documentId, onOpenDoc } = props;
  const capture = useAction(api.investigationsNode.captureCertificate);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const draft = async () => {
    setIsBusy(true);
    setError(undefined);
    try {
      onOpenDoc?.((await capture({ documentId })).documentId);
    } catch (failure) {
      reportCaught("web-capture-certificate", errKind(failure), { documentId });
      setError(isUserFacingBackendError(failure) ? failure.data.message : "Couldn't draft the certificate. Try again.");
    } finally {
      setIsBusy(false);
    }
  };
  return (
    <span data-tip={error ?? "Draft a certificate of web capture (FRE 902(14)) for the firm to sign"}>
      <SecondaryButton size="sm" disabled={isBusy} onClick={() => void draft()}>
        {isBusy ? "Drafting…" : error ? "Certificate failed — retry" : "Capture certificate"}
      </SecondaryButton>
    </span>
  );
}
