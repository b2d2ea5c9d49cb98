/** Finds and saves a draft's unsaved edits before its file is handed out, which knows only what was saved. */
import { useAction, useConvex } from "convex/react";
import { api } from "../../../backend/_generated/api";
import { hasOwnUnsavedEdits } from "../sync/open-drafts";
import { runSave } from "./save";

export type MissingInFile = {
  canSave: boolean;
  isUnsaved: boolean;
  /** Changes that nobody has accepted or rejected, which no save puts into the file. */
  isUndecided: boolean;
};

export type UnsavedEdits = {
  /** Nothing when the stored file says all that the draft does. */
  find: () => Promise<MissingInFile | undefined>;
  /** Saves them as a new version; answers why that could not be. */
  save: () => Promise<string | undefined>;
};

/** Finds what the stored file of a document lacks, whichever document it is. */
export function useFindUnsavedEdits(): (documentId: string) => ReturnType<UnsavedEdits["find"]> {
  const client = useConvex();
  return async (documentId) => {
    const draft = await client.query(api.liveDrafts.missingInFile, { documentId });
    if (!draft) return undefined;
    const isUnsaved = draft.hasUnsavedEdits || hasOwnUnsavedEdits(documentId);
    const isUndecided = draft.hasUndecidedChanges;
    return isUnsaved || isUndecided ? { canSave: isUnsaved && draft.canEdit, isUnsaved, isUndecided } : undefined;
  };
}

/** For whoever hands out the file of a draft, which knows only what was saved. */
export function useUnsavedEdits(documentId: string): UnsavedEdits {
  const find = useFindUnsavedEdits();
  const saveVersion = useAction(api.liveDraftsNode.saveVersion);
  return {
    find: () => find(documentId),
    async save() {
      let reasons: string[] = [];
      let problem: string | undefined;
      const isSaved = await runSave(
        saveVersion,
        documentId,
        (issues) => (reasons = issues?.failures.map(({ message }) => message) ?? []),
        (message) => (problem = message),
      );
      return isSaved ? undefined : [problem ?? "Not saved.", ...reasons].join(" ");
    },
  };
}
