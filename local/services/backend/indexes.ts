/** The ordered indexes of all tables, in memory. Every index ends with creation time and id, so no two keys are equal. */
import type { Value } from "convex/values";
import { encodeKey, isWithin, type KeyRange } from "./index-keys";
import { createOrderedKeys } from "./sorted-set";

export type Document = { [field: string]: Value | undefined; _id: string; _creationTime: number };

/** Index name to field names, for each table. */
export type IndexFields = Record<string, string[]>;

/** A place in an index that a write left or took. */
export type IndexEntry = { index: Index; key: string };

export type Index = ReturnType<typeof createIndex>;

export type Indexes = ReturnType<typeof createIndexes>;

/** Length of the id at the end of a key: the id and its end mark. */
const ID_TAIL = 33;

export function createIndexes(tables: Record<string, IndexFields>) {
  const byTable = new Map<string, Map<string, Index>>();
  for (const [table, indexes] of Object.entries(tables)) {
    const all: IndexFields = { ...indexes, by_creation_time: [], by_id: ["_id"] };
    byTable.set(
      table,
      new Map(Object.entries(all).map(([name, fields]) => [name, createIndex(`${table}.${name}`, fields)])),
    );
  }
  return {
    find(table: string, name: string): Index {
      const index = byTable.get(table)?.get(name);
      if (!index) throw new Error(`The table "${table}" has no index "${name}".`);
      return index;
    },
    /** Where the document stands in each index of its table. A table that left the schema has none. */
    entries(table: string, document: Document): IndexEntry[] {
      const end = encodeKey([document._creationTime, document._id]);
      return Array.from(byTable.get(table)?.values() ?? [], (index) => ({ index, key: index.keyOf(document, end) }));
    },
  };
}

function createIndex(name: string, declared: string[]) {
  const isById = name.endsWith(".by_id");
  const paths = declared.map((field) => field.split("."));
  const keys = createOrderedKeys();
  /** Put in order only when somebody asks: at a start all keys there are come in, and most indexes wait long for a use. */
  let added: string[] = [];
  function inOrder() {
    if (added.length > 0) {
      for (const key of added.sort()) keys.set(key, undefined);
      added = [];
    }
    return keys;
  }
  return {
    name,
    fields: isById ? declared : [...declared, "_creationTime", "_id"],
    /** `end` is what the keys of nearly all indexes end with: the document's creation time and id. */
    keyOf(document: Document, end: string): string {
      const key = encodeKey(paths.map((path) => valueAt(document, path)));
      return isById ? key : key + end;
    },
    add: (key: string) => void added.push(key),
    remove: (key: string) => void inOrder().delete(key),
    /** The keys of a range as they are now; writes made while somebody reads on don't show. */
    *keys(range: KeyRange, order: "asc" | "desc"): Generator<string> {
      const snapshot = inOrder().clone();
      const found = order === "asc" ? snapshot.keys(range.low) : descending(snapshot, range.high);
      for (const key of found) {
        if (!isWithin(key, range)) return;
        yield key;
      }
    },
  };
}

function* descending(keys: ReturnType<typeof createOrderedKeys>, below: string): Generator<string> {
  for (const [key] of keys.entriesReversed(below, undefined, true)) yield key;
}

export const idOfKey = (key: string): string => key.slice(-ID_TAIL, -1);

export function valueAt(document: Value | undefined, path: string[]): Value | undefined {
  let value = document;
  for (const field of path) {
    const isRecord = typeof value === "object" && value !== null && !Array.isArray(value);
    value = isRecord && Object.hasOwn(value as object, field) ? (value as Record<string, Value>)[field] : undefined;
  }
  return value;
}
