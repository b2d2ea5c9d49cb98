/** Carries a matter's generated files from this computer to the firm, each version once. */
import type { ConvexReactClient } from "convex/react";
import { api as backend } from "../../../backend/_generated/api";
import type { Api } from "../../../bridge/channels";
import type { GeneratedFileEntry, SavedVersion, WorkspaceFileEvent } from "../../../bridge/records";
import { contentTypeFor } from "../../../shared/content-types";
import { textMirrorPath } from "../../../shared/documents/text-mirror";
import { createLimiter } from "../../../shared/limiter";
import { oversizeReasonFor } from "../../../shared/upload-rules";
import { reportCaught, reportError } from "../../kit/report";
import { createPaperFetcher, type Fetching } from "./fetch-newer-papers";
import { storedFlags } from "./generated-record";
import {
  type CloudListing,
  type CloudVersion,
  planWorkProductReconcile,
  type ReconcileAction,
} from "./reconcile-papers";
import { createSavedCopies } from "./saved-copies";
import { createVersionSender, type Sending, type SyncedFile } from "./send-version";

const UPLOADS_AT_ONCE = 4;
const EMPTY_MESSAGE =
  "Tolvo produced an empty document, so it was not saved. The previous version is still current — ask Tolvo to rebuild it.";
const NOT_AT_THE_FIRM: SavedVersion = { hash: "", cloudUpdatedAt: 0 };
const DELETED_MESSAGE = "This paper was deleted from the matter, and changed on this computer since.";

export type Surroundings = Sending &
  Fetching & {
    client: Pick<ConvexReactClient, "query">;
    files: Pick<Api["workspace"], "exists" | "listGenerated" | "deleteFile" | "noteSaved" | "forgetSaved">;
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
  };

export function createWorkProductSync(surroundings: Surroundings) {
  const { matterId, client, files, failures, alone } = surroundings;
  const { isFirstReport, onSaved, onChangedTwice, onRenamed, onSavedAs } = surroundings;
  const running = new Map<string, Promise<void>>();
  /** The newest version of each file that came while an earlier one was on its way. */
  const waiting = new Map<string, SyncedFile>();
  /** Papers under new names that the firm does not know yet: what changes there waits until it does. */
  const moving = new Map<string, Promise<void>>();
  /** Papers that the firm is known to have since the matter was opened: its list may be older. */
  const renewed = new Set<string>();
  /** Papers whose copy here still has its old name. */
  const renamed = new Set<string>();
  /** Papers that have come from the firm, and are still to be checked here. */
  const fetched = new Set<string>();
  let isChecking = false;
  const inTurn = createLimiter(UPLOADS_AT_ONCE);
  const placeOf = (path: string) => `generated file ${matterId}:${path}`;
  const atPlace = <T>(path: string, work: () => Promise<T>) => inTurn(() => alone(placeOf(path), work));
  const copies = createSavedCopies(surroundings);
  const newer = createPaperFetcher(surroundings, copies, atPlace, (path) => {
    fetched.add(path);
    void checkFetched();
  });
  const sender = createVersionSender(surroundings, copies, (file, recorded) => {
    // Somebody may have replaced it since, and his version is to come here.
    newer.compareAgain(file.relativePath);
    if (recorded?.renamedTo) {
      renamed.add(recorded.renamedTo);
      onRenamed(file, recorded.renamedTo);
    }
    if (recorded?.savedAs) onSavedAs(file, recorded.savedAs);
  });
  const versionOf = ({ relativePath, fileSize, modified }: GeneratedFileEntry) =>
    [matterId, relativePath, fileSize, modified].join(":");

  function refuse(file: GeneratedFileEntry): boolean {
    const { relativePath, fileName, fileSize, reviewFlags, byTurn } = file;
    const fail = (message: string, mark?: { emptyBody: true } | { brokenRender: true }) =>
      failures.markSyncFailed({ matterId, relativePath, fileName, message, failedAt: Date.now(), ...mark }, file);
    const tooLarge = oversizeReasonFor(fileName, fileSize);
    if (tooLarge) {
      fail(tooLarge);
      return true;
    }
    // What a person has written is his to judge: it is saved with what the checks found.
    if (!byTurn) return false;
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
    const outcome = await atPlace(relativePath, () => sender.send(file));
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

  /** The firm has this very version, but perhaps not what the checks say of it by now. */
  async function noteFindings({ relativePath, reviewFlags }: SyncedFile, contentUpdatedAt: number): Promise<void> {
    if (!reviewFlags) return;
    const found = { matterId, sourcePath: relativePath, reviewFlags: storedFlags(reviewFlags, Date.now()) };
    await client
      .mutation(backend.documents.noteFindings, { ...found, contentUpdatedAt })
      .catch((error) => reportError("work-product-findings", error, { matterId }));
  }

  /** Somebody may have changed them in Word, where nothing checks them. Those that come meanwhile are next, together. */
  async function checkFetched(): Promise<void> {
    if (isChecking) return;
    isChecking = true;
    while (fetched.size > 0) {
      const paths = new Set(fetched);
      fetched.clear();
      await checkPapers(paths).catch((error) => reportError("work-product-findings", error, { matterId }));
    }
    isChecking = false;
  }

  async function checkPapers(paths: ReadonlySet<string>): Promise<void> {
    const { live } = await client.query(backend.documents.listGeneratedForReconcile, { matterId });
    const unsettled = live.filter(({ sourcePath, isUnsettled }) => isUnsettled && paths.has(sourcePath));
    if (unsettled.length === 0) return;
    const here = new Map((await files.listGenerated(matterId)).map((file) => [file.relativePath, file]));
    for (const { sourcePath } of unsettled) {
      const file = here.get(sourcePath);
      if (file?.cloudUpdatedAt) await noteFindings(file, file.cloudUpdatedAt);
    }
  }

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
        const saved = await copies.forget(fromSourcePath);
        const names = { fromSourcePath, toSourcePath: relativePath, filename: fileName };
        const answer = await client.mutation(backend.documents.renameGenerated, { matterId, ...names });
        if (!answer.renamed) return;
        if (saved) await copies.note(relativePath, saved);
        // What is written under the old name from now on is another paper.
        await copies.note(fromSourcePath, NOT_AT_THE_FIRM);
      });
    } catch (error) {
      reportError("work-product-rename", error, { matterId });
    }
    failures.clearSyncFailure(matterId, fromSourcePath);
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
      const { documentId, cloudUpdatedAt: contentUpdatedAt } = action;
      return newer.fetch(relativePath, { documentId, contentUpdatedAt }, hash);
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
      await Promise.all([...live.map(newer.fetchIfNewer), ...live.map(tellOfOther), ...sender.locked().map(upload)]);
    },
    /**
     * Once for each opening of the matter: files may have been written while no window was there to hear of them.
     * `local`: what lay here before the firm was asked, where other windows may save papers meanwhile.
     */
    async reconcile(cloud: CloudListing, local?: readonly GeneratedFileEntry[]): Promise<void> {
      newer.begin(cloud.live);
      try {
        await Promise.all(planWorkProductReconcile(local ?? (await files.listGenerated(matterId)), cloud).map(perform));
      } catch (error) {
        console.warn("[sync] reconciliation listing failed:", error);
        reportError("work-product-reconcile", error, { matterId });
      }
    },
  };
}
