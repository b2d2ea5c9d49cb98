/*
 * Downloads a document or one of its versions: an address is asked for, the bytes are saved, and
 * the outcome comes back as a DownloadEnd. Both downloads go through save, which holds the lock,
 * the busy flag and the error text. After a document is saved, it is looked up whether the draft
 * has edits that the file lacks, and a notice says so.
 */
import { useAction } from "convex/react";
import { useCallback, useRef, useState } from "react";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { useFindUnsavedEdits } from "../editor";
import { errKind, notify, reportCaught, reportOnly, usePassing } from "../kit";
import { usePlatform } from "../platform/platform";
import { SaveBlockedError, saveDocumentBytes } from "./save-document";

export const ERR_CLEAR_MS = 8000;

export type DownloadEnd = "saved" | "canceled" | "failed";

/** Saves documents and their versions on this computer, one at a time. Each call tells how it ended. */
export function useDocumentDownload(area = "doc-download") {
  const platform = usePlatform();
  const requestDocument = useAction(api.storage.requestDownloadUrl);
  const requestVersion = useAction(api.storage.requestVersionDownloadUrl);
  const findUnsavedEdits = useFindUnsavedEdits();
  // A ref changes at once, while busy changes only with the next render; two clicks before that
  // render would both get past a check of busy.
  const isRunning = useRef(false);
  const [busy, setBusy] = useState(false);
  const [error, setError] = usePassing<string>(ERR_CLEAR_MS);

  const save = async (
    ids: Record<string, string>,
    filename: string,
    ask: () => Promise<{ downloadUrl: string }>,
  ): Promise<DownloadEnd> => {
    // A second call ends as "canceled" and leaves the running download and its error text alone.
    if (isRunning.current) return "canceled";
    isRunning.current = true;
    setBusy(true);
    setError(undefined);
    try {
      const { downloadUrl } = await ask();
      return (await saveDocumentBytes(platform, downloadUrl, filename)).canceled ? "canceled" : "saved";
    } catch (failure) {
      // A blocked save brings its own text for the user and isn't reported; other failures are
      // reported and shown with a general text.
      if (!(failure instanceof SaveBlockedError)) reportCaught(area, errKind(failure), ids);
      setError(
        failure instanceof SaveBlockedError
          ? failure.message
          : "Download failed — try again, or tell us via the feedback bubble.",
      );
      return "failed";
    } finally {
      isRunning.current = false;
      setBusy(false);
    }
  };
  /** Lists and settings can't ask first as the open paper does; whoever sends the file on has to know. */
  const tellWhatItLacks = async (documentId: string, filename: string) => {
    const missing = await findUnsavedEdits(documentId);
    if (!missing) return;
    // Put into the middle of the sentence below, hence the comma and space at its end.
    const deciding = missing.isUndecided ? "accept or reject the changes suggested there, " : "";
    const text = `“${filename}” was saved without the draft's latest edits. Open the draft, ${deciding}press “Save Doc” and download it again.`;
    notify(text, { tone: "bad" });
  };
  const disposition = "attachment" as const;
  return {
    busy,
    error,
    clearError: useCallback(() => setError(undefined), [setError]),
    downloadDocument: async (documentId: Id<"documents">, filename: string) => {
      const end = await save({ documentId }, filename, () => requestDocument({ documentId, disposition }));
      // Not awaited, so the caller learns of the saved file at once. A failed lookup is only
      // reported and doesn't turn the download into a failure.
      if (end === "saved") void tellWhatItLacks(documentId, filename).catch(reportOnly(area, { documentId }));
      return end;
    },
    // No notice follows here, as the lookup of missing edits goes by document and not by version.
    downloadVersion: (versionId: Id<"documentVersions">, filename: string) =>
      save({ versionId }, filename, () => requestVersion({ versionId, disposition })),
  };
}
