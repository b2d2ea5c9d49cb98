/** Lays the firm's letterhead into a session's workspace, where letters are made on it. */
import { readFile } from "node:fs/promises";
import type { ReportError } from "../../shared/reports";
import { TOLVO_LETTERHEAD_DIR } from "../../shared/workspace-paths";
import { removeFolderInRoot, writeFileInRoot } from "../workspace/safe-paths";
import type { LetterheadSync } from "./context/firm-skills-and-letterhead";
import type { LetterheadFile } from "./prompts/letterhead";

const LETTERHEAD_PATH = `${TOLVO_LETTERHEAD_DIR}/letterhead.docx`;

/** Nothing when letters keep the house style. */
export async function placeLetterhead(
  root: string,
  letterhead: LetterheadSync | undefined,
  reportError: ReportError,
): Promise<LetterheadFile | undefined> {
  try {
    if (!letterhead) {
      // Clears a copy left from an earlier time, so that letters are not made on a letterhead that
      // no longer applies.
      await removeFolderInRoot(root, TOLVO_LETTERHEAD_DIR);
      return undefined;
    }
    const { filePath, tokens, exemplarBodyText } = letterhead;
    // The source is read in full before the write is called, so a failed read leaves the workspace
    // as it was.
    await writeFileInRoot(root, LETTERHEAD_PATH, await readFile(filePath));
    return { relPath: LETTERHEAD_PATH, tokens, exemplarBodyText };
  } catch (error) {
    // A failure ends like having no letterhead: the caller gets undefined and goes on, and the
    // error is told only here.
    console.warn("[letterhead] workspace copy failed (letters keep house style):", error);
    reportError("letterhead-workspace", error);
    return undefined;
  }
}
