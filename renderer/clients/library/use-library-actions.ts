/*
 * Wraps two backend mutations and keeps one shared slot for the latest failure. Each action
 * empties the slot before it starts, so an old message goes away on the next try, on whichever row
 * that is. Nothing is returned to await: success shows through the data itself, failure through
 * `failed`.
 */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import { describeMutationError, errName, refusalCode, reportCaught } from "../../kit";

/** Archives and deletes documents of a client's library. One row at a time says what went wrong with it. */
export function useLibraryActions(partyId: Id<"parties">) {
  const setArchived = useMutation(backend.documents.setClientArchived);
  const deleteDocument = useMutation(backend.documents.deleteDocument);
  const [failed, setFailed] = useState<{ id: string; message: string }>();
  // `archived` is the state to set, so the same call also restores. The mutation takes a list of
  // ids; here it is given one.
  const archive = (documentId: Id<"documents">, archived: boolean) => {
    setFailed(undefined);
    setArchived({ partyId, documentIds: [documentId], archived }).catch((error) => {
      const message = describeMutationError(
        "client-doc-archive",
        error,
        { partyId },
        "Couldn't change that — try again.",
      );
      setFailed({ id: documentId, message });
    });
  };
  const remove = (documentId: Id<"documents">) => {
    setFailed(undefined);
    deleteDocument({ documentId }).catch((error) => {
      // A refusal is an expected answer and is explained without a report; other failures are
      // reported.
      const isForbidden = refusalCode(error) === "FORBIDDEN";
      if (!isForbidden) reportCaught("client-doc-delete", errName(error), { partyId });
      const message = isForbidden
        ? "Only the person who added it or a firm admin can delete a client document."
        : "Couldn't delete that — try again.";
      setFailed({ id: documentId, message });
    });
  };
  return { failed, archive, remove };
}
