/** Puts what the assistant changed in a paper into the draft that people are editing, as proposals to decide on. */
import type { Mark, Node } from "@tiptap/pm/model";
import type { Step } from "@tiptap/pm/transform";
import { Transform } from "@tiptap/pm/transform";
import { alignBlocks } from "./align-blocks";
import { differences } from "./difference";
import { paperSchema } from "./schema";

type Request = {
  /** What people see now. */
  current: Node;
  /** The version that the assistant began with, and what it made of it. */
  before: Node;
  after: Node;
  suggestionId: string;
};

export function suggestChanges({ current, before, after, suggestionId }: Request): { doc: Node; steps: Step[] } {
  const change = new Transform(current);
  /** Where each block of the assistant's first version stands now; what people have removed has no place. */
  const places = new Map<Node, { position: number; block: Node }>();
  let position = 0;
  for (const { before: old, after: now } of alignBlocks(before.children, current.children)) {
    if (old && now) places.set(old, { position, block: now });
    position += now?.nodeSize ?? 0;
  }
  let number = 0;
  const nextId = () => `${suggestionId}-${++number}`;
  const mapped = (place: number, side = 1) => change.mapping.map(place, side);

  let end = 0;
  /** Removed and added in one place, they are one proposal. */
  let open: string | undefined;
  for (const { before: old, after: wanted } of alignBlocks(before.children, after.children)) {
    const place = old && places.get(old);
    if (old && wanted?.eq(old)) {
      open = undefined;
    } else if (place && old && wanted && old.isTextblock && wanted.type === old.type) {
      suggestText(change, { ...place, position: mapped(place.position) }, old, wanted, nextId);
      open = undefined;
    } else {
      open ??= nextId();
      if (place) markRemoved(change, mapped(place.position), open);
      const at = place ? mapped(place.position) + place.block.nodeSize : mapped(end);
      if (wanted) change.insert(at, asProposal(wanted, open));
    }
    if (place) end = place.position + place.block.nodeSize;
  }
  return { doc: change.doc, steps: change.steps };
}

function markRemoved(change: Transform, position: number, id: string): void {
  const block = change.doc.nodeAt(position);
  if (!block) return;
  if (block.type.spec.attrs && "suggestion" in block.type.spec.attrs) {
    change.setNodeAttribute(position, "suggestion", "delete").setNodeAttribute(position, "suggestionId", id);
  } else change.addMark(position, position + block.nodeSize, removal(id));
}

/** The section's mark stays with the block that people have. */
function asProposal(block: Node, id: string): Node {
  if (!(block.type.spec.attrs && "suggestion" in block.type.spec.attrs)) {
    const marked = new Transform(paperSchema.topNodeType.create(null, block));
    return marked.addMark(0, block.nodeSize, addition(id)).doc.child(0);
  }
  return block.type.create({ ...block.attrs, section: null, suggestion: "insert", suggestionId: id }, block.content);
}

const addition = (suggestionId: string) => paperSchema.mark("suggestionInsert", { suggestionId });
const removal = (suggestionId: string) => paperSchema.mark("suggestionDelete", { suggestionId });

/** One letter or leaf of the text, with its look. */
type Piece = { text: string; size: number; node: Node };

/** Whole words: nobody wants to decide on single letters. */
function wordsOf(block: Node): Piece[] {
  const pieces: Piece[] = [];
  block.forEach((node) => {
    const words = node.text?.match(/\s+|[\p{L}\p{N}]+|[^\s\p{L}\p{N}]/gu) ?? [""];
    let at = 0;
    for (const text of words) {
      const size = text.length || 1;
      pieces.push({ text, size, node: node.isText ? node.cut(at, at + size) : node });
      at += size;
    }
  });
  return pieces;
}

const isSuggestion = ({ type }: Mark) => type.name === "suggestionInsert" || type.name === "suggestionDelete";
const lookOf = ({ text, node }: Piece) =>
  `${node.type.name} ${node.marks.flatMap((mark) => (isSuggestion(mark) ? [] : mark.type.name))} ${text}`;

function suggestText(
  change: Transform,
  { position, block }: { position: number; block: Node },
  before: Node,
  after: Node,
  nextId: () => string,
): void {
  const [old, now, wanted] = [before, block, after].map(wordsOf) as [Piece[], Piece[], Piece[]];
  const since = differences(old.map(lookOf), now.map(lookOf));
  const startOf = (index: number) => now.slice(0, index).reduce((sum, { size }) => sum + size, position + 1);
  for (const { from, to, start, end } of joinNear(differences(old.map(lookOf), wanted.map(lookOf)), old).reverse()) {
    const id = nextId();
    const [first, last] = [placeNow(since, from, false), placeNow(since, to, true)];
    const added = wanted.slice(start, end).map(({ node }) => node.mark(addition(id).addToSet(node.marks)));
    if (added.length > 0) change.insert(startOf(last), added);
    if (to > from && last > first) change.addMark(startOf(first), startOf(last), removal(id));
  }
}

/** Changes that only a blank parts read as one. */
function joinNear(hunks: ReturnType<typeof differences>, old: Piece[]) {
  const joined: typeof hunks = [];
  for (const hunk of hunks) {
    const last = joined.at(-1);
    const between = last && old.slice(last.to, hunk.from);
    if (last && between?.every(({ text }) => text.trim() === "")) Object.assign(last, { to: hunk.to, end: hunk.end });
    else joined.push({ ...hunk });
  }
  return joined;
}

/** Where a place in the old words lies among the present ones. */
function placeNow(hunks: ReturnType<typeof differences>, place: number, isEnd: boolean): number {
  let shift = 0;
  for (const { from, to, start, end } of hunks) {
    if (isEnd ? place <= from : place < from || (place === from && from < to)) break;
    if (place < to) return isEnd ? end : start;
    shift = end - to;
  }
  return place + shift;
}
