/** Repaired court papers as an office program shows them. The pages stay in `out/documents/` to be looked at. */
import { execFileSync } from "node:child_process";
import { mkdirSync, readFileSync, writeFileSync } from "node:fs";
import { resolve } from "node:path";
import { expect, test } from "vitest";
import { makeOfficeProfile } from "../local/services/texts/conversion/office-profile";
import { conformCourtDocx } from "../main/legal/court/docx/conform";
import { presetCourtFormat } from "../shared/legal/court-rules/presets";

const SAMPLES = "main/legal/court/docx/samples";
const OUT = resolve("out/documents");
mkdirSync(OUT, { recursive: true });
/**
 * The top-level await finishes before the tests below are registered, so each print() finds its
 * profile ready.
 */
const PROFILE = await makeOfficeProfile(`${OUT}/profile`);
const run = (program: string, ...args: string[]) => execFileSync(program, args, { encoding: "utf8" });
// The first case takes this document as its source, so it has to be built before that test runs.
run("/usr/bin/python3", `${SAMPLES}/motion.py`, `${OUT}/python-docx.docx`, "30");

/** The text of each page. */
function print(name: string): string[] {
  run("soffice", PROFILE, "--headless", "--convert-to", "pdf", "--outdir", OUT, `${OUT}/${name}.docx`);
  // pdftotext ends each page with a form feed, so two pages split into three pieces, the last of
  // them empty; the slice drops it.
  return run("pdftotext", "-layout", `${OUT}/${name}.pdf`, "-").split("\f").slice(0, -1);
}

test.each([
  ["python-docx", `${OUT}/python-docx.docx`],
  ["tracked-changes", `${SAMPLES}/tracked-changes.docx`],
  ["notes", `${SAMPLES}/various-table-footnote.docx`],
  ["libreoffice", `${SAMPLES}/libreoffice.docx`],
])("%s: the repaired paper is shown whole, on the court's paper, with numbered pages", (name, source) => {
  const record = presetCourtFormat("us-district-flsd");
  const file = readFileSync(source);
  const repaired = record && conformCourtDocx(file, record, record.render, { title: "Motion" });
  writeFileSync(`${OUT}/${name}-before.docx`, file);
  writeFileSync(`${OUT}/${name}-after.docx`, repaired?.bytes ?? "");
  const before = print(`${name}-before`);
  const after = print(`${name}-after`);
  // Notes and text boxes move between the words when the pages break elsewhere.
  const wordsOf = (pages: string[]) => (pages.join(" ").match(/\p{L}{2,}/gu) ?? []).sort();
  // The words are compared as sorted lists, so a word lost or doubled still shows. Runs of at
  // least two letters count, which leaves page numbers out.
  expect(wordsOf(after)).toEqual(wordsOf(before));
  const numbers = after.map((page) => Number(page.trimEnd().split("\n").at(-1)));
  expect(numbers[0]).toBe(1);
  // The last line of each page is read as its number. Passing through a set makes the order
  // strict: 1, 2, 4 passes, while 1, 2, 2 fails because the set has only two members.
  expect(numbers).toEqual([...new Set(numbers)].sort((a, b) => a - b));
  // At 72 points to the inch, this is 8.5 by 11 inches.
  expect(run("pdfinfo", `${OUT}/${name}-after.pdf`)).toMatch(/Page size: +612 x 792/);
  // The metric twin of Times New Roman.
  expect(run("pdffonts", `${OUT}/${name}-after.pdf`)).toMatch(/LiberationSerif|TimesNewRoman/);
});
