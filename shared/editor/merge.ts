/**
 * Brings one person's change of a record together with what others have changed in it meanwhile. Everybody's editor
 * does it in the same order and comes to the same record.
 */
import { isRecord } from "../is-record";
import { differences } from "./difference";

export function isSameValue(one: unknown, other: unknown): boolean {
  if (Object.is(one, other)) return true;
  if (Array.isArray(one) && Array.isArray(other)) {
    return one.length === other.length && one.every((item, index) => isSameValue(item, other[index]));
  }
  if (!isRecord(one) || !isRecord(other)) return false;
  const keys = new Set([...Object.keys(one), ...Object.keys(other)]);
  return [...keys].every((key) => isSameValue(one[key], other[key]));
}

/** `current` with the change that made `after` out of `before`. */
export function mergeChange(before: unknown, after: unknown, current: unknown): unknown {
  if (isSameValue(before, current)) return after;
  if (isSameValue(before, after)) return current;
  if (typeof before === "string" && typeof after === "string" && typeof current === "string") {
    return mergeSequence([...before], [...after], [...current]).join("");
  }
  if (Array.isArray(before) && Array.isArray(after) && Array.isArray(current)) {
    return mergeSequence<unknown>(before, after, current, mergeChange);
  }
  if (isRecord(before) && isRecord(after) && isRecord(current)) {
    const merged = { ...current };
    for (const key of new Set([...Object.keys(before), ...Object.keys(after)])) {
      const value = mergeChange(before[key], after[key], current[key]);
      if (value === undefined) delete merged[key];
      else merged[key] = value;
    }
    return merged;
  }
  return after;
}

type MergeItem<Item> = (before: Item, after: Item, current: Item) => Item;

/**
 * Removed is what either has removed, and all that was added stays. An item that one has changed outlives the other's
 * removal: nobody's words disappear unseen.
 */
function mergeSequence<Item>(before: Item[], after: Item[], current: Item[], mergeItem?: MergeItem<Item>): Item[] {
  const [own, theirs] = [after, current].map((changed) => changesOf(before, changed, mergeItem !== undefined));
  const result: Item[] = [];
  for (let place = 0; place <= before.length; place++) {
    result.push(...(theirs?.added.get(place) ?? []), ...(own?.added.get(place) ?? []));
    if (place === before.length) break;
    const old = before[place] as Item;
    const [isOwnGone, isTheirsGone] = [own?.removed.has(place), theirs?.removed.has(place)];
    const ownItem = own?.edited.has(place) ? (own.edited.get(place) as Item) : old;
    const theirItem = theirs?.edited.has(place) ? (theirs.edited.get(place) as Item) : old;
    if (!isOwnGone && !isTheirsGone) result.push(mergeItem ? mergeItem(old, ownItem, theirItem) : old);
    else if (!isOwnGone && own?.edited.has(place)) result.push(ownItem);
    else if (!isTheirsGone && theirs?.edited.has(place)) result.push(theirItem);
  }
  return result;
}

function changesOf<Item>(before: Item[], changed: Item[], hasEdits: boolean) {
  const changes = { removed: new Set<number>(), edited: new Map<number, Item>(), added: new Map<number, Item[]>() };
  for (const { from, to, start, end } of differences(before, changed, isSameValue)) {
    const pairs = hasEdits ? Math.min(to - from, end - start) : 0;
    for (let pair = 0; pair < pairs; pair++) changes.edited.set(from + pair, changed[start + pair] as Item);
    for (let place = from + pairs; place < to; place++) changes.removed.add(place);
    if (end > start + pairs) changes.added.set(from + pairs, changed.slice(start + pairs, end));
  }
  return changes;
}
