// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";
import { copyMarked, copyRichText, turnHtmlFromDom } from "./copy-rich";

test("a copied reply keeps its words, tables and links, and nothing that acts or loads", () => {
  const area = document.createElement("div");
  area.innerHTML = [
    '<h3 class="x">Held</h3><p onclick="x()">See <a role="button" tabindex="0"><em>Roe</em>, 1 F.3d 2</a>\u2060<span class="x">\u2060<button data-cited="a.pdf p.2">1</button></span>.</p>',
    '<p><a href="https://law.test" target="_blank">law</a> <a href="javascript:x()">bad</a> <img src="http://t.test/x" alt="plan"><img src="y"></p>',
    '<ol start="3"><li>three</li></ol><table><tbody><tr><td colspan="2" data-x="1">cell</td></tr></tbody></table>',
    "<pre><code>a</code></pre><p><code>b</code><script>x()</script></p>",
  ].join("");
  const html = turnHtmlFromDom([area]);
  // Every style is cut down to " s", which shows where one lands without repeating it: code inside
  // pre gets none, code on its own does. The link without a target and the one with a script both
  // become spans, and the image without an alt text leaves nothing.
  expect(html.replace(/ style="[^"]*"/g, " s")).toBe(
    [
      "<div><h3>Held</h3><p>See <span><em>Roe</em>, 1 F.3d 2</span> <span>[a.pdf p.2]</span>.</p>",
      '<p><a href="https://law.test">law</a> <span>bad</span> [plan]</p>',
      '<ol start="3"><li>three</li></ol><table s><tbody><tr><td colspan="2" s>cell</td></tr></tbody></table>',
      "<pre s><code>a</code></pre><p><code s>b</code></p></div>",
    ].join(""),
  );
  // The button is replaced in a clone, so the reply on the screen keeps it.
  expect(area.querySelector("button")).not.toBeNull();
});

test("words that the reader has marked name their sources, and keep their italics and their table", () => {
  const mark = (cited: string) => `<span>\u2060<button class="cite" data-cited="${cited}">1</button></span>`;
  document.body.innerHTML = [
    `<div data-reply-prose><p>Rent is <em>$4,120</em>\u2060${mark("a.pdf p.2")}, due on 1 May\u2060${mark("b.pdf")}</p>`,
    "<table><tbody><tr><td>Rent</td><td>Due</td></tr></tbody></table></div><p>Not a reply</p><h2 class='select-none'>Answer</h2>",
  ].join("");
  const copyOf = (selector: string) => {
    document.getSelection()?.selectAllChildren(document.querySelector(selector) ?? document.body);
    // Stays empty when copyMarked returns before it sets any data.
    const copied: Record<string, string> = {};
    const clipboardData = { setData: (type: string, text: string) => Object.assign(copied, { [type]: text }) };
    copyMarked({ clipboardData: clipboardData as unknown as DataTransfer, preventDefault: () => {} });
    return copied;
  };
  // Both marks read 1, and each is found because the search goes on behind the one before. The 1
  // of "1 May" is not taken for a mark, as no joiner stands before it.
  expect(copyOf("p")).toEqual({
    "text/plain": "Rent is $4,120 [a.pdf p.2], due on 1 May [b.pdf]",
    "text/html": "Rent is <em>$4,120</em> <span>[a.pdf p.2]</span>, due on 1 May <span>[b.pdf]</span>",
  });
  // The selection holds bare text here; keepSurroundings puts the em back around it.
  expect(copyOf("em")["text/html"]).toBe("<em>$4,120</em>");
  expect(copyOf("tr")["text/html"]?.replace(/ style="[^"]*"/g, "")).toBe(
    "<table><tbody><tr><td>Rent</td><td>Due</td></tr></tbody></table>",
  );
  // The body lies outside the prose but holds marks, so it is copied; the heading that cannot be
  // selected is gone from the end.
  expect(copyOf("body")["text/html"]).toMatch(/\[b\.pdf\].*<p>Not a reply<\/p>$/);
  // Neither a mark nor reply prose around it: the browser's own copy is left to run.
  expect(copyOf("div + p")).toEqual({});
});

test("where the rich form is refused the words are copied", async () => {
  const writeText = vi.fn(async () => {});
  const refuse = async () => Promise.reject(new Error("refused"));
  // The rich form is tried only where ClipboardItem exists, so without this stub the refusal might
  // not be reached.
  vi.stubGlobal("ClipboardItem", class {});
  vi.stubGlobal("navigator", { clipboard: { write: refuse, writeText } });
  expect(await copyRichText("words", "<div></div>")).toBe(true);
  expect(writeText).toHaveBeenCalledWith("words");
  // With both ways refused the result is false, not a rejected promise.
  vi.stubGlobal("navigator", { clipboard: { write: refuse, writeText: refuse } });
  expect(await copyRichText("words", "<div></div>")).toBe(false);
  vi.unstubAllGlobals();
});
