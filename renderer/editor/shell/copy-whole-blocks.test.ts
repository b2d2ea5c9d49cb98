// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { afterEach, expect, test } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { CopyWholeBlocks } from "./copy-whole-blocks";

let editor: Editor;
afterEach(() => editor.destroy());

test("what is selected in the paper is cut, though the browser has lost the selection", () => {
  const caption = { type: "courtCaption", attrs: { data: { court: ["Court"] } } };
  const content = { type: "doc", content: [caption, { type: "paragraph", content: [{ type: "text", text: "Text" }] }] };
  editor = new Editor({
    element: document.body.appendChild(document.createElement("div")),
    extensions: documentExtensions({ extra: [CopyWholeBlocks] }),
    content,
  });
  const before = editor.state.doc;
  const clipboardData = new DataTransfer();
  const tell = (type: string) =>
    document.body.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
  tell("cut");
  expect(editor.state.doc.eq(before)).toBe(true);
  editor.view.focus();
  editor.commands.selectAll();
  tell("cut");
  expect([editor.state.doc.textContent, clipboardData.getData("text/plain")]).toEqual(["", "Text"]);
});
