/*
 * Compares what plainText returns with the expected words.
 */
import { expect, test } from "vitest";
import { plainText } from "./web-text";

// The ampersand reference is decoded last, so text that was escaped twice loses one layer only.
test.each([
  ["<b>Roof</b> leaks &amp; <script>alert(1)</script>more", "Roof leaks & alert(1)more"],
  ["&amp;lt;b&amp;gt;", "&lt;b&gt;"],
  ["&lt;b&gt; 1 < 2", "<b> 1 < 2"],
  ["a&#0;b&#x110000;c&#65;&#X42;", "abcAB"],
  ["open &#x202e;fdp.exe", "open fdp.exe"],
  ["  &nbsp; two \u00a0\n words ", "two words"],
])("%j reads %j", (html, text) => expect(plainText(html)).toBe(text));

test("a page can't keep the window busy with tags that never end", () => {
  // No closing bracket follows, so these stay as text.
  const open = "<".repeat(300_000);
  expect(plainText(`<i>a</i>${open}`)).toBe(`a${open}`);
});
