/*
 * Checks where the caret lands when steps from elsewhere rebuild or remove the paragraph it stands
 * in. Each test sets a caret, receives the steps through `collab` under a client id other than
 * "own", and passes the transaction to `keepCaret` with the earlier selection. `keepCaret` changes
 * that transaction in place, so it has to run before the transaction is applied.
 */
import { getSchema } from "@tiptap/core";
import { EditorState, TextSelection } from "@tiptap/pm/state";
import { collab, receiveTransaction } from "prosemirror-collab";
import { expect, test } from "vitest";
import { replaceDocument } from "../../../shared/editor/replace-document";
import { documentExtensions } from "../../../shared/editor/schema";
import { keepCaret } from "./caret-in-rebuilt-text";

const schema = getSchema(documentExtensions());
const paragraph = (text: string) => ({ type: "paragraph", content: text ? [{ type: "text", text }] : [] });
const list = (...items: string[]) => ({
  type: "orderedList",
  content: items.map((text) => ({ type: "listItem", content: [paragraph(text)] })),
});
const docOf = (...content: object[]) => schema.nodeFromJSON({ type: "doc", content });

const lines = ["Enclosures", "photographs of the boiler", "", "", "invoice"];

test.each([0, 1, 2, 3])("the caret stays in item %i of a list that becomes paragraphs", (item) => {
  const [title = "", ...items] = lines;
  const doc = docOf(paragraph(title), list(...items), paragraph("Yours"));
  const start = EditorState.create({ doc, plugins: [collab({ version: 0, clientID: "own" })] });
  const placesOfText: number[] = [];
  // `void` matters: a `false` returned for the list would keep `descendants` out of its items.
  doc.descendants((node, place) => void (node.isTextblock && placesOfText.push(place)));
  // The title has index 0, hence `item + 1`; the other 1 steps into the paragraph. For item 0 that
  // is 14 + 1 + 25 = 40, the end of its text.
  const place = (placesOfText[item + 1] ?? 0) + 1 + (items[item]?.length ?? 0);
  const typing = start.apply(start.tr.setSelection(TextSelection.create(doc, place)));

  const steps = replaceDocument(doc, docOf(...[...lines, "Yours"].map(paragraph)));
  const received = receiveTransaction(
    typing,
    steps,
    steps.map(() => "backend"),
    { mapSelectionBackward: true },
  );
  keepCaret(received, typing.selection);
  const { $head } = typing.apply(received).selection;
  // Items 1 and 2 are both empty, so only the index tells whether the caret is in the right one.
  expect([$head.index(0), $head.parentOffset]).toEqual([item + 1, items[item]?.length]);
});

test("a caret whose paragraph a colleague has removed goes to none far away", () => {
  const doc = docOf(paragraph("One"), paragraph(""), paragraph("Two"), paragraph(""));
  const start = EditorState.create({ doc, plugins: [collab({ version: 0, clientID: "own" })] });
  // Position 6 is inside the empty paragraph, which spans 5 to 7. The other empty one at the end
  // looks just like it, but must not draw the caret there.
  const typing = start.apply(start.tr.setSelection(TextSelection.create(doc, 6)));
  const removal = start.tr.delete(5, 7);
  const received = receiveTransaction(typing, removal.steps, ["other"], { mapSelectionBackward: true });
  keepCaret(received, typing.selection);
  expect(typing.apply(received).selection.$head.parent.textContent).toBe("One");
});
