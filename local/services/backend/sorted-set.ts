/** A sorted set of texts that can be copied in no time. */
import * as sortedBtree from "sorted-btree";

type Tree = import("sorted-btree").default<string, undefined>;

// Node hands over a CommonJS module's exports as `default`; bundlers unwrap them.
const exported = sortedBtree.default as unknown as { default?: typeof sortedBtree.default };
const BTree = exported.default ?? sortedBtree.default;

export const createOrderedKeys = (): Tree => new BTree<string, undefined>(undefined, compare);

function compare(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0;
}
