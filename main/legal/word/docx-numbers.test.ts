/*
 * Builds a small Word file in memory, reads the numbers of its paragraphs and sets them before the
 * texts, which are matched by position alone.
 */
import { expect, test } from "vitest";
import { docxNumbers, withNumbers } from "./docx-numbers";
import { documentXml, makeDocx, W } from "./testing";

test("whoever reviews a paper sees the numbers of its clauses", () => {
  const level = (at: number, format: string, text: string) =>
    `<w:lvl w:ilvl="${at}"><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`;
  const clause = (at: number, text: string) =>
    `<w:p><w:pPr><w:numPr><w:ilvl w:val="${at}"/><w:numId w:val="7"/></w:numPr></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`;
  // The second level counts 1.1 and 1.2 under the first clause. The empty paragraph has no number
  // and doesn't disturb the count, so "Term" becomes 2.
  const body = [clause(0, "Price"), clause(1, "Hall pays."), clause(1, "See 1.1."), "<w:p/>", clause(0, "Term")];
  const paper = makeDocx({
    "word/document.xml": documentXml(body.join("")),
    "word/numbering.xml": `<w:numbering ${W}><w:abstractNum w:abstractNumId="1">${level(0, "decimal", "%1.")}${level(1, "decimal", "%1.%2")}</w:abstractNum><w:num w:numId="7"><w:abstractNumId w:val="1"/></w:num></w:numbering>`,
  });
  // One text more than the body has paragraphs: without a number at its place it stays as it is.
  const texts = ["Price", "Hall pays.", "See 1.1.", "", "Term", "a footnote"];
  expect(withNumbers(texts, docxNumbers(paper))).toEqual([
    "1. Price",
    "1.1 Hall pays.",
    "1.2 See 1.1.",
    "",
    "2. Term",
    "a footnote",
  ]);
  expect(docxNumbers(makeDocx({ "word/document.xml": documentXml("<w:p/>") }))).toEqual([]);
});
