/** Uploads, previews and removes the firm's letterhead, and switches it on and off. */
import { useAction, useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { uploadRefusal } from "../../../shared/full-disk";
import { describeMutationError, guardAction } from "../../kit";
import { usePlatform } from "../../platform/platform";

/** What can be done with the firm's letterhead, whose file `contentHash` names; `error` says what went wrong with it last. */
export function useLetterhead(organizationId: Id<"organizations">, contentHash: string | undefined) {
  const { putSignedUrl } = usePlatform();
  const requestUploadUrl = useAction(backend.letterheadNode.requestUploadUrl);
  const finalizeUpload = useAction(backend.letterheadNode.finalizeUpload);
  const requestPreviewUrl = useAction(backend.letterheadNode.requestPreviewUrl);
  const remove = useAction(backend.letterheadNode.remove);
  const setEnabled = useMutation(backend.letterhead.setEnabled);
  const [isBusy, setIsBusy] = useState(false);
  const [error, setError] = useState<string>();
  const [previewUrl, setPreviewUrl] = useState<string>();
  // The hash that the current error belongs to. The comparison runs during rendering, so React
  // renders again at once, before the old message can appear under a new file. Storing the new
  // hash is what ends the repetition.
  const [seen, setSeen] = useState(contentHash);
  if (seen !== contentHash) {
    setSeen(contentHash);
    // A colleague may have replaced or removed the file that it was about.
    setError(undefined);
  }

  // Works in three steps: the backend hands out a signed URL, the bytes go there directly, and
  // finalizeUpload then names them by their storage key. A failure in any step ends in `error` and
  // not in a rejected promise, so callers need not wait for it.
  const upload = async (file: File) => {
    setIsBusy(true);
    setError(undefined);
    try {
      // Read first, so that an unreadable file fails before an upload URL is requested.
      const bytes = await file.arrayBuffer();
      const { uploadUrl, requiredHeaders, storageKey } = await requestUploadUrl({
        organizationId,
        fileName: file.name,
        contentType: file.type || "application/octet-stream",
        sizeBytes: file.size,
      });
      const { ok, status } = await putSignedUrl(uploadUrl, requiredHeaders, bytes);
      // A refused upload comes back as a status and does not throw by itself. Throwing here keeps
      // finalizeUpload from running for bytes that were not stored.
      if (!ok) throw uploadRefusal(status, `upload failed (${status})`);
      await finalizeUpload({ storageKey, fileName: file.name });
    } catch (failure) {
      const fallback = "Could not upload the letterhead";
      setError(describeMutationError("letterhead-upload", failure, { organizationId }, fallback));
    } finally {
      setIsBusy(false);
    }
  };
  return {
    isBusy,
    error,
    upload,
    // The test ignores case, so “Letter.DOCX” passes. Any other name only sets the error, and no
    // request is made.
    takeDrop(file: File) {
      if (/\.docx$/i.test(file.name)) return void upload(file);
      setError("Drop your letterhead as a Word document (.docx).");
    },
    previewUrl,
    closePreview: () => setPreviewUrl(undefined),
    async openPreview() {
      setError(undefined);
      try {
        const preview = await requestPreviewUrl({ organizationId });
        // An empty answer means that the PDF is not ready yet, which is told in the same place as
        // a failure.
        if (preview) setPreviewUrl(preview.downloadUrl);
        else setError("Preview is still being prepared — try again in a moment.");
      } catch (failure) {
        const fallback = "Couldn't open the preview.";
        setError(describeMutationError("letterhead-preview", failure, { organizationId }, fallback));
      }
    },
    setEnabled: (enabled: boolean) =>
      guardAction(() => setEnabled({ organizationId, enabled }), {
        area: "firm-letterhead",
        ids: { organizationId, action: "setEnabled" },
        onStart: () => setError(undefined),
        onError: setError,
      }),
    // Does not catch a failure or set `error`: the promise goes to whoever called.
    remove: () => remove({ organizationId }),
  };
}
