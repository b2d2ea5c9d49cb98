/** The assistant's tool that looks at a photo or at pages of a PDF as pictures, at most five pages a call. */
import { extname, join } from "node:path";
import { z } from "zod";
import { errorCode, type ReportCaught } from "../../../shared/reports";
import type { ToolImage } from "../../agent/conversation";
import { buildTool } from "../../agent/tool";
import { ensureLocal, type Hydrate, type LocalResult } from "../../workspace/fetch-when-absent";
import { resolveInRoot } from "../../workspace/safe-paths";
import { isolatedPythonArgs } from "../jail/shipped-programs";
import type { RunInSandbox, SandboxResult } from "../jail/types";
import {
  closeRenderScratch,
  openRenderScratch,
  type RenderScratch,
  readRenderedFile,
  stageError,
} from "./render-scratch";
import { IMAGE_PY, RASTER_PY } from "./render-scripts";

/**
 * The schema caps maxPages with this number and the prompt quotes it, so the model is told the
 * same limit that it is held to.
 */
const MAX_PAGES_PER_CALL = 5;
const DEFAULT_DPI = 150;
/**
 * The tool's own timeout is ten seconds longer, which leaves time after a run is stopped to report
 * the failure and remove the scratch folder.
 */
const RENDER_TIMEOUT_MS = 120_000;
const RENDER_MAX_OUTPUT_BYTES = 1024 ** 2;
const IMAGE_EXTS = new Set([".jpg", ".jpeg", ".png", ".gif", ".webp", ".bmp", ".tif", ".tiff"]);
const HEIC_EXTS = new Set([".heic", ".heif"]);
/**
 * File names come out of the script's report, so the whole name must match: "p12.png" passes,
 * while "p1.jpeg" or a name with a slash does not. A name that passes therefore adds no further
 * folder to the scratch path.
 */
const RENDER_FILE = /^p\d{1,5}\.(?:png|jpg)$/;

const PROMPT = `Look at the pages of a PDF, or at a photo (jpg, png, tiff, webp, iPhone .heic), as images. Use it for scans, when readDocument reports little, no or garbled text, and whenever handwriting, signatures, stamps or the exact layout of a table or figure matter.
At most ${MAX_PAGES_PER_CALL} pages come per call: go on through the document with startPage and maxPages. Cite what you read as [path p.N: "quote"], as with readDocument.`;

const input = z.object({
  path: z
    .string()
    .describe(
      "Workspace-relative PDF or image path, e.g. 'sources/scan.pdf', 'Client Files/bylaws.pdf', 'sources/photo.heic'",
    ),
  startPage: z.number().int().min(1).default(1).describe("First page (1-based)"),
  maxPages: z
    .number()
    .int()
    .min(1)
    .max(MAX_PAGES_PER_CALL)
    .default(3)
    .describe(`Pages to render this call (max ${MAX_PAGES_PER_CALL})`),
});

type ViewRequest = z.output<typeof input>;

export type ViewDocumentDeps = {
  run: RunInSandbox;
  hydrate?: Hydrate;
  /** Fetches the copy of a photo that the server made for programs that can't read the original. */
  fetchImageRendition?: (relPath: string, destination: string) => Promise<LocalResult>;
  reportCaught: ReportCaught;
};

export const createViewDocumentTool = (deps: ViewDocumentDeps) =>
  buildTool({
    name: "viewDocument",
    userFacingName: () => "View document",
    isReadOnly: true,
    // Each call brings several pictures; one after another, the oldest ones are dropped first.
    isConcurrencySafe: false,
    untrustedOutput: true,
    timeout: RENDER_TIMEOUT_MS + 10_000,
    prompt: () => PROMPT,
    inputSchema: () => input,
    async *call(request, { projectPath: root, abortSignal }) {
      const { path } = request;
      // The result is dropped: the path is checked here before an event shows it or a fetch
      // receives it.
      resolveInRoot(root, path);
      yield { type: "view", stage: "rendering", path };
      const isHeic = HEIC_EXTS.has(extname(path).toLowerCase());
      // For a HEIC photo only the converted copy is rendered, so its original is not fetched.
      const local = isHeic ? { ok: true as const } : await ensureLocal(root, path, deps.hydrate);
      if (!local.ok) throw stageError("hydrate", `Cannot view ${path}: not materialized locally (${local.reason}).`);
      if (isHeic && !deps.fetchImageRendition) {
        throw stageError(
          "heic-fetch",
          `Cannot view ${path}: HEIC photos are viewed through the converted image the server makes, which is not available in this workspace. readDocument returns the photo's description.`,
        );
      }
      // This stands ahead of the try because the finally needs a scratch folder to remove. A HEIC
      // photo without a fetcher has been refused by now, so no folder is made for it.
      const scratch = await openRenderScratch(root, deps.reportCaught).catch((error) => {
        const code = errorCode(error);
        throw stageError("clear", `Could not prepare a render folder under .tolvo/render for ${path} (${code}).`);
      });
      try {
        // Awaited inside the try, so that the pictures are in memory as base64 before the finally
        // deletes their files.
        const result = await render(request, { ...deps, root, scratch, abortSignal });
        yield { type: "view", stage: "done", path };
        return result;
      } finally {
        // A failed removal is reported and not thrown, so it can't replace the result or the error
        // of the rendering.
        await closeRenderScratch(scratch, deps.reportCaught);
      }
    },
  });

type Rendering = ViewDocumentDeps & { root: string; scratch: RenderScratch; abortSignal: AbortSignal };

async function render({ path, startPage, maxPages }: ViewRequest, rendering: Rendering) {
  const { run, root, scratch, abortSignal } = rendering;
  const extension = extname(path).toLowerCase();
  const isHeic = HEIC_EXTS.has(extension);
  const source = isHeic ? await fetchRendition(path, rendering) : resolveInRoot(root, path);
  // The extension is that of the original, not of the fetched copy, which is why isHeic is asked
  // as well. A path that is no known picture goes to the page script, whatever its type, and only
  // that script receives the page range.
  const args =
    isHeic || IMAGE_EXTS.has(extension)
      ? isolatedPythonArgs(IMAGE_PY, source, scratch.rel, "auto")
      : isolatedPythonArgs(RASTER_PY, source, scratch.rel, ...[startPage, maxPages, DEFAULT_DPI].map(String), "auto");
  const ran = await run({
    root,
    command: "python3",
    args,
    timeoutMs: RENDER_TIMEOUT_MS,
    maxOutputBytes: RENDER_MAX_OUTPUT_BYTES,
    denyFork: true,
    signal: abortSignal,
  });
  const { totalPages, rendered = [], images: entries } = readReport(path, ran);
  // Without a list of images the names follow from the page numbers: rendered [3, 4] gives p3.png
  // and p4.png. An empty list still counts as a list and yields no pictures.
  const files = Array.isArray(entries) ? entries : rendered.map((page) => ({ page, file: `p${page}.png` }));
  const { images, skipped, unreadable } = await readBack(files, rendering);
  // Taken from the reported pages, not from the attached ones, so a page that was too large still
  // counts as passed. It relies on the pages being in ascending order, and is undefined when none
  // were reported.
  const endPage = rendered.at(-1);
  const note = viewNote({ startPage, endPage, totalPages, count: images.length, skipped, unreadable });
  return { path, totalPages, startPage, ...(endPage && { endPage }), images, ...(note && { note }) };
}

async function fetchRendition(path: string, { scratch, fetchImageRendition }: Rendering): Promise<string> {
  // Lying in the scratch folder, the copy is removed along with it. Its name does not fit
  // RENDER_FILE, so it can't be read back as a page.
  const copy = join(scratch.abs, "source.jpg");
  const fetched = await fetchImageRendition?.(path, copy);
  if (fetched && !fetched.ok) {
    throw stageError(
      "heic-fetch",
      `Cannot view ${path}: ${fetched.reason}. readDocument returns the photo's description.`,
    );
  }
  return copy;
}

/**
 * The fields are unknown because they are parsed from a program's output; readBack checks both
 * before it uses them.
 */
type RenderedFile = { page?: unknown; file?: unknown };
export type RenderReport = {
  totalPages?: number;
  rendered?: number[];
  images?: RenderedFile[];
  error?: string;
  errorClass?: string;
};

/**
 * Checks the exit code first, then the JSON, then the error that the script itself reports, so
 * that each failure carries its own stage.
 */
function readReport(path: string, { code, killedReason, stdout, stderr }: SandboxResult): RenderReport {
  const tail = (chars: number) => (stderr.trim() ? `: ${stderr.trim().slice(-chars)}` : "");
  if (code !== 0) {
    const how = `exit ${code ?? "none"}${killedReason ? `, ${killedReason}` : ""}`;
    throw stageError("render-exit", `Could not render ${path} (${how})${tail(600)}`);
  }
  let report: RenderReport;
  try {
    // Only the last line of the output is parsed, so lines printed earlier do no harm. Empty
    // output becomes "{}", a report without pages, and ends in the note that nothing was rendered.
    report = JSON.parse(stdout.trim().split("\n").at(-1) || "{}");
  } catch {
    throw stageError("render-parse", `Rasterizer returned unparseable output for ${path}${tail(400)}`);
  }
  if (report.error) {
    const advice = isViewable(path) ? "" : ". viewDocument shows PDFs and pictures: read other files with readDocument";
    throw stageError("render-error", `Could not render ${path}: ${report.error}${advice}`, report.errorClass);
  }
  return report;
}

function isViewable(path: string): boolean {
  const extension = extname(path).toLowerCase();
  return extension === ".pdf" || HEIC_EXTS.has(extension) || IMAGE_EXTS.has(extension);
}

/**
 * Each file stands alone: one that is too large or can't be read costs only its own page, and the
 * note names it. Entries with a malformed page or file name are passed over without a word.
 */
async function readBack(entries: RenderedFile[], { root, scratch, reportCaught }: Rendering) {
  const images: ToolImage[] = [];
  const skipped: number[] = [];
  const unreadable: number[] = [];
  for (const { page, file } of entries) {
    if (typeof page !== "number" || !Number.isInteger(page)) continue;
    if (typeof file !== "string" || !RENDER_FILE.test(file)) continue;
    try {
      const bytes = await readRenderedFile(root, scratch, file);
      if (bytes === "oversize") skipped.push(page);
      else {
        const mediaType = file.endsWith(".jpg") ? "image/jpeg" : "image/png";
        images.push({ mediaType, data: bytes.toString("base64"), pageNumber: page });
      }
    } catch (error) {
      reportCaught("tool-view-document", `read-render:${errorCode(error)}`);
      unreadable.push(page);
    }
  }
  return { images, skipped, unreadable };
}

type Viewed = {
  startPage: number;
  endPage: number | undefined;
  totalPages: number | undefined;
  count: number;
  skipped: number[];
  unreadable: number[];
};

/**
 * Lost pages come first and hide the hint about further pages. An unknown total counts as 0, so it
 * gives no such hint either. With startPage 1, endPage 3 and totalPages 12, the note says that
 * pages 1–3 of 12 are shown.
 */
function viewNote({ startPage, endPage, totalPages = 0, count, skipped, unreadable }: Viewed): string {
  if (skipped.length > 0 || unreadable.length > 0) {
    return [
      skipped.length > 0 &&
        `Pages ${skipped.join(", ")} were too large to attach even after downscaling — describe what you need from them and try readDocument instead.`,
      unreadable.length > 0 &&
        `Pages ${unreadable.join(", ")} rendered but could not be read back — call again for them.`,
    ]
      .filter(Boolean)
      .join(" ");
  }
  if (count === 0) return "No pages rendered — check the path and that it is a PDF or an image.";
  if (endPage === undefined || endPage >= totalPages) return "";
  return `Showing pages ${startPage}–${endPage} of ${totalPages}. Call again with a later startPage for more.`;
}
