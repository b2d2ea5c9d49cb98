/**
 * Which chat wrote a generated file, and which of the matter's documents its turn had read. Turns of one matter may
 * run at once; then each file belongs to the turn whose tool call changed it, or to none while that is unsure.
 */
import type { FileProvenance } from "../../../bridge/records";
import { baseName } from "../../../shared/file-names";
import type { ReportError } from "../../../shared/reports";
import type { DocumentIds } from "../fetch-documents";
import { changedFiles, type GeneratedSnapshot } from "../roots";
import type { KeyedJsonStore } from "../stores/keyed-json";
import { corpusPathsInSearchResult, corpusPathsOfCall } from "./documents-in-tool-calls";

const MAX_READ = 500;
const MAX_STORED_SOURCES = 200;
const MAX_STORED_FILES = 200;
const RECENT_INPUTS = 6;
const RECENT_INPUT_CHARS = 8_000;
const MIN_TELLING_NAME = 4;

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
  /** Another turn of the matter ran at the same time. */
  overlapped: boolean;
  claimed: Set<string>;
  callsInFlight: Set<string>;
  recentInputs: string[];
  documentByPath?: Promise<DocumentIds>;
};

type MatterTurns = { running: TurnRecord[]; shared?: GeneratedSnapshot; queue: Promise<void> };

export type TurnProvenance = ReturnType<typeof createTurnProvenance>;

export function createTurnProvenance({
  store,
  snapshot,
  signatureOf,
  documentsByPath,
  isSavedByHand = () => false,
  reportError,
  now = Date.now,
}: {
  store: KeyedJsonStore<Record<string, StoredProvenance>>;
  snapshot: (matterId: string) => GeneratedSnapshot;
  /** The signature that a snapshot taken now would hold for the file. */
  signatureOf: (matterId: string, path: string) => string | undefined;
  /** The matter's own documents by path; null when nobody is signed in. */
  documentsByPath: (matterId: string) => Promise<DocumentIds | null>;
  /** People go on working in their own programs while a turn runs. */
  isSavedByHand?: (matterId: string, path: string) => boolean;
  reportError: ReportError;
  now?: () => number;
}) {
  const matters = new Map<string, MatterTurns>();
  /** Papers that a pass is changing after their turn, and how each was before. */
  const completing = new Map<string, string | undefined>();
  /** Turns that have ended, while what they wrote is being noted. */
  const settling = new Set<Promise<void>>();

  /** Gives the files that changed since the last look to the turn whose call has just ended. */
  function shareOut(turn: TurnRecord): Promise<void> {
    const matter = matters.get(turn.matterId);
    if (!matter) return Promise.resolve();
    matter.queue = matter.queue.then(() => {
      try {
        const { shared } = matter;
        if (!shared) return;
        const rivals = matter.running.filter((other) => other !== turn && other.callsInFlight.size > 0);
        for (const [path, signature] of changedFiles(snapshot(turn.matterId), shared)) {
          const owner = ownerOf(path, turn, rivals);
          if (!owner) continue;
          for (const other of [turn, ...matter.running]) other.claimed.delete(path);
          owner.claimed.add(path);
          shared.set(path, signature);
        }
      } catch (error) {
        reportError("turn-provenance", error);
      }
    });
    return matter.queue;
  }

  const creditedFiles = (turn: TurnRecord, current: GeneratedSnapshot): string[] =>
    [...changedFiles(current, turn.before).keys()].filter(
      (path) => (!turn.overlapped || turn.claimed.has(path)) && !isSavedByHand(turn.matterId, path),
    );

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

  function endCall(turn: TurnRecord, callId: string): void {
    if (turn.overlapped) void shareOut(turn);
    turn.callsInFlight.delete(callId);
  }

  async function settle(turn: TurnRecord): Promise<void> {
    const { matterId, chatId } = turn;
    const matter = matters.get(matterId);
    if (turn.overlapped && matter) await shareOut(turn);
    if (matter) {
      matter.running = matter.running.filter((other) => other !== turn);
      if (matter.running.length === 0) matters.delete(matterId);
    }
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
    if (matters.get(matterId)?.running.some(isNew) && !isSavedByHand(matterId, path)) return true;
    const completed = `${matterId}:${path}`;
    if (completing.has(completed) && completing.get(completed) !== signature) return true;
    await Promise.all(settling);
    return signature !== undefined && (await store.load(matterId))[path]?.signature === signature;
  }

  return {
    /** Nothing when the start fails: such a turn is not followed. */
    beginTurn(matterId: string, chatId: string): TurnRecord | undefined {
      try {
        const before = snapshot(matterId);
        const matter = matters.get(matterId) ?? { running: [], queue: Promise.resolve() };
        for (const other of matter.running) {
          if (other.overlapped) continue;
          for (const path of changedFiles(before, other.before).keys()) other.claimed.add(path);
          other.overlapped = true;
        }
        const overlapped = matter.running.length > 0;
        if (overlapped) matter.shared = new Map(before);
        const turn: TurnRecord = {
          matterId,
          chatId,
          before,
          overlapped,
          documentIds: new Set(),
          paths: new Set(),
          claimed: new Set(),
          callsInFlight: new Set(),
          recentInputs: [],
        };
        matter.running.push(turn);
        matters.set(matterId, matter);
        return turn;
      } catch (error) {
        reportError("turn-provenance", error);
        return undefined;
      }
    },

    /** At every announcement of a call; the first may come before its input is written. */
    recordToolTouch(turn: TurnRecord, toolName: string, input: unknown, callId: string): void {
      turn.callsInFlight.add(callId);
      turn.recentInputs = [...turn.recentInputs, jsonStart(input)].slice(-RECENT_INPUTS);
      addUpTo(MAX_READ, turn.paths, corpusPathsOfCall(toolName, input));
    },

    recordToolResult(turn: TurnRecord, toolName: string, result: unknown, callId: string): void {
      endCall(turn, callId);
      if (toolName === "search") addUpTo(MAX_READ, turn.paths, corpusPathsInSearchResult(result));
      // Asked for by its name alone, a document is known by its path only now.
      if (toolName === "readDocument") addUpTo(MAX_READ, turn.paths, corpusPathsOfCall(toolName, result));
    },

    recordToolEnded: endCall,

    noteDocumentTouched(matterId: string, documentId: string, chatId: string): void {
      for (const turn of matters.get(matterId)?.running ?? []) {
        if (turn.chatId === chatId) addUpTo(MAX_READ, turn.documentIds, [documentId]);
      }
    },

    settleTurn(turn: TurnRecord): Promise<void> {
      const work = settle(turn).finally(() => settling.delete(work));
      settling.add(work);
      return work;
    },

    async provenanceFor(matterId: string, path: string): Promise<FileProvenance | undefined> {
      try {
        const running = matters.get(matterId)?.running ?? [];
        const signature = running.length > 0 ? signatureOf(matterId, path) : undefined;
        const maker = running.find(
          (turn) => signature && turn.before.get(path) !== signature && (!turn.overlapped || turn.claimed.has(path)),
        );
        if (maker && !isSavedByHand(matterId, path))
          return { chatId: maker.chatId, sourceDocumentIds: await readBy(maker) };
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
        const running = matters.get(matterId)?.running ?? [];
        const current = running.length > 0 ? snapshot(matterId) : undefined;
        for (const turn of running) {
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

/** With others at work at the same moment, only the one turn that speaks of the file can have changed it. */
function ownerOf(path: string, finishing: TurnRecord, rivals: readonly TurnRecord[]): TurnRecord | undefined {
  if (rivals.length === 0) return finishing;
  const name = baseName(path);
  if (name.length < MIN_TELLING_NAME) return undefined;
  const speakers = [finishing, ...rivals].filter((turn) => turn.recentInputs.join("\n").includes(name));
  return speakers.length === 1 ? speakers[0] : undefined;
}

function addUpTo(max: number, held: Set<string>, found: readonly string[]): void {
  for (const item of found) if (held.size < max) held.add(item);
}

function jsonStart(input: unknown): string {
  try {
    return (JSON.stringify(input) ?? "").slice(0, RECENT_INPUT_CHARS);
  } catch {
    return "";
  }
}

function dropOldest(stored: Record<string, StoredProvenance>, max: number): void {
  const byAge = Object.keys(stored).sort((a, b) => (stored[a]?.recordedAt ?? 0) - (stored[b]?.recordedAt ?? 0));
  for (const path of byAge.slice(0, Math.max(0, byAge.length - max))) delete stored[path];
}
