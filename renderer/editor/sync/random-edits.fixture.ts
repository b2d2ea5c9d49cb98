/** What somebody may do in a paper, by chance. */
import type { Node } from "@tiptap/pm/model";
import { sinkListItem, splitListItem } from "@tiptap/pm/schema-list";
import { type EditorState, TextSelection, type Transaction } from "@tiptap/pm/state";
import { recordStep } from "../../../shared/editor/record-step";
import { SwapStep } from "../../../shared/editor/swap-step";
import { acceptSuggestion, rejectSuggestion } from "../suggestions/decide";
import { findSuggestions } from "../suggestions/find";
import { keepOwn } from "../suggestions/own-words";

/**
 * The same seed gives the same row of numbers, so a run can be repeated. Every call of below,
 * chance or pick uses up one number: a call added anywhere changes all that follows it.
 */
export function randomFrom(seed: number) {
  let state = seed * 2654435761;
  const next = () => {
    state = (state + 0x6d2b79f5) | 0;
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state);
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed;
    // The shift by zero makes the number unsigned, and the division by 2 to the 32nd keeps it
    // below 1. So below(end) can't reach end, and pick stays within its list, which must not be
    // empty.
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296;
  };
  const below = (end: number) => Math.floor(next() * end);
  return {
    below,
    chance: (share: number) => next() < share,
    pick: <T>(items: readonly T[]) => items[below(items.length)] as T,
  };
}
export type Random = ReturnType<typeof randomFrom>;

export type Pen = { state: () => EditorState; dispatch: (transaction: Transaction) => void };

/** Nobody types into another's word here, so that each can be looked for. */
function textPlaces(doc: Node): number[] {
  const places: number[] = [];
  doc.descendants((node, position) => {
    // The bracket in front stands for the start of the block, so that index 0 is the place before
    // the first letter. In "One ᐸxᐳ" the places after "One", after the space and after the closing
    // bracket count, and the start does too.
    const text = node.isTextblock ? `ᐳ${node.textContent}` : "";
    for (let at = 0; at < text.length; at++) {
      const isInOther = text.lastIndexOf("ᐸ", at) >= text.lastIndexOf("ᐳ", at);
      // Half a word is no word of its own.
      if (!isInOther && !/^\w\w/.test(text.slice(at, at + 2))) places.push(position + 1 + at);
    }
  });
  return places;
}

/** The word is typed once, whatever else happens. */
export function write(pen: Pen, random: Random, word: string): void {
  const { doc, tr } = pen.state();
  const captionAt = placeOf(doc, "courtCaption");
  const kind = random.below(20);
  // Without a caption these kinds go on below and split the paragraph instead.
  if (kind < 4 && captionAt !== undefined) {
    const { data } = doc.nodeAt(captionAt)?.attrs ?? {};
    const [first, ...others] = data.first.names;
    const names = random.chance(0.5) ? [first, ...others, word] : [`${first}${word}`, ...others];
    const step = recordStep(captionAt, data, { ...data, first: { ...data.first, names } });
    if (step) pen.dispatch(tr.step(step));
    return;
  }
  const place = random.pick(textPlaces(doc));
  // Letter by letter makes a step of each, so that a colleague's steps can fall in the middle of a
  // word.
  const letters = random.chance(0.5) ? [...word] : [word];
  let end = place;
  for (const letter of letters) {
    // The state is read anew for each letter, since every dispatch replaces it.
    pen.dispatch(keepOwn(pen.state().tr.insertText(letter, end), end, letter));
    end += letter.length;
  }
  const { tr: next } = pen.state();
  next.setSelection(TextSelection.create(next.doc, place));
  // The caret stands before the word, so a split carries the word into the new paragraph. The list
  // commands below do nothing outside a list.
  pen.dispatch(kind < 7 ? next.split(place) : next);
  if (kind > 16) sinkListItem(pen.state().schema.nodes.listItem as never)(pen.state(), pen.dispatch);
  else if (kind > 13) splitListItem(pen.state().schema.nodes.listItem as never)(pen.state(), pen.dispatch);
}

function placeOf(doc: Node, type: string): number | undefined {
  let found: number | undefined;
  doc.forEach((block, position) => {
    if (block.type.name === type) found = position;
  });
  return found;
}

export function moveSomething(pen: Pen, random: Random): void {
  const { doc, tr } = pen.state();
  // The last block is left out because the chosen one changes places with its successor; the paper
  // needs two blocks at least. With sizes 5, 7 and 4 and index 1, the step gets 5, 12 and 16.
  const index = random.below(doc.childCount - 1);
  const from = doc.children.slice(0, index).reduce((sum, block) => sum + block.nodeSize, 0);
  const middle = from + doc.child(index).nodeSize;
  pen.dispatch(tr.step(new SwapStep(from, middle, middle + doc.child(index + 1).nodeSize)));
}

export function removeCaption(pen: Pen): void {
  const { doc, tr } = pen.state();
  const place = placeOf(doc, "courtCaption");
  if (place !== undefined) pen.dispatch(tr.delete(place, place + 1));
}

export function decideOnSomething(pen: Pen, random: Random): void {
  const proposals = findSuggestions(pen.state().doc);
  if (proposals.length === 0) return;
  const { suggestionId } = random.pick(proposals);
  (random.chance(0.5) ? acceptSuggestion : rejectSuggestion)(editorOf(pen), suggestionId);
}

/** As much of an editor as decisions need. */
export const editorOf = ({ state, dispatch }: Pen) =>
  ({ isEditable: true, state: state(), view: { dispatch } }) as unknown as Parameters<typeof acceptSuggestion>[0];
