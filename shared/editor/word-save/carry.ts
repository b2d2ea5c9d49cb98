/**
 * Carries what was edited here into a Word file that somebody has changed since it was built. What they changed stays:
 * the editor may not even show it.
 */
import { Fragment, type Node } from "@tiptap/pm/model";
import type { EditorNode } from "../to-sections";
import { matchLetters } from "./match";
import { pairInPlace } from "./pairs";
import { keyOf, type Marks, markedText, type Text } from "./words";

/** `before` became `after` here, and `theirs` in Word. */
export function carryEdits(before: readonly Node[], after: readonly Node[], theirs: readonly Node[]): Node[] {
  // Finds each old block's index in their version. An old block without an entry is gone from it,
  // or was changed too much to be paired.
  const places = placesOf(before, theirs);
  // One slot for each of their blocks, which stands first in it; what was added here behind that
  // block follows in the same slot. A block that only Word has is never visited below, and so it
  // stays where it is.
  const result: (Node[] | undefined)[] = theirs.map((block) => [block]);
  /** Before any of theirs. */
  const first: Node[] = [];
  // Index of their block behind which a new one goes. An old block that is missing in Word leaves
  // it as it was, so what follows lands behind the nearest earlier block that is still there.
  let last = -1;
  for (const { before: old, after: now } of pairInPlace(before, after)) {
    const place = old && places.get(old);
    const their = place === undefined ? undefined : theirs[place];
    if (place !== undefined) last = place;
    const target = last === -1 ? first : (result[last] ?? []);
    if (last !== -1) result[last] = target;
    // Untouched here, so Word's version stands, even where Word has deleted the block.
    if (old && now?.eq(old)) continue;
    if (old && their && now) target.splice(target.indexOf(their), 1, carryInto(old, now, their));
    else if (now) target.push(now);
    // Whoever rewrote it in Word meant it to stay.
    else if (old && their?.textContent === old.textContent) target.splice(target.indexOf(their), 1);
  }
  return [...first, ...result.flatMap((blocks) => blocks ?? [])];
}

/** Where each block stands in their version. How it looks there tells nothing. */
function placesOf(before: readonly Node[], theirs: readonly Node[]): Map<Node, number> {
  // The copies keep the order and number of the blocks, so an index among them is also the index
  // in the real arrays. The map is keyed by the real old node, which carryEdits looks up by
  // identity.
  const [old, now] = [before, theirs].map((blocks) => blocks.map(withoutLook)) as [Node[], Node[]];
  const places = new Map<Node, number>();
  for (const pair of pairInPlace(old, now)) {
    if (pair.before && pair.after) places.set(before[old.indexOf(pair.before)] as Node, now.indexOf(pair.after));
  }
  return places;
}

/**
 * Headings become paragraphs and containers lose their attributes, so a line that was only made a
 * heading in Word still finds its partner. Atoms keep their attributes, since they have no text to
 * be known by.
 */
function withoutLook(node: Node): Node {
  if (node.isText) return node.mark([]);
  if (node.isAtom) return node;
  const content = Fragment.from(node.children.map(withoutLook));
  return node.isTextblock
    ? (node.type.schema.nodes.paragraph?.create(null, content) ?? node)
    : node.type.create(null, content);
}

/**
 * Merges one block that was changed here with its counterpart in Word. Where the three aren't
 * alike in kind, there is nothing to merge by, and the block as it is here replaces theirs whole.
 */
function carryInto(before: Node, after: Node, theirs: Node): Node {
  if (after.isAtom || [before, theirs].some(({ isTextblock }) => isTextblock !== after.isTextblock)) return after;
  if (!after.isTextblock) {
    if (before.type !== after.type) return after;
    // Cells of a row belong together by column, even when their text has nothing in common. If a
    // column was added or removed on either side, they are paired by content like other blocks.
    const isRow = after.firstChild?.type.spec.tableRole?.endsWith("cell");
    const isSameShape = [before, theirs].every(({ childCount }) => childCount === after.childCount);
    const content =
      isRow && isSameShape
        ? after.children.map((cell, column) => carryInto(before.child(column), cell, theirs.child(column)))
        : carryEdits(before.children, after.children, theirs.children);
    // Their attributes stay; only the content is merged.
    return theirs.copy(Fragment.from(content));
  }
  // Made a heading here, or one of another level, it has that form; else the one that it has in Word.
  const isOtherForm = before.type !== after.type || before.attrs.level !== after.attrs.level;
  const form = isOtherForm ? after : theirs;
  const { textAlign } = after.attrs;
  // The alignment counts only if it was changed here: left to centre here gives centre, whatever
  // Word has, while an untouched one leaves the form's own.
  const attrs = textAlign === before.attrs.textAlign ? form.attrs : { ...form.attrs, textAlign };
  const [old, now, their] = [before, after, theirs].map((node) => markedText(node.toJSON() as EditorNode)) as [
    Text,
    Text,
    Text,
  ];
  return form.type.create(attrs, inline(theirs, carryWords(old, now, their)));
}

type Letter = { text: string; marks: Marks };

/**
 * Merges by letters. With "AB" before, "AXB" here and "ABC" in Word, X is kept behind A and C is
 * new in Word, which gives "AXBC". A letter of the old text that was deleted on either side is
 * left out.
 */
function carryWords(before: Text, after: Text, theirs: Text): Letter[] {
  const own = matchLetters(before.text, after.text);
  const heirs = new Map([...own].flatMap((place, at) => (place >= 0 ? [[place, at]] : [])) as [number, number][]);
  const origins = matchLetters(before.text, theirs.text);
  const found = new Map([...origins].flatMap((place, at) => (place >= 0 ? [[place, at]] : [])) as [number, number][]);
  /** What was written here, by the place in their text behind which it stands. */
  const added = new Map<number, Letter[]>();
  let last = -1;
  [...own].forEach((place, at) => {
    if (place >= 0) {
      last = found.get(place) ?? last;
      return;
    }
    // New words take the typeface of their letter before them, or of their first letter at the
    // very start; bold, links and other marks come from the editor.
    const look = (theirs.marks[Math.max(0, last)] ?? []).filter(({ type }) => type === "textLook");
    const marks = [...(after.marks[at] ?? []).filter(({ type }) => type !== "textLook"), ...look];
    added.set(last, [...(added.get(last) ?? []), { text: after.text.charAt(at), marks }]);
  });
  const letters = [...(added.get(-1) ?? [])];
  theirs.text.split("").forEach((text, at) => {
    const place = origins[at] ?? -1;
    const heir = heirs.get(place);
    const marks = theirs.marks[at] ?? [];
    if (place < 0) letters.push({ text, marks });
    else if (heir !== undefined) {
      letters.push({ text, marks: changedMarks(before.marks[place] ?? [], after.marks[heir] ?? [], marks) });
    }
    letters.push(...(added.get(at) ?? []));
  });
  return letters;
}

/**
 * Applies only the difference made here, by type of mark: bold before, italic here, bold and
 * underlined in Word gives underlined and italic.
 */
function changedMarks(before: Marks, after: Marks, theirs: Marks): Marks {
  if (keyOf(before) === keyOf(after)) return theirs;
  const has = (marks: Marks, type: string) => marks.some((mark) => mark.type === type);
  const kept = theirs.filter(({ type }) => !has(before, type) || has(after, type));
  return [...kept, ...after.filter(({ type }) => !has(before, type) && !has(theirs, type))];
}

/**
 * A text node is begun only with a letter in hand, so none is empty, which ProseMirror would
 * refuse.
 */
function inline({ type: { schema } }: Node, letters: readonly Letter[]): Node[] {
  const nodes: EditorNode[] = [];
  for (const { text, marks } of letters) {
    const last = nodes.at(-1);
    if (text === "\n") nodes.push({ type: "hardBreak" });
    else if (last?.text !== undefined && keyOf(last.marks ?? []) === keyOf(marks)) last.text += text;
    else nodes.push({ type: "text", text, marks: [...marks] });
  }
  return nodes.map((node) => schema.nodeFromJSON(node));
}
