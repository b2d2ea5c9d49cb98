import { createWriteStream } from "node:fs";
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Readable } from "node:stream";
import { pipeline } from "node:stream/promises";
import { HttpError } from "../http";
import { runProgram } from "./programs";

const SCAN_DPI = "200";

/** The words on pictures of pages: those of a scanned PDF, or one picture as a page of its own. */
export async function readScan(content: Readable, fileType: string): Promise<string[]> {
  const folder = await mkdtemp(join(tmpdir(), "tolvo-scan-"));
  try {
    const file = join(folder, "source");
    await pipeline(content, createWriteStream(file));
    if (fileType !== "pdf") return [await readPicture(file)];

    const { code } = await runProgram("pdftoppm", ["-gray", "-r", SCAN_DPI, "-png", file, join(folder, "page")]);
    if (code !== 0) throw new HttpError(422, "The file is damaged: its text cannot be read.", "unreadable");
    const pages: string[] = [];
    // The names carry page numbers of equal length, so they sort as the pages do.
    for (const name of (await readdir(folder)).filter((name) => name.endsWith(".png")).sort()) {
      pages.push(await readPicture(join(folder, name)));
    }
    return pages;
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** A picture that cannot be read, such as a photograph in a format of its own, has no words. */
async function readPicture(file: string): Promise<string> {
  const { code, output } = await runProgram("tesseract", [file, "-", "-l", "eng"]);
  return code === 0 ? output.replaceAll("\f", "").trim() : "";
}
