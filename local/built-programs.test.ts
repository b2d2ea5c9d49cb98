/*
 * Runs small programs in child processes with both hooks loaded and judges them by what they
 * print. `newFolder` gives a test its own folder under `out/`; `run` starts a file and hands back
 * its two streams as promises. In the first test the order of runs matters, since a later one
 * meets the compiled file that an earlier one left.
 */
import { spawn } from "node:child_process";
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { text } from "node:stream/consumers";
import { expect, onTestFinished, test } from "vitest";

const hooks = ["readable-errors", "keep-compiled"].flatMap((name) => ["--require", resolve(`local/${name}.cjs`)]);
/**
 * 8 characters times 20,000 make 160,000, above the 100,000 from which `keep-compiled.cjs` keeps a
 * program.
 */
const FILLER = "// long\n".repeat(20_000);

/** Beside the built programs, for only those are kept. */
function newFolder(): string {
  const folder = mkdtempSync(resolve("out/program-"));
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }));
  writeFileSync(join(folder, "package.json"), '{ "type": "commonjs" }');
  return folder;
}

function run(file: string) {
  const child = spawn(process.execPath, [...hooks, file], { stdio: ["ignore", "pipe", "pipe"] });
  // The output ends when the child does, so whoever has awaited it finds the compiled file that
  // the exit handler wrote.
  return { output: text(child.stdout), errors: text(child.stderr) };
}

test("a program is kept compiled, and a changed one of the same length runs as it is now", async () => {
  const folder = newFolder();
  const file = join(folder, "program.js");
  for (const number of [25, 30]) {
    writeFileSync(file, `${FILLER}console.log(${number});`);
    for (const _start of ["first", "second"]) expect(await run(file).output).toBe(`${number}\n`);
  }
  const kept = readFileSync(`${file}.compiled`);
  // `fill` changes `kept` itself, so the last line compares with the damaged bytes. The digest at
  // the front stays, and no longer fits them.
  writeFileSync(`${file}.compiled`, kept.fill(255, kept.length / 2));
  expect(await run(file).output, "after a power cut").toBe("30\n");
  expect(readFileSync(`${file}.compiled`).equals(kept)).toBe(false);
});

test("an error names the line of the source that a program was built from", async () => {
  const folder = newFolder();
  const file = join(folder, "program.js");
  writeFileSync(file, 'function fail() { throw new Error("no"); }\nfail();\n//# sourceMappingURL=program.js.map');
  const map = { version: 3, sources: ["../../local/some-source.ts"], names: [], mappings: "AAUA;AACA" };
  writeFileSync(`${file}.map`, JSON.stringify(map));
  expect(await run(file).errors).toMatch(/Error: no\n +at fail \(\S+\/local\/some-source\.ts:11:1\)/);
});
