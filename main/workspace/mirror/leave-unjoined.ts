/**
 * Takes away what was fetched of matters that are joined to this one no longer, or closed to the user by now, and of the
 * library of a client whose matter this was: the assistant would go on writing it into this one's chats.
 */
import { existsSync } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { foldSegment } from "../../../shared/disk-file-names";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import {
  CLIENT_FILES_DIR,
  RELATED_MATTERS_DIR,
  relatedMatterFolders,
  TOLVO_TEXT_DIR,
} from "../../../shared/workspace-paths";
import type { MatterDocuments } from "../fetch-documents";
import { walkFiles } from "../files-on-disk";
import { removeFolderInRoot } from "../safe-paths";
import type { createMirrorUpkeep } from "./keep-folder-in-step";

const PLACES = [RELATED_MATTERS_DIR, `${TOLVO_TEXT_DIR}/${RELATED_MATTERS_DIR}`];
const LIBRARY = [CLIENT_FILES_DIR, `${TOLVO_TEXT_DIR}/${CLIENT_FILES_DIR}`];

/**
 * Whose library the user may read along with the matter's documents just now, and which other matters; null when nobody
 * is signed in.
 */
export type ListJoined = (
  matterId: string,
) => Promise<{ clientId: string | undefined; matters: { id: string; name: string }[] } | null>;

export function createLeaveUnjoined({
  catalogs,
  listJoined,
  matterRoot,
  removeCopy,
  pruneStaleMirrors,
  reportCaught,
}: Pick<MatterDocuments, "catalogs"> &
  Pick<ReturnType<typeof createMirrorUpkeep>, "removeCopy" | "pruneStaleMirrors"> & {
    listJoined: ListJoined;
    matterRoot: (matterId: string) => string;
    reportCaught: ReportCaught;
  }) {
  /** Whose each matter was, and which others it was joined to, by which names, when somebody last asked. */
  const joinedBefore = new Map<string, string>();

  return async (matterId: string): Promise<void> => {
    const root = matterRoot(matterId);
    const here = new Set((await Promise.all(PLACES.map((place) => foldersIn(join(root, place))))).flat());
    const hasLibrary = LIBRARY.some((place) => existsSync(join(root, place)));
    if (here.size === 0 && !hasLibrary && catalogs.ageMs(matterId) === Number.POSITIVE_INFINITY) return;
    const joined = await listJoined(matterId);
    if (!joined) return;
    const { clientId = "", matters } = joined;
    const joint = JSON.stringify([clientId, matters]);
    if (joinedBefore.get(matterId) !== joint) {
      // By a list of documents from a minute ago they would be fetched anew.
      catalogs.invalidate(matterId);
      // Of two matters of one name the second moves up to the folder of the first.
      if (hasLibrary || here.size > 0) await pruneStaleMirrors(matterId, [CLIENT_FILES_DIR, RELATED_MATTERS_DIR]);
    }
    joinedBefore.set(matterId, joint);

    const known = new Set([...relatedMatterFolders(matters).values()].map(foldSegment));
    for (const name of here) {
      const folder = `${RELATED_MATTERS_DIR}/${name}`;
      if (known.has(foldSegment(folder))) continue;
      await removeFolderInRoot(root, `${TOLVO_TEXT_DIR}/${folder}`);
      const report = (reason: string) => reportCaught("corpus-prune", reason, { matterId });
      for await (const file of walkFiles(join(root, folder), report)) {
        await removeCopy(matterId, `${folder}/${file}`, false);
      }
    }
  };
}

async function foldersIn(folder: string): Promise<string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch((error) => {
    if (errorCode(error) === "ENOENT") return [];
    throw error;
  });
  return entries.filter((entry) => entry.isDirectory()).map(({ name }) => name);
}
