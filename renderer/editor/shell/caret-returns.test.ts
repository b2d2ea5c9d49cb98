// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { afterEach, expect, test, vi } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { CaretReturns } from "./caret-returns";

let editor: Editor;
// The test puts its element and the textarea into the body, and destroying the editor does not
// take the textarea away.
afterEach(() => {
  editor.destroy();
  document.body.replaceChildren();
});

/** As the browser does. */
function leaveFor(field: HTMLElement) {
  field.focus();
  // Only the page loses its selection; the editor's state still holds the old one.
  document.getSelection()?.removeAllRanges();
}

test("the caret is back where it stood when somebody returns from another field", async () => {
  const element = document.createElement("div");
  const field = document.createElement("textarea");
  document.body.append(element, field);
  editor = new Editor({ element, extensions: documentExtensions({ extra: [CaretReturns] }), content: "<p>Motion</p>" });
  const place = () => document.getSelection()?.anchorNode?.textContent;
  // Position 4 is offset 3 in “Motion”, because the opening of the paragraph takes up one
  // position.
  editor.commands.focus(4);
  await vi.waitFor(() => expect(place()).toBe("Motion"));

  leaveFor(field);
  editor.view.dom.focus();
  await vi.waitFor(() => expect([place(), document.getSelection()?.anchorOffset]).toEqual(["Motion", 3]));

  // A press takes up nothing that was selected before: its first letters would be left out of the next selection.
  editor.commands.setTextSelection({ from: 1, to: 4 });
  leaveFor(field);
  // A stub that is set only if the DOM of the tests has no such method.
  Selection.prototype.modify ??= () => {};
  editor.view.dom.dispatchEvent(new MouseEvent("mousedown", { bubbles: true, cancelable: true }));
  // The press came without focus, without Shift and with the main button, so the range from 1 to 4
  // shrinks to a caret at its head.
  expect(editor.state.selection.empty).toBe(true);
});
