import { shownFilename } from "../../shared/file-names";
import type { LiveDraft } from "../editor";
import { ViewerTitleBar } from "../kit";
import type { OpenDocument } from "../platform/open-document";
import { DocActionsButton } from "./doc-actions";
import type { DocumentRecord } from "./document-record";

type ViewerHeaderProps = {
  doc: DocumentRecord | null | undefined;
  draft: LiveDraft;
  onClose: () => void;
  onOpenDoc?: OpenDocument | undefined;
};

export function ViewerHeader({ doc, draft, onClose }: ViewerHeaderProps) {
  if (!doc) return <ViewerTitleBar title="Loading…" onClose={onClose} />;
  return (
    <ViewerTitleBar
      title={shownFilename(doc.filename)}
      typeLabel={doc.fileType}
      actions={
        <>
          {draft.controls}
          <DocActionsButton documentId={doc._id} filename={doc.filename} size="sm" />
        </>
      }
      primary={draft.primary}
      onClose={onClose}
    />
  );
}
