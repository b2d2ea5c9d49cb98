/** What a query has read, so that only writes which touch it run the query again. */
import { isWithin, type KeyRange } from "./index-keys";
import type { Index, IndexEntry } from "./indexes";
import { createUsage } from "./limits";

export type Reads = ReturnType<typeof createReads>;

/** What one commit wrote. */
export type Changes = { ids: Set<string>; entries: Map<Index, string[]> };

export function createReads(usage = createUsage()) {
  const ids = new Set<string>();
  const ranges = new Map<Index, KeyRange[]>();
  return {
    usage,
    addId(id: string): void {
      usage.lookUp();
      ids.add(id);
    },
    /** The range may still grow after it was added, as a reader goes on. */
    addRange(index: Index, range: KeyRange) {
      usage.lookUp();
      const known = ranges.get(index);
      if (known) known.push(range);
      else ranges.set(index, [range]);
    },
    areTouchedBy(changes: Changes): boolean {
      for (const id of changes.ids) if (ids.has(id)) return true;
      for (const [index, keys] of changes.entries) {
        const read = ranges.get(index);
        if (read && keys.some((key) => read.some((range) => isWithin(key, range)))) return true;
      }
      return false;
    },
  };
}

export function collectChanges(written: { id: string; entries: IndexEntry[] }[]): Changes {
  const changes: Changes = { ids: new Set(), entries: new Map() };
  for (const { id, entries } of written) {
    changes.ids.add(id);
    for (const { index, key } of entries) {
      const keys = changes.entries.get(index);
      if (keys) keys.push(key);
      else changes.entries.set(index, [key]);
    }
  }
  return changes;
}
