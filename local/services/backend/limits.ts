/**
 * What one query or mutation may use: as much as on a hosted deployment, so that what works here works there. Whoever
 * needs more reads in pages, or changes in steps.
 */
import type { JSONValue } from "convex/values";

const MIB = 2 ** 20;
const LIMITS = {
  lookups: [4096, "look-ups"],
  rowsRead: [32_000, "rows read"],
  bytesRead: [16 * MIB, "bytes read"],
  rowsWritten: [16_000, "rows written"],
  bytesWritten: [16 * MIB, "bytes written"],
  scheduled: [1000, "calls left for later"],
} as const;
const LONGEST_LIST = 8192;

type Used = Record<keyof typeof LIMITS, number>;
export type Usage = ReturnType<typeof createUsage>;

export function createUsage() {
  const used: Used = { lookups: 0, rowsRead: 0, bytesRead: 0, rowsWritten: 0, bytesWritten: 0, scheduled: 0 };

  function add(kind: keyof Used, amount: number): void {
    used[kind] += amount;
    const [most, name] = LIMITS[kind];
    if (used[kind] > most) throw new Error(`One function may use ${most} ${name}, and this one needs more.`);
  }

  return {
    lookUp: () => add("lookups", 1),
    read(text: string): void {
      add("rowsRead", 1);
      add("bytesRead", sizeOf(text));
    },
    write(bytes: number): void {
      add("rowsWritten", 1);
      add("bytesWritten", bytes);
    },
    schedule: () => add("scheduled", 1),
    /** Only who has read many rows can answer with too many, and the others are not looked through. */
    checkAnswer(json: string): void {
      if (used.rowsRead <= LONGEST_LIST) return;
      const length = longestList(JSON.parse(json));
      if (length > LONGEST_LIST)
        throw new Error(`A list in an answer may have ${LONGEST_LIST} entries, not ${length}.`);
    },
  };
}

/** A row's size as its text has it, which is close to what a deployment counts and costs next to nothing. */
export const sizeOf = (text: string): number => Buffer.byteLength(text);

function longestList(value: JSONValue): number {
  if (typeof value !== "object" || value === null) return 0;
  const parts = Object.values(value) as JSONValue[];
  return parts.reduce<number>(
    (longest, part) => Math.max(longest, longestList(part)),
    Array.isArray(value) ? value.length : 0,
  );
}
