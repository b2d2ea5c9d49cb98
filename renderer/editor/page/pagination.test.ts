// @vitest-environment happy-dom
import { Editor, type JSONContent } from "@tiptap/core";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { SuggestionControls } from "../suggestions/accept-and-reject-buttons";
import { CourtPagination } from "./pagination";

/**
 * Only these have a height. A quotation around them counts as zero, or its paragraphs would be
 * added twice.
 */
const BLOCKS = "p, h2";
/** Nothing is laid out here: every block is as high as its text is long. */
const height = (element: Element): number => (element.matches(BLOCKS) ? (element.textContent?.length ?? 0) : 0);
/**
 * The top of a block is the sum of the blocks before it, without margins or drawn gaps, so the
 * expected numbers below follow from the text alone. Anything inside a quotation stands 96 px in.
 */
function layOut(element: HTMLElement): DOMRect {
  const all = element.matches(BLOCKS) ? [...(element.closest(".ProseMirror")?.querySelectorAll(BLOCKS) ?? [])] : [];
  const top = all.slice(0, all.indexOf(element)).reduce((sum, each) => sum + height(each), 0);
  return { top, left: element.closest("blockquote") ? 96 : 0, height: height(element) } as DOMRect;
}
beforeEach(() => {
  // This must be a function of its own and not an arrow, as the element being measured arrives as
  // its this.
  vi.spyOn(HTMLElement.prototype, "getBoundingClientRect").mockImplementation(function (this: HTMLElement) {
    return layOut(this);
  });
});

let editor: Editor;
afterEach(() => {
  // Destroying the editor also cancels the frame in which the plugin would plan again, so no pass
  // runs on into the next test.
  editor.destroy();
  document.body.replaceChildren();
});

const onPages = vi.fn();
/**
 * The text area is 1056 − 2 × 96 = 864 px high: eight blocks of 100 px fit, and a ninth needs a
 * second page.
 */
const page = {
  paper: "letter" as const,
  font: "Times New Roman",
  sizePt: 12,
  lineSpacing: 1,
  margins: { top: 1, right: 1, bottom: 1, left: 1 },
  align: "left" as const,
};
const block = (type: string, attrs = {}) => ({ type, attrs, content: [{ type: "text", text: "a".repeat(100) }] });
const paragraph = block("paragraph");

function open(...content: JSONContent[]) {
  // The mock is shared by all tests, so earlier calls must be gone before a new editor reports its
  // pages.
  onPages.mockClear();
  editor = new Editor({
    element: document.body.appendChild(document.createElement("div")),
    extensions: documentExtensions({ extra: [SuggestionControls, CourtPagination.configure({ page, onPages })] }),
    content: { type: "doc", content },
  });
}

test("a line that is typed below a proposed paragraph moves the page breaks, too", async () => {
  open(block("paragraph", { suggestion: "insert", suggestionId: "1" }), ...Array(7).fill(paragraph));
  await vi.waitFor(() => expect(onPages).toHaveBeenLastCalledWith(1));
  // Until the plan rests.
  await new Promise((done) => setTimeout(done, 200));
  // The place is just inside the end of the last paragraph, which grows from 100 to 200 px, and
  // the whole from 800 to 900. Once at rest, the plugin plans again only if a changed block has
  // another height than last measured, so the eighth block must be compared with its own old
  // height.
  editor.commands.insertContentAt(editor.state.doc.content.size - 1, "b".repeat(100));
  await vi.waitFor(() => expect(onPages).toHaveBeenLastCalledWith(2));
});

// The last value is the smaller of the two spaces that meet at the break: none below a paragraph,
// and 8 of the quotation's 16 px against the heading's 8.
test.each([
  ["paragraph", paragraph, 0],
  ["quotation", { type: "blockquote", content: [paragraph] }, 8],
])("a page that begins with a heading behind a %s is no longer than its paper", async (_name, before, met) => {
  const style = document.body.appendChild(document.createElement("style"));
  style.textContent = "h2 { margin-top: 8px } blockquote { margin-bottom: 16px }";
  open(...Array(7).fill(paragraph), before, block("heading", { level: 2 }), paragraph);
  await vi.waitFor(() => expect(onPages).toHaveBeenLastCalledWith(2));
  const gap = await vi.waitFor(() => editor.view.dom.querySelector<HTMLElement>(".tde-page-gap") ?? expect.fail());
  expect(gap.nextElementSibling?.tagName).toBe("H2");
  // The heading begins at 800 and must be pushed to the next sheet at 1056, which takes 256 px.
  // Behind the quotation the gap keeps the two margins from collapsing, which adds 8 px, so the
  // gap is 248.
  expect(gap.style.height).toBe(`${1056 - 800 - met}px`);
  // The heading's own 8 px lie within the top margin, so the band stands 88 px above the foot of
  // the gap and not 96.
  expect(gap.querySelector<HTMLElement>(".tde-page-band-between")?.style.bottom).toBe(`${96 - 8}px`);
});

test("the band between pages runs over the whole sheet, also within a quotation", async () => {
  open(...Array(6).fill(paragraph), { type: "blockquote", content: [paragraph, paragraph, paragraph, paragraph] });
  await vi.waitFor(() => expect(onPages).toHaveBeenLastCalledWith(2));
  const band = await vi.waitFor(
    () => editor.view.dom.querySelector<HTMLElement>("blockquote .tde-page-band-between") ?? expect.fail(),
  );
  // The gap begins where the quotation's text does, so its band must go back over the inset of 96
  // px as well as the left margin of 96.
  expect(band.style.left).toBe(`${-96 - 96}px`);
});
