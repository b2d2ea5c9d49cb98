/** The drafts that are open in this window: whose unsaved edits they hold, and the way to send or drop one's own. */
import type { EditorState } from "@tiptap/pm/state";
import { type DraftSync, pendingSteps } from "./draft-sync";

export type OpenDraft = ReturnType<typeof openDraft>;

const open = new Map<string, OpenDraft>();

export function openDraft(documentId: string, saved: number, version: number) {
  let savedVersion = saved;
  let ownVersion = 0;
  // Whatever was unsaved when the draft was opened is somebody else's, or was left on purpose.
  let othersVersion = version;
  let sync: DraftSync | undefined;
  let state: (() => EditorState) | undefined;
  let forget = () => {};
  const draft = {
    /** Answers what takes the editor out again, unless another one has followed it. */
    connect(opened: DraftSync, read: () => EditorState, drop: () => void): () => void {
      [sync, state, forget] = [opened, read, drop];
      open.set(documentId, draft);
      return () => {
        if (sync !== opened) return;
        [sync, state] = [undefined, undefined];
        if (open.get(documentId) === draft) open.delete(documentId);
      };
    },
    noteReceived(clientIds: string[], ownId: string, at: number) {
      if (clientIds.some((id) => id === ownId)) ownVersion = at;
      if (clientIds.some((id) => id !== ownId)) othersVersion = at;
    },
    noteSaved(at: number) {
      savedVersion = at;
    },
    hasOwnEdits: (): boolean =>
      ownVersion > savedVersion || (state !== undefined && pendingSteps(state()) !== undefined),
    hasOthersEdits: (): boolean => othersVersion > savedVersion,
    /** Gives up what was typed here and can't be placed any more. */
    forget: () => forget(),
    flush: (): Promise<void> => sync?.flush() ?? Promise.resolve(),
  };
  return draft;
}

/** Whether closing has to ask: somebody else's edits stay in the draft anyway. */
export const hasOwnUnsavedEdits = (documentId: string): boolean => open.get(documentId)?.hasOwnEdits() ?? false;
export const hasOthersUnsavedEdits = (documentId: string): boolean => open.get(documentId)?.hasOthersEdits() ?? false;
/** Resolves when everything typed here so far has reached the backend. */
export const sendOwnEdits = (documentId: string): Promise<void> => open.get(documentId)?.flush() ?? Promise.resolve();
