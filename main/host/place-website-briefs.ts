/** Lays the briefs of web sites into a session's workspace, for the assistant to read and search. */
import type { ReportError } from "../../shared/reports";
import { removeFolderInRoot, writeFileInRoot } from "../workspace/safe-paths";
import { WEBSITE_BRIEFS_DIR, type WebsiteBriefFile } from "./prompts/websites";

/** Also removes the briefs that the backend no longer has. */
export async function placeWebsiteBriefs(
  root: string,
  files: readonly WebsiteBriefFile[],
  reportError: ReportError,
): Promise<void> {
  try {
    await removeFolderInRoot(root, WEBSITE_BRIEFS_DIR);
    for (const { relPath, content } of files) await writeFileInRoot(root, relPath, content);
  } catch (error) {
    reportError("website-briefs", error);
  }
}
