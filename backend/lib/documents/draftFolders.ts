import { cleanRelPath } from "../../../shared/disk-file-names";

/** Firms number their folders. */
const DRAFT_FOLDERS = /^(?:\d{1,4}[-_. ]+)?(?:work product|drafts?|firm drafts|our drafts)$/i;

/** Whether the folder that a file came in tells that the firm wrote it itself. */
export function looksLikeOwnWork(relativePath: string | undefined): boolean {
  const folders = cleanRelPath(relativePath ?? "")
    .split("/")
    .slice(0, -1);
  // Whoever hands over a whole case folder has it inside that one, or beside the pleadings.
  return folders.slice(0, 3).some((folder) => DRAFT_FOLDERS.test(folder));
}
