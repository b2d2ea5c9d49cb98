/** Checking and repairing a court paper of 300 pages, against only unpacking it and reading its XML. */
import { execFileSync } from "node:child_process";
import { mkdtempSync, readFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { XMLParser } from "fast-xml-parser";
import { strFromU8, unzipSync } from "fflate";
import { buildForBench } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

/**
 * A list instead of named entries gives files named after their sources: `conform.js` and
 * `presets.js`.
 */
const built = await buildForBench("court-papers", [
  "main/legal/court/docx/conform.ts",
  "shared/legal/court-rules/presets.ts",
]);
/** @type {typeof import("../main/legal/court/docx/conform")} */
const { conformCourtDocx } = await import(`${built}/conform.js`);
/** @type {typeof import("../shared/legal/court-rules/presets")} */
const { presetCourtFormat } = await import(`${built}/presets.js`);

const file = join(mkdtempSync(join(tmpdir(), "paper-")), "motion.docx");
// The script's path is relative, so the benchmark has to be started from the folder that holds
// `main`. The call blocks until the sample is written, so the next line reads a finished file.
execFileSync("/usr/bin/python3", ["main/legal/court/docx/samples/motion.py", file, "2250"]);
const bytes = readFileSync(file);
const record = presetCourtFormat("us-district-flsd");
if (!record) throw new Error("The court has no rules.");

const repair = () =>
  timed(async () => {
    const { remaining } = conformCourtDocx(bytes, record, record.render, { title: "Motion" });
    // A round that leaves findings open has done less work, and its time would say nothing about a
    // full repair.
    if (remaining.length > 0) throw new Error("The paper was not repaired.");
  });
/**
 * Both sides start from the same `bytes` in every round, so neither may change them; otherwise
 * later rounds would repair a paper that is already repaired.
 */
const read = () =>
  timed(async () => {
    const parser = new XMLParser({ ignoreAttributes: false, preserveOrder: true });
    for (const [name, data] of Object.entries(unzipSync(bytes))) {
      // Only the XML parts and relationship files are parsed; other entries, such as pictures, are
      // merely unpacked.
      if (/\.(?:xml|rels)$/.test(name)) parser.parse(strFromU8(data));
    }
  });
// An untimed round of each keeps first-run costs out of the comparison.
await repair();
await read();
await compare("300 pages checked, repaired and written (aim: ratio 1)", repair, "unpacked and parsed", read, 9);
