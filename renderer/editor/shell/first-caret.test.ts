// @vitest-environment happy-dom
import { Editor, type JSONContent } from "@tiptap/core";
import { afterEach, expect, test } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { FirstCaret } from "./first-caret";

/**
 * Opens papers that begin with a block without text of its own, and checks that the caret lands
 * before the first letter of the title.
 */
let editor: Editor;
afterEach(() => editor.destroy());

const title: JSONContent = { type: "paragraph", content: [{ type: "text", text: "Motion" }] };

test.each([
  ["courtCaption", { data: { court: ["Court"] } }],
  ["pageBreak", {}],
])("a paper that begins with a %s opens with the caret in its text", async (type, attrs) => {
  const content = { type: "doc", content: [{ type, attrs }, title] };
  // Tiptap announces creation after the constructor has returned, so reading the selection at once
  // would miss what FirstCaret does in its own onCreate.
  await new Promise<void>((done) => {
    editor = new Editor({
      extensions: documentExtensions({ extra: [FirstCaret] }),
      content,
      onCreate: () => done(),
    });
  });
  const { empty, $from } = editor.state.selection;
  // An empty selection rules out a selected block, and offset 0 puts the caret before the "M".
  expect([empty, $from.parent.textContent, $from.parentOffset]).toEqual([true, "Motion", 0]);
});
