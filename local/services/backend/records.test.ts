/*
 * Checks how records are ordered, refused, dated, committed and rolled back. The first test
 * encodes index keys directly; the next three call the notebook's functions through a backend from
 * `start`. The last two need a disk that misbehaves, so they hand `runOn` a store with one
 * function replaced and close that store themselves.
 */
import { afterEach, expect, test } from "vitest";
import { readFunctions } from "./functions";
import { createIds } from "./ids";
import { encodeKey } from "./index-keys";
import { createIndexes } from "./indexes";
import { createRecords } from "./records";
import { createRunner } from "./runner";
import { readSchema } from "./schema";
import { openStore, type Store, StoreError } from "./store";
import { modules, schema } from "./testing/notebook";
import { newFolder, start, stopAll } from "./testing/start";

afterEach(stopAll);

test("index keys sort like the values they stand for", () => {
  const bytes = (...values: number[]) => new Uint8Array(values).buffer;
  const ascending = [
    [undefined],
    [null],
    [-5n],
    [7n],
    [-Infinity],
    [-1.5],
    [-0],
    [0],
    [1e-300],
    [2],
    [10],
    [false],
    [true],
    [""],
    ["\u0000"],
    ["\u0000a"],
    ["\u0001"],
    ["a"],
    ["a", 1],
    ["a", 2],
    ["a\u0000"],
    ["ab"],
    ["é"],
    ["豈"],
    ["😀"],
    [bytes(1)],
    [bytes(1, 0)],
    [bytes(2)],
    [[]],
    [[1]],
    [[1, 2]],
    [[2]],
    [{ a: 1 }],
    [{ a: 1, b: 0 }],
    [{ a: 2 }],
  ];
  const keys = ascending.map((values) => encodeKey(values));
  expect([...keys].sort((a, b) => (a < b ? -1 : 1))).toEqual(keys);
  // Equal keys would pass the sorting check unnoticed, so this makes sure that neighbours such as
  // -0 and 0 differ.
  expect(new Set(keys).size).toBe(keys.length);
});

test("a row must fit its table", async () => {
  const backend = await start();
  const insert = (table: string, row: Record<string, string | number>) =>
    backend.runInternal("notes:insertAny", { table, row });
  const author = await insert("authors", { name: "Ann" });
  for (const [row, fault] of [
    [{ book: "a" }, 'The field "text" is missing'],
    [{ book: "a", text: "x", colour: "red" }, 'There is no field "colour"'],
    [{ book: "a", text: "x", parent: String(author) }, 'an id of the table "notes"'],
    [{ book: "a", text: "x".repeat(1 << 20) }, "may hold 1048576 bytes"],
    [{ book: "a", text: "x", _id: String(author) }, "set by the backend"],
  ] as const) {
    await expect(insert("notes", row)).rejects.toThrow(fault);
  }
  await expect(insert("_requests", {})).rejects.toThrow("read-only");
  expect(await backend.runInternal("notes:list", { book: "a" })).toEqual([]);
});

test("a mutation may remove what it reads", async () => {
  const backend = await start();
  // Removed rows leave the indexes while the mutation is still running, so with three of them a
  // skipped one would show up in the list.
  for (const text of ["one", "two", "three"]) await backend.runInternal("notes:add", { book: "a", text });
  await backend.runInternal("notes:clear", { book: "a" });
  expect(await backend.runInternal("notes:list", { book: "a" })).toEqual([]);
});

test("a clock that ran ahead does not date what comes after it was set right", async () => {
  const today = Date.UTC(2027, 2, 9);
  const nextYear = Date.UTC(2028, 2, 9);
  let now = today;
  const backend = await start({ now: () => now });
  // The loop assigns the outer `now`, which the backend's clock reads at each call.
  for (now of [today, nextYear, today]) await backend.runInternal("notes:add", { book: "a", text: "" });
  const paginationOpts = { numItems: 9, cursor: null };
  const { page } = (await backend.runInternal("notes:page", { book: "a", paginationOpts })) as never;
  // The third note falls behind the newest time by far more than a minute, so it gets today's time
  // rather than next year's plus 0.001. Rounding down drops such thousandths.
  const times = (page as { _creationTime: number }[]).map(({ _creationTime }) => Math.floor(_creationTime));
  expect(times).toEqual([nextYear, today, today]);
});

test("a disk that refuses a commit changes nothing, and the next mutation works", async () => {
  const store = openStore(newFolder());
  let isFull = false;
  // Throws before the real commit, so the row is already written and indexed, and the rollback has
  // to take both back.
  const commit = () => {
    if (isFull) throw new StoreError("full");
    return store.commit();
  };
  const call = runOn({ ...store, commit });

  await call("add", { book: "a", text: "before" });
  isFull = true;
  await expect(call("add", { book: "a", text: "lost" })).rejects.toThrow("full");
  expect(await call("list", { book: "a" })).toBe('["before"]');
  isFull = false;
  await call("add", { book: "a", text: "after" });
  expect(await call("list", { book: "a" })).toBe('["before","after"]');
  await store.close();
});

test("nobody hears of a change, or of what came after it, before the disk has it", async () => {
  const store = openStore(newFolder());
  let bringToDisk = () => {};
  const onDisk = new Promise<void>((done) => {
    bringToDisk = done;
  });
  // Writer and reader wait for this same promise after their turn in the queue, so both stay
  // silent until it resolves.
  const call = runOn({ ...store, flushed: () => onDisk });
  const told: string[] = [];
  const writing = call("add", { book: "a", text: "new" }).then(() => told.push("writer"));
  const reading = call("list", { book: "a" }).then((texts) => told.push(texts));
  // Gives both calls time to run, so that only the flush can be holding them back.
  await new Promise((done) => setTimeout(done, 50));
  expect(told).toEqual([]);
  bringToDisk();
  await Promise.all([writing, reading]);
  // Sorted because either may be told first; the reader's text holds "new" since its query ran
  // after the commit.
  expect(told.sort()).toEqual(['["new"]', "writer"]);
  await store.close();
});

/**
 * Builds a runner straight on the given store. Calls carry no identity and resolve to the result
 * as JSON text, hence the quoted lists above.
 */
function runOn(store: Store) {
  const tables = readSchema(schema);
  const ids = createIds(store.tableNumbers(Object.keys(tables.indexes)));
  const records = createRecords(store, createIndexes(tables.indexes), ids);
  const runner = createRunner(readFunctions(modules), records, tables, Date.now);
  return (name: string, args: Record<string, string>) => runner.call({ name: `notes:${name}`, args, identity: null });
}
