/**
 * Which chat wrote a generated file, and which of the matter's documents its turn had read. Turns of one matter may
 * run at once, and people save in their own programs meanwhile: who wrote a file is known from those who write.
 */
import type { FileProvenance } from "../../../bridge/records";
import type { ReportError } from "../../../shared/reports";
import type { DocumentIds } from "../fetch-documents";
import { UNSURE } from "../generated/paper-writers";
import { changedFiles, type GeneratedSnapshot } from "../roots";
import type { KeyedJsonStore } from "../stores/keyed-json";
import { corpusPathsInSearchResult, corpusPathsOfCall } from "./documents-in-tool-calls";

const MAX_READ = 500;
const MAX_STORED_SOURCES = 200;
const MAX_STORED_FILES = 200;

export type StoredProvenance = FileProvenance & {
  recordedAt?: number;
  /** Of the file as the turn left it. */
  signature?: string;
};

export type TurnRecord = {
  matterId: string;
  chatId: string;
  documentIds: Set<string>;
  paths: Set<string>;
  before: GeneratedSnapshot;
  documentByPath?: Promise<DocumentIds>;
};

export type TurnProvenance = ReturnType<typeof createTurnProvenance>;

export function createTurnProvenance({
  store,
  snapshot,
  signatureOf,
  documentsByPath,
  writerOf,
  finish,
  reportError,
  now = Date.now,
}: {
  store: KeyedJsonStore<Record<string, StoredProvenance>>;
  snapshot: (matterId: string) => GeneratedSnapshot;
  /** The signature that a snapshot taken now would hold for the file. */
  signatureOf: (matterId: string, path: string) => string | undefined;
  /** The matter's own documents by path; null when nobody is signed in. */
  documentsByPath: (matterId: string) => Promise<DocumentIds | null>;
  /** The chat that wrote the file as it is now; nothing when a person did. */
  writerOf: (matterId: string, path: string) => string | typeof UNSURE | undefined;
  /** What is still to be done to a file that a turn has written. */
  finish: (matterId: string, path: string) => Promise<unknown>;
  reportError: ReportError;
  now?: () => number;
}) {
  const running = new Map<string, TurnRecord[]>();
  /** Papers that a pass is changing after their turn, and how each was before. */
  const completing = new Map<string, string | undefined>();
  /** Turns that have ended, while what they wrote is being noted. */
  const settling = new Set<Promise<void>>();

  const turnsOf = (matterId: string) => running.get(matterId) ?? [];

  /** While a program runs that may be writing it, a file is the only turn's that is at work. */
  function isBy(turn: TurnRecord, path: string): boolean {
    const writer = writerOf(turn.matterId, path);
    return writer === turn.chatId || (writer === UNSURE && turnsOf(turn.matterId).every((other) => other === turn));
  }

  const creditedFiles = (turn: TurnRecord, current: GeneratedSnapshot): string[] =>
    [...changedFiles(current, turn.before).keys()].filter((path) => isBy(turn, path));

  /** What the turn has read: the documents that were fetched for it, then those it named. */
  async function readBy(turn: TurnRecord): Promise<string[]> {
    const ids = new Set(turn.documentIds);
    if (turn.paths.size > 0) {
      turn.documentByPath ??= documentsByPath(turn.matterId)
        .catch((error) => void reportError("turn-provenance-index", error))
        .then((found) => found ?? new Map<string, string>());
      const documentByPath = await turn.documentByPath;
      for (const path of turn.paths) {
        const id = documentByPath.get(path);
        if (id) ids.add(id);
      }
    }
    return [...ids].slice(0, MAX_STORED_SOURCES);
  }

  /** One by one: a program may have left thousands. */
  async function finishFiles(turn: TurnRecord): Promise<void> {
    const { matterId, chatId } = turn;
    try {
      for (const path of creditedFiles(turn, snapshot(matterId))) await finish(matterId, path);
    } catch (error) {
      reportError("turn-finish", error, { chatId });
    }
  }

  async function settle(turn: TurnRecord): Promise<void> {
    const { matterId, chatId } = turn;
    const others = turnsOf(matterId).filter((other) => other !== turn);
    if (others.length > 0) running.set(matterId, others);
    else running.delete(matterId);
    try {
      const current = snapshot(matterId);
      const files = creditedFiles(turn, current);
      if (files.length === 0) return;
      const sourceDocumentIds = await readBy(turn);
      const stored = await store.load(matterId);
      const recordedAt = now();
      for (const path of files) {
        stored[path] = { chatId, sourceDocumentIds, recordedAt, signature: current.get(path) };
      }
      dropOldest(stored, MAX_STORED_FILES);
      await store.save(matterId, stored);
    } catch (error) {
      console.warn(`[turn-provenance] settle failed for chat ${chatId}:`, error);
      reportError("turn-provenance", error, { chatId });
    }
  }

  /** Whether the file is as a turn wrote it, and nobody has changed it since. */
  async function isTurnsWork(matterId: string, path: string): Promise<boolean> {
    const signature = signatureOf(matterId, path);
    const isNew = (turn: TurnRecord) => turn.before.get(path) !== signature;
    if (turnsOf(matterId).some(isNew) && writerOf(matterId, path) !== undefined) return true;
    const completed = `${matterId}:${path}`;
    if (completing.has(completed) && completing.get(completed) !== signature) return true;
    await Promise.all(settling);
    return signature !== undefined && (await store.load(matterId))[path]?.signature === signature;
  }

  return {
    /** Nothing when the start fails: such a turn is not followed. */
    beginTurn(matterId: string, chatId: string): TurnRecord | undefined {
      try {
        const turn: TurnRecord = {
          matterId,
          chatId,
          before: snapshot(matterId),
          documentIds: new Set(),
          paths: new Set(),
        };
        running.set(matterId, [...turnsOf(matterId), turn]);
        return turn;
      } catch (error) {
        reportError("turn-provenance", error);
        return undefined;
      }
    },

    /** At every announcement of a call; the first may come before its input is written. */
    recordToolTouch(turn: TurnRecord, toolName: string, input: unknown): void {
      addUpTo(MAX_READ, turn.paths, corpusPathsOfCall(toolName, input));
    },

    recordToolResult(turn: TurnRecord, toolName: string, result: unknown): void {
      if (toolName === "search") addUpTo(MAX_READ, turn.paths, corpusPathsInSearchResult(result));
      // Asked for by its name alone, a document is known by its path only now.
      if (toolName === "readDocument") addUpTo(MAX_READ, turn.paths, corpusPathsOfCall(toolName, result));
    },

    noteDocumentTouched(matterId: string, documentId: string, chatId: string): void {
      for (const turn of turnsOf(matterId)) {
        if (turn.chatId === chatId) addUpTo(MAX_READ, turn.documentIds, [documentId]);
      }
    },

    async settleTurn(turn: TurnRecord): Promise<void> {
      // While the turn still runs: what it wrote counts as its own, however much that is.
      await finishFiles(turn);
      const work = settle(turn).finally(() => settling.delete(work));
      settling.add(work);
      await work;
    },

    async provenanceFor(matterId: string, path: string): Promise<FileProvenance | undefined> {
      try {
        const atWork = turnsOf(matterId);
        const signature = atWork.length > 0 ? signatureOf(matterId, path) : undefined;
        const maker = atWork.find((turn) => signature && turn.before.get(path) !== signature && isBy(turn, path));
        if (maker) return { chatId: maker.chatId, sourceDocumentIds: await readBy(maker) };
        const entry = (await store.load(matterId))[path];
        if (!entry) return undefined;
        const { chatId, messageId, sourceDocumentIds } = entry;
        return { chatId, ...(messageId && { messageId }), sourceDocumentIds };
      } catch (error) {
        reportError("turn-provenance", error);
        return undefined;
      }
    },

    isTurnsWork,

    /**
     * Before the assistant changes a paper whose turn has ended: what changes it until the returned end is its own.
     * Nothing when somebody else has changed the paper since: his words would become the assistant's with the next.
     */
    async beginCompletion(matterId: string, path: string): Promise<(() => Promise<void>) | undefined> {
      if (!(await isTurnsWork(matterId, path))) return undefined;
      const completed = `${matterId}:${path}`;
      const before = signatureOf(matterId, path);
      completing.set(completed, before);
      return async () => {
        try {
          const signature = signatureOf(matterId, path);
          const stored = await store.load(matterId);
          const entry = stored[path];
          if (entry && signature && signature !== before) {
            entry.signature = signature;
            await store.save(matterId, stored);
          }
        } catch (error) {
          reportError("turn-provenance", error);
        }
        // Whatever happened: from now on every change is a person's.
        completing.delete(completed);
      };
    },

    /** The files that were made together with this one; null when no turn is known to have made it. */
    async turnSiblingsOf(matterId: string, path: string): Promise<string[] | null> {
      try {
        const atWork = turnsOf(matterId);
        const current = atWork.length > 0 ? snapshot(matterId) : undefined;
        for (const turn of atWork) {
          const files = current ? creditedFiles(turn, current) : [];
          if (files.includes(path)) return files;
        }
        const stored = await store.load(matterId);
        const entry = stored[path];
        if (!entry) return null;
        return Object.keys(stored).filter(
          (other) => stored[other]?.chatId === entry.chatId && stored[other]?.recordedAt === entry.recordedAt,
        );
      } catch (error) {
        reportError("turn-provenance", error);
        return null;
      }
    },

    async forget(matterId: string, paths: readonly string[]): Promise<void> {
      try {
        const stored = await store.load(matterId);
        const known = paths.filter((path) => path in stored);
        for (const path of known) delete stored[path];
        if (known.length > 0) await store.save(matterId, stored);
      } catch (error) {
        console.warn("[turn-provenance] forget failed:", error);
      }
    },
  };
}

function addUpTo(max: number, held: Set<string>, found: readonly string[]): void {
  for (const item of found) if (held.size < max) held.add(item);
}

function dropOldest(stored: Record<string, StoredProvenance>, max: number): void {
  const byAge = Object.keys(stored).sort((a, b) => (stored[a]?.recordedAt ?? 0) - (stored[b]?.recordedAt ?? 0));
  for (const path of byAge.slice(0, Math.max(0, byAge.length - max))) delete stored[path];
}
