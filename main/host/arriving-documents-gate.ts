/**
 * Holds a turn while the matter's documents are still coming in, unless the user wants to start with what is there,
 * and tells the model what it can't read yet: an answer from half the documents must not pass for one from all.
 */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../backend/_generated/api";
import type { QueryUpdate } from "../../shared/chat";
import { sanitizePathSegment } from "../../shared/disk-file-names";
import { messageOf, type ReportError } from "../../shared/reports";
import { sourceRelPath } from "../../shared/workspace-paths";
import { createFenceId, fenceUntrustedContent } from "../agent/fence";
import { FILE_NAMES_GUIDANCE } from "../tools/list-files";

/**
 * Taken from the backend query itself, so a field renamed there stops compiling here.
 */
export type ImportStatus = FunctionReturnType<typeof api.documents.importGateStatus>;

export type ImportGateOutcome = {
  /**
   * "proceed" means that documents were still coming in and the user wanted to go on, "cancelled"
   * that the turn was stopped during the wait, "unavailable" that the first read of the status
   * failed or four later ones in a row did.
   */
  reason: "settled" | "proceed" | "cancelled" | "unavailable";
  /** Documents that were still coming in when the turn went on. */
  skipped: string[];
  /**
   * This count comes from the backend apart from the names and may exceed them. corpusGateReminder
   * compares the two to learn whether names are left out.
   */
  skippedCount: number;
  failed: string[];
  failedCount: number;
  /** Long scans that nobody has said yes to. */
  held: string[];
  heldCount: number;
  truncated: boolean;
};

const IMPORT_WAIT_POLL_MS = 2_500;
const IMPORT_SNAPSHOT_MAX_FAILURES = 4;
/**
 * Bounds the wait for the texts, not the fetching itself, which goes on in the background.
 */
const MIRROR_WAIT_CAP_MS = 45_000;
const MAX_NAMES = 12;
const MAX_REPORTED_CHARS = 160;

/**
 * Also the base of the "unavailable" outcome when the very first read fails and no names are
 * known.
 */
export const SETTLED: ImportGateOutcome = {
  reason: "settled",
  skipped: [],
  skippedCount: 0,
  failed: [],
  failedCount: 0,
  held: [],
  heldCount: 0,
  truncated: false,
};

/** `wake` ends a pause early: the user has decided something. */
type ParkedWait = { isCancelled: boolean; wantsToProceed: boolean; wake: () => void };

export type ImportGate = ReturnType<typeof createImportGate>;

/**
 * The turn waits inside waitForCorpusImports, while proceedWithImports, cancel and clear are
 * called from outside and reach that wait through `parked`. They set a flag on it and wake its
 * pause; the waiting loop then finds out for itself why it was woken.
 */
export function createImportGate({
  readStatus,
  fetchTexts,
  reportError,
  now = Date.now,
}: {
  /** Throws when the status can't be had. */
  readStatus: (matterId: string) => Promise<ImportStatus>;
  /** Puts the texts of documents into the workspace. */
  fetchTexts: (matterId: string, paths: string[]) => Promise<unknown>;
  reportError: ReportError;
  now?: () => number;
}) {
  // Holds the latest wait of a chat. An earlier one that was replaced here still ends through its
  // own stop signal.
  const parked = new Map<string, ParkedWait>();
  /** Chats whose user chose to go on while documents come in. */
  const overridden = new Set<string>();

  function reportStatus(error: unknown, consecutive?: number): void {
    const msg = messageOf(error).slice(0, MAX_REPORTED_CHARS);
    reportError("corpus-gate", error, { msg, ...(consecutive && { consecutive: String(consecutive) }) });
  }

  /** Reads the status again and again until nothing is busy, the wait has ended, or there is nothing to be learned. */
  async function watch(matterId: string, wait: ParkedWait, first: ImportStatus) {
    let status = first;
    let failures = 0;
    while (!wait.isCancelled && !wait.wantsToProceed && status.busy > 0) {
      // The caller has just read `first`, so the loop pauses before it reads again.
      await pause(IMPORT_WAIT_POLL_MS, wait);
      // Only a cancelled wait leaves here. When the user wants to proceed, the status is read once
      // more, so that the outcome names what is missing now and not what was missing before the
      // pause.
      if (wait.isCancelled) break;
      try {
        status = await readStatus(matterId);
        // Only failures in a row count towards giving up.
        failures = 0;
      } catch (error) {
        reportStatus(error, ++failures);
        // The last status that could be read goes along, so the outcome can still name the
        // documents that were busy then.
        if (failures === IMPORT_SNAPSHOT_MAX_FAILURES) return { status, isUnavailable: true };
        // Comes on top of the regular pause: 5, 10 and 20 seconds after the first, second and
        // third failure. With the four pauses of 2.5 seconds, the gate gives up after some 45
        // seconds of waiting plus the time of the reads.
        await pause(IMPORT_WAIT_POLL_MS * 2 ** failures, wait);
      }
    }
    return { status, isUnavailable: false };
  }

  /** The texts of what has just come in, so that searches find it. */
  async function fetchTextsOf(matterId: string, awaited: ImportStatus["busyDocs"], wait: ParkedWait): Promise<void> {
    // `awaited` is the list from the start of the wait; documents that joined later are not
    // fetched here.
    const paths = awaited
      .filter(({ source, fileType }) => source !== "generated" && fileType !== "image")
      .map(({ filename, relativePath }) => sourceRelPath({ id: "", filename, relativePath, createdAt: 0 }));
    // Must come before the fetch is set up: pause() puts a new `wake` on the wait, and
    // `.then(wait.wake)` below takes whichever is there at that moment. If the user has already
    // chosen to go on, this pause ends at once.
    const waited = pause(MIRROR_WAIT_CAP_MS, wait);
    // A failed fetch is reported and then counts as finished, so the turn goes on without these
    // texts.
    const fetched = fetchTexts(matterId, paths)
      .catch((error) => reportError("corpus-gate", error))
      .then(wait.wake);
    await Promise.race([waited, fetched]);
  }

  async function park(
    chatId: string,
    matterId: string,
    first: ImportStatus,
    stop: AbortSignal,
    tellDone: (outcome: ImportGateOutcome) => void,
  ): Promise<ImportGateOutcome> {
    // An abort listener doesn't fire for a signal that was aborted before it was added, so that
    // case is read from the signal here.
    const wait: ParkedWait = { isCancelled: stop.aborted, wantsToProceed: false, wake: () => undefined };
    const cancel = () => cancelWait(wait);
    stop.addEventListener("abort", cancel);
    parked.set(chatId, wait);
    try {
      const { status, isUnavailable } = await watch(matterId, wait, first);
      const reason = reasonOf(wait, status, isUnavailable);
      if (reason === "settled") await fetchTextsOf(matterId, first.busyDocs, wait);
      // The reason was settled before the texts were fetched, and Stop may have come during the
      // fetch, so cancellation is looked at again.
      const outcome = outcomeOf(wait.isCancelled ? "cancelled" : reason, status);
      tellDone(outcome);
      return outcome;
    } finally {
      stop.removeEventListener("abort", cancel);
      // A later wait of the same chat may have taken the place.
      if (parked.get(chatId) === wait) parked.delete(chatId);
    }
  }

  return {
    async waitForCorpusImports(
      chatId: string,
      matterId: string,
      onUpdate: (update: QueryUpdate) => void,
      stop: AbortSignal,
    ): Promise<ImportGateOutcome> {
      let first: ImportStatus;
      try {
        first = await readStatus(matterId);
      } catch (error) {
        reportStatus(error);
        // No parking without a first status: the turn goes on at once, and the reminder says that
        // the state is unknown.
        return { ...SETTLED, reason: "unavailable" };
      }
      const decision = corpusGateDecision(first.busy, overridden.has(chatId));
      if (decision === "settled") {
        // The user's choice lasts until nothing is busy. Documents added after that hold the
        // chat's turns again.
        overridden.delete(chatId);
        // Failed and held documents don't hold a turn, but the model must still hear of them, so
        // this is not plain SETTLED.
        return outcomeOf("settled", first);
      }
      const startedAt = now();
      // The start and the result carry the same id, which ties them together as one step.
      const step = { toolCallId: `wait-imports-${startedAt}`, toolName: "waitForImports" };
      const tellDone = ({ reason, skippedCount }: ImportGateOutcome) =>
        onUpdate({
          type: "tool-result",
          ...step,
          durationMs: now() - startedAt,
          result: corpusGateToolResult(reason, skippedCount),
        });
      onUpdate({ type: "tool-call-start", ...step, toolInput: { count: first.busy } });
      if (decision === "park") return park(chatId, matterId, first, stop, tellDone);
      const outcome = outcomeOf("proceed", first);
      tellDone(outcome);
      return outcome;
    },

    proceedWithImports(chatId: string): void {
      // Without a wait the choice is still kept, and the chat's next turn doesn't park.
      const wait = parked.get(chatId);
      if (wait) {
        wait.wantsToProceed = true;
        wait.wake();
      }
      overridden.add(chatId);
    },

    importOverrideActive: (chatId: string): boolean => overridden.has(chatId),
    isWaiting: (chatId: string): boolean => parked.has(chatId),

    cancel(chatId: string): void {
      const wait = parked.get(chatId);
      if (wait) cancelWait(wait);
    },

    clear(): void {
      // The entries stay in the map; each park() removes its own when it ends.
      for (const wait of parked.values()) cancelWait(wait);
      overridden.clear();
    },
  };
}

export function corpusGateDecision(busy: number, isOverridden: boolean): "settled" | "proceed" | "park" {
  if (busy === 0) return "settled";
  return isOverridden ? "proceed" : "park";
}

/**
 * Cancellation outranks a lost status, and a lost status outranks the user's choice. If the user
 * chose to go on but the last read shows nothing busy, nothing was skipped and the result is
 * "settled".
 */
function reasonOf(wait: ParkedWait, status: ImportStatus, isUnavailable: boolean): ImportGateOutcome["reason"] {
  if (wait.isCancelled) return "cancelled";
  if (isUnavailable) return "unavailable";
  return wait.wantsToProceed && status.busy > 0 ? "proceed" : "settled";
}

function outcomeOf(reason: ImportGateOutcome["reason"], status: ImportStatus): ImportGateOutcome {
  // A hosted server may be of an older version, which doesn't tell what waits for an OK.
  const { busy, busyDocs, failed, failedCount, held = [], heldCount = 0, truncated } = status;
  const skipped = reason === "settled" ? [] : busyDocs.map((document) => document.filename);
  const skippedCount = reason === "settled" ? 0 : busy;
  return { reason, skipped, skippedCount, failed, failedCount, held, heldCount, truncated };
}

export function corpusGateToolResult(reason: ImportGateOutcome["reason"], stillProcessing: number) {
  if (reason === "settled") return { ready: true };
  if (reason === "proceed") return { ready: false, stillProcessing, userOverride: true };
  return reason === "cancelled" ? { ready: false, cancelled: true } : { ready: false, statusUnavailable: true };
}

/** Stands before the user's message. The secret is that of the chat's fences. */
export function corpusGateReminder(outcome: ImportGateOutcome, sessionNonce: string): string | undefined {
  const { reason, skipped, skippedCount, failed, failedCount, held, heldCount, truncated } = outcome;
  const notes: string[] = [];
  if (reason === "unavailable") {
    notes.push(
      "The import status of this matter's documents COULD NOT BE CONFIRMED when this turn started (the app could not reach the document service). Some documents may still be ingesting and unreadable. No one chose to proceed on a partial corpus — this is an unknown, and it must be stated as one.",
    );
  }
  if (skippedCount > 0) {
    const why =
      reason === "proceed"
        ? "the user explicitly chose to start with what's ready"
        : "their import status could not be confirmed";
    notes.push(
      `${skippedCount} document(s) were STILL INGESTING when this turn started and are not readable yet (${why}).`,
    );
  }
  if (failedCount > 0) {
    notes.push(`${failedCount} document(s) FAILED ingestion and have no reliable extracted text.`);
  }
  if (heldCount > 0) {
    notes.push(
      `${heldCount} document(s) are long scans that were NOT READ: they wait for the user's OK on the Files page, and no search finds anything in them.`,
    );
  }
  if (notes.length === 0) return undefined;
  // Concerns names that the status itself left out, such as a count of 300 with 50 names. Names
  // cut by nameList are counted there.
  if (truncated || skippedCount > skipped.length || failedCount > failed.length || heldCount > held.length) {
    notes.push("These lists are capped — there are more documents in the same state than are named here.");
  }
  return `<system-reminder>
Corpus availability for this turn: ${notes.join(" ")} Treat these documents as UNREVIEWED. In any analysis or work product produced this turn, explicitly name them as not yet reviewed — never imply the full corpus was considered. Once the user has read this from you in this chat, say it again only where your answer rests on all documents.${fencedNames({ "Still ingesting": skipped, Failed: failed, "Waiting for an OK": held }, sessionNonce)}
</system-reminder>`;
}

/** Outsiders choose these names: standing in the reminder's own words, they would be read as the host's. */
function fencedNames(lists: Record<string, readonly string[]>, sessionNonce: string): string {
  const lines = Object.entries(lists).flatMap(([label, names]) =>
    names.length > 0 ? `${label}: ${nameList(names)}` : [],
  );
  if (lines.length === 0) return "";
  const fence = { toolName: "listFiles", guidance: FILE_NAMES_GUIDANCE, sessionNonce, fenceId: createFenceId() };
  return ` Their names:\n${fenceUntrustedContent(lines.join("\n"), fence)}`;
}

/** A name must neither close the reminder nor begin a line of its own. */
function nameList(names: readonly string[]): string {
  // With 15 names, 12 are shown and "(+3 more)" follows; with 12 or fewer this is zero or negative
  // and nothing is added.
  const more = names.length - MAX_NAMES;
  return names.slice(0, MAX_NAMES).map(sanitizePathSegment).join(", ") + (more > 0 ? ` (+${more} more)` : "");
}

function cancelWait(wait: ParkedWait): void {
  wait.isCancelled = true;
  wait.wake();
}

function pause(delayMs: number, wait: ParkedWait): Promise<void> {
  return new Promise((resolve) => {
    const timer = setTimeout(resolve, delayMs);
    // A wait has one `wake`, that of its latest pause, so two pauses of the same wait must not
    // overlap.
    wait.wake = () => {
      clearTimeout(timer);
      resolve();
    };
    // A decision made between two pauses, say during a read of the status, called a `wake` that
    // had nothing left to end. The flags catch it here.
    if (wait.isCancelled || wait.wantsToProceed) wait.wake();
  });
}
