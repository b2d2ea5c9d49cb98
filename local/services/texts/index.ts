import { randomUUID } from "node:crypto";
import { createWriteStream } from "node:fs";
import { rm } from "node:fs/promises";
import { extname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import type { FileType } from "../../../backend/lib/fileTypes";
import type { ExtractedText, RecognisedPage } from "../../../backend/lib/reading/readingService";
import type { Objects } from "../storage/objects";
import { readPages } from "./pages";
import { readWords } from "./pictures";
import { refuse } from "./problems";

/** Callers wait five minutes for an answer. What was not read until then they ask for again. */
const RECOGNITION_MS = 120_000;
const PAGES_AT_ONCE = 4;

export async function extractText(objects: Objects, key: string, fileType: FileType): Promise<ExtractedText> {
  return withCopy(objects, key, async (path, folder) => {
    const pages = await readPages(path, fileType, folder);
    return { pages: pages.map((page) => (typeof page === "string" ? page : null)), pageCount: pages.length };
  });
}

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

/** Programs want a file of their own, under a name with the right ending. */
export async function withCopy<Result>(
  objects: Objects,
  key: string,
  work: (path: string, folder: string) => Promise<Result>,
): Promise<Result> {
  if (!(await objects.find(key))) refuse("not_found");
  const folder = await objects.workFolder();
  try {
    const path = join(folder, `source${/^\.\w{1,8}$/.exec(extname(key))?.[0].toLowerCase() ?? ""}`);
    await pipeline(objects.read(key), createWriteStream(path));
    return await work(path, folder);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
