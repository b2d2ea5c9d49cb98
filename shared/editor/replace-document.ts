import { Fragment, type Node, Slice } from "@tiptap/pm/model";
import { AttrStep, ReplaceStep, type Step } from "@tiptap/pm/transform";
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
    const placeOf = (index: number) => blocks.slice(0, index).reduce((sum, block) => sum + block.nodeSize, 0);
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

function replaceBlocks(steps: Step[], start: number, before: readonly Node[], after: readonly Node[]): void {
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
