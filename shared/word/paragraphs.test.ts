/*
 * Runs the shared EXAMPLES through readLines under different wordings, then checks damaged XML,
 * the position of a piece and the fields of a paragraph.
 */
import { expect, test } from "vitest";
import { ACCEPTED, AS_PRINTED, fieldsOf, readLines, readParagraphs } from "./paragraphs";
import { documentOf, EXAMPLES } from "./testing";

// An example without its own accepted lines must read the same with its redline accepted as it
// does printed.
test.each(Object.entries(EXAMPLES))("reads %s", (_name, { xml, printed, accepted = printed, rejected }) => {
  const document = documentOf(xml);
  expect(readLines(document, AS_PRINTED)).toEqual(printed);
  expect(readLines(document, ACCEPTED)).toEqual(accepted);
  if (rejected) expect(readLines(document, { struck: "kept", changes: "rejected" })).toEqual(rejected);
});

test("a damaged part says nothing, not even that it is empty", () => {
  expect(readLines("<w:document><w:p>", ACCEPTED)).toBeUndefined();
});

test("knows where each letter stands, and what fields compute", () => {
  const xml = `<w:p><w:fldSimple w:instr=" DATE "><w:r><w:t>May 1</w:t></w:r></w:fldSimple><w:r><w:instrText> REF a </w:instrText></w:r></w:p>`;
  const [paragraph] = readParagraphs(xml);
  const [date] = paragraph?.pieces ?? [];
  // The order runs from the outermost element to the run.
  expect(date?.inside.map(({ name }) => name)).toEqual(["w:fldSimple", "w:r"]);
  expect(xml.slice(date?.element.contentStart, date?.element.contentEnd)).toBe("May 1");
  // The first is an attribute of an element around a piece, the second the content of a piece
  // without words.
  expect(paragraph && fieldsOf(xml, paragraph)).toEqual([" DATE ", " REF a "]);
});
