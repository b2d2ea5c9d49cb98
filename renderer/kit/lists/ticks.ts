import { useState } from "react";

export type Ticks = ReturnType<typeof useTicks>;

/**
 * Which rows of a list are ticked. `keys` are those that can be, in the order in which they show: a row that a filter
 * hides is not ticked for as long as it is hidden, so nothing happens to what nobody sees.
 */
export function useTicks(keys: readonly string[]) {
  const [chosen, setChosen] = useState<ReadonlySet<string>>(new Set());
  const [anchor, setAnchor] = useState<string>();
  const ticked = keys.filter((key) => chosen.has(key));
  return {
    ticked,
    has: (key: string) => chosen.has(key),
    /** With `isRange` (the shift key) every row from the one pressed last. */
    tick: (key: string, isOn: boolean, isRange = false) => {
      const range = isRange ? keysBetween(keys, anchor, key) : [key];
      setChosen(withKeys(chosen, range, isOn));
      setAnchor(key);
    },
    tickAll: (isOn: boolean) => setChosen(withKeys(chosen, keys, isOn)),
    clear: () => setChosen(new Set()),
    isAll: keys.length > 0 && ticked.length === keys.length,
  };
}

/** From one row to another, whichever comes first; only the last when the first is gone. */
export function keysBetween(keys: readonly string[], from: string | undefined, to: string): readonly string[] {
  const start = from === undefined ? -1 : keys.indexOf(from);
  const end = keys.indexOf(to);
  if (start === -1 || end === -1) return [to];
  return keys.slice(Math.min(start, end), Math.max(start, end) + 1);
}

function withKeys(chosen: ReadonlySet<string>, keys: readonly string[], isOn: boolean): ReadonlySet<string> {
  const next = new Set(chosen);
  for (const key of keys) {
    if (isOn) next.add(key);
    else next.delete(key);
  }
  return next;
}
