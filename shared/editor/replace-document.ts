import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { AttrStep, ReplaceAroundStep, ReplaceStep, type Step } from "@tiptap/pm/transform";
import { isSameShape, isSimilar, pairBlocks } from "./align-blocks";
import { differences } from "./difference";
import { isSameValue } from "./merge";
import { recordStep } from "./record-step";
import { type Piece, wordsOf } from "./suggest-text";
import { SwapStep } from "./swap-step";

/**
 * The steps that turn one document into another. They touch only what differs, so that what somebody types elsewhere
 * at the same moment stays.
 */
export function replaceDocument(doc: Node, wanted: Node): Step[] {
  const steps: Step[] = [];
  replaceBlocks(steps, 0, moveBlocks(steps, doc.children, wanted.children), wanted.children);
  return steps;
}

/** Blocks that only stand elsewhere are moved, so that they keep what somebody types into them at the same moment. */
function moveBlocks(steps: Step[], before: readonly Node[], after: readonly Node[]): readonly Node[] {
  let blocks = before;
  for (let moves = 0; moves < before.length; moves++) {
    const [from, to] = findMoved(blocks, after) ?? [];
    if (from === undefined || to === undefined) break;
    const [start, middle, end] = from < to ? [from, from + 1, to] : [to, from, from + 1];
    const placeOf = (index: number) => sizeOf(blocks.slice(0, index));
    steps.push(new SwapStep(placeOf(start), placeOf(middle), placeOf(end)));
    blocks = [
      ...blocks.slice(0, start),
      ...blocks.slice(middle, end),
      ...blocks.slice(start, middle),
      ...blocks.slice(end),
    ];
  }
  return blocks;
}

/** The number of a block that has to stand before another one. */
function findMoved(before: readonly Node[], after: readonly Node[]): [number, number] | undefined {
  const gone: { block: Node; index: number }[] = [];
  const come: typeof gone = [];
  let index = 0;
  for (const { before: old, after: now } of pairBlocks(before, after)) {
    if (old && !now) gone.push({ block: old, index });
    else if (now && !old) come.push({ block: now, index });
    if (old) index++;
  }
  for (const { block, index: from } of gone) {
    const target = come.find((each) => isSimilar(block, each.block));
    // What stands there already has only changed.
    if (target && target.index !== from && target.index !== from + 1) return [from, target.index];
  }
  return undefined;
}

/**
 * Lists whose lines have become paragraphs give up their frames only, as when a Word file is read again that was saved
 * with a new list: whoever writes in one of the lines stays there.
 */
function openLists(steps: Step[], start: number, before: readonly Node[], after: readonly Node[]): readonly Node[] {
  if (!before.some(isList)) return before;
  const gone = new Set(pairBlocks(before, after).flatMap((pair) => (pair.before && !pair.after ? pair.before : [])));
  let position = start;
  return before.flatMap((block) => {
    const isOpened = gone.has(block) && isList(block) && hasInARow(after, linesOf(block));
    const blocks = isOpened ? linesOf(block) : [block];
    if (isOpened) openList(steps, position, block);
    position += sizeOf(blocks);
    return blocks;
  });
}

const isList = ({ type }: Node): boolean => type.name === "orderedList" || type.name === "bulletList";

const linesOf = (list: Node): Node[] =>
  list.children.flatMap((item) => item.children.flatMap((block) => (isList(block) ? linesOf(block) : [block])));

const sizeOf = (blocks: readonly Node[]): number => blocks.reduce((sum, { nodeSize }) => sum + nodeSize, 0);

const hasInARow = (blocks: readonly Node[], lines: readonly Node[]): boolean =>
  blocks.some((_, start) =>
    lines.every((line, index) => {
      const block = blocks[start + index];
      return block?.type === line.type && block.textContent === line.textContent;
    }),
  );

/** Joins all items into one, and takes it out of the list. */
function openList(steps: Step[], position: number, list: Node): void {
  let end = position + 2;
  list.children.forEach((item, index) => {
    if (index > 0) steps.push(new ReplaceStep(end, end + 2, Slice.empty));
    for (const block of item.children) {
      if (isList(block)) openList(steps, end, block);
      end += sizeOf(isList(block) ? linesOf(block) : [block]);
    }
  });
  steps.push(new ReplaceAroundStep(position, end + 2, position + 2, end, Slice.empty, 0, true));
}

function replaceBlocks(steps: Step[], start: number, old: readonly Node[], after: readonly Node[]): void {
  const before = openLists(steps, start, old, after);
  let position = start;
  // What goes and what comes in its place are one step: a document or list is never without a block.
  let gone = 0;
  let come: Node[] = [];
  const exchange = () => {
    const content = Fragment.from(come);
    if (gone > 0 || content.size > 0) {
      steps.push(new ReplaceStep(position, position + gone, new Slice(content, 0, 0)));
    }
    position += content.size;
    [gone, come] = [0, []];
  };
  for (const { before: old, after: now } of pairBlocks(before, after)) {
    if (old && now?.type === old.type && isSameShape(old, now)) {
      exchange();
      replaceInside(steps, position, old, now);
      position += now.nodeSize;
    } else {
      gone += old?.nodeSize ?? 0;
      if (now) come.push(now);
    }
  }
  exchange();
}

/** The same for one block, which stands at `position`. */
export function replaceBlock(position: number, old: Node, now: Node): Step[] {
  const steps: Step[] = [];
  replaceBlocks(steps, position, [old], [now]);
  return steps;
}

function replaceInside(steps: Step[], position: number, old: Node, now: Node): void {
  for (const [name, value] of Object.entries(now.attrs)) {
    if (isSameValue(old.attrs[name], value)) continue;
    const step = now.isAtom ? recordStep(position, old.attrs[name], value, name) : undefined;
    steps.push(step ?? new AttrStep(position, name, value));
  }
  if (now.isTextblock) steps.push(...replaceText(old, now, position + 1));
  else replaceBlocks(steps, position + 1, old.children, now.children);
}

/** Word by word, the last one first, so that the places of the others hold. */
function replaceText(before: Node, after: Node, start: number): Step[] {
  const [old, now] = [wordsOf(before), wordsOf(after)];
  const sizeOf = (pieces: Piece[]) => pieces.reduce((sum, { size }) => sum + size, 0);
  const changes = differences(old.map(fullLookOf), now.map(fullLookOf)).reverse();
  return changes.map((hunk) => {
    const from = start + sizeOf(old.slice(0, hunk.from));
    const content = Fragment.from(now.slice(hunk.start, hunk.end).map(({ node }) => node));
    return new ReplaceStep(from, from + sizeOf(old.slice(hunk.from, hunk.to)), new Slice(content, 0, 0));
  });
}

const fullLookOf = ({ node }: Piece) => JSON.stringify(node.toJSON());
