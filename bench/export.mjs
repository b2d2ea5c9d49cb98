/** The archive of a matter of 5,000 files against the `zip` program on the same folder, and the memory it takes. */
import { execFileSync } from "node:child_process";
import { randomBytes } from "node:crypto";
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { runnerImport } from "vite";
import { compare, timed } from "./lib/compare.mjs";

const FILES = Number(process.env.BENCH_FILES ?? 5000);
const FILE_BYTES = 100_000;

/**
 * Loads the TypeScript source directly through Vite, without a build and without the project's
 * configuration.
 */
const { module } = await runnerImport(join(import.meta.dirname, "../main/workspace/export/archive.ts"), {
  configFile: false,
  logLevel: "warn",
});
const { collectExportFiles, writeArchive } = /** @type {typeof import("../main/workspace/export/archive")} */ (module);

const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
try {
  const root = join(folder, "matter");
  for (let number = 0; number < FILES; number++) {
    const place = join(root, "sources", String(number % 50));
    // The first 50 files meet each of the 50 folders once, so creating them only then is enough.
    if (number < 50) mkdirSync(place, { recursive: true });
    // As papers are: half packs well, half not at all.
    const bytes = Buffer.concat([randomBytes(FILE_BYTES / 2), Buffer.alloc(FILE_BYTES / 2, `page ${number} `)]);
    writeFileSync(join(place, `${number}.pdf`), bytes);
  }
  // These paths must match the places written above, relative to the matter: file 123 is
  // `sources/23/123.pdf`.
  const onRecord = new Set(Array.from({ length: FILES }, (_, number) => `sources/${number % 50}/${number}.pdf`));
  let peak = 0;
  // Samples this process every 20 ms, whenever the event loop is free. The `zip` call blocks the
  // loop and runs in a process of its own, so its memory is not counted.
  const watch = setInterval(() => (peak = Math.max(peak, process.memoryUsage().rss)), 20);
  const before = process.memoryUsage().rss;
  const ours = () =>
    timed(async () => {
      const files = await collectExportFiles(root, onRecord);
      // The archive is written beside the matter folder, not inside it, so it cannot become part
      // of what is packed.
      await writeArchive(root, files, join(folder, "ours.zip"));
    });
  const theirs = () =>
    timed(async () => {
      // Given an existing archive, `zip` updates it instead of starting anew, so the previous
      // round's file has to go first. In the first round there is none, which `force` tolerates.
      rmSync(join(folder, "theirs.zip"), { force: true });
      execFileSync("zip", ["-qr", join(folder, "theirs.zip"), "sources"], { cwd: root });
    });
  await compare(`an archive of ${FILES} files`, ours, "zip", theirs, 3);
  // A running interval would keep the process from ending.
  clearInterval(watch);
  console.log(`memory at most ${Math.round((peak - before) / 1e6)} MB above the start`);
} finally {
  rmSync(folder, { recursive: true, force: true });
}
