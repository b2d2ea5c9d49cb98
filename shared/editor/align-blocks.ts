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

/** By what two blocks are taken for the same one, the surest first: all that they are, then their words. */
const SIGNS: ((block: Node) => string)[] = [
  (block) => JSON.stringify(block.toJSON()),
  (block) => `${block.type.name} ${block.textContent}`,
];

/** Every block of both, in reading order; what has no counterpart stands alone. */
function alignBlocks(before: readonly Node[], after: readonly Node[], signs = SIGNS): BlockPair[] {
  if (before.length === 0) return after.map((block) => ({ after: block }));
  if (after.length === 0) return before.map((block) => ({ before: block }));
  const [signOf, ...others] = signs;
  const changes = signOf ? changesOf(before.map(signOf), after.map(signOf)) : differences(before, after, isSimilar);
  const pairs: BlockPair[] = [];
  let [place, target] = [0, 0];
  const keepUntil = (end: number) => {
    for (; place < end; place++, target++) pairs.push({ before: before[place], after: after[target] });
  };
  for (const { from, to, start, end } of changes) {
    keepUntil(from);
    const [gone, come] = [before.slice(from, to), after.slice(start, end)];
    pairs.push(...(signOf ? alignBlocks(gone, come, others) : [...alignBlocks(gone, []), ...alignBlocks([], come)]));
    [place, target] = [to, end];
  }
  keepUntil(before.length);
  return pairs;
}

/** Begins with what is surely the same; empty lines and the like are counted from there. */
const changesOf = (before: readonly string[], after: readonly string[]) =>
  differences(before, after, Object.is, landmarks(before, after));

/** Where texts that occur once on both sides stand in the one and in the other, as many as kept their order. */
function landmarks(before: readonly string[], after: readonly string[]): [number, number][] {
  const [old, now] = [onlyPlaces(before), onlyPlaces(after)];
  const known = [...old]
    .map(([text, place]) => ({ place, target: now.get(text) ?? -1 }))
    .filter(({ target }) => target >= 0);
  const inNewOrder = known.toSorted((one, other) => one.target - other.target);
  const moved = differences(known, inNewOrder);
  return known
    .filter((_, index) => !moved.some(({ from, to }) => index >= from && index < to))
    .map(({ place, target }) => [place, target]);
}

/** Where each text stands that occurs only once, in their order. */
function onlyPlaces(texts: readonly string[]): Map<string, number> {
  const places = new Map<string, number>();
  const repeated = new Set<string>();
  texts.forEach((text, place) => {
    if (places.has(text)) repeated.add(text);
    else places.set(text, place);
  });
  for (const text of repeated) places.delete(text);
  return places;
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
