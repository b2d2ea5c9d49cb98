// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { afterEach, beforeEach, expect, test } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { CopyWholeBlocks } from "./copy-whole-blocks";

let editor: Editor;
beforeEach(() => {
  const data = { court: ["Court"], first: { names: ["Ann"], label: "Plaintiff" }, caseLines: ["No. 5"] };
  const caption = { type: "courtCaption", attrs: { data } };
  const content = { type: "doc", content: [caption, { type: "paragraph", content: [{ type: "text", text: "Text" }] }] };
  // The editor stands in the body because the plugin listens on the document and asks whether the
  // paper has the focus.
  editor = new Editor({
    element: document.body.appendChild(document.createElement("div")),
    extensions: documentExtensions({ extra: [CopyWholeBlocks] }),
    content,
  });
});
// Destroying also takes the plugin's listeners off the document; otherwise the editors of earlier
// tests would still hear the events of the next one.
afterEach(() => editor.destroy());

test("what is selected in the paper is cut, though the browser has lost the selection", () => {
  const before = editor.state.doc;
  const clipboardData = new DataTransfer();
  // Sends the event to the body and not to the paper, which is the case the plugin passes on. Both
  // cuts share one clipboard.
  const tell = (type: string) =>
    document.body.dispatchEvent(new ClipboardEvent(type, { clipboardData, bubbles: true, cancelable: true }));
  tell("cut");
  // The paper has no focus yet, so a cut elsewhere on the page must leave it as it is.
  expect(editor.state.doc.eq(before)).toBe(true);
  editor.view.focus();
  editor.commands.selectAll();
  tell("cut");
  expect([editor.state.doc.textContent, clipboardData.getData("text/plain")]).toEqual(["", "Text"]);
});

test("a copied caption has its words for other programs, and is the same caption here", () => {
  // This state is taken before the paper is cleared, so its document can still be compared with
  // what is pasted at the end.
  const { view, state } = editor;
  const { dom } = view.serializeForClipboard(state.doc.slice(0));
  expect([...dom.querySelectorAll("td")].slice(0, 2).map((cell) => cell.textContent)).toEqual(["Ann,", "No. 5"]);
  editor.commands.clearContent();
  view.pasteHTML(dom.innerHTML);
  expect(editor.getJSON()).toEqual(state.doc.toJSON());
});

test("the lines and choices of a form are copied as they read", () => {
  const items = [{ label: "Name", value: "Ann" }, { label: "Date" }];
  const form = [
    { type: "fieldGrid", attrs: { columns: 1, items } },
    { type: "checkboxGroup", attrs: { label: "Served by", options: ["Mail"] } },
    { type: "authorities", attrs: { items: [{ cite: "Roe v. Doe", quote: "Yes." }] } },
  ];
  editor.commands.setContent({ type: "doc", content: form });
  const { dom } = editor.view.serializeForClipboard(editor.state.doc.slice(0));
  expect(dom.textContent).toContain("Name Ann");
  // A line without a value keeps the blank behind its label, and a choice that is not ticked gets
  // an empty box.
  const lines = ["Name Ann", "Date ", "Served by", "☐ Mail", "Roe v. Doe — “Yes.”"];
  expect(editor.getText({ blockSeparator: "\n" }).split("\n")).toEqual(lines);
});

test("in plain text lists keep their numbers and tables their columns", () => {
  // The list starts at 2, an inner list stands between its two items and one cell is empty, so
  // that numbers, indents and tabs can each go wrong visibly.
  const paper =
    "<p>Dear<br>Ann:</p><ol start='2'><li><p>Repair it.</p><ul><li><p>All of it.</p></li></ul></li><li><p>Test it.</p></li></ol>" +
    "<table><tr><th>Item</th><th>Amount</th></tr><tr><td>Wall</td><td></td></tr><tr><td>Total</td><td>$5</td></tr></table><p>End</p>";
  editor.commands.setContent(paper);
  const copied = () => editor.view.serializeForClipboard(editor.state.selection.content()).text;
  editor.commands.selectAll();
  expect(copied()).toBe(
    "Dear\nAnn:\n\n2. Repair it.\n   • All of it.\n3. Test it.\n\nItem\tAmount\nWall\t\nTotal\t$5\n\nEnd",
  );
  // Gives the place of the words in the last text node that holds them: “it.” stands in three
  // items, and the one found is in “Test it.”.
  const at = (words: string) => {
    let found = 0;
    editor.state.doc.descendants((node, pos) => {
      if (node.text?.includes(words)) found = pos + node.text.indexOf(words);
    });
    return found;
  };
  // A selection within one item is copied without its number.
  editor.commands.setTextSelection({ from: at("it."), to: at("it.") + 3 });
  expect(copied()).toBe("it.");
  // It starts behind “All ”, in the middle of an item, so that first line has no bullet, while the
  // next item is reached from its start and keeps its 3.
  editor.commands.setTextSelection({ from: at("All of") + 4, to: at("Test") + 4 });
  expect(copied()).toBe("of it.\n3. Test");
  // Going back 2 from the words, over the openings of paragraph and cell, gives the place of the
  // cell itself. The empty cell between the two stays as an empty line.
  editor.commands.setCellSelection({ anchorCell: at("Amount") - 2, headCell: at("$5") - 2 });
  expect(copied()).toBe("Amount\n\n$5");
});
