/** The assistant's search over the texts of a large matter against ripgrep alone on the same folder. */
import { spawnSync } from "node:child_process";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { rgPath } from "@vscode/ripgrep";
import { buildForBench } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

const FILES = 50_000;
const FILES_IN_A_FOLDER = 500;
const PAGE =
  "The witness said that the notice had been sent by certified mail, and that nobody had signed for it. ".repeat(30);

const built = await buildForBench("search", ["main/tools/search-files.ts"]);
/** @type {typeof import("../main/tools/search-files")} */
const { createSearchTool } = await import(`${built}/search-files.js`);
const tool = createSearchTool({ rgPath, reportCaught: console.error });

const root = mkdtempSync(join(tmpdir(), "bench-search-"));
try {
  for (let file = 0; file < FILES; file++) {
    const folder = join(root, ".tolvo/text/sources", `Box ${Math.floor(file / FILES_IN_A_FOLDER)}`);
    if (file % FILES_IN_A_FOLDER === 0) mkdirSync(folder, { recursive: true });
    const isHit = file % 1000 === 0;
    writeFileSync(
      join(folder, `${file}.pdf.txt`),
      `[p.1]\n${PAGE}\n\n[p.2]\n${isHit ? "the ninety-second rule" : PAGE}\n`,
    );
  }
  const query = "ninety-second rule";
  const signal = new AbortController().signal;
  const ours = () =>
    timed(async () => {
      const stream = tool.execute({ query }, { cwd: root, projectPath: root, projectId: "m", abortSignal: signal });
      for (let next = await stream.next(); ; next = await stream.next()) {
        if (!next.done) continue;
        const { matches } = /** @type {{ matches: unknown[] }} */ (next.value);
        if (matches.length !== FILES / 1000) throw new Error(`Found ${matches.length} matches.`);
        return;
      }
    });
  const alone = () =>
    timed(async () => {
      spawnSync(rgPath, ["--no-config", "--no-ignore", "--hidden", "--", query, "."], { cwd: root });
    });
  await ours();
  await compare("a search of 50,000 texts (aim: ratio 1.3)", ours, "ripgrep alone", alone, 9);
} finally {
  rmSync(root, { recursive: true });
}
