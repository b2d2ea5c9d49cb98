/** Downloads, updates, sends or deletes one paper of the work product, or moves it to the matter's files. */
import { useAction, useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { sourceRelPath } from "../../../shared/workspace-paths";
import { describeMutationError, errKind, notify, reportCaught, reportOnly, useShown } from "../../kit";
import { usePlatform } from "../../platform/platform";
import type { DocumentRecord } from "../../viewer/document-record";
import { useDocumentDownload } from "../../viewer/use-document-download";
import type { SendTarget } from "./use-send-target";
import { useWorkProductReturn } from "./use-work-product-return";

/**
 * Runs from "idle" to "busy", then to "sent" or "error". The menu disables its item while busy and
 * once sent; after an error it offers a retry.
 */
export type Sending = "idle" | "busy" | "sent" | "error";

/** Where the paper lies in the matter's folder on this computer. */
const localPath = ({ _id, sourcePath, filename, relativePath, createdAt }: DocumentRecord) =>
  sourcePath ?? sourceRelPath({ id: _id, filename, relativePath, createdAt });

/** What can be done with one paper of the page; each row keeps how its own actions ended. */
export function usePaperActions(doc: DocumentRecord, target: SendTarget | undefined) {
  const { _id: documentId, matterId, filename } = doc;
  const platform = usePlatform();
  const setShelf = useMutation(backend.intake.provenance.setShelf);
  const removeDocument = useMutation(backend.documents.remove);
  const sendTo = useAction(backend.workProductShareNode.sendToRelatedMatter);
  const download = useDocumentDownload("work-product-download");
  // Each row has its own instance, so its lock holds back a second update of this paper but not
  // one started from another row.
  const update = useWorkProductReturn();
  const isShown = useShown();
  const [error, setError] = useState<string>();
  const [isMoving, setIsMoving] = useState(false);
  const [sending, setSending] = useState<Sending>("idle");
  const ids = { documentId, matterId };

  return {
    error: error ?? download.error,
    note: update.note,
    isUpdating: update.busyId !== undefined,
    isDownloading: download.busy,
    isMoving,
    sending,
    download: () => {
      setError(undefined);
      return download.downloadDocument(documentId, filename);
    },
    update: async (file: File) => {
      setError(undefined);
      const result = await update.updateFromFile(doc, file);
      // A version that was put beside the paper also ends here as ok; `note` says where it went.
      if (result.ok) return;
      // An error set on a row that is gone would be seen by nobody. The notice names the paper,
      // because it appears away from its row.
      if (isShown.current) setError(`Couldn't save the update: ${result.message}`);
      else notify(`Couldn't save the update of “${filename}”: ${result.message}`, { tone: "bad" });
    },
    moveToFiles: async () => {
      if (!matterId || isMoving) return;
      setIsMoving(true);
      setError(undefined);
      try {
        // One call for both directions, so that undoing the move is the same mutation with the
        // other shelf.
        const moveTo = (shelf: "files" | "drafts") => setShelf({ matterId, documentIds: [documentId], shelf });
        await moveTo("files");
        notify(`“${filename}” moved to Files.`, { undo: () => moveTo("drafts") });
      } catch (failure) {
        const fallback = "Couldn't move that to Files — try again.";
        setError(describeMutationError("work-product-move-to-files", failure, ids, fallback));
      }
      // Reached after success and failure alike, as the catch above doesn't throw again.
      setIsMoving(false);
    },
    send: async () => {
      // "error" is let through, which is what the menu's retry relies on.
      if (!target || sending === "busy") return;
      setSending("busy");
      try {
        await sendTo({ documentId, targetMatterId: target._id });
        setSending("sent");
      } catch (failure) {
        reportCaught("wp-send-related", errKind(failure), ids);
        setSending("error");
      }
    },
    remove: async () => {
      try {
        // The record goes first and the copy on this computer second, so a refused deletion leaves
        // the local file in place. Where nothing was removed, or the platform can't delete local
        // files, it ends here. If only the local deletion fails, that is reported but not shown,
        // since the paper itself is already gone.
        const removed = await removeDocument({ documentId });
        if (!removed || !platform.deleteWorkspaceFile) return;
        await platform
          .deleteWorkspaceFile(removed.matterId, localPath(doc))
          .catch(reportOnly("linked-folder-delete", ids));
      } catch (failure) {
        setError(describeMutationError("work-product-delete", failure, ids, "Couldn't delete that draft — try again."));
      }
    },
    /** Offers to mend the paper's form; only below the matter's own screen. */
    fixCourtFormat:
      platform.openCourtFormatFix &&
      (async () => {
        setError(undefined);
        try {
          // A falsy answer is no failure: nothing was offered, and the text below says why that
          // may be. Only a throw leads to the advice to try again. Where the platform lacks this
          // function, `fixCourtFormat` is falsy and the mark is no button.
          const isOffered = await platform.openCourtFormatFix?.(matterId ?? "", localPath(doc), filename);
          if (isOffered) return;
          setError(
            "This file isn't on this computer, or it now meets the court's rules — ask Tolvo to rebuild it if the mark stays.",
          );
        } catch (failure) {
          reportCaught("court-format-chip", errKind(failure), ids);
          setError("Couldn't check this file — try again.");
        }
      }),
  };
}

/**
 * Derived from what the hook returns, so a renamed or changed action shows up as a type error in
 * the row's marks and menu.
 */
export type PaperActions = ReturnType<typeof usePaperActions>;
