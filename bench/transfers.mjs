/** Files to and from the storage against `curl` on the same storage, and the memory that takes. */
import { execFileSync, fork } from "node:child_process";
import { mkdtempSync, rmSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { load } from "./lib/built.mjs";
import { compare, timed } from "./lib/compare.mjs";

/**
 * The size is counted in units of 1024 ** 2, so BENCH_MB=64 gives 67,108,864 bytes; unset, it is 1
 * GiB.
 */
const BYTES = Number(process.env.BENCH_MB ?? 1024) * 1024 ** 2;

// `process.send` exists only in a process started with an IPC channel, as `fork` does below. So
// this module plays both parts: run by hand it measures, forked by itself it serves.
if (process.send) {
  // The storage is a process of its own, as everywhere.
  const { startStorage } = await load("local/services/storage/index.ts");
  const { createClock } = await load("local/services/clock.ts");
  const { url, keys } = await startStorage({ data: process.argv[2], clock: createClock() });
  process.send({ origin: url, keys });
} else {
  const folder = mkdtempSync(join(tmpdir(), "tolvo-bench-"));
  const storage = fork(fileURLToPath(import.meta.url), [join(folder, "storage")]);
  try {
    // The child sends its one message after `startStorage` has resolved, so nothing is measured
    // against a storage still starting.
    const access = await new Promise((done) => storage.once("message", done));
    await measure(folder, /** @type {import("../shared/presign").StorageAccess} */ (access));
  } finally {
    storage.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}

/** @param {string} folder @param {import("../shared/presign").StorageAccess} access */
async function measure(folder, access) {
  /** @type {typeof import("../shared/presign")} */
  const { presign } = await load("shared/presign.ts");
  /** @type {typeof import("../main/files/upload")} */
  const { putFile } = await load("main/files/upload.ts");
  /** @type {typeof import("../main/files/resumable-download")} */
  const { streamToFile } = await load("main/files/resumable-download.ts");
  const source = join(folder, "source");
  writeFileSync(source, Buffer.alloc(BYTES, "page "));
  // Both addresses name the same key, so the downloads fetch what the uploads left there. The two
  // comparisons have to stay in this order.
  const [there, back] = await Promise.all([
    presign(access, { method: "PUT", key: "film" }),
    presign(access, { method: "GET", key: "film" }),
  ]);
  /** @param {string[]} args */
  const curl = (...args) => timed(async () => execFileSync("curl", ["--silent", "--fail", ...args]));

  // This is the memory of this process alone: curl runs as a child and is not in it. The peak is
  // sampled every 20 ms, and no sample is taken while `execFileSync` blocks the event loop.
  const before = process.memoryUsage().rss;
  let peak = before;
  const watch = setInterval(() => (peak = Math.max(peak, process.memoryUsage().rss)), 20);
  const size = `${BYTES / 1024 ** 2} MB`;
  const up = () => timed(() => putFile(there, {}, source));
  await compare(`${size} to the storage`, up, "curl", () => curl("--upload-file", source, there), 3);
  const target = join(folder, "target");
  const down = () => timed(() => streamToFile(back, target));
  await compare(`${size} from the storage`, down, "curl", () => curl("--output", target, back), 3);
  clearInterval(watch);
  console.log(`memory at most ${Math.round((peak - before) / 1e6)} MB above the start`);
}
