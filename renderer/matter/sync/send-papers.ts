/** Carries a matter's generated files from this computer to the firm, each version once. */
import type { ConvexReactClient } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { Api } from "../../../bridge/channels";
import type { GeneratedFileEntry, SavedVersion, WorkspaceFileEvent } from "../../../bridge/records";
import { contentTypeFor, fileExtension } from "../../../shared/content-types";
import { errorDetail } from "../../../shared/error-detail";
import { createLimiter } from "../../../shared/limiter";
import { messageOf } from "../../../shared/reports";
import { textMirrorPath } from "../../../shared/text-mirror";
import { refusalCode } from "../../kit/errors";
import { reportCaught, reportError } from "../../kit/report";
import type { createSyncFailures } from "../../platform/sync-failures";
import { generatedRecord, storedFlags } from "./generated-record";
import {
  type CloudListing,
  type CloudVersion,
  planWorkProductReconcile,
  type ReconcileAction,
} from "./reconcile-papers";

const MAX_ATTEMPTS = 4;
const FIRST_PAUSE_MS = 500;
const UPLOADS_AT_ONCE = 4;
const EMPTY_MESSAGE =
  "Tolvo produced an empty document, so it was not saved. The previous version is still current — ask Tolvo to rebuild it.";
const LOCKED_MESSAGE = "Another program has this file open. It goes up once it can be read.";
const NOT_AT_THE_FIRM: SavedVersion = { hash: "", cloudUpdatedAt: 0 };
const DELETED_MESSAGE = "This paper was deleted from the matter, and changed on this computer since.";

export type SyncedFile = GeneratedFileEntry & {
  agentTurnRunning?: boolean;
  /** The firm got it then, and has it no more. */
  missingSince?: number;
};
type Step = "read" | "upload-url" | "put" | "save";
/** `left`: it could not be saved, or is not what was announced any more. */
type Outcome = "saved" | "known" | "left";

export type Surroundings = {
  matterId: Id<"projects">;
  client: Pick<ConvexReactClient, "action" | "mutation">;
  files: Pick<
    Api["workspace"],
    | "readVersion"
    | "sendVersion"
    | "exists"
    | "listGenerated"
    | "pullCloudFile"
    | "deleteFile"
    | "savedCopy"
    | "noteSending"
    | "noteSaved"
    | "forgetSaved"
  >;
  failures: Pick<ReturnType<typeof createSyncFailures>, "markSyncFailed" | "clearSyncFailure">;
  /** Several windows may show one matter and hear of the same file: only one of them works at each place. */
  alone: <T>(place: string, work: () => Promise<T>) => Promise<T>;
  isFirstReport: (key: string) => boolean;
  /** Hears of each version that is with the firm now. */
  onSaved: (file: SyncedFile) => void;
  /** Hears of papers that lie here and that two people changed at the same time, and where the other text is. */
  onChangedTwice: (path: string, otherPath: string) => void;
  /** Hears where a paper was saved whose copy here still has its old name. */
  onRenamed: (file: SyncedFile, path: string) => void;
  /** Hears under which name an outside guest's version of the firm's paper was saved. */
  onSavedAs: (file: SyncedFile, name: string) => void;
  pause?: (ms: number) => Promise<void>;
};

export function createWorkProductSync({
  matterId,
  client,
  files,
  failures,
  alone,
  isFirstReport,
  onSaved,
  onChangedTwice,
  onRenamed,
  onSavedAs,
  pause = (ms) => new Promise((done) => setTimeout(done, ms)),
}: Surroundings) {
  const running = new Map<string, Promise<void>>();
  /** The newest version of each file that came while an earlier one was on its way. */
  const waiting = new Map<string, SyncedFile>();
  /** Papers under new names that the firm does not know yet: what changes there waits until it does. */
  const moving = new Map<string, Promise<void>>();
  /** Papers that the firm is known to have since the matter was opened: its list may be older. */
  const renewed = new Set<string>();
  /** Papers whose copy here still has its old name. */
  const renamed = new Set<string>();
  /** Papers that can't be read while another program, such as Excel, has them open. */
  const locked = new Map<string, SyncedFile>();
  /** Which of the firm's versions each paper was compared with last; absent until the matter has been compared. */
  let compared: Map<string, number> | undefined;
  const inTurn = createLimiter(UPLOADS_AT_ONCE);
  const placeOf = (path: string) => `generated file ${matterId}:${path}`;
  const versionOf = ({ relativePath, fileSize, modified }: GeneratedFileEntry) =>
    [matterId, relativePath, fileSize, modified].join(":");

  function refuse(file: GeneratedFileEntry): boolean {
    const { relativePath, fileName, reviewFlags, byTurn } = file;
    // What a person has written is his to judge: it is saved with what the checks found.
    if (!byTurn) return false;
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
    const { relativePath, fileName, fileSize, hash } = file;
    // What changed under the checks is told of anew, perhaps already: it takes no newer version's turn.
    if (!contentTypeFor(fileName) || !fileSize || hash === "") return;
    const earlier = running.get(relativePath);
    if (earlier) {
      waiting.set(relativePath, file);
      return earlier;
    }
    const work = sendVersion(file).finally(() => {
      running.delete(relativePath);
      const next = waiting.get(relativePath);
      waiting.delete(relativePath);
      return next && upload(next);
    });
    running.set(relativePath, work);
    return work;
  }

  async function sendVersion(file: SyncedFile): Promise<void> {
    const { relativePath, reviewFlags, renamedFrom } = file;
    if (refuse(file)) return;
    const outcome = await inTurn(() => alone(placeOf(relativePath), () => attempt(file)));
    if (outcome === "left") return;
    renewed.add(relativePath);
    failures.clearSyncFailure(matterId, relativePath);
    // Nobody waits for it: the next version may be on its way.
    if (outcome === "known" && file.cloudUpdatedAt) void noteFindings(file, file.cloudUpdatedAt);
    // For a new name alone nobody is asked again what was answered.
    if (outcome === "saved" || !renamedFrom) onSaved(file);
    const format = reviewFlags?.courtFormat;
    if (outcome === "known" || !format || !isFirstReport(`${versionOf(file)}:court_format`)) return;
    const requirements = [...new Set(format.violations.map(({ requirement }) => requirement))].sort();
    reportCaught("work-product-court-format", requirements.join(","), {
      matterId,
      court: format.courtId,
      fixable: String(format.fixable.length),
      remaining: String(format.remaining.length),
    });
  }

  /** Where the file can't be saved after several tries, the user sees it and may try again. */
  async function attempt(file: SyncedFile): Promise<Outcome> {
    const { relativePath, fileName } = file;
    let step: Step = "read";
    let sending = "";
    /** Sent, and refused for good. */
    const refused = new Set<string>();
    for (let count = 1; ; count++) {
      try {
        step = "read";
        const { sizeBytes, hash, cloudUpdatedAt, base } = await files.readVersion(matterId, relativePath);
        locked.delete(relativePath);
        // Nobody has checked what lies there now: it is announced as well, and goes up if it passes.
        if (file.hash !== undefined && file.hash !== hash) {
          failures.clearSyncFailure(matterId, relativePath, file.hash);
          return "left";
        }
        if (cloudUpdatedAt !== undefined && cloudUpdatedAt !== file.missingSince) return "known";
        // Where only the answer was lost, also by a power cut, asking for the same again makes no second version.
        let storageKey = base?.sent?.find((sent) => sent.hash === hash && !refused.has(sent.storageKey))?.storageKey;
        if (!storageKey) {
          step = "upload-url";
          const ticket = await client.action(backend.storage.requestUploadUrl, {
            matterId,
            filename: fileName,
            contentType: contentTypeFor(fileName) ?? "",
            sizeBytes,
            kind: "generated",
          });
          step = "put";
          const { ok, status } = await files.sendVersion(
            matterId,
            relativePath,
            hash,
            ticket.uploadUrl,
            ticket.requiredHeaders,
          );
          if (!ok) throw new Error(`S3 PUT failed (${status})`);
          storageKey = ticket.storageKey;
          await files
            .noteSending(matterId, relativePath, { hash, storageKey })
            .catch((error) => reportError("work-product-saved-note", error, { matterId }));
        }
        step = "save";
        sending = storageKey;
        const madeFrom = {
          contentUpdatedAt: base?.cloudUpdatedAt ?? 0,
          sentKeys: base?.sent?.map((sent) => sent.storageKey) ?? [],
          contentHash: hash,
        };
        const record = generatedRecord(matterId, file, { storageKey, sizeBytes, base: madeFrom }, Date.now());
        const saved = await client.mutation(backend.documents.createGenerated, record);
        if (saved) await noteSaved(relativePath, { hash, cloudUpdatedAt: saved.contentUpdatedAt });
        // Somebody may have replaced it since, and his version is to come here.
        compared?.delete(relativePath);
        if (saved?.renamedTo) {
          renamed.add(saved.renamedTo);
          onRenamed(file, saved.renamedTo);
        }
        if (saved?.savedAs) onSavedAs(file, saved.savedAs);
        return "saved";
      } catch (error) {
        if (step === "save" && refusalCode(error)) refused.add(sending);
        // Removed or renamed meanwhile: there is nothing left to save.
        if (step === "read" && !(await files.exists(matterId, relativePath))) {
          locked.delete(relativePath);
          return "left";
        }
        if (locked.has(relativePath)) {
          locked.set(relativePath, file);
          return "left";
        }
        if (count < MAX_ATTEMPTS) {
          console.warn(`[sync] upload retry ${count}/${MAX_ATTEMPTS} for ${relativePath}:`, error);
          await pause(FIRST_PAUSE_MS * 2 ** (count - 1));
          continue;
        }
        console.error(`[sync] work-product upload FAILED for ${relativePath} after ${count} attempts:`, error);
        if (step === "read") locked.set(relativePath, file);
        const message = step === "read" ? LOCKED_MESSAGE : messageOf(error) || "upload failed";
        failures.markSyncFailed({ matterId, relativePath, fileName, message, failedAt: Date.now() }, file);
        // Names of files can name a client.
        const msg = errorDetail(error, [relativePath, fileName]);
        const ext = fileExtension(fileName) || "none";
        reportError("work-product-upload", error, { matterId, attempts: String(count), step, ext, msg });
        return "left";
      }
    }
  }

  /** The firm has this very version, but perhaps not what the checks say of it by now. */
  async function noteFindings({ relativePath, reviewFlags }: SyncedFile, contentUpdatedAt: number): Promise<void> {
    if (!reviewFlags) return;
    const found = { matterId, sourcePath: relativePath, reviewFlags: storedFlags(reviewFlags, Date.now()) };
    await client
      .mutation(backend.documents.noteFindings, { ...found, contentUpdatedAt })
      .catch((error) => reportError("work-product-findings", error, { matterId }));
  }

  /** What the firm has tells later, also after a crash, whether this computer's copy may be replaced or removed. */
  const noteSaved = (path: string, saved: SavedVersion) =>
    files
      .noteSaved(matterId, path, saved)
      .catch((error) => reportError("work-product-saved-note", error, { matterId }));
  const forgetSaved = (path: string) =>
    files.forgetSaved(matterId, path).catch((error) => {
      reportError("work-product-saved-note", error, { matterId });
      return undefined;
    });

  async function handleEvent(event: WorkspaceFileEvent): Promise<void> {
    if (event.matterId !== matterId) return;
    const { relativePath } = event;
    if (event.event === "unlink") return failures.clearSyncFailure(matterId, relativePath);
    if (event.renamedFrom) return move(event.renamedFrom, event);
    const earlier = moving.get(relativePath);
    if (earlier) await earlier;
    return upload(event);
  }

  function move(fromSourcePath: string, file: SyncedFile): Promise<void> {
    const { relativePath } = file;
    // It may have to go up as well: the firm has none under the old name, or another text.
    const moved = rename(fromSourcePath, file)
      .then(() => upload(file))
      .finally(() => {
        if (moving.get(relativePath) === moved) moving.delete(relativePath);
      });
    moving.set(relativePath, moved);
    return moved;
  }

  /** Gives the firm's paper its new name, and what is known of it as well. */
  async function rename(fromSourcePath: string, { relativePath, fileName }: GeneratedFileEntry): Promise<void> {
    // What is still under way under the old name would otherwise come after the new one, as a second document.
    await Promise.all([running.get(fromSourcePath), moving.get(fromSourcePath), moving.get(relativePath)]);
    // A version on its way to the new name would be taken for a stranger's as soon as the firm's paper stands there.
    const [first = "", second = ""] = [fromSourcePath, relativePath].map(placeOf).sort();
    const aloneAtBoth = (work: () => Promise<void>) => alone(first, () => alone(second, work));
    try {
      await aloneAtBoth(async () => {
        const saved = await forgetSaved(fromSourcePath);
        const names = { fromSourcePath, toSourcePath: relativePath, filename: fileName };
        const answer = await client.mutation(backend.documents.renameGenerated, { matterId, ...names });
        if (!answer.renamed) return;
        if (saved) await noteSaved(relativePath, saved);
        // What is written under the old name from now on is another paper.
        await noteSaved(fromSourcePath, NOT_AT_THE_FIRM);
      });
    } catch (error) {
      reportError("work-product-rename", error, { matterId });
    }
    failures.clearSyncFailure(matterId, fromSourcePath);
  }

  const atPlace = (path: string, work: () => Promise<void>) => inTurn(() => alone(placeOf(path), work));
  const reportPull = (error: unknown) => reportError("work-product-reconcile-pull", error, { matterId });

  async function pull(path: string, documentId: Id<"documents">, cloudUpdatedAt: number, replaced?: string) {
    const { downloadUrl } = await client.action(backend.storage.requestDownloadUrl, { documentId });
    const pulled = await files.pullCloudFile(matterId, path, downloadUrl, replaced);
    // Somebody works on it here: it comes later.
    if (!pulled) return void compared?.delete(path);
    await noteSaved(path, { hash: pulled.hash, cloudUpdatedAt });
    console.log(`[sync] "${path}" replaced with the cloud's newer version (${pulled.bytes} bytes)`);
  }

  /** Where the copy here is one that the firm has had, the newer one takes its place. */
  async function bringNewer({ sourcePath: path, documentId, contentUpdatedAt }: CloudVersion): Promise<void> {
    if (!compared || compared.get(path) === contentUpdatedAt) return;
    compared.set(path, contentUpdatedAt);
    await atPlace(path, async () => {
      const here = await files.savedCopy(matterId, path);
      if (here && here.cloudUpdatedAt < contentUpdatedAt) await pull(path, documentId, contentUpdatedAt, here.hash);
    }).catch((error) => {
      compared?.delete(path);
      reportPull(error);
    });
  }

  /** Everybody who has the paper here has to know of the other text, also whoever was away when it came. */
  async function tellOfOther({ besides, sourcePath }: CloudVersion): Promise<void> {
    if (!besides || !(renamed.has(besides) || (await files.exists(matterId, besides)))) return;
    if (isFirstReport(`${matterId}:${sourcePath}:besides`)) onChangedTwice(besides, sourcePath);
  }

  async function perform(action: ReconcileAction): Promise<void> {
    const { kind, file } = action;
    const { relativePath, fileName, hash } = file;
    if (renewed.has(relativePath)) return upload(file);
    if (kind === "findings") return noteFindings(file, file.cloudUpdatedAt ?? 0);
    if (kind === "upload" && file.renamedFrom) return move(file.renamedFrom, file);
    if (kind === "upload") return upload({ ...file, missingSince: file.cloudUpdatedAt });
    if (kind === "pullCloud") {
      const { documentId, cloudUpdatedAt } = action;
      return atPlace(relativePath, () => pull(relativePath, documentId, cloudUpdatedAt, hash)).catch(reportPull);
    }
    if (kind === "deleteLocal") {
      return atPlace(relativePath, async () => {
        await files.deleteFile(matterId, relativePath, hash);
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
    /** For as long as the matter is open, with what the firm has now. */
    async follow(live: readonly CloudVersion[]): Promise<void> {
      await Promise.all([...live.map(bringNewer), ...live.map(tellOfOther), ...[...locked.values()].map(upload)]);
    },
    /** Once for each opening of the matter: files may have been written while no window was there to hear of them. */
    async reconcile(cloud: CloudListing): Promise<void> {
      compared = new Map(cloud.live.map((row) => [row.sourcePath, row.contentUpdatedAt]));
      try {
        await Promise.all(planWorkProductReconcile(await files.listGenerated(matterId), cloud).map(perform));
      } catch (error) {
        console.warn("[sync] reconciliation listing failed:", error);
        reportError("work-product-reconcile", error, { matterId });
      }
    },
  };
}
