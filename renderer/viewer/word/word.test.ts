// @vitest-environment happy-dom
import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import { readText } from "../text/mark-quote";
import { layOutWord, unpackSafely } from "./lay-out-word";
import { mendElements, numberFootnotes, type WordElement } from "./mend-notes";
import { numberParagraphs } from "./number-paragraphs";
import { buildPrintHtml } from "./print-html";
import { cleanElement } from "./remove-what-loads-or-runs";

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
    const directory = bytes.length - 22 - 46 - "word/document.xml".length;
    for (const place of [22, directory + 24]) view.setUint32(place, said, true);
    return bytes.slice().buffer;
  };
  expect(() => unpackSafely(pack(40_000_000))).toThrow("too large");
  expect(unpackSafely(pack(40_000_000, 500)).byteLength).toBeLessThan(1000);
});

test("what the other side has changed shows, and a quotation is looked for in the words as they would stand", async () => {
  const types = "http://schemas.openxmlformats.org/package/2006";
  const office = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/officeDocument";
  const run = (name: string, text: string) => `<w:r><w:${name} xml:space="preserve">${text}</w:${name}></w:r>`;
  const changed = `<w:del w:id="1">${run("delText", "$2,000")}</w:del><w:ins w:id="2">${run("t", "$3,500")}</w:ins>`;
  const parts = {
    "[Content_Types].xml": `<Types xmlns="${types}/content-types"/>`,
    "_rels/.rels": `<Relationships xmlns="${types}/relationships"><Relationship Id="r1" Type="${office}" Target="word/document.xml"/></Relationships>`,
    "word/document.xml": `<w:document xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"><w:body><w:p>${run("t", "Rent is ")}${changed}</w:p></w:body></w:document>`,
  };
  const file = zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)])));
  const { body } = await layOutWord(file.slice().buffer);
  expect([body.querySelector("del")?.textContent, body.querySelector("ins")?.textContent]).toEqual([
    "$2,000",
    "$3,500",
  ]);
  expect(readText(body).text.trim()).toBe("Rent is $3,500");
});

test("paragraphs have the numbers that Word gives them, through all pages and parts of a list", () => {
  const level = (at: number, text: string) =>
    `<w:lvl w:ilvl="${at}"><w:start w:val="1"/><w:numFmt w:val="decimal"/><w:lvlText w:val="${text}"/></w:lvl>`;
  const lists = ["1", "2"].map((id) => `<w:num w:numId="${id}"><w:abstractNumId w:val="7"/></w:num>`);
  const xml = `<w:numbering><w:abstractNum w:abstractNumId="7">${level(0, "%1.")}${level(1, "%1.%2")}</w:abstractNum>${lists.join("")}</w:numbering>`;
  const item = (id: string, at: number): WordElement => ({ type: "paragraph", numbering: { id, level: at } });
  const items = [item("1", 0), item("2", 0), item("2", 1)];
  const putNumbers = numberParagraphs([{ type: "document", children: items }], xml, "");
  const body = document.createElement("div");
  const [first, second, third] = items.map(({ className }) => `<p class="${className}">x</p>`);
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
  const pageOf = ({ id }: WordElement) =>
    `<section><p>10<sup>2</sup><span id="${id}"><sup>1</sup></span></p><ol><li>Note</li></ol></section>`;
  body.innerHTML = pageOf(first) + pageOf(second);
  numberFootnotes(body);
  expect(Array.from(body.querySelectorAll("sup"), (mark) => mark.textContent)).toEqual(["2", "1", "2", "2"]);
  expect(Array.from(body.querySelectorAll("ol"), (notes) => notes.start)).toEqual([1, 2]);
});
