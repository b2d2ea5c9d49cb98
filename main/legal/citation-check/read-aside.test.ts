/*
 * Proves that a long paper gives the same reading in a worker thread as on the main one, and that
 * a missing worker costs time but no result. The first test builds the real worker into a
 * temporary folder and passes its address as the third argument of readDraftAside. The second
 * passes an address where nothing lies, which forces the fallback.
 */
import { mkdtempSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { fileURLToPath, pathToFileURL } from "node:url";
import { build } from "vite";
import { expect, test, vi } from "vitest";
import { replaceLearnedRuleForms } from "../../../shared/legal/citations/known-rule-forms";
import { readDraft } from "../../../shared/legal/verifier/read-draft";
import { readDraftAside } from "./read-aside";

/**
 * A thousand repeats are far above the 60,000 characters up to which the text is read at once.
 */
const PAGE = `Section 1331 provides: “The district courts shall have original jurisdiction of all civil actions.” 28 U.S.C. § 1331.
Lujan v. Defenders of Wildlife, 504 U.S. 555 (1992). Ga. St. Bar R. 4-102(d). See Local Rule 7.1.\n\n`;

test("a long paper is read in a thread of its own, with the forms learned here, while the clock runs on", async () => {
  const outDir = mkdtempSync(join(tmpdir(), "worker-"));
  await build({
    configFile: false,
    logLevel: "error",
    build: {
      outDir,
      ssr: fileURLToPath(new URL("draft-worker.ts", import.meta.url)),
      rolldownOptions: { output: { entryFileNames: "draft-worker.mjs" } },
    },
  });
  replaceLearnedRuleForms([{ jurisdiction: "ga", written: "Ga. St. Bar R.", keyPrefix: "sbr-", colonToHyphen: 0 }]);
  const paper = PAGE.repeat(1000);
  let ticks = 0;
  // The interval can fire only while the main loop is free.
  const clock = setInterval(() => ticks++, 5);
  const reading = await readDraftAside(paper, {}, pathToFileURL(join(outDir, "draft-worker.mjs")));
  clearInterval(clock);
  expect(ticks).toBeGreaterThan(1);
  expect(reading).toEqual(readDraft(paper));
  // The jurisdiction, the learned prefix and the number make the key: ga, sbr- and 4-102.
  expect(reading.citations.map(({ citation }) => citation.key ?? citation.raw)).toContain("ga:sbr-4-102");
});

test("without its thread a long paper is still read", async () => {
  const warn = vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const reading = await readDraftAside(PAGE.repeat(1000), {}, new URL("file:///nowhere/draft-worker.js"));
  expect(reading.citations.length).toBeGreaterThan(0);
  expect(warn).toHaveBeenCalled();
});
