/*
 * Tries the checks in a real thread, built for the purpose. The thread is bundled once into a
 * temporary folder, and both tests make an aside on that file, so jobs, answers and reports cross
 * a true thread boundary. The first test shows that the main thread stays free and that work goes
 * on after an idle spell; the second, that errors reach whoever gave the job.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { build } from "vite";
import { afterEach, beforeAll, expect, test } from "vitest";
import { setCrashTransport } from "../../shell/report";
import { createAside } from "./hand-to-thread";
import { matterFolder, paper, recordOf } from "./testing";

let thread: URL;

beforeAll(async () => {
  const outDir = mkdtempSync(join(tmpdir(), "thread-"));
  const entryFileNames = "check-thread.mjs";
  await build({
    configFile: false,
    logLevel: "error",
    build: {
      outDir,
      ssr: fileURLToPath(new URL("check-thread.ts", import.meta.url)),
      rolldownOptions: { output: { entryFileNames } },
    },
  });
  thread = pathToFileURL(join(outDir, entryFileNames));
});
afterEach(() => setCrashTransport(undefined));

test("a long paper is checked while the clock runs on, and reports come through", async () => {
  const reports: string[] = [];
  setCrashTransport((message) => reports.push(message));
  const aside = createAside(thread, 20);
  const text = "Lee said that “it rained on the day of the fire” and left.";
  const folder = matterFolder({ "a.docx": paper(Array(20_000).fill(text)) });
  let ticks = 0;
  // This counts only when the main thread is free: more than 20 ticks, set 5 ms apart, mean that
  // timers still had their turn while the jobs ran.
  const clock = setInterval(() => ticks++, 5);
  const [scan, missing] = await Promise.all([
    aside.scanFile(join(folder, "a.docx")),
    aside.scanFile(join(folder, "b.docx")),
  ]);
  const record = recordOf({ "sources/Lee.pdf": "No rain.\n".repeat(1_000_000) });
  const hits = await aside.findMisquotations(scan.units ?? [], "paragraph", { root: record });
  clearInterval(clock);
  expect(scan.units).toHaveLength(20_000);
  expect(missing.scanned).toBe(false);
  expect(hits).toHaveLength(1);
  expect(ticks).toBeGreaterThan(20);
  expect(reports).toEqual(["[deliverable-scan] ENOENT"]);
  // Five times the idle limit of 20 ms, so the thread has been ended and the next job has to start
  // another.
  await new Promise((resolve) => setTimeout(resolve, 100));
  expect((await aside.scanFile(join(folder, "a.docx"))).scanned).toBe(true);
});

test("an error keeps its name, and a thread that fails answers every job", async () => {
  const aside = createAside(thread);
  const broken = aside.findMissedRequirements(undefined as unknown as string, {
    fileName: "",
    root: "",
    courtFormats: [],
  });
  await expect(broken).rejects.toMatchObject({ name: "TypeError" });
  // No such file: the thread fails as it starts, and both waiting jobs must be rejected rather
  // than left hanging.
  const lost = createAside(new URL("file:///nowhere/thread.js"));
  await expect(Promise.allSettled([lost.scanFile("a"), lost.scanFile("b")])).resolves.toMatchObject([
    { status: "rejected" },
    { status: "rejected" },
  ]);
});
