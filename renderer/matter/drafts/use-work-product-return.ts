/** Saves an edited copy as the next version of its paper, one at a time. */
import { useAction, useConvex, useMutation } from "convex/react";
import { useRef, useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { contentTypeFor } from "../../../shared/content-types";
import { uploadRefusal } from "../../../shared/full-disk";
import { GENERATED_DIR } from "../../../shared/workspace-paths";
import { describeMutationError, errKind, reportCaught, unsavedDuring } from "../../kit";
import { useSay } from "../../platform/firm";
import { usePlatform } from "../../platform/platform";
import type { DocumentId, DocumentRecord } from "../../viewer/document-record";
import { isSameKind, savedNote } from "./match-dropped-copy";

/**
 * These three bound the reading of the old text: at most 4 calls of 40 pages, so 160 pages, and no
 * further call once 30,000 characters are gathered.
 */
const OLD_TEXT_CAP = 30_000;
const PAGES_A_CALL = 40;
const MAX_CALLS = 4;

/**
 * `ok` alone doesn't mean a new version: with `beside` set, the copy became a paper of its own,
 * and a caller that counts versions must look at that first. `message` is a fragment that callers
 * put after their own words.
 */
export type UpdateResult =
  /** An outsider's version of the firm's paper is none of its versions: `beside` says where it is. */
  { ok: true; beside?: string; isLearnedFrom?: boolean } | { ok: false; message: string };

/**
 * `updateFromFile` checks the copy, then `save` reads the old text, uploads the file and records
 * the version. The lock and the note belong to this one use of the hook.
 */
export function useWorkProductReturn() {
  const say = useSay();
  const convex = useConvex();
  const { putSignedUrl } = usePlatform();
  const requestUpload = useAction(backend.storage.requestUploadUrl);
  const createGenerated = useMutation(backend.documents.createGenerated);
  // A ref, because it changes at once: a second call made before the next render already finds it
  // set. `busyId` carries the same fact for display.
  const isSaving = useRef(false);
  const [busyId, setBusyId] = useState<DocumentId>();
  const [note, setNote] = useState<string>();

  /** What the paper said before, for the assistant to learn from the edit; without it the new version is saved all the same. */
  const readOldText = async (documentId: DocumentId): Promise<string> => {
    // Declared outside the try, so that if the third call fails, the text of the first two is
    // still used.
    let text = "";
    let startPage = 1;
    try {
      for (let call = 0; call < MAX_CALLS && text.length < OLD_TEXT_CAP; call++) {
        const pages = await convex.query(backend.documents.getExtractedPages, {
          documentId,
          startPage,
          limit: PAGES_A_CALL,
        });
        const last = pages.at(-1);
        if (!last) break;
        text += `${pages.map((page) => page.text ?? "").join("\n")}\n`;
        // Fewer pages than asked for means the end. A paper of 95 pages comes as 40, 40 and 15,
        // and the loop stops after the third call.
        if (pages.length < PAGES_A_CALL) break;
        // Goes by the number of the last page received: after page 40 the next call starts at 41.
        startPage = last.pageNumber + 1;
      }
    } catch (error) {
      reportCaught("work-product-return", errKind(error), { documentId });
    }
    // The length is checked only between calls, so the last batch can run past the cap.
    return text.slice(0, OLD_TEXT_CAP);
  };

  const save = async (doc: DocumentRecord & { matterId: NonNullable<DocumentRecord["matterId"]> }, file: File) => {
    const { _id, matterId, filename, fileType, docType, sourcePath = `${GENERATED_DIR}/${filename}` } = doc;
    // Read before the new version is recorded, while the stored text is still that of the old one.
    const oldTextExcerpt = await readOldText(_id);
    const sizeBytes = file.size;
    // Goes by the name of the picked file, then by the browser's type. That type is an empty
    // string when unknown, hence `||` and not `??`.
    const contentType = contentTypeFor(file.name) ?? (file.type || "application/octet-stream");
    const upload = { matterId, filename, contentType, sizeBytes, kind: "generated" as const };
    const { uploadUrl, storageKey, requiredHeaders } = await requestUpload(upload);
    const put = await putSignedUrl(uploadUrl, requiredHeaders, await file.arrayBuffer());
    // Stops before the version is recorded, so none ever points to a file that storage refused.
    if (!put.ok) throw uploadRefusal(put.status, `Upload failed (${put.status})`);
    const revision = { documentId: _id, oldTextExcerpt };
    return createGenerated({ matterId, filename, fileType, sizeBytes, storageKey, sourcePath, docType, revision });
  };

  const updateFromFile = async (doc: DocumentRecord, file: File): Promise<UpdateResult> => {
    const { _id, matterId, filename } = doc;
    // Refused before the note is cleared, so the save that is under way keeps its own. Refusals
    // are returned, not thrown, just like failures further down.
    if (isSaving.current) return { ok: false, message: "another update is already saving" };
    if (!matterId) return { ok: false, message: "that document isn't matter work product" };
    setNote(undefined);
    if (!isSameKind(file.name, doc)) {
      return { ok: false, message: `“${file.name}” is another kind of file than “${filename}”` };
    }
    isSaving.current = true;
    setBusyId(_id);
    try {
      const saved = await unsavedDuring(() => save({ ...doc, matterId }, file));
      // Set only when the answer names another file, `savedAs`. This sentence then replaces the
      // usual one about a new version.
      const beside =
        saved?.savedAs && say`“${filename}” is the firm’s. Your version stands beside it as “${saved.savedAs}”.`;
      const isLearnedFrom = saved?.isLearnedFrom === true;
      setNote(beside || savedNote(`Saved as a new version of “${filename}”`, isLearnedFrom));
      return { ok: true, isLearnedFrom, ...(beside && { beside }) };
    } catch (error) {
      const ids = { matterId, documentId: _id };
      const message = describeMutationError("wp-return", error, ids, "couldn't be saved — try again");
      setNote(`Couldn't save the update: ${message}`);
      return { ok: false, message };
    } finally {
      // Released on success and failure alike; otherwise every later update here would be refused
      // as already saving.
      isSaving.current = false;
      setBusyId(undefined);
    }
  };
  return { busyId, note, updateFromFile };
}
