// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { afterEach, expect, test, vi } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { CaretReturns } from "./caret-returns";

let editor: Editor;
afterEach(() => {
  editor.destroy();
  document.body.replaceChildren();
});

test("the caret is back where it stood when somebody returns from another field", async () => {
  const element = document.createElement("div");
  const field = document.createElement("textarea");
  document.body.append(element, field);
  editor = new Editor({ element, extensions: documentExtensions({ extra: [CaretReturns] }), content: "<p>Motion</p>" });
  const place = () => document.getSelection()?.anchorNode?.textContent;
  editor.commands.focus(4);
  await vi.waitFor(() => expect(place()).toBe("Motion"));

  field.focus();
  document.getSelection()?.removeAllRanges(); // As the browser does.
  editor.view.dom.focus();
  await vi.waitFor(() => expect([place(), document.getSelection()?.anchorOffset]).toEqual(["Motion", 3]));
});
