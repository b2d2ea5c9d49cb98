/**
 * Takes the copy of a paper off this computer that the user has deleted from the matter. The paper only says where it
 * should lie: another one may be there, or somebody's own file, which the firm can't give back.
 */
import type { Api } from "../../../bridge/channels";
import { isCorpusRelPath, isGeneratedDocPath } from "../../../shared/workspace-paths";

type Files = Pick<Api["workspace"], "savedCopy" | "deleteFile" | "removeCopy">;

export async function removeDeletedPaper(files: Files, matterId: string, path: string): Promise<void> {
  if (isCorpusRelPath(path)) await files.removeCopy(matterId, path, false);
  if (!isGeneratedDocPath(path)) return;
  const saved = await files.savedCopy(matterId, path);
  if (saved) await files.deleteFile(matterId, path, saved.hash);
}
