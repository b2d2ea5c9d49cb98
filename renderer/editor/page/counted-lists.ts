/**
 * Numbered lists that are counted through, as clauses are below their headings. Whoever divides a list, as by a heading,
 * or begins one with the next number means that; any other new list begins at 1.
 */
import { Extension } from "@tiptap/core";
import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { type EditorState, Plugin, PluginKey, type Transaction } from "@tiptap/pm/state";
import { Mapping } from "@tiptap/pm/transform";
import { Decoration, DecorationSet, type EditorView } from "@tiptap/pm/view";
import { isOwnChange } from "./own-changes";

/** With its first number, and the one that would follow its last. */
type Counted = { list: Node; position: number; first: number; next: number };

const COURT = Symbol("all paragraphs");

const isNumbered = (block: Node | null | undefined): block is Node => block?.type.name === "orderedList";

/** `isCourt`: a court's paper counts all its paragraphs through. */
function countedLists(doc: Node, isCourt = false): Counted[] {
  const found: Counted[] = [];
  const due = new Map<unknown, number>();
  doc.forEach((list, position) => {
    if (!isNumbered(list)) return;
    const { start } = list.attrs;
    const count = isCourt ? COURT : list.attrs.count;
    const first = (count && due.get(count)) || Number(start ?? 1);
    const next = first + list.childCount;
    if (count) due.set(count, next);
    found.push({ list, position, first, next });
  });
  return found;
}

export const firstNumberOf = (doc: Node, list: Node, isCourt: boolean): number =>
  countedLists(doc, isCourt).find((each) => each.list === list)?.first ?? Number(list.attrs.start ?? 1);

/** Where the list stood of which this one was the rest. */
function dividedFrom({ position }: Counted, changes: Mapping, before: Node): number | undefined {
  const FIRST_WORD = 3;
  const place = before.resolve(Math.min(changes.invert().map(position + FIRST_WORD), before.content.size));
  const isRest = isNumbered(place.node(1)) && place.index(1) > 0;
  return isRest ? changes.map(place.start(1) + FIRST_WORD - 1) : undefined;
}

function countThrough(transactions: readonly Transaction[], before: EditorState, { doc, tr }: EditorState) {
  if (!transactions.some(isOwnChange)) return null;
  const changes = new Mapping(transactions.flatMap(({ mapping }) => mapping.maps));
  const lists = countedLists(doc);
  const names = new Map(lists.map(({ list, position }) => [position, list.attrs.count]));
  lists.forEach((counted, index) => {
    const { position, first } = counted;
    if (names.get(position)) return;
    const above = lists.slice(0, index);
    const from = dividedFrom(counted, changes, before.doc);
    const holds = ({ position: start, list }: Counted) =>
      from !== undefined && start < from && from < start + list.nodeSize;
    const isDue = ({ next, list: { attrs } }: Counted, at: number) =>
      next === first && !(attrs.count && above.slice(at + 1).some(({ list }) => list.attrs.count === attrs.count));
    const head = above.find(holds) ?? (first > 1 ? above.findLast(isDue) : undefined);
    if (!head) return;
    let name = names.get(head.position);
    if (!name) {
      // Whoever does the same at this moment finds the same name.
      const taken = new Set(names.values());
      for (name = String(head.position); taken.has(name); ) name += "+";
      tr.setNodeAttribute(head.position, "count", name);
    }
    tr.setNodeAttribute(position, "count", name).setNodeAttribute(position, "start", 1);
    names.set(head.position, name).set(position, name);
  });
  return tr.docChanged ? tr : null;
}

function withNumbers(doc: Node): DecorationSet {
  const lists = countedLists(doc).filter(({ list, first }) => first !== Number(list.attrs.start ?? 1));
  const marks = lists.map(({ list, position, first }) =>
    Decoration.node(position, position + list.nodeSize, { start: String(first) }),
  );
  return DecorationSet.create(doc, marks);
}

const withCounts = ({ content, openStart, openEnd }: Slice, change: (list: Node) => Node["attrs"]): Slice => {
  const blocks = content.content.map((block) =>
    isNumbered(block) ? block.type.create(change(block), block.content) : block,
  );
  return new Slice(Fragment.from(blocks), openStart, openEnd);
};

/** Where a mail or another program takes it up, nobody knows of the list above. */
function withOwnNumbers(copied: Slice, { state: { doc, selection } }: EditorView, paper: string, isCourt: boolean) {
  const { from, to, $from } = selection;
  const lists = countedLists(doc, isCourt).filter(
    ({ list, position }) => position < to && position + list.nodeSize > from,
  );
  return withCounts(copied, ({ attrs }) => {
    const counted = lists.shift();
    if (!counted || !(attrs.count || isCourt)) return attrs;
    const skipped = counted.position < from ? $from.index(1) : 0;
    return { ...attrs, start: counted.first + skipped, count: `${paper} ${attrs.count ?? ""}` };
  });
}

/** Moved within its paper, a list is counted where it comes to stand. Other papers may call their counts the same. */
const withoutPaper = (pasted: Slice, paper: string): Slice =>
  withCounts(pasted, ({ attrs }) => {
    const name = String(attrs.count);
    return name.startsWith(`${paper} `) ? { ...attrs, start: 1, count: name.slice(paper.length + 1) || null } : attrs;
  });

const key = new PluginKey<DecorationSet>("countedLists");

export const CountedLists = Extension.create<{ isCourt: boolean }>({
  name: "countedLists",
  addOptions: () => ({ isCourt: false }),
  addProseMirrorPlugins() {
    const { isCourt } = this.options;
    const paper = crypto.randomUUID();
    const copying = {
      transformCopied: (copied: Slice, view: EditorView) => withOwnNumbers(copied, view, paper, isCourt),
      transformPasted: (pasted: Slice) => withoutPaper(pasted, paper),
    };
    if (isCourt) return [new Plugin({ props: copying })];
    return [
      new Plugin({
        key,
        state: {
          init: (_, { doc }) => withNumbers(doc),
          apply: ({ docChanged, doc }, marks) => (docChanged ? withNumbers(doc) : marks),
        },
        props: { ...copying, decorations: (state) => key.getState(state) },
        appendTransaction: countThrough,
      }),
    ];
  },
});
