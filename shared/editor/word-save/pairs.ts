/** Finds what has become of each block, also of one with so few words that a single new sentence makes it another. */
import type { Node } from "@tiptap/pm/model";
import { pairBlocks } from "../align-blocks";

export type Pair = { before?: Node; after?: Node };

/** Whatever went where something of its kind came is taken for the same block. `moved` ones stay alone. */
export function pairInPlace(
  before: readonly Node[],
  after: readonly Node[],
  movedIn: (pairs: readonly Pair[]) => ReadonlySet<Node> = () => new Set(),
): Pair[] {
  const found: Pair[] = [];
  const pairs = pairBlocks(before, after);
  const moved = movedIn(pairs);
  let gone: Pair[] = [];
  for (const pair of pairs) {
    const { before: old, after: now } = pair;
    if (old && now) gone = [];
    const own = now && !old && !moved.has(now) ? gone.findIndex((each) => isSameKind(each.before, now)) : -1;
    if (now && own !== -1) {
      Object.assign(gone[own] as Pair, { after: now });
      gone = gone.slice(own + 1);
      continue;
    }
    const next = { ...pair };
    found.push(next);
    if (old && !now && !moved.has(old)) gone.push(next);
    // What comes later can't stand before this one.
    else if (now && !old) gone = [];
  }
  return found;
}

const isSameKind = (old: Node | undefined, now: Node) =>
  old !== undefined && (old.isTextblock ? now.isTextblock : old.type === now.type);
