/*
 * Checks letters written on a letterhead by building small zip files in memory and reading the
 * result back. One test covers what must survive from the letterhead and what must be filled in,
 * the other what must not reach the new letter's client.
 */
import { strFromU8, strToU8, unzipSync, zipSync } from "fflate";
import { expect, test } from "vitest";
import { ACCEPTED, readLines } from "../../../shared/word/paragraphs";
import { readWordParts, writeOnLetterhead } from "./wordFile";

/**
 * Each text gets its own run, so a test can split one placeholder over several runs, as Word files
 * often do.
 */
const words = (...texts: string[]) => `<w:p>${texts.map((text) => `<w:r><w:t>${text}</w:t></w:r>`).join("")}</w:p>`;

test.each([
  ["takes the place of the letterhead's model letter, and fills its header", words("Dear [Recipient Name]:")],
  ["stands on a letterhead that has no model letter", ""],
])("a letter %s", (_, model) => {
  const section = '<w:sectPr><w:headerReference w:type="default"/></w:sectPr>';
  // "[Matter Name]" is split between two runs and must still be found. Its value "A & B" has to be
  // escaped on the way in, or the header would no longer be valid XML.
  const letterhead = zipSync({
    "word/document.xml": strToU8(`<w:document><w:body>${model}${section}</w:body></w:document>`),
    "word/header1.xml": strToU8(`<w:hdr>${words("Whitcombe &amp; Hale")}${words("Re: [Matter", " Name]")}</w:hdr>`),
  });
  const letter = writeOnLetterhead(letterhead.slice().buffer, [{ text: "Thank you." }], { "[Matter Name]": "A & B" });
  // This relies on `readWordParts` putting the body first.
  const [body, header] = readWordParts(letter) ?? [];
  expect(body?.xml).toContain(section);
  expect([readLines(body?.xml ?? "", ACCEPTED), readLines(header?.xml ?? "", ACCEPTED)]).toEqual([
    ["Thank you."],
    ["Whitcombe & Hale", "Re: A & B"],
  ]);
});

test("a letter tells its client nothing of the one to whom the model letter went", () => {
  const head = '<?xml version="1.0"?>\n';
  // This body has no section settings, so the model letter is cut up to the closing body tag.
  // `commentsExtended.xml` is already an empty element and must come through unchanged.
  const letterhead = zipSync({
    "word/document.xml": strToU8(`<w:document><w:body>${words("Dear Ms. Roe:")}</w:body></w:document>`),
    "word/comments.xml": strToU8(
      `${head}<w:comments xmlns:w="w"><w:comment>${words("Roe drinks")}</w:comment></w:comments>`,
    ),
    "word/commentsExtended.xml": strToU8(`${head}<w15:commentsEx xmlns:w15="w15"/>`),
    "docProps/core.xml": strToU8(`${head}<cp:p xmlns:cp="c"><dc:title>Divorce of Jane Roe</dc:title></cp:p>`),
  });
  const letter = unzipSync(
    new Uint8Array(writeOnLetterhead(letterhead.slice().buffer, [{ text: "Dear Mr. Doe:" }], {})),
  );
  const texts = Object.values(letter).map((part) => strFromU8(part));
  // The document comes first in the zip and is skipped here. The others keep their XML declaration
  // and root element with its namespaces, but none of the content.
  expect(texts.slice(1)).toEqual([
    `${head}<w:comments xmlns:w="w"/>`,
    `${head}<w15:commentsEx xmlns:w15="w15"/>`,
    `${head}<cp:p xmlns:cp="c"/>`,
  ]);
  expect(texts.join()).not.toContain("Roe");
});
