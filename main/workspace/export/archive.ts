/** Writes a matter's files as one ZIP archive, streamed from disk to disk. */
import { open, readdir } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { errorCode } from "../../../shared/reports";
import { CLIENT_FILES_DIR, GENERATED_DIR, SOURCES_DIR } from "../../../shared/workspace-paths";
import { replaceFile } from "../../files/replace-file";
import { writeZipFile } from "./zip-file";

const EXPORT_ROOTS = [SOURCES_DIR, CLIENT_FILES_DIR, GENERATED_DIR];

/** Leaves out hidden files, locks of office programs, downloads under way and what package managers install. */
export const isExportableName = (name: string): boolean => !/^\.|^~\$|\.part$|^node_modules$/.test(name);

export async function collectExportFiles(root: string, onError: (code: string) => void): Promise<string[]> {
  const files: string[] = [];
  async function walk(folder: string): Promise<void> {
    const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
      if (errorCode(error) !== "ENOENT") onError(errorCode(error));
      return [];
    });
    for (const entry of entries.filter(({ name }) => isExportableName(name))) {
      if (entry.isDirectory()) await walk(join(folder, entry.name));
      else if (entry.isFile()) files.push(join(folder, entry.name));
    }
  }
  for (const folder of EXPORT_ROOTS) await walk(join(root, folder));
  return files;
}

/** The target is replaced only by a complete archive; whatever goes wrong leaves it as it was. */
export async function writeArchive(
  root: string,
  files: readonly string[],
  target: string,
  /** What stands in for a file, both by their paths in the workspace. */
  originals: ReadonlyMap<string, string> = new Map(),
): Promise<void> {
  const sources = files.map((path) => {
    const name = relative(root, path).replaceAll(sep, "/");
    const original = originals.get(name);
    return { name, path: original === undefined ? path : join(root, original) };
  });
  await replaceFile(target, async (beside) => {
    const archive = await open(beside, "wx");
    await writeZipFile(archive, sources)
      .then(() => archive.sync())
      .finally(() => archive.close());
  });
}
