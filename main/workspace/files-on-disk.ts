/** Which files of a workspace are on this disk. */
import { readdirSync, statSync } from "node:fs";
import { opendir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { textMirrorPath } from "../../shared/documents/text-mirror";
import { errorCode } from "../../shared/reports";
import { CORPUS_ROOTS, TOLVO_TEXT_DIR } from "../../shared/workspace-paths";
import { isAbsence, lookAt, resolveInRoot } from "./safe-paths";

const ENTRIES_AT_ONCE = 100;

/** Told of a listing that failed for another reason than absence. */
export type ReportListing = (reason: string) => void;

/**
 * The regular files below a folder, relative to it. No link is followed, the folder itself included, and a folder that
 * can't be read hides none of the others.
 */
export function listFilesRel(folder: string, report: ReportListing, prefix = ""): string[] {
  try {
    if (!lookAt(folder)?.isSymbolicLink()) {
      return readdirSync(folder, { withFileTypes: true }).flatMap((entry) => {
        const path = prefix + entry.name;
        if (entry.isDirectory()) return listFilesRel(join(folder, entry.name), report, `${path}/`);
        return entry.isFile() ? [path] : [];
      });
    }
    report("symlink");
  } catch (error) {
    const reason = errorCode(error);
    if (reason !== "ENOENT") report(reason);
  }
  return [];
}

/** As `listFilesRel`, for folders that may hold very many files: others get their turn meanwhile. */
export async function* walkFiles(folder: string, report: ReportListing, prefix = ""): AsyncGenerator<string> {
  try {
    if (lookAt(folder)?.isSymbolicLink()) return report("symlink");
    for await (const entry of await opendir(folder, { bufferSize: ENTRIES_AT_ONCE })) {
      const path = prefix + entry.name;
      if (entry.isDirectory()) yield* walkFiles(join(folder, entry.name), report, `${path}/`);
      else if (entry.isFile()) yield path;
    }
  } catch (error) {
    const reason = errorCode(error);
    if (reason !== "ENOENT") report(reason);
  }
}

/**
 * The time that a copy bears, in whole milliseconds. A power cut may leave its name and date with nothing in it: that is
 * no copy, or its document would say nothing for ever.
 */
export function copiedAt(path: string): number | undefined {
  try {
    const found = statSync(path, { throwIfNoEntry: false });
    return found && found.size > 0 ? Math.round(found.mtimeMs) : undefined;
  } catch (error) {
    // Somebody's own file may have the name of the folder.
    if (isAbsence(error)) return undefined;
    throw error;
  }
}

/** The matter's source files by name, also those of which only the text is on this disk. */
export function listSourceRelsWithMirror(root: string, report: ReportListing): string[] {
  const found = new Set<string>();
  for (const corpus of CORPUS_ROOTS) {
    for (const path of listFilesRel(join(root, corpus), report)) found.add(path);
    for (const path of listFilesRel(join(root, TOLVO_TEXT_DIR, corpus), report)) {
      if (path.endsWith(".txt")) found.add(path.slice(0, -".txt".length));
    }
  }
  return [...found];
}

/** The mirrored text of a source file, named as `listSourceRelsWithMirror` names it. */
export async function readSourceMirrorText(root: string, corpusRelPath: string): Promise<string | null> {
  for (const corpus of CORPUS_ROOTS) {
    try {
      return await readFile(resolveInRoot(root, textMirrorPath(`${corpus}/${corpusRelPath}`)), "utf8");
    } catch (error) {
      if (!isAbsence(error)) throw error;
    }
  }
  return null;
}
