import { existsSync, mkdirSync, mkdtempSync, readdirSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { describeRun, runSmokeWork } from "./self-test-work";

/** As little of a Word builder as the self-test asks for. */
const BUILDER = `import json, sys, docx
spec = json.load(open(sys.argv[1]))
paper = docx.Document()
for block in spec["blocks"]: paper.add_paragraph(block["text"])
paper.save(sys.argv[2])`;

let folder: string;
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), "tolvo-work-"));
  mkdirSync(join(folder, "skills/docx"), { recursive: true });
  mkdirSync(join(folder, "matter"));
  vi.stubEnv("TOLVO_SKILL_PYTHON", "/usr/bin/python3");
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true });
});

const work = (matterFolder = join(folder, "matter")) =>
  runSmokeWork({ skillsFolder: join(folder, "skills"), matterFolder });

test("a good build makes its documents in the jail and reads them back; what it made before counts for nothing", async () => {
  writeFileSync(join(folder, "skills/docx/make_docx.py"), BUILDER);
  const steps = await work();
  expect(steps.filter(({ ok }) => !ok)).toEqual([]);
  // The order counts as well as the names, because later steps read what earlier ones wrote.
  expect(steps.map(({ step }) => step)).toEqual(["python-start", "docx-build", "fixtures", "extract", "render"]);
  expect(readdirSync(join(folder, "matter/.tolvo/render"))).toHaveLength(1);

  // The same matter folder is used again, now with a builder that exits with code 1 and its text
  // on stderr. Python still starts, so two records come back and the later steps never run.
  writeFileSync(join(folder, "skills/docx/make_docx.py"), "raise SystemExit('no fonts')");
  const failed = await work();
  expect(failed).toHaveLength(2);
  expect(failed[1]).toMatchObject({
    step: "docx-build",
    ok: false,
    detail: expect.stringMatching(/^exit 1: .*no fonts/),
  });
  // The first run made this file. It is gone because the folder is cleared before the steps, and
  // the fixtures step wasn't reached to write it anew.
  expect(existsSync(join(folder, "matter/smoke.pdf"))).toBe(false);
});

test("a folder to reuse has to be one", async () => {
  const file = join(folder, "file");
  writeFileSync(file, "");
  const detail = `the matter to reuse is not a directory: ${file}`;
  expect(await work(file)).toEqual([{ step: "matter", ok: false, ms: 0, detail }]);
});

test.each([
  [{ code: 2, stderr: "Traceback\nKeyError: 'x'\n", timedOut: false }, "exit 2: KeyError: 'x'"],
  [{ code: -1073741819, stderr: "", timedOut: false }, "exit 0xC0000005"],
  [{ code: null, stderr: "", timedOut: true }, "no exit code (timed out)"],
])("%j reads %s", (run, text) => expect(describeRun({ stdout: "", ...run })).toBe(text));
