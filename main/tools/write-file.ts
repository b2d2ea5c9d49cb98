/** The assistant's tool that writes text files into the workspace; it can't write Word, Excel or PDF files. */
import { existsSync } from "node:fs";
import { z } from "zod";
import { errorCode, type ReportCaught } from "../../shared/reports";
import { isObeyedByWindows } from "../../shared/upload-rules";
import { GENERATED_DIR, isCorpusRelPath } from "../../shared/workspace-paths";
import { expectedToolFailure } from "../agent/failure-marks";
import { buildTool } from "../agent/tool";
import { writeFileInRoot } from "../workspace/safe-paths";

const PROMPT = `Write a text file to the matter workspace. Generated work product goes under "Generated Documents/". Write a long document in sections, the first with a plain call and the rest with append: true, because one very large call can be cut off at the output limit and be lost. This tool is for text and markdown. An .html page can load no other file, not even a picture that lies beside it, and run no script: embed its pictures as data: addresses. To make a Word (.docx) or PDF deliverable, load the skill of that document type through useSkill (for an ordinary Word document, the docx skill) and render it with run.`;

/** The firm's records decide what lies among the sources; a file that belongs to none of them is cleared away. */
const NOT_KEPT = `This is a passing copy: only the firm's own records stay in that folder. Write what is to be kept under "${GENERATED_DIR}/", or have the user upload it to the matter, and say so to the user.`;

/** Under their older names Word and Excel do open HTML, and load whatever pictures it names. */
const NO_TEXT = /\.(?:pdf|docx?|dot|rtf|xlsx?|xlt|pptx?|odt|ods)$/i;

export const createWriteFileTool = ({
  isMatter,
  reportCaught,
}: {
  /** On the Desk people's own files lie among the sources, and stay. */
  isMatter: boolean;
  /**
   * Gets a short reason or an error code, never the path or the text that was to be written.
   */
  reportCaught: ReportCaught;
}) =>
  buildTool({
    name: "writeFile",
    userFacingName: () => "Write File",
    isReadOnly: false,
    isConcurrencySafe: false,
    timeout: 30_000,
    prompt: () => PROMPT,
    // The schema asks only for strings and sets no limits; which paths are turned down is decided
    // in `call`, where the message can say what to do instead.
    inputSchema: () =>
      z.object({
        path: z.string().describe("Workspace-relative path"),
        content: z.string().describe("The text to write"),
        append: z
          .boolean()
          .optional()
          .describe(
            "Add to the end of the file instead of replacing it: write a long document in sections, never as one call",
          ),
      }),
    async *call({ path, content, append = false }, { projectPath: root }) {
      // Sent before the checks, so a write that is then refused has been announced but gets no
      // "done".
      yield { type: "write", stage: "writing", path };
      // Asked first, so that a workspace that isn't there yet leads to advice to wait and retry,
      // and not to a bare file error.
      if (!existsSync(root)) {
        reportCaught("tool-write-file", "workspace-not-materialized");
        throw new Error(
          "The matter workspace has not finished syncing to this machine yet, so the file cannot be written. Wait a moment and retry this exact write; if it keeps failing, tell the user to close and reopen the matter.",
        );
      }
      // Only the end of the name counts, in either case: "Brief.DOCX" is refused and
      // "brief.docx.md" passes. This holds for appending too.
      if (NO_TEXT.test(path)) {
        throw expectedToolFailure(
          `Nothing was written: ${path} would be no proper document with text in it. Load the skill for such a document with useSkill and build it with run.`,
        );
      }
      if (isObeyedByWindows(path)) {
        throw expectedToolFailure(
          `Nothing was written: ${path} would be a program or a shortcut, and no such file may lie among a matter's documents. Write its text as .txt or .md.`,
        );
      }
      try {
        await writeFileInRoot(root, path, content, { append });
      } catch (error) {
        // The report gets the code alone. The error goes on unchanged, so the model learns that
        // the write failed and no "done" follows.
        reportCaught("tool-write-file", errorCode(error));
        throw error;
      }
      yield { type: "write", stage: "done", path, bytes: content.length };
      // Leading "./" parts are dropped before the path is judged, so "././notes.md" is treated
      // like "notes.md". The note doesn't prevent anything: by now the file has been written, and
      // the model is only told that it won't last there.
      const note = isMatter && isCorpusRelPath(path.replace(/^(?:\.\/)+/, "")) ? NOT_KEPT : undefined;
      // `bytes` is the UTF-8 size of this call's text, where "é" counts as two; after an append it
      // isn't the size of the whole file. `appended` and `note` are left out altogether when they
      // don't apply.
      return { path, bytes: Buffer.byteLength(content), ...(append && { appended: true }), ...(note && { note }) };
    },
  });
