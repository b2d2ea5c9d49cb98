/** Word files from outside, through the editor and back into a Word file: every word is still there. */
import { spawnSync } from "node:child_process";
import { mkdirSync, readdirSync, readFileSync } from "node:fs";
import { join, resolve } from "node:path";
import { expect, test } from "vitest";
import { docxParagraphs } from "../main/legal/word/docx-text";
import { docToPaper, paperToDoc } from "../shared/editor/paper";
import { wordToPaper } from "../shared/editor/word-to-paper";

const OUT = resolve("out/documents/word-drafts");
mkdirSync(OUT, { recursive: true });
const SEED = "local/services/seed/files";
const files = readdirSync(SEED, { recursive: true, encoding: "utf8" }).filter((name) => name.endsWith(".docx"));

test.each(files)("%s", (name) => {
  const bytes = readFileSync(join(SEED, name));
  const read = wordToPaper(new Uint8Array(bytes).buffer);
  if (!read.ok) return expect(read.reasons).not.toEqual([]);
  const doc = paperToDoc(read.paper);
  const built = spawnSync(
    "/usr/bin/python3",
    ["-I", "local/services/texts/build-paper.py", "resources/skills/docx", OUT, `${OUT}/built.docx`],
    { input: JSON.stringify(doc && docToPaper(doc, read.paper)), encoding: "utf8" },
  );
  expect(built.stderr).toBe("");
  expect(lettersOf(readFileSync(`${OUT}/built.docx`))).toBe(lettersOf(bytes));
});

const lettersOf = (bytes: Uint8Array) => (docxParagraphs(bytes) ?? []).join("").replace(/[^\p{L}\p{N}]/gu, "");
