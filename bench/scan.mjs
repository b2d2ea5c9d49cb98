/** A disk of 500 case folders and 40,000 files, read for an import, against `find` that asks for the same facts. */
import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { buildForBench } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

const FOLDERS = 500;
const FILES = 80;

const built = await buildForBench("scan", [
  "main/workspace/intake/read-chosen-case-folder.ts",
  "main/workspace/intake/disk-thread.ts",
]);
/** @type {typeof import("../main/workspace/intake/read-chosen-case-folder")} */
const { createCaseImport } = await import(`${built}/read-chosen-case-folder.js`);

const disk = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
process.on("exit", () => rmSync(disk, { recursive: true, force: true }));
for (let number = 0; number < FOLDERS; number += 1) {
  for (const part of ["Pleadings", "Correspondence", "Discovery/Produced"]) {
    mkdirSync(join(disk, `${number} Client`, part), { recursive: true });
  }
  for (let file = 0; file < FILES; file += 1) {
    const part = ["", "Pleadings", "Correspondence", "Discovery/Produced"][file % 4] ?? "";
    writeFileSync(join(disk, `${number} Client`, part, `${file}.txt`), "x");
  }
}
const cases = createCaseImport((area, problem) => console.error(area, problem));
cases.chooseRoot(disk);
const scan = async () => {
  const found = await cases.scanRoot();
  const count = found?.folders.reduce((sum, { fileCount }) => sum + fileCount, 0);
  if (count !== FOLDERS * FILES) throw new Error(`It found ${count} files.`);
};
await compare(
  "40,000 files in 500 case folders (aim: ratio 2)",
  () => timed(scan),
  "find",
  () => timed(async () => spawnSync("find", [disk, "-printf", "%P %s %T@\n"], { maxBuffer: 2 ** 28 })),
);
