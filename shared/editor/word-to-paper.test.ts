import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import { paperToDoc } from "./paper";
import { wordToPaper } from "./word-to-paper";

const NS = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"';
const read = (body: string, more: Record<string, string> = {}) => {
  const parts = { "word/document.xml": `<w:document ${NS}><w:body>${body}</w:body></w:document>`, ...more };
  const zipped = zipSync(Object.fromEntries(Object.entries(parts).map(([name, xml]) => [name, strToU8(xml)])));
  return wordToPaper(zipped.slice().buffer);
};
const p = (text: string, properties = "", look = "") =>
  `<w:p><w:pPr>${properties}</w:pPr><w:r><w:rPr>${look}</w:rPr><w:t>${text}</w:t></w:r></w:p>`;
const numbering = `<w:numbering ${NS}><w:abstractNum w:abstractNumId="3"><w:lvl w:ilvl="0"><w:numFmt w:val="bullet"/></w:lvl></w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="3"/></w:num></w:numbering>`;
const item = (text: string, level = 0, list = 1) =>
  p(text, `<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>`);

test("a Word draft is read with its headings, marks, lists and tables", () => {
  const row = (...cells: string[]) => `<w:tr>${cells.map((text) => `<w:tc>${p(text)}</w:tc>`).join("")}</w:tr>`;
  const answer = read(
    [
      p("Our &amp; memo", '<w:pStyle w:val="Title"/>'),
      p("Facts", '<w:pStyle w:val="Heading1"/>'),
      p("Loud", '<w:jc w:val="center"/>', '<w:b/><w:i w:val="0"/>'),
      `<w:p><w:r><w:t>End</w:t><w:br w:type="page"/><w:t>Next</w:t></w:r></w:p>`,
      item("one"),
      item("inner", 1),
      item("two"),
      item("first", 0, 2),
      `<w:tbl>${row("A", "B")}${row("1", "2")}</w:tbl>`,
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
          content: ["::center:: **Loud**", "End", "<<page-break>>", "Next"],
          bullets: ["one\n1. inner", "two"],
          numbered: ["first"],
          table: { headers: ["A", "B"], rows: [["1", "2"]] },
        },
      ],
    },
  });
  expect(answer.ok && paperToDoc(answer.paper)?.childCount).toBe(9);
});

test.each([
  ["footnotes", '<w:p><w:r><w:footnoteReference w:id="1"/></w:r></w:p>', /footnotes/],
  ["tracked changes", `<w:p><w:ins><w:r><w:t>x</w:t></w:r></w:ins></w:p>`, /tracked changes/],
  ["a picture", "<w:p><w:r><w:drawing/></w:r></w:p>", /pictures/],
  ["a caption", p("IN THE CIRCUIT COURT") + p("CASE NO. 1"), /court paper/],
  ["nothing", "", /^$/],
])("%s", (_name, body, reason) => {
  const answer = read(body);
  expect(answer.ok ? "" : answer.reasons.join()).toMatch(reason);
});

test("what is no Word document is refused", () => {
  expect(wordToPaper(new ArrayBuffer(4))).toMatchObject({ ok: false });
});
