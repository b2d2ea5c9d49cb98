/*
 * Puts the matter's Files screen together. `DocumentsPage` subscribes to the documents and passes
 * them to the memoized `CaseFileScreen`, where `useCaseFile` makes the view that the heading,
 * filters, list and dialogs share. Selection and actions are built on top of that view, in this
 * order, because each needs the one before. Preview, menu and dialogs are held as ids or small
 * descriptions, and the preview and the menu look their document up in `known` when drawn. During
 * a search the uploads and strips are hidden but stay mounted.
 */
import { useQuery } from "convex/react";
import { type MouseEvent, memo, type ReactNode, useEffect, useMemo, useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { Bones, menuPoint, Notice, notify, Page, Paper, SecondaryButton, Stamp, ToolSearch } from "../../kit";
import { useSay } from "../../platform/firm";
import { isGuest, mayWork } from "../../platform/matter/matter-rights";
import type { SectionPageProps } from "../../platform/matter/matter-view";
import { useSharedWith } from "../../platform/matter/shared-with";
import { useMayWrite } from "../../platform/matter/use-may-write";
import { OcrHoldStrip } from "../ingest/ocr-hold-strip";
import { detailFor } from "../ingest/reading-progress";
import { AwaitingReviewBand } from "../requests/awaiting-review-band";
import { RequestFilesModal } from "../requests/request-files-modal";
import { DuplicateCandidatesStrip } from "../review/duplicates-strip";
import { useCutOff } from "../uploads/cut-off-notice";
import { Arrivals, UploadDropzone } from "../uploads/dropzone";
import { CaseFileList, SelectionActions } from "./case-file-list";
import type { RowContext } from "./case-file-rows";
import { ClientDocumentsBand } from "./client-documents-band";
import { DocumentMenu } from "./document-menu";
import { FilterRow } from "./filter-row";
import { type Open, OpenDialog } from "./open-dialog";
import { PreviewPane } from "./preview-pane";
import { NothingYet, ReadingStrip } from "./reading-strip";
import { type Corpus, useCalmCorpus } from "./use-calm-corpus";
import { type CaseFileView, useCaseFile } from "./use-case-file";
import { useDocumentActions } from "./use-document-actions";
import { useSelection } from "./use-selection";

type DocumentId = Id<"documents">;

/** The matter's case file: what the firm received, how it arrives, and how it is sorted. */
export function DocumentsPage({ matterId, onOpenDocument }: PageProps) {
  // The subscription sits in this thin component, so a change in it draws only this one again. The
  // screen below follows when one of the spread props is a new value, which makes stable
  // references in the hook's result matter.
  return <CaseFileScreen matterId={matterId} onOpenDocument={onOpenDocument} {...useCalmCorpus(matterId)} />;
}

type PageProps = Pick<SectionPageProps, "matterId" | "onOpenDocument">;

/** Apart, so that it is not drawn again for every single document that arrives or is read. */
const CaseFileScreen = memo(function CaseFileScreen(props: PageProps & Corpus) {
  const { matterId, onOpenDocument, rows, isWhole, progress } = props;
  const file = useCaseFile(matterId, { rows, isWhole });
  // Undefined until the answer is there. Until then the user doesn't count as one of the firm, and
  // the client band leaves out its button to the client's page.
  const access = useQuery(backend.projects.myAccess, { matterId });
  const { mayAdd: canAdd, mayWrite: canWrite, mayErase: canErase } = useMayWrite(matterId);
  const { whole, archived } = file;
  // Made from `whole`, not from the filtered `listed`, so that an open preview or menu still finds
  // its document when the filter would hide it. Archived ones are added because they can be
  // previewed and restored.
  const known = useMemo(() => [...(whole ?? []), ...archived], [whole, archived]);
  // The finds of a search replace the filtered list here. Even an empty array of finds does so,
  // since `??` gives way only to null and undefined.
  const selection = useSelection({ known, listed: file.found ?? file.listed, shown: file.shown });
  const actions = useDocumentActions(matterId, selection);
  const [previewId, setPreviewId] = useState<DocumentId>();
  const [menu, setMenu] = useState<{ x: number; y: number; id: DocumentId }>();
  // One value for all of these dialogs, so no two of them are open at once. A move carries the ids
  // it was opened with.
  const [open, setOpen] = useState<Open>();
  const [isRequesting, setIsRequesting] = useState(false);

  // Looked up on each render, so the pane shows the document's present state and disappears by
  // itself once the document is gone from `known`. The rows get the id only while that lookup
  // succeeds, so none is marked for a pane that isn't there.
  const preview = previewId && known.find(({ _id }) => _id === previewId);
  const context: RowContext = {
    selection,
    previewId: preview ? previewId : undefined,
    progress,
    menuId: menu?.id,
    openDoc: onOpenDocument,
    // The press is turned into a point at once and kept with the id. A press on another row
    // replaces the menu, as there is only one state for it.
    openMenu: (press: MouseEvent, id) => setMenu({ ...menuPoint(press), id }),
  };
  // Claimed only when all rows have arrived; otherwise a list that is still loading would pass for
  // an empty case file. Archived documents count too, so a matter that has nothing else still
  // shows its list.
  const isEmpty = file.hasAllRows && known.length === 0;
  // The rows are held back until they are complete: in half a list, a document that has yet to
  // load can't be told from one that is missing.
  const missing = useCutOff(matterId, file.hasAllRows ? file.rows : undefined);
  // Made once for two possible places: inside the dropzone for those who may add files, inside
  // `Arrivals` for the others.
  const strips = (
    <>
      <ReadingStrip
        matterId={matterId}
        file={file}
        isCutOff={missing.length > 0}
        progress={progress}
        canWrite={canWrite}
      />
      {canWrite && <OcrHoldStrip matterId={matterId} />}
      {canWrite && <DuplicateCandidatesStrip matterId={matterId} />}
      <AwaitingReviewBand matterId={matterId} canWrite={canWrite} />
    </>
  );
  return (
    <div className="relative @container/case-file flex h-full min-h-0">
      {/* Room above the page, not above what sticks to the top while it scrolls. */}
      <div
        data-page-scroll
        className={`page-scroll @container min-w-0 flex-1 [&>:first-child]:pt-6 @max-sm:[&>:first-child]:px-3 ${
          // Beside an open document there is no room for both; only hidden, it keeps its place.
          preview ? "@max-[680px]/case-file:invisible" : ""
        }`}
      >
        <CaseFilePage
          matterId={matterId}
          file={file}
          onRequest={mayWork(access) ? () => setIsRequesting(true) : undefined}
        >
          {actions.error && <PageError text={actions.error} />}
          <FilterRow
            file={file}
            canWrite={canWrite}
            onRename={() => setOpen({ kind: "rename-set" })}
            onDelete={() => setOpen({ kind: "delete-set" })}
            onOrganize={() => setOpen({ kind: "map-folders" })}
          />
          {/* What was found would lie below the window's edge. Uploads go on. */}
          <div className={file.found ? "hidden" : "contents"}>
            {canAdd ? (
              <UploadDropzone matterId={matterId} isFirst={isEmpty} missing={missing}>
                {strips}
              </UploadDropzone>
            ) : (
              <Arrivals>{strips}</Arrivals>
            )}
            <ClientDocumentsBand
              matterId={matterId}
              onOpenDocument={onOpenDocument}
              isOfFirm={Boolean(access) && !isGuest(access)}
            />
          </div>
          {!file.rows ? (
            <Paper>
              <Bones widths={[52, 38, 60, 44]} className="gap-8! px-4 py-6" />
            </Paper>
          ) : isEmpty ? (
            <NothingYet matterId={matterId} canAdd={canAdd} />
          ) : (
            <CaseFileList
              file={file}
              context={context}
              // Its question says how many documents the folder holds, which half a list doesn't know.
              onDeleteFolder={
                canWrite && file.hasAllRows ? (path) => setOpen({ kind: "delete-folder", path }) : undefined
              }
              bar={
                <SelectionActions
                  file={file}
                  actions={actions}
                  canWrite={canWrite}
                  mayMove={canWrite || selection.ticked.every((id) => known.find(({ _id }) => _id === id)?.isOwn)}
                  isAllArchived={
                    selection.ticked.length > 0 &&
                    archived.filter(({ _id }) => selection.has(_id)).length === selection.ticked.length
                  }
                  onMove={() => setOpen({ kind: "move", ids: selection.ticked as DocumentId[] })}
                  onNewSet={() => setOpen({ kind: "new-set" })}
                />
              }
            />
          )}
        </CaseFilePage>
      </div>
      {preview && (
        <PreviewPane
          key={preview._id}
          doc={preview}
          liveDetail={detailFor(progress, preview)}
          onOpen={() => onOpenDocument(preview._id)}
          onDownload={() => void actions.one.download(preview._id, preview.filename)}
          onClose={() => setPreviewId(undefined)}
          canWrite={canWrite}
          designate={canWrite ? (status) => void actions.one.designate(preview._id, status) : undefined}
        />
      )}
      {menu && (
        <DocumentMenu
          place={menu}
          onClose={() => setMenu(undefined)}
          doc={known.find(({ _id }) => _id === menu.id)}
          actions={actions}
          canWrite={canWrite}
          canErase={canErase}
          onDetails={() => setPreviewId(menu.id)}
          onMove={() => setOpen({ kind: "move", ids: [menu.id] })}
          onDelete={() => setOpen({ kind: "delete", id: menu.id })}
        />
      )}
      {isRequesting && <RequestFilesModal matterId={matterId} onClose={() => setIsRequesting(false)} />}
      {open && (
        <OpenDialog
          open={open}
          matterId={matterId}
          file={file}
          actions={actions}
          tickedCount={selection.ticked.length}
          onDeleted={(id) => id === previewId && setPreviewId(undefined)}
          onClose={() => setOpen(undefined)}
        />
      )}
    </div>
  );
});

/** Above the list; whoever has scrolled away from it hears of the failure all the same. */
function PageError({ text }: { text: string }) {
  const line = useRef<HTMLDivElement>(null);
  // Runs when the line appears and again when its text changes. A second failure with the very
  // same text gives no new message while the line stays in place.
  useEffect(() => {
    // Found by the attribute on the page's scrolling box. Without that attribute the effect ends
    // early and nobody who has scrolled down is told.
    const scroller = line.current?.closest("[data-page-scroll]");
    if (!line.current || !scroller) return;
    // Both edges are measured from the top of the window. With the scroller's top at 60, a line
    // ending at 40 is out of sight and is announced; one ending at 75 is still partly visible and
    // is not.
    const isHidden = line.current.getBoundingClientRect().bottom <= scroller.getBoundingClientRect().top;
    if (isHidden) notify(text, { tone: "bad" });
  }, [text]);
  return (
    <div ref={line}>
      <Notice tone="bad">{text}</Notice>
    </div>
  );
}

/**
 * The frame around the list, with heading, counts and tools. The search field writes to the same
 * `file` from which the list is drawn, and leaving out `onRequest` removes the button for
 * requesting files.
 */
function CaseFilePage(props: {
  matterId: Id<"projects">;
  file: CaseFileView;
  onRequest?: () => void;
  children: ReactNode;
}) {
  const say = useSay();
  const { file } = props;
  // Until the matter has loaded, the title falls back to "Files" and there is no stamp.
  const matter = useQuery(backend.projects.get, { matterId: props.matterId });
  const sharedWith = useSharedWith(props.matterId);
  return (
    <Page
      width="wide"
      eyebrow="Case file"
      title={matter?.name ?? "Files"}
      mark={matter?.status === "active" && <Stamp tone="green">Active</Stamp>}
      facts={countLine(file, sharedWith)}
      actions={
        <>
          {props.onRequest && (
            <SecondaryButton
              size="sm"
              data-tip={say(
                "Email a secure upload link to a client or outside party — what they send waits for your review",
              )}
              onClick={props.onRequest}
            >
              Request files
            </SecondaryButton>
          )}
          <ToolSearch
            ariaLabel="Search documents"
            placeholder="Search documents…"
            value={file.query}
            onChange={file.setQuery}
          />
        </>
      }
    >
      {props.children}
    </Page>
  );
}

/**
 * The line of facts in the heading. `whole` may be undefined while `rows` are already there, hence
 * its default.
 */
function countLine({ rows, isWhole, listed, tree, whole = [] }: CaseFileView, sharedWith: string): string {
  if (!rows) return "Loading…";
  // Folders at the top level only: one that holds three others counts as 1.
  const folders = tree.subfolders.length;
  // A filter that finds none would otherwise read as if the case file were empty.
  if (isWhole && listed.length < whole.length) {
    // With 12 documents of which 5 pass the filter, this starts with "5 of" and then gives the 12.
    // Folders are left out here.
    return [`${listed.length} of ${counted(whole.length, "document")}`, sharedWith].join(" · ");
  }
  // Before the list is complete the count is marked "so far", even with a filter set, because the
  // total to compare it with isn't known yet. Without folders that part is dropped, not shown as
  // 0.
  return [
    `${counted(listed.length, "document")}${isWhole ? "" : " so far"}`,
    ...(folders > 0 ? [counted(folders, "folder")] : []),
    sharedWith,
  ].join(" · ");
}
