/**
 * Numbered lists that go on with the count of the one above them. Whoever divides a list, as by a heading, or types the
 * next number himself means that; a new list begins at 1.
 */
import { Extension } from "@tiptap/core";
import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { type EditorState, Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { Mapping } from "@tiptap/pm/transform";
import { Decoration, DecorationSet, type EditorView } from "@tiptap/pm/view";
import { isOwnChange } from "./own-changes";

/** `due`: the number after the last one above. */
type Counted = { list: Node; position: number; first: number; due: number };

const isNumbered = (block: Node | null | undefined): block is Node => block?.type.name === "orderedList";

/**
 * Walks the top-level blocks in order and carries the count along; other blocks between the lists
 * don't reset it. A list of three items from 1 makes 4 due. If the next list continues with two
 * items, its `first` is 4 and 6 is due after it.
 */
function countedLists(doc: Node): Counted[] {
  const found: Counted[] = [];
  let due = 1;
  doc.forEach((list, position) => {
    if (!isNumbered(list)) return;
    // A continuing list ignores its own `start`, so its number follows when items are added above.
    const first = list.attrs.continues ? due : Number(list.attrs.start ?? 1);
    found.push({ list, position, first, due });
    due = first + list.childCount;
  });
  return found;
}

/**
 * Lists are compared by identity, so `list` must be a node of this very `doc`. A nested list is
 * not among those counted and falls back to its own `start`.
 */
export const firstNumberOf = (doc: Node, list: Node): number =>
  countedLists(doc).find((each) => each.list === list)?.first ?? Number(list.attrs.start ?? 1);

/** Whether the list was the rest of one that still stands above it. */
function isDivided({ position }: Counted, changes: Mapping, before: Node, after: Node): boolean {
  // Steps from before a list into the text of its first item: past the opening of the list, the
  // item and its paragraph.
  const FIRST_WORD = 3;
  // Finds where the list's first words stood before the change. The cap keeps `resolve` from
  // throwing on a position past the end of the old document.
  const place = before.resolve(Math.min(changes.invert().map(position + FIRST_WORD), before.content.size));
  // Words that already opened their list, or stood in none, were not split off from anything.
  if (!isNumbered(place.node(1)) || place.index(1) === 0) return false;
  // Now the other way: follows the first words of the old list into the new document. They must
  // still stand in a numbered list above this one.
  const head = after.resolve(changes.map(place.start(1) + FIRST_WORD - 1));
  return isNumbered(head.node(1)) && head.before(1) < position;
}

/**
 * Marks lists as continuing after an own change. Null means that there is nothing to append.
 */
function countOn(transactions: readonly Transaction[], before: EditorState, { doc, tr }: EditorState) {
  if (!transactions.some(isOwnChange)) return null;
  // Joins the steps of all transactions in order, so positions can be mapped between `before` and
  // the new document.
  const changes = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps));
  for (const counted of countedLists(doc)) {
    const { list, position, first, due } = counted;
    if (list.attrs.continues || due === 1) continue;
    // A list is marked if it starts with exactly the number due, such as a typed 4 after three
    // items, or if it was split off from the one above.
    if (first !== due && !isDivided(counted, changes, before.doc, doc)) continue;
    // Changing attributes leaves node sizes alone, so the positions counted before the loop stay
    // valid.
    tr.setNodeAttribute(position, "start", 1).setNodeAttribute(position, "continues", true);
  }
  return tr.docChanged ? tr : null;
}

/**
 * Shows the counted number as a decoration only; the `start` stored in the document stays as it
 * is.
 */
function withNumbers(doc: Node): DecorationSet {
  const lists = countedLists(doc).filter(({ list }) => list.attrs.continues);
  const marks = lists.map(({ list, position, first }) =>
    Decoration.node(position, position + list.nodeSize, { start: String(first) }),
  );
  return DecorationSet.create(doc, marks);
}

/** Where a mail or another program takes it up, nobody knows of the list above. */
function withOwnNumbers(copied: Slice, { state: { doc, selection } }: EditorView): Slice {
  const { from, to, $from } = selection;
  // The lists that the selection touches, in document order, to be paired with the numbered blocks
  // of the slice.
  const lists = countedLists(doc).filter(({ list, position }) => position < to && position + list.nodeSize > from);
  const blocks = copied.content.content.map((block) => {
    // Takes a list off for every numbered block, continuing or not, or the later pairs would
    // shift.
    const counted = isNumbered(block) ? lists.shift() : undefined;
    if (!counted || !block.attrs.continues) return block;
    // Items above the selection aren't copied. If a list counts from 4 and the selection starts in
    // its third item, two are skipped and the copy starts at 6.
    const skipped = counted.position < from ? $from.index(1) : 0;
    return block.type.create({ ...block.attrs, start: counted.first + skipped }, block.content);
  });
  return new Slice(Fragment.from(blocks), copied.openStart, copied.openEnd);
}

const key = new PluginKey<DecorationSet>("continuedLists");

export const ContinuedLists = Extension.create({
  name: "continuedLists",
  addProseMirrorPlugins: () => [
    new Plugin({
      key,
      state: {
        init: (_, { doc }) => withNumbers(doc),
        apply: ({ docChanged, doc }, marks) => (docChanged ? withNumbers(doc) : marks),
      },
      props: { decorations: (state) => key.getState(state), transformCopied: withOwnNumbers },
      appendTransaction: countOn,
    }),
  ],
});
