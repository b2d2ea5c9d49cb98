/*
 * Turns a drop into rows on screen and hands the files to `addToLibrary`, with the backend calls
 * bound to this client. Rows are added before the work starts, because later changes find their
 * row by id and would otherwise have nothing to update.
 */
import { useAction, useConvex, useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { noticesFor, sha256HexOfFile, xhrPut } from "../../files/uploads";
import type { DroppedFiles } from "../../kit";
import { useSay } from "../../platform/firm";
import { addToLibrary, type LibraryUpload, rowsFor } from "./add-files";

/** This screen's uploads into a client's library. They go on when the screen is left, unseen. */
export function useLibraryUploads(partyId: Id<"parties">) {
  const say = useSay();
  const convex = useConvex();
  const requestUrl = useAction(backend.storage.requestClientUploadUrl);
  const create = useMutation(backend.documents.createClientDocument);
  const [uploads, setUploads] = useState<LibraryUpload[]>([]);

  const add = ({ items, meta }: DroppedFiles) => {
    const droppedAt = Date.now();
    // Files that could not be read, and a drop over the limit, become rows that are already in
    // error. They are never passed on for upload.
    const unread = noticesFor({
      blocked: [],
      duplicates: [],
      unreadable: meta.unreadable ?? [],
      capped: meta.capped ?? false,
    }).map(
      ({ filename, error }, place): LibraryUpload => ({
        id: `${droppedAt}-unread-${place}`,
        filename,
        status: "error",
        progress: 0,
        note: error,
      }),
    );
    // A capped drop uploads nothing at all, not even the files that were read; just the notices
    // appear.
    const dropped = meta.capped
      ? []
      : rowsFor(
          items.map(({ file }) => file),
          droppedAt,
        );
    if (dropped.length + unread.length === 0) return;
    // Finished rows from earlier drops are cleared out here, while failed and skipped ones stay
    // until dismissed.
    setUploads((rows) => [
      ...rows.filter(({ status }) => status !== "done"),
      ...dropped.map(({ row }) => row),
      ...unread,
    ]);
    void addToLibrary(
      partyId,
      dropped,
      {
        hash: sha256HexOfFile,
        findDuplicates: (contentHashes) =>
          convex.query(backend.documents.checkClientDuplicates, { partyId, contentHashes }),
        requestUrl: (file) => requestUrl({ partyId, ...file }),
        put: xhrPut,
        create: (document) => create({ partyId, ...document }),
        wait: (ms) => new Promise((done) => setTimeout(done, ms)),
        say,
      },
      (id, change) => setUploads((rows) => rows.map((row) => (row.id === id ? { ...row, ...change } : row))),
    );
  };
  // Removes the row, not the work: a later change for that id simply matches nothing.
  const dismiss = (id: string) => setUploads((rows) => rows.filter((row) => row.id !== id));
  return { uploads: uploads.filter(({ status }) => status !== "done"), add, dismiss };
}
