/** Gets the text of an uploaded document page by page; pages that are only pictures are left for text recognition. */
import type { FileType } from "../../../backend/lib/documents/fileTypes";
import type { ExtractedText } from "../../../backend/lib/reading/readingService";
import type { Objects } from "../storage/objects";
import { readPages } from "./pages";
import { withCopy } from "./programs/work-copy";

export async function extractText(objects: Objects, key: string, fileType: FileType): Promise<ExtractedText> {
  return withCopy(objects, key, async (path, folder) => {
    const pages = await readPages(path, fileType, folder);
    return { pages: pages.map((page) => (typeof page === "string" ? page : null)), pageCount: pages.length };
  });
}
