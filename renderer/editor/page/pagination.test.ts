// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { expect, test, vi } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { SuggestionControls } from "../suggestions/accept-and-reject-buttons";
import { CourtPagination } from "./pagination";

/** Nothing is laid out here: every paragraph is as high as its text is long. */
const height = (element: Element): number => (element.matches("p") ? (element.textContent?.length ?? 0) : 0);
function layOut(element: HTMLElement): DOMRect {
  const before = element.matches("p") ? [...(element.parentElement?.children ?? [])] : [];
  const top = before.slice(0, before.indexOf(element)).reduce((sum, each) => sum + height(each), 0);
  return { top, height: height(element) } as DOMRect;
}

test("a line that is typed below a proposed paragraph moves the page breaks, too", async () => {
  vi.spyOn(HTMLElement.prototype, "getBoundingClientRect").mockImplementation(function (this: HTMLElement) {
    return layOut(this);
  });
  const onPages = vi.fn();
  const page = {
    paper: "letter" as const,
    font: "Times New Roman",
    sizePt: 12,
    lineSpacing: 1,
    margins: { top: 1, right: 1, bottom: 1, left: 1 },
    align: "left" as const,
  };
  const paragraph = (attrs = {}) => ({ type: "paragraph", attrs, content: [{ type: "text", text: "a".repeat(100) }] });
  const editor = new Editor({
    extensions: documentExtensions({ extra: [SuggestionControls, CourtPagination.configure({ page, onPages })] }),
    content: {
      type: "doc",
      content: [
        paragraph({ suggestion: "insert", suggestionId: "1" }),
        ...Array.from({ length: 7 }, () => paragraph()),
      ],
    },
  });
  await vi.waitFor(() => expect(onPages).toHaveBeenLastCalledWith(1));
  // Until the plan rests.
  await new Promise((done) => setTimeout(done, 200));
  editor.commands.insertContentAt(editor.state.doc.content.size - 1, "b".repeat(100));
  await vi.waitFor(() => expect(onPages).toHaveBeenLastCalledWith(2));
  editor.destroy();
});
