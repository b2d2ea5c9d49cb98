// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { afterEach, expect, test } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { PastedTables } from "./pasted-tables";

let editor: Editor;
afterEach(() => editor.destroy());

// A bold first row becomes the table's head. Otherwise an empty head is put above it, and no row
// of the pasted table is lost.
test.each([
  ["a first row in bold", "<b>Item</b>", ["tableHeader Item", "tableCell Rent"]],
  ["a first row like the others", "Fuel", ["tableHeader ", "tableCell Fuel", "tableCell Rent"]],
])("%s is shown as it will be filed", (_name, first, rows) => {
  editor = new Editor({ extensions: documentExtensions({ extra: [PastedTables] }), content: "<p></p>" });
  editor.view.pasteHTML(`<table><tr><td>${first}</td></tr><tr><td>Rent</td></tr></table>`);
  // The table is looked up by its type, since the paste may leave a paragraph beside it.
  const table = editor.state.doc.children.find(({ type }) => type.name === "table");
  expect(table?.children.map((row) => `${row.firstChild?.type.name} ${row.textContent}`)).toEqual(rows);
});

test.each([
  ["<table><tr><td>$2.84</td></tr></table>", ["price $2.84 a pound", "next"]],
  // Several cells go into as many.
  ["<table><tr><td>$2.84</td><td>$3</td></tr></table>", ["$2.84", "$3"]],
])("%s is pasted among the words of a cell", (html, cells) => {
  // Whitespace is kept in full, or the two spaces between which the price is pasted would become
  // one.
  editor = new Editor({
    extensions: documentExtensions({ extra: [PastedTables] }),
    content: "<table><tr><td>price  a pound</td><td>next</td></tr></table>",
    parseOptions: { preserveWhitespace: "full" },
  });
  // Table, row, cell and paragraph each open with one position, so the text begins at 4 and the
  // caret stands at 10, between the spaces.
  editor.commands.setTextSelection(4 + "price ".length);
  editor.view.pasteHTML(html);
  expect(editor.state.doc.firstChild?.firstChild?.children.map(({ textContent }) => textContent)).toEqual(cells);
});
