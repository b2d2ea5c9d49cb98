/*
 * Runs toHtml on bytes made in memory, with no sample file on disk. The first test unpacks what
 * writeWord made, alters its XML and packs it again before it compares the HTML. The other two
 * give it input that can't be shown, and expect empty html rather than an exception.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { writeWord } from "../../../../backend/lib/word/wordFile";
import { toHtml } from "./word-html";

test("a Word file reads as headings, words, tables and links that only lead somewhere", async () => {
  const files = unzipSync(
    new Uint8Array(
      writeWord([
        { text: "The claim", style: "title" },
        { text: [{ text: "Paid <b>late</b> & " }, { text: "never", isBold: true }] },
        { rows: [["Rent", "$900"]] },
        { text: "LINKS" },
      ]),
    ),
  );
  // Replaces the first match only, and does nothing when the text isn't found, so a change in what
  // writeWord writes shows up only in the expectations below.
  const change = (name: string, from: string, to: string) => {
    files[name] = strToU8(strFromU8(files[name] ?? new Uint8Array()).replace(from, to));
  };
  const link = (id: string) => `<w:hyperlink r:id="${id}"><w:r><w:t>${id}</w:t></w:r></w:hyperlink>`;
  change(
    "word/document.xml",
    "<w:document ",
    '<w:document xmlns:r="http://schemas.openxmlformats.org/officeDocument/2006/relationships" ',
  );
  change("word/document.xml", "<w:b/>", '<w:b/><w:u w:val="single"/>');
  // The ids have to match those of the relationships added below, as a link finds its address
  // through them.
  change("word/document.xml", "</w:tbl>", `</w:tbl><w:p>${link("good")}${link("bad")}</w:p>`);
  const target = (id: string, address: string) =>
    `<Relationship Id="${id}" TargetMode="External" Target="${address}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/hyperlink"/>`;
  change(
    "word/_rels/document.xml.rels",
    "</Relationships>",
    `${target("good", "https://court.example/")}${target("bad", "javascript:alert(1)")}</Relationships>`,
  );
  // The slice copies the bytes, so that the buffer holds the archive and nothing else.
  const { html, warnings } = await toHtml(zipSync(files).slice().buffer);
  expect(warnings).toEqual([]);
  expect(html).toContain("<h1>The claim</h1><p>Paid &lt;b&gt;late&lt;/b&gt; &amp; <strong><u>never</u></strong></p>");
  expect(html).toContain("<td><p>Rent</p></td>");
  // A link with a refused address keeps its words and loses only its href.
  expect(html).toContain('<a href="https://court.example/">good</a><a>bad</a>');
});

test("what is no Word file says so", async () => {
  expect(await toHtml(new TextEncoder().encode("%PDF-1.7").buffer as ArrayBuffer)).toEqual({
    html: "",
    warnings: ["This file can't be read as a Word document."],
  });
});

test("a small file that unpacks to a very long paper isn't laid out", async () => {
  // 4 MiB over 100,000 paragraphs leaves about 42 bytes of XML for each.
  const bytes = writeWord(Array.from({ length: 100_000 }, () => ({ text: "x" })));
  expect(bytes.byteLength).toBeLessThan(100_000);
  expect(await toHtml(bytes)).toMatchObject({ html: "" });
});
