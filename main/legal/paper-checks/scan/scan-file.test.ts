/*
 * Writes small files into fresh temporary folders, scans them through the same entry the program
 * uses, and compares the answer with what each kind of file should give. The placeholder finder is
 * also tried directly on bare strings, since its patterns and snippets don't depend on a file.
 * Word files and workbooks are put together from XML parts, so a test shows just the markup its
 * expectation rests on. Crash reports go through a transport shared by the whole module, which one
 * test replaces with a list to tell refusals from failures.
 */
import { join } from "node:path";
import { afterEach, expect, test, vi } from "vitest";
import { setCrashTransport } from "../../../shell/report";
import { documentXml, makeDocx, W } from "../../word/testing";
import { matterFolder, paper, paragraph } from "../testing";
import { scanPlaceholders } from "./placeholders";
import { isHostScannableDeliverable, scanFile } from "./scan-file";

// The transport outlives a test, so a list set in one would go on collecting reports from the
// next.
afterEach(() => setCrashTransport(undefined));

// Each row gives a text and its hits in the order of the patterns, blanks last. An authority
// placeholder without its bracket runs to the end of the text, while an unclosed "[cite" gives
// nothing. The second "[DATE]" is missing from the expected hits because a blank is told once per
// paper.
test.each([
  ["See [AUTHORITY NEEDED: notice of claim", ["authority_needed: [AUTHORITY NEEDED: notice of claim"]],
  [
    "[Citation omitted] and [citation] but [cited] above",
    ["cite_placeholder: [Citation omitted]", "cite_placeholder: [citation]"],
  ],
  ["[cite never closed", []],
  ["[●], [•] and [____]", ["bullet_placeholder: [●]", "bullet_placeholder: [•]", "bullet_placeholder: [____]"]],
  [
    "[PROPOSED] order. Dated: [DATE]. [CONFERRAL TO BE COMPLETED] Signed on [DATE]. [SIGNATURE PAGE FOLLOWS]",
    ["blank: [DATE]", "blank: [CONFERRAL TO BE COMPLETED]"],
  ],
  [
    "Division [DIVISION], [ZIP CODE], born [DATE OF BIRTH], [JUDGE]. [STATE OF FLORIDA] [SEAL] [REDACTED]",
    ["blank: [DIVISION]", "blank: [ZIP CODE]", "blank: [DATE OF BIRTH]", "blank: [JUDGE]"],
  ],
  ["TODO and TBD, not todo or mastodon", ["todo: TODO", "tbd: TBD"]],
  ["Case 24-cv-01234-XXXX under Article XXX, for $XXX", ["xxx: XXX"]],
  [`{{name}} owes \${amount}`, ["template_field: {{name}}", `template_literal: \${amount}`]],
])("%j", (text, expected) => {
  expect(scanPlaceholders([text], "line").map(({ pattern, match }) => `${pattern}: ${match}`)).toEqual(expected);
});

test("hits come unit by unit, each with whole words around it, and no more than can be read", () => {
  // Twenty words make 140 characters on each side, but only 60 are taken. Before the match that is
  // "mly " and eight whole words of seven characters; the torn word is dropped, which leaves
  // eight.
  const text = `${"firmly ".repeat(20)}TBD${" firmly".repeat(20)}`;
  const snippet = `…${"firmly ".repeat(8)}TBD${" firmly".repeat(8)}…`;
  // The empty first unit gives no hit but still counts, so the match lies in unit 2: units are
  // numbered from one.
  expect(scanPlaceholders(["", text], "line")).toMatchObject([{ unit: 2, unitKind: "line", snippet }]);
  // This match is 240 characters long, twice the cap, so it ends at a whole word and loses its
  // closing bracket.
  const [long] = scanPlaceholders([`[AUTHORITY NEEDED: ${"negligence ".repeat(20)}]`], "line");
  expect(long?.match).toMatch(/ negligence…$/);
  expect(scanPlaceholders(Array(30).fill("TODO"), "line")).toHaveLength(25);
});

/**
 * Each call makes its own folder, so the tests can use a name such as "a.docx" again with other
 * content.
 */
async function scan(name: string, content: string | Uint8Array) {
  return scanFile(join(matterFolder({ [name]: content }), name));
}

test("text files are read by lines, pages without their tags, styles and scripts", async () => {
  // Splitting an empty text still gives one empty line, hence one unit and an empty body.
  expect(await scan("a.txt", "")).toEqual({ scanned: true, hits: [], emptyBody: true, units: [""], unitKind: "line" });
  expect((await scan("a.md", "one\r\ntwo")).units).toEqual(["one", "two"]);
  // The closed style and script vanish without a space, while each other tag leaves one: three
  // follow "Ann", for the ends of the bold text and the paragraph and for the unclosed script.
  // That script has no end to skip to, so its text stays.
  const page = await scan("A.HTM", "<STYLE>b{}</STYLE ><p>Dear <b>Ann</b></p><script>TODO</script><script>left open");
  expect(page).toMatchObject({ hits: [], units: [" Dear  Ann   left open"] });
  expect((await scan("b.html", "<script>let a = 1;</script>")).emptyBody).toBe(true);
});

test("a Word file is read with its notes, its body font and its live dates", async () => {
  const dated = `<w:p><w:fldSimple w:instr=" DATE \\@ &quot;MMMM d&quot; "/></w:p>`;
  // The font size is written in half points, so 25 is expected back as 12.5.
  const parts = (body: string) => ({
    "word/document.xml": documentXml(body),
    "word/footnotes.xml": `<w:footnotes ${W}><w:footnote w:id="3">${paragraph("Ask for it: TBD")}</w:footnote></w:footnotes>`,
    "word/styles.xml": `<w:styles ${W}><w:style w:styleId="Normal"><w:rPr><w:sz w:val="25"/></w:rPr></w:style></w:styles>`,
  });
  // Two dated paragraphs stay below the limit of three, so each becomes a hit of its own. The body
  // has three paragraphs, which makes the footnote unit 4.
  const letter = await scan("Letter.DOCX", makeDocx(parts(paragraph("Dear Ann") + dated.repeat(2))));
  expect(letter).toMatchObject({ scanned: true, unitKind: "paragraph", docxFont: { sizePt: 12.5 } });
  expect(letter.units).toEqual(["Dear Ann", "", "", "Ask for it: TBD"]);
  // Placeholder hits come before date hits, even where their unit is a later one.
  expect(letter.hits.map(({ pattern, unit, snippet }) => [pattern, unit, snippet.slice(0, 25)])).toEqual([
    ["tbd", 4, "In footnote 3: Ask for it"],
    ["live_date_field", 2, "A live date field — the d"],
    ["live_date_field", 3, "A live date field — the d"],
  ]);
  expect(letter.renderDefect).toBeUndefined();

  // A body without words is not empty when it holds a picture.
  const photographs = "<w:p><w:r><w:drawing></w:drawing></w:r></w:p>";
  expect(await scan("Photographs.docx", makeDocx(parts(photographs)))).not.toHaveProperty("emptyBody");
  // The third dated paragraph turns the date hits into one defect. The hit that remains is the
  // footnote's "TBD", whose text doesn't keep the body from counting as empty.
  const stamped = await scan("a.docx", makeDocx(parts(dated.repeat(3))));
  expect(stamped).toMatchObject({ emptyBody: true, renderDefect: { code: "repeated_date_field" } });
  expect(stamped.renderDefect?.detail).toContain('A live date field (DATE \\@ "MMMM d") is stamped into 3 paragraphs');
  expect(stamped.hits).toHaveLength(1);
});

test("pictures without their images make a file unfit", async () => {
  // The picture refers to an image by an id, and no image is among the parts given.
  const picture = `<w:p><w:drawing><a:blip r:embed="rId9"/></w:drawing></w:p>`;
  const detailOf = async (count: number) =>
    (await scan("a.docx", makeDocx({ "word/document.xml": documentXml(picture.repeat(count)) }))).renderDefect?.detail;
  expect(await detailOf(1)).toMatch(/^1 picture points at an image/);
  expect(await detailOf(3)).toMatch(/^3 pictures point at an image/);
});

// The file's name and its producer count together: the same library is a defect for a deposition
// transcript and none for a timeline. Naming it only as the creator is none either.
test.each([
  ["Deposition_Transcript.pdf", "/Producer (ReportLab PDF Library)", "(ReportLab)"],
  ["Exhibit-A.pdf", "/Title (A) /Producer(PyMuPDF 1.2)", "(PyMuPDF)"],
  ["Timeline.pdf", "/Producer (ReportLab)", undefined],
  ["Exhibits.pdf", "/Producer (Tolvo evidence-packet 1, ReportLab)", undefined],
  ["Record.pdf", "/Producer (Canon) /Creator (ReportLab)", undefined],
])("%s drawn by %j", async (name, info, producer) => {
  // The long run of spaces puts the producer far from the start of the file. A PDF is never marked
  // as scanned, with or without a defect.
  const { scanned, renderDefect } = await scan(name, `%PDF-1.7\n${" ".repeat(200_000)}${info}\n%%EOF`);
  expect(scanned).toBe(false);
  if (producer)
    expect(renderDefect).toMatchObject({ code: "stand_in_record", detail: expect.stringContaining(producer) });
  else expect(renderDefect).toBeUndefined();
});

test("a workbook is read row by row, whatever way its texts are kept", async () => {
  // Row 2 is left out, and row 4 has two cells without a value: B4 must still hold its place
  // before C4, while D4 at the end adds nothing.
  const sheet = `<worksheet><sheetData><row r="1"><c t="s"><v>0</v></c><c s="0"><v>12.5</v></c><c s="1"><v>46025</v></c></row>
<row r="3"><c t="inlineStr"><is><t>Rent &amp; tax [TBD]</t></is></c></row>
<row r="4"><c r="A4"><v>1</v></c><c r="B4" s="1"/><c r="C4"><v>3</v></c><c r="D4"></c></row></sheetData></worksheet>`;
  const shared = "<sst><si><r><t>Paid </t></r><r><t>late</t></r></si></sst>";
  // Style 1 points to format 164, whose code has a day and a year in it. So 46025 is read as a
  // date, while 12.5 under style 0 stays a number.
  const styles = `<styleSheet><numFmts><numFmt numFmtId="164" formatCode="mmm d, yyyy"/></numFmts><cellXfs><xf numFmtId="0"/><xf numFmtId="164"/></cellXfs></styleSheet>`;
  const parts = { "xl/worksheets/sheet1.xml": sheet, "xl/sharedStrings.xml": shared, "xl/styles.xml": styles };
  const book = makeDocx(parts);
  const { units, hits } = await scan("a.xlsx", book);
  expect(units).toEqual(["Paid late | 12.5 | 2026-01-03", "", "Rent & tax [TBD]", "1 |  | 3"]);
  // The missing row was filled with an empty line, so the hit carries the sheet's own row number.
  expect(hits.map(({ unit }) => unit)).toEqual([3]);
});

test("what can't be read is not scanned, and only a failure is reported", async () => {
  const reports: string[] = [];
  setCrashTransport((message) => reports.push(message));
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const nothing = { scanned: false, hits: [] };
  // The three refusals differ: no zip container at all, a container without a document part, and a
  // Word file under a workbook's name.
  expect(await scan("a.docx", "no container")).toEqual(nothing);
  expect(await scan("a.docx", makeDocx({ "word/styles.xml": "<w:styles/>" }))).toEqual(nothing);
  expect(await scan("a.xlsx", paper([]))).toEqual(nothing);
  // They would hold up the window for minutes.
  expect(await scan("a.html", Buffer.alloc(17 * 1024 ** 2))).toEqual(nothing);
  // At 600,000 bytes this passes the size limit, but it splits into 600,001 lines, over the limit
  // of 500,000.
  expect(await scan("a.md", Buffer.alloc(600_000, "\n"))).toEqual(nothing);
  expect(reports).toEqual([]);
  // A missing file gives the same answer as a refused one; only the report tells them apart, and
  // it holds the error's code without the path.
  expect(await scanFile("/nowhere/a.md")).toEqual(nothing);
  expect(reports).toEqual(["[deliverable-scan] ENOENT"]);
  expect(["a.DOCX", "b.htm", "c.pdf", "d"].map(isHostScannableDeliverable)).toEqual([true, true, false, false]);
});
