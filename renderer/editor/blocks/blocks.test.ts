/*
 * Checks the rules by which court blocks are read, changed and laid out, as plain functions
 * without an editor. Records go in, and rows, ranges, labels or counts come out. The expected
 * values are exact, so a change to a measure or to a space between parts shows up here.
 */
import { expect, test } from "vitest";
import type { SignatureRecord } from "../../../shared/editor/records";
import { unbreakableRanges } from "../page/line-breaks";
import {
  captionRowFields,
  isCaption,
  parenthesesFor,
  parenthesisCaseStart,
  wrapCaseLine,
  wrapRow,
  wrapWords,
} from "./caption-layout";
import { carryCaret } from "./caret";
import { checkboxColumns, fieldGridPairs } from "./form-layout";
import { getIn, setIn } from "./paths";
import { isSignature, signatureParts } from "./signature-parts";
import { whereforeLabel } from "./wherefore";

test("a value is set along its path, and the record before stays as it was", () => {
  const record = { a: [{ b: "x", c: 1 }], d: "y" };
  // What is missing on the way is made to suit the key: a list for a number, an object for a name.
  expect(setIn({}, ["a", 0, "b"], "t")).toEqual({ a: [{ b: "t" }] });
  // Setting the second entry of an empty list fills the first with an empty text, so that no hole
  // is left.
  expect(setIn({ right: [] }, ["right", 1, "text"], "t")).toEqual({ right: [{ text: "" }, { text: "t" }] });
  // Setting `undefined` takes the key away altogether.
  expect(setIn(record, ["a", 0, "b"], undefined)).toEqual({ a: [{ c: 1 }], d: "y" });
  // The old record still has its "x", and a path that leads on past a text or a number gives
  // `undefined` instead of throwing.
  expect([record.a[0]?.b, getIn(record, ["d", "length", "x"])]).toEqual(["x", undefined]);
});

// "DR. " before the name moves the caret by 4, from 3 to 7. In the second case the additions stand
// after the caret or further on, so it stays at 3. In an emptied text the offset is handed on
// unchanged.
test.each([
  [3, "ANN", "DR. ANN", 7],
  [3, "ANN AND BEN", "ANN F. AND DR. BEN", 3],
  [11, "ANN AND BEN", "ANN F. AND BEN", 14],
  [2, "ANN", "", 2],
])("the caret at %d of “%s” stays with its letters in “%s”", (caret, before, after, carried) =>
  expect(carryCaret(caret, before, after)).toBe(carried),
);

const party = (label: string, ...names: string[]) => ({ names, label });

test("the parties stand with their marks, and a long name in lines of its own", () => {
  // Without a second party the first label ends the caption with a full stop; with one it takes a
  // comma, and the connector follows between blank rows.
  const rows = (second?: ReturnType<typeof party>) =>
    captionRowFields({
      court: ["C"],
      first: party("Plaintiffs", "ANN", "BEN"),
      second,
      connector: "v.",
      caseLines: ["1"],
    });
  expect(rows().map(({ text }) => text)).toEqual(["ANN", "BEN,", "", "Plaintiffs."]);
  expect(rows(party("Defendant", "CO")).map(({ text }) => text)).toEqual([
    "ANN",
    "BEN,",
    "",
    "Plaintiffs,",
    "",
    "v.",
    "",
    "CO,",
    "",
    "Defendant.",
  ]);
  // Who writes the marks as well gets no second ones.
  expect(rows(party("Defendant.", "CO,"))).toMatchObject(rows(party("Defendant", "CO")).map(({ text }) => ({ text })));
  const name = `${"A".repeat(20)} ${"B".repeat(20)}`;
  // The text already holds its comma, and `suffix` says so: the ranges cover the bare name, up to
  // 41, and only the last line carries the mark. Lines after the first are set in by 0.25.
  const wrapped = wrapRow({ text: `${name},`, indent: 0, suffix: "," }, 12);
  expect(wrapped).toEqual([
    { indent: 0, range: [0, 20], suffix: "" },
    { indent: 0.25, range: [21, 41], suffix: "," },
  ]);
  const mixed = "MERIDIAN FOODS CORPORATION, a Delaware corporation";
  const lines = wrapRow({ text: mixed, indent: 0, suffix: "" }, 12).map(({ range }) => mixed.slice(...range));
  expect(lines).toEqual(["MERIDIAN FOODS CORPORATION, a", "Delaware corporation"]);
  // A word longer than the limit is cut into pieces, and "ij" starts anew because "gh ij" would be
  // too long.
  expect(wrapWords("abcdefgh ij", 3)).toEqual(["abc", "def", "gh", "ij"]);
  const margins = { top: 1, right: 1, bottom: 1, left: 1 };
  const page = { paper: "letter", font: "Arial", sizePt: 12, lineSpacing: 2, margins, align: "left" } as const;
  const caseLine = wrapCaseLine("CIVIL ACTION NO.  1:26-cv-02817-TWC", page);
  expect([caseLine, parenthesesFor(caseLine)]).toEqual(["CIVIL ACTION NO.  \n1:26-cv-02817-TWC", ")\n)"]);
  // Two case lines beside eleven rows start after four; more case lines than rows start at 0 and
  // not above it.
  expect([parenthesisCaseStart(11, 2), parenthesisCaseStart(5, 11)]).toEqual([4, 0]);
});

/**
 * Shows each part as its role and the space before it, counted in type sizes.
 */
const lines = (record: Partial<SignatureRecord>) =>
  signatureParts({ lines: ["M. Lane"], ...record }).map(({ role, beforeSizes }) => `${role} ${beforeSizes}`);

// With indent 0 the date and the closing become two heads, while otherwise they share one. Where
// lines stand above the rule, the first of them takes the space and the rule gets 0.
test.each<[string, Partial<SignatureRecord>, string[]]>([
  [
    "at the margin",
    { kind: "filer", indentIn: 0, closing: "R", dateLine: "D" },
    ["head 2", "head 0", "rule 2", "line 0"],
  ],
  ["on one line", { kind: "filer", closing: "R", dateLine: "D" }, ["head 2", "rule 2", "line 0"]],
  ["dated below", { kind: "filer", dateLine: "D", dateLinePosition: "below" }, ["rule 2", "line 0", "date 1"]],
  ["signed electronically", { kind: "judge", esign: true, linesAbove: ["a"] }, ["above 3", "rule 0", "line 0"]],
  ["with a notary", { kind: "declarant", jurat: { text: ["j"] } }, ["rule 3", "line 0", "jurat 2", "rule 3", "line 0"]],
  [
    "with copies",
    { kind: "judge", copiesTo: ["a", "b"] },
    ["rule 3", "line 0", "copies-lead 2", "copies 0", "copies 0"],
  ],
])("a signature %s", (_name, record, parts) => expect(lines(record)).toEqual(parts));

test("records that lack what they need are known before they are drawn", () => {
  // Each record falls short in one way: no court, a court that is no list, rows without a right
  // side, no case lines, or a heading that is no text.
  for (const record of [
    {},
    { court: "C" },
    { court: ["C"], rows: { left: [] } },
    { court: ["C"], first: party("P", "A") },
    { court: ["C"], first: party("P", "A"), caseLines: ["1"], heading: 5 },
  ]) {
    expect(isCaption(record as never)).toBe(false);
  }
  expect(isCaption({ court: ["C"], first: party("P", "A"), second: null, caseLines: ["1"] } as never)).toBe(true);
  // An empty `jurat` of null is refused, although the caption above may have null for its second
  // party.
  expect([isSignature({} as never), isSignature({ lines: ["a"], jurat: null } as never)]).toEqual([false, false]);
});

test("labels, columns and unbroken numbers", () => {
  // Letters reach to index 25; from 26 on the number stands in the parentheses instead.
  expect([whereforeLabel(25, undefined), whereforeLabel(26, undefined), whereforeLabel(26, "numbered")]).toEqual([
    "(z)",
    "(27)",
    "27.",
  ]);
  // Without a stored number there is one pair, and a label of 30 letters brings two pairs down to
  // one.
  expect([fieldGridPairs(null, ["a"]), fieldGridPairs(2, ["a"]), fieldGridPairs(2, ["a".repeat(30)])]).toEqual([
    1, 2, 1,
  ]);
  // Without a stored number the columns follow the count of boxes, six giving 4 and one giving 1;
  // a stored 3 is kept.
  expect([checkboxColumns(null, 6), checkboxColumns(null, 1), checkboxColumns(3, 9)]).toEqual([4, 1, 3]);
  // A range covers a letter, the hyphen and the digit after it, such as "V-2"; a hyphen between
  // two letters or two digits gives none.
  expect([unbreakableRanges("CV-2024-001 A-x 4-5"), unbreakableRanges("A-1B-2")]).toEqual([
    [[1, 4]],
    [
      [0, 3],
      [3, 6],
    ],
  ]);
});
