/*
 * Checks the ways between a paper's stored sections and the editor's document: inline marks are
 * parsed and written, editor blocks are gathered into sections, and a whole paper goes through the
 * editor and back. The small builders keep the tables short, and the expected values are plain
 * data compared by content. The tests share no state, so each can run alone.
 */
import { expect, test } from "vitest";
import { sectionsToBlocks } from "./from-sections";
import { parseInlineRuns, runsEqual, serializeInlineRuns } from "./inline-runs";
import { docToPaper, type PaperSpec, paperToDoc } from "./paper";
import { docToSections, type EditorNode } from "./to-sections";

/**
 * The order of the types counts, because the marks are compared as an array: bold comes before
 * italic in what the parser returns for three asterisks.
 */
const run = (text: string, ...types: string[]) => ({ text, marks: types.map((type) => ({ type })) });

// A marker that has no partner, stands between blanks or sits inside a word stays literal text, as
// in 2*3*4. A backslash in front of an asterisk makes it a letter and disappears, while the one in
// front of an n is kept.
test.each([
  ["**Motion** to *dismiss*", [run("Motion", "bold"), run(" to "), run("dismiss", "italic")]],
  [
    "***both*** __under__ ~~struck~~",
    [run("both", "bold", "italic"), run(" "), run("under", "underline"), run(" "), run("struck", "strikethrough")],
  ],
  ["**bold", [run("**bold")]],
  ["a ** b snake_case_name 2*3*4 ~struck~", [run("a ** b snake_case_name 2*3*4 ~struck~")]],
  ["\\*not italic\\* \\n", [run("*not italic* \\n")]],
  ["**a \\** b**", [run("a ** b", "bold")]],
])("%s is read", (text, runs) => expect(parseInlineRuns(text)).toEqual(runs));

test("what is written reads back alike", () => {
  const runs = [
    run(" hello ", "bold"),
    run("x", "bold", "underline"),
    run("_a*b~c\\"),
    run(" "),
    run("y", "italic"),
  ] as never[];
  const text = serializeInlineRuns(runs);
  // The blanks of a bold " hello " are written outside the asterisks, so they come back without
  // the mark. The comparison below still has to call both lists equal, which means that bold on a
  // blank does not count as a difference.
  expect(text).toContain(" **hello** ");
  expect(runsEqual(parseInlineRuns(text), runs)).toBe(true);
  // A case name in a bold line ends at its comma.
  const subject = [run("Roe v. Doe", "bold", "italic"), run(", No. 5", "bold")] as never[];
  // Bold runs through both pieces and is opened once. Only the italic closes at the comma, so one
  // asterisk stands there and two at the end.
  expect(serializeInlineRuns(subject)).toBe("***Roe v. Doe*, No. 5**");
  // A word that changes its look halfway keeps its letters and gets no asterisks.
  const halved = serializeInlineRuns([run("un", "bold"), run("likely", "italic")] as never[]);
  expect(
    parseInlineRuns(halved)
      .map(({ text }) => text)
      .join(""),
  ).toBe("unlikely");
});

const block = (type: string, content?: (EditorNode | string)[], attrs = {}): EditorNode => ({
  type,
  attrs,
  ...(content && { content: content.map((each) => (typeof each === "string" ? { type: "text", text: each } : each)) }),
});
/**
 * An empty paragraph leaves its content out altogether, since the editor's model has no text nodes
 * without text.
 */
const p = (text: string, attrs = {}) => block("paragraph", text ? [text] : undefined, attrs);
const list = (...items: EditorNode[]) => block("bulletList", items);
const item = (...content: EditorNode[]) => block("listItem", content);
const section = (heading: string, content: string[], more = {}) => ({ heading, content, ...more });

// A section holds its text in front of its list, so a paragraph behind a list has to open another
// section. Nested items become lines of the outer item, numbered from the inner start: start 3
// gives "3. b" and "4. c". With a section of its own id, the empty opening paragraph adds no text,
// "y" behind the list starts a second section that is tight as well, and "z" with the same id
// joins it.
test.each<[string, EditorNode[], unknown[]]>([
  ["an empty paper", [p("")], []],
  ["two empty paragraphs", [p(""), p("")], [section("", ["", ""])]],
  ["text behind a list", [list(item(p("a"))), p("b")], [section("", [], { bullets: ["a"] }), section("", ["b"])]],
  [
    "a numbered list in a list",
    [list(item(p("a"), block("orderedList", [item(p("b")), item(p("c"))], { start: 3 })))],
    [section("", [], { bullets: ["a\n3. b\n4. c"] })],
  ],
  ["a list in a list", [list(item(p("a"), list(item(p("b")))))], [section("", [], { bullets: ["a\n• b"] })]],
  [
    "a caption with its heading",
    [block("courtCaption", undefined, { data: { court: ["X"] } }), block("heading", ["T"], { level: 1 })],
    [section("T", [], { caption: { court: ["X"] }, headingLevel: 1 })],
  ],
  [
    "proposals",
    [
      block("paragraph", [{ type: "text", text: "new", marks: [{ type: "suggestionInsert" }] }, "old"]),
      p("added", { suggestion: "insert" }),
    ],
    [section("", ["old"])],
  ],
  [
    "a section that its properties open, and a copy of it",
    [
      p("", { section: { id: "a", empty: true, tight: true } }),
      list(item(p("x"))),
      p("y"),
      p("z", { section: { id: "a" } }),
    ],
    [section("", [], { tight: true, bullets: ["x"] }), section("", ["y", "z"], { tight: true })],
  ],
  [
    "a table's caption that has lost its table",
    [p("Sums", { tableCaption: true }), p("b")],
    [section("", ["Sums", "b"])],
  ],
])("%s", (_name, content, sections) => expect(docToSections({ type: "doc", content })).toEqual(sections));

test("a paper that nobody changed stays the same through the editor", () => {
  const paper: PaperSpec = {
    court_format: "fl-trial",
    sections: [
      {
        heading: "MOTION",
        headingLevel: 1,
        content: ["One *two*.", "::center:: Middle", "<<page-break>>"],
        caption: { court: ["COURT"], first: { names: ["A"], label: "Plaintiff" }, caseLines: ["1"] },
      },
      {
        heading: "Facts",
        headingAlign: "right",
        content: [],
        numbered: ["First", "Second\nline"],
        numberedStart: 5,
        table: { headers: ["A", "**B**"], rows: [["1", ""]], widths: [2, 1], caption: "Payments *2025*" },
      },
      { heading: "Terms", content: [], numbered: ["Sixth"], numberedCount: "a", quote: "Said\nso" },
      {
        heading: "",
        content: ["End."],
        wherefore: { lead: "Grant", items: ["it"] },
        signature: { kind: "filer", lines: ["M. Lane"] },
      },
    ],
  };
  const memo: PaperSpec = {
    title_block: { banner: "PRIVILEGED", title: "Memo", byline: "March 9", lines: [["To", "File"]] },
    sections: [{ heading: "Facts", headingLevel: 1, content: ["Text"], pageBreak: true }],
  };
  for (const spec of [paper, memo]) {
    const doc = paperToDoc(spec);
    // A conversion that yields no document fails here too, because the missing value is then
    // compared with the paper.
    expect(doc && docToPaper(doc, spec)).toEqual(spec);
  }
});

test("whoever is served with a paper can be edited, also where only their lines were given", () => {
  const section = {
    heading: "",
    content: [],
    certificateOfService: { serviceList: [["Tom Reyes", "Miami"], "Ann Lee"] },
  };
  // With neither heading nor text, the certificate is the first block. A bare string such as "Ann
  // Lee" becomes a person with one line, so both ways of naming somebody end in the same shape.
  const [certificate] = sectionsToBlocks([section as never]);
  expect(certificate?.attrs?.data).toEqual({
    serviceList: [{ lines: ["Tom Reyes", "Miami"] }, { lines: ["Ann Lee"] }],
  });
});
