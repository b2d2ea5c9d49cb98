/*
 * Packs small Word files in memory and checks what the readers of text, notes, body font, date
 * fields, pictures and the embedded editor model take from them. Most files come from `makeDocx`,
 * so a reader goes through real unzipping and parsing, and a package without parts stands for a
 * missing part. The crash transport is state shared by the tests: one of them sets it, and the
 * hook after each test clears it.
 */
import { readFileSync } from "node:fs";
import { afterEach, expect, test } from "vitest";
import { EXAMPLES } from "../../../shared/word/testing";
import { setCrashTransport } from "../../shell/report";
import { docxBodyFont, docxDanglingPictureCount, docxDateFields } from "./docx-details";
import { docxNoteParagraphs, docxParagraphLines, docxParagraphs } from "./docx-text";
import { docxEditorStructure } from "./editor-structure";
import { documentXml, makeDocx, W } from "./testing";

afterEach(() => setCrashTransport(undefined));

const run = (content: string) => `<w:r>${content}</w:r>`;
const text = (words: string) => run(`<w:t>${words}</w:t>`);

test("tabs and line breaks are kept on request", () => {
  const file = makeDocx({
    "word/document.xml": documentXml(`<w:p>${text("a")}${run("<w:tab/><w:br/>")}${text("b")}</w:p>`),
  });
  // The tab and the break each become one space and aren't merged, hence the two spaces between a
  // and b.
  expect(docxParagraphs(file)).toEqual(["a  b"]);
  expect(docxParagraphLines(file)).toEqual(["a\t\nb"]);
  // An empty package still opens as a ZIP, so the result is undefined because `word/document.xml`
  // is absent.
  expect(docxParagraphs(makeDocx({}))).toBeUndefined();
});

// An example that gives no accepted lines has to read the same as its printed ones.
test.each(Object.entries(EXAMPLES))("a check reads a redline as accepted: %s", (_, { xml, printed, accepted }) => {
  expect(docxParagraphLines(makeDocx({ "word/document.xml": documentXml(xml) }))).toEqual(accepted ?? printed);
});

test("notes are read without the lines that part them", () => {
  const note = (attributes: string, words: string) =>
    `<w:footnote ${attributes}><w:p>${text(words)}</w:p></w:footnote>`;
  // The first is dropped for its type, not for its negative number, which the reader would accept.
  // The blank one goes after trimming, the empty element has no paragraph to give, and a note
  // without an id gets the number 0.
  const footnotes = [
    note('w:type="separator" w:id="-1"', "line"),
    note('w:id="2"', "See 410 U.S. 113."),
    note('w:id="3"', "  "),
    "<w:footnote/>",
    note("", "Without a number"),
  ];
  // The endnotes are packed first on purpose of the order: the result lists footnotes first,
  // whatever the order in the package.
  const file = makeDocx({
    "word/endnotes.xml": `<w:endnotes ${W}><w:endnote w:id="1"><w:p>${text("End")}</w:p></w:endnote></w:endnotes>`,
    "word/footnotes.xml": `<w:footnotes ${W}>${footnotes.join("")}</w:footnotes>`,
  });
  expect(docxNoteParagraphs(file)).toEqual([
    { kind: "footnote", note: 2, text: "See 410 U.S. 113." },
    { kind: "footnote", note: 0, text: "Without a number" },
    { kind: "endnote", note: 1, text: "End" },
  ]);
});

test("the body font comes from the Normal style, then from the file's defaults", () => {
  const styles = (normal: string) =>
    makeDocx({
      "word/styles.xml": `<w:styles ${W}><w:docDefaults><w:rPrDefault><w:rPr><w:rFonts w:ascii="Times New Roman"/><w:sz w:val="24"/></w:rPr></w:rPrDefault></w:docDefaults><w:style w:styleId="Normal"><w:rPr>${normal}</w:rPr></w:style></w:styles>`,
    });
  // A theme reference names no font by itself, so name and size both come from the defaults. Word
  // counts `w:sz` in half points: 24 gives 12.
  expect(docxBodyFont(styles('<w:rFonts w:asciiTheme="minorHAnsi"/>'))).toEqual({
    name: "Times New Roman",
    sizePt: 12,
  });
  // Here the style wins over the defaults. Its name arrives with the entity resolved, and 27 half
  // points keep their fraction as 13.5.
  expect(docxBodyFont(styles('<w:rFonts w:hAnsi="A&amp;B"/><w:sz w:val="27"/>'))).toEqual({
    name: "A&B",
    sizePt: 13.5,
  });
  expect(docxBodyFont(makeDocx({}))).toBeUndefined();
});

test("dates that change by themselves are found", () => {
  // Paragraphs count from 1: an empty one, the date, the page number, SAVEDATE, then one with a
  // text box. The DATE after the box belongs to the outer paragraph, 5, not to the one nested in
  // the box.
  const body = `<w:p/><w:p>${run('<w:instrText> date \\@ "MMMM d" </w:instrText>')}</w:p><w:p>${run("<w:instrText>PAGE</w:instrText>")}</w:p><w:p><w:fldSimple w:instr="SAVEDATE"/></w:p><w:p><w:txbxContent><w:p></w:p></w:txbxContent>${run("<w:instrText>DATE</w:instrText>")}</w:p>`;
  expect(docxDateFields(makeDocx({ "word/document.xml": documentXml(body) }))).toEqual({
    paragraphs: [2, 4, 5],
    sampleInstruction: 'date \\@ "MMMM d"',
  });
});

test("pictures without their image are counted", () => {
  const relation = (id: string, type: string) => `<Relationship Id="${id}" Type="http://x/${type}" Target="t"/>`;
  // Relationship ids hold only within their own part. In the body rId1 leads to an image and rId2
  // to a hyperlink, while the footers use an rId9 that no relationship defines.
  const file = makeDocx({
    "word/document.xml": documentXml(
      '<w:p><w:drawing><a:blip r:embed="rId1"/><a:hlinkClick r:id="rId2"/></w:drawing><w:drawing><a:blip r:embed="rId2"/></w:drawing><w:pict><v:imagedata r:id="rId1"/></w:pict></w:p>',
    ),
    "word/_rels/document.xml.rels": `<Relationships>${relation("rId1", "image")}${relation("rId2", "hyperlink")}</Relationships>`,
    "word/footer2.xml": '<w:ftr><w:drawing><a:blip r:embed="rId9"/></w:drawing></w:ftr>',
    "word/footer7.xml": '<w:ftr><w:drawing><a:blip r:embed="rId9"/></w:drawing></w:ftr>',
  });
  expect(docxDanglingPictureCount(file)).toBe(2);
  expect(docxDanglingPictureCount(makeDocx({}))).toBeUndefined();
});

const COURT = { id: "fl-dca", font: "Arial", fontSizePt: 14, lineSpacing: 2 };
const SPEC = { sections: [{ kind: "caption" }] };

// JSON drops the undefined `lineSpacing`, and a court lacking one field is left out whole while
// the model stays. In the last case the x's alone fill the limit of 600,000 characters, so the
// JSON around them exceeds it.
test.each<[string, unknown, unknown]>([
  ["with a court", { v: 1, spec: SPEC, court: COURT }, { spec: JSON.stringify(SPEC), court: COURT }],
  [
    "with half a court",
    { v: 1, spec: SPEC, court: { ...COURT, lineSpacing: undefined } },
    { spec: JSON.stringify(SPEC) },
  ],
  ["of another version", { v: 2, spec: SPEC }, undefined],
  ["without sections", { v: 1, spec: {} }, undefined],
  ["too long", { v: 1, spec: { sections: ["x".repeat(600_000)] } }, undefined],
])("an editor structure %s", (_, payload, result) => {
  // Breaking the base64 after every 76 characters checks that line breaks inside the part do no
  // harm.
  const encoded = Buffer.from(JSON.stringify(payload)).toString("base64").replace(/.{76}/g, "$&\r\n");
  expect(docxEditorStructure(structureFile(encoded))).toEqual(result);
});

test("an unreadable part is reported and taken for missing", () => {
  const reports: string[] = [];
  setCrashTransport((message) => reports.push(message));
  expect(docxEditorStructure(structureFile(Buffer.from("{").toString("base64")))).toBeUndefined();
  const cut = makeDocx({ "word/document.xml": documentXml("<w:p/>".repeat(99)) });
  // Offset 20 of a directory record holds the packed size. Cut to 5 bytes, the data can't be
  // inflated, which reports the scan and leaves no text.
  cut.writeUInt32LE(5, cut.indexOf("PK\x01\x02") + 20);
  expect(docxParagraphs(cut)).toBeUndefined();
  expect(reports).toEqual([
    expect.stringContaining("deliverable-structure"),
    expect.stringContaining("deliverable-scan"),
  ]);
});

test("a paper as lawyers send it is read whole", () => {
  // The path is relative, so the tests have to run from the folder that holds `local`.
  const file = readFileSync("local/services/seed/files/reyes/Notice of lawsuit and request for waiver.docx");
  const lines = docxParagraphLines(file) ?? [];
  expect(lines.filter(Boolean).slice(0, 4)).toEqual([
    "UNITED STATES DISTRICT COURT",
    "A. B., Plaintiff",
    "v.",
    "C. D., Defendant",
  ]);
});

/**
 * Takes the payload already encoded, so that a test can pass wrapped lines or broken JSON.
 */
function structureFile(encoded: string): Buffer {
  return makeDocx({
    "customXml/tolvoStructure.xml": `<?xml version="1.0"?><tolvoStructure x="1">${encoded}</tolvoStructure>`,
  });
}
