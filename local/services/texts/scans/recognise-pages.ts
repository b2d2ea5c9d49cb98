/** How many scanned pages are read (OCR) in one call, and for how long; the rest waits for the next call. */
import { randomUUID } from "node:crypto";
import { join } from "node:path";
import type { FileType } from "../../../../backend/lib/documents/fileTypes";
import type { RecognisedPage } from "../../../../backend/lib/reading/readingService";
import type { Objects } from "../../storage/objects";
import { readPages } from "../pages";
import { withCopy } from "../programs/work-copy";
import { readWords } from "./pictures";

/** Callers wait five minutes for an answer. What was not read until then they ask for again. */
const RECOGNITION_MS = 120_000;
const PAGES_AT_ONCE = 4;

/** Reads the words off the pictures of these pages, as many as there is time for. */
export async function recognisePages(
  objects: Objects,
  key: string,
  fileType: FileType,
  pageNumbers: number[],
): Promise<RecognisedPage[]> {
  return withCopy(objects, key, async (path, folder) => {
    const pages = fileType === "pdf" ? undefined : await readPages(path, fileType, folder);
    const pictureOf = (page: number) => (pages ? pages[page - 1] : { path, page, kind: "pdf" as const });
    const until = Date.now() + RECOGNITION_MS;
    const left = pageNumbers.values();
    const recognised: RecognisedPage[] = [];
    const readOn = async () => {
      for (const pageNumber of left) {
        const page = pictureOf(pageNumber) ?? "";
        const isText = typeof page === "string";
        const words = isText ? { text: page, confidence: 1 } : await readWords(page, join(folder, randomUUID()));
        recognised.push({ pageNumber, ...words });
        if (Date.now() > until) return;
      }
    };
    await Promise.all(Array.from({ length: PAGES_AT_ONCE }, readOn));
    return recognised;
  });
}
