import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import { paperToDoc } from "./paper";
import type { KnownPaper } from "./word-records";
import { wordToPaper } from "./word-to-paper";

const NS = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
/** A paper of our own that somebody has changed in Word. */
const OWN = { spec: { sections: [] }, records: [] };
const read = (body: string, more: Record<string, string> = {}, known?: KnownPaper) => {
  const parts = { "word/document.xml": `<w:document ${NS}><w:body>${body}</w:body></w:document>`, ...more };
  const zipped = zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)])));
  return wordToPaper(zipped.slice().buffer, known);
};
const readOwn = (body: string, more?: Record<string, string>) => read(body, more, OWN);
const p = (text: string, properties = "", look = "") =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r></w:p>`;
const numbering = `<w:numbering ${NS}><w:abstractNum w:abstractNumId="3"><w:lvl w:ilvl="0"><w:numFmt w:val="bullet"/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="3"/></w:num></w:numbering>`;
const item = (text: string, level = 0, list = 1) =>
  p(text, `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>`);

const LINED = '<w:tblPr><w:tblBorders><w:top w:val="single"/></w:tblBorders></w:tblPr>';

test("a Word draft is read with its headings, marks, lists and tables", () => {
  const row = (...cells: string[]) => `<w:tr>${cells.map((text) => `<w:tc>${p(text)}</w:tc>`).join("")}</w:tr>`;
  const answer = readOwn(
    [
      p("Our &amp; memo", '<w:pStyle w:val="Title"/>'),
      p("Facts", '<w:pStyle w:val="Heading1"/>'),
      p("Loud", '<w:jc w:val="center"/>', '<w:b/><w:i w:val="0"/>'),
      p("Out", "", "<w:dstrike/>"),
      `<w:p><w:r><w:t>End</w:t><w:br w:type="page"/><w:t>Next</w:t></w:r></w:p>`,
      item("one"),
      item("inner", 1),
      item("two"),
      item("first", 0, 2),
      `<w:tbl>${LINED}${row("A", "B")}${row("1", "2")}</w:tbl>`,
    ].join(""),
    { "word/numbering.xml": numbering },
  );
  expect(answer).toEqual({
    ok: true,
    paper: {
      title_block: { title: "Our & memo" },
      sections: [
        {
          heading: "Facts",
          headingLevel: 1,
          content: ["::center:: **Loud**", "~~Out~~", "End", "<<page-break>>", "Next"],
          bullets: ["one\n1. inner", "two"],
          numbered: ["first"],
          table: { headers: ["A", "B"], rows: [["1", "2"]] },
        },
      ],
    },
  });
  expect(answer.ok && paperToDoc(answer.paper)?.childCount).toBe(10);
});

test("what is drawn in from both sides is a quotation, by its style or by hand", () => {
  const styles = `<w:styles ${NS}><w:style w:type="paragraph" w:styleId="Block"><w:pPr><w:ind w:start="1440" w:end="1440"/></w:pPr></w:style></w:styles>`;
  const answer = readOwn(
    [
      p("The court held:"),
      p("By hand.", '<w:ind w:left="720" w:right="720"/>'),
      p("By its style.", '<w:pStyle w:val="Block"/>'),
      p("Only at the left.", '<w:ind w:left="720"/>'),
    ].join(""),
    { "word/styles.xml": styles },
  );
  expect(answer.ok && answer.paper.sections).toEqual([
    { heading: "", content: ["The court held:"], quote: "By hand." },
    { heading: "", content: [], quote: "By its style." },
    { heading: "", content: ["Only at the left."] },
  ]);
});

test("a heading in the firm's own style is one, and its number no item of the list above", () => {
  const style = (name: string, properties = "", look = "") =>
    `<w:style w:type="paragraph" w:styleId="${name.replaceAll(" ", "")}"><w:name w:val="${name}"/><w:pPr>${properties}</w:pPr><w:rPr>${look}</w:rPr></w:style>`;
  const level = (at: number, text: string) =>
    `<w:lvl w:ilvl="${at}"><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/></w:lvl>`;
  const list = (id: number) =>
    `<w:abstractNum w:abstractNumId="${id}">${level(0, "%1.")}${level(1, "%1.%2")}</w:abstractNum>`;
  const answer = readOwn(
    [
      item("one"),
      p("Notice", '<w:pStyle w:val="Heading2Numbered"/>'),
      p("By letter.", '<w:pStyle w:val="Heading2Text"/>'),
      item("two"),
      item("Term", 1, 2),
    ].join(""),
    {
      "word/styles.xml": `<w:styles ${NS}>${style("Heading 2 Numbered", "<w:keepNext/>")}${style("Heading 2 Text", "", "<w:b/>")}</w:styles>`,
      "word/numbering.xml": `<w:numbering ${NS}>${list(1)}${list(2)}${[1, 2].map((id) => `<w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`).join("")}</w:numbering>`,
    },
  );
  expect(answer.ok && answer.paper.sections).toEqual([
    { heading: "", content: [], numbered: ["one"], numberedCount: "1" },
    { heading: "Notice", content: ["**By letter.**"], numbered: ["two"], numberedCount: "1" },
    { heading: "", content: ["1.1 Term"] },
  ]);
});

test("words on a black ground are shown as they are printed: in white, unless they are black themselves", () => {
  const black = '<w:shd w:val="clear" w:fill="000000"/>';
  const bare = '<w:shd w:val="clear" w:fill="auto"/>';
  const answer = read(
    [
      p("By its style", '<w:pStyle w:val="Dark"/>'),
      p("Bare again", `<w:pStyle w:val="Dark"/>${bare}`),
      p("Blacked out", black, '<w:color w:val="000000"/>'),
      p("Bare words", "", `<w:rStyle w:val="DarkWords"/>${bare}`),
    ].join(""),
    {
      "word/styles.xml": `<w:styles ${NS}><w:style w:type="paragraph" w:styleId="Dark"><w:pPr>${black}</w:pPr></w:style><w:style w:type="character" w:styleId="DarkWords"><w:rPr>${black}</w:rPr></w:style></w:styles>`,
    },
  );
  const doc = answer.ok ? paperToDoc(answer.paper) : undefined;
  const drawn = doc?.children.map((block) => {
    const style = JSON.stringify(block.type.spec.toDOM?.(block));
    return [/background[^;]*(?:; color[^;"]*)?/.exec(style)?.[0], block.firstChild?.marks.map(({ attrs }) => attrs)];
  });
  const text = { font: null, size: null, color: null, back: null, caps: null };
  expect(drawn).toEqual([
    ["background: #000000; color: #ffffff", []],
    [undefined, []],
    ["background: #000000; color: #ffffff", [{ ...text, color: "#000000" }]],
    [undefined, []],
  ]);
});

test("a number is drawn as its list or paragraph sets it, and what runs from the right begins there", () => {
  const numbered = (list: number, more = "") =>
    p("Term", `<w:numPr><w:ilvl w:val="0"/><w:numId w:val="${list}"/></w:numPr>${more}`);
  const form = (id: number, look: string) =>
    `<w:abstractNum w:abstractNumId="${id}"><w:lvl w:ilvl="0"><w:rPr>${look}</w:rPr></w:lvl></w:abstractNum>`;
  const forms = form(1, '<w:b/><w:u w:val="single"/>') + form(2, "");
  const lists = [1, 2].map((id) => `<w:num w:numId="${id}"><w:abstractNumId w:val="${id}"/></w:num>`).join("");
  const answer = read(
    [
      numbered(1),
      numbered(2, "<w:rPr><w:b/></w:rPr>"),
      numbered(2),
      p("عقد", '<w:bidi/><w:ind w:left="720"/>'),
      p("عقد", '<w:bidi/><w:jc w:val="right"/>'),
    ].join(""),
    { "word/numbering.xml": `<w:numbering ${NS}>${forms}${lists}</w:numbering>` },
  );
  const doc = answer.ok ? paperToDoc(answer.paper) : undefined;
  const styles = doc?.children.map((block) => JSON.stringify(block.type.spec.toDOM?.(block)));
  const marks = styles?.map((style) => style.match(/--tde-number[^;"]*/g)?.join() ?? "");
  expect(marks).toEqual([
    "--tde-number-weight: bold,--tde-number-line: underline",
    "--tde-number-weight: bold",
    "",
    "",
    "",
  ]);
  expect(styles?.[3]).toMatch(/margin: 0pt 36pt 0pt 0pt.*text-align: right; direction: rtl/);
  expect(styles?.[4]).toMatch(/text-align: left;.*direction: rtl/);
});

test("a table without lines, as for two signatures, gets none", () => {
  const styles = `<w:styles ${NS}><w:style w:type="table" w:styleId="Grid"><w:tblPr><w:tblBorders><w:top w:val="single"/></w:tblBorders></w:tblPr></w:style><w:style w:type="table" w:styleId="Own"><w:basedOn w:val="Grid"/></w:style></w:styles>`;
  const table = (properties: string) =>
    `<w:tbl><w:tblPr>${properties}</w:tblPr><w:tr><w:tc>${p("By", "", "<w:b/>")}</w:tc></w:tr></w:tbl>${p("x")}`;
  const bare = '<w:tblBorders><w:top w:val="nil"/></w:tblBorders>';
  const inStyle = '<w:tblStyle w:val="Own"/>';
  const answer = readOwn([table(""), table(inStyle), table(inStyle + bare)].join(""), { "word/styles.xml": styles });
  const unlined = { headers: ["**By**"], rows: [], unlined: true };
  expect(answer.ok && answer.paper.sections.flatMap((section) => section.table ?? [])).toEqual([
    unlined,
    { headers: ["By"], rows: [] },
    unlined,
  ]);
});

test("a table's style says how close its text stands and how its head looks, unless a paragraph says otherwise", () => {
  const space = (after: number) => `<w:pPr><w:spacing w:after="${after}"/></w:pPr>`;
  const styles = [
    `<w:docDefaults><w:pPrDefault>${space(200)}</w:pPrDefault></w:docDefaults>`,
    `<w:style w:type="paragraph" w:styleId="Loose">${space(120)}</w:style>`,
    `<w:style w:type="table" w:styleId="Plain">${space(0)}<w:tblPr><w:tblCellMar><w:top w:w="40"/></w:tblCellMar></w:tblPr></w:style>`,
    '<w:style w:type="table" w:styleId="Head"><w:basedOn w:val="Plain"/><w:tblStylePr w:type="firstRow"><w:rPr><w:b/></w:rPr><w:tcPr><w:shd w:fill="1F3864"/></w:tcPr></w:tblStylePr></w:style>',
  ];
  const row = (...cells: string[]) => `<w:tr>${cells.map((cell) => `<w:tc>${cell}</w:tc>`).join("")}</w:tr>`;
  const look = '<w:tblPr><w:tblStyle w:val="Head"/><w:tblLook w:val="0020"/></w:tblPr>';
  const loose = p("$45", '<w:pStyle w:val="Loose"/>');
  const answer = read(`${p("Pay")}<w:tbl>${look}${row(p("Role"), p("Pay"))}${row(p("Lead"), loose)}</w:tbl>`, {
    "word/styles.xml": `<w:styles ${NS}>${styles.join("")}</w:styles>`,
  });
  const found: unknown[] = [];
  const doc = answer.ok ? paperToDoc(answer.paper) : undefined;
  doc?.descendants(({ isTextblock, attrs }, _position, parent) => {
    if (isTextblock) found.push([attrs.look.after, parent?.attrs.look]);
  });
  const head = { shade: "#1f3864", bold: true };
  expect(found).toEqual([
    [10, undefined],
    [undefined, head],
    [undefined, head],
    [undefined, null],
    [6, null],
  ]);
  expect(doc?.lastChild?.attrs.look.room).toEqual([2, 5.4, 0, 5.4]);
});

test("a table of ours without a head has none when it comes back from Word", () => {
  const row = (text: string, properties = "") =>
    `<w:tr><w:trPr>${properties}</w:trPr><w:tc>${p(text, '<w:pStyle w:val="TableText"/>', "<w:b/>")}</w:tc></w:tr>`;
  const table = (...rows: string[]) => `<w:tbl>${LINED}${rows.join("")}</w:tbl>${p("x")}`;
  const answer = readOwn(table(row("Rent"), row("Due")) + table(row("Item", "<w:tblHeader/>"), row("Rent")));
  expect(answer.ok && answer.paper.sections.flatMap((section) => section.table ?? [])).toEqual([
    { headers: [""], rows: [["**Rent**"], ["**Due**"]] },
    { headers: ["Item"], rows: [["**Rent**"]] },
  ]);
});

const numbered = (...levels: [format: string, text: string][]) => {
  const xml = levels.map(
    ([format, text], at) =>
      `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`,
  );
  const lists = [1, 2].map((id) => `<w:num w:numId="${id}"><w:abstractNumId w:val="7"/></w:num>`);
  const again = `<w:num w:numId="3"><w:abstractNumId w:val="7"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="1"/></w:lvlOverride></w:num>`;
  return {
    "word/numbering.xml": `<w:numbering ${NS}><w:abstractNum w:abstractNumId="7">${xml.join("")}</w:abstractNum>${lists.join("")}${again}</w:numbering>`,
  };
};
const inHeading = (text: string, level = 0) =>
  p(text, `<w:pStyle w:val="Heading${level + 1}"/><w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="1"/></w:numPr>`);

test.each<[string, string, Record<string, string>, unknown[]]>([
  [
    "letters and what refers to them",
    item("x") + item("y") + p("see (b)") + item("z"),
    numbered(["lowerLetter", "(%1)"]),
    [{ content: ["(a) x", "(b) y", "see (b)", "(c) z"] }],
  ],
  [
    "a count that goes on after other text",
    item("x") + p("but") + item("y"),
    numbered(["decimal", "%1."]),
    [
      { numbered: ["x"], numberedCount: "7" },
      { content: ["but"], numbered: ["y"], numberedCount: "7" },
    ],
  ],
  [
    "two lists in a row",
    item("x") + item("y") + item("z", 0, 3),
    numbered(["decimal", "%1."]),
    [{ numbered: ["x", "y"] }, { numbered: ["z"] }],
  ],
  [
    "a list inside a list",
    item("x") + item("inner", 1) + item("next", 1) + item("y"),
    numbered(["decimal", "%1."], ["lowerRoman", "(%2)"]),
    [{ numbered: ["x\n(i) inner\n(ii) next", "y"] }],
  ],
  [
    "headings",
    inHeading("Facts") + inHeading("The lease", 1) + inHeading("Law") + inHeading("Notice", 1),
    numbered(["upperRoman", "%1."], ["decimal", "%1.%2"]),
    [
      { heading: "I. Facts", headingLevel: 1 },
      { heading: "I.1 The lease" },
      { heading: "II. Law", headingLevel: 1 },
      { heading: "II.1 Notice" },
    ],
  ],
])("the numbers of %s stay as Word draws them", (_name, body, more, sections) => {
  const answer = readOwn(body, more);
  expect(answer.ok ? answer.paper.sections : answer.reasons).toEqual(
    sections.map((section) => ({ heading: "", content: [], ...(section as object) })),
  );
});

const run = "<w:r><w:t>lost</w:t></w:r>";
const cellOf = (content: string) => `<w:tc>${content}</w:tc>`;

/** Whatever may stand around or among the words of a body. */
test.each([
  `<w:p><w:customXml w:element="a">${run}</w:customXml></w:p>`,
  `<w:customXml w:element="a"><w:p>${run}</w:p></w:customXml>`,
  `<w:p><w:r><w:rPr><w:vanish w:val="0"/></w:rPr><w:t>lost</w:t></w:r></w:p>`,
  `<w:p><w:bdo w:val="ltr">${run}</w:bdo><w:dir w:val="ltr"/></w:p>`,
  `<w:p><w:hyperlink><w:smartTag><w:fldSimple w:instr="DATE">${run}</w:fldSimple></w:smartTag></w:hyperlink></w:p>`,
  `<w:tbl><w:sdt><w:sdtContent><w:tr>${cellOf(`<w:p>${run}</w:p>`)}</w:tr></w:sdtContent></w:sdt></w:tbl>`,
  `<w:tbl><w:tr><w:sdt><w:sdtContent>${cellOf(`<w:sdt><w:sdtContent><w:p>${run}</w:p></w:sdtContent></w:sdt>`)}</w:sdtContent></w:sdt></w:tr></w:tbl>`,
])("words are carried: %s", (body) => {
  const answer = read(body);
  expect(JSON.stringify(answer.ok ? answer.paper.document : answer)).toContain('"lost"');
});

test.each([
  '<w:altChunk r:id="a"/>',
  '<w:subDoc r:id="a"/>',
  `<w:p><w:r><w:rPr><w:vanish/></w:rPr><w:t>lost</w:t></w:r></w:p>`,
  `<w:p><w:r><w:ruby><w:rubyBase>${run}</w:rubyBase></w:ruby></w:r></w:p>`,
  "<w:p><w:r><w:pgNum/></w:r></w:p>",
  '<w:p><w:r><w:sym w:char="F0A7"/></w:r></w:p>',
  "<w:p><w:r><w:fldChar/><w:instrText> FORMCHECKBOX </w:instrText></w:r></w:p>",
  `<w:p><w:newElement>${run}</w:newElement></w:p>`,
  `<w:tbl><w:tr>${cellOf(p("a"))}</w:tr><w:tr>${cellOf(p("b"))}${cellOf(p("c"))}</w:tr></w:tbl>`,
  '<w:p><w:pPr><w:sectPr><w:pgSz w:w="15840" w:h="12240"/></w:sectPr></w:pPr></w:p><w:sectPr><w:pgSz w:w="12240" w:h="15840"/></w:sectPr>',
])("what would be lost is refused: %s", (body) => {
  const answer = read(p("More") + body);
  expect(answer.ok ? answer.paper : "").toBe("");
});

const RAISED = '<w:vertAlign w:val="superscript"/>';

test("pages keep their size and direction, and sections begin on pages of their own", () => {
  const section = '<w:sectPr><w:pgSz w:w="16838" w:h="11906" w:orient="landscape"/></w:sectPr>';
  const answer = readOwn(`${p("A", section)}${p("B")}${section}`);
  expect(answer).toMatchObject({
    paper: { paper: "a4", orientation: "landscape", sections: [{ content: ["A", "<<page-break>>", "B"] }] },
  });
});

test.each([
  ["footnotes", '<w:p><w:r><w:footnoteReference w:id="1"/></w:r></w:p>', /footnotes/],
  ["tracked changes", `<w:p><w:ins><w:r><w:t>x</w:t></w:r></w:ins></w:p>`, /tracked changes/],
  ["a picture", "<w:p><w:r><w:drawing/></w:r></w:p>", /pictures/],
  ["a caption", p("IN THE CIRCUIT COURT") + p("CASE NO. 1"), /court paper/],
  ["an exponent", p("2", "", RAISED), /raised/],
  ["the letters that Word raises in 9th", p("th", "", RAISED), /^$/],
  ["nothing", "", /^$/],
])("%s", (_name, body, reason) => {
  const answer = read(body);
  expect(answer.ok ? "" : answer.reasons.join()).toMatch(reason);
});

test("what is no Word document is refused", () => {
  expect(wordToPaper(new ArrayBuffer(4))).toMatchObject({ ok: false });
});

test("the text boxes of a letterhead are shown once, though the file has them for older programs as well", () => {
  const box = (around: string) =>
    `<${around}><w:txbxContent>${p("Whitfield &amp; Lane")}${p("Miami")}</w:txbxContent></${around}>`;
  const both = `<mc:AlternateContent><mc:Choice>${box("w:drawing")}</mc:Choice><mc:Fallback>${box("w:pict")}</mc:Fallback></mc:AlternateContent>`;
  const document = `<w:document ${NS}><w:body>${p("x")}<w:sectPr><w:headerReference w:type="default" r:id="r1"/></w:sectPr></w:body></w:document>`;
  const answer = read("", {
    "word/document.xml": document,
    "word/_rels/document.xml.rels": '<Relationships><Relationship Id="r1" Target="header1.xml"/></Relationships>',
    "word/header1.xml": `<w:hdr ${NS}><w:p><w:r>${both}</w:r><w:r><w:t>Attorneys</w:t></w:r></w:p></w:hdr>`,
  });
  expect(answer.ok && answer.paper.stationery?.header).toBe("Attorneys\nWhitfield & Lane\nMiami");
});

test("a letter opens with its address in one piece, and keeps what stands at the head of its next pages", () => {
  const line = (text: string, space = "") => p(text, `<w:pStyle w:val="LetterLine"/>${space}`);
  const letter = [
    line("January 1, 2027", '<w:spacing w:before="480" w:after="360"/>'),
    line("Peter Vance"),
    line("Vance &amp; Loomis LLP"),
    line("Dear Mr. Vance:", '<w:spacing w:before="280" w:after="160"/>'),
  ].join("");
  const head = (name: string) => ({ "word/header1.xml": `<w:hdr ${NS}>${p(name)}${p("Page 2")}</w:hdr>` });
  expect(readOwn(letter, head("Peter Vance"))).toMatchObject({
    ok: true,
    paper: { sections: [{ content: ["January 1, 2027", "Peter Vance\nVance & Loomis LLP", "Dear Mr. Vance:"] }] },
  });
  expect(readOwn(letter, head("Privileged"))).toMatchObject({ ok: true, paper: { stationery: {}, letter: true } });
});

test("a table keeps the columns that it was given", () => {
  const row = `<w:tr>${["Duty", "Done"].map((text) => `<w:tc>${p(text)}</w:tc>`).join("")}</w:tr>`;
  const table = { headers: ["**Duty**", "Done"], rows: [], widths: [3, 1] };
  const known = { spec: { sections: [{ heading: "", content: [], table }] }, records: [] };
  const answer = read(`<w:tbl>${LINED}${row}${row}</w:tbl>${p("x")}`, {}, known);
  expect(answer.ok && answer.paper.sections[0]?.table?.widths).toEqual([3, 1]);
});

test("the second line of a letter's subject stays below the first", () => {
  const place = '<w:pStyle w:val="TolvoLetterLine"/><w:ind w:left="720" w:hanging="720"/>';
  const lines = "<w:t>Re:</w:t><w:tab/><w:t>Hartwell</w:t><w:br/><w:t>Your notice</w:t>";
  const known = { spec: { sections: [], letter: true }, records: [] };
  const answer = read(`<w:p><w:pPr>${place}</w:pPr><w:r>${lines}</w:r></w:p>`, {}, known);
  expect(answer.ok && answer.paper.sections[0]?.content).toEqual(["Re:\tHartwell\n\tYour notice"]);
});

test("a letter that somebody has changed in Word keeps its address in one piece, and the room to sign in", () => {
  const line = (text: string) => p(text, '<w:spacing w:after="0"/>');
  const blank = '<w:p><w:pPr><w:spacing w:after="0"/></w:pPr></w:p>';
  const letter = [
    "March 3, 2027",
    "",
    "Peter Vance",
    "Vance &amp; Loomis LLP",
    "",
    "Dear Mr. Vance:",
    "",
    `We write about the lease. ${"It ends in May. ".repeat(5)}`,
    "",
    "Sincerely,",
    "",
    "",
    "",
    "Ada Marlow",
  ];
  const known = { spec: { sections: [], letter: true }, records: [] };
  const answer = read(letter.map((text) => (text ? line(text) : blank)).join(""), {}, known);
  expect(answer.ok && answer.paper).toMatchObject({ letter: true });
  expect(answer.ok && answer.paper.sections[0]?.content.filter(Boolean)).toEqual([
    "March 3, 2027",
    "Peter Vance\nVance & Loomis LLP",
    "Dear Mr. Vance:",
    expect.stringContaining("We write"),
    "Sincerely,\n\n\n\nAda Marlow",
  ]);
});

test("a small file that unpacks to an endless paper isn't read", () => {
  expect(read("<w:p><w:r/></w:p>".repeat(50_001))).toEqual({ ok: false, reasons: ["It is too long."] });
});
