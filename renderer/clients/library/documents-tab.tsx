/*
 * Draws a client's library as one column: a drop area with its upload rows, reading progress and
 * held documents, the live documents, and a folding list of archived ones. The documents come from
 * one paginated query and are split here by `archivedAt`, so both lists grow from the same pages.
 * Archiving and deleting go through `useLibraryActions`, whose single failure is shown on the row
 * it belongs to. Uploads keep their own state in `ClientUploads`, apart from the stored documents.
 */
import { useMutation, usePaginatedQuery, useQuery } from "convex/react";
import type { FunctionReturnType } from "convex/server";
import { X } from "lucide-react";
import { type ReactNode, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { DOCUMENT_LIMIT } from "../../../shared/upload-rules";
import { IngestProgressStrip } from "../../files/ingest/ingest-progress-strip";
import { HeldBack } from "../../files/ingest/ocr-hold-strip";
import { useClientIngestProgress } from "../../files/ingest/use-ingest-progress";
import { mediaNote } from "../../files/page/document-rules";
import {
  Bones,
  Collapse,
  DropArea,
  FileTypeIcon,
  formatDate,
  formatSize,
  GroupHead,
  ListRow,
  LongList,
  Paper,
  PlainButton,
  RowActions,
  RowName,
  Rows,
  Stamp,
  SteadyLabel,
} from "../../kit";
import { useSay } from "../../platform/firm";
import type { OpenDocument } from "../../platform/matter/open-document";
import type { LibraryUpload } from "./add-files";
import { DeleteLibraryDocument } from "./delete-document";
import { useLibraryActions } from "./use-library-actions";
import { useLibraryUploads } from "./use-library-uploads";

type PartyId = Id<"parties">;
/**
 * Taken from the query's own return type, so a change to what the backend returns shows up here as
 * a type error instead of drifting unnoticed.
 */
export type LibraryDocument = FunctionReturnType<typeof backend.documents.listForClient>["page"][number];

/**
 * Used for the first load and for each "Load more". Live and archived documents share the page, so
 * fifty loaded results can add far fewer than fifty live rows.
 */
const PAGE_SIZE = 50;

type DocumentsTabProps = {
  partyId: PartyId;
  clientName: string;
  isCompany: boolean;
  onOpenDocument: OpenDocument;
};

/** What belongs to a client as a whole: every matter reads it, none can change it. */
export function ClientDocumentsTab({ partyId, clientName, isCompany, onOpenDocument }: DocumentsTabProps) {
  // `results` holds what has been loaded so far, not the whole library. The lists, the counts and
  // the progress strip below all work from that part.
  const library = usePaginatedQuery(backend.documents.listForClient, { partyId }, { initialNumItems: PAGE_SIZE });
  const progress = useClientIngestProgress(partyId);
  const actions = useLibraryActions(partyId);
  const say = useSay();
  // Holds the document whose deletion is being confirmed. The dialog is mounted while this is set,
  // and its `onClose` clears it.
  const [deleting, setDeleting] = useState<LibraryDocument>();
  const [showsArchived, setShowsArchived] = useState(false);
  const { results, status, loadMore } = library;
  // A document is archived exactly when `archivedAt` has a value. The test is against undefined,
  // not truthiness, and the next line is its complement, so no loaded document falls into both
  // lists or neither.
  const live = results.filter(({ archivedAt }) => archivedAt === undefined);
  const archived = results.filter(({ archivedAt }) => archivedAt !== undefined);
  // True during the loading of a further page as well, so the button stays in place, disabled,
  // instead of vanishing. It also adds the "+" to the count: 42 live among the first 50 results
  // reads "42+" while more remain.
  const hasMore = status === "CanLoadMore" || status === "LoadingMore";
  // Both lists use this one builder. The second argument to `archive` is the state wanted, not the
  // present one: a live document passes true and is archived, an archived one passes false and is
  // restored. A failure is matched by id, so it appears on one row at most.
  const row = (document: LibraryDocument) => (
    <LibraryRow
      key={document._id}
      document={document}
      error={actions.failed?.id === document._id ? say(actions.failed.message) : undefined}
      onOpen={() => onOpenDocument(document._id)}
    >
      <PlainButton size="sm" onClick={() => actions.archive(document._id, document.archivedAt === undefined)}>
        {document.archivedAt === undefined ? "Archive" : "Restore"}
      </PlainButton>
      <PlainButton size="sm" onClick={() => setDeleting(document)}>
        Delete
      </PlainButton>
    </LibraryRow>
  );
  // The second `Paper` hides itself when neither the progress strip nor the held documents render
  // anything, which avoids an empty box. "Load more" sits outside the choice between empty text
  // and rows, so it can still be reached when the loaded pages hold nothing but archived
  // documents.
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-4">
      <ClientUploads partyId={partyId} clientName={clientName} isCompany={isCompany} />
      <Paper className="empty:hidden">
        <IngestProgressStrip documents={results} progress={progress} />
        <ClientHold partyId={partyId} />
      </Paper>
      <section className="grid grid-cols-[minmax(0,1fr)] gap-2">
        <GroupHead
          label={isCompany ? "Company documents" : "Client-wide documents"}
          count={`${live.length}${hasMore ? "+" : ""}`}
        >
          <span className="hidden min-w-0 truncate text-small font-normal text-muted @3xl:block">
            {isCompany
              ? "Apply to every matter, read by Tolvo in each one"
              : `Shared with every matter for ${clientName}, not any one matter`}
          </span>
        </GroupHead>
        <Paper>
          {status === "LoadingFirstPage" ? (
            <Bones className="p-4" />
          ) : live.length === 0 ? (
            <p className="p-4 text-muted">
              {isCompany ? "No company documents yet." : "Nothing shared client-wide yet."}
            </p>
          ) : (
            <Rows label="Documents">{live.map(row)}</Rows>
          )}
          {hasMore && (
            <div className="flex justify-center border-t border-line py-1.5">
              <PlainButton size="sm" disabled={status === "LoadingMore"} onClick={() => loadMore(PAGE_SIZE)}>
                Load more
              </PlainButton>
            </div>
          )}
        </Paper>
      </section>
      {archived.length > 0 && (
        <Paper>
          <button
            type="button"
            aria-expanded={showsArchived}
            onClick={() => setShowsArchived(!showsArchived)}
            className="flex min-h-11 w-full items-center justify-between gap-3 px-4 text-left text-ui text-muted hover:bg-hover"
          >
            Archived · {archived.length} · out of AI use · restore any time
            <span className="font-medium text-ink">
              <SteadyLabel show={showsArchived ? "Hide" : "Show"} labels={["Show", "Hide"]} />
            </span>
          </button>
          <Collapse open={showsArchived}>
            <div className="border-t border-line [&_.opens]:text-muted [&_svg]:opacity-60">
              <Rows label="Archived documents">{archived.map(row)}</Rows>
            </div>
          </Collapse>
        </Paper>
      )}
      {deleting && (
        <DeleteLibraryDocument
          document={deleting}
          clientName={clientName}
          isCompany={isCompany}
          onArchive={() => actions.archive(deleting._id, true)}
          onDelete={() => actions.remove(deleting._id)}
          onClose={() => setDeleting(undefined)}
        />
      )}
    </div>
  );
}

const READING = "reading";
/**
 * Partial on purpose of the lookup: a status without an entry gives undefined, and the row then
 * falls back to the tag from `mediaNote`. Three separate processing statuses share one word, and
 * both "error" and "needs_ocr" read as "not read".
 */
const STATE: Partial<Record<LibraryDocument["status"], string>> = {
  pending: READING,
  processing: READING,
  processing_ocr: READING,
  queued: "queued",
  ocr_hold: "waiting",
  error: "not read",
  needs_ocr: "not read",
};

/**
 * `children` are the row's action buttons, which lets the caller decide what they do while this
 * component looks after layout, state and error.
 */
type LibraryRowProps = { document: LibraryDocument; error?: string; onOpen: () => void; children: ReactNode };

function LibraryRow({ document, error, onOpen, children }: LibraryRowProps) {
  const { filename, displayTitle, fileType, createdAt, sizeBytes, status } = document;
  // What is ready may have no words all the same, such as a locked file or an archive.
  const note = mediaNote(document);
  // The processing status wins over the media tag. A queued file that also has a media note shows
  // "queued", with the note's title still on hover. With neither there is no stamp. The red tone
  // below depends on the exact text "not read", so that wording must change in both places
  // together.
  const state = STATE[status] ?? note?.tag;
  return (
    <ListRow lines={2}>
      <FileTypeIcon fileType={fileType} filename={filename} size={22} />
      <RowName
        name={displayTitle || filename}
        onOpen={onOpen}
        facts={`${formatDate(createdAt)}  ·  ${formatSize(sizeBytes)}`}
      />
      <RowActions>{children}</RowActions>
      {state && (
        <span className="flex" title={note?.title}>
          <Stamp tone={state === "not read" ? "bad" : "plain"}>{state}</Stamp>
        </span>
      )}
      {error && (
        <span role="alert" className="max-w-60 text-small text-danger">
          {error}
        </span>
      )}
    </ListRow>
  );
}

/**
 * Shows the documents waiting for a decision on being read. `useQuery` gives undefined while
 * loading, and nothing is drawn until there is a hold to show.
 */
function ClientHold({ partyId }: { partyId: PartyId }) {
  const hold = useQuery(backend.ocrGate.clientHold, { partyId });
  // Both mutations take just the `partyId`, so a choice is made for the client's held documents as
  // a group and not for a single row.
  const confirm = useMutation(backend.ocrGate.confirmClientHeld);
  const skip = useMutation(backend.ocrGate.skipClientHeld);
  return (
    hold && (
      <HeldBack
        hold={hold}
        home="library"
        onRead={() => confirm({ partyId })}
        onSkip={() => skip({ partyId })}
        reportAs={["client-ocr-hold", { partyId }]}
      />
    )
  );
}

/**
 * Rows for files on their way in. `uploads` comes without finished ones, so a row disappears here
 * once its upload is done. The list is drawn by index, hence the guards for an index with no
 * upload behind it.
 */
function ClientUploads({ partyId, clientName, isCompany }: Omit<DocumentsTabProps, "onOpenDocument">) {
  const { uploads, add, dismiss } = useLibraryUploads(partyId);
  return (
    <div className="grid grid-cols-[minmax(0,1fr)] gap-2">
      <DropArea
        look="strip"
        label={
          isCompany
            ? "Drop documents that apply to every matter"
            : `Drop files to share across every ${clientName} matter`
        }
        about={
          isCompany
            ? `Bylaws, operating agreement, policies, insurance, standard contracts and templates. Every matter and its guests read them; none can change them. ${DOCUMENT_LIMIT}.`
            : `Client-wide, not matter-specific: governing documents, contracts, policies. Every matter for this client and its guests read them; none can change them. ${DOCUMENT_LIMIT}.`
        }
        onFiles={add}
      />
      {uploads.length > 0 && (
        <Paper>
          <LongList count={uploads.length} rowHeight={() => 44} keyOf={(index) => uploads[index]?.id ?? ""}>
            {(index) => uploads[index] && <UploadRow upload={uploads[index]} onDismiss={dismiss} />}
          </LongList>
        </Paper>
      )}
    </div>
  );
}

function UploadRow({ upload, onDismiss }: { upload: LibraryUpload; onDismiss: (id: string) => void }) {
  const { id, filename, status, progress, note } = upload;
  // These are the two end states that stay visible. They show the note and a dismiss button; a row
  // still in progress has neither, so it can't be dismissed from here.
  const isOver = status === "skipped" || status === "error";
  // While hashing, the row says "checking", because progress is still 0 and a percentage would
  // look stuck. After that the fraction is rounded: 0.05 shows as 5% and 0.95 as 95%.
  return (
    <ListRow>
      <span title={filename} className="min-w-0 flex-1 truncate text-ui">
        {filename}
      </span>
      {isOver ? (
        <>
          <span className={`max-w-[60%] text-small ${status === "error" ? "text-danger" : "text-muted"}`}>{note}</span>
          <button
            type="button"
            aria-label={`Dismiss ${filename}`}
            data-tip="Dismiss"
            onClick={() => onDismiss(id)}
            className="grid size-6 flex-none place-items-center rounded-control text-muted hover:bg-sunken hover:text-ink"
          >
            <X aria-hidden="true" className="icon icon-sm" />
          </button>
        </>
      ) : (
        <span className="flex-none text-small text-muted tabular-nums">
          {status === "hashing" ? "checking" : `${Math.round(progress * 100)}%`}
        </span>
      )}
    </ListRow>
  );
}
