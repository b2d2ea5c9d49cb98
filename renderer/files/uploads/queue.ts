/**
 * The order and pace of uploads: how many files go at once, when a failed one is tried again, and how far each matter
 * is.
 */
import { ConvexError } from "convex/values";
import type { Id } from "../../../backend/_generated/dataModel";
import { contentTypeFor } from "../../../shared/content-types";
import { createConnections } from "../../../shared/limiter";
import { UPLOAD_CONNECTIONS } from "../../../shared/upload-rules";
import { errName, reportCaught } from "../../kit";
import { FILE_GONE, isReadable, MAX_ATTEMPTS, messageOf, RETRY_DELAYS_MS } from "./failed-uploads";
import {
  ChangedFileError,
  PARTS,
  type Put,
  type Stored,
  storeFile,
  type UploadCallers,
  type UploadFile,
  xhrPut,
} from "./transfer";
import { uploadRefusal } from "./upload-gate";

type MatterId = Id<"projects">;

export type IntakeItem = {
  file: UploadFile;
  /** The folders from the dropped or picked one down, then the name. */
  relativePath?: string;
  /** SHA-256 of the content, in hex. */
  contentHash?: string;
};
export const itemName = ({ relativePath, file }: IntakeItem): string => relativePath ?? file.name;

export type UploadRow = {
  id: string;
  matterId: MatterId;
  filename: string;
  sizeBytes: number;
  contentHash?: string;
  /** From 0 to 1. */
  progress: number;
  status: "queued" | "uploading" | "done" | "error";
  error?: string;
  /** Stands in place of the percentage while the row waits for its next attempt. */
  note?: string;
  /** Why a file was skipped. */
  info?: string;
  /** The row only tells the user something; it never uploads. */
  notice?: boolean;
};

/** What has been handed over since the matter last had nothing in work, and how much of it is done. */
export type UploadRun = { total: number; done: number; totalBytes: number; doneBytes: number };
export type UploadNotice = { filename: string; error?: string; info?: string };

export const EMPTY_RUN: UploadRun = { total: 0, done: 0, totalBytes: 0, doneBytes: 0 };
/** So many files are handed over before their turn: a window that draws a long list can't keep the connections waiting. */
const HANDED_AHEAD = 6;
const DONE_PRUNE_MS = 60_000;
const PROGRESS = { begun: 0.02, ticket: 0.1, transfer: 0.8 };

type Job = {
  item: IntakeItem;
  callers: UploadCallers;
  /** The file on its way, when it was handed over before its turn. */
  ahead?: { storing: Promise<Stored>; withdraw: () => void };
};
const pause = (ms: number) => new Promise<void>((done) => setTimeout(done, ms));
export const isActive = ({ status }: UploadRow): boolean => status === "queued" || status === "uploading";

/** Hears, when files come and when nothing more happens to them, which of a matter's have not arrived. */
const noMemory = (_matterId: MatterId, _unfinished: readonly UploadRow[]): void => undefined;
const MEMORY_LAG_MS = 1000;

/** The engine that moves files into matters. The window has one, in `index.ts`; tests make their own. */
export function createUploadQueue({
  put = xhrPut as Put,
  wait = pause,
  refusal = uploadRefusal,
  parts = PARTS,
  remember = noMemory,
} = {}) {
  const rows = new Map<string, UploadRow>();
  const jobs = new Map<string, Job>();
  const runs = new Map<MatterId, UploadRun>();
  const pruneTimers = new Map<string, ReturnType<typeof setTimeout>>();
  const listeners = new Set<() => void>();
  const snapshots = new Map<string, UploadRow[]>();
  /** Of all matters. Kept, because every piece of every file makes the window ask for it. */
  let activeCount: number | undefined;
  const closeGuardSources: (() => number)[] = [];
  const connections = createConnections(UPLOAD_CONNECTIONS);
  let idCount = 0;

  const newId = (name: string) =>
    `${name}-${Date.now()}-${(idCount++).toString(36)}-${Math.random().toString(36).slice(2, 8)}`;

  const tellListeners = () => {
    for (const listener of listeners) listener();
  };
  const notify = (isCountSame = false) => {
    snapshots.clear();
    if (!isCountSame) activeCount = undefined;
    tellListeners();
  };
  const patch = (id: string, change: Partial<UploadRow>) => {
    const row = rows.get(id);
    if (!row) return;
    const next = { ...row, ...change };
    rows.set(id, next);
    notify(isActive(next) === isActive(row));
  };
  const addToRun = (matterId: MatterId, change: Partial<UploadRun>) => {
    const run = runs.get(matterId) ?? EMPTY_RUN;
    runs.set(matterId, {
      total: run.total + (change.total ?? 0),
      done: run.done + (change.done ?? 0),
      totalBytes: run.totalBytes + (change.totalBytes ?? 0),
      doneBytes: run.doneBytes + (change.doneBytes ?? 0),
    });
  };

  const getUploads = (matterId?: MatterId): UploadRow[] => {
    const known = snapshots.get(matterId ?? "");
    if (known) return known;
    const all = [...rows.values()];
    const list = matterId ? all.filter((row) => row.matterId === matterId) : all;
    snapshots.set(matterId ?? "", list);
    return list;
  };
  const getActiveUploadCount = (matterId?: MatterId): number => getUploads(matterId).filter(isActive).length;

  const memoryTimers = new Map<MatterId, ReturnType<typeof setTimeout>>();
  const rememberNow = (matterId: MatterId) => {
    clearTimeout(memoryTimers.get(matterId));
    memoryTimers.delete(matterId);
    remember(
      matterId,
      getUploads(matterId).filter(({ notice, status }) => !notice && status !== "done"),
    );
  };
  /** Thousands of files end one after the other, and only the last of them is waited for. */
  const rememberSoon = (matterId: MatterId) => {
    clearTimeout(memoryTimers.get(matterId));
    memoryTimers.set(matterId, setTimeout(rememberNow, MEMORY_LAG_MS, matterId));
  };

  function enqueueUploads(matterId: MatterId, items: readonly IntakeItem[], callers: UploadCallers): void {
    if (items.length === 0) return;
    const refused = refusal();
    if (!refused) {
      if (getActiveUploadCount(matterId) === 0) runs.delete(matterId);
      addToRun(matterId, { total: items.length, totalBytes: items.reduce((sum, { file }) => sum + file.size, 0) });
    }
    const ids = items.map((item) => {
      const { file } = item;
      const filename = item.relativePath ?? file.name;
      const { contentHash } = item;
      const row = { id: newId(file.name), matterId, filename, sizeBytes: file.size, contentHash };
      rows.set(row.id, {
        ...row,
        progress: 0,
        ...(refused ? { status: "error", error: refused } : { status: "queued" }),
      });
      if (!refused) jobs.set(row.id, { item, callers });
      return row.id;
    });
    notify();
    if (refused) return;
    rememberNow(matterId);
    uploadAll(ids);
  }

  function uploadAll(ids: readonly string[]): void {
    const batch = newId("batch");
    const waiting = ids.entries();
    // The connections never wait for the firm's records, which take in a file while the next ones are sent.
    const work = async () => {
      for (const [place, id] of waiting) {
        const stored = new Promise<void>((goOn) => void uploadOne(id, batch, goOn).finally(goOn));
        handOverAhead(ids[place + HANDED_AHEAD], batch);
        await stored;
      }
    };
    for (let worker = 0; worker < Math.min(UPLOAD_CONNECTIONS, ids.length); worker++) void work();
  }

  function handOverAhead(id = "", batch: string): void {
    const [row, job] = [rows.get(id), jobs.get(id)];
    if (!row || !job || row.sizeBytes > parts.thresholdBytes) return;
    const withdrawal = new AbortController();
    const storing = store(row, job, batch, withdrawal.signal);
    storing.catch(() => undefined); // Thrown when its turn comes.
    job.ahead = { storing, withdraw: () => withdrawal.abort() };
  }

  async function uploadOne(id: string, batch: string, onStored: () => void): Promise<void> {
    const [row, job] = [rows.get(id), jobs.get(id)];
    if (!row || !job) return;
    const { matterId, sizeBytes } = row;
    for (let attempt = 1; ; attempt++) {
      try {
        patch(id, { status: "uploading", note: undefined, progress: rows.get(id)?.progress || PROGRESS.begun });
        const storing = job.ahead?.storing ?? store(row, job, batch);
        delete job.ahead; // Another attempt sends it anew.
        const stored = await storing;
        onStored();
        await register(matterId, job, stored);
        jobs.delete(id);
        addToRun(matterId, { done: 1, doneBytes: sizeBytes });
        patch(id, { status: "done", progress: 1, note: undefined });
        rememberSoon(matterId);
        if (rows.has(id))
          pruneTimers.set(
            id,
            setTimeout(() => removeRow(id), DONE_PRUNE_MS),
          );
        return;
      } catch (error) {
        if (!rows.has(id)) return;
        const isGone = error instanceof ChangedFileError || !(await isReadable(job.item.file));
        if (!isGone && !(error instanceof ConvexError) && attempt < MAX_ATTEMPTS) {
          patch(id, { progress: 0, note: `Retrying (${attempt + 1}/${MAX_ATTEMPTS})…` });
          await wait(RETRY_DELAYS_MS[attempt - 1] ?? 0);
          continue;
        }
        reportCaught("upload-file", errName(error), { matterId, attempts: String(attempt) });
        // The page holds a file as it was when it came; once that is gone, no further attempt can succeed.
        if (isGone && jobs.delete(id)) addToRun(matterId, { total: -1, totalBytes: -sizeBytes });
        patch(id, { status: "error", error: isGone ? FILE_GONE : messageOf(error), note: undefined, progress: 0 });
        return;
      }
    }
  }

  function store(
    { id, matterId }: UploadRow,
    { item, callers }: Job,
    batch: string,
    withdrawal?: AbortSignal,
  ): Promise<Stored> {
    const { file } = item;
    const onFraction = (fraction: number) => patch(id, { progress: PROGRESS.ticket + PROGRESS.transfer * fraction });
    const transfer = {
      matterId,
      file,
      contentType: contentTypeOf(file),
      callers,
      batch,
      onFraction,
      withdrawal,
      put: (...upload: Parameters<Put>) =>
        connections(batch, async () => {
          withdrawal?.throwIfAborted();
          return put(...upload);
        }),
      wait,
      partBytes: parts.sizeBytes,
    };
    return storeFile(transfer, parts.thresholdBytes, () => patch(id, { progress: PROGRESS.ticket }));
  }

  async function register(matterId: MatterId, { item, callers }: Job, stored: Stored): Promise<void> {
    const { file, relativePath, contentHash } = item;
    await callers.createDocument({
      matterId,
      filename: file.name,
      sizeBytes: file.size,
      ...stored,
      ...(relativePath && { relativePath }),
      ...(contentHash && { contentHash }),
    });
  }

  function removeRow(id: string): void {
    clearTimeout(pruneTimers.get(id));
    pruneTimers.delete(id);
    if (rows.delete(id)) notify();
  }

  return {
    /** Queues files for a matter and begins at once. What needs a user's consent goes through a batch instead. */
    enqueueUploads,
    enqueueUploadNotices(matterId: MatterId, notices: readonly UploadNotice[]): void {
      if (notices.length === 0) return;
      for (const { filename, error, info } of notices) {
        const id = newId("notice");
        const status = error ? "error" : "done";
        rows.set(id, { id, matterId, filename, sizeBytes: 0, progress: 0, status, error, info, notice: true });
      }
      notify();
    },
    canRetryUpload: (id: string): boolean => jobs.has(id),
    /** Failed uploads begin anew, so many at once as a fresh set of files. */
    retryUploads(ids: readonly string[]): void {
      const failed = ids.filter((id) => jobs.has(id) && rows.get(id)?.status === "error");
      for (const id of failed) patch(id, { status: "queued", error: undefined, note: undefined, progress: 0 });
      uploadAll(failed);
    },
    /** An upload that has begun goes on unseen. */
    dismissUpload(id: string): void {
      const row = rows.get(id);
      jobs.get(id)?.ahead?.withdraw();
      if (jobs.delete(id) && row && row.status !== "done") {
        addToRun(row.matterId, { total: -1, totalBytes: -row.sizeBytes });
      }
      removeRow(id);
      if (row && !row.notice) rememberSoon(row.matterId);
    },
    subscribeUploads(listener: () => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    getUploads,
    getActiveUploadCount,
    getUploadRun: (matterId: MatterId): UploadRun => runs.get(matterId) ?? EMPTY_RUN,
    /** Work that listeners don't hear of otherwise tells its changes through `subscribe`. */
    registerCloseGuardSource(source: () => number, subscribe?: (listener: () => void) => unknown): void {
      closeGuardSources.push(source);
      subscribe?.(tellListeners);
    },
    /** What would be lost if the window closed now. */
    getCloseGuardCount(): number {
      activeCount ??= getActiveUploadCount();
      return closeGuardSources.reduce((sum, source) => sum + source(), activeCount);
    },
  };
}

const contentTypeOf = (file: UploadFile) => contentTypeFor(file.name) ?? (file.type || "application/octet-stream");

export type UploadQueue = ReturnType<typeof createUploadQueue>;
