// @vitest-environment happy-dom
import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import { readStyles } from "../../../shared/editor/word-styles";
import { AS_PRINTED, readLines } from "../../../shared/word/paragraphs";
import { findRange, readText } from "../text/mark-quote";
import { hangLabels } from "./hang-labels";
import { inheritEdges, type Section, type SectionedText } from "./inherit-edges";
import { layOutWord, unpackSafely } from "./lay-out-word";
import { closeUp, hangNumbers, type ListLevel, mendSigns, nameStyles } from "./mend-look";
import { mendElements, numberFootnotes, type WordElement } from "./mend-notes";
import { numberParagraphs } from "./number-paragraphs";
import { openWrappers } from "./open-wrappers";
import { markPageNumbers, putPageNumbers } from "./page-numbers";
import { buildPrintHtml, docxToPrintHtml } from "./print-html";
import { cleanElement } from "./remove-what-loads-or-runs";

// The second case mixes good and bad sizes. "80%" is no length that cssLength lets through, so the
// whole size falls back to letter although the height alone would do. The top holds more than a
// length and gives way to 72pt, as does the bottom, which isn't named.
test.each([
  [{ width: "595.3pt", height: "841.9pt", top: "1in", bottom: "2cm" }, "size: 595.3pt 841.9pt; margin: 1in 0 2cm 0;"],
  [{ width: "80%", height: "841.9pt", top: "1pt; } body { color: red" }, "size: letter; margin: 72pt 0 72pt 0;"],
])("pages of %o are printed with %s", (page, rule) => expect(buildPrintHtml("", "", page)).toContain(rule));

test("nothing in a laid-out file can run or load", () => {
  const page = document.createElement("div");
  page.innerHTML = `<script>1</script><iframe src="https://x.example"></iframe><p onclick="a()">Words</p>
    <a href=" JavaScript:a()">one</a><a href="https://x.example">two</a><a href="#page">three</a>
    <img src="https://x.example/pixel.gif" onerror="a()"><img src="blob:here">`;
  cleanElement(page);
  // An attribute that was taken away reads as null, so the list shows at once which addresses
  // stayed and in what order. The first link starts with a space: cleanElement trims the value
  // before it looks at the scheme. A link may lead to the web, but a picture may not, since it
  // would be fetched without a click.
  const addresses = [...page.querySelectorAll("a, img")].map(
    (each) => each.getAttribute("href") ?? each.getAttribute("src"),
  );
  expect(addresses).toEqual([null, "https://x.example", "#page", null, "blob:here"]);
  expect(page.innerHTML).not.toMatch(/script|iframe|onclick|onerror/i);
});

test("a file that would fill the memory is refused, also when it says that it is small", () => {
  const pack = (size: number, said = size) => {
    const bytes = zipSync({ "word/document.xml": new Uint8Array(size) });
    const view = new DataView(bytes.buffer);
    // Counted from the end of the archive: 22 bytes of closing record, then the one line of the
    // list with its 46 fixed bytes and the name. This holds for a single file without extra fields
    // or a comment; a second entry would shift it.
    const directory = bytes.length - 22 - 46 - "word/document.xml".length;
    // The unpacked size is written twice, at byte 22 of the file's own head and at byte 24 of its
    // line in the list. Both must change together, or the two would contradict each other. The
    // packed content stays as it was.
    for (const place of [22, directory + 24]) view.setUint32(place, said, true);
    return bytes.slice().buffer;
  };
  expect(() => unpackSafely(pack(40_000_000))).toThrow("too large");
  expect(unpackSafely(pack(40_000_000, 500))["word/document.xml"]?.byteLength).toBeLessThan(1000);
});

const W = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
const PACKAGE = "http://schemas.openxmlformats.org/package/2006";
const OFFICE = "http://schemas.openxmlformats.org/officeDocument/2006/relationships";
/**
 * The name serves for words, struck words and field instructions alike. Without xml:space the
 * blank at the end of "Rent is " could be dropped.
 */
const run = (name: string, text: string) => `<w:r><w:${name} xml:space="preserve">${text}</w:${name}></w:r>`;
const p = (content: string) => `<w:p>${content}</w:p>`;

const relation = (kind: string, target: string) =>
  `<Relationships xmlns="${PACKAGE}/relationships"><Relationship Id="r1" Type="${OFFICE}/${kind}" Target="${target}"/></Relationships>`;

/**
 * The parts are spread last, so a test can add files or put its own in place of the three given
 * here.
 */
function wordFile(body: string, parts: Record<string, string> = {}): ArrayBuffer {
  const files = {
    "[Content_Types].xml": `<Types xmlns="${PACKAGE}/content-types"/>`,
    "_rels/.rels": relation("officeDocument", "word/document.xml"),
    "word/document.xml": `<w:document ${W}><w:body>${body}</w:body></w:document>`,
    ...parts,
  };
  const file = zipSync(Object.fromEntries(Object.entries(files).map(([name, xml]) => [name, strToU8(xml)])));
  return file.slice().buffer;
}

const layOut = (body: string) => layOutWord(wordFile(body));

test("no typeface's name leads a printed page to somebody's server", async () => {
  // The entities become real angle brackets once the theme is parsed, so the typeface's name then
  // holds the end of a style element and a meta element after it.
  const typeface = "Book}&lt;/style&gt;&lt;meta http-equiv='refresh' content='0;url=https://x.example'&gt;";
  const file = wordFile(p(run("t", "Words")), {
    "word/_rels/document.xml.rels": relation("theme", "theme.xml"),
    "word/theme.xml": `<a:theme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main"><a:themeElements><a:fontScheme><a:majorFont><a:latin typeface="${typeface}"/></a:majorFont></a:fontScheme></a:themeElements></a:theme>`,
  });
  const html = await docxToPrintHtml(file);
  // The name must have reached the page. Were it merely dropped on the way, the check for the meta
  // element would pass without proving anything.
  expect(html).toContain("x.example");
  // The text of the name is still in the page, so searching the string wouldn't do. Parsing shows
  // whether it stands as style text or has become an element.
  const page = new DOMParser().parseFromString(html, "text/html");
  expect(page.querySelector("[http-equiv=refresh]")).toBeNull();
});

test("what the other side has changed shows, and a quotation is looked for in the words as they would stand", async () => {
  const changed = `<w:del w:id="1">${run("delText", "$2,000")}</w:del><w:ins w:id="2">${run("t", "$3,500")}</w:ins>`;
  const { body } = await layOut(p(run("t", "Rent is ") + changed));
  expect([body.querySelector("del")?.textContent, body.querySelector("ins")?.textContent]).toEqual([
    "$2,000",
    "$3,500",
  ]);
  expect(readText(body).text.trim()).toBe("Rent is $3,500");
  // A struck word that is quoted itself is found where it stands.
  expect(findRange(body, "$2,000")).toMatchObject({ isExact: true });
});

// Each content is put inside a paragraph that already holds "Before. ". The table can't stand
// there, so its case closes that paragraph first and opens an empty one at its end to keep the
// markup balanced.
test.each([
  ["a text box", `<w:r><w:drawing><w:txbxContent>${p(run("t", "Words"))}</w:txbxContent></w:drawing></w:r>`],
  ["a field", `<w:fldSimple w:instr=" DATE ">${run("t", "Words")}</w:fldSimple>`],
  [
    "a field in one run",
    '<w:r><w:fldChar w:fldCharType="begin"/><w:instrText>REF a</w:instrText><w:t>Words</w:t></w:r>',
  ],
  ["a passage that was moved here", `<w:moveTo w:id="1">${run("t", "Words")}</w:moveTo>`],
  [
    "a form inside a table",
    `</w:p><w:tbl><w:tr><w:tc><w:sdt><w:sdtContent>${p(run("t", "Words"))}</w:sdtContent></w:sdt></w:tc></w:tr></w:tbl><w:p>`,
  ],
])("no words are lost in %s", async (_, content) => {
  const { body } = await layOut(p(run("t", "Before. ") + content));
  // Equality also catches words that come twice, and an instruction such as "REF a" that shows
  // among them.
  expect(body.textContent).toBe("Before. Words");
});

test("a form's boxes say whether they are ticked", () => {
  const box = (state: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"><w:ffData><w:checkBox>${state}</w:checkBox></w:ffData></w:fldChar></w:r>`;
  // A state without a value counts as on, so the first box is ticked. In the second, w:checked
  // goes before w:default: 0 wins over 1, and the box is empty.
  const xml = openWrappers(p(box("<w:default/>") + box('<w:default w:val="1"/><w:checked w:val="0"/>')));
  expect(readLines(xml, AS_PRINTED)).toEqual(["☒☐"]);
});

test("pages have their own numbers, and none where the file counts them in another way", () => {
  // The result is split over two runs, "1" and "7", as Word may store it. The first takes the mark
  // and the second is emptied; otherwise the page's number would stand there twice.
  const field = (name: string) =>
    `<w:r><w:fldChar w:fldCharType="begin"/></w:r>${run("instrText", name)}<w:r><w:fldChar w:fldCharType="separate"/></w:r>${run("t", "1")}${run("t", "7")}<w:r><w:fldChar w:fldCharType="end"/></w:r>`;
  const uncomputed = '<w:fldSimple w:instr="NUMPAGES"><w:r><w:t>9</w:t></w:r></w:fldSimple>';
  const footer = markPageNumbers(p(`${field(" PAGE ")}${run("t", " of ")}${uncomputed}`));
  const draw = (documentXml: string, text = "") => {
    // Both sections are the same markup, so any difference between the footers comes from their
    // place among the pages.
    const body = document.createElement("div");
    const section = `<section>${text}<footer>${readLines(footer, AS_PRINTED)}</footer></section>`;
    body.innerHTML = section + section;
    putPageNumbers(body, documentXml);
    return Array.from(body.querySelectorAll("footer"), ({ textContent }) => textContent);
  };
  // A start of 1 is what plain counting gives anyway, so it doesn't keep the numbers back.
  expect(draw('<w:pgNumType w:start="1"/>')).toEqual(["1 of 2", "2 of 2"]);
  expect(draw('<w:pgNumType w:fmt="lowerRoman"/>')).toEqual([" of ", " of "]);
  // Nothing says where the pages of a long text end.
  expect(draw("", "word ".repeat(400))).toEqual([" of ", " of "]);
  // The text has 2000 letters, above the limit of 1500 for one page. The stored page break
  // outweighs that, as it shows that the file says where its pages end.
  expect(draw("<w:lastRenderedPageBreak/>", "word ".repeat(400))).toEqual(["1 of 2", "2 of 2"]);
});

test("a paragraph that names no style has the ordinary one, and signs of Word's own typefaces are drawn", () => {
  // The low byte of the code is the place in the typeface: 0xf0fc gives 252, the tick in the table
  // for Wingdings. In the same way 0xf0b7 below gives 183, the round bullet of Symbol.
  const sign: WordElement = { type: "symbol", char: 0xf0fc, font: "Wingdings" };
  const paragraph: WordElement = { type: "paragraph", children: [sign, { type: "text", text: "a" }] };
  const lists = [{ levelText: "\uf0b7", rStyle: { "font-family": "Symbol" } }, { levelText: "%1." }];
  // "Quote" comes first but isn't marked as default, so it must be passed over.
  nameStyles(
    [paragraph],
    [
      { id: "Quote", target: "p" },
      { id: "Standard", target: "p", isDefault: true },
    ],
  );
  mendSigns([paragraph], lists);
  expect(paragraph.styleName).toBe("Standard");
  expect(paragraph.children?.map(({ text }) => text)).toEqual(["✓", "a"]);
  expect(lists.map(({ levelText }) => levelText)).toEqual(["•", "%1."]);
});

test("the words behind a number begin where the further lines do", () => {
  // A level followed by a space needs no room up to the further lines, so the second one gets no
  // width.
  const levels: ListLevel[] = ["tab", "space"].map((suff) => ({ suff, pStyle: { "text-indent": "-18.00pt" } }));
  hangNumbers(levels);
  expect(levels.map(({ rStyle }) => rStyle?.["min-width"])).toEqual(["18.00pt", undefined]);
});

test("and so do those behind a label, whether the paragraph or its style lets it hang", () => {
  const styles = readStyles(
    `<w:styles><w:style w:styleId="Line"><w:pPr><w:ind w:left="1440" w:hanging="1440"/></w:pPr></w:style></w:styles>`,
  );
  const tab: WordElement = { type: "run", children: [{ type: "tab" }] };
  const own = { "text-indent": "-36.00pt" };
  const paragraphs: WordElement[] = [
    { type: "paragraph", styleName: "Line", children: [tab] },
    { type: "paragraph", styleName: "Line", children: [tab], cssStyle: own },
    { type: "paragraph", styleName: "Line", children: [tab], numbering: { id: "1" } },
  ];
  const setLabels = hangLabels(paragraphs, styles);
  // An indent in the style counts in twentieths of a point: 1440 makes 72pt. The paragraph's own
  // indent goes before that of its style, and a numbered paragraph is left as it is.
  expect(paragraphs.map(({ cssStyle }) => cssStyle?.["text-indent"])).toEqual(["-72pt", "-36.00pt", undefined]);

  const body = document.createElement("div");
  // The em space stands where the tab was. Each line carries its own indent of 36pt, and the width
  // expected below comes from there, not from the paragraphs above.
  const lines = ["<b>Re:</b>", "", "Table of authorities"].map(
    (label) => `<p style="text-indent: -36pt"><span>${label}</span><span><span>\u2003</span>Lease</span></p>`,
  );
  body.innerHTML = lines.join("");
  setLabels(body);
  const set = Array.from(body.querySelectorAll("p"), ({ firstElementChild: first, textContent }) => [
    textContent,
    (first as HTMLElement).style.minWidth,
    first?.textContent,
  ]);
  expect(set).toEqual([
    ["Re:\u00a0Lease", "36pt", "Re:\u00a0"],
    ["\u00a0Lease", "36pt", "\u00a0"],
    ["Table of authorities\u2003Lease", "", "Table of authorities"],
  ]);
});

test("a first page has no header of the next ones, and a later section keeps what it doesn't name", () => {
  const letter: Section = { headerRefs: [{ type: "default", id: "name and date" }] };
  const next: Section = {
    headerRefs: [{ type: "first", id: "enclosure" }],
    footerRefs: [{ type: "default", id: "firm" }],
  };
  const last: Section = {};
  // The last section's properties lie on the text itself, those of the earlier ones on the
  // paragraph that ends them.
  const text: SectionedText = { children: [{ sectionProps: letter }, {}, { sectionProps: next }], props: last };
  inheritEdges(text);
  // Joining turns an entry without an id into nothing between commas, so ",,name and date" means
  // three entries of which the last alone names a header.
  const told = [letter, next, last].map(({ headerRefs, footerRefs }) =>
    [headerRefs, footerRefs].map((edges) => edges?.map(({ id }) => id).join()),
  );
  expect(told).toEqual([
    [",,name and date", ",,"],
    ["enclosure,,name and date", ",,firm"],
    ["enclosure,,name and date", ",,firm"],
  ]);
});

test("only the ends of a list have room", () => {
  const items = ["List", "List", "Normal", "Normal"].map(
    (styleName): WordElement => ({ type: "paragraph", styleName }),
  );
  // The second "List" and the first "Normal" differ in style, so the room between them stays. The
  // two "Normal" paragraphs match, but the callback refuses their style.
  closeUp([{ type: "document", children: items }], (style) => style === "List");
  expect(items.map(({ cssStyle }) => cssStyle)).toEqual([
    { "margin-bottom": "0" },
    { "margin-top": "0" },
    undefined,
    undefined,
  ]);
});

test("paragraphs have the numbers that Word gives them, through all pages and parts of a list", () => {
  const level = (at: number, text: string) =>
    `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/></w:lvl>`;
  // Both lists point to the same definition, so the second goes on counting: its first item is
  // "2.", not "1.".
  const lists = ["1", "2"].map((id) => `<w:num w:numId="${id}"><w:abstractNumId w:val="7"/></w:num>`);
  const xml = `<w:numbering><w:abstractNum w:abstractNumId="7">${level(0, "%1.")}${level(1, "%1.%2")}</w:abstractNum>${lists.join("")}</w:numbering>`;
  const item = (id: string, at: number): WordElement => ({ type: "paragraph", numbering: { id, level: at } });
  const items = [item("1", 0), item("2", 0), item("2", 1)];
  const putNumbers = numberParagraphs([{ type: "document", children: items }], xml, readStyles(""));
  const body = document.createElement("div");
  const [first, second, third] = items.map(({ className }) => `<p class="${className}">x</p>`);
  // The second paragraph stands on both pages, as one that runs over the break. Its copy carries
  // the same class and must get an empty number.
  body.innerHTML = `<section>${first}${second}</section><section>${second}${third}</section>`;
  putNumbers(body);
  expect(Array.from(body.querySelectorAll("p"), ({ dataset }) => dataset.number)).toEqual(["1.", "2.", "", "2.1"]);
});

test("citations keep their hyphens, and footnotes their numbers from page to page", () => {
  const raised = (type: string): WordElement => ({ type: "run", verticalAlign: "sup", children: [{ type }] });
  const [hyphen, first, second] = [raised("noBreakHyphen"), raised("footnoteReference"), raised("footnoteReference")];
  mendElements([{ type: "document", children: [hyphen, first, second] }]);
  expect(hyphen).toMatchObject({ verticalAlign: "sup", children: [{ type: "text", text: "\u2011" }] });
  expect([first.verticalAlign, second.verticalAlign]).toEqual([undefined, undefined]);

  const body = document.createElement("div");
  // The raised 2 after the 10 is an exponent, not a note. It has no parent with a footnote's id,
  // so it must neither change nor be counted.
  const pageOf = ({ id }: WordElement) =>
    `<section><p>10<sup>2</sup><span id="${id}"><sup>1</sup></span></p><ol><li>Note</li></ol></section>`;
  // The ids needn't follow the order of the text: mendElements takes elements from the end, so the
  // second note gets the id with 1. The numbers come from the order in the page.
  body.innerHTML = pageOf(first) + pageOf(second);
  numberFootnotes(body);
  expect(Array.from(body.querySelectorAll("sup"), (mark) => mark.textContent)).toEqual(["2", "1", "2", "2"]);
  expect(Array.from(body.querySelectorAll("ol"), (notes) => notes.start)).toEqual([1, 2]);
});
