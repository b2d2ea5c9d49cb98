// @vitest-environment happy-dom
import { Editor, type JSONContent } from "@tiptap/core";
import { afterEach, expect, test } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { PastedNumbers } from "./pasted-numbers";
import { PastedTables } from "./pasted-tables";
import { WordLists } from "./word-lists";
import { LooksOfNewText } from "./word-looks";
import { WordNumbers } from "./word-numbers";

/**
 * Holds the editor that open made last. The hook below destroys only this one, so a test that
 * opens twice has to destroy the first by itself.
 */
let editor: Editor;
afterEach(() => editor.destroy());

/**
 * An item tells the forms down to its own level: item cuts this list, so one at level 1 carries
 * “%1.” alone and one at level 2 carries both.
 */
const LEVELS = [
  { format: "decimal", text: "%1." },
  { format: "lowerLetter", text: "(%2)" },
];
/**
 * Every item names list “1” and form “1”, so all of them are counted together unless a test
 * overrides the look. Level 2 gives a left of 72.
 */
const item = (text: string, level: number): JSONContent => ({
  type: "paragraph",
  attrs: { look: { of: 0, left: 36 * level, number: { list: "1", form: "1", levels: LEVELS.slice(0, level) } } },
  content: [{ type: "text", text }],
});
const heading = {
  type: "heading",
  attrs: { level: 2, look: { of: 2, size: 14 } },
  content: [{ type: "text", text: "Term" }],
};
/**
 * The 6 in after is the sign by which later tests see that a paragraph has taken the look of
 * ordinary text, since items and the heading have no such value.
 */
const usual = { type: "paragraph", attrs: { look: { of: 0, after: 6 } }, content: [{ type: "text", text: "Text." }] };

function open(...content: JSONContent[]) {
  editor = new Editor({
    extensions: documentExtensions({ extra: [WordNumbers, WordLists, LooksOfNewText, PastedTables, PastedNumbers] }),
    content: { type: "doc", content },
  });
}
/**
 * Hands a made-up key event to the key handlers of the editor, so a key that none of them takes
 * does nothing here, unlike in a browser.
 */
const press = (key: string) => editor.commands.keyboardShortcut(key);
/** Each block with the number that is drawn before it. */
const shown = () =>
  [...editor.view.dom.children].map((block) =>
    `${block.getAttribute("data-number") ?? ""} ${block.textContent}`.trim(),
  );
/**
 * A text node's position plus the index and length of the words is the place right behind them:
 * for “Text.” in the first paragraph 1 + 0 + 5 = 6. If several nodes hold the words the last one
 * wins, and if none does the place stays 0.
 */
const caretBehind = (words: string) => {
  let place = 0;
  editor.state.doc.descendants((node, position) => {
    if (node.text?.includes(words)) place = position + node.text.indexOf(words) + words.length;
  });
  editor.commands.setTextSelection(place);
};

// Each step builds on the paper that the one before left, so the order of the presses matters.
test("items of a Word file are counted while somebody adds some, moves them in and out, and ends the list", () => {
  open(usual, item("One", 1), item("Inner", 2), item("Two", 1));
  expect(shown()).toEqual(["Text.", "1. One", "(a) Inner", "2. Two"]);
  caretBehind("One");
  press("Enter");
  editor.commands.insertContent("New");
  expect(shown()).toEqual(["Text.", "1. One", "2. New", "(a) Inner", "3. Two"]);
  // The caret stands behind “New” after the insertion. Tab and the later Backspace are tried from
  // the start of the item, where Backspace has no letter to delete.
  editor.commands.setTextSelection(editor.state.selection.$from.start());
  press("Tab");
  expect(shown()).toEqual(["Text.", "1. One", "(a) New", "(b) Inner", "2. Two"]);
  press("Shift-Tab");
  press("Backspace");
  // Shift-Tab made it “2. New” again and Backspace took the number off. Two therefore falls back
  // from 3 to 2, while Inner is (a) again.
  expect(shown()).toEqual(["Text.", "1. One", "New", "(a) Inner", "2. Two"]);
  expect(editor.state.doc.child(2).attrs.look).toMatchObject({ after: 6 });
  caretBehind("Two");
  press("Enter");
  // The first Enter makes an empty third item; the second, pressed in that empty item, ends the
  // list instead of adding a fourth.
  press("Enter");
  expect(shown().at(-1)).toBe("");
  caretBehind("One");
  editor.commands.toggleList("orderedList");
  expect(shown()[1]).toBe("One");
});

// The plugin has to remember forms beyond the paragraphs that told them: after the deletion no
// paragraph in the paper says that the first level is written in Roman numerals.
test("a section keeps the form of its number when the last article is deleted", () => {
  const levels = [
    { format: "upperRoman", text: "Article %1" },
    { format: "decimal", text: "%1.%2" },
  ];
  // Replaces the whole look of item, so the levels told are exactly those given here and no left
  // remains.
  const place = (text: string, told: unknown[]): JSONContent => ({
    ...item(text, 1),
    attrs: { look: { of: 0, number: { list: "1", form: "1", levels: told } } },
  });
  // Due has null for the first level. The “I” in “I.1” can only come from the form that Rent tells
  // for the same list.
  open(place("Rent", levels.slice(0, 1)), place("Due", [null, levels[1]]), usual);
  expect(shown()).toEqual(["Article I Rent", "I.1 Due", "Text."]);
  editor.commands.deleteRange({ from: 0, to: editor.state.doc.child(0).nodeSize });
  expect(shown()).toEqual(["I.1 Due", "Text."]);
  caretBehind("Due");
  // Splitting the paragraph draws the numbers anew, so the remembered form must outlive a second
  // count and not just the deletion itself.
  press("Enter");
  editor.commands.insertContent("Late");
  expect(shown()).toEqual(["I.1 Due", "I.2 Late", "Text."]);
});

test("text below a heading, and a new heading, look like the file's own", () => {
  open(heading, usual);
  caretBehind("Term");
  press("Enter");
  // The new paragraph follows the ordinary text further down, not the heading it was split from,
  // whose look has of 2 and size 14.
  expect(editor.state.doc.child(1).attrs.look).toMatchObject({ of: 0, after: 6 });
  caretBehind("Text.");
  editor.commands.setHeading({ level: 2 });
  expect(editor.state.doc.lastChild?.attrs.look).toMatchObject({ of: 2, size: 14 });
});

test("what is typed into an empty line or a new table has the letters of the text around it", () => {
  const marks = [{ type: "textLook", attrs: { font: "Garamond" } }, { type: "bold" }];
  const red = { type: "text", text: "NB ", marks: [{ type: "textLook", attrs: { color: "#ff0000" } }] };
  // The colour is on the first run only and the font on the second, which shows which run the new
  // letters follow.
  open({ ...usual, content: [red, { type: "text", text: "Text.", marks }] });
  caretBehind("Text.");
  press("Enter");
  press("Enter");
  // The first paragraph has 3 + 5 letters and so a size of 10. Position 11 is inside the first of
  // the two empty lines below it.
  editor.commands.setTextSelection(11);
  const type = (text: string) => editor.view.dispatch(editor.state.tr.insertText(text));
  type("Line");
  editor.commands.insertTable({ rows: 2, cols: 2 });
  type("Cell");
  const found: unknown[] = [];
  editor.state.doc.descendants(({ text, marks: own }) => {
    // A textLook is listed by its font, so the red run, which has a colour but no font, gives
    // null. Line and Cell must have the font without the bold.
    if (text) found.push([text, ...own.map(({ type, attrs }) => (type.name === "textLook" ? attrs.font : type.name))]);
  });
  expect(found).toEqual([
    ["NB ", null],
    ["Text.", "bold", "Garamond"],
    ["Line", "Garamond"],
    ["Cell", "Garamond"],
  ]);
  const table = editor.state.doc.children.find(({ type }) => type.name === "table");
  expect(table?.attrs.look).toEqual({ grid: true });
});

test("what is pasted from such a file into a paper of our own looks like that paper", () => {
  open({ type: "paragraph", content: [{ type: "text", text: "Ours." }] });
  // The second span has a black ground. Its letters become blocks one for one, with the blanks
  // kept, in a paper without looks.
  const html = `<p data-look='{"of":0,"left":36}'><span data-text-look='{"color":"#ff0000"}'>Theirs</span><span data-text-look='{"back":"#000000"}'> Jo Lee</span></p>`;
  editor.view.pasteHTML(html);
  // Such a paper knows no black ground: what was blacked out is not to be read in it either.
  expect(editor.getText()).toContain("Theirs ██ ███");
  expect(editor.getHTML()).not.toMatch(/data-look|data-text-look/);
  editor.destroy();
  // The same HTML goes into a paper whose paragraph has a look, and there colour and ground are
  // kept.
  open(usual);
  editor.view.pasteHTML(html);
  expect(editor.getHTML()).toMatch(/color: #ff0000.*background: #000000;"> Jo Lee/);
});

test("a table that is pasted into a cell, or stands in another one, leaves its lines there", () => {
  const inner = "<table><tr><td>May</td><td>9</td></tr><tr><td>June</td><td>8</td></tr></table>";
  // Splitting at each opening tag gives one part more than there are tables.
  const tables = () => editor.getHTML().split("<table").length - 1;
  open(usual);
  editor.view.pasteHTML(`<table><tr><td><p>Rent</p>${inner}</td><td>Due</td></tr></table>`);
  expect(tables()).toBe(1);
  caretBehind("Due");
  editor.view.pasteHTML(`<p>Paid</p>${inner}`);
  expect(tables()).toBe(1);
  // The bar stands between blocks, so this shows that each cell of the lost inner table became a
  // line of its own, in reading order.
  expect(editor.state.doc.textBetween(0, editor.state.doc.content.size, "|")).toContain("Rent|May|9|June|8|Due");
  expect(editor.getText()).toMatch(/Due\s*Paid\s+May\s+9\s+June\s+8/);
});

test("clauses of another Word file are counted by themselves, though their list has the name of one that is here", () => {
  const theirs = (...levels: object[]) => JSON.stringify({ of: 0, number: { list: "1", form: "1", levels } });
  // The empty first paragraph of each paste is taken up by the one with the caret, so that “Fees”
  // starts a block instead of running on from “Two”.
  const paste = (look: string, ...words: string[]) =>
    editor.view.pasteHTML(words.map((each) => `<p data-look='${look}'>${each}</p>`).join(""));
  open(usual, item("One", 1), item("Two", 1), item("Three", 1), usual);
  caretBehind("Two");
  paste(theirs({ format: "upperRoman", text: "%1)" }), "", "Fees", "Costs");
  // The slice leaves out the ordinary paragraphs at both ends. Three still follows Two, as the
  // clauses between them belong to another list.
  expect(shown().slice(1, -1)).toEqual(["1. One", "2. Two", "I) Fees", "II) Costs", "3. Three"]);
  // A third paper's.
  caretBehind("Costs");
  paste(theirs({ format: "lowerRoman", text: "(%1)" }), "", "Term", "End");
  expect(shown().slice(3, -1)).toEqual(["I) Fees", "II) Costs", "(i) Term", "(ii) End", "3. Three"]);
});

test("clauses that are cut out and pasted again stay in their list, whose other ones have the same form", () => {
  const other = item("Anew", 1);
  const look = other.attrs?.look;
  // Only the name of the list differs; form and levels are those of “One”, so nothing but the name
  // can tell the two lists apart.
  open(usual, item("One", 1), { ...other, attrs: { look: { ...look, number: { ...look.number, list: "2" } } } });
  const last = editor.state.doc.content.size;
  // “Anew” has 4 letters and its paragraph a size of 6, so this is the place right before the last
  // block.
  editor.commands.setNodeSelection(last - 6);
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content());
  editor.commands.deleteSelection();
  editor.view.pasteHTML(dom.innerHTML);
  expect(editor.state.doc.lastChild?.attrs.look.number).toMatchObject({ list: "2", form: "1" });
});
