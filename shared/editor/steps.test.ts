/*
 * Checks that the editor's own steps still do the right thing when somebody else's change came
 * first. A typical test builds a small document, makes two changes against the same state, carries
 * one over the other with the mapping, and compares the outcome. Positions are written as plain
 * numbers, so they depend on the exact length of the texts. Two tests apply the steps of a whole
 * replacement one after the other and then follow a position or a change through them.
 */
import { type Step, Transform } from "@tiptap/pm/transform";
import { expect, test } from "vitest";
import { recordStep } from "./record-step";
import { replaceDocument } from "./replace-document";
import { paperSchema } from "./schema";
import { SwapStep } from "./swap-step";
import { TakeOutStep } from "./take-out-step";

const paragraph = (text: string) => ({ type: "paragraph", content: [{ type: "text", text }] });
const docOf = (...content: object[]) => paperSchema.nodeFromJSON({ type: "doc", content });

test("blocks trade places with the words that a colleague types into them, whoever comes first", () => {
  const doc = docOf(paragraph("one"), paragraph("two"), paragraph("end"));
  // A paragraph takes its letters and two more positions, so "one" covers 0 to 5 and "two" 5 to
  // 10. The three numbers are the start, the border and the end of the two blocks.
  const swap = new SwapStep(0, 5, 10);
  // The second position already counts the plus sign: the end of "two" was 9 and is now 10.
  const typed = new Transform(doc).insert(4, paperSchema.text("+")).insert(10, paperSchema.text("-"));
  const wanted = ["two-", "one+", "end"];
  const texts = (change: Transform) => change.doc.children.map((block) => block.textContent);

  const late = new Transform(typed.doc).step(swap.map(typed.mapping) as SwapStep);
  const early = new Transform(doc).step(swap);
  const [first, second] = typed.steps;
  early.step(first?.map(early.mapping) as never);
  // The second insertion was made after the first one, so its position 10 first goes back to 9 in
  // the original document. Only then can it go forward through the swap and the plus sign.
  const back = typed.mapping.slice(0, 1).invert();
  early.step(second?.map(back)?.map(early.mapping) as never);
  expect([texts(late), texts(early)]).toEqual([wanted, wanted]);
  expect(early.doc.eq(late.doc)).toBe(true);
  // The step passes through JSON before it is turned round, so its stored form must hold all that
  // undoing needs.
  expect(
    new Transform(late.doc).step(SwapStep.fromJSON(0, swap.map(typed.mapping)?.toJSON() as never).invert()).doc,
  ).toEqual(typed.doc);
});

test("two people fill in one form, and neither loses a line", () => {
  const before = [{ label: "Name", value: "" }, { label: "City" }];
  const doc = docOf({ type: "fieldGrid", attrs: { columns: 2, items: before } });
  const own = recordStep(0, before, before.with(0, { label: "Name", value: "Reyes" }), "items");
  // Both steps are worked out from the same old rows. If this one wrote its whole list, it would
  // empty the name that the other has just filled in.
  const theirs = recordStep(
    0,
    before,
    [...before.with(1, { label: "City", value: "Miami" }), { label: "Date" }],
    "items",
  );
  const both = new Transform(doc).step(own as never).step(theirs as never);
  const filled = [{ label: "Name", value: "Reyes" }, { label: "City", value: "Miami" }, { label: "Date" }];
  expect(both.doc.firstChild?.attrs.items).toEqual(filled);
  // Undoing resets the first row alone; the city and the added date belong to the other step and
  // stay.
  const undone = both.step((own as NonNullable<typeof own>).invert(doc));
  expect(undone.doc.firstChild?.attrs.items).toEqual([before[0], ...filled.slice(1)]);
});

test("going back to an earlier text moves a caption back with the name that a colleague types into it", () => {
  const data = { court: ["COURT"], first: { names: ["ANN"], label: "Plaintiff" } };
  const caption = { type: "courtCaption", attrs: { data } };
  const saved = docOf(caption, paragraph("one"), paragraph("two"));
  const moved = docOf(paragraph("one"), paragraph("two more"), caption);
  const back = new Transform(moved);
  for (const step of replaceDocument(moved, saved)) back.step(step);
  expect(back.doc.toJSON()).toEqual(saved.toJSON());
  // In the moved document the caption stands at 15, behind blocks of 5 and 10 positions. The
  // mapping has to lead to the front, which it could not do if the caption were deleted and
  // inserted anew.
  const typed = recordStep(15, data, { ...data, first: { ...data.first, names: ["ANN", "BOB"] } });
  back.step(typed?.map(back.mapping) as Step);
  expect(back.doc.firstChild?.attrs.data.first.names).toEqual(["ANN", "BOB"]);
});

test("of two opposite decisions on one proposal the first one holds", () => {
  const mark = (name: string) => [{ type: name, attrs: { suggestionId: "1" } }];
  const words = [
    { type: "text", text: "old", marks: mark("suggestionDelete") },
    { type: "text", text: "new", marks: mark("suggestionInsert") },
  ];
  const doc = docOf({ type: "paragraph", content: words });
  const accepted = new Transform(doc).removeMark(4, 7).step(new TakeOutStep(1, 4));
  // Once "old" is gone, the range 4 to 7 becomes 1 to 4 and covers "new", whose mark has been
  // removed. The step must then fail, and maybeStep reports that where step would throw.
  const late = new TakeOutStep(4, 7).map(accepted.mapping) as Step;
  expect(accepted.maybeStep(late).failed).toBeTruthy();
  expect(accepted.doc.textContent).toBe("new");
});

test("a list that was read again as paragraphs leaves everybody where they write", () => {
  const item = (...content: object[]) => ({ type: "listItem", content });
  const inner = { type: "bulletList", content: [item(paragraph("signed")), item(paragraph("dated"))] };
  const list = { type: "orderedList", content: [item(paragraph("Lease"), inner), item(paragraph("Photographs"))] };
  const doc = docOf(paragraph("Enclosures:"), list, paragraph("Yours"));
  const lines = ["Lease", "signed", "dated", "Photographs"];
  const read = lines.map((text) => ({ ...paragraph(text), attrs: { look: { of: 0, left: 36 } } }));
  const wanted = docOf(paragraph("Enclosures:"), ...read, paragraph("Yours"));
  const change = new Transform(doc);
  for (const step of replaceDocument(doc, wanted)) change.step(step);
  expect(change.doc.toJSON()).toEqual(wanted.toJSON());
  doc.descendants((node, position) => {
    if (!node.isText) return;
    // Follows the end of each text, where a caret would be after typing. The -1 keeps it with the
    // words on its left when something is inserted at that very place.
    const place = change.doc.resolve(change.mapping.map(position + node.nodeSize, -1));
    expect([place.parent.textContent, place.parentOffset]).toEqual([node.text, node.nodeSize]);
  });
});
