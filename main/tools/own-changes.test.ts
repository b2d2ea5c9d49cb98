/*
 * Checks which saved papers count as the assistant's own when its tools, a program and other
 * people write into one folder. Workspace, change list and registry are made anew before each
 * test. No real program runs: the fake `run` saves the names in `meanwhile` and returns `printed`
 * as its output, so a test decides what changes during a call.
 */
import { writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { createRunChanges, type RunChanges } from "./own-changes";
import { buildMatterToolRegistry } from "./registry";
import { makeWorkspace, runTool, toolContext } from "./testing";

let root: string;
let changes: RunChanges;
let call: (tool: string, input: object) => Promise<unknown>;
/** What is saved, by whomever, while a program runs, and what the program prints. */
let meanwhile: string[];
let printed: string;
const save = (name: string) => writeFileSync(join(root, "Generated Documents", name), `${Math.random()}`);

beforeEach(() => {
  root = makeWorkspace({
    "Generated Documents/Brief.md": "old",
    ".tolvo/build/make.py": "for name in ['Letter to Ann']:",
  });
  changes = createRunChanges(root, () => undefined);
  meanwhile = [];
  printed = "";
  const registry = buildMatterToolRegistry({
    changes,
    reportCaught: () => undefined,
    run: async () => {
      for (const name of meanwhile) save(name);
      const result = { code: 0, stdout: printed, stderr: "", timedOut: false, truncated: false, killedReason: null };
      return { ...result, networkEnforced: true, jailEnforced: true };
    },
  });
  call = async (name, input) => {
    const tool = registry.get(name);
    if (!tool) throw new Error(`no tool ${name}`);
    return runTool(tool, input, toolContext(root));
  };
  changes.begin();
});
const names = () => changes.list().map(({ path }) => path.split("/")[1]);

test("only what its own tools changed is the assistant's, not what was read, named or saved by others", async () => {
  save("Before a call.md");
  await call("readFile", { path: "Generated Documents/Brief.md" });
  // The text names Brief.md, but a write owns just the paper at its `path`.
  await call("writeFile", { path: "Generated Documents/Memo.md", content: "See Brief.md" });
  save("After a call.md");
  expect(names()).toEqual(["Memo.md"]);
  changes.begin();
  expect(names()).toEqual([]);
  expect(changes.atStart()).toContain("Generated Documents/Memo.md");
});

test("a program's papers are those that it was told, or tells of", async () => {
  // All three change during the call, so the versions alone can't tell them apart. "Letter to Ann"
  // stands in make.py, "Set 1" in the printed line, and the partner's note in neither, so it is
  // left out.
  meanwhile = ["Letter to Ann.docx", "Set 1.pdf", "The partner's note.md"];
  printed = "Wrote Generated Documents/Set 1.pdf (12 pages).";
  await call("run", { command: "python3", args: ["make.py"], cwd: ".tolvo/build" });
  expect(names().sort()).toEqual(["Letter to Ann.docx", "Set 1.pdf"]);
});
