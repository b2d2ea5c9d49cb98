/** Puts what the assistant changed in a paper into the draft that people are editing, as proposals to decide on. */
import { Fragment, type Mark, type Node } from "@tiptap/pm/model";
import { Transform } from "@tiptap/pm/transform";
import { isSameShape, pairBlocks } from "./align-blocks";
import { isSameValue, mergeChange } from "./merge";
import { decided, findPlaces, type Place } from "./open-proposals";
import { trimCaption } from "./records";
import { replaceBlock } from "./replace-document";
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
  const began = withCountsOf(current, before);
  // People may have changed all lists of a count that the version calls otherwise.
  const texts = [current, began, withCountsOf(began, after)];
  const [now, old, wanted] = texts.map((doc) => doc.children.map(comparable)) as [Node[], Node[], Node[]];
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

/** Whether a draft says what a version does as soon as all that is proposed in it is accepted. */
export function saysOnceAccepted(draft: Node, version: Node): boolean {
  const blocks = decided(draft, "accepted")?.children ?? [];
  const { children } = withCountsOf(draft, version);
  return (
    !hasWordsInRemoved(draft) &&
    blocks.length === children.length &&
    blocks.every((block, index) => comparable(block).eq(comparable(children[index] as Node)))
  );
}

/** What lists call their common count says nothing: those of a version get the names that they have in the draft. */
function withCountsOf(draft: Node, version: Node): Node {
  const names = new Map<string, string>();
  const isFree = (name: string) => ![...names.values()].includes(name);
  for (const { before, after } of pairBlocks(countedIn(draft), countedIn(version))) {
    if (before && after && !names.has(after.attrs.count) && isFree(before.attrs.count)) {
      names.set(after.attrs.count, before.attrs.count);
    }
  }
  const renamed = version.children.map((block) => {
    const { count } = block.attrs;
    if (!count) return block;
    // The version may call another count what the draft calls this one.
    let name = names.get(count) ?? count;
    while (!names.has(count) && !isFree(name)) name += "+";
    names.set(count, name);
    return block.type.create({ ...block.attrs, count: name }, block.content, block.marks);
  });
  return version.copy(Fragment.from(renamed));
}

const countedIn = ({ children }: Node) => children.filter(({ attrs }) => attrs.count);

/** What people write into a removed block outlives the removal. */
const hasWordsInRemoved = (node: Node, isRemoved = false): boolean =>
  node.isText
    ? isRemoved && !node.marks.some(isSuggestionMark)
    : node.children.some((child) => hasWordsInRemoved(child, isRemoved || node.attrs.suggestion === "delete"));

/**
 * The same block by whatever way it came here. Sections are counted through: a new one in front renames all others,
 * which changes nothing in them; and captions are saved without their blank cells.
 */
function comparable(block: Node): Node {
  const { section, data } = block.attrs;
  const attrs = { ...block.attrs };
  if (section) {
    const { id: _id, ...settings } = section;
    attrs.section = Object.keys(settings).length > 0 ? settings : null;
  }
  if (block.type.name === "courtCaption" && data) attrs.data = trimCaption(data);
  return block.type.create(attrs, block.content, block.marks);
}

type Blocks = readonly Node[];
type Work = { change: Transform; nextId: () => string };

/** `start`: where the first of the present blocks stood before any change. */
function suggestBlocks(work: Work, start: number, now: Blocks, before: Blocks, after: Blocks): void {
  const { change, nextId } = work;
  const places = findPlaces(before, now, start);
  const mapped = (place: number) => change.mapping.map(place);

  let end = start;
  /** Removed and added in one place, they are one proposal. */
  let open: string | undefined;
  for (const { before: earlier, after: wanted } of pairBlocks(before, after)) {
    const found = earlier && places.get(earlier);
    const keepsNumbers = earlier && wanted && isFirstOfCount(earlier, before) && isFirstOfCount(wanted, after);
    const old = keepsNumbers ? countedLike(earlier, wanted) : earlier;
    if (found && old !== earlier && found.block.type === old?.type) {
      change.setNodeAttribute(mapped(found.position), "count", wanted?.attrs.count);
    }
    const place = found && old && !wanted?.eq(old) ? withoutOutdated(change, found, start, now) : found;
    const isProposed = place?.block.attrs.suggestion === "insert";
    /** Only what is in it has changed. */
    const kept = place && old && wanted?.sameMarkup(old) && place.block.type === old.type ? wanted : undefined;
    if (old && wanted?.eq(old)) {
      open = undefined;
    } else if (place && old && kept?.isTextblock) {
      const at = { ...place, position: mapped(place.position) };
      suggestText(change, at, old, kept, isProposed ? () => undefined : nextId);
      open = undefined;
    } else if (place && old && kept && !old.isAtom && isSameShape(place.block, old, kept)) {
      suggestBlocks(work, place.position + 1, place.block.children, old.children, kept.children);
      open = undefined;
    } else if (place && old && wanted && isProposed) {
      changeProposed(change, place, withOwnWords(place.shown, old, wanted), start, now);
      open = undefined;
    } else {
      open ??= nextId();
      const at = place ? mapped(place.position) + place.block.nodeSize : mapped(end);
      if (wanted) {
        const block = place && old ? withOwnWords(place.shown, old, wanted) : wanted;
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

/** Its own numbers stay, whichever lists go on with its count. */
const isFirstOfCount = (list: Node, blocks: Blocks): boolean =>
  !list.attrs.count || blocks.find(({ attrs }) => attrs.count === list.attrs.count) === list;

/** Nobody has to decide on which lists go on with another one: whoever turns a new one down loses nothing by it. */
const countedLike = (old: Node, wanted: Node): Node =>
  wanted.type === old.type && wanted.attrs.count !== old.attrs.count
    ? old.type.create({ ...old.attrs, count: wanted.attrs.count }, old.content, old.marks)
    : old;

type Part = Pick<Place, "position" | "block">;

/** The present blocks of one proposal, where they stand after the changes so far. */
function partsOf(change: Transform, id: string, start: number, now: Blocks): Part[] {
  let position = start;
  return now.flatMap((block) => {
    const { pos, deletedAfter } = change.mapping.mapResult(position);
    position += block.nodeSize;
    const present = deletedAfter ? undefined : change.doc.nodeAt(pos);
    return present?.attrs.suggestionId === id ? [{ position: pos, block: present }] : [];
  });
}

/** Whoever changes a passage anew without knowing what is proposed for it proposes something else instead. */
function withoutOutdated(change: Transform, place: Place, start: number, now: Blocks): Place {
  const { suggestion, suggestionId } = place.block.attrs;
  if (suggestion !== "delete") return place;
  for (const part of partsOf(change, suggestionId, start, now).reverse()) takeBack(change, part);
  const block = change.doc.nodeAt(change.mapping.map(place.position));
  return block ? { ...place, block: comparable(block) } : place;
}

function takeBack(change: Transform, { position, block }: Part): void {
  const { suggestion, suggestionId } = block.attrs;
  if (suggestion === "insert") {
    change.delete(position, position + block.nodeSize);
    return;
  }
  change.setNodeAttribute(position, "suggestion", null).setNodeAttribute(position, "suggestionId", null);
  block.descendants((node, offset) => {
    const mark = node.marks.find((each) => isSuggestionMark(each) && each.attrs.suggestionId === suggestionId);
    const from = position + 1 + offset;
    if (mark) change.removeMark(from, from + node.nodeSize, mark);
  });
}

/** A proposed block stays the same proposal, whatever it says now; saying what it was to replace, it is none. */
function changeProposed(change: Transform, place: Place, wanted: Node, start: number, now: Blocks): void {
  const position = change.mapping.map(place.position);
  const block = change.doc.nodeAt(position);
  if (!block) return;
  const { suggestionId, section } = block.attrs;
  const replaced = partsOf(change, suggestionId, start, now).find(
    (part) => part.block.attrs.suggestion === "delete" && decided(comparable(part.block), "rejected")?.eq(wanted),
  );
  if (replaced) {
    takeBack(change, replaced);
    takeBack(change, { position, block });
    return;
  }
  const settings =
    section || wanted.attrs.section ? { ...wanted.attrs.section, id: section?.id ?? suggestionId } : null;
  for (const step of replaceBlock(position, block, asProposal(wanted, suggestionId, settings))) change.step(step);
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
    if (isSameText(block, old)) change.delete(position, position + block.nodeSize);
    return;
  }
  markWords(change, position, block, old, id);
  const marked = change.doc.nodeAt(position);
  // Where only people's own words are left, the block stays with them.
  const isEmptied = marked && !decided(marked, "accepted")?.textContent.trim();
  if (marked && takesSuggestion(marked) && (isEmptied || hasStruckWords(marked, id))) {
    change.setNodeAttribute(position, "suggestion", "delete").setNodeAttribute(position, "suggestionId", id);
  }
}

const hasStruckWords = (node: Node, id: string): boolean =>
  node.marks.some(({ type, attrs }) => type.name === "suggestionDelete" && attrs.suggestionId === id) ||
  node.children.some((child) => hasStruckWords(child, id));

/** The words of court blocks stand in their records. */
const isSameText = (one: Node, other: Node) =>
  one.textContent === other.textContent &&
  ["data", "items", "options", "label"].every((name) => isSameValue(one.attrs[name], other.attrs[name]));

/** Word by word, so that what people write into a removed block, now or later, outlives the removal. */
function markWords(change: Transform, position: number, block: Node, old: Node, id: string): void {
  if (block.isTextblock) {
    suggestText(change, { position, block }, old, old.copy(), () => id);
    return;
  }
  const count = change.steps.length;
  let at = position + 1;
  for (const { before, after } of pairBlocks(old.children, block.children)) {
    // Words that were only proposed go at once, and what follows moves up.
    const place = change.mapping.slice(count).map(at);
    if (before && after && before.type === after.type) markWords(change, place, after, before, id);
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
