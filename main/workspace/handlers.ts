/** Answers the window's requests for the files of a matter. Every path is resolved inside the matter's own folder. */
import { access, readdir, readFile, stat } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { app } from "electron";
import { channels } from "../../bridge/channels";
import type { WorkspaceEntry } from "../../bridge/records";
import { handle, handleFrom } from "../shell/channels";
import { reportError } from "../shell/report";
import { workspaces } from ".";
import { registerDeskHandlers } from "./desk/handlers";
import { exportMatter } from "./export/export-matter";
import { removeFile } from "./generated/firm-copies";
import { createViewers } from "./generated/open-matters";
import { writeFileInRoot } from "./safe-paths";

const FIRST_BUDGET_PASS_MS = 30_000;

/**
 * Links each channel to the shared services of `workspaces()`. Handlers that write a paper
 * themselves also note it as the window's; the rest mostly pass the request on.
 */
export function registerFilesystemHandlers(): void {
  const {
    roots,
    checks,
    documents,
    budget,
    people,
    upkeep,
    firmCopies,
    paperWriters,
    generated,
    watcher,
    sidecars,
    leaveUnjoined,
  } = workspaces();
  const { workspace } = channels;
  // Stands for all windows as one writer. `paperWriters` compares writers by identity, so it has
  // to be this same object each time; having no `chatId`, it makes a paper saved here count as no
  // chat's.
  const window = {};
  /** The assistant's record of its own work leaves out what the window has written. */
  const noteWritten = (matterId: string, path: string) =>
    paperWriters.note(roots.resolveInWorkspace(matterId, path), window);

  handle(workspace.resolve, (matterId) => roots.ensureWorkspace(matterId));
  handle(workspace.readFileBase64, (matterId, path) => readFile(roots.resolveInWorkspace(matterId, path), "base64"));
  handle(workspace.writeFile, async (matterId, path, content: unknown, modified?) => {
    // The content comes from another process, where its type is only a promise, so it is checked
    // at run time.
    if (typeof content !== "string" && !(content instanceof Uint8Array)) {
      throw new Error("Only text or bytes can be written");
    }
    await writeFileInRoot(roots.matterWorkspaceRoot(matterId), path, content, { modified });
    // Only after the write: the note takes the file's version from the disk, and an earlier one
    // would no longer match.
    noteWritten(matterId, path);
    return path;
  });
  handle(workspace.list, (matterId, folder = ".") =>
    listFolder(roots.matterWorkspaceRoot(matterId), roots.resolveInWorkspace(matterId, folder)),
  );
  handle(workspace.stat, async (matterId, path) => {
    const found = await stat(roots.resolveInWorkspace(matterId, path));
    return {
      size: found.size,
      isFile: found.isFile(),
      isDirectory: found.isDirectory(),
      modified: found.mtime.toISOString(),
      created: found.birthtime.toISOString(),
    };
  });
  // Resolving the path is inside the `try` as well, so a path that is refused there gives false
  // and not an error.
  handle(workspace.exists, async (matterId, path) => {
    try {
      await access(roots.resolveInWorkspace(matterId, path));
      return true;
    } catch {
      return false;
    }
  });
  handle(workspace.deleteFile, (matterId, path, hash?) => removeFile(roots.resolveInWorkspace(matterId, path), hash));
  handle(workspace.removeCopy, upkeep.removeCopy);

  // One matter after another. A failure is reported with its matter and the rest still get their
  // turn, which lets the caller go on without waiting.
  async function leaveAllUnjoined(matterIds: readonly string[]): Promise<void> {
    for (const matterId of matterIds) {
      await leaveUnjoined(matterId).catch((error) => reportError("corpus-prune", error, { matterId }));
    }
  }

  const viewers = createViewers(async (matterId) => {
    // Last what takes a while: the matter may be opened again meanwhile.
    sidecars.stop(matterId);
    documents.invalidateCorpusCatalog(matterId);
    await watcher.unwatch(matterId);
  });
  // In here `window` is the one that asks, not the writer above. The steps before the wait run in
  // one go, so no other request comes between them; the answer waits for both the watcher and the
  // note of the opening.
  handleFrom(workspace.watch, async (window, matterId) => {
    roots.ensureWorkspace(matterId);
    documents.invalidateCorpusCatalog(matterId);
    viewers.enter(window, matterId);
    sidecars.start(matterId);
    await Promise.all([watcher.watch(matterId), people.noteOpened(matterId)]);
  });
  handleFrom(workspace.unwatch, viewers.leave);
  handle(workspace.listGenerated, (matterId) => {
    roots.ensureWorkspace(matterId);
    return generated.list(matterId);
  });
  handle(workspace.pullCloudFile, firmCopies.pull);
  handle(workspace.readVersion, firmCopies.read);
  handle(workspace.sendVersion, firmCopies.send);
  handle(workspace.savedCopy, firmCopies.savedCopy);
  handle(workspace.noteSending, firmCopies.noteSending);
  handle(workspace.noteSaved, firmCopies.noteSaved);
  handle(workspace.forgetSaved, firmCopies.forgetSaved);

  handle(workspace.courtFormatCheck, checks.courtFormatViolationFor);
  handle(workspace.conformCourtFormat, async (matterId, path) => {
    const result = await checks.conformCourtFormatFile(matterId, path);
    // When it didn't succeed, the paper stays with whoever was noted last.
    if (result.ok) noteWritten(matterId, path);
    return result;
  });

  handle(workspace.listLocalMatterIds, async () => {
    // Awaited before the matters are listed, so the list shows what is there after the mark is
    // made.
    await budget.markReclaimSweep();
    const matterIds = budget.listLocalMatterIds();
    // What this person has lost may also lie with matters that it was joined to.
    void leaveAllUnjoined(matterIds);
    return matterIds;
  });
  handle(workspace.mirrorStats, budget.stats);
  // The reclaiming is handed over as a function, so `people.reclaim` decides when it runs.
  handle(workspace.reclaimMatter, (matterId, isErased = false) =>
    people.reclaim(matterId, isErased, () => budget.reclaim(matterId)),
  );
  handleFrom(workspace.exportArchive, exportMatter);
  registerDeskHandlers();

  // Unreferenced, so that this timer alone doesn't keep the process running.
  setTimeout(() => void budget.enforce(), FIRST_BUDGET_PASS_MS).unref();
  app.on("will-quit", () => {
    void watcher.unwatchAll();
    sidecars.stopAll();
  });
}

/**
 * A folder that doesn't exist counts as empty; any other failure is passed on. Paths are relative
 * to the root and not to the folder: for b.txt in the folder a, the entry says a/b.txt. A symbolic
 * link is neither file nor directory here, since the entries describe the link itself.
 */
async function listFolder(root: string, folder: string): Promise<WorkspaceEntry[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
    if (error.code === "ENOENT") return [];
    throw error;
  });
  return entries.map((entry) => ({
    name: entry.name,
    relativePath: relative(root, join(folder, entry.name)).replaceAll(sep, "/"),
    isDirectory: entry.isDirectory(),
    isFile: entry.isFile(),
  }));
}
