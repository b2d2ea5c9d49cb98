/** The drafts that are open in this window: whose unsaved edits they hold, and the way to send or drop one's own. */
import type { EditorState } from "@tiptap/pm/state";
import { createValueStore } from "../../kit/value-store";
import { type DraftSync, pendingSteps } from "./draft-sync";

/** Without a connection a call doesn't fail, it waits. */
const SEND_MS = 15_000;
const DISCARD_MS = 3000;

/** False when somebody else has written in the draft too: then nothing was dropped. */
type Discard = (clientIds: string[]) => Promise<boolean>;

export type OpenDraft = ReturnType<typeof openDraft>;

const open = new Map<string, OpenDraft>();

export function openDraft(documentId: string, saved: number, version: number) {
  let savedVersion = saved;
  let ownVersion = 0;
  // Whatever was unsaved when the draft was opened is somebody else's, or was left on purpose.
  let othersVersion = version;
  /** Of the editors that this window has opened on the draft. */
  const clientIds = new Set<string>();
  let sync: DraftSync | undefined;
  let state: (() => EditorState) | undefined;
  let forget = () => {};
  const draft = {
    /** Answers what takes the editor out again, unless another one has followed it. */
    connect(opened: DraftSync, clientId: string, read: () => EditorState, drop: () => void): () => void {
      [sync, state, forget] = [opened, read, drop];
      clientIds.add(clientId);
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
    async flush(): Promise<void> {
      const answer = await within(SEND_MS, sync?.flush() ?? Promise.resolve());
      if (answer === LATE) throw new Error("The draft could not be sent in time.");
    },
    async drop(discard: Discard): Promise<boolean> {
      // What is on its way arrives before the call that drops it; the rest is never sent.
      sync?.stop();
      let isDropped = false;
      try {
        isDropped = (await within(DISCARD_MS, discard([...clientIds]))) !== false;
      } finally {
        if (isDropped) forget();
        else sync?.resume();
      }
      return isDropped;
    },
  };
  return draft;
}

/** Whether closing has to ask: somebody else's edits stay in the draft anyway. */
export const hasOwnUnsavedEdits = (documentId: string): boolean => open.get(documentId)?.hasOwnEdits() ?? false;
export const hasOthersUnsavedEdits = (documentId: string): boolean => open.get(documentId)?.hasOthersEdits() ?? false;
/** Goes back to the last saved version. Without a connection the draft follows as soon as there is one. */
export const dropOwnEdits = (documentId: string, discard: Discard): Promise<boolean> =>
  open.get(documentId)?.drop(discard) ?? discard([]);
/** Resolves when everything typed here so far has reached the backend. */
export const sendOwnEdits = (documentId: string): Promise<void> => open.get(documentId)?.flush() ?? Promise.resolve();

/** Drafts with words typed here that the backend lacks: whatever it says of them is said of an earlier text. */
const unsent = createValueStore<readonly string[]>([]);
export const useHasUnsentWords = (documentId: string): boolean => unsent.use().includes(documentId);
/** Answers what takes the note back. */
export function noteUnsentWords(documentId: string): () => void {
  unsent.set([...unsent.get(), documentId]);
  return () => unsent.set(unsent.get().filter((id) => id !== documentId));
}

const LATE = Symbol("late");

async function within<Value>(limitMs: number, call: Promise<Value>): Promise<Value | typeof LATE> {
  let timer: ReturnType<typeof setTimeout> | undefined;
  const late = new Promise<typeof LATE>((done) => (timer = setTimeout(done, limitMs, LATE)));
  return Promise.race([call, late]).finally(() => clearTimeout(timer));
}
