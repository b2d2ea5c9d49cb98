/** Answers the window's requests for the files of a matter. Every path is resolved inside the matter's own folder. */
import { access, readdir, readFile, rm, stat } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { channels } from "../../bridge/channels";
import type { WorkspaceEntry } from "../../bridge/records";
import { handle } from "../shell/channels";
import { workspaces } from ".";
import { writeFileInRoot } from "./safe-paths";

export function registerFilesystemHandlers(): void {
  const { roots } = workspaces();
  const { workspace } = channels;

  handle(workspace.resolve, (matterId) => roots.ensureWorkspace(matterId));
  handle(workspace.readFileBase64, (matterId, path) => readFile(roots.resolveInWorkspace(matterId, path), "base64"));
  handle(workspace.writeFile, async (matterId, path, content) => {
    await writeFileInRoot(roots.matterWorkspaceRoot(matterId), path, content);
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
  handle(workspace.exists, async (matterId, path) => {
    try {
      await access(roots.resolveInWorkspace(matterId, path));
      return true;
    } catch {
      return false;
    }
  });
  handle(workspace.deleteFile, (matterId, path) => rm(roots.resolveInWorkspace(matterId, path), { force: true }));
}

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
