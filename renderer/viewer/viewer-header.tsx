import { shownFilename } from "../../shared/file-names";
import { ViewerTitleBar } from "../kit";
import type { OpenDocument } from "../platform/open-document";
import { DocActionsButton } from "./doc-actions";
import type { DocumentRecord } from "./document-record";

type ViewerHeaderProps = {
  doc: DocumentRecord | null | undefined;
  onClose: () => void;
  onOpenDoc?: OpenDocument | undefined;
};

export function ViewerHeader({ doc, onClose }: ViewerHeaderProps) {
  if (!doc) return <ViewerTitleBar title="Loading…" onClose={onClose} />;
  return (
    <ViewerTitleBar
      title={shownFilename(doc.filename)}
      typeLabel={doc.fileType}
      actions={<DocActionsButton documentId={doc._id} filename={doc.filename} size="sm" />}
      onClose={onClose}
    />
  );
}
