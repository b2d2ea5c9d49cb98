// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { expect, onTestFinished, test } from "vitest";
import { paperToDoc } from "../../../shared/editor/paper";
import { documentExtensions } from "../../../shared/editor/schema";
import { BlankHeads, enterHead } from "./blank-heads";

test("a table without headings shows no head until somebody goes there, and a click moves no rows", () => {
  const table = (head: string) => ({ headers: [head, ""], rows: [["Date", "May 4"]] });
  // The first table has two blank headings and the second has "Item" in one. With one body row
  // each that makes four rows, of which only the first is hidden.
  const sections = ["", "Item"].map((head) => ({ heading: "", content: ["Text"], table: table(head) }));
  const editor = new Editor({
    extensions: documentExtensions({ extra: [BlankHeads] }),
    content: paperToDoc({ sections })?.toJSON(),
  });
  onTestFinished(() => editor.destroy());
  const shown = () =>
    [...editor.view.dom.querySelectorAll("tr")].map((row) => !row.classList.contains("tde-blank-head"));
  expect(shown()).toEqual([false, true, true, true]);

  // `||=` keeps the first match, so the position lies in the table with the blank head.
  let inRow = 0;
  editor.state.doc.descendants((node, position) => {
    if (node.text === "Date") inRow ||= position;
  });
  editor.commands.setTextSelection(inRow);
  enterHead(editor);
  expect(shown()).toEqual([true, true, true, true]);
  // The caret leaves the head, but the pointer mark keeps it open. The insertion below carries no
  // such mark, so the head closes.
  editor.chain().setMeta("pointer", true).setTextSelection(inRow).run();
  expect(shown()[0]).toBe(true);
  editor.commands.insertContent("New ");
  expect(shown()[0]).toBe(false);
});
