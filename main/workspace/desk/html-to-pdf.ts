/** Lays a document out as a PDF in a hidden page that runs no scripts and reaches nothing but the document itself. */
import { mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { BrowserWindow, session } from "electron";
import { errorCode } from "../../../shared/reports";
import { isFileIn } from "../../shell/page";
import { reportCaught } from "../../shell/report";

const PARTITION = "tolvo-html-to-pdf";
/**
 * 104,857,600 bytes, measured as UTF-8 and not in characters.
 */
const MAX_HTML_BYTES = 100 * 1024 ** 2;
const LOAD_TIMEOUT_MS = 30_000;
/**
 * 816 / 96 = 8.5 and 1056 / 96 = 11 inches. This sizes the window; a page size in the document's
 * CSS decides the paper.
 */
const LETTER_AT_96_DPI = { width: 816, height: 1056 };

/**
 * Shared by all layouts and the partition's request rule; a folder is in it only while its layout
 * runs.
 */
const activeFolders = new Set<string>();
let isPrepared = false;

/**
 * Several calls may run at once, each with its own folder and page. The folder must be in
 * activeFolders before the page loads, or the request rule would cancel the document itself.
 */
export async function htmlToPdf(html: unknown): Promise<Buffer> {
  if (typeof html !== "string" || html === "") throw new Error("Nothing to print");
  if (Buffer.byteLength(html) > MAX_HTML_BYTES) throw new Error("This document is too large to print from here");
  const folder = await mkdtemp(join(tmpdir(), "tolvo-print-"));
  activeFolders.add(folder);
  let page: BrowserWindow | undefined;
  try {
    const file = join(folder, "document.html");
    await writeFile(file, html);
    preparePartition();
    page = new BrowserWindow({
      show: false,
      ...LETTER_AT_96_DPI,
      webPreferences: {
        partition: PARTITION,
        javascript: false,
        sandbox: true,
        contextIsolation: true,
        nodeIntegration: false,
        webSecurity: true,
        spellcheck: false,
      },
    });
    await withTimeout(page.loadFile(file), LOAD_TIMEOUT_MS);
    return await page.webContents.printToPDF({ printBackground: true, preferCSSPageSize: true });
  } finally {
    // The page loses its right to the folder first, then goes, and the folder is removed last. A
    // failed removal is reported and does not cost the caller the PDF.
    activeFolders.delete(folder);
    page?.destroy();
    await rm(folder, { recursive: true, force: true }).catch((error) =>
      reportCaught("html-to-pdf-cleanup", errorCode(error)),
    );
  }
}

/** The partition's session outlives its pages and keeps its rules; the first to ask for it settles that it has no cache. */
function preparePartition(): void {
  if (isPrepared) return;
  isPrepared = true;
  const printing = session.fromPartition(PARTITION, { cache: false });
  // Looks into activeFolders at each request, so one rule set once also serves layouts that start
  // later.
  printing.webRequest.onBeforeRequest(({ url }, answer) =>
    answer({ cancel: !isAllowedPrintRequest(url, activeFolders) }),
  );
  printing.setPermissionRequestHandler((_page, _permission, answer) => answer(false));
}

/** Pictures inside the document, and files of the layouts that run now. */
export const isAllowedPrintRequest = (address: string, folders: Iterable<string>): boolean =>
  /^data:/i.test(address) || isFileIn(address, folders);

/**
 * The race does not stop the work that lost; htmlToPdf ends it by destroying the page.
 */
async function withTimeout(work: Promise<void>, ms: number): Promise<void> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<never>((_done, fail) => {
    timer = setTimeout(() => fail(new Error("Timed out laying out the document")), ms);
  });
  try {
    await Promise.race([work, late]);
  } finally {
    // Otherwise a finished layout would leave its timer running for up to 30 seconds.
    clearTimeout(timer);
  }
}

/**
 * Blank names and values that are no string become "document.pdf"; "Memo.PDF" stays as it is.
 */
export function pdfNameOf(name: unknown): string {
  const given = (typeof name === "string" && name.trim()) || "document";
  if (/\.pdf$/i.test(given)) return given;
  return /\.[^.]+$/.test(given) ? given.replace(/\.[^.]+$/, ".pdf") : `${given}.pdf`;
}
