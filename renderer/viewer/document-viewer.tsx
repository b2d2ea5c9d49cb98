/** The pane that shows one document beside the page, as it is: what the screen shows is what the court gets. */
import { useMutation, useQuery } from "convex/react";
import { useEffect, useRef, useState } from "react";
import { api } from "../../backend/_generated/api";
import { useLiveDraft } from "../editor";
import { errKind, reportCaught, Surround, useEscapeKey, useLatest, useSlidePane, ViewerPane } from "../kit";
import type { OpenDocument } from "../platform/matter/open-document";
import { useFullDebug } from "../platform/use-full-debug";
import { type DocumentId, isDraft } from "./document-record";
import { BodyError, BodySkeleton } from "./loading-or-failed";
import { OriginalBody } from "./original-body";
import { CitationReportPanel } from "./reports/citation-report-panel";
import { type Origin, SwitchedHereNotice } from "./switched-here-notice";
import { TextBody } from "./text/text-body";
import { ViewerHeader } from "./viewer-header";
import { type ViewerTab, ViewerTabs } from "./viewer-tabs";

type Place = {
  page?: number | undefined;
  quote?: string | undefined;
  /** Which of the places that hold the words is meant, counted from 0; without it any. */
  occurrence?: number | undefined;
  /** When the place was asked for: asking again leads there again. */
  quoteAt?: number | undefined;
};

export type DocumentViewerProps = Omit<Place, "occurrence"> & {
  documentId: string;
  onClose: () => void;
  onOpenCite?: OpenDocument;
  /** What was being read when the assistant's draft took its place. */
  switchedFrom?: Origin | undefined;
  onGoBack?: (documentId: string) => void;
  onStopSwitching?: () => void;
};

export function DocumentViewer(props: DocumentViewerProps) {
  const { documentId, onOpenCite } = props;
  const [marker, setMarker] = useState<Place & { documentId: string }>();
  // The latest request counts: the host's, or one for a marker of the report.
  const isMarkerLatest = marker?.documentId === documentId && (marker.quoteAt ?? 0) > (props.quoteAt ?? 0);
  const place: Place = isMarkerLatest ? marker : props;
  const { open, beginClose } = useSlidePane(props.onClose, documentId);
  const doc = useQuery(api.documents.get, { documentId });
  const draft = useLiveDraft({
    documentId,
    isDraft: Boolean(doc && isDraft(doc)),
    highlight: place.quote
      ? { quote: place.quote, setAt: place.quoteAt ?? 0, occurrence: place.occurrence }
      : undefined,
    onClose: beginClose,
  });
  useEscapeKey(draft.escape);
  const hasTabs = useFullDebug();
  const [chosenTab, setChosenTab] = useState<ViewerTab>("original");
  const tab = hasTabs ? chosenTab : "original";
  useViewed(documentId, doc?.contentUpdatedAt);
  const showMarker = (occurrence: number) =>
    setMarker({ documentId, quote: "AUTHORITY NEEDED", occurrence, quoteAt: Date.now() });
  return (
    <ViewerPane label="Document viewer" open={open}>
      <ViewerHeader doc={doc} draft={draft} onClose={draft.close} onOpenDoc={onOpenCite} />
      {hasTabs && <ViewerTabs tab={tab} onTab={setChosenTab} />}
      {doc && <CitationReportPanel documentId={doc._id} onOpenCite={onOpenCite} onShowMarker={showMarker} />}
      {draft.notice}
      <SwitchedHereNotice from={props.switchedFrom} onGoBack={props.onGoBack} onStop={props.onStopSwitching} />
      {(tab === "original" && draft.body) || (
        <Surround>
          {doc === undefined && <BodySkeleton />}
          {doc === null && <BodyError message="Document not found." />}
          {doc && tab === "text" && <TextBody documentId={doc._id} page={place.page} quote={place.quote} />}
          {doc && tab === "original" && (
            <OriginalBody
              key={doc._id}
              doc={doc}
              page={place.page}
              quote={place.quote}
              occurrence={place.occurrence}
              quoteAt={place.quoteAt}
            />
          )}
        </Surround>
      )}
    </ViewerPane>
  );
}

/** Notes that the user opened the document, so that lists can say what has changed since. */
function useViewed(documentId: string, changedAt: number | undefined): void {
  const markViewed = useLatest(useMutation(api.documents.markViewed));
  const openedId = useRef<string>(undefined);
  useEffect(() => {
    const isStillOpen = openedId.current === documentId;
    // The record comes a moment after the document was opened, and tells of no change.
    if (isStillOpen && changedAt === undefined) return;
    openedId.current = documentId;
    markViewed.current({ documentId: documentId as DocumentId, isStillOpen }).catch((error) => {
      reportCaught("doc-audit", errKind(error), { documentId });
    });
  }, [documentId, changedAt, markViewed]);
}
