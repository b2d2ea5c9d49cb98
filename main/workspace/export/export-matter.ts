/** Hands a matter's files to the client: the backend is told, what is missing is fetched, and the user says where to. */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { type BrowserWindow, dialog, shell } from "electron";
import { api } from "../../../backend/_generated/api";
import type { Id } from "../../../backend/_generated/dataModel";
import type { ArchiveResult } from "../../../bridge/records";
import { foldSegment } from "../../../shared/disk-file-names";
import { SAY } from "../../../shared/edition-words";
import type { Edition } from "../../../shared/editions";
import { errorCode } from "../../../shared/reports";
import { inSlices } from "../../../shared/slices";
import { withBackend } from "../../account/backend";
import { saveLocation } from "../../files/save-and-open";
import { pathWithExtension, sanitizeFilename } from "../../files/saved-file-names";
import { reportCaught } from "../../shell/report";
import { workspaces } from "..";
import { fetchAbsentDrafts } from "./absent-drafts";
import { collectExportFiles, nameInArchive, writeArchive } from "./archive";

/**
 * Counted without the extension, which is added after the cut.
 */
const MAX_NAME_CHARS = 120;
const SHOWN_FAILURES = 5;

/**
 * The order matters: the backend must agree before anything is fetched, and the sources must be on
 * disk before the folders are read. The user is asked for a place only when all the files are at
 * hand. Each step that fails ends the export with a sentence for the user, and until
 * `writeArchive` runs nothing has been written to the chosen target.
 */
export async function exportMatter(
  window: BrowserWindow,
  matterId: string,
  matterName: string,
): Promise<ArchiveResult> {
  const { roots, upkeep, budget, documents, findOriginals } = workspaces();
  const begun = await beginExport(matterId);
  // A string is the refusal itself, already worded for the user.
  if (typeof begun === "string") return { ok: false, error: begun };
  const say = SAY[begun.edition];

  const { failed } = await upkeep.hydrateAllSources(matterId);
  // A single missing source ends the export, since the archive would otherwise lack it without
  // saying so.
  if (failed.length > 0) {
    const paths = failed.slice(0, SHOWN_FAILURES).join(", ") + (failed.length > SHOWN_FAILURES ? ", …" : "");
    const problem = `${failed.length} document(s) could not be fetched for export`;
    return { ok: false, error: `${problem} (check your connection and try again): ${paths}` };
  }
  const root = roots.matterWorkspaceRoot(matterId);
  // The paths are folded in the same way as `collectExportFiles` folds the names it looks up. If
  // there is no catalog the set stays empty, and only generated documents are collected.
  const onRecord = new Set<string>();
  const catalog = await documents.catalogs.get(matterId);
  await inSlices(catalog?.index.paths.values() ?? [], (path) => onRecord.add(foldSegment(path)));
  const files = await collectExportFiles(root, onRecord).catch((error) => {
    reportCaught("client-file-export", errorCode(error));
  });
  // The handler above returns nothing after reporting, so a missing list means a folder that
  // couldn't be read. An empty list is another case, judged further down.
  if (!files) {
    return {
      ok: false,
      error: "A folder of this matter can't be read on this computer. Nothing was saved. Try again.",
    };
  }
  const originals = new Map<string, string>();
  try {
    const names = files.map((file) => nameInArchive(root, file));
    const drafts = await fetchAbsentDrafts(documents, matterId, await listDrafts(matterId), names);
    for (const [name, copy] of drafts) {
      // No file lies at this path. It gives the draft its name in the archive, while the entry in
      // `originals` makes `writeArchive` read the fetched copy. So `Generated
      // Documents/Letters/Fee letter.docx` is packed from a file in the folder of originals.
      files.push(join(root, name));
      originals.set(name, copy);
    }
  } catch (error) {
    reportCaught("client-file-export", errorCode(error, "drafts"));
    return {
      ok: false,
      error: "Some drafts could not be fetched for the export. Check your connection and try again.",
    };
  }
  // Checked only after the drafts were added, because they alone can make up an archive.
  if (files.length === 0) {
    return {
      ok: false,
      error: "No files are synced to this device yet — open the matter and let it finish syncing, then try again.",
    };
  }

  try {
    // These are entered after the drafts, so for a name in both the original found here is the one
    // packed.
    for (const [name, copy] of await findOriginals(matterId, () => true)) originals.set(name, copy);
  } catch (error) {
    reportCaught("client-file-export", errorCode(error, "originals"));
    return {
      ok: false,
      error: say(
        "Some documents were changed on this computer, and the firm's own versions could not be fetched for the export. Check your connection and try again.",
      ),
    };
  }

  const target = await askForTarget(window, say("Save client file archive"), archiveNameOf(matterName));
  if (!target) return { ok: false, canceled: true };
  try {
    await writeArchive(root, files, target, originals, say);
  } catch (error) {
    reportCaught("client-file-export", errorCode(error, "write-failed"));
    return {
      ok: false,
      error: "The archive could not be written: a file changed or the disk is full. Nothing was saved. Try again.",
    };
  }
  saveLocation().remember(target);
  shell.showItemInFolder(target);
  // Not waited for, so the user gets the result at once. It starts only when the archive no longer
  // needs the files on disk.
  void budget.enforce();
  return { ok: true, path: target, fileCount: files.length };
}

/**
 * Throws when there is no listing or it isn't readable. An empty list would look like a matter
 * without drafts, and the export would go on without them.
 */
async function listDrafts(matterId: string) {
  const listing = await withBackend((client) => client.query(api.documents.listGeneratedForReconcile, { matterId }));
  if (!listing?.readable) throw new Error("The drafts can't be listed.");
  return listing.live;
}

/** For whom the matter is kept, or the sentence with which the export is refused. */
async function beginExport(matterId: string): Promise<{ edition: Edition } | string> {
  try {
    const begun = await withBackend((client) =>
      client.mutation(api.matterExport.begin, { matterId: matterId as Id<"projects"> }),
    );
    return begun ?? "You're signed out — sign in again, then export.";
  } catch (error) {
    // Only a refusal with the code FORBIDDEN passes on the backend's own message. Other failures
    // are reported by their code or name, and the user reads a general sentence.
    const { code, message } = (error as { data?: { code?: unknown; message?: unknown } }).data ?? {};
    if (code === "FORBIDDEN" && typeof message === "string") return message;
    reportCaught("matter-export", typeof code === "string" ? code : ((error as Error).name ?? "unknown"));
    return "Couldn't start the export — check your connection and try again.";
  }
}

async function askForTarget(window: BrowserWindow, title: string, fileName: string): Promise<string | undefined> {
  const options = {
    title,
    defaultPath: await saveLocation().defaultPathFor(fileName),
    filters: [{ name: "Zip archive", extensions: ["zip"] }],
  };
  // The fetching before this can take long enough for the window to be closed, and a destroyed
  // window can't be the dialog's parent.
  const { canceled, filePath } = await (window.isDestroyed()
    ? dialog.showSaveDialog(options)
    : dialog.showSaveDialog(window, options));
  return canceled || !filePath ? undefined : pathWithExtension(filePath, fileName, existsSync);
}

/**
 * Takes whatever it is given: without a single letter or digit in any script, the name is
 * `matter`. Otherwise each run of white space becomes one underscore, so `Estate of  Doe` gives
 * `Estate_of_Doe.zip`.
 */
export function archiveNameOf(matterName: unknown): string {
  const isNamed = typeof matterName === "string" && /[\p{L}\p{N}]/u.test(matterName);
  const base = isNamed ? sanitizeFilename(matterName).replace(/\s+/g, "_").slice(0, MAX_NAME_CHARS) : "matter";
  return `${base}.zip`;
}
