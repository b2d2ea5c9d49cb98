// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { expect, onTestFinished, test } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { addToTable, insertTable } from "./commands";

test("a table takes the place of an empty line that waits for bold words", () => {
  const editor = new Editor({ extensions: documentExtensions(), content: "<p>Rent</p><p></p>" });
  onTestFinished(() => editor.destroy());
  // “Rent” fills positions 0 to 6 with its paragraph, so 7 is inside the empty one.
  editor.commands.setTextSelection(7);
  // With nothing selected this only stores a mark for the next letters, which is what insertTable
  // has to clear first.
  editor.commands.toggleBold();
  insertTable(editor.chain()).run();
  expect(editor.state.doc.children.map(({ type }) => type.name)).toEqual(["paragraph", "table"]);
});

// Cells are joined by a blank, so an empty one shows as an extra blank. In the first case the
// caret was in the second column, yet “New” stands in the first cell of the added row.
test.each([
  ["row", "$45", "Role Pay / Lead $45 / New  / Clerk $30"],
  ["row", "Clerk", "Role Pay / Lead $45 / Clerk $30 / New "],
  ["column", "Lead", "Role  Pay / Lead New $45 / Clerk  $30"],
  ["column", "$45", "Role Pay  / Lead $45 New / Clerk $30 "],
] as const)("what is typed after adding a %s at “%s” stands there", (what, at, expected) => {
  const rows = [
    ["Role", "Pay"],
    ["Lead", "$45"],
    ["Clerk", "$30"],
  ].map((cells) => cells.map((cell) => `<td>${cell}</td>`));
  const editor = new Editor({
    extensions: documentExtensions(),
    content: `<table>${rows.map((cells) => `<tr>${cells.join("")}</tr>`).join("")}</table>`,
  });
  onTestFinished(() => editor.destroy());
  const cells = new Map<string, number>();
  editor.state.doc.descendants((node, position) => {
    if (node.type.name === "tableCell") cells.set(node.textContent, position);
  });
  // The cell and the paragraph in it open with one position each, so 2 further on is the start of
  // the words.
  editor.commands.setTextSelection((cells.get(at) ?? 0) + 2);
  addToTable(editor, what);
  editor.view.dispatch(editor.state.tr.insertText("New"));
  const filled = editor.state.doc.firstChild?.children.map((row) => row.children.map((cell) => cell.textContent));
  expect(filled?.map((row) => row.join(" ")).join(" / ")).toBe(expected);
});
