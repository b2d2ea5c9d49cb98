/** Puts what the assistant changed in a paper into the draft that people are editing, as proposals to decide on. */
import { Fragment, type Mark, type Node } from "@tiptap/pm/model";
import { Transform } from "@tiptap/pm/transform";
import { isSameShape, pairBlocks } from "./align-blocks";
import { mergeChange } from "./merge";
import { paperSchema } from "./schema";
import { addition, suggestText } from "./suggest-text";
import { isSuggestionMark } from "./text-marks";

type Request = {
  /** What people see now. */
  current: Node;
  /** The version that the assistant began with, and what it made of it. */
  before: Node;
  after: Node;
  suggestionId: string;
  /** Whose changes they are, where they are not the assistant's. */
  author?: string | undefined;
};

export function suggestChanges({ current, before, after, suggestionId, author }: Request): Transform {
  const change = new Transform(current);
  let number = 0;
  const nextId = () => `${suggestionId}-${++number}`;
  const [now, old, wanted] = [current, before, after].map((doc) => doc.children.map(unnumbered)) as [
    Node[],
    Node[],
    Node[],
  ];
  suggestBlocks({ change, nextId }, 0, now, old, wanted);
  if (author) sign(change, suggestionId, author);
  return change;
}

function sign(change: Transform, suggestionId: string, author: string): void {
  change.doc.descendants((node, from) => {
    const mark = node.marks.find(isSuggestionMark);
    if (!mark?.attrs.suggestionId?.startsWith(`${suggestionId}-`)) return;
    change.addMark(from, from + node.nodeSize, mark.type.create({ ...mark.attrs, author }));
  });
}

/** Whether somebody still has to decide on something in the draft. */
export function hasSuggestions(doc: Node): boolean {
  let isFound = false;
  doc.descendants((node) => {
    isFound ||= Boolean(node.attrs.suggestion) || node.marks.some(isSuggestionMark);
    return !isFound;
  });
  return isFound;
}

/** Sections are counted through: a new one in front renames all others, which changes nothing in them. */
function unnumbered(block: Node): Node {
  if (!block.attrs.section) return block;
  const { id: _id, ...settings } = block.attrs.section;
  const section = Object.keys(settings).length > 0 ? settings : null;
  return block.type.create({ ...block.attrs, section }, block.content, block.marks);
}

type Blocks = readonly Node[];
type Work = { change: Transform; nextId: () => string };

/** `start`: where the first of the present blocks stood before any change. */
function suggestBlocks(work: Work, start: number, now: Blocks, before: Blocks, after: Blocks): void {
  const { change, nextId } = work;
  /** Where each block of the assistant's first version stands now; what people have removed has no place. */
  const places = new Map<Node, { position: number; block: Node }>();
  let position = start;
  for (const { before: old, after: present } of pairBlocks(before, now)) {
    if (old && present) places.set(old, { position, block: present });
    position += present?.nodeSize ?? 0;
  }
  const mapped = (place: number) => change.mapping.map(place);

  let end = start;
  /** Removed and added in one place, they are one proposal. */
  let open: string | undefined;
  for (const { before: old, after: wanted } of pairBlocks(before, after)) {
    const place = old && places.get(old);
    /** Only what is in it has changed. */
    const kept = place && old && wanted?.sameMarkup(old) && place.block.type === old.type ? wanted : undefined;
    if (old && wanted?.eq(old)) {
      open = undefined;
    } else if (place && old && kept?.isTextblock) {
      const isProposal = place.block.attrs.suggestion === "insert";
      const at = { ...place, position: mapped(place.position) };
      suggestText(change, at, old, kept, isProposal ? () => undefined : nextId);
      open = undefined;
    } else if (place && old && kept && !old.isAtom && isSameShape(place.block, old, kept)) {
      suggestBlocks(work, place.position + 1, place.block.children, old.children, kept.children);
      open = undefined;
    } else {
      open ??= nextId();
      const at = place ? mapped(place.position) + place.block.nodeSize : mapped(end);
      if (wanted) {
        const block = place && old ? withOwnWords(place.block, old, wanted) : wanted;
        // A section keeps its settings with its first block, unless it gets other ones.
        const opens = Boolean(old?.attrs.section || wanted.attrs.section);
        change.insert(at, asProposal(block, open, opens ? { ...wanted.attrs.section, id: open } : null));
      }
      // A paragraph that only gets another form has everybody's words in its new form, too.
      const isCopied = old?.isTextblock && wanted?.type === old.type && place?.block.type === old.type;
      if (place && old) markRemoved(change, mapped(place.position), isCopied ? place.block : old, open);
    }
    if (place) end = place.position + place.block.nodeSize;
  }
}

/** What the assistant wants of a block, with what people have changed in it meanwhile. */
function withOwnWords(now: Node, old: Node, wanted: Node): Node {
  if (now.type !== old.type || wanted.type !== old.type) return wanted;
  if (wanted.isAtom) return wanted.type.create(mergeChange(old.attrs, wanted.attrs, now.attrs) as Node["attrs"]);
  if (!wanted.isTextblock) return wanted;
  const text = new Transform(paperSchema.topNodeType.create(null, now));
  suggestText(text, { position: 0, block: now }, old, wanted, () => undefined);
  return wanted.type.create(wanted.attrs, text.doc.firstChild?.content);
}

const takesSuggestion = ({ type }: Node) => type.spec.attrs !== undefined && "suggestion" in type.spec.attrs;

function markRemoved(change: Transform, position: number, old: Node, id: string): void {
  const block = change.doc.nodeAt(position);
  if (!block) return;
  if (block.attrs.suggestion === "insert") {
    // The assistant takes back what it had proposed itself, unless somebody has written in it.
    if (block.textContent === old.textContent) change.delete(position, position + block.nodeSize);
    return;
  }
  if (takesSuggestion(block)) {
    change.setNodeAttribute(position, "suggestion", "delete").setNodeAttribute(position, "suggestionId", id);
  }
  markWords(change, position, block, old, id);
}

/** Word by word, so that what people write into a removed block, now or later, outlives the removal. */
function markWords(change: Transform, position: number, block: Node, old: Node, id: string): void {
  if (block.isTextblock) {
    suggestText(change, { position, block }, old, old.copy(), () => id);
    return;
  }
  let at = position + 1;
  for (const { before, after } of pairBlocks(old.children, block.children)) {
    if (before && after && before.type === after.type) markWords(change, at, after, before, id);
    at += after?.nodeSize ?? 0;
  }
}

function asProposal(block: Node, id: string, section: object | null): Node {
  const { attrs, content } = withMark(block, addition(id));
  const proposed = takesSuggestion(block) ? { ...attrs, section, suggestion: "insert", suggestionId: id } : attrs;
  return block.type.create(proposed, content);
}

/** Word by word, so that what people write into a proposed block is told from it. */
function withMark(node: Node, mark: Mark): Node {
  if (node.isInline) return node.mark(mark.addToSet(node.marks));
  return node.copy(Fragment.from(node.children.map((child) => withMark(child, mark))));
}
