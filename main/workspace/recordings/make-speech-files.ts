/**
 * Recordings too large to be transcribed as they are wait for a small speech file, which this computer makes of them
 * while a window has their matter open.
 */
import { mkdir, rm, stat, statfs } from "node:fs/promises";
import { join } from "node:path";
import { errorDetail } from "../../../shared/error-detail";
import { errorCode, messageOf, type ReportCaught, type ReportError } from "../../../shared/reports";
import { extractSpeech, type MediaPrograms, probeDuration } from "./ffmpeg";

const INITIAL_DELAY_MS = 30_000;
/**
 * Also the unit of the waiting time after failures, so changing it moves the regular passes and
 * the backoff together.
 */
const DRAIN_INTERVAL_MS = 10 * 60_000;
const MAX_BACKOFF_MS = 60 * 60_000;
/**
 * Counted in the memory of one drain, so a new drain begins again at zero.
 */
const MAX_ATTEMPTS = 6;
/** Of the disk, beside the recording: people save their work meanwhile. */
const KEPT_FREE_BYTES = 1024 ** 3;

export type WaitingRecording = { documentId: string; sizeBytes: number };
export type UploadTicket = { uploadUrl: string; storageKey: string; requiredHeaders: Record<string, string> };
/**
 * The two lists run in parallel: the offset at an index is the second of the whole recording at
 * which the audio under the same index begins.
 */
export type Handoff = { documentId: string; audioKeys: string[]; segmentOffsetsSec: number[]; durationMs: number };

/** The backend and the storage, as the signed-in person sees them. */
export type SidecarBackend = {
  /** Nothing when nobody is signed in. */
  listWaiting(matterId: string): Promise<WaitingRecording[] | undefined>;
  recordAttempt(documentId: string): Promise<unknown>;
  downloadUrl(documentId: string): Promise<string>;
  uploadTicket(file: { matterId: string; filename: string; sizeBytes: number }): Promise<UploadTicket>;
  handOff(handoff: Handoff): Promise<unknown>;
  download(url: string, path: string): Promise<unknown>;
  upload(ticket: UploadTicket, path: string): Promise<{ ok: boolean; status: number }>;
};

type Step = "link" | "download" | "probe" | "extract" | "upload" | "handoff";
type Failures = { count: number; at: number };

/** Says at which step of a recording its cause happened. */
export class SidecarStepError extends Error {
  /**
   * Takes over the message and name of the cause, so that reports still show the real error and
   * the step only comes on top.
   */
  constructor(
    readonly step: Step,
    cause: unknown,
  ) {
    super(messageOf(cause));
    this.name = cause instanceof Error ? cause.name : "Error";
  }
}

/**
 * All matters share one drain and its state, so at most one recording is downloaded and converted
 * at a time. Failures are remembered per matter for the queue and per document for the work
 * itself.
 */
export function createSidecarDrain({
  backend,
  programs,
  tempFolder,
  reportCaught,
  reportError,
  now = Date.now,
}: {
  backend: SidecarBackend;
  /** Absent in a build without them, which then makes no speech files. */
  programs: () => MediaPrograms | undefined;
  tempFolder: string;
  reportCaught: ReportCaught;
  reportError: ReportError;
  now?: () => number;
}) {
  const timers = new Map<string, { first: NodeJS.Timeout; repeating: NodeJS.Timeout }>();
  const failedPasses = new Map<string, Failures>();
  const failedDocuments = new Map<string, Failures>();
  let isDraining = false;

  async function drainMatter(matterId: string): Promise<void> {
    const tools = programs();
    // Nothing is awaited between this check and setting the flag, so two timers cannot both get
    // through. A pass that comes while another runs is dropped, not queued; the matter's next
    // interval tries again.
    if (isDraining || !tools || !isDue(failedPasses.get(matterId), 0)) return;
    isDraining = true;
    try {
      const waiting = (await backend.listWaiting(matterId)) ?? [];
      if (waiting.length === 0) return;
      console.log(`[sidecar-drain] ${matterId}: ${waiting.length} oversize doc(s) waiting`);
      // One after another. A recording's failure is dealt with inside attempt, so it neither stops
      // the ones behind it nor counts as a failed pass.
      for (const recording of waiting) await attempt(tools, matterId, recording);
      failedPasses.delete(matterId);
    } catch (error) {
      const message = String((error as Error).message);
      console.warn(`[sidecar-drain] ${matterId}: pass failed:`, message);
      failedPasses.set(matterId, { count: (failedPasses.get(matterId)?.count ?? 0) + 1, at: now() });
      reportError("sidecar-drain-pass", error, { matterId, msg: errorDetail(error).slice(0, 140) });
    } finally {
      isDraining = false;
    }
  }

  async function attempt(tools: MediaPrograms, matterId: string, recording: WaitingRecording): Promise<void> {
    const { documentId } = recording;
    const before = failedDocuments.get(documentId);
    // The first failure gives power 0 and so a wait of 10 minutes. After the sixth no time is long
    // enough.
    if (before && (before.count >= MAX_ATTEMPTS || !isDue(before, 1))) return;
    try {
      // No failed attempt: after a few of those the recording is said to have no sound.
      if (!(await hasRoomFor(recording))) return reportCaught("sidecar-drain-doc", "disk-full", { documentId });
      // Stamped before the work, so that an attempt counts even if the application ends halfway.
      // When the stamp itself fails, that is only reported and the conversion goes on.
      await backend
        .recordAttempt(documentId)
        .catch((error) => reportError("sidecar-attempt-stamp", error, { documentId }));
      await makeSidecar(tools, matterId, recording);
      failedDocuments.delete(documentId);
    } catch (error) {
      failedDocuments.set(documentId, { count: (before?.count ?? 0) + 1, at: now() });
      console.error(`[sidecar-drain] ${documentId} failed (backing off):`, (error as Error).message);
      // Errors outside the named steps, such as a folder that cannot be made, carry no step.
      const step = error instanceof SidecarStepError ? error.step : "unknown";
      reportError("sidecar-drain-doc", error, { documentId, step, msg: errorDetail(error) });
    }
  }

  /** Somebody from outside may send twenty gigabytes, which come here without anybody's asking. */
  async function hasRoomFor({ documentId, sizeBytes }: WaitingRecording): Promise<boolean> {
    // Must exist before the free space is asked for, because statfs fails on a missing path.
    await mkdir(tempFolder, { recursive: true, mode: 0o700 });
    // What a crash has left there takes room as well.
    await rm(join(tempFolder, documentId), { recursive: true, force: true });
    // Blocks that an ordinary user may still take, times their size. A recording of 3 GiB
    // therefore needs 4 GiB free.
    const { bavail, bsize } = await statfs(tempFolder);
    return bavail * bsize >= sizeBytes + KEPT_FREE_BYTES;
  }

  async function makeSidecar(
    tools: MediaPrograms,
    matterId: string,
    { documentId, sizeBytes }: WaitingRecording,
  ): Promise<void> {
    const folder = join(tempFolder, documentId);
    const source = join(folder, "source.media");
    const log = (text: string) => console.log(`[sidecar-drain] ${documentId}: ${text}`);
    try {
      // Other people of this computer may look into its temporary folder.
      await mkdir(folder, { recursive: true, mode: 0o700 });
      log(`downloading ${(sizeBytes / 1024 ** 3).toFixed(2)} GB source`);
      const url = await inStep("link", backend.downloadUrl(documentId));
      await inStep("download", backend.download(url, source));
      // Measured before the extraction, because the length decides whether one file is made or
      // several.
      const seconds = await inStep("probe", probeDuration(tools, source));
      const parts = await inStep("extract", extractSpeech(tools, source, seconds, folder));
      log(`extracted ${parts.length} sidecar file(s), ${Math.round(seconds / 60)} min of audio`);

      const handoff: Handoff = { documentId, audioKeys: [], segmentOffsetsSec: [], durationMs: 0 };
      // Adds up the measured lengths of the parts instead of assuming the nominal cut. Five hours
      // (18,000 s) give parts of about 12,600 and 5,400 s, and so offsets of 0 and about 12,600.
      let offset = 0;
      for (const [index, part] of parts.entries()) {
        // A single part is named after the document alone; several get _s0, _s1 and so on, in the
        // order of time.
        const filename = parts.length === 1 ? `${documentId}.ogg` : `${documentId}_s${index}.ogg`;
        const { storageKey, sizeBytes } = await inStep("upload", uploadPart(backend, matterId, filename, part));
        handoff.audioKeys.push(storageKey);
        handoff.segmentOffsetsSec.push(offset);
        offset += await inStep("upload", probeDuration(tools, part));
        log(`uploaded ${filename} (${(sizeBytes / 1024 ** 2).toFixed(1)} MB)`);
      }
      handoff.durationMs = Math.round(seconds * 1000);
      // Reached only when every part is stored, since a refused upload throws before. The backend
      // never hears of half a recording.
      await inStep("handoff", backend.handOff(handoff));
      log("transcription started");
    } finally {
      // Runs after success and failure alike. An error here is only reported; thrown from finally,
      // it would turn a finished handoff into a failed attempt.
      await rm(folder, { recursive: true, force: true }).catch((error) =>
        reportCaught("sidecar-temp-cleanup", errorCode(error)),
      );
    }
  }

  // firstPower sets where the doubling starts. After one failure a document (1) waits 10 minutes
  // and a matter's queue (0) waits 20.
  const isDue = (failures: Failures | undefined, firstPower: number) =>
    !failures || now() - failures.at >= backoffMs(failures.count - firstPower);

  // Ends only the passes still to come; one that is under way runs to its end. For a matter that
  // was never started this does nothing.
  function stop(matterId: string): void {
    const running = timers.get(matterId);
    timers.delete(matterId);
    clearTimeout(running?.first);
    clearInterval(running?.repeating);
  }

  return {
    drainMatter,
    start(matterId: string): void {
      // A second start for the same matter keeps the first timers. Replacing the entry would leave
      // the old interval running with nothing left to clear it.
      if (timers.has(matterId)) return;
      timers.set(matterId, {
        first: setTimeout(() => void drainMatter(matterId), INITIAL_DELAY_MS),
        repeating: setInterval(() => void drainMatter(matterId), DRAIN_INTERVAL_MS),
      });
    },
    stop,
    stopAll: (): void => [...timers.keys()].forEach(stop),
  };
}

/**
 * The ticket asks for the size, so the file is measured first. A refused upload comes back as an
 * answer, not as an error, and is made to throw here so that the caller stops before the handoff.
 */
async function uploadPart(backend: SidecarBackend, matterId: string, filename: string, path: string) {
  const { size: sizeBytes } = await stat(path);
  const ticket = await backend.uploadTicket({ matterId, filename, sizeBytes });
  const { ok, status } = await backend.upload(ticket, path);
  if (!ok) throw new Error(`sidecar PUT failed: ${status}`);
  return { storageKey: ticket.storageKey, sizeBytes };
}

/**
 * The work has already begun when it is passed in; only its rejection is wrapped, and a result
 * goes through unchanged.
 */
const inStep = <T>(step: Step, work: Promise<T>): Promise<T> =>
  work.catch((error) => {
    throw new SidecarStepError(step, error);
  });

/**
 * Powers 0, 1 and 2 give 10, 20 and 40 minutes; from 3 on, 80 and more are cut to 60.
 */
const backoffMs = (power: number) => Math.min(DRAIN_INTERVAL_MS * 2 ** power, MAX_BACKOFF_MS);
