/** Carries a matter's generated files from this computer to the firm, each version once. */
import type { ConvexReactClient } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Api } from "../../../bridge/channels";
import type { FileVersion, GeneratedFileEntry, WorkspaceFileEvent } from "../../../bridge/records";
import { contentTypeFor, fileExtension } from "../../../shared/content-types";
import { errorDetail } from "../../../shared/error-detail";
import { createLimiter } from "../../../shared/limit";
import { textMirrorPath } from "../../../shared/text-mirror";
import { reportCaught, reportError } from "../../frame/session/report";
import { generatedRecord } from "./generated-record";
import { type CloudListing, planWorkProductReconcile, type ReconcileAction } from "./reconcile";
import type { createSyncFailures } from "./sync-failures";
import type { Outcome, UploadClaims } from "./upload-claims";

const MAX_ATTEMPTS = 4;
const FIRST_PAUSE_MS = 500;
/** Each holds a whole file in memory. */
const UPLOADS_AT_ONCE = 4;
const EMPTY_MESSAGE =
  "Tolvo produced an empty document, so it was not saved. The previous version is still current — ask Tolvo to rebuild it.";
const DELETED_MESSAGE = "This paper was deleted from the matter, and changed on this computer since.";

export type SyncedFile = GeneratedFileEntry & { agentTurnRunning?: boolean };
type Step = "read" | "upload-url" | "put" | "save";

export type Surroundings = {
  matterId: Id<"projects">;
  client: Pick<ConvexReactClient, "action" | "mutation">;
  files: Pick<
    Api["workspace"],
    "readFileBase64" | "stat" | "exists" | "listGenerated" | "pullCloudFile" | "deleteFile" | "noteSaved"
  >;
  put: Api["file"]["put"];
  failures: Pick<ReturnType<typeof createSyncFailures>, "markSyncFailed" | "clearSyncFailure">;
  claims: UploadClaims;
  isFirstReport: (key: string) => boolean;
  /** Hears of each version that is with the firm now. */
  onSaved: (file: SyncedFile) => void;
  pause?: (ms: number) => Promise<void>;
};

export function createWorkProductSync({
  matterId,
  client,
  files,
  put,
  failures,
  claims,
  isFirstReport,
  onSaved,
  pause = (ms) => new Promise((done) => setTimeout(done, ms)),
}: Surroundings) {
  /** The version of each file that the firm got last: an earlier one that somebody brings back has to go again. */
  const sent = new Map<string, string>();
  /** How often each version has gone: when it comes back, the windows settle anew which of them carries it. */
  const turns = new Map<string, number>();
  const running = new Map<string, Promise<void>>();
  /** The newest version of each file that came while an earlier one was on its way. */
  const waiting = new Map<string, SyncedFile>();
  /** Papers under new names that the firm does not know yet: what changes there waits until it does. */
  const moving = new Map<string, Promise<boolean>>();
  const inTurn = createLimiter(UPLOADS_AT_ONCE);
  const versionOf = ({ relativePath, fileSize, modified }: GeneratedFileEntry) =>
    [matterId, relativePath, fileSize, modified].join(":");

  const isSent = (file: GeneratedFileEntry) => sent.get(file.relativePath) === versionOf(file);

  function refuse(file: GeneratedFileEntry): boolean {
    const { relativePath, fileName, reviewFlags } = file;
    const fail = (message: string, mark: { emptyBody: true } | { brokenRender: true }) =>
      failures.markSyncFailed({ matterId, relativePath, fileName, message, failedAt: Date.now(), ...mark }, file);
    const reportOnce = (area: string, reason: string, key: string) => {
      if (isFirstReport(`${versionOf(file)}:${key}`)) reportCaught(area, reason, { matterId });
    };
    if (reviewFlags?.emptyBody) {
      fail(EMPTY_MESSAGE, { emptyBody: true });
      reportOnce("work-product-empty-body", "refused", "empty");
      return true;
    }
    const { code, detail, rules } = reviewFlags?.renderDefect ?? {};
    if (!code || !detail) return false;
    fail(detail, { brokenRender: true });
    reportOnce("work-product-broken-render", rules ? `${code}:${rules.join("+")}` : code, code);
    return true;
  }

  async function upload(file: SyncedFile): Promise<void> {
    const { relativePath, fileName, fileSize } = file;
    if (!contentTypeFor(fileName) || !fileSize || refuse(file)) return;
    const earlier = running.get(relativePath);
    if (earlier) {
      waiting.set(relativePath, file);
      return earlier;
    }
    if (isSent(file)) return;
    const work = sendVersions(file).finally(() => running.delete(relativePath));
    running.set(relativePath, work);
    return work;
  }

  async function sendVersions(first: SyncedFile): Promise<void> {
    for (let file: SyncedFile | undefined = first; file; ) {
      const current: SyncedFile = file;
      if (!isSent(current)) await inTurn(() => sendVersion(current));
      file = waiting.get(first.relativePath);
      waiting.delete(first.relativePath);
    }
  }

  async function inOneWindow(file: GeneratedFileEntry, work: () => Promise<boolean>): Promise<Outcome> {
    const version = versionOf(file);
    const turn = turns.get(version) ?? 0;
    const outcome = await claims.once(`${version}:${turn}`, `${matterId}:${file.relativePath}`, work);
    if (outcome !== "failed") turns.set(version, turn + 1);
    return outcome;
  }

  async function sendVersion(file: SyncedFile): Promise<void> {
    const { relativePath, reviewFlags } = file;
    const version = versionOf(file);
    const outcome = await inOneWindow(file, () => attempt(file));
    if (outcome === "failed") return;
    if (outcome === "elsewhere") sent.set(relativePath, version);
    failures.clearSyncFailure(matterId, relativePath);
    onSaved(file);
    const format = reviewFlags?.courtFormat;
    if (outcome === "elsewhere" || !format || !isFirstReport(`${version}:court_format`)) return;
    const requirements = [...new Set(format.violations.map(({ requirement }) => requirement))].sort();
    reportCaught("work-product-court-format", requirements.join(","), {
      ...{ matterId, court: format.courtId },
      ...{ fixable: String(format.fixable.length), remaining: String(format.remaining.length) },
    });
  }

  /** False when the file could not be saved after several tries; the user then sees it and may try again. */
  async function attempt(file: GeneratedFileEntry): Promise<boolean> {
    const { relativePath, fileName } = file;
    let step: Step = "read";
    let stored: { content: string; storageKey: string } | undefined;
    for (let count = 1; ; count++) {
      try {
        step = "read";
        const content = await files.readFileBase64(matterId, relativePath);
        // The file may have changed since it was announced.
        const sizeBytes = base64Bytes(content);
        const { modified } = await files.stat(matterId, relativePath);
        const isRead = sizeBytes === file.fileSize && modified === file.modified;
        // Where only the answer was lost, asking for the same again makes no second version.
        if (stored?.content !== content) {
          step = "upload-url";
          const ticket = await client.action(backend.storage.requestUploadUrl, {
            ...{ matterId, filename: fileName, contentType: contentTypeFor(fileName) ?? "", sizeBytes },
            kind: "generated",
          });
          step = "put";
          const { ok, status } = await put(ticket.uploadUrl, ticket.requiredHeaders, content);
          if (!ok) throw new Error(`S3 PUT failed (${status})`);
          stored = { content, storageKey: ticket.storageKey };
        }
        step = "save";
        const { storageKey } = stored;
        sent.delete(relativePath);
        const record = generatedRecord(matterId, file, { storageKey, sizeBytes }, Date.now());
        const saved = await client.mutation(backend.documents.createGenerated, record);
        if (isRead) sent.set(relativePath, versionOf(file));
        if (isRead && saved) await noteSaved(file, saved.contentUpdatedAt);
        return true;
      } catch (error) {
        // Removed or renamed meanwhile: there is nothing left to save.
        if (step === "read" && !(await files.exists(matterId, relativePath))) return false;
        if (count < MAX_ATTEMPTS) {
          console.warn(`[sync] upload retry ${count}/${MAX_ATTEMPTS} for ${relativePath}:`, error);
          await pause(FIRST_PAUSE_MS * 2 ** (count - 1));
          continue;
        }
        console.error(`[sync] work-product upload FAILED for ${relativePath} after ${count} attempts:`, error);
        const message = (error instanceof Error ? error.message : String(error)) || "upload failed";
        failures.markSyncFailed({ matterId, relativePath, fileName, message, failedAt: Date.now() }, file);
        // Names of files can name a client.
        const msg = errorDetail(error, [relativePath, fileName]);
        const ext = fileExtension(fileName) || "none";
        reportError("work-product-upload", error, { matterId, attempts: String(count), step, ext, msg });
        return false;
      }
    }
  }

  /** The firm's times tell later, also after a crash, whether this computer's copy is one that the firm has. */
  async function noteSaved(file: FileVersion & { relativePath: string }, cloudUpdatedAt: number): Promise<void> {
    const { relativePath, fileSize, modified } = file;
    await files
      .noteSaved(matterId, relativePath, { fileSize, modified }, cloudUpdatedAt)
      .catch((error) => reportError("work-product-saved-note", error, { matterId }));
  }

  async function handleEvent(event: WorkspaceFileEvent): Promise<void> {
    if (event.matterId !== matterId) return;
    const { relativePath } = event;
    if (event.event === "unlink") return failures.clearSyncFailure(matterId, relativePath);
    const { renamedFrom } = event;
    if (renamedFrom) {
      const move = follow(renamedFrom, event).finally(() => moving.delete(relativePath));
      moving.set(relativePath, move);
      if (await move) return;
    } else if (moving.has(relativePath)) await moving.get(relativePath);
    await upload(event);
  }

  /** Whether the firm has the paper under its new name now. */
  async function follow(renamedFrom: string, event: SyncedFile): Promise<boolean> {
    const { relativePath } = event;
    // What is still under way under the old name would otherwise come after the new one, as a second document.
    await Promise.all([running.get(renamedFrom), moving.get(renamedFrom)]);
    const outcome = await inOneWindow(event, () => rename(renamedFrom, event));
    failures.clearSyncFailure(matterId, renamedFrom);
    if (outcome === "failed") return false;
    sent.delete(renamedFrom);
    sent.set(relativePath, versionOf(event));
    return true;
  }

  /** False when the paper has to go up as well: the firm has none under the old name, or an older text of it. */
  async function rename(fromSourcePath: string, file: GeneratedFileEntry): Promise<boolean> {
    const { relativePath, fileName, cloudUpdatedAt } = file;
    try {
      const names = { fromSourcePath, toSourcePath: relativePath, filename: fileName };
      const { renamed } = await client.mutation(backend.documents.renameGenerated, { matterId, ...names });
      if (!renamed || cloudUpdatedAt === undefined) return false;
      await noteSaved(file, cloudUpdatedAt);
      return true;
    } catch (error) {
      reportError("work-product-rename", error, { matterId });
      return false;
    }
  }

  async function perform(action: ReconcileAction): Promise<void> {
    const { kind, file } = action;
    const { relativePath, fileName, fileSize, modified } = file;
    const version = { fileSize, modified };
    if (kind === "upload") return upload(file);
    if (kind === "pullCloud") {
      const { documentId, cloudUpdatedAt } = action;
      return inTurn(async () => {
        const { downloadUrl } = await client.action(backend.storage.requestDownloadUrl, { documentId });
        const pulled = await files.pullCloudFile(matterId, relativePath, downloadUrl, version);
        await noteSaved({ relativePath, fileSize: pulled.bytes, modified: pulled.modified }, cloudUpdatedAt);
        console.log(`[sync] "${relativePath}" replaced with the cloud's newer version (${pulled.bytes} bytes)`);
      }).catch((error) => reportError("work-product-reconcile-pull", error, { matterId }));
    }
    if (kind === "deleteLocal") {
      return inTurn(async () => {
        await files.deleteFile(matterId, relativePath, version);
        await files.deleteFile(matterId, textMirrorPath(relativePath));
      }).catch((error) => reportError("work-product-reconcile-delete", error, { matterId }));
    }
    console.warn(
      `[sync] work product "${relativePath}" was deleted in the cloud but changed locally afterwards — left on disk, not re-uploaded`,
    );
    failures.markSyncFailed({ matterId, relativePath, fileName, message: DELETED_MESSAGE, failedAt: Date.now() }, file);
    reportCaught("work-product-reconcile-conflict", "local-newer-than-delete", { matterId });
  }

  return {
    upload,
    handleEvent,
    /** Once for each opening of the matter: files may have been written while no window was there to hear of them. */
    async reconcile(cloud: CloudListing): Promise<void> {
      try {
        await Promise.all(planWorkProductReconcile(await files.listGenerated(matterId), cloud).map(perform));
      } catch (error) {
        console.warn("[sync] reconciliation listing failed:", error);
        reportError("work-product-reconcile", error, { matterId });
      }
    },
  };
}

const base64Bytes = (text: string) => (text.length / 4) * 3 - (text.endsWith("==") ? 2 : text.endsWith("=") ? 1 : 0);
