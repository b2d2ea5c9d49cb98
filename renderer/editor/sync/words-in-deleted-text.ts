/**
 * Somebody may remove a passage while another writes in it and has not sent it yet. What is swallowed that way is put back
 * where it was.
 */
import type { Transaction } from "@tiptap/pm/state";
import { insertPoint, ReplaceStep, type Step } from "@tiptap/pm/transform";
import { differences } from "../../../shared/editor/difference";
import { isSameValue } from "../../../shared/editor/merge";
import { RecordStep } from "../../../shared/editor/record-step";

type Range = { from: number; to: number };

/** `received` is how an editor takes in the steps of others: it takes back its own unsent ones and does them again. */
export function swallowedWords(received: Transaction, unsent: readonly Step[]) {
  return [...swallowedText(received, unsent), ...swallowedValues(received, unsent)];
}

function swallowedText({ before, doc, mapping }: Transaction, unsent: readonly Step[]) {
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

/** What was typed into a caption or a form that has gone as a whole. */
function swallowedValues({ mapping }: Transaction, unsent: readonly Step[]) {
  let typed: { position: number; attribute: string; change: RecordStep["change"] }[] = [];
  for (const step of unsent) {
    if (step instanceof RecordStep) {
      const { position, attribute, change } = step;
      const isSame = (each: (typeof typed)[number]) =>
        each.position === position && each.attribute === attribute && isSameValue(each.change.path, change.path);
      const earlier = typed.find(isSame);
      if (earlier) earlier.change = { ...earlier.change, after: change.after };
      else typed.push({ position, attribute, change });
      continue;
    }
    // Whoever removes a block takes back what they have typed into it.
    typed = typed.flatMap((each) => {
      const { pos, deletedAfter } = step.getMap().mapResult(each.position, 1);
      return deletedAfter ? [] : [{ ...each, position: pos }];
    });
  }
  return typed.flatMap(({ position, change }) => {
    const text = newWords(change.before, change.after);
    return text && mapping.mapResult(position, 1).deletedAfter ? [{ text, place: mapping.map(position, -1) }] : [];
  });
}

const wordsIn = (value: unknown): string[] =>
  typeof value === "string"
    ? value.split(/\s+/).filter(Boolean)
    : typeof value === "object" && value !== null
      ? Object.values(value).flatMap(wordsIn)
      : [];

function newWords(before: unknown, after: unknown): string {
  const words = wordsIn(after);
  return differences(wordsIn(before), words)
    .flatMap(({ start, end }) => words.slice(start, end))
    .join(" ");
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
  // Each editor has a schema of its own, and takes no words of another's.
  const { schema } = change.doc.type;
  for (const { text, place } of words) {
    const at = change.mapping.map(place);
    const node = schema.text(text);
    if (change.doc.resolve(at).parent.inlineContent) change.insert(at, node);
    else {
      const paragraph = schema.node("paragraph", null, node);
      change.insert(insertPoint(change.doc, at, paragraph.type) ?? change.doc.content.size, paragraph);
    }
  }
  return change;
}
