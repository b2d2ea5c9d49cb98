import type { Node } from "@tiptap/pm/model";
import { type Selection, TextSelection, type Transaction } from "@tiptap/pm/state";

/**
 * A paragraph may be set anew under somebody's caret, with the same words: once a draft is saved, Word numbers its lists.
 * Whoever types on does so where they were, and not at the end of the paragraph before.
 */
export function keepCaret(received: Transaction, { $head, empty }: Selection): void {
  const { before, doc, mapping } = received;
  if (!empty || !$head.parent.isTextblock || !mapping.mapResult($head.pos).deletedAcross) return;
  const alike = (within: Node) => placesOf(within, $head.parent.textContent);
  const place = alike(doc)[alike(before).indexOf($head.before())];
  const [from, to] = [mapping.map($head.before(1), -1), mapping.map($head.after(1), 1)];
  if (place === undefined || place < from || place >= to) return;
  received.setSelection(TextSelection.create(doc, place + 1 + $head.parentOffset));
}

function placesOf(doc: Node, text: string): number[] {
  const places: number[] = [];
  doc.descendants((node, place) => {
    if (node.isTextblock && node.textContent === text) places.push(place);
  });
  return places;
}
