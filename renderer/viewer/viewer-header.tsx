/** The title bar of an open document: its name, its warnings, and the buttons for what can be done with it. */
import { fileExtension } from "../../shared/content-types";
import { shownFilename } from "../../shared/file-names";
import type { LiveDraft } from "../editor";
import { Stamp, ViewerTitleBar } from "../kit";
import { useNumberedName } from "../platform/matter/numbered-names";
import type { OpenDocument } from "../platform/matter/open-document";
import { useMayWrite } from "../platform/matter/use-may-write";
import { DocActionsButton } from "./doc-actions";
import { type DocumentRecord, isDraft } from "./document-record";
import { TranscriptActionsButton } from "./recording/transcript-actions";
import { DocQualityChip } from "./reports/doc-quality-chip";
import { VersionHistoryButton } from "./version-history";
import { CaptureCertificateButton, WebStamp } from "./web-capture";

type ViewerHeaderProps = {
  /**
   * Undefined reads as still loading, null as no document to show; either way only a title and the
   * way to close are left.
   */
  doc: DocumentRecord | null | undefined;
  draft: LiveDraft;
  onClose: () => void;
  onOpenDoc?: OpenDocument | undefined;
};

/**
 * Puts together three parts for ViewerTitleBar: the facts beside the name, the actions, and what
 * the draft brings along. The write permission of the document's matter decides on some of them.
 */
export function ViewerHeader({ doc, draft, onClose, onOpenDoc }: ViewerHeaderProps) {
  const { mayWrite } = useMayWrite(doc?.matterId);
  const name = useNumberedName(doc);
  // Stands below both hooks, since React needs them called in the same order on every render; that
  // is why they must accept a missing document. From here on doc is known to be there.
  if (!doc) return <ViewerTitleBar title={doc === null ? "Document" : "Loading…"} onClose={onClose} />;
  const { _id: documentId, filename, webCapture } = doc;
  const isRecording = doc.fileType === "audio" || doc.fileType === "video";
  // Without write permission the spread adds nothing, so the quality chip gets no filename
  // property at all, rather than an undefined one.
  const facts = (
    <>
      {doc.source === "generated" && <DocQualityChip documentId={documentId} {...(mayWrite && { filename })} />}
      {webCapture && <WebStamp capture={webCapture} />}
      {doc.byGuest && <Stamp tone="gold">From a guest</Stamp>}
      {doc.injectionFlag && (
        <span data-tip={INJECTION_TIP}>
          <Stamp tone="bad">⚠ flagged at ingest</Stamp>
        </span>
      )}
    </>
  );
  // A capture certificate is offered only with write permission. The transcript button also
  // appears for readers and is told mayWrite instead, but it waits until the recording's status is
  // "ready".
  const actions = (
    <>
      {draft.controls}
      {isDraft(doc) && <VersionHistoryButton documentId={documentId} filename={filename} />}
      {webCapture && mayWrite && <CaptureCertificateButton documentId={documentId} onOpenDoc={onOpenDoc} />}
      {isRecording && doc.status === "ready" && <TranscriptActionsButton doc={doc} mayWrite={mayWrite} />}
      <DocActionsButton documentId={documentId} filename={filename} size="sm" />
    </>
  );
  // The numbered name goes first and the plain filename steps in when there is none. For the type
  // "other" the label comes from the filename's extension, as the type itself would tell the
  // reader nothing.
  return (
    <ViewerTitleBar
      title={shownFilename(name ?? filename)}
      typeLabel={doc.fileType === "other" ? fileExtension(filename) : doc.fileType}
      facts={facts}
      actions={actions}
      stackActions={Boolean(draft.body)}
      primary={draft.primary}
      onClose={onClose}
    />
  );
}

/**
 * May stand below the component that uses it, because it is read only when the header renders,
 * after the whole module has run.
 */
const INJECTION_TIP =
  "Ingest scan flagged instruction-like text in this document (a prompt-injection pattern). Tolvo treats its content as data, never instructions — but read skeptically.";
