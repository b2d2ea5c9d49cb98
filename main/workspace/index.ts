/** The desktop process's workspaces: where they lie, what is fetched into them, and what the assistant leaves there. */
import { statSync } from "node:fs";
import { join } from "node:path";
import { app } from "electron";
import { channels } from "../../bridge/channels";
import { currentSessionOwner } from "../account";
import { downloadAllowed, uploadBytes, uploadFile } from "../files/allowed-transfers";
import { deleteCitationCache } from "../legal/citation-check/verdict-files";
import { courtFormatStore } from "../legal/court/kept-court-formats";
import { createDeliverableChecks } from "../legal/paper-checks";
import { reportSourceHealth } from "../legal/paper-checks/source-alerts";
import { citationDeps, citationReports } from "../legal/sources";
import { sendToAll } from "../shell/channels";
import { reportCaught, reportError } from "../shell/report";
import { documentBackend, findPaper, listJoined } from "./document-list";
import { createMatterDocuments } from "./fetch-documents";
import { deliveryChecks } from "./generated/delivery-checks";
import { createDeliveryGate } from "./generated/delivery-gate";
import { createPaperFetcher } from "./generated/fetch-paper";
import { createFileRecords, listDeskFiles } from "./generated/file-records";
import { createFirmCopies } from "./generated/firm-copies";
import { createHostWrites } from "./generated/host-writes";
import { createLateTexts } from "./generated/late-texts";
import { createPaperWriters } from "./generated/paper-writers";
import { createLinkRemover, createUnlistedFinish, removeOutsideLinks } from "./generated/take-out-outside-links";
import { createTurnCounts } from "./generated/turn-counts";
import { createGeneratedWatcher } from "./generated/watcher";
import { createMirrorBudget } from "./mirror/disk-budget";
import { createMirrorUpkeep } from "./mirror/keep-folder-in-step";
import { createLeaveUnjoined } from "./mirror/leave-unjoined";
import { createMatterTexts } from "./mirror/missing-texts";
import { createOriginals } from "./mirror/originals-of-changed-copies";
import { createMatterPeople } from "./mirror/people-of-this-computer";
import { createSidecarDrain } from "./recordings/make-speech-files";
import { sidecarBackend } from "./recordings/recordings-queue";
import { createWorkspaceRoots, deskOwnerKey, NoDeskOwnerError } from "./roots";
import { createKeyedJsonStore } from "./stores/keyed-json";
import { createTurnFollower } from "./turns/follow-turn";
import { createDocTypes } from "./turns/made-by-skill";
import { createOpenTurns } from "./turns/open-turns";
import { createTurnProvenance } from "./turns/written-by-chat";
import { createDeskAttribution } from "./turns/written-by-desk-chat";

/** Made at the first use: the user-data folder is settled only after this module has loaded. */
let made: ReturnType<typeof make> | undefined;
/**
 * Every caller shares one set of stores, counts and watchers. A second set would not know which
 * turns are running or which files were written through the first.
 */
export const workspaces = () => {
  made ??= make();
  return made;
};

/**
 * Order matters here, because most parts take earlier ones directly. Where two need each other,
 * the earlier gets an arrow function that looks the later one up when called. Such a function must
 * not run before this one has got past the later declaration, or it throws a ReferenceError.
 */
function make() {
  // Asked anew at each call, so that a change of account is followed without making the workspaces
  // again.
  const currentUserId = () => currentSessionOwner()?.userId;
  const roots = createWorkspaceRoots({ userData: app.getPath("userData"), currentUserId, reportCaught });
  const matterRoot = roots.matterWorkspaceRoot;
  const snapshot = (matterId: string) => roots.snapshotGenerated(matterRoot(matterId));
  // Each store gets its own folder under the common store root. The cast in "empty" hides from the
  // type checker that a new record has no fields, so whoever reads a store must cope with missing
  // ones. It returns a new object at each call, so that no two records share one.
  const openStore = <Value extends object>(folder: string, area: string) =>
    createKeyedJsonStore<Value>({
      dir: () => join(roots.store, folder),
      empty: () => ({}) as Value,
      area,
      reportCaught,
    });

  // Made ahead of the upkeep below, which takes its functions directly and not through a later
  // lookup.
  const budget = createMirrorBudget({
    folder: join(roots.store, "matters"),
    matterRoot,
    deleteCitationCache,
    reportCaught,
  });
  const documents = createMatterDocuments({
    backend: documentBackend,
    stream: (url, path, verifyDest, modified) => downloadAllowed(url, path, { verifyDest, modified }),
    roots,
    // The access is noted before the budget is enforced, so that what was just fetched counts as
    // recently used. Enforcing is not awaited: a fetch does not wait for the tidying of the disk.
    onFetched: (...fetched) => {
      budget.recordAccess(...fetched);
      void budget.enforce();
    },
    reportCaught,
    reportError,
  });
  // Its own onFetched only notes the access; unlike the hook above, it does not start enforcing
  // the budget.
  const upkeep = createMirrorUpkeep({
    documents,
    matterRoot,
    reportCaught,
    readFetches: budget.readFetches,
    onFetched: budget.recordAccess,
  });
  const { catalogs } = documents;
  // The named entries come after the spread and so win over anything of the same name in the
  // upkeep.
  const leaveUnjoined = createLeaveUnjoined({ ...upkeep, catalogs, listJoined, matterRoot, reportCaught });

  const findOriginals = createOriginals({ documents, matterRoot });
  const textsOf = createMatterTexts({ documents, matterRoot, reportError });
  const people = createMatterPeople(openStore("matter-people", "matter-people-store"), currentUserId);
  const docTypes = createDocTypes({ store: openStore("doc-types", "doctype-store"), snapshot, reportError });
  const paperWriters = createPaperWriters();
  // Paths go in and out relative to the matter's folder; the hooks below turn them into absolute
  // ones where the other side needs that.
  const turns = createTurnProvenance({
    store: openStore("matter-provenance", "turn-provenance-store"),
    snapshot,
    signatureOf: roots.signatureOf,
    documentsByPath: documents.sourceDocIdByRelPath,
    writerOf: (matterId, path) => paperWriters.chatOf(matterRoot(matterId), join(matterRoot(matterId), path)),
    // The arrow is needed: finishUnlisted is declared further down and itself needs these turns,
    // so handing it over directly would throw while this object is being made.
    finish: (matterId, path) => finishUnlisted(matterId, path),
    reportError,
  });
  const openTurns = createOpenTurns({ store: openStore("open-turns", "open-turns-store"), reportError });
  // Two ways for a file to count as a turn's work: the turns have it on record, or it was last
  // changed at a time that openTurns ascribes to a turn that was cut short. The record is asked
  // first, which spares the look at the disk.
  const isTurnsWork = async (matterId: string, path: string): Promise<boolean> => {
    if (await turns.isTurnsWork(matterId, path)) return true;
    // A file that is gone gives undefined and so the answer false; other failures of the disk,
    // such as a denied access, still throw.
    const file = statSync(join(matterRoot(matterId), path), { throwIfNoEntry: false });
    return file !== undefined && openTurns.wasCutShort(matterId, file.mtimeMs);
  };
  // The counterpart of the turns above for work outside a matter: everything is keyed by
  // organization and lies in the personal workspace.
  const desk = createDeskAttribution({
    store: openStore("desk-chats", "desk-attribution-store"),
    snapshot: (organizationId) => roots.snapshotGenerated(roots.personalWorkspaceRoot(organizationId)),
    ownerKey: (organizationId) => deskOwnerKey(currentSessionOwner()?.userId ?? "", organizationId),
    // Calls the removal directly with no known ids, while files of a matter go through removeLinks
    // and its paperWriters.mend.
    finish: (organizationId, path) =>
      removeOutsideLinks(join(roots.personalWorkspaceRoot(organizationId), path), { reportCaught, ids: {} }),
    reportError,
  });

  // One count serves the saved copies, the file records and the watcher, so that all three agree
  // on whether a turn is running.
  const runningTurns = createTurnCounts((matterId) => sendToAll(channels.workspace.onTurnSettled, { matterId }));
  // The saved copies, the link remover and the watcher must get this same object: what one of them
  // notes in it would be unknown to the others if each had its own.
  const hostWrites = createHostWrites();
  const firmCopies = createFirmCopies({
    store: openStore("saved-versions", "saved-versions-store"),
    roots,
    hostWrites,
    isTurnRunning: runningTurns.isRunning,
    paperWriters,
    download: downloadAllowed,
    uploadBytes,
    uploadFile,
  });
  const { downloadUrl } = documentBackend;
  const fetchPaper = createPaperFetcher({ findPaper, downloadUrl, firmCopies, reportCaught });
  // A function and not a list, so that formats kept later are seen without making the checks
  // again.
  const courtFormats = () => courtFormatStore().all();
  const checks = createDeliverableChecks({
    matterRoot,
    courtFormats,
    resolveInWorkspace: roots.resolveInWorkspace,
    turnSiblingsOf: turns.turnSiblingsOf,
  });
  // Closes a circle: the watcher needs the gate, the gate needs these late texts, and these need
  // the watcher to check a file again. The arrow reads "watcher" only when a recheck is due, by
  // which time it exists.
  const lateTexts = createLateTexts({ textsOf, recheck: (matterId, paths) => watcher.recheck(matterId, paths) });
  const gate = createDeliveryGate({
    checks: deliveryChecks(checks, {
      // Built for each matter on demand. The hook for source health comes after the spread, so
      // that it replaces one that citationDeps may bring, and marks its tallies as coming from the
      // gate.
      citationDeps: (matterId) => ({
        ...citationDeps(matterId),
        onSourceHealth: (tally) => reportSourceHealth(tally, "delivery-gate"),
      }),
      publishCiteChecks: citationReports.publishCorpusCiteChecks,
      courtFormats,
      findUnread: lateTexts.findUnread,
    }),
    onWaiting: lateTexts.waitFor,
    matterRoot,
    reportError,
  });
  const takeOutLinks = createLinkRemover({ beginCompletion: turns.beginCompletion, hostWrites, reportCaught });
  // Link removal rewrites a paper, so it runs inside paperWriters.mend under the paper's absolute
  // path. Both the file records and finishUnlisted take this wrapped form; use it rather than
  // takeOutLinks in new code as well.
  const removeLinks: typeof takeOutLinks = (matterId, path, absPath) =>
    paperWriters.mend(absPath, () => takeOutLinks(matterId, path, absPath));
  const finishUnlisted = createUnlistedFinish(removeLinks, matterRoot);
  const generated = createFileRecords({
    matterRoot,
    gate,
    reportCaught,
    docTypeFor: docTypes.docTypeFor,
    provenanceFor: turns.provenanceFor,
    isTurnsWork,
    isTurnRunning: runningTurns.isRunning,
    savedAt: firmCopies.savedAt,
    formerPath: firmCopies.formerPath,
    removeOutsideLinks: removeLinks,
  });
  // Works on the same records and the same gate as the file list, so that an event sent to the
  // windows and a listing asked for by them rest on one state.
  const watcher = createGeneratedWatcher({
    matterRoot,
    records: generated,
    gate,
    hostWrites,
    reportCaught,
    isTurnRunning: runningTurns.isRunning,
    onUnwatched: lateTexts.forget,
    // Both records about a vanished file are dropped, so that they do not outlive it. Neither is
    // awaited, so the watcher goes on at once.
    onGone: (matterId, path) => {
      void docTypes.forget(matterId, path);
      void turns.forget(matterId, [path]);
    },
    send: (event) => sendToAll(channels.workspace.onFileEvent, event),
  });

  const sidecars = createSidecarDrain({
    backend: sidecarBackend,
    // Both programs are needed: with only one of the two variables set, the answer is undefined.
    // They are read at each call, so values set after start-up count too.
    programs: () => {
      const { TOLVO_SKILL_FFMPEG: ffmpeg, TOLVO_SKILL_FFPROBE: ffprobe } = process.env;
      return ffmpeg && ffprobe ? { ffmpeg, ffprobe } : undefined;
    },
    tempFolder: join(app.getPath("temp"), "tolvo-sidecar"),
    reportCaught,
    reportError,
  });

  return {
    sidecars,
    checks,
    roots,
    documents,
    budget,
    people,
    textsOf,
    findOriginals,
    upkeep,
    leaveUnjoined,
    docTypes,
    turns,
    desk,
    runningTurns,
    firmCopies,
    fetchPaper,
    paperWriters,
    generated,
    watcher,
    followTurn: createTurnFollower(turns, desk, openTurns),
    /** Nothing while nobody is signed in. */
    async listDeskGenerated(organizationId: string) {
      // The sign-in is checked by ensurePersonalWorkspace, which is why it stands inside the try.
      try {
        const { root } = roots.ensurePersonalWorkspace(organizationId);
        // The await is needed: without it a rejected listing would leave this function past the
        // catch below.
        return await listDeskFiles(root, (path) => desk.chatFor(organizationId, path), reportCaught);
      } catch (error) {
        // Only the missing sign-in becomes an empty list. Any other failure is passed on, so that
        // a broken disk does not look like a desk without files.
        if (error instanceof NoDeskOwnerError) return [];
        throw error;
      }
    },
  };
}
