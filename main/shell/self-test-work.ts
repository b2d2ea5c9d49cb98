/** The work by which a build proves itself: it makes documents in a throw-away folder and reads them back. */
import { cpSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, statSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { TOLVO_RENDER_DIR } from "../../shared/workspace-paths";
import { scriptFor } from "../tools/documents/read-document-script";
import { RASTER_PY } from "../tools/documents/render-scripts";
import { runInSandbox } from "../tools/jail/run";
import { isolatedPythonArgs } from "../tools/jail/shipped-programs";
import type { SandboxResult } from "../tools/jail/types";

/**
 * Holds for each Python run, not for the whole: the extract step alone starts up to three.
 */
const RUN_LIMIT_MS = 120_000;
const MAX_OUTPUT_BYTES = 4 * 1024 * 1024;
const MIN_IMAGE_BYTES = 500;

const DOCX = "Generated Documents/smoke.docx";
/**
 * The keys are paths within the matter folder. They drive both the reading back and the clearing
 * of a reused folder, so a file added here also needs a step that makes it. Each text differs, so
 * one document can't pass for another.
 */
const MARKERS = { [DOCX]: "SMOKE-DOCX-7Q4", "smoke.xlsx": "SMOKE-XLSX-3K8", "smoke.pdf": "SMOKE-PDF-9M2" };
const SPEC = {
  title_block: { title: "Smoke test", byline: "Tolvo Law release gate" },
  blocks: [{ type: "paragraph", text: `${MARKERS[DOCX]} — the packed app built this document.` }],
};
/**
 * Prints its word only after both files are saved, so the word vouches for them. The second PDF
 * page stays empty.
 */
const FIXTURES_PY = `
import fitz, openpyxl
book = openpyxl.Workbook()
book.active["A1"] = "${MARKERS["smoke.xlsx"]}"
book.active["B2"] = 42
book.save("smoke.xlsx")
paper = fitz.open()
paper.new_page().insert_text((72, 72), "${MARKERS["smoke.pdf"]}")
paper.new_page()
paper.save("smoke.pdf")
print("fixtures ok")
`;

export type StepRecord = { step: string; ok: boolean; ms: number; detail?: string };
type Run = Pick<SandboxResult, "code" | "stdout" | "stderr" | "timedOut">;

/**
 * Prepares the folder, then runs the steps in it and returns their records; a failing step becomes
 * a record, not a rejection. An unusable folder gives a single "matter" record. The folder isn't
 * deleted here, so removing it is up to the caller.
 */
export async function runSmokeWork(options: {
  skillsFolder: string;
  /** A folder of an earlier run to work in; otherwise a new one is made. */
  matterFolder?: string | undefined;
  onMatter?: (folder: string) => void;
}): Promise<StepRecord[]> {
  let root: string;
  try {
    root = prepareFolder(options.matterFolder);
  } catch (error) {
    return [{ step: "matter", ok: false, ms: 0, detail: describe(error) }];
  }
  // Told before the first step, so the caller knows the folder even when the work fails halfway.
  options.onMatter?.(root);

  const python = (...args: string[]) =>
    runInSandbox({ root, command: "python3", args, timeoutMs: RUN_LIMIT_MS, maxOutputBytes: MAX_OUTPUT_BYTES });
  /** Runs a program that has to say a word; gives what went wrong. */
  const expectWord = async (word: string, program: string) => {
    const run = await python("-c", program);
    // Exit code 0 alone isn't enough: a program that ended quietly without doing its work would
    // pass.
    return run.code === 0 && run.stdout.includes(word) ? undefined : describeRun(run);
  };

  // The steps run in the order written here. Extract needs the files of docx-build and fixtures,
  // and render needs the PDF of fixtures.
  return runSteps({
    "python-start": () => expectWord("smoke-python-ok", 'print("smoke-python-ok")'),
    "docx-build": async () => {
      for (const folder of [".tolvo/skills", ".tolvo/build", "Generated Documents"]) {
        mkdirSync(join(root, folder), { recursive: true });
      }
      // The skill is copied into the matter folder because that is the root given to the sandbox.
      cpSync(join(options.skillsFolder, "docx"), join(root, ".tolvo/skills/docx"), { recursive: true });
      writeFileSync(join(root, ".tolvo/build/smoke.spec.json"), JSON.stringify(SPEC));
      const run = await python(findBuilder(join(root, ".tolvo/skills/docx")), ".tolvo/build/smoke.spec.json", DOCX);
      if (run.code !== 0) return describeRun(run);
      // A .docx is a zip archive, which begins with the letters PK. If the builder wrote nothing,
      // reading throws and the error becomes the step's detail.
      const isZip = readFileSync(join(root, DOCX)).subarray(0, 2).toString() === "PK";
      return isZip ? undefined : "the built .docx is not a zip file";
    },
    fixtures: () => expectWord("fixtures ok", FIXTURES_PY),
    extract: async () => {
      for (const [file, marker] of Object.entries(MARKERS)) {
        const problem = readExtract(await python(...isolatedPythonArgs(scriptFor(file), file, "1", "5")), marker);
        if (problem) return `${file}: ${problem}`;
      }
      return undefined;
    },
    render: async () => {
      const run = await python(
        ...isolatedPythonArgs(RASTER_PY, join(root, "smoke.pdf"), TOLVO_RENDER_DIR, "1", "1", "72"),
      );
      if (run.code !== 0) return describeRun(run);
      const folder = join(root, TOLVO_RENDER_DIR);
      // The render folder was cleared beforehand, so an image found here comes from this run.
      const image = readdirSync(folder).find((name) => name.endsWith(".png"));
      if (!image) return "no page image was written";
      const { size } = statSync(join(folder, image));
      return size > MIN_IMAGE_BYTES ? undefined : `page image is only ${size} bytes`;
    },
  });
}

function findBuilder(skill: string): string {
  // Matches the whole file name at any depth, with either system's separator: scripts/make_docx.py
  // fits, remake_docx.py doesn't.
  const name = readdirSync(skill, { recursive: true, encoding: "utf8" }).find((path) =>
    /(?:^|[\\/])make_docx\.py$/.test(path),
  );
  if (!name) throw new PlainFailure("the docx skill has no make_docx.py");
  return join(skill, name);
}

/** Each step runs only when all before it succeeded. */
async function runSteps(steps: Record<string, () => Promise<string | undefined>>): Promise<StepRecord[]> {
  const records: StepRecord[] = [];
  for (const [step, run] of Object.entries(steps)) {
    const startedAt = Date.now();
    // Undefined means success. Only a rejected promise is caught here, so a step has to be async
    // for its throws to become a detail.
    const detail = await run().catch(describe);
    records.push({
      step,
      ok: detail === undefined,
      ms: Date.now() - startedAt,
      ...(detail !== undefined && { detail }),
    });
    if (detail !== undefined) break;
  }
  return records;
}

/** A failure whose text says all. */
class PlainFailure extends Error {}

function describe(error: unknown): string {
  if (error instanceof PlainFailure) return error.message;
  return error instanceof Error ? `${error.name}: ${error.message}` : String(error);
}

/** A folder of an earlier run loses what that run has made, so that nothing old can pass for new. */
function prepareFolder(reused: string | undefined): string {
  if (!reused) return mkdtempSync(join(tmpdir(), "tolvo-law-smoke-matter-"));
  // Without throwIfNoEntry a missing path would throw; this way it gets the same message as a path
  // that is a file.
  if (!statSync(reused, { throwIfNoEntry: false })?.isDirectory()) {
    throw new PlainFailure(`the matter to reuse is not a directory: ${reused}`);
  }
  for (const output of [...Object.keys(MARKERS), TOLVO_RENDER_DIR]) {
    rmSync(join(reused, output), { recursive: true, force: true });
  }
  return reused;
}

/**
 * Checks from the outside in: exit code, JSON, the extractor's own error, then the marker. An
 * answer without text becomes the string "undefined" and so fails for want of the marker.
 */
function readExtract(run: Run, marker: string): string | undefined {
  if (run.code !== 0) return describeRun(run);
  let answer: { text?: unknown; error?: unknown };
  try {
    answer = JSON.parse(run.stdout);
  } catch {
    return "extractor output was not JSON";
  }
  if (answer.error) return String(answer.error);
  return String(answer.text).includes(marker) ? undefined : "extracted text is missing the marker";
}

/**
 * Puts a run into one line. Code -1073741819 becomes 3221225477 through the unsigned shift and
 * shows as 0xC0000005, while codes from 0 to 65535 stay decimal.
 */
export function describeRun({ code, stderr, timedOut }: Run): string {
  const known = typeof code === "number";
  // Windows tells its faults in numbers that only mean something in hexadecimal.
  const shown = known && (code < 0 || code > 0xffff) ? `0x${(code >>> 0).toString(16).toUpperCase()}` : code;
  // A Python traceback names its error last: "Traceback\nKeyError: 'x'\n" gives KeyError: 'x'.
  // Empty stderr adds nothing.
  const lastLine = stderr.trim().split("\n").at(-1)?.trim().slice(0, 300);
  return `${known ? `exit ${shown}` : "no exit code"}${timedOut ? " (timed out)" : ""}${lastLine ? `: ${lastLine}` : ""}`;
}
