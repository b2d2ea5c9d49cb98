/**
 * The assistant's tool that reads the text of a PDF, Word or Excel file, scan or e-mail, and says when that text is
 * missing or garbled.
 */
import { existsSync, statSync } from "node:fs";
import { readFile } from "node:fs/promises";
import { extname } from "node:path";
import { z } from "zod";
import { textMirrorPath } from "../../../shared/documents/text-mirror";
import { nameUnseenLetters } from "../../../shared/text/unseen-letters";
import { decodeWindowsText } from "../../../shared/text/windows-text";
import { isCorpusRelPath } from "../../../shared/workspace-paths";
import { TOOL_RESULT_MAX_CHARS } from "../../agent/result-budget";
import { buildTool } from "../../agent/tool";
import { ensureLocal, ensureTextMirror, type Hydrate, type HydrateText } from "../../workspace/fetch-when-absent";
import { resolveInRoot } from "../../workspace/safe-paths";
import { isolatedPythonArgs } from "../jail/shipped-programs";
import type { RunInSandbox } from "../jail/types";
import { garbledRatio } from "./garbled-text";
import { type PageWindow, pageSlice, parseSegments, windowFields, withoutPageMarkers } from "./page-window";
import { scriptFor } from "./read-document-script";

/**
 * These are decoded straight from the file, with neither the server's text nor the Python
 * extractor.
 */
const TEXT_EXTS = new Set([
  ".txt",
  ".md",
  ".mdx",
  ".markdown",
  ".rst",
  ".csv",
  ".tsv",
  ".json",
  ".yaml",
  ".yml",
  ".html",
  ".htm",
  ".xml",
]);
/**
 * The extractor is the last resort for these. Any other type outside TEXT_EXTS has only the
 * server's text.
 */
const EXTRACTED_HERE = new Set([".pdf", ".docx", ".xlsx"]);
const PLAIN_TEXT_MAX_BYTES = 16 * 1024 ** 2;
const EXTRACT_TIMEOUT_MS = 120_000;
const EXTRACT_MAX_OUTPUT_BYTES = 8 * 1024 ** 2;
/**
 * Counted after the page markers are removed, so that a long scan with nothing but markers doesn't
 * pass for text.
 */
const MEANINGFUL_CHARS = 40;
const UNKNOWN = "\ufffd";
/**
 * Stops just short of U+FFFD, so the sign for an undecodable byte doesn't itself count as a letter
 * beyond ASCII.
 */
const NOT_ASCII = /[\u0080-\ufffc]/;
/**
 * The share must exceed this: 6 suspicious words of 40 make exactly 0.15 and pass, 7 make 0.175
 * and bring the warning.
 */
const GARBLED_THRESHOLD = 0.15;

const PROMPT = `Read the text of a document: PDF, Word (.docx), Excel (.xlsx), and whatever else the matter holds text of, such as scans and e-mails. readFile can't read these.
PDFs come in pages: pass startPage and maxPages and read on as far as you need. One call returns at most ${TOOL_RESULT_MAX_CHARS} characters. When a page is longer (a Word file, e-mail or text file is one long page), the note says that only a part was returned and names the exact next call (startPage and startChar): make it. The result's "next" holds the same values. A document is finished only when a note says that nothing further remains or the result has no "next".
Of a Word file you get the text as if all tracked changes were accepted. When it matters who struck or added what, fetch the file with materializeDocuments and list its w:ins and w:del elements with run. Clause numbers that Word counts by itself may be missing: name such a clause by its words.
Cite what you quote as [path p.N: "quote"].`;

const input = z.object({
  path: z.string().describe("Workspace-relative path, e.g. 'sources/complaint.pdf' or 'Client Files/bylaws.pdf'"),
  startPage: z.number().int().min(1).default(1).describe("First page to read (PDF; default 1)"),
  maxPages: z.number().int().min(1).default(25).describe("Max pages this call (PDF; default 25)"),
  startChar: z
    .number()
    .int()
    .min(0)
    .default(0)
    .describe(
      "Character of startPage to begin from, counted from 0. Use it when a note says that a page was returned in part and gives startPage and startChar: Word files, e-mails and text files are one long page, so this is how you read past their first part",
    ),
});

/**
 * The shape after parsing, when the defaults are filled in: the three numbers are always present.
 */
type ReadRequest = z.output<typeof input>;

export type ReadDocumentDeps = {
  run: RunInSandbox;
  hydrate?: Hydrate;
  hydrateText?: HydrateText;
  /** What a draft says in the window's editor while it has unsaved changes. */
  editorText?: (relPath: string) => Promise<string | null | undefined>;
};

export const createReadDocumentTool = ({ run, hydrate, hydrateText, editorText }: ReadDocumentDeps) =>
  buildTool({
    name: "readDocument",
    userFacingName: () => "Read Document",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    timeout: EXTRACT_TIMEOUT_MS + 10_000,
    prompt: () => PROMPT,
    inputSchema: () => input,
    // The sources are tried in a fixed order: unsaved draft, plain file, server's text, local
    // extraction. The first that has text answers. Missing files and texts come back as a note,
    // while a failed extraction throws.
    async *call(asked, { projectPath: root, abortSignal }) {
      const nothing = (note: string) => ({ path: asked.path, text: "", truncated: false, isUnread: true, note });
      const found = await findByName(root, asked.path, hydrate);
      if (!found.ok) return nothing(notLocal(asked.path, found.reason));
      // From here on the path is the one found, so a bare file name is answered with the full path
      // that a citation needs.
      const request = { ...asked, path: found.path };
      const { path, startPage, maxPages, startChar } = request;
      const file = resolveInRoot(root, path);
      const extension = extname(file).toLowerCase();
      const unpaged = (text: string) => pageSlice(text, startPage, maxPages, startChar, { unpaged: true });
      yield { type: "read", stage: "extracting", path };

      const draft = extension === ".docx" ? await editorText?.(path) : undefined;
      // An empty string is an answer too: the person has cleared the draft. Only null or undefined
      // leads on to the saved file.
      if (typeof draft === "string") return answer(request, unpaged(draft), UNSAVED_NOTE);

      if (TEXT_EXTS.has(extension)) {
        const local = await ensureLocal(root, path, hydrate);
        if (!local.ok) return nothing(notLocal(path, local.reason));
        // Measured before reading, so that a huge file is never loaded into memory. The file must
        // be local by now, or statSync would throw.
        const { size } = statSync(file);
        if (size > PLAIN_TEXT_MAX_BYTES) return { ...nothing(tooLarge(path, size)), truncated: true };
        return answer(request, unpaged(decodeText(await readFile(file))));
      }

      const mirror = await readMirror(root, path, hydrateText);
      if (mirror !== undefined) {
        // No page count is passed: it comes from the last marker in the mirror. A mirror without
        // markers is read as one long text.
        return answer(request, pageSlice(mirror, startPage, maxPages, startChar), mirrorNote(extension), { startPage });
      }
      if (!EXTRACTED_HERE.has(extension)) {
        // Checked only now that no text was found, to tell a folder or a wrong path from a real
        // document that has no text.
        const fault = await findPathFault(root, path, hydrate);
        return nothing(fault ?? `${noText(path, extension)} ${whatElse(extension)}`);
      }

      const local = await ensureLocal(root, path, hydrate);
      if (!local.ok) {
        return nothing(`${notLocal(path, local.reason)} Its server-extracted text is also unavailable.`);
      }
      // startChar isn't handed to the extractor. Reading on within a long page extracts again with
      // the same page arguments, and the window is cut afterwards.
      const { totalPages, text, isCut } = await extract({ run, root, abortSignal }, request);
      // A null count means a file without pages. It is read as unpaged by force, so that a line
      // "[p.3]" typed into a Word file isn't taken for a page.
      const window =
        totalPages === null ? unpaged(text) : pageSlice(text, startPage, maxPages, startChar, { totalPages });
      yield { type: "read", stage: "done", path };
      // For an uncut file the expression yields false or undefined, which the next line turns into
      // no note.
      const note = extension === ".pdf" ? pdfQualityNote(window, text) : isCut && cutNote(text, extension);
      return answer(request, window, note || undefined, totalPages === null ? {} : { startPage });
    },
  });

function answer(
  { path, startChar }: ReadRequest,
  window: PageWindow,
  leadingNote?: string,
  place: { startPage?: number } = {},
) {
  const note = joinNotes(leadingNote, window.note);
  // The note on the source or quality stands before the one on how to read on. When both are empty
  // the field is left out.
  return { path, text: window.text, ...place, ...windowFields(window, startChar), ...(note && { note }) };
}

export function joinNotes(...parts: (string | undefined)[]): string | undefined {
  return parts.filter(Boolean).join(" ") || undefined;
}

/** Programs on Windows still write UTF-16, and say so in the first two bytes, or one byte for each character. */
function decodeText(bytes: Buffer): string {
  // The bytes FF FE give "fffe" and so little-endian UTF-16, FE FF big-endian. Anything else, a
  // file shorter than two bytes included, is tried as UTF-8.
  const mark = bytes.subarray(0, 2).toString("hex");
  const text = new TextDecoder({ fffe: "utf-16le", feff: "utf-16be" }[mark] ?? "utf-8").decode(bytes);
  // Undecodable bytes and no other letter beyond ASCII suggest a one-byte encoding: "café" with é
  // as the single byte E9 fails as UTF-8 and is decoded again. If even one such letter came out
  // right, the text stays UTF-8 with its few unknown signs.
  const hasOnlyUnknown = text.includes(UNKNOWN) && !NOT_ASCII.test(text);
  return hasOnlyUnknown ? decodeWindowsText(bytes) : nameUnseenLetters(text);
}

/** The text that the server extracted, unless there is next to nothing in it. */
async function readMirror(root: string, path: string, hydrateText?: HydrateText): Promise<string | undefined> {
  if (!(await ensureTextMirror(root, path, hydrateText))) return undefined;
  const mirror = resolveInRoot(root, textMirrorPath(path));
  // A mirror file that isn't there counts as empty and so falls under the minimum below.
  const text = existsSync(mirror) ? await readFile(mirror, "utf8") : "";
  // The markers are removed only for measuring. The text returned keeps them, since pageSlice
  // needs them to find the pages.
  return withoutPageMarkers(text).length >= MEANINGFUL_CHARS ? text : undefined;
}

/** A name without its folder is enough where only one document of the matter has it. */
async function findByName(
  root: string,
  path: string,
  hydrate?: Hydrate,
): Promise<{ ok: true; path: string } | { ok: false; reason: string }> {
  // A path with a folder in it, or a file that exists under the root, is taken as it stands. So is
  // everything when there is no hydrate to ask.
  if (!hydrate || /[\\/]/.test(path) || existsSync(resolveInRoot(root, path))) return { ok: true, path };
  const looked = await hydrate(path, { onlyLook: true });
  if (looked.ok) return { ok: true, path };
  // Without liesAt the failed look is passed on with its reason, which the caller puts into its
  // note.
  return looked.liesAt === undefined ? looked : { ok: true, path: looked.liesAt };
}

/** A wrong path must not pass for a document without a text. */
async function findPathFault(root: string, path: string, hydrate?: Hydrate): Promise<string | undefined> {
  const file = resolveInRoot(root, path);
  if (existsSync(file)) {
    // An existing file is no path fault: undefined lets the caller say that the document has no
    // readable text.
    return statSync(file).isDirectory() ? `${path} is a folder: see with listFiles what is in it.` : undefined;
  }
  // Either way this only looks: hydrate is called with onlyLook, and ensureLocal gets no hydrate
  // to fetch with.
  const isOurs = hydrate && isCorpusRelPath(path);
  const looked = await (isOurs ? hydrate(path, { onlyLook: true }) : ensureLocal(root, path));
  return looked.ok ? undefined : notLocal(path, looked.reason);
}

/**
 * What the Python script prints as JSON. A null totalPages marks a file without pages, and error
 * can be set even when the program exits with 0.
 */
type ExtractReport = { totalPages: number | null; text: string; isCut?: boolean; error?: string };

async function extract(
  { run, root, abortSignal }: { run: RunInSandbox; root: string; abortSignal: AbortSignal },
  { path, startPage, maxPages }: ReadRequest,
): Promise<ExtractReport> {
  const { code, stdout, stderr } = await run({
    root,
    command: "python3",
    args: isolatedPythonArgs(scriptFor(path), path, String(startPage), String(maxPages)),
    timeoutMs: EXTRACT_TIMEOUT_MS,
    maxOutputBytes: EXTRACT_MAX_OUTPUT_BYTES,
    denyFork: true,
    signal: abortSignal,
  });
  if (code !== 0) {
    // The program's own message is preferred. The exit code stands in when stderr is blank, and
    // "none" when there is no code either.
    const detail = stderr.trim() || `exit ${code ?? "none"}`;
    throw new Error(
      `Could not extract ${path}: ${detail}. (Document extraction needs python3 + pypdf/python-docx/openpyxl.)`,
    );
  }
  const report = parseReport(stdout);
  if (!report) throw new Error(`Extractor returned unparseable output for ${path}`);
  if (report.error) throw new Error(`Could not extract ${path}: ${report.error}`);
  // Done before any window is cut, so startChar counts in the text as the model sees it,
  // replacements included.
  return { ...report, text: nameUnseenLetters(report.text) };
}

function parseReport(output: string): ExtractReport | undefined {
  try {
    return JSON.parse(output);
  } catch {
    // Broken JSON becomes undefined, so that the caller can name the document in its error.
    return undefined;
  }
}

const UNSAVED_NOTE =
  "This draft has unsaved edits in the editor — this is its text as the person sees it now. The Word file on disk is the last saved version and is older.";

/** Only these may have been scanned: words typed into a file are no guess. */
const SCANNED = /^\.(?:pdf|jpe?g|png|tiff?|webp|heic|gif|bmp)$/;
const mirrorNote = (extension: string) =>
  `Read from server-extracted text${SCANNED.test(extension) ? " (OCR-quality)" : ""}.`;

const notLocal = (path: string, reason: string) =>
  `${path} is not materialized locally and could not be fetched (${reason}).`;

const tooLarge = (path: string, bytes: number) =>
  `${path} is ${Math.round(bytes / 1024 ** 2)} MB of plain text — too large to read here. Read it with readFile using offset/limit (line windows), or find the part you need with search first.`;

const noText = (path: string, extension: string) =>
  `No readable text is available for ${path} (${extension || "no extension"}). Server extraction returned nothing and this format can't be extracted locally.`;

const SEEN_NOT_READ = /^\.(?:jpe?g|png|gif|webp|bmp|tiff?|heic|heif)$/;
const WATCHED = /^\.(?:mp4|mov|m4v|avi|mkv|webm|wmv|mpe?g|3gp)$/;
const HEARD = /^\.(?:mp3|wav|m4a|aac|ogg|opus|flac|wma|amr)$/;

/**
 * Reached only for types that are neither plain text nor extracted here, which is why PDF, Word
 * and Excel have no case.
 */
function whatElse(extension: string): string {
  if (SEEN_NOT_READ.test(extension)) return "Look at it with viewDocument.";
  if (WATCHED.test(extension)) return "Look at it with viewVideo.";
  if (HEARD.test(extension))
    return "Ask the user for a transcript, or to wait until the recording has been transcribed.";
  if (extension === ".eml") return "Read the message as it was sent with readFile.";
  return "Ask the user to add a PDF or Word copy of it to the matter.";
}

/**
 * Expects the whole extracted text, not the window, as its length tells how far the extraction
 * got.
 */
const cutNote = (text: string, extension: string) =>
  `Only the first ${extension === ".xlsx" ? `${text.split("\n").length} lines of the workbook` : `${text.length} characters of the file`} were extracted; the rest of it has NOT been read. Where it matters, read it with run (python3), or ask the user for the part you need.`;

function pdfQualityNote(window: PageWindow, text: string): string | undefined {
  if (window.isPastEnd) return undefined;
  // Judged on all the extracted text: a window may be short only because it holds the end of a
  // page.
  if (withoutPageMarkers(text).length < MEANINGFUL_CHARS) {
    return "Extracted almost no text — this PDF is likely scanned (image-only). Use the viewDocument tool to READ IT VISUALLY (renders the pages as images you can see).";
  }
  // Judged on the window alone, so the warning concerns the pages the model is about to read.
  // garbledRatio gives 0 below 30 words, so a short window isn't called garbled.
  if (garbledRatio(window.text) <= GARBLED_THRESHOLD) return bareNote(window.text);
  return "⚠ This text looks GARBLED — a scanned PDF with a bad embedded text layer. Do NOT rely on it: the server may still be OCRing this document (re-read shortly), or use the viewDocument tool to read the pages visually.";
}

/** A signed page or an exhibit is often the only scan in a document. */
function bareNote(text: string): string | undefined {
  // "[p.3]", an empty line, then "[p.4]" and words names page 3 only. A page returned in part has
  // no marker of its own and is never listed.
  const bare = parseSegments(text).filter(({ content }) => content.trim() === "");
  if (bare.length === 0) return undefined;
  return `No text on page ${bare.map(({ page }) => page).join(", ")}: blank, or a picture that only viewDocument shows.`;
}
