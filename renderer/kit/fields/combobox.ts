/** What fields with a list of their own do alike. The focus stays in the field, whatever is pointed at in the list. */
import type { KeyboardEvent } from "react";

/** The entry that an arrow key leads to from the one that is pointed at; behind the last comes the first. */
export function entryByArrow<Key>(
  press: KeyboardEvent,
  entries: readonly Key[],
  pointed: Key | undefined,
): Key | undefined {
  const step = { ArrowDown: 1, ArrowUp: -1 }[press.key];
  if (!step || entries.length === 0) return undefined;
  press.preventDefault();
  const from = pointed === undefined ? (step > 0 ? -1 : 0) : entries.indexOf(pointed);
  return entries[(from + step + entries.length) % entries.length];
}
