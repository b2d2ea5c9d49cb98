/*
 * Renders markdown to static markup and compares what is left of links, pictures, raw HTML and
 * check boxes. Most cases go through `render`, which leaves out `renderAppLink` unless a test
 * passes one. The last two ask the picture check directly, with the page's origin given by hand.
 */
import { renderToStaticMarkup } from "react-dom/server";
import { expect, test } from "vitest";
import { isAppMintedImageSrc } from "./addresses";
import { SafeMarkdown } from "./safe-markdown";

const render = (text: string, renderAppLink?: (href: string) => React.ReactNode) =>
  renderToStaticMarkup(<SafeMarkdown renderAppLink={renderAppLink}>{text}</SafeMarkdown>);

test.each([
  ["[words](#anchor)", "<p>words</p>"],
  ["[words](other/page)", "<p>words</p>"],
  ["[words](javascript:alert(1))", "<p>words</p>"],
  ["[words](tolvo-cite:doc/1)", "<p>words</p>"],
  ["<script>alert(1)</script>", "&lt;script&gt;alert(1)&lt;/script&gt;"],
])("%s shows no link and no active content", (text, markup) => expect(render(text)).toBe(markup));

test("a web link opens outside, without opener and referrer", () => {
  expect(render("[words](HTTPS://example.com)")).toMatch(
    /<a href="HTTPS:\/\/example.com" target="_blank" rel="noopener noreferrer"/,
  );
});

// This class comes from `PlainWords`, which replaces `p` only when `readMarkdown` gave up on the
// text and marked it plain.
test.each([
  ["a line without end", "*a".repeat(50_000)],
  ["quotations without end", `${">".repeat(20_000)} a`],
])("%s is drawn as it is written", (_, text) => {
  expect(render(text)).toBe(`<p class="break-words whitespace-pre-wrap">${text.replaceAll(">", "&gt;")}</p>`);
});

// Only whitespace right behind a sign is replaced, so the line break after "and" stays; the walk
// enters `strong` but skips `code`.
test("a section sign stays with its number, and code as it is written", () => {
  expect(render("Under §§ 3 and\n**¶ 4**, `§ 5`")).toBe(
    "<p>Under §§\u00a03 and\n<strong>¶\u00a04</strong>, <code>§ 5</code></p>",
  );
});

test("about is not struck out", () => expect(render("~$500~")).toBe("<p>~$500~</p>"));

test("a task keeps its words and loses its check box", () => {
  expect(render("- [x] Serve the notice")).not.toContain("<input");
  expect(render("- [x] Serve the notice")).toContain("Serve the notice");
});

test("the screen draws the application's links, or declines", () => {
  // Declining with undefined falls through to the check for outside links, which refuses this
  // scheme, so only the words remain.
  expect(render("[1](tolvo-cite:doc/1)", (href) => <b>{href}</b>)).toBe("<p><b>tolvo-cite:doc/1</b></p>");
  expect(render("[1](tolvo-cite:doc/1)", () => undefined)).toBe("<p>1</p>");
});

test("a picture from outside is words with a way to open it", () => {
  const markup = render("![Map](https://example.com/map.png)");
  expect(markup).not.toContain("<img");
  expect(markup).toContain("[Map: ");
  expect(markup).toContain(">open</a>]");
  // The URL transform empties a script address and the blank description is trimmed away, so
  // neither address nor "open" follows the fallback word.
  expect(render("![ ](javascript:1)")).toBe("<p><span>[image]</span></p>");
});

// Another port is another origin. Browsers read a backslash as a slash, so "/\" leads to another
// host just as "//" does.
test.each([
  ["blob:http://localhost/1", true],
  ["DATA:image/png;base64,AA", true],
  ["data:text/html,x", false],
  ["img/logo.png", true],
  ["http://localhost:5/a.png", true],
  ["http://localhost:6/a.png", false],
  ["//other.example/p.png", false],
  ["/\\other.example/p.png", false],
  ["\\\\other.example\\p.png", false],
  ["", false],
])("picture at %s is the application's own: %s", (src, isOwn) => {
  expect(isAppMintedImageSrc(src, "http://localhost:5")).toBe(isOwn);
});

// A file address has the origin "null" as well, so comparing the two strings alone would let it
// pass.
test("an opaque origin vouches for nothing", () => {
  expect(isAppMintedImageSrc("file:///etc/a.png", "null")).toBe(false);
});
