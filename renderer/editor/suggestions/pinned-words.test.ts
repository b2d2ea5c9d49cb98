// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { findWords } from "./pinned-words";

// A range's string puts no blank between paragraphs, so the second case reads "FARMS,INC."; the
// first case begins inside the bold element and ends in the text after it.
test.each([
  ["[BAR NUMBER]", ["[BAR NUMBER]"]],
  ["calloway farms, inc.", ["CALLOWAY FARMS,INC."]],
  ["[DATE]", ["[DATE]", "[DATE]"]],
  ["[CITY]", []],
])("%s is found in a block wherever it stands", (words, found) => {
  const block = document.createElement("div");
  block.innerHTML = "<p>CALLOWAY FARMS,</p><p>INC.</p><p>Bar No. <b>[BAR</b> NUMBER]</p><p>[DATE], signed [DATE]</p>";
  expect(findWords(block, words).map(String)).toEqual(found);
});
