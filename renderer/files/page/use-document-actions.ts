/** What a member does to documents of the case file. Nothing changes on screen before the backend has agreed. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { counted } from "../../../shared/text/counted";
import { guardAction, notify, type Ticks } from "../../kit";
import { useDocumentDownload } from "../../viewer/use-document-download";

type MatterId = Id<"projects">;
type DocumentId = Id<"documents">;
type EvidenceStatus = "evidence" | "not_usable";

/** A call takes so many documents: one for all of a large selection would be refused. */
const SLICE = 200;
/** The backend works on one while the list is drawn anew for another. */
const SLICES_AT_ONCE = 4;
const DOWNLOAD_PAUSE_MS = 350;
const MAX_NAMED = 3;

export type DocumentActions = ReturnType<typeof useDocumentActions>;

export function useDocumentActions(matterId: MatterId, selection: Ticks) {
  const setArchived = useMutation(backend.documents.setArchived);
  const deleteDocument = useMutation(backend.documents.deleteDocument);
  const moveToFolder = useMutation(backend.documents.moveToFolder);
  const removeFolder = useMutation(backend.documents.removeFolder);
  const setShelf = useMutation(backend.intake.provenance.setShelf);
  const setEvidenceStatus = useMutation(backend.documentSets.setEvidenceStatus);
  const addMembers = useMutation(backend.documentSets.addMembers);
  const removeMember = useMutation(backend.documentSets.removeMember);
  const createSet = useMutation(backend.documentSets.createSet);
  const downloads = useDocumentDownload("documents-download");
  // Apart: while one download runs, another of the same kind is passed over, and none of the ticked may be.
  const tickedDownloads = useDocumentDownload("documents-download");
  const [error, setError] = useState<string>();
  const [isBusy, setIsBusy] = useState(false);
  /** How many documents the running operation has dealt with. */
  const [doneCount, setDoneCount] = useState(0);
  const [isDownloading, setIsDownloading] = useState(false);
  const ticked = selection.ticked as DocumentId[];

  /** Runs an action whose failure is told on the page. */
  const act = (action: string, run: () => Promise<unknown>, ids: { documentId?: string; count?: string }) =>
    guardAction(run, {
      area: "documents",
      ids: { action, ...ids },
      onStart: () => setError(undefined),
      onError: setError,
    });
  /** One operation on the selection at a time; it ends the selection when it goes through. */
  const runBar = async (run: () => Promise<unknown>) => {
    setIsBusy(true);
    setDoneCount(0);
    try {
      await run();
      selection.clear();
    } finally {
      setIsBusy(false);
    }
  };
  const actOnTicked = (action: string, run: () => Promise<unknown>) =>
    act(action, () => runBar(run), { count: String(ticked.length) });

  const inSlices = async (ids: readonly DocumentId[], call: (slice: DocumentId[]) => Promise<unknown>) => {
    let next = 0;
    let done = 0;
    const lane = async () => {
      while (next < ids.length) {
        const slice = ids.slice(next, next + SLICE);
        next += SLICE;
        try {
          await call(slice);
        } catch (error) {
          next = ids.length; // Nothing more is begun.
          throw error;
        }
        done += slice.length;
        setDoneCount(done);
      }
    };
    await Promise.all(Array.from({ length: SLICES_AT_ONCE }, lane));
  };
  const archive = (ids: DocumentId[], archived: boolean) =>
    inSlices(ids, (documentIds) => setArchived({ matterId, documentIds, archived }));
  const putAside = async (ids: DocumentId[]) => {
    await archive(ids, true);
    notify(`${counted(ids.length, "document")} archived.`, { undo: () => archive(ids, false) });
  };
  /**
   * They leave this list: whoever pressed by mistake has to learn where they are. Without "Undo", which could not bring
   * back whom each of them came from.
   */
  const toDrafts = async (ids: DocumentId[]) => {
    await inSlices(ids, (documentIds) => setShelf({ matterId, documentIds, shelf: "drafts" }));
    notify(`${counted(ids.length, "document")} moved to Drafts.`);
  };
  const designate = (ids: DocumentId[], status?: EvidenceStatus) =>
    inSlices(ids, (documentIds) => setEvidenceStatus({ matterId, documentIds, ...(status && { status }) }));
  const addTicked = (setId: Id<"documentSets">) =>
    inSlices(ticked, (documentIds) => addMembers({ setId, documentIds }));

  return {
    error: error ?? downloads.error ?? tickedDownloads.error,
    isBusy,
    /** Of an operation that takes long enough to wonder. */
    progress: isBusy && ticked.length > SLICE ? { done: doneCount, total: ticked.length } : undefined,
    one: {
      archive: (documentId: DocumentId, archived: boolean) =>
        archived
          ? act("archive", () => putAside([documentId]), { documentId })
          : act("unarchive", () => archive([documentId], false), { documentId }),
      toDrafts: (documentId: DocumentId) => act("move-to-drafts", () => toDrafts([documentId]), { documentId }),
      remove: (documentId: DocumentId) => act("delete", () => deleteDocument({ documentId }), { documentId }),
      designate: (documentId: DocumentId, status?: EvidenceStatus) =>
        act("designate", () => designate([documentId], status), { documentId }),
      download: downloads.downloadDocument,
    },
    ticked: {
      /** Those that were archived before stay so when it is undone. */
      archive: (before: readonly { _id: DocumentId }[]) => {
        const isOut = new Set(before.map(({ _id }) => _id));
        return actOnTicked("archive", () => putAside(ticked.filter((id) => !isOut.has(id))));
      },
      restore: () => actOnTicked("unarchive", () => archive(ticked, false)),
      toDrafts: () => actOnTicked("move-to-drafts", () => toDrafts(ticked)),
      designate: (status?: EvidenceStatus) =>
        actOnTicked(`designate-${status?.replace("_", "-") ?? "clear"}`, () => designate(ticked, status)),
      addToSet: (setId: Id<"documentSets">) => actOnTicked("add-to-set", () => addTicked(setId)),
      removeFromSet: (setId: Id<"documentSets">) =>
        actOnTicked("remove-from-set", async () => {
          for (const [place, documentId] of ticked.entries()) {
            await removeMember({ setId, documentId });
            setDoneCount(place + 1);
          }
        }),
      /** Fails where it was asked for, in the dialog. */
      addToNewSet: (name: string) =>
        runBar(async () => {
          const { setId } = await createSet({ matterId, name });
          await addTicked(setId);
        }),
      isDownloading,
      /** Only what the list shows: ticked documents that a filter hides stay where they are. */
      async download(listed: readonly { _id: DocumentId; filename: string }[]) {
        if (isDownloading) return;
        setIsDownloading(true);
        setError(undefined);
        const wanted = listed.filter((row) => selection.has(row._id));
        const failed: string[] = [];
        for (const { _id, filename } of wanted) {
          const end = await tickedDownloads.downloadDocument(_id, filename);
          if (end === "failed") failed.push(filename);
          // Each file asks for its place: whoever cancels one question wants no forty more.
          if (end === "canceled") break;
          await new Promise((done) => setTimeout(done, DOWNLOAD_PAUSE_MS));
        }
        if (wanted.length > 1 && failed.length > 0) setError(notDownloaded(failed));
        setIsDownloading(false);
      },
    },
    /** Fail in their dialogs. */
    move: (ids: DocumentId[], folder: string) =>
      runBar(() => inSlices(ids, (documentIds) => moveToFolder({ matterId, documentIds, folder }))),
    async archiveFolder(folderPath: string) {
      const archived: DocumentId[] = [];
      const tell = () => {
        if (archived.length === 0) return;
        const text = `${counted(archived.length, "document")} of “${folderPath}” archived.`;
        notify(text, { undo: () => archive(archived, false) });
      };
      try {
        let cursor: string | null = null;
        do {
          const step = await removeFolder({ matterId, folderPath, cursor });
          archived.push(...step.archived);
          cursor = step.cursor;
        } while (cursor);
      } finally {
        // Also of a folder that was archived in part.
        tell();
      }
    },
  };
}

function notDownloaded(names: readonly string[]): string {
  const rest = names.length - MAX_NAMED;
  const more = rest > 0 ? ` and ${rest} more` : "";
  return `Not downloaded: ${names.slice(0, MAX_NAMED).join(", ")}${more}. Try these again.`;
}
