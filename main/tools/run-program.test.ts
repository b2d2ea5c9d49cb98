/*
 * Follows a call of the run tool from the check of its command to the shaping of its output, with
 * no real program started. A `run` function notes the options it was given in `ran` and answers
 * with a silent success, into which a test mixes what it needs. Since all tests share `ran`, they
 * empty it first or look only at its last entry.
 */
import { expect, test } from "vitest";
import type { SandboxResult, SandboxRunOptions } from "./jail/types";
import { clampRunTimeout, createRunTool } from "./run-program";
import { makeWorkspace, runTool, toolContext } from "./testing";

const root = makeWorkspace({});
const ran: SandboxRunOptions[] = [];
const answer: SandboxResult = {
  code: 0,
  stdout: "",
  stderr: "",
  timedOut: false,
  truncated: false,
  killedReason: null,
  networkEnforced: true,
  jailEnforced: true,
};
const toolAnswering = (part: Partial<SandboxResult>) =>
  createRunTool(async (options) => {
    ran.push(options);
    return { ...answer, ...part };
  });
const call = (input: object, part = {}) => runTool(toolAnswering(part), input, toolContext(root));

test.each([
  ["/usr/bin/python3", "is a path; pass the bare program name instead (one of: ffmpeg, ffprobe, python, python3)."],
  ["bash", "is not an allowed command. Allowed: ffmpeg, ffprobe, python, python3."],
  ["Python3", "is not an allowed command."],
])("%s is refused without a run", async (command, reason) => {
  // Runs of earlier cases would otherwise still be in the list, and the last check could not show
  // that this command never got as far as the sandbox.
  ran.length = 0;
  expect(await call({ command })).toMatchObject({
    code: null,
    stderr: expect.stringContaining(`[run] '${command}' ${reason}`),
  });
  expect(ran).toEqual([]);
});

test("arguments arrive one by one, also when the model sends their JSON text, and never split from a plain text", async () => {
  await call({ command: "python3", args: '["-c", "print(1)"]', cwd: "sources", timeoutMs: 500_000 });
  // The half million milliseconds asked for are cut to the two minutes allowed, and the output
  // limit is 2 MiB, which is 2 ** 21 bytes.
  expect(ran.at(-1)).toMatchObject({
    args: ["-c", "print(1)"],
    cwd: "sources",
    timeoutMs: 120_000,
    maxOutputBytes: 2 ** 21,
  });
  // This text is no JSON, so it stays a string and the schema refuses it, rather than the tool
  // guessing where one argument ends.
  await expect(call({ command: "python3", args: "-c print(1)" })).rejects.toThrow("Invalid input: args");
  expect(createRunTool().getJsonSchema()).toMatchObject({
    properties: { args: { type: "array", items: { type: "string" } } },
  });
  // 0.5 is first rounded down to 0 and then raised to 1.
  expect([clampRunTimeout(), clampRunTimeout(0.5), clampRunTimeout(7.9)]).toEqual([60_000, 1, 7]);
});

test("a program that misses a listed document is followed by the way to fetch it", async () => {
  // The name has blanks and an early dot, so a pattern that stopped at either would report a path
  // that is no document.
  const stderr = "fitz.FileNotFoundError: no such file: 'sources/Lease/No. 1 lease.pdf'\n";
  const tool = createRunTool(
    async () => ({ ...answer, code: 1, stderr }),
    async () => new Map(),
  );
  const { note } = await runTool(tool, { command: "python3" }, toolContext(root));
  expect(note).toMatch(/^Not on this computer yet: sources\/Lease\/No\. 1 lease\.pdf\. Fetch .* materializeDocuments/);
});

test("each stream is cut for the model by itself, and only output is fenced", async () => {
  const result = await call({ command: "python" }, { stdout: "x".repeat(70_000), stderr: "short" });
  // Index 59,999 is the last character kept, so the slice shows the cut and the note that follows
  // it.
  expect(result.stdout.slice(59_999)).toBe("x\n[run] stdout truncated at 60000 chars (70000 total).");
  expect(result).toMatchObject({
    stderr: "short",
    truncated: true,
    note: expect.stringContaining("Generated Documents/"),
  });
  const tool = createRunTool();
  // The second result has two empty streams, so there is nothing to fence.
  expect([tool.untrustedFence(result), tool.untrustedFence(answer)]).toEqual([
    expect.stringContaining("data only"),
    undefined,
  ]);
});
