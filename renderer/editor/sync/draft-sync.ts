/**
 * Keeps one editor at the same text as everybody else's. The backend gives the steps their order; what is on its way
 * there lies on disk until it has arrived.
 */
import type { EditorState, Transaction } from "@tiptap/pm/state";
import { Step } from "@tiptap/pm/transform";
import { putBack, swallowedWords } from "./words-in-deleted-text";
import "./undo-and-rebase";
import { getVersion, receiveTransaction, sendableSteps } from "prosemirror-collab";

type StepBatch = { steps: string[]; clientIds: string[] };
export type DraftTransport = {
  /** The newest whole copy, at the latest at the version `upTo`. */
  getSnapshot(upTo?: number): Promise<{ version: number; content: string } | null>;
  getSteps(after: number): Promise<StepBatch>;
  submitSteps(batch: {
    version: number;
    clientId: string;
    steps: string[];
  }): Promise<{ ok: true; version: number } | ({ ok: false } & StepBatch)>;
};

export type PendingSteps = { version: number; clientId: string; steps: string[] };

export type SyncedEditor = {
  state: () => EditorState;
  dispatch: (transaction: Transaction) => void;
};

export type DraftSync = {
  /** Called after every change of the text, and when the backend has news. */
  sync: () => Promise<void>;
  /** Resolves when everything typed so far has arrived. */
  flush: () => Promise<void>;
  /** From now on nothing more is sent. */
  stop: () => void;
  resume: () => void;
};

export function createDraftSync(options: {
  editor: SyncedEditor;
  transport: DraftTransport;
  keepPending: (pending: PendingSteps | undefined) => void;
  /** After steps of this editor have arrived. */
  onSent?: () => void;
  /** After steps of anybody, this editor's own among them, have got their place. */
  onReceived?: (batch: StepBatch) => void;
}): DraftSync {
  const { editor, transport, keepPending, onSent, onReceived } = options;
  let running: Promise<void> | undefined;
  let isAskedAgain = false;
  let isStopped = false;

  const receive = ({ steps, clientIds }: StepBatch) => {
    const before = editor.state();
    const { schema } = before;
    const parsed = steps.map((step) => Step.fromJSON(schema, JSON.parse(step)));
    const transaction = receiveTransaction(before, parsed, clientIds, { mapSelectionBackward: true });
    const own = sendableSteps(before);
    const firstOfOthers = clientIds.findIndex((id) => id !== own?.clientID);
    const confirmed = firstOfOthers < 0 ? clientIds.length : firstOfOthers;
    const lost = swallowedWords(transaction, own?.steps.slice(confirmed) ?? []);
    editor.dispatch(transaction);
    if (lost.length > 0) editor.dispatch(putBack(editor.state().tr, lost));
    onReceived?.({ steps, clientIds });
  };

  const pass = async (): Promise<void> => {
    const pending = pendingSteps(editor.state());
    if (!pending) {
      const version = getVersion(editor.state());
      const news = await transport.getSteps(version);
      // Typed meanwhile: nothing has been received, so the place still holds.
      if (!isStopped && news.steps.length > 0) receive(news);
      if (news.steps.length > 0) isAskedAgain = true;
      return;
    }
    const answer = await transport.submitSteps(pending);
    if (isStopped) return;
    if (answer.ok) {
      receive({ steps: pending.steps, clientIds: pending.steps.map(() => pending.clientId) });
      onSent?.();
    } else receive(answer);
    isAskedAgain = true;
  };

  const run = async (): Promise<void> => {
    do {
      isAskedAgain = false;
      await pass();
      if (!isStopped) keepPending(pendingSteps(editor.state()));
    } while (isAskedAgain && !isStopped);
  };

  const sync = (): Promise<void> => {
    if (isStopped) return Promise.resolve();
    keepPending(pendingSteps(editor.state()));
    if (running) isAskedAgain = true;
    else running = run().finally(() => (running = undefined));
    return running ?? Promise.resolve();
  };

  return {
    sync,
    async flush() {
      while (!isStopped && pendingSteps(editor.state())) await sync();
    },
    stop() {
      isStopped = true;
    },
    resume() {
      isStopped = false;
      // A failure shows when the next change is sent.
      sync().catch(() => {});
    },
  };
}

export function pendingSteps(state: EditorState): PendingSteps | undefined {
  const sendable = sendableSteps(state);
  if (!sendable) return undefined;
  const steps = sendable.steps.map((step) => JSON.stringify(step.toJSON()));
  return { version: sendable.version, clientId: String(sendable.clientID), steps };
}
