/**
 * A list of somebody's numbers or addresses as it was edited, with what a colleague has added to the record meanwhile: a
 * save must not take that off again.
 */
export function withAddedMeanwhile<Entry>(
  edited: readonly Entry[],
  opened: readonly Entry[],
  stored: readonly Entry[],
  keyOf: (entry: Entry) => string,
): Entry[] {
  const known = new Set([...opened, ...edited].map(keyOf));
  return [...edited, ...stored.filter((entry) => !known.has(keyOf(entry)))];
}
