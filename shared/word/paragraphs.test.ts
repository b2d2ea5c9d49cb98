import { expect, test } from "vitest";
import { ACCEPTED, AS_PRINTED, fieldsOf, readParagraphs, type Wording, wordsOf } from "./paragraphs";

const run = (text: string, look = "") => `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${text}</w:t></w:r>`;
const p = (...content: string[]) =>
  `<w:p><w:pPr><w:tabs><w:tab w:val="left"/></w:tabs></w:pPr>${content.join("")}</w:p>`;
const boxed = `<w:drawing><w:txbxContent>${p(run("Box"))}</w:txbxContent></w:drawing>`;
const twice = `<mc:AlternateContent><mc:Choice>${boxed}</mc:Choice><mc:Fallback>${boxed}</mc:Fallback></mc:AlternateContent>`;
const REJECTED: Wording = { struck: "kept", changes: "rejected" };

test.each<[string, string, Wording, string[]]>([
  [
    "a hyphen that doesn't break",
    p(run("§ 2000e"), "<w:r><w:noBreakHyphen/></w:r>", run("2(a)")),
    ACCEPTED,
    ["§ 2000e-2(a)"],
  ],
  [
    "tabs, lines and pages",
    p("<w:r><w:t>a</w:t><w:tab/><w:br/><w:br w:type='page'/><w:cr/></w:r>"),
    ACCEPTED,
    ["a\t\n\f\n"],
  ],
  [
    "a text box and what stands behind it",
    p(run("Before "), `<w:r>${twice}</w:r>`, run("$50,000")),
    ACCEPTED,
    ["Before $50,000", "Box"],
  ],
  [
    "struck words",
    p(run("Pay "), run("ninety ", "<w:strike/>"), run("thirty", '<w:strike w:val="0"/>')),
    ACCEPTED,
    ["Pay thirty"],
  ],
  [
    "struck words as printed",
    p(run("Pay "), run("ninety ", "<w:dstrike/>"), run("thirty")),
    AS_PRINTED,
    ["Pay ninety thirty"],
  ],
  [
    "tracked changes",
    p(`<w:del><w:r><w:delText>old</w:delText></w:r></w:del><w:ins>${run("new")}</w:ins>`),
    AS_PRINTED,
    ["new"],
  ],
  [
    "rejected changes",
    p(`<w:del><w:r><w:delText>old</w:delText></w:r></w:del><w:ins>${run("new")}</w:ins>`),
    REJECTED,
    ["old"],
  ],
  [
    "cells, links and an empty line",
    `<w:tbl><w:tr><w:tc>${p(`<w:hyperlink>${run("&amp;")}</w:hyperlink>`)}<w:p/></w:tc></w:tr></w:tbl>`,
    ACCEPTED,
    ["&", ""],
  ],
])("reads %s", (_name, body, wording, lines) => {
  const xml = `<w:document><w:body>${body}</w:body></w:document>`;
  expect(readParagraphs(xml).map((paragraph) => wordsOf(xml, paragraph, wording))).toEqual(lines);
});

test("knows where each letter stands, and what fields compute", () => {
  const xml = p(
    '<w:fldSimple w:instr=" DATE "><w:r><w:t>May 1</w:t></w:r></w:fldSimple>',
    "<w:r><w:instrText> REF a </w:instrText></w:r>",
  );
  const [paragraph] = readParagraphs(xml);
  const [date] = paragraph?.pieces ?? [];
  expect(date?.inside.map(({ name }) => name)).toEqual(["w:fldSimple", "w:r"]);
  expect(xml.slice(date?.element.contentStart, date?.element.contentEnd)).toBe("May 1");
  expect(paragraph && fieldsOf(xml, paragraph)).toEqual([" DATE ", " REF a "]);
});
