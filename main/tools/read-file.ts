/**
 * The assistant's tool that reads text files of the workspace in portions; of a PDF or Word file it gets the
 * extracted text.
 */
import { existsSync, readdirSync, statSync } from "node:fs";
import { open } from "node:fs/promises";
import { extname } from "node:path";
import { z } from "zod";
import { textMirrorPath } from "../../shared/documents/text-mirror";
import { errorCode, type ReportCaught } from "../../shared/reports";
import { TOLVO_SKILLS_DIR } from "../../shared/workspace-paths";
import { TOOL_RESULT_MAX_CHARS } from "../agent/result-budget";
import { buildTool } from "../agent/tool";
import { ensureLocal, ensureTextMirror, type Hydrate, type HydrateText } from "../workspace/fetch-when-absent";
import { resolveInRoot } from "../workspace/safe-paths";
import { type LinePlace, type LineWindow, readLineWindow } from "./line-window";

/**
 * Tied to the agent's own limit for a tool result, so that the two can't drift apart when that
 * limit changes.
 */
const READ_MAX_CHARS = TOOL_RESULT_MAX_CHARS;
/**
 * 2,097,152 bytes. A file of exactly this size is still read itself; one byte more and its
 * extracted text is preferred, if there is one.
 */
const MIRROR_SWAP_BYTES = 2 * 1024 * 1024;
const BINARY_DOC_EXTS = new Set([".pdf", ".docx", ".doc", ".xlsx", ".pptx", ".rtf", ".odt"]);
const BINARY_PROBE_BYTES = 8192;
const TIMEOUT_MS = 60_000;

const PROMPT = `Read a file of the workspace by its workspace-relative path. One call returns at most ${READ_MAX_CHARS} characters. When there is more, the result's "next" and its note give the exact next call (an offset, plus startChar inside a very long line). Cite a quoted document inline as [path p.N: "exact quote"].`;

const input = z.object({
  path: z.string().describe('Workspace-relative path, for example "sources/depo.txt"'),
  offset: z.number().int().min(1).optional().describe("1-based line number to start from (for large files)"),
  limit: z.number().int().min(1).optional().describe("Maximum number of lines to return"),
  startChar: z
    .number()
    .int()
    .min(0)
    .optional()
    .describe(
      "Character to start from inside the line at offset: continues a line longer than one call returns, as the previous result's `next` says",
    ),
});

type ReadRequest = z.output<typeof input>;

export const createReadFileTool = (deps: {
  hydrate?: Hydrate;
  hydrateText?: HydrateText;
  /** Whether a file of the workspace is the application's own text, which the model is to follow. */
  isShipped?: (root: string, path: string) => boolean;
  reportCaught: ReportCaught;
}) => {
  // Remembers results by object identity: call adds the object, and untrustedOutput looks the same
  // object up. A copy made in between would count as untrusted, as does each result that was never
  // added. Being weak, the set keeps no old result in memory.
  const shipped = new WeakSet<object>();
  return buildTool({
    name: "readFile",
    userFacingName: () => "Read File",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: { when: (result) => !shipped.has(result as object) },
    timeout: TIMEOUT_MS,
    prompt: () => PROMPT,
    inputSchema: () => input,
    async *call(request, { projectPath: root }) {
      const { path } = request;
      yield { type: "read", stage: "reading", path };
      const source = await findSource(root, path, deps);
      // Not an error for the model: it gets an empty result whose note names the better tool or
      // what the folder holds.
      if ("answer" in source) return { path, ...NOTHING_READ, note: source.answer };

      // Lines count from 1 but startChar from 0, so the defaults mean the very beginning of the
      // file.
      const start = request.offset ?? 1;
      const window = await readLineWindow(source.file, start, request.limit, READ_MAX_CHARS, request.startChar ?? 0);
      yield { type: "read", stage: "done", path, lines: window.lines.length };

      const next = nextPlace(window, start);
      const note = [source.note, windowNote(window, request, next, source.isDocument)].filter(Boolean).join(" ");
      // With limit 3 in a file of 10 short lines, endLine is 3, next is offset 4 and truncated is
      // true, though the character limit cut nothing. A window without lines gives an endLine one
      // below startLine.
      const result = {
        path,
        content: window.lines.join("\n"),
        totalLines: window.totalLines,
        startLine: start,
        endLine: start + window.lines.length - 1,
        ...(request.startChar ? { startChar: request.startChar } : {}),
        truncated: window.cut || next !== undefined,
        ...(next && { next }),
        ...(note && { note }),
      };
      // Has to be this very object, the one returned below, or the lookup in shipped misses it.
      if (deps.isShipped?.(root, path)) shipped.add(result);
      return result;
    },
  });
};

const NOTHING_READ = { content: "", totalLines: 0, startLine: 0, endLine: 0, truncated: false };

/**
 * Either a file to read or a text that answers in its place; call tells them apart by the answer
 * key.
 */
type Source = { file: string; isDocument: boolean; note?: string } | { answer: string };

/** The file to read for a path: the file itself, or the extracted text that stands for it. */
async function findSource(
  root: string,
  path: string,
  { hydrate, hydrateText, reportCaught }: Parameters<typeof createReadFileTool>[0],
): Promise<Source> {
  const file = resolveInRoot(root, path);
  const mirror = resolveInRoot(root, textMirrorPath(path));
  // The extension decides, in either case of letters, before the file is looked at: "Brief.PDF" is
  // served from its extracted text or not at all, even when the file itself lies on the disk.
  if (BINARY_DOC_EXTS.has(extname(path).toLowerCase())) {
    if (await ensureTextMirror(root, path, hydrateText)) {
      return {
        file: mirror,
        isDocument: true,
        note: "Binary document — served its server-extracted text (the same content readDocument returns).",
      };
    }
    return {
      answer: `${path} is a binary document (PDF/Word/Excel) and its extracted text is not materialized locally. Use the readDocument tool to extract and read it.`,
    };
  }
  // The skill check comes before the fetch, so a wrong guess inside a skill's folder is answered
  // with what is there instead of a failed fetch and a throw.
  if (!existsSync(file)) {
    const skill = skillOf(path);
    if (skill) return { answer: skillFolderNote(root, path, skill, reportCaught) };
    const local = await ensureLocal(root, path, hydrate);
    if (!local.ok) throw new Error(`${path} not found (${local.reason}).`);
  }
  // Must follow the fetch above, as the file may have arrived just now and statSync throws on a
  // missing one.
  const { size } = statSync(file);
  // A path can be its own mirror; comparing the two keeps such a file from being announced as
  // replaced by itself. Without a mirror the large file is read directly, window by window.
  if (size > MIRROR_SWAP_BYTES && mirror !== file && existsSync(mirror)) {
    return {
      file: mirror,
      isDocument: false,
      note: `Large file (${size} bytes) — served its server-extracted text instead (the same content readDocument returns).`,
    };
  }
  if (await isBinary(file)) {
    return {
      answer: `${path} is not a text file. Use readDocument for its text, or viewDocument to look at a picture or a scan.`,
    };
  }
  return { file, isDocument: false };
}

/** Text holds no zero bytes. */
async function isBinary(path: string): Promise<boolean> {
  const file = await open(path);
  try {
    // Cut to bytesRead because the buffer starts out filled with zeros: a text of 100 bytes would
    // otherwise show 8,092 of them and pass for binary. An empty file counts as text. A zero byte
    // beyond the first 8,192 isn't noticed.
    const { buffer, bytesRead } = await file.read(Buffer.alloc(BINARY_PROBE_BYTES), 0, BINARY_PROBE_BYTES, 0);
    return buffer.subarray(0, bytesRead).includes(0);
  } finally {
    await file.close();
  }
}

/**
 * Gives the skill's name only for a path to something inside its folder. With the skills folder in
 * front, "demo/notes.md" gives "demo", while "demo" and "demo/" give undefined, since nothing is
 * left after the name.
 */
function skillOf(path: string): string | undefined {
  const [folder, hidden, name, ...rest] = path.split("/");
  return `${folder}/${hidden}` === TOLVO_SKILLS_DIR && name && rest.join("") ? name : undefined;
}

/**
 * Lists what the folder holds, without names that begin with two underscores. A missing folder is
 * an expected case and goes unreported; another error is reported, but the model still gets its
 * note, with general words in place of the list.
 */
function skillFolderNote(root: string, path: string, skill: string, reportCaught: ReportCaught): string {
  let entries: string[] = [];
  try {
    entries = readdirSync(resolveInRoot(root, `${TOLVO_SKILLS_DIR}/${skill}`)).filter((name) => !name.startsWith("__"));
  } catch (error) {
    const code = errorCode(error, "readdir");
    if (code !== "ENOENT") reportCaught("tool-read-file", code);
  }
  const list = entries.join(", ") || "the builder script and checklist";
  return `${path} does not exist. A skill's instructions come from useSkill("${skill}") — its folder holds only ${list}.`;
}

/**
 * The order of the cases matters: a line broken off in the middle is resumed before a later one is
 * offered. Otherwise reading goes on after the last line returned: start 41 with 20 lines ends at
 * 60, so next is offset 61, or undefined if the file has 60 lines.
 */
function nextPlace(window: LineWindow, start: number): LinePlace | undefined {
  if (window.resume) return window.resume;
  // The line asked for is shorter than startChar, so there is nothing more in it and the next line
  // is read from its beginning.
  if (window.startCharPast !== undefined) return start < window.totalLines ? { offset: start + 1 } : undefined;
  const end = start + window.lines.length - 1;
  return window.lines.length > 0 && end < window.totalLines ? { offset: end + 1 } : undefined;
}

function windowNote(
  { lines, totalLines, cut, startCharPast, partialLineChars, resume }: LineWindow,
  { offset, startChar = 0 }: ReadRequest,
  next: LinePlace | undefined,
  isDocument: boolean,
): string {
  const start = offset ?? 1;
  const nextCall =
    next && `offset: ${next.offset}${next.startChar === undefined ? "" : `, startChar: ${next.startChar}`}`;
  // Tested on the given offset, not on the default: an empty file has 0 lines, and a plain read of
  // it shouldn't be told that its offset is too high.
  if (offset !== undefined && start > totalLines) {
    return `offset ${start} is past the end of the file (${totalLines} lines).`;
  }
  if (startCharPast !== undefined) {
    const rest = nextCall ? `Continue with ${nextCall}.` : "Nothing further to read.";
    return `startChar ${startChar} is past the end of line ${start} (${startCharPast} characters). ${rest}`;
  }
  // A window ended by the caller's own limit gets no note; next in the result says where to go on.
  if (!cut) return "";
  const byPage = isDocument ? " For a document, readDocument with startPage/maxPages pages it by page." : "";
  // startChar counts from 0 and the note from 1, hence the + 1. resume.startChar is the first
  // character not returned, which is also the number of the last one returned: from 0 with a
  // resume at 1000, the note says 1–1000 and the next call starts at 1000.
  if (partialLineChars !== undefined) {
    const file = `the file has ${totalLines} line${totalLines === 1 ? "" : "s"}`;
    return `Line ${start} is ${partialLineChars} characters, longer than one call returns (${READ_MAX_CHARS} characters): returned characters ${startChar + 1}–${resume?.startChar} of it (${file}). The rest has NOT been read. Continue with ${nextCall}.${byPage}`;
  }
  const end = start + lines.length - 1;
  return `Returned lines ${start}–${end} of ${totalLines} — one call returns at most ${READ_MAX_CHARS} characters, so the rest has NOT been read. Continue with ${nextCall}.${byPage}`;
}
