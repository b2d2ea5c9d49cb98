// @vitest-environment happy-dom
import { Editor } from "@tiptap/core";
import { expect, onTestFinished, test } from "vitest";
import type { CourtPageStyle } from "../../../shared/editor/court-page";
import { docToSections, type EditorNode } from "../../../shared/editor/to-sections";
import { insertTable } from "../shell/commands";
import { buildClientExtensions } from "../shell/extensions";
import { plainWords } from "../shell/plain-words";

/**
 * Each call makes an editor of its own, so one test can hold several papers side by side. It is
 * destroyed when its test ends, whether that passes or fails.
 */
function open(content: string, page?: CourtPageStyle) {
  const editor = new Editor({ extensions: buildClientExtensions(undefined, page), content });
  onTestFinished(() => editor.destroy());
  // The search doesn't stop at a match, so the last text that holds the words wins: "a" leads to
  // the paragraph "a", though "Pay" above it has that letter too. The editor is returned so that a
  // command can follow at once.
  const goTo = (words: string, offset = 0) => {
    editor.state.doc.descendants((node, position) => {
      if (node.isText && node.text?.includes(words)) {
        editor.commands.setTextSelection(position + node.text.indexOf(words) + offset);
      }
    });
    return editor;
  };
  // Typed letter by letter, because the input rules that turn "3. " into a list listen to
  // `handleTextInput`, which a plain insertion never calls. A letter is inserted here only when no
  // handler took it, or it would stand there twice.
  const type = (text: string) => {
    for (const letter of text) {
      const { from, to } = editor.state.selection;
      const isHandled = editor.view.someProp("handleTextInput", (handle) =>
        handle(editor.view, from, to, letter, () => editor.state.tr.insertText(letter)),
      );
      if (!isHandled) editor.view.dispatch(editor.state.tr.insertText(letter));
    }
  };
  // Read from the drawn lists, not from the document: a counted list keeps `start` 1 in its
  // attributes, and its real first number comes from a decoration.
  const numbers = () => [...editor.view.dom.querySelectorAll("ol")].map((list) => list.start);
  return { editor, goTo, type, numbers };
}

const items = (...words: string[]) => `<ol>${words.map((word) => `<li><p>${word}</p></li>`).join("")}</ol>`;

test("the rest of a divided list keeps its numbers, and follows what is added above", () => {
  const { editor, goTo, numbers } = open(items("Pay", "Rent", "Term", "Notice"));
  // Lifting the second of four items leaves a list of one above it and a list of two below, which
  // goes on with 2.
  goTo("Rent").chain().liftListItem("listItem").setNode("heading", { level: 2 }).run();
  expect(numbers()).toEqual([1, 2]);
  goTo("Pay", 3).commands.splitListItem("listItem");
  editor.commands.insertContent("Costs");
  expect(numbers()).toEqual([1, 3]);
  editor.commands.selectAll();
  expect(plainWords(editor)).toBe("1. Pay\n2. Costs\n\nRent\n\n3. Term\n4. Notice");
  // The count is named after the position of its first list, here 0. As the text "0" it still
  // passes for a name where the code asks whether there is one; the number 0 would not.
  expect(docToSections(editor.getJSON() as EditorNode)).toMatchObject([
    { numbered: ["Pay", "Costs"], numberedCount: "0" },
    { heading: "Rent", numbered: ["Term", "Notice"], numberedCount: "0" },
  ]);
  // `undo` returns false once nothing is left to take back, which ends the loop.
  while (editor.commands.undo()) {}
  expect(numbers()).toEqual([1]);
});

test("a list that somebody begins with the next number goes on with the count, a new one begins at 1", () => {
  const { goTo, type, numbers } = open(`${items("Pay", "Rent")}<h2>Term</h2><p>a</p><h2>End</h2><p>b</p><p>c</p>`);
  goTo("a");
  type("3. ");
  goTo("b");
  type("1. ");
  // The clauses have had this number already.
  goTo("c");
  type("3. ");
  // The second list continues the first, whose next number was 3. The last one also begins with 3,
  // but that count has gone on to 4 by then, so it stays a list of its own.
  expect(numbers()).toEqual([1, 3, 1, 3]);
  goTo("Rent", 4).commands.splitListItem("listItem");
  // A third item above moves only the list that shares the count, from 3 to 4.
  expect(numbers()).toEqual([1, 4, 1, 3]);
  // Another list between the clauses is none of them.
  goTo("Term", 4).commands.insertContent(items("x", "y"));
  expect(numbers()).toEqual([1, 1, 4, 1, 3]);
});

test("a paper of earlier days is as it was once its edits are undone, and its numbers are copied as they are seen", () => {
  const { editor, goTo } = open(
    `${items("Pay", "Rent")}<h2>Term</h2>${items("Start", "Fees", "End").replace("<ol", '<ol start="3"')}`,
  );
  const before = editor.state.doc;
  // Any edit of one's own makes the plugin look at all lists. The second begins with 3, just what
  // follows "Pay" and "Rent", so it joins the count and its stored `start` becomes 1.
  goTo("Pay").commands.insertContent("Costs");
  const copy = () => editor.view.serializeForClipboard(editor.state.selection.content()).dom;
  editor.commands.selectAll();
  expect([...copy().querySelectorAll("ol")].map((list) => list.start)).toEqual([1, 3]);
  const [from, to] = ["Fees", "End"].map((word) => goTo(word, 1).state.selection.from) as [number, number];
  editor.commands.setTextSelection({ from, to });
  // The list begins at 3 and the selection in its second item, so the copy has to begin at 4.
  expect(copy().querySelector("ol")?.start).toBe(4);
  while (editor.commands.undo()) {}
  // The count and the changed `start` must go away with the edit that brought them, and not be set
  // anew by the undoing.
  expect(editor.state.doc.toJSON()).toEqual(before.toJSON());
});

test("paragraphs of a court's paper are copied with the numbers that they have there", () => {
  const margins = { top: 1, right: 1, bottom: 1, left: 1 };
  const page = { paper: "letter", font: "Arial", sizePt: 12, lineSpacing: 2, singleSpaced: [], margins } as const;
  const { editor, goTo } = open(`${items("One", "Two")}<h2>Fees</h2>${items("Three", "Four")}`, {
    ...page,
    align: "left",
    pageNumbers: "number",
  } as unknown as CourtPageStyle);
  const { from } = goTo("Three").state.selection;
  editor.commands.setTextSelection({ from, to: goTo("Four", 4).state.selection.to });
  expect(plainWords(editor)).toBe("3. Three\n4. Four");
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content());
  expect(dom.querySelector("ol")?.start).toBe(3);
  goTo("Four", 4);
  editor.view.pasteHTML(dom.innerHTML);
  // Pasted into the same paper, the list loses the number and the paper's mark that the copy
  // carried for other programs, so nothing of them reaches the sections.
  expect(JSON.stringify(docToSections(editor.getJSON() as EditorNode))).not.toMatch(/numbered(?:Start|Count)/);
});

// The count's name has a space in it on purpose: the paper's mark is also set off by a space, and
// only the mark may be cut away on pasting.
test("a copied clause is one of the paper's own there, and a list of its own in another paper", () => {
  const clauses = `${items("Pay")}<h2>Term</h2>${items("Start", "End")}<p>x</p>`.replaceAll(
    "<ol",
    '<ol data-count="a b"',
  );
  const [one, other] = [open(clauses), open(clauses)];
  one.goTo("End").commands.selectParentNode();
  const { from, to } = one.editor.state.selection;
  // Eight places back from the paragraph "End" lies the beginning of "Start": its five letters,
  // the ends of its paragraph and item, and the beginning of the next item.
  one.editor.commands.setTextSelection({ from: from - 8, to });
  const copied = one.editor.view.serializeForClipboard(one.editor.state.selection.content()).dom.innerHTML;
  for (const { goTo, editor } of [one, other]) {
    goTo("x", 1);
    editor.view.pasteHTML(copied);
  }
  // In its own paper the pasted list follows "Pay", "Start" and "End" with 4. The other paper
  // doesn't know the mark, so the list keeps the 2 with which it was copied.
  expect([one.numbers(), other.numbers()]).toEqual([
    [1, 2, 4],
    [1, 2, 2],
  ]);
});

test("a table that is put into an item stands below it, and the list goes on", () => {
  const { editor, goTo, numbers } = open(items("Prices", "Rent", "Term"));
  goTo("Rent", 4).commands.splitBlock();
  insertTable(editor.chain()).run();
  expect(editor.state.doc.children.map(({ type }) => type.name)).toEqual(["orderedList", "table", "orderedList"]);
  expect(numbers()).toEqual([1, 3]);
  goTo("Term", 4).commands.splitListItem("listItem");
  insertTable(editor.chain()).run();
  // The empty item made by the split gives way to the table, so no third list is left below it.
  expect(editor.state.doc.children.map(({ textContent }) => textContent)).toEqual(["PricesRent", "", "Term", ""]);
});
