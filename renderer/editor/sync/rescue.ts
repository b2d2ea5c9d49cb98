/**
 * Two people may change one passage at the same moment: one writes in it while the other removes it. Neither knew of the
 * other, so the words that are swallowed that way are put back where they were.
 */
import type { Node } from "@tiptap/pm/model";
import type { Transaction } from "@tiptap/pm/state";
import { insertPoint, type Mapping, ReplaceStep, type Step } from "@tiptap/pm/transform";
import { paperSchema } from "../../../shared/editor/schema";
import { SwapMap } from "../../../shared/editor/swap-step";

type Range = { from: number; to: number };

/**
 * `received` is how an editor takes in the steps of others: it takes back its own unsent ones, applies `theirs`, and does
 * its own again. Answers where words are missing after it.
 */
export function swallowedWords(received: Transaction, unsent: readonly Step[], theirs: number) {
  const { steps, docs, mapping, doc } = received;
  const end = unsent.length + theirs;
  const others = steps.slice(unsent.length, end);
  return [
    ...missing(received.before, typedIn(unsent), mapping, doc),
    ...missing(docs[end] ?? doc, typedIn(others), mapping.slice(end), doc),
  ];
}

/** Where the text stands, after all the steps, that they have put in. */
function typedIn(steps: readonly Step[]): Range[] {
  let typed: Range[] = [];
  for (const step of steps) {
    const map = step.getMap();
    const moved = typed.map(({ from, to }) => ({ from: map.map(from, 1), to: map.map(to, -1) }));
    // Where blocks have traded places, a text that reached over both has come apart.
    typed = map instanceof SwapMap ? moved.filter(({ from, to }, index) => to - from === sizeOf(typed[index])) : moved;
    if (!(step instanceof ReplaceStep)) continue;
    const { content, openStart } = step.slice;
    content.descendants((node, offset) => {
      const from = step.from + offset - openStart;
      if (node.isText) typed.push({ from, to: from + node.nodeSize });
    });
  }
  return typed.filter(({ from, to }) => to > from).sort((one, other) => one.from - other.from);
}

const sizeOf = (range: Range | undefined) => (range ? range.to - range.from : 0);

function missing(doc: Node, typed: Range[], after: Mapping, now: Node): { text: string; place: number }[] {
  const hasSwaps = after.maps.some((map) => map instanceof SwapMap);
  const gone: (Range & { isSure: boolean })[] = [];
  for (const { from, to } of typed) {
    const [start, end] = [after.map(from, 1), after.map(to, -1)];
    if (end > start && now.textBetween(start, end) === doc.textBetween(from, to)) continue;
    const isSure = end <= start && !hasSwaps;
    const last = gone.at(-1);
    // Each letter was a change of its own.
    if (last && from <= last.to) Object.assign(last, { to: Math.max(last.to, to), isSure: last.isSure && isSure });
    else gone.push({ from, to, isSure });
  }
  const textNow = gone.length > 0 ? now.textBetween(0, now.content.size, " ") : "";
  return gone.flatMap(({ from, to, isSure }) => {
    const text = doc.textBetween(from, to, " ");
    const isMissing = text.trim() && (isSure || !textNow.includes(text.trim()));
    return isMissing ? [{ text, place: after.map(from, -1) }] : [];
  });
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
  // The words may be somebody else's: undo must not take them.
  return change.setMeta("addToHistory", false);
}
