/*
 * Checks that a paper is not replaced, by writeFile or by a command, while it holds content that
 * the assistant hasn't seen. A fresh workspace and registry are made before each test, and the
 * registry carries what was read and written from one call to the next. call looks up root when it
 * runs, so a test can put another workspace in its place.
 */
import { readFileSync, utimesSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { buildMatterToolRegistry } from "./registry";
import { makeWorkspace, runTool, toolContext } from "./testing";

const BRIEF = "Generated Documents/Brief.md";
/**
 * Holds the brief's path in its content, so a command that names only this plan still concerns the
 * brief.
 */
const PLAN = ".tolvo/build/brief.json";

let root: string;
let call: (tool: string, input: object) => Promise<unknown>;
beforeEach(() => {
  root = makeWorkspace({ [BRIEF]: "as filed", [PLAN]: `{"file": "${BRIEF}"}` });
  const registry = buildMatterToolRegistry({
    reportCaught: () => undefined,
    // No process is started: whatever the command, the brief is overwritten, which makes a run
    // that wasn't refused visible in the file.
    run: async () => {
      writeFileSync(join(root, BRIEF), "built anew");
      const result = { code: 0, stdout: "", stderr: "", timedOut: false, truncated: false, killedReason: null };
      return { ...result, networkEnforced: true, jailEnforced: true };
    },
  });
  call = async (name, input) => {
    const tool = registry.get(name);
    if (!tool) throw new Error(`no tool ${name}`);
    return runTool(tool, input, toolContext(root));
  };
});

let minute = 0;
const saveInWord = (text: string) => {
  writeFileSync(join(root, BRIEF), text);
  // The counter outlives a single test, and the explicit time keeps the save from sharing a
  // timestamp with the write just before it.
  minute += 60;
  utimesSync(join(root, BRIEF), 1_900_000_000 + minute, 1_900_000_000 + minute);
};
const brief = () => readFileSync(join(root, BRIEF), "utf8");

test.each([
  ["writeFile", { path: `./${BRIEF}`, content: "built anew" }],
  ["run", { command: "python3", args: ["build.py", BRIEF] }],
  ["run", { command: "python3", args: ["build.py", PLAN] }],
])("%s %j replaces a paper only as the assistant has last seen it", async (tool, input) => {
  const refused = '"Generated Documents/Brief.md" may hold changes that somebody made in Word';
  // Nothing has been read yet, so the first attempt is refused; reading the brief is what allows
  // the next one.
  await expect(call(tool, input)).rejects.toThrow(refused);
  await call("readFile", { path: BRIEF });
  await call(tool, input);
  expect(brief()).toBe("built anew");
  // The assistant's own result counts as seen, so a second replacement needs no new reading.
  await call(tool, input);

  saveInWord("with the partner's sentence");
  await expect(call(tool, input)).rejects.toThrow(refused);
  // For the run rows this shows that the refusal comes before the command, which would have left
  // "built anew".
  expect(brief()).toBe("with the partner's sentence");
});

test("a paper is the same one however its name is spelt", async () => {
  const path = "Generated Documents/Peña v. Harbor.md";
  // The name on the disk is in decomposed Unicode, while the requests use the composed form,
  // capitals or a backslash.
  root = makeWorkspace({ [path.normalize("NFD")]: "as filed" });
  const spellings = [path, path.toUpperCase(), path.replace("/", "\\")];
  for (const spelling of spellings) {
    await expect(call("writeFile", { path: spelling, content: "anew" })).rejects.toThrow("may hold changes");
  }
  await expect(call("run", { command: "python3", args: [path] })).rejects.toThrow("may hold changes");
});

test("a colleague's paper, of which only the text is here, is read before it is replaced", async () => {
  const path = "Generated Documents/Reply.md";
  // No file exists at the path itself, only its extracted text, and that is enough to refuse.
  root = makeWorkspace({ [`.tolvo/text/${path}.txt`]: "[p.1]\nDear Mr. Corrigan" });
  await expect(call("writeFile", { path, content: "anew" })).rejects.toThrow("Reply.md");
});

test("a long paper is written in sections, and they hide no change", async () => {
  const path = "Generated Documents/Memo.md";
  await call("writeFile", { path, content: "one" });
  await call("writeFile", { path, content: "two", append: true });
  // The whole content came from the assistant, so neither the appending nor this replacement needs
  // a reading.
  await call("writeFile", { path, content: "anew" });

  // Appending to an unread paper is allowed, but it must not count as having seen the rest, so the
  // replacement after it is refused.
  await call("writeFile", { path: BRIEF, content: "more", append: true });
  await expect(call("writeFile", { path: BRIEF, content: "anew" })).rejects.toThrow("Brief.md");
  // A command that names no paper goes through even though the brief is still unread.
  await call("run", { command: "python3", args: ["-c", "print(1)"] });
});
