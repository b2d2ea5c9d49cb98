/** What the host lays into a session's workspace for the assistant to use: the letterhead and the briefs of web sites. */

import { readFile, rm } from "node:fs/promises";
import type { ReportError } from "../../shared/reports";
import { TOLVO_LETTERHEAD_DIR } from "../../shared/workspace-paths";
import { hostWritePathInRoot, writeFileInRoot } from "../workspace/safe-paths";
import type { LetterheadSync } from "./context/firm-files";
import type { LetterheadFile } from "./prompts/letterhead";
import { WEBSITE_BRIEFS_DIR, type WebsiteBriefFile } from "./prompts/websites";

const LETTERHEAD_PATH = `${TOLVO_LETTERHEAD_DIR}/letterhead.docx`;
/** Web pages lay here once; they are now kept outside every workspace. */
const LEGACY_WEB_DIR = ".tolvo/web";

export async function removeLegacyWebPages(root: string, reportError: ReportError): Promise<void> {
  await removeFolder(root, LEGACY_WEB_DIR).catch((error) => reportError("web-quarantine-legacy-purge", error));
}

/** Nothing when letters keep the house style. */
export async function placeLetterhead(
  root: string,
  letterhead: LetterheadSync | undefined,
  reportError: ReportError,
): Promise<LetterheadFile | undefined> {
  try {
    if (!letterhead) {
      await removeFolder(root, TOLVO_LETTERHEAD_DIR);
      return undefined;
    }
    const { filePath, tokens, exemplarBodyText } = letterhead;
    await writeFileInRoot(root, LETTERHEAD_PATH, await readFile(filePath));
    return { relPath: LETTERHEAD_PATH, tokens, exemplarBodyText };
  } catch (error) {
    console.warn("[letterhead] workspace copy failed (letters keep house style):", error);
    reportError("letterhead-workspace", error);
    return undefined;
  }
}

/** Also removes the briefs that the backend no longer has. */
export async function placeWebsiteBriefs(
  root: string,
  files: readonly WebsiteBriefFile[],
  reportError: ReportError,
): Promise<void> {
  try {
    await removeFolder(root, WEBSITE_BRIEFS_DIR);
    for (const { relPath, content } of files) await writeFileInRoot(root, relPath, content);
  } catch (error) {
    reportError("website-briefs", error);
  }
}

/** Refuses a folder that lies behind a link, which would empty a place outside the workspace. */
const removeFolder = (root: string, path: string): Promise<void> =>
  rm(hostWritePathInRoot(root, path), { recursive: true, force: true });
