/**
 * Somebody may remove a passage while another writes in it and has not sent it yet. What is swallowed that way is put back
 * where it was.
 */
import type { Transaction } from "@tiptap/pm/state";
import { insertPoint, ReplaceStep, type Step } from "@tiptap/pm/transform";
import { paperSchema } from "../../../shared/editor/schema";

type Range = { from: number; to: number };

/** `received` is how an editor takes in the steps of others: it takes back its own unsent ones and does them again. */
export function swallowedWords({ before, doc, mapping }: Transaction, unsent: readonly Step[]) {
  const gone: Range[] = [];
  for (const { from, to } of typedIn(unsent)) {
    // What one step has put in goes or stays as a whole. Where blocks have traded places, the ends alone don't tell.
    const [start, end] = [mapping.map(from, 1), mapping.map(from + 1, -1)];
    if (end === start + 1 && doc.textBetween(start, end) === before.textBetween(from, from + 1)) continue;
    const last = gone.at(-1);
    // Each letter was a change of its own.
    if (last && from <= last.to) last.to = Math.max(last.to, to);
    else gone.push({ from, to });
  }
  return gone.flatMap(({ from, to }) => {
    const text = before.textBetween(from, to, " ");
    return text.trim() ? [{ text, place: mapping.map(from, -1) }] : [];
  });
}

/** Where the text stands, after all the steps, that they have put in. */
function typedIn(steps: readonly Step[]): Range[] {
  let typed: Range[] = [];
  for (const step of steps) {
    const map = step.getMap();
    typed = typed.map(({ from, to }) => ({ from: map.map(from, 1), to: map.map(to, -1) }));
    if (!(step instanceof ReplaceStep)) continue;
    const { content, openStart } = step.slice;
    content.descendants((node, offset) => {
      const from = step.from + offset - openStart;
      if (node.isText) typed.push({ from, to: from + node.nodeSize });
    });
  }
  return typed.filter(({ from, to }) => to > from).sort((one, other) => one.from - other.from);
}

/** Beside what is left of the passage, or as a paragraph where all of it has gone. */
export function putBack(change: Transaction, words: ReturnType<typeof swallowedWords>): Transaction {
  for (const { text, place } of words) {
    const at = change.mapping.map(place);
    const node = paperSchema.text(text);
    if (change.doc.resolve(at).parent.inlineContent) change.insert(at, node);
    else {
      const paragraph = paperSchema.node("paragraph", null, node);
      change.insert(insertPoint(change.doc, at, paragraph.type) ?? change.doc.content.size, paragraph);
    }
  }
  return change;
}
