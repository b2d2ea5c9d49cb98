/*
 * Checks the page arithmetic without laying anything out: heights, widths, page starts and table
 * columns are computed from plain values and compared with exact results. The style at the top is
 * the base which the geometry cases vary one property at a time. The page-break cases share small
 * block builders whose heights are counted in lines, so each case reads as a sum against a page of
 * ten. Only the merged-cell test needs the editor's real schema.
 */
import { getSchema } from "@tiptap/core";
import { expect, test } from "vitest";
import type { CourtPageStyle } from "../../../shared/editor/court-page";
import { buildClientExtensions } from "../shell/extensions";
import { courtLineHeightPt, courtSheet, firstPageBandIn, headerFooterLines } from "./geometry";
import { type LayoutBlock, paginate } from "./page-breaks";
import { withPlainCells } from "./pasted-tables";
import { courtFontStack } from "./substitute-fonts";
import { figureColumns } from "./table-columns";

const letter: CourtPageStyle = {
  paper: "letter",
  font: "Times New Roman",
  sizePt: 12,
  lineSpacing: 2,
  singleSpaced: ["heading"],
  margins: { top: 1, right: 1, bottom: 1, left: 1 },
  align: "left",
};

test("lines are as high as the office face makes them", () => {
  const sizes = ["Arial", "Georgia", "Century Schoolbook", "Bookman Old Style", "Garamond"].map((font) =>
    courtLineHeightPt({ ...letter, font }, "heading"),
  );
  expect(sizes).toEqual([13.8, 13.65, 14.45, 14.1, 13.8]);
  // Body lines take the double spacing of the base style, 2 × 14.45 = 28.9, while the sizes above
  // stay single because "heading" is listed in singleSpaced.
  expect(courtSheet({ ...letter, font: "Century Schoolbook" }).style).toMatchObject({ "--tde-line-body": "28.900pt" });
  // The width is that of the text and not of the sheet: 8.5 in less two margins of 1 in is 6.5 in,
  // at 96 px each 624.
  expect(courtSheet(letter).css).toContain("width: 624px");
  expect(courtSheet({ ...letter, paper: "a4" }).css).toContain("width: 601.90625px");
  expect(courtFontStack('Odd "face"')).toBe('"Odd face", serif');
  // The band is only what the first page needs beyond the usual top margin: 2.5 − 1 = 1.5 in.
  expect(firstPageBandIn({ ...letter, margins: { ...letter.margins, firstPageTop: 2.5 } })).toBe(1.5);
});

// Text behind the second tab stays in the right part, its further tabs turned into spaces.
test.each([
  ["Case No. 1\tPage\tExhibit\tA", { left: "Case No. 1", center: "Page", right: "Exhibit A" }],
  ["::right:: Exhibit A", { left: "", center: "", right: "Exhibit A" }],
])("%s", (text, line) => expect(headerFooterLines(text)).toEqual([line]));

/**
 * Every line is one unit high unless a case says otherwise, so the number of lines is also the
 * height of the block.
 */
const block = (lines: number, more: Partial<LayoutBlock> = {}): LayoutBlock => ({
  kind: "block",
  lines: Array(lines).fill(1),
  spaceBefore: 0,
  spaceAfter: 0,
  splittable: true,
  keepNext: false,
  ...more,
});
const whole = (lines: number, keepNext = false) => block(lines, { splittable: false, keepNext });
const pageBreak = { ...block(0), kind: "pageBreak" as const, splittable: false };

/** On pages of ten lines. */
test.each<[string, LayoutBlock[], [number, number][], number?]>([
  ["three lines with room for two", [block(8), block(3)], [[1, 0]]],
  ["four lines with room for three", [block(7), block(4)], [[1, 2]]],
  ["five lines with room for two", [block(8), block(5)], [[1, 2]]],
  ["one line with room for one", [block(9), block(1)], []],
  ["two lines with room for one", [block(9), block(2)], [[1, 0]]],
  ["a heading without room for its text", [block(8), whole(1, true), block(3)], [[1, 0]]],
  ["a chain longer than a page", [whole(8, true), whole(2, true), block(3)], [[2, 0]]],
  ["a split paragraph before a signature", [block(6), block(6, { keepNext: true }), whole(4)], [[1, 0]]],
  [
    "a long paragraph before a signature",
    [block(5), block(14, { keepNext: true }), whole(4)],
    [
      [1, 5],
      [1, 12],
    ],
  ],
  ["a run that reaches back to the start", [whole(3, true), block(4, { keepNext: true }), whole(5)], [[2, 0]]],
  [
    "a first page that begins lower",
    [block(6), block(12)],
    [
      [1, 0],
      [1, 10],
    ],
    3,
  ],
  ["a last line that is only single-spaced on the page", [block(9), block(1, { lines: [1.5], overhang: 0.5 })], []],
  [
    "two page breaks in a row and one at the end",
    [block(1), pageBreak, pageBreak, block(1), pageBreak],
    [
      [2, 0],
      [3, 0],
    ],
  ],
])("%s", (_name, blocks, starts, band) => {
  // Each expected pair names the block and the line that begin a new page; the first page is never
  // listed. No single line may be left alone on either side: 7 + 4 lines leave room for three, but
  // the break comes after two, giving [1, 2]. With a band of 3 the first page holds only seven
  // lines, so a block of twelve behind one of six moves whole and breaks again after ten. A page
  // break at the very end starts no page.
  expect(paginate(blocks, 10, band).map(({ block: index, line }) => [index, line])).toEqual(starts);
});

test("columns of figures stand at the right, as in the Word file", () => {
  const rows = [
    ["Date", "Sum", "Note", "Signed"],
    ["May 4", "$1,200.00", "", ""],
    ["May 5", "(15 %)", "paid", ""],
    ["May 6", "−$100.00", "", ""],
  ];
  // One word among the figures, such as "paid", keeps a column at the left, and so does a column
  // with nothing below its head. A table of a head alone yields an empty list, not a row of false.
  expect([figureColumns(rows), figureColumns(rows.slice(0, 1))]).toEqual([[false, true, false, false], []]);
});

test("a pasted table with merged cells becomes one with plain columns, and keeps its words", () => {
  const schema = getSchema(buildClientExtensions());
  const cell = (text: string, attrs = {}) => ({
    type: "tableCell",
    attrs,
    content: [{ type: "paragraph", content: [{ type: "text", text }] }],
  });
  const row = (...content: object[]) => ({ type: "tableRow", content });
  const table = schema.nodeFromJSON({
    type: "table",
    content: [row(cell("A", { colspan: 2 }), cell("B", { rowspan: 2 })), row(cell("C"), cell("D"))],
  });
  const rows = withPlainCells(table).children.map((each) => each.children.map((own) => own.textContent));
  // The cell that spans stays at its first place and empty cells fill the rest, so both rows come
  // out with three columns.
  expect(rows).toEqual([
    ["A", "", "B"],
    ["C", "D", ""],
  ]);
});
