/** Which generated files count as work product, and what a Word file tells of itself. */
import { readFile } from "node:fs/promises";
import { basename, extname } from "node:path";
import type { EditorStructure } from "../../../bridge/records";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import { currentEditorStructure } from "../../legal/word/editor-structure";

const DELIVERABLE_EXTENSIONS: ReadonlySet<string> = new Set(
  ".md .txt .pdf .docx .doc .rtf .html .htm .csv .xlsx .pptx .png .svg".split(" "),
);

export const isIndexable = (path: string): boolean => DELIVERABLE_EXTENSIONS.has(extname(path).toLowerCase());

/** Files in passing: downloads and builds under way, and the locks of office programs. */
export const isPassingName = (name: string): boolean => name.startsWith(".") || name.startsWith("~$");

/** Whether the firm gets the file, and the checks look at it as soon as it is written. */
export const isListed = (path: string): boolean => isIndexable(path) && !isPassingName(basename(path));

/** Null when a Word file carries none; nothing for any other file. */
export async function editorStructureFor(
  absPath: string,
  reportCaught: ReportCaught,
): Promise<EditorStructure | null | undefined> {
  if (extname(absPath).toLowerCase() !== ".docx") return undefined;
  try {
    return currentEditorStructure(await readFile(absPath)) ?? null;
  } catch (error) {
    reportCaught("workproduct-structure", errorCode(error));
    return null;
  }
}
