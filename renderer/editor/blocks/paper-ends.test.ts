// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { expect, test } from "vitest";
import { FieldGrid } from "../../../shared/editor/blocks";
import { documentExtensions } from "../../../shared/editor/schema";
import { goToPaperEnd } from "./paper-ends";

test("the last words of a paper that ends with lines to fill in stand in the last line", () => {
  // These two textareas stand in for a drawn grid, label first and value last.
  const dom = document.createElement("div");
  dom.innerHTML = "<textarea>Name</textarea><textarea>Ann</textarea>";
  // The editor is attached to the document because a detached input can't become the active
  // element. The grid's node view is swapped for the plain DOM above.
  const editor = new Editor({
    element: document.body.appendChild(document.createElement("div")),
    extensions: documentExtensions().map((each) =>
      each.name === FieldGrid.name ? FieldGrid.extend({ addNodeView: () => () => ({ dom }) }) : each,
    ),
    content: { type: "doc", content: [{ type: "paragraph" }, { type: "fieldGrid" }] },
  });
  // With isSelecting true the block's inputs would be skipped.
  goToPaperEnd(editor.view, "end", false);
  // The caret belongs behind "Ann", at offset 3.
  const last = dom.lastElementChild as HTMLTextAreaElement;
  expect([document.activeElement === last, last.selectionStart]).toEqual([true, 3]);
  editor.destroy();
});
