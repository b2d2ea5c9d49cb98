/**
 * Finds for each paragraph or table of a paper what it has become in the next version, so that only real changes count.
 */
import type { Node } from "@tiptap/pm/model";
import { differences } from "./difference";

type BlockPair = { before?: Node; after?: Node };

/** The cells of a row stand in their columns, whatever they say. */
export function pairBlocks(before: readonly Node[], after: readonly Node[]): BlockPair[] {
  const isRow = [before, after].every(([first]) => first?.type.spec.tableRole?.endsWith("cell"));
  if (!isRow || before.length !== after.length) return alignBlocks(before, after);
  return before.map((cell, column) => ({ before: cell, after: after[column] as Node }));
}

/** Whether tables have as many columns: otherwise they can't be changed cell by cell. */
export function isSameShape(...blocks: Node[]): boolean {
  const rows = blocks.flatMap((block) => (block.type.name === "table" ? block.children : [block]));
  const widths = rows.filter((row) => row.type.name === "tableRow").map((row) => row.childCount);
  return new Set(widths).size <= 1;
}

/** Every block of both, in reading order; what has no counterpart stands alone. */
function alignBlocks(before: readonly Node[], after: readonly Node[]): BlockPair[] {
  const names = new Map<string, number>();
  const nameOf = (block: Node) => {
    const text = JSON.stringify(block.toJSON());
    const name = names.get(text) ?? names.size;
    names.set(text, name);
    return name;
  };
  const pairs: BlockPair[] = [];
  let [place, target] = [0, 0];
  const keepUntil = (end: number) => {
    for (; place < end; place++, target++) pairs.push({ before: before[place], after: after[target] });
  };
  for (const { from, to, start, end } of differences(before.map(nameOf), after.map(nameOf))) {
    keepUntil(from);
    pairs.push(...pairSimilar(before.slice(from, to), after.slice(start, end)));
    [place, target] = [to, end];
  }
  keepUntil(before.length);
  return pairs;
}

/** Blocks that were changed but are still the same ones, and between them what went and what came. */
function pairSimilar(before: readonly Node[], after: readonly Node[]): BlockPair[] {
  const pairs: BlockPair[] = [];
  let [place, target] = [0, 0];
  const keepUntil = (end: number) => {
    for (; place < end; place++, target++) pairs.push({ before: before[place], after: after[target] });
  };
  for (const { from, to, start, end } of differences(before, after, isSimilar)) {
    keepUntil(from);
    pairs.push(...before.slice(from, to).map((block) => ({ before: block })));
    pairs.push(...after.slice(start, end).map((block) => ({ after: block })));
    [place, target] = [to, end];
  }
  keepUntil(before.length);
  return pairs;
}

/** Below this share of common words, it is a new paragraph. */
const SIMILAR_SHARE = 0.4;

export function isSimilar(one: Node, other: Node): boolean {
  if (one.type !== other.type) return false;
  if (!one.isTextblock) return one.isAtom || share(one, other) >= SIMILAR_SHARE;
  return share(one, other) >= SIMILAR_SHARE;
}

function share(one: Node, other: Node): number {
  const [words, others] = [wordsOf(one), wordsOf(other)];
  if (words.size + others.size === 0) return 1;
  let common = 0;
  for (const word of words) if (others.has(word)) common++;
  return (2 * common) / (words.size + others.size);
}

const known = new WeakMap<Node, Set<string>>();

function wordsOf(block: Node): Set<string> {
  const words = known.get(block) ?? new Set(block.textBetween(0, block.content.size, " ").match(/[\p{L}\p{N}]+/gu));
  known.set(block, words);
  return words;
}
