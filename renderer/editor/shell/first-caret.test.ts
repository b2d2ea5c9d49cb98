// @vitest-environment happy-dom
import { Editor, type JSONContent } from "@tiptap/core";
import { afterEach, expect, test } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { FirstCaret } from "./first-caret";

let editor: Editor;
afterEach(() => editor.destroy());

const title: JSONContent = { type: "paragraph", content: [{ type: "text", text: "Motion" }] };

test.each([
  ["courtCaption", { data: { court: ["Court"] } }, 2],
  ["pageBreak", {}, 1],
])("a paper that begins with a %s opens with the caret in its text", async (type, attrs, left) => {
  const content = { type: "doc", content: [{ type, attrs }, title] };
  await new Promise<void>((done) => {
    editor = new Editor({
      extensions: documentExtensions({ extra: [FirstCaret] }),
      content,
      onCreate: () => done(),
    });
  });
  const { empty, $from } = editor.state.selection;
  expect([empty, $from.parent.textContent, $from.parentOffset]).toEqual([true, "Motion", 0]);
  editor.commands.keyboardShortcut("Backspace");
  expect(editor.state.doc.childCount).toBe(left);
});

test("a held Backspace takes the title and its line, and leaves the caption", () => {
  const caption = { type: "courtCaption", attrs: { data: { court: ["Court"] } } };
  const content = { type: "doc", content: [caption, { type: "paragraph" }, title] };
  editor = new Editor({ extensions: documentExtensions({ extra: [FirstCaret] }), content });
  editor.commands.setTextSelection(2);
  for (const key of ["Backspace", "Backspace", "Mod-Backspace"]) editor.commands.keyboardShortcut(key);
  expect(editor.state.doc.children.map(({ type }) => type.name)).toEqual(["courtCaption", "paragraph"]);
  expect(editor.state.selection.$from.parent.textContent).toBe("Motion");
});
