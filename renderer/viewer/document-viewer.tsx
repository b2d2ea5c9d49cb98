import { useMutation, useQuery } from "convex/react";
import { useEffect } from "react";
import { api } from "../../backend/_generated/api";
import { useLiveDraft } from "../editor";
import { errKind, reportCaught, Surround, useEscapeKey, useLatest, useSlidePane, ViewerPane } from "../kit";
import type { OpenDocument } from "../platform/open-document";
import { BodyError, BodySkeleton } from "./body";
import { type DocumentId, isDraft } from "./document-record";
import { OriginalBody } from "./original-body";
import { ViewerHeader } from "./viewer-header";

type Origin = { documentId: string; filename?: string };

export type DocumentViewerProps = {
  documentId: string;
  page?: number | undefined;
  quote?: string | undefined;
  /** When the place was asked for: asking again leads there again. */
  quoteAt?: number | undefined;
  onClose: () => void;
  onOpenCite?: OpenDocument;
  /** What was being read when the assistant's draft took its place. */
  switchedFrom?: Origin | undefined;
  onGoBack?: (documentId: string) => void;
  onStopSwitching?: () => void;
};

/** One document beside the page, shown as it is: what the screen shows is what the court gets. */
export function DocumentViewer(props: DocumentViewerProps) {
  const { documentId, page, quote, quoteAt, onOpenCite } = props;
  const { open, beginClose } = useSlidePane(props.onClose);
  const doc = useQuery(api.documents.get, { documentId });
  const draft = useLiveDraft({
    documentId,
    isDraft: Boolean(doc && isDraft(doc)),
    highlight: quote === undefined ? undefined : { quote, setAt: quoteAt ?? 0 },
    onClose: beginClose,
  });
  useEscapeKey(draft.close);
  useViewed(documentId);
  return (
    <ViewerPane label="Document viewer" open={open}>
      <ViewerHeader doc={doc} draft={draft} onClose={draft.close} onOpenDoc={onOpenCite} />
      {draft.notice}
      {draft.body || (
        <Surround>
          {doc === undefined && <BodySkeleton />}
          {doc === null && <BodyError message="Document not found." />}
          {doc && <OriginalBody key={doc._id} doc={doc} page={page} quote={quote} quoteAt={quoteAt} />}
        </Surround>
      )}
    </ViewerPane>
  );
}

/** Notes that the user opened the document, so that lists can say what has changed since. */
function useViewed(documentId: string): void {
  const markViewed = useLatest(useMutation(api.documents.markViewed));
  useEffect(() => {
    markViewed.current({ documentId: documentId as DocumentId }).catch((error) => {
      reportCaught("doc-audit", errKind(error), { documentId });
    });
  }, [documentId, markViewed]);
}
