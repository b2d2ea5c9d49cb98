/** Writes a matter's files as one ZIP archive, streamed from disk to disk. */
import { open, readdir } from "node:fs/promises";
import { join, relative, sep } from "node:path";
import { foldSegment } from "../../../shared/disk-file-names";
import { SAY, type Say } from "../../../shared/edition-words";
import { errorCode } from "../../../shared/reports";
import { CLIENT_FILES_DIR, GENERATED_DIR, SOURCES_DIR } from "../../../shared/workspace-paths";
import { replaceFile } from "../../files/replace-file";
import { withoutModel } from "../../legal/word/built-paper";
import { writeZipFile } from "./zip-file";

const EXPORT_ROOTS = [SOURCES_DIR, CLIENT_FILES_DIR, GENERATED_DIR];

/** Leaves out hidden files, locks of office programs, downloads under way and what package managers install. */
export const isExportableName = (name: string): boolean => !/^\.|^~\$|\.part$|^node_modules$/.test(name);

/**
 * The files to pack. What people keep beside the documents on their computer, such as a marked-up copy, isn't for the
 * client: `onRecord` holds the folded paths of what the firm has, and nothing else goes along from these folders.
 */
export async function collectExportFiles(root: string, onRecord: ReadonlySet<string>): Promise<string[]> {
  const files: string[] = [];
  const isWanted = (path: string, folder: string) =>
    folder === GENERATED_DIR || onRecord.has(foldSegment(nameInArchive(root, path)));
  async function walk(folder: string, exportRoot: string): Promise<void> {
    const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
      // Whatever else keeps a folder closed would leave its files out without a word.
      if (errorCode(error) !== "ENOENT") throw error;
      return [];
    });
    for (const entry of entries.filter(({ name }) => isExportableName(name))) {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) await walk(path, exportRoot);
      else if (entry.isFile() && isWanted(path, exportRoot)) files.push(path);
    }
  }
  for (const folder of EXPORT_ROOTS) await walk(join(root, folder), folder);
  return files;
}

export const nameInArchive = (root: string, path: string): string => relative(root, path).replaceAll(sep, "/");

/** The target is replaced only by a complete archive; whatever goes wrong leaves it as it was. */
export async function writeArchive(
  root: string,
  files: readonly string[],
  target: string,
  /** What stands in for a file, both by their paths in the workspace. */
  originals: ReadonlyMap<string, string> = new Map(),
  say: Say = SAY.firm,
): Promise<void> {
  const sources = files.map((path) => {
    const name = nameInArchive(root, path);
    const original = originals.get(name);
    // On disk the folder has one name in every edition.
    const isShared = name.startsWith(`${CLIENT_FILES_DIR}/`);
    const shown = isShared ? say(CLIENT_FILES_DIR) + name.slice(CLIENT_FILES_DIR.length) : name;
    const isPaper = name.startsWith(`${GENERATED_DIR}/`) && /\.docx$/i.test(name);
    return {
      name: shown,
      path: original === undefined ? path : join(root, original),
      ...(isPaper && { change: withoutModel }),
    };
  });
  await replaceFile(target, async (beside) => {
    const archive = await open(beside, "wx");
    await writeZipFile(archive, sources)
      .then(() => archive.sync())
      .finally(() => archive.close());
  });
}
