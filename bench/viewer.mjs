/** How soon a long PDF and a long Word file can be read, against the bare libraries, and how the PDF scrolls. */
import { execFileSync } from "node:child_process";
import { mkdirSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { openBenchPage } from "./lib/bench-page.mjs";
import { compare } from "./lib/compare.mjs";

const ROUNDS = Number(process.env.BENCH_ROUNDS ?? 5);
/**
 * Handed to Python as it is, with the folder as its argument; it needs `python-docx` and
 * `reportlab`. The PDF gets 300 pages of 40 numbered lines, the Word file 100 headings with six
 * paragraphs each and a page break after them.
 */
const MAKE = `
import sys
from docx import Document
from reportlab.pdfgen import canvas
folder = sys.argv[1]
line = "the witness said on the record what she had seen that morning at the corner of the street"
record = canvas.Canvas(folder + "/record.pdf", pagesize=(612, 792))
for page in range(300):
    record.setFont("Times-Roman", 12)
    for row in range(40): record.drawString(72, 720 - row * 16, f"{page + 1}:{row + 1} {line}")
    record.showPage()
record.save()
brief = Document()
for page in range(100):
    brief.add_heading(f"Point {page + 1}", 2)
    for part in range(6): brief.add_paragraph((line + ". ") * 5)
    brief.add_page_break()
brief.save(folder + "/brief.docx")`;

const viewer = await openBenchPage("viewer");
try {
  const folder = fileURLToPath(new URL("../out/bench/viewer/files", import.meta.url));
  mkdirSync(folder, { recursive: true });
  execFileSync("/usr/bin/python3", ["-c", MAKE, folder]);
  const page = await viewer.open();
  // The page's own script sets `globalThis.viewer`; calling it before that would fail.
  await page.waitForFunction("globalThis.viewer");
  /** @param {"openPdf" | "openWord"} open @param {string} file @param {boolean} bare */
  const run = (open, file, bare) => () =>
    page.evaluate(
      ([how, path, isBare]) => globalThis.viewer[how](path, isBare),
      /** @type {const} */ ([open, file, bare]),
    );
  // Addresses as the page asks for them; the files were written to the `files` folder above.
  const [pdf, word] = ["/files/record.pdf", "/files/brief.docx"];
  const first = "first page of 300 (aim: ratio 1.2)";
  await compare(first, run("openPdf", pdf, false), "pdfjs-dist alone", run("openPdf", pdf, true), ROUNDS);
  const pages = "a Word file of 100 pages (aim: ratio 1.2)";
  await compare(pages, run("openWord", word, false), "docx-preview alone", run("openWord", word, true), ROUNDS);
  // The comparison before left a Word file open, so the PDF is opened again, in the full viewer,
  // for the scrolling.
  await run("openPdf", pdf, false)();
  const { frames, megabytes } = await page.evaluate(() => globalThis.viewer.scroll());
  // The 99th percentile: of 200 frames sorted by length it takes index 198, the second longest.
  // Without any frames the index finds nothing, and NaN is printed.
  const slow = frames.toSorted((a, b) => a - b)[Math.floor(frames.length * 0.99)] ?? Number.NaN;
  console.log(
    `scrolling it: 99 of 100 frames under ${slow.toFixed(0)} ms; ${megabytes.toFixed(0)} MB of pictures at its end`,
  );
} finally {
  await viewer.close();
}
