/** Whether an open draft has edits that no saved version holds yet. */
import type { Editor } from "@tiptap/core";
import { getVersion, sendableSteps } from "prosemirror-collab";
import { useEffect, useRef } from "react";
import { reportCaught, useLatest } from "../../kit";
import type { OpenDraftState } from "./state";

/** Nothing when the state of the shared steps can't be read. */
function editorHasUnsavedEdits(state: Editor["state"], savedSyncVersion: number): boolean | undefined {
  try {
    // A version above the saved one means shared steps that no saved version has; sendable steps
    // are local ones not yet confirmed. At version 12 with 10 saved the draft is dirty. With 12
    // saved it is clean only if nothing waits to be sent.
    return getVersion(state) > savedSyncVersion || sendableSteps(state) !== null;
  } catch {
    return undefined;
  }
}

type DirtyTest = Pick<OpenDraftState, "savedSyncVersion" | "unsavedEdits"> & {
  documentId: string;
  editor: Editor | undefined;
  onDirtyChange: (isDirty: boolean) => void;
};

export function useDirtyTest({ documentId, editor, savedSyncVersion, unsavedEdits, onDirtyChange }: DirtyTest): void {
  const report = useLatest(onDirtyChange);
  // Outlives the effect's reruns, so the parent hears only of changes. It starts undefined, so the
  // first result is reported whatever it is.
  const last = useRef<boolean>(undefined);
  useEffect(() => {
    if (!editor || editor.isDestroyed) return;
    let isReported = false;
    const test = () => {
      const isDirty = editorHasUnsavedEdits(editor.state, savedSyncVersion);
      if (isDirty === undefined && !isReported) {
        isReported = true;
        reportCaught("live-draft-dirty", "collab-state-unreadable", { documentId });
      }
      // When the editor can't answer, the flag from the draft's state decides.
      const next = isDirty ?? unsavedEdits;
      if (last.current !== next) report.current(next);
      last.current = next;
    };
    // Needed at once, because a newly saved version changes the answer without any transaction in
    // the editor.
    test();
    editor.on("transaction", test);
    return () => void editor.off("transaction", test);
  }, [editor, documentId, savedSyncVersion, unsavedEdits, report]);
}
