import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import { ACCEPTED, readLines } from "../../../shared/word/paragraphs";
import { readWordParts, writeOnLetterhead } from "./wordFile";

const words = (...texts: string[]) => `<w:p>${texts.map((text) => `<w:r><w:t>${text}</w:t></w:r>`).join("")}</w:p>`;

test.each([
  ["takes the place of the letterhead's model letter, and fills its header", words("Dear [Recipient Name]:")],
  ["stands on a letterhead that has no model letter", ""],
])("a letter %s", (_, model) => {
  const section = '<w:sectPr><w:headerReference w:type="default"/></w:sectPr>';
  const letterhead = zipSync({
    "word/document.xml": strToU8(`<w:document><w:body>${model}${section}</w:body></w:document>`),
    "word/header1.xml": strToU8(`<w:hdr>${words("Whitcombe &amp; Hale")}${words("Re: [Matter", " Name]")}</w:hdr>`),
  });
  const letter = writeOnLetterhead(letterhead.slice().buffer, [{ text: "Thank you." }], { "[Matter Name]": "A & B" });
  const [body, header] = readWordParts(letter) ?? [];
  expect(body?.xml).toContain(section);
  expect([readLines(body?.xml ?? "", ACCEPTED), readLines(header?.xml ?? "", ACCEPTED)]).toEqual([
    ["Thank you."],
    ["Whitcombe & Hale", "Re: A & B"],
  ]);
});
