import { useAction } from "convex/react";
import { useCallback, useRef, useState } from "react";
import { api } from "../../backend/_generated/api";
import type { Id } from "../../backend/_generated/dataModel";
import { errKind, reportCaught, usePassing } from "../kit";
import { usePlatform } from "../platform/platform";
import { SaveBlockedError, saveDocumentBytes } from "./save-document";

export const ERR_CLEAR_MS = 8000;

export type DownloadEnd = "saved" | "canceled" | "failed";

/** Saves documents and their versions on this computer, one at a time. Each call tells how it ended. */
export function useDocumentDownload(area = "doc-download") {
  const platform = usePlatform();
  const requestDocument = useAction(api.storage.requestDownloadUrl);
  const requestVersion = useAction(api.storage.requestVersionDownloadUrl);
  const isRunning = useRef(false);
  const [busy, setBusy] = useState(false);
  const [error, setError] = usePassing<string>(ERR_CLEAR_MS);

  const save = async (
    ids: Record<string, string>,
    filename: string,
    ask: () => Promise<{ downloadUrl: string }>,
  ): Promise<DownloadEnd> => {
    if (isRunning.current) return "canceled";
    isRunning.current = true;
    setBusy(true);
    setError(undefined);
    try {
      const { downloadUrl } = await ask();
      return (await saveDocumentBytes(platform, downloadUrl, filename)).canceled ? "canceled" : "saved";
    } catch (failure) {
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
  const disposition = "attachment" as const;
  return {
    busy,
    error,
    clearError: useCallback(() => setError(undefined), [setError]),
    downloadDocument: (documentId: Id<"documents">, filename: string) =>
      save({ documentId }, filename, () => requestDocument({ documentId, disposition })),
    downloadVersion: (versionId: Id<"documentVersions">, filename: string) =>
      save({ versionId }, filename, () => requestVersion({ versionId, disposition })),
  };
}
