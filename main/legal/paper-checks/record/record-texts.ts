/** The extracted text of the matter's own documents, which finished papers are held to. */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../../../shared/reports";
import { isCorpusRelPath, RELATED_WORK_PRODUCT_DIR, TOLVO_TEXT_DIR } from "../../../../shared/workspace-paths";
import { reportCaught } from "../../../shell/report";
import { listFilesRel } from "../../../workspace/files-on-disk";

/** A check that would have to read more than this gives up, and says so. */
const MAX_CORPUS_BYTES = 128 * 1024 * 1024;

export type RecordText = { /** The document's path in the workspace. */ path: string; text: string };

export class RecordTooLargeError extends Error {
  override name = "RecordTooLargeError";
}

/** Whether a file of the text mirror holds a document of the record, and no draft of anybody's. */
export function isRecordMirrorRel(mirrorRel: string): boolean {
  if (!mirrorRel.endsWith(".txt")) return false;
  const path = mirrorRel.slice(0, -".txt".length);
  const [root, , folder, ...rest] = path.split("/");
  const isWorkProduct = root === "Related Matters" && folder === RELATED_WORK_PRODUCT_DIR && rest.length > 0;
  return isCorpusRelPath(path) && !isWorkProduct;
}

/** Reads one text after another, and fails once they are too many bytes in all. */
export async function* readRecordTexts(
  root: string,
  { except, area }: { /** A document that is no evidence here. */ except?: string | undefined; area: string },
): AsyncGenerator<RecordText> {
  const folder = join(root, TOLVO_TEXT_DIR);
  let total = 0;
  for (const mirrorRel of listFilesRel(folder, (reason) => reportCaught(area, reason))) {
    const path = mirrorRel.slice(0, -".txt".length);
    if (!isRecordMirrorRel(mirrorRel) || path === except) continue;
    let text: string;
    try {
      const file = join(folder, mirrorRel);
      total += (await stat(file)).size;
      if (total > MAX_CORPUS_BYTES) throw new RecordTooLargeError();
      text = await readFile(file, "utf8");
    } catch (error) {
      if (error instanceof RecordTooLargeError) throw error;
      const reason = errorCode(error);
      if (reason !== "ENOENT") reportCaught(area, reason);
      continue;
    }
    yield { path, text };
  }
}
