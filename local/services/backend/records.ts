/**
 * Documents and their indexes as one thing that is written all or nothing. One transaction runs at a time,
 * so a write goes straight into place and a log of what it replaced takes it back.
 */
import { convexToJson, jsonToConvex } from "convex/values";
import type { Ids } from "./ids";
import type { Document, IndexEntry, Indexes } from "./indexes";
import { type Changes, collectChanges } from "./reads";
import type { Store } from "./store";

type Write = { id: string; removed: IndexEntry[]; added: IndexEntry[] };

/** Time services move a computer's clock by less. */
const CLOCK_STEP_MS = 60_000;

export type Records = ReturnType<typeof createRecords>;

export function createRecords(store: Store, indexes: Indexes, ids: Ids) {
  let log: Write[] = [];
  let hasBegun = false;
  let depth = 0;
  let newestCreation = 0;
  let storeFault: unknown;

  for (const { json } of store.documents()) {
    const document = parseDocument(json);
    newestCreation = Math.max(newestCreation, document._creationTime);
    for (const { index, key } of entriesOf(document)) index.add(key);
  }

  function entriesOf(document: Document | undefined): IndexEntry[] {
    const table = document && ids.tableOf(document._id);
    return table ? indexes.entries(table, document) : [];
  }

  function undo(writes: Write[]): void {
    for (const { id, removed, added } of writes.reverse()) {
      store.forget(id);
      for (const { index, key } of added) index.remove(key);
      for (const { index, key } of removed) index.add(key);
    }
  }

  /** A refusing disk may have ended the transaction already: whoever catches that must not write on outside of it. */
  function stored<Result>(step: () => Result): Result {
    if (storeFault) throw storeFault;
    try {
      return step();
    } catch (error) {
      storeFault = error;
      throw error;
    }
  }

  function begin(): void {
    if (!hasBegun) stored(store.begin);
    hasBegun = true;
  }

  function end(): void {
    log = [];
    hasBegun = false;
    storeFault = undefined;
  }

  return {
    indexes,
    ids,
    get version() {
      return store.version;
    },
    hasWritten: () => log.length > 0,
    readText: (id: string) => store.read(id),
    read(id: string): Document | undefined {
      const text = store.read(id);
      return text === undefined ? undefined : parseDocument(text);
    },
    /** Creation times rise with every document, so an index keeps the order of insertion. */
    nextCreationTime(now: number): number {
      // A clock that ran far ahead and was set right again must not date everything after it.
      const wasAhead = newestCreation - now > CLOCK_STEP_MS;
      newestCreation = now > newestCreation || wasAhead ? now : newestCreation + 0.001;
      return newestCreation;
    },
    write(id: string, before: Document | undefined, after: Document | undefined): void {
      const text = after && JSON.stringify(convexToJson(after));
      begin();
      stored(() => store.write(id, text));
      const write = { id, removed: entriesOf(before), added: entriesOf(after) };
      // Most changes leave a document where it stands in nearly all of its table's indexes.
      const isMoved = (_entry: IndexEntry, place: number) => write.removed[place]?.key !== write.added[place]?.key;
      for (const { index, key } of write.removed.filter(isMoved)) index.remove(key);
      for (const { index, key } of write.added.filter(isMoved)) index.add(key);
      log.push(write);
    },
    /** Why the disk refused a write of this transaction, if it did; a function may have hidden it. */
    get storeFault() {
      return storeFault;
    },
    /** Resolves when everything committed until now is safe on the disk. Nobody may be told of it before. */
    flushed: () => store.flushed(),
    /** Commits the writes and tells what they touched; undefined when there were none. */
    commit(): Changes | undefined {
      if (storeFault) throw storeFault;
      if (!hasBegun) return undefined;
      stored(store.commit);
      const changes = collectChanges(log.map(({ id, removed, added }) => ({ id, entries: [...removed, ...added] })));
      end();
      return changes;
    },
    rollback(): void {
      if (hasBegun) store.rollback();
      undo(log);
      end();
    },
    /** Runs a part of the transaction that can fail alone. */
    async nested<Result>(part: () => Promise<Result>): Promise<Result> {
      begin();
      const level = ++depth;
      const start = log.length;
      stored(() => store.savepoint(level));
      try {
        const result = await part();
        stored(() => store.release(level));
        return result;
      } catch (error) {
        store.rollbackTo(level);
        undo(log.splice(start));
        throw error;
      } finally {
        depth -= 1;
      }
    },
  };
}

/** Only bytes, big integers and odd numbers are written in a form of their own, under a key that begins with "$". */
export const parseDocument = (json: string): Document =>
  (json.includes('"$') ? jsonToConvex(JSON.parse(json)) : JSON.parse(json)) as Document;
