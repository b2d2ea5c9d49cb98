/*
 * Runs the repair on real sample papers and on small ones built in memory, then reads the written
 * parts back from the zip. The samples are checked before and after, to show that every measured
 * fault goes and that nothing but formatting changes. The built papers compare exact XML for runs,
 * paragraphs and sections, and follow page numbers through shared, inherited and new footers. The
 * last test covers papers for which no new file is written.
 */
import { readFileSync } from "node:fs";
import { expect, test } from "vitest";
import { presetCourtFormat } from "../../../../shared/legal/court-rules/presets";
import type { CourtFormatRecord } from "../../../../shared/legal/court-rules/record";
import { courtRecord } from "../../../../shared/legal/court-rules/testing";
import { documentXml, W } from "../../word/testing";
import { listZipEntries, openZip, readZipEntry } from "../../word/zip";
import { verifyCourtDocx } from "./check-paper";
import { conformCourtDocx } from "./conform";
import { measured } from "./findings";
import { courtPaper, PAGE, paragraph, run } from "./testing";

const title = "Motion to Dismiss";
const SAMPLES = "main/legal/court/docx/samples";
/**
 * Names the face for one kind of script only, which is enough for the run to be measured in it.
 * The repair writes all four attributes, as in TIMES.
 */
const font = (face: string) => `<w:rFonts w:ascii="${face}"/>`;
const TIMES =
  '<w:rFonts w:ascii="Times New Roman" w:hAnsi="Times New Roman" w:eastAsia="Times New Roman" w:cs="Times New Roman"/>';
/**
 * Sizes are in half points, so 24 is 12-point.
 */
const TWELVE = '<w:sz w:val="24"/><w:szCs w:val="24"/>';

/**
 * Takes only the rules a test cares about; courtRecord fills in the rest. The render comes from
 * the same record, so the two agree.
 */
function conform(file: Buffer, rules: Partial<CourtFormatRecord> = {}) {
  const record = courtRecord(rules);
  return conformCourtDocx(file, record, record.render, { title });
}

/** A part without what a repair may set. */
function withoutFormat(bytes: Uint8Array, name: string): string {
  // A part that is missing reads as an empty string.
  const text = readZipEntry(bytes, name)?.toString() ?? "";
  // The order of the two passes matters. The first strips the formatting tags, and the second
  // removes property elements left empty by it: a run's <w:rPr><w:sz/></w:rPr> shrinks to
  // <w:rPr></w:rPr> and then to nothing. A run that gained properties thus compares equal to one
  // that never had them.
  return text
    .replace(/<w:(?:rFonts|sz|szCs|spacing|pgSz|pgMar|footerReference)(?: [^>]*)?\/>/g, "")
    .replace(/<w:(?:rPr|pPr)(?:\/>|><\/w:(?:rPr|pPr)>)/g, "");
}

test.each([
  ["a motion by python-docx", "python-docx"],
  ["a Word file with tracked changes", "tracked-changes"],
  ["a Word file with notes and a table", "various-table-footnote"],
  ["a motion saved by LibreOffice", "libreoffice"],
])("%s is repaired, and nothing else in it changes", (_, name) => {
  const record = presetCourtFormat("us-district-flsd");
  if (!record) throw new Error("no preset");
  const file = readFileSync(`${SAMPLES}/${name}.docx`);
  const before = verifyCourtDocx(file, record, record.render, { title });
  const { bytes, fixed, remaining } = conformCourtDocx(file, record, record.render, { title });
  // The sample must have faults to begin with, or the comparisons below would pass without a
  // repair.
  expect(measured(before).length).toBeGreaterThan(0);
  // Everything measured as wrong beforehand has to be listed as fixed, with the same messages and
  // in the same order.
  expect(fixed).toEqual(measured(before));
  expect(remaining).toEqual([]);
  if (!bytes) throw new Error("nothing was written");
  // Checks the written bytes afresh, so the result doesn't rest on the repair's own account of
  // what it fixed.
  expect(verifyCourtDocx(bytes, record, record.render, { title }).failures).toEqual([]);

  const names = listZipEntries(file) ?? [];
  // The old entries must come first and in their old order. New parts, such as a footer, may only
  // follow them.
  expect(listZipEntries(bytes)?.slice(0, names.length)).toEqual(names);
  for (const name of names) {
    // Parts whose text may be formatted anew. They are compared with the formatting taken out.
    const isSetAnew = /^word\/(?:document|footnotes|endnotes|(?:header|footer)\d*)\.xml$/.test(name);
    // Relationships and content types may gain entries for a new footer, so they are left out of
    // the comparison.
    const isAddedTo = /\.rels$|Content_Types/.test(name);
    // A footer gets its page number just before its closing tag, so the old text is looked for
    // without its last eight characters, the length of that tag. All remaining parts must match
    // byte for byte.
    if (isSetAnew) expect(withoutFormat(bytes, name)).toContain(withoutFormat(file, name).slice(0, -"</w:ftr>".length));
    else if (!isAddedTo) expect(readZipEntry(bytes, name)).toEqual(readZipEntry(file, name));
  }
});

test("a motion by python-docx has exactly these faults", () => {
  const record = presetCourtFormat("us-district-flsd") ?? courtRecord();
  const file = readFileSync(`${SAMPLES}/python-docx.docx`);
  const { failures } = verifyCourtDocx(file, record, record.render, { title });
  // The order is part of the test: faces and sizes run by run, then spacing, page size, margins
  // and page numbers. Text of 11 points appears twice because it is below the floor and also
  // differs from the body size.
  expect(failures.map(({ message }) => message)).toEqual([
    "Some text is set in Cambria; the whole document must be Times New Roman (S.D. Fla. L.R. 5.1).",
    "Some text is 11-point; S.D. Fla. L.R. 5.1 requires at least 12-point.",
    "Body text must be 12-point throughout; some is 11-point.",
    "Some text is set in Calibri; the whole document must be Times New Roman (S.D. Fla. L.R. 5.1).",
    "Some text is set in Arial; the whole document must be Times New Roman (S.D. Fla. L.R. 5.1).",
    "Some text is 9-point; S.D. Fla. L.R. 5.1 requires at least 12-point.",
    "Body text must be 12-point throughout; some is 9-point.",
    "Text must be spaced at least 1.5 lines (S.D. Fla. L.R. 5.1); some is 1.15.",
    "Text must be spaced at least 1.5 lines (S.D. Fla. L.R. 5.1); some is 1.",
    "The page isn't letter size (S.D. Fla. L.R. 5.1).",
    'The right margin is 0.75"; S.D. Fla. L.R. 5.1 requires at least 1".',
    'The left margin is 0.75"; S.D. Fla. L.R. 5.1 requires at least 1".',
    "Pages must be numbered consecutively.",
  ]);
});

// Each row gives a name, the body before the repair and the body expected after it. Rows whose two
// bodies are the same show what must be left alone.
test.each<[string, string, string]>([
  ["a face", paragraph(run("a", font("Arial"))), paragraph(run("a", TIMES))],
  [
    "text behind a ticked box, which is left",
    paragraph(run("þ", font("Wingdings")) + run("a", font("Arial"))),
    paragraph(run("þ", font("Wingdings")) + run("a", TIMES)),
  ],
  ["a run without properties", paragraph("a", '<w:pStyle w:val="X"/>'), paragraph("a", '<w:pStyle w:val="X"/>')],
  [
    "a size between bold and underline",
    paragraph(run("a", '<w:b/><w:sz w:val="20"/><w:u w:val="single"/>')),
    paragraph(run("a", `<w:b/>${TWELVE}<w:u w:val="single"/>`)),
  ],
  [
    "a small character style",
    paragraph(run("a", '<w:rStyle w:val="Small"/>')),
    paragraph(run("a", `<w:rStyle w:val="Small"/>${TWELVE}`)),
  ],
  [
    "close lines, with the space after them",
    paragraph("a", '<w:spacing w:after="120" w:line="240"/><w:jc w:val="both"/>'),
    paragraph("a", '<w:spacing w:after="120" w:line="480" w:lineRule="auto"/><w:jc w:val="both"/>'),
  ],
  [
    "a fixed height beside letter spacing",
    paragraph("a", '<w:jc w:val="both"/><w:rPr><w:spacing w:val="9"/></w:rPr>').replace(
      "<w:jc",
      '<w:spacing w:line="300" w:lineRule="exact"/><w:jc',
    ),
    paragraph(
      "a",
      '<w:spacing w:line="480" w:lineRule="auto"/><w:jc w:val="both"/><w:rPr><w:spacing w:val="9"/></w:rPr>',
    ),
  ],
  [
    "a tracked change of size",
    paragraph(run("a", `${font("Arial")}<w:rPrChange w:id="1"><w:rPr><w:sz w:val="9"/></w:rPr></w:rPrChange>`)),
    paragraph(run("a", `${TIMES}<w:rPrChange w:id="1"><w:rPr><w:sz w:val="9"/></w:rPr></w:rPrChange>`)),
  ],
  [
    "a large heading",
    paragraph(run("a", '<w:sz w:val="32"/>'), '<w:pStyle w:val="Heading1"/>'),
    paragraph(run("a", '<w:sz w:val="32"/>'), '<w:pStyle w:val="Heading1"/>'),
  ],
  [
    "an empty tag for properties",
    `<w:p><w:pPr/><w:r><w:rPr/><w:t>a</w:t></w:r></w:p>`,
    `<w:p><w:pPr/><w:r><w:rPr/><w:t>a</w:t></w:r></w:p>`,
  ],
])("%s", (_, body, repaired) => {
  // A paragraph in Courier follows every body. It gives each row something to mend, so that rows
  // expected to stay the same still go through a repair.
  const other = paragraph(run("x", font("Courier")));
  const { bytes } = conform(courtPaper(body + other));
  const xml = bytes && readZipEntry(bytes, "word/document.xml")?.toString();
  // Compares the whole document, so a stray edit anywhere in it would show.
  expect(xml).toBe(documentXml(repaired + paragraph(run("x", TIMES)) + PAGE));
});

/**
 * Margins taken from the standard page, for rows in which only the paper size should change.
 */
const MARGINS = /<w:pgMar.*?\/>/.exec(PAGE)?.[0] ?? "";

// The landscape page keeps its orientation, so the letter sizes are swapped to 15840 by 12240.
// With narrow margins only the top rises from 720 to 1440, the left stays at its wider 2160, and a
// page size is added. A first page that must start at 2 inches gets a top margin of 2 × 1440 =
// 2880.
test.each<[string, Partial<CourtFormatRecord>, string, string]>([
  [
    "a landscape page in another size",
    {},
    `<w:pgSz w:w="16838" w:h="11906" w:orient="landscape"/>${MARGINS}`,
    `<w:pgSz w:w="15840" w:h="12240" w:orient="landscape"/>${MARGINS}`,
  ],
  [
    "narrow margins",
    {},
    '<w:pgMar w:top="720" w:left="2160" w:bottom="1440" w:right="1440"></w:pgMar>',
    '<w:pgSz w:w="12240" w:h="15840"/><w:pgMar w:top="1440" w:left="2160" w:bottom="1440" w:right="1440"></w:pgMar>',
  ],
  [
    "a high first page",
    { margins: { all: 1, firstPageTop: 2 } },
    '<w:pgSz w:w="12240" w:h="15840"/><w:cols/>',
    '<w:pgSz w:w="12240" w:h="15840"/><w:pgMar w:top="2880" w:right="1440" w:bottom="1440" w:left="1440" w:header="720" w:footer="720" w:gutter="0"/><w:cols/>',
  ],
])("a section with %s", (_, rules, section, repaired) => {
  const reference = '<w:footerReference w:type="default" r:id="rId1"/>';
  const { bytes, remaining } = conform(courtPaper(`<w:sectPr>${reference}${section}</w:sectPr>`), rules);
  expect(remaining).toEqual([]);
  // The footer reference is part of the expected text, which shows that size and margins are
  // written after it.
  expect(bytes && readZipEntry(bytes, "word/document.xml")?.toString()).toContain(`${reference}${repaired}</w:sectPr>`);
});

test("sections that share or inherit a footer keep it with one number, those before it get one new footer", () => {
  const footers = ["Draft", "Sealed"].map((text) => `<w:ftr ${W}>${paragraph(text)}</w:ftr>`);
  const relations = [1, 2].map((place) => `<Relationship Id="rId${place}" Target="footer${place}.xml"/>`).join("");
  const parts = {
    "word/footer1.xml": footers[0],
    "word/footer2.xml": footers[1],
    "word/_rels/document.xml.rels": `<Relationships>${relations}</Relationships>`,
  };
  // A section without any footer reference. Whether it needs one depends on the sections before
  // it.
  const bare = PAGE.replace(/<w:footerReference.*?\/>/, "");
  // The $& puts the matched text back, so the even-page reference stands in front of the default
  // one and both are kept.
  const both = PAGE.replace("<w:footerReference", '<w:footerReference w:type="even" r:id="rId2"/>$&');
  // Five sections in order. The first two have no footer and none to inherit, so they need the new
  // one. The third has an even and a default footer, the fourth shares that default, and the last
  // has none and inherits it.
  const body = `${paragraph("a", bare)}${paragraph("b", bare)}${paragraph("c", both)}${paragraph("d", PAGE)}${bare}`;
  const { bytes, fixed } = conform(courtPaper(body, parts));
  expect(fixed.map(({ requirement }) => requirement)).toEqual(["pagination"]);
  const zip = bytes && openZip(bytes);
  const text = (name: string) => zip?.read(name)?.toString() ?? "";
  for (const [name, kept] of [
    ["word/footer1.xml", "Draft"],
    ["word/footer2.xml", "Sealed"],
    ["word/footer3.xml", ""],
  ] as const) {
    expect(text(name)).toContain(kept);
    // Exactly one number in each footer, including the one that two sections name and a third
    // inherits.
    expect(text(name).match(/ PAGE /g)).toHaveLength(1);
  }
  // One new footer serves both opening sections, so its id is used twice and no second part is
  // made.
  expect(text("word/document.xml").match(/r:id="rIdCourtPage1"/g)).toHaveLength(2);
  // This document didn't declare the prefix r, so the repair must add it directly after the
  // element's name.
  expect(text("word/document.xml")).toContain("<w:document xmlns:r=");
  expect(text("word/_rels/document.xml.rels")).toContain('Id="rIdCourtPage1"');
  expect(text("[Content_Types].xml")).toContain('PartName="/word/footer3.xml"');
});

test("a paper that can't be mended is left as it was", () => {
  // A limit of one word against a text of two. Formatting can't shorten a text, so the fault
  // remains and no bytes come back.
  const limits = [{ document: "motion", basis: "words", pages: null, words: 1, lines: null }];
  const long = conform(courtPaper(paragraph("two words")), { limits });
  expect(long).toEqual({ fixed: [], remaining: [expect.objectContaining({ requirement: "length" })] });
  expect(conform(courtPaper(`${paragraph("a")}<w:sectPr/>`)).bytes).toBeUndefined();
  expect(conform(courtPaper(paragraph("a"))).remaining).toEqual([]);
  const damaged = courtPaper(paragraph(run("a", font("Arial"))), { "word/media/a.png": "x".repeat(99) });
  // The last place the name occurs is in the zip's central directory, where a fixed header of 46
  // bytes stands before it. Stepping back by that much gives the start of the entry.
  const entry = damaged.lastIndexOf("word/media/a.png") - 46;
  // The compressed size lies 20 bytes into that header. With a false size the picture can't be
  // read back, although the document itself still can.
  damaged.writeUInt32LE(3, entry + 20);
  // Arial could be mended on its own, but a file with an entry that can't be copied isn't written
  // at all. The fault is therefore reported as remaining and not as fixed.
  expect(conform(damaged)).toMatchObject({ fixed: [], remaining: [{ requirement: "typeface" }] });
});
