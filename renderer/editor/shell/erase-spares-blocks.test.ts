// @vitest-environment happy-dom
import { Editor, type JSONContent } from "@tiptap/core";
import { afterEach, expect, test } from "vitest";
import { documentExtensions } from "../../../shared/editor/schema";
import { EraseSparesBlocks } from "./erase-spares-blocks";

/**
 * Drives a real editor through key presses and reads the paper back as one line of words. A case
 * names its blocks in a string; hold builds the paper from them, sets the caret, presses the key
 * three times and types "|" where the caret ended up. What is left then shows both which blocks
 * survived and where writing goes on. The tests share this one variable, so a test has to open its
 * own editor before afterEach destroys it.
 */
let editor: Editor;
afterEach(() => editor.destroy());

/**
 * An empty text leaves out content altogether, since the schema allows no text node without
 * letters.
 */
const paragraph = (text = ""): JSONContent => ({
  type: "paragraph",
  ...(text && { content: [{ type: "text", text }] }),
});
const BLOCKS: Record<string, JSONContent> = {
  caption: { type: "courtCaption", attrs: { data: { court: ["Court"] } } },
  signature: { type: "courtSignature", attrs: { data: { kind: "filer", lines: ["Ann"] } } },
  certificate: { type: "courtCertificate", attrs: { data: {} } },
  break: { type: "pageBreak" },
  table: {
    type: "table",
    content: [{ type: "tableRow", content: [{ type: "tableCell", content: [paragraph("x")] }] }],
  },
  list: { type: "bulletList", content: [{ type: "listItem", content: [paragraph("item")] }] },
  line: paragraph(),
  text: paragraph("Text"),
};

/**
 * Asks the editor's key handlers in turn until one takes the key. No browser default follows, so a
 * key that they all pass on changes nothing.
 */
function press(key: string, ctrlKey = false): void {
  const event = new KeyboardEvent("keydown", { key, ctrlKey });
  editor.view.someProp("handleKeyDown", (handle) => handle(editor.view, event));
}

/** Opens a paper of these blocks with the caret at an end of one, holds a key, and tells what is left with the next letter in it. */
function hold(blocks: string, index: number, end: "start" | "end", key: string): string {
  // A name that isn't in BLOCKS becomes a paragraph with that word as its text.
  const content = blocks.split(" ").map((name) => BLOCKS[name] ?? paragraph(name));
  editor = new Editor({
    extensions: documentExtensions({ extra: [EraseSparesBlocks] }),
    content: { type: "doc", content },
  });
  // The sizes of the earlier blocks add up to the position just before the chosen one.
  const before = editor.state.doc.children.slice(0, index).reduce((sum, { nodeSize }) => sum + nodeSize, 0);
  const size = editor.state.doc.child(index).nodeSize;
  // One step in from a paragraph's edge is its text: "Text" has size 6, so its end is 0 + 6 - 1 =
  // 5. A list closes three nodes after its last letter, the paragraph, the item and the list,
  // hence 3.
  editor.commands.setTextSelection(
    end === "start" ? before + 1 : before + size - (blocks.split(" ")[index] === "list" ? 3 : 1),
  );
  // One press isn't enough: a first could merely select the block and a second delete it.
  for (let times = 0; times < 3; times++) press(key.replace("Ctrl+", ""), key.startsWith("Ctrl+"));
  editor.view.dispatch(editor.state.tr.insertText("|"));
  // A block without text shows as its type, so courtSignature reads "signature", while a table
  // shows the "x" of its cell.
  return editor.state.doc.children
    .map(({ type, textContent }) => textContent || type.name.replace("court", "").toLowerCase())
    .join(" ");
}

test.each([
  ["caption text", 1, "start", "Backspace", "caption |Text"],
  ["caption line text", 1, "start", "Ctrl+Backspace", "caption |Text"],
  ["signature line", 1, "start", "Backspace", "signature |"],
  ["signature line certificate", 1, "start", "Backspace", "signature | certificate"],
  ["table text", 1, "start", "Backspace", "x |Text"],
  ["text signature", 0, "end", "Delete", "Text| signature"],
  ["text line certificate", 1, "end", "Ctrl+Delete", "Text| certificate"],
  ["line caption text", 0, "end", "Delete", "| caption Text"],
  ["signature line certificate", 1, "end", "Delete", "signature | certificate"],
  ["list signature", 0, "end", "Delete", "item| signature"],
  ["text table", 0, "end", "Delete", "Text| x"],
  // No more than a letter.
  ["break text", 1, "start", "Backspace", "|Text"],
] as const)("%s: held at the %i. block's %s, %s leaves %s", (blocks, index, end, key, left) => {
  expect(hold(blocks, index, end, key)).toBe(left);
});

test("a signature that somebody has selected goes", () => {
  const content = { type: "doc", content: [BLOCKS.text, BLOCKS.signature] as JSONContent[] };
  editor = new Editor({ extensions: documentExtensions({ extra: [EraseSparesBlocks] }), content });
  // The paragraph "Text" takes positions 0 to 6, four letters and its two ends, so the signature
  // begins at 6. A node selection isn't empty, so eraseBeside returns false and the key goes on to
  // the ordinary deletion.
  editor.commands.setNodeSelection(6);
  press("Delete");
  expect(editor.state.doc.childCount).toBe(1);
});
