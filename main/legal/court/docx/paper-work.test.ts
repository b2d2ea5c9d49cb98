/*
 * Runs the gate and the repair of court papers once in a real worker thread and once without one.
 * The first test bundles the worker entry into a temporary folder and hands its URL to
 * `createPaperWork`, while an interval on the main thread counts ticks. The second gives a URL
 * that leads nowhere, so the work falls back to the calling thread. Both share one record, one
 * input and a paragraph set in Arial.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { build } from "vite";
import { expect, test, vi } from "vitest";
import { courtRecord } from "../testing";
import { createPaperWork } from "./paper-work";
import { courtPaper, paragraph, run } from "./testing";

const record = courtRecord();
const input = { title: "Motion", isFiling: true, record, preferredFaces: [] };
const arial = paragraph(run("word ", '<w:rFonts w:ascii="Arial"/>'));

test("a long paper is checked and repaired in a thread of its own, while the clock runs on", {
  timeout: 60_000,
}, async () => {
  const outDir = mkdtempSync(join(tmpdir(), "worker-"));
  await build({
    configFile: false,
    logLevel: "error",
    build: {
      outDir,
      ssr: fileURLToPath(new URL("paper-worker.ts", import.meta.url)),
      rolldownOptions: { output: { entryFileNames: "paper-worker.mjs" } },
    },
  });
  const papers = createPaperWork(pathToFileURL(join(outDir, "paper-worker.mjs")));
  // The check is synchronous, so on this thread a paper of 20,000 paragraphs would hold the
  // interval back until it was done.
  const file = courtPaper(arial.repeat(20_000));
  let ticks = 0;
  const clock = setInterval(() => ticks++, 5);
  const { violation } = await papers.courtFormatGate(file, input);
  const repaired = await papers.conformCourtDocx(file, record, record.render, input);
  clearInterval(clock);
  expect(ticks).toBeGreaterThan(1);
  expect(violation?.remaining).toEqual([]);
  expect(repaired.remaining).toEqual([]);
  expect((await papers.courtFormatGate(repaired.bytes ?? file, input)).violation).toBeUndefined();
});

test("without its thread a paper is still checked", async () => {
  // The fallback reports the failed start before it does the work, and that report is expected
  // here as a warning.
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const papers = createPaperWork(new URL("file:///nowhere/worker.js"));
  const { defect } = await papers.courtFormatGate(courtPaper(arial), input);
  expect(defect).toContain("Arial");
  expect(warn).toHaveBeenCalled();
});
