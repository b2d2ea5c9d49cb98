/*
 * Exercises the JSON store, the keyed cache and the paged reading of this folder: the store on
 * real temporary folders, the cache on a clock set by hand, the paging on two pages held in an
 * array. A second store opened on the same folder plays the next start of the program, as two
 * stores share nothing in memory. The cache test is one timeline, in which each step builds on the
 * values and loads left by the steps before it.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { drainPages } from "./drain-pages";
import { createKeyedCache } from "./keyed-cache";
import { createKeyedJsonStore } from "./keyed-json";

function openStore(folder: string) {
  const reportCaught = vi.fn();
  const store = createKeyedJsonStore<Record<string, number>>({
    dir: () => folder,
    empty: () => ({}),
    area: "test-store",
    reportCaught,
  });
  return { store, reportCaught };
}

test("what was saved last is what the next start finds, however fast the saves came", async () => {
  const folder = mkdtempSync(join(tmpdir(), "store-"));
  const { store } = openStore(folder);
  const value = await store.load("personal:org_1");
  await Promise.all(
    Array.from({ length: 50 }, (_, index) => {
      // All 50 saves are asked for in one synchronous run, before the first has begun to write, so
      // the other 49 get its promise and one write takes the object with all its keys.
      value[`file ${index}`] = index;
      return store.save("personal:org_1", value);
    }),
  );
  // The colon of the key is dropped from the file name, and a temporary file left behind would
  // show up here.
  expect(readdirSync(folder)).toEqual(["personalorg_1.json"]);
  expect(Object.keys(await openStore(folder).store.load("personal:org_1"))).toHaveLength(50);
});

test("a damaged file is put aside, and the store goes on", async () => {
  const folder = mkdtempSync(join(tmpdir(), "store-"));
  writeFileSync(join(folder, "m1.json"), '{"a": 1');
  const { store, reportCaught } = openStore(folder);
  // The second load gets the promise of the first, so the file is read, moved and reported once.
  const [value, again] = await Promise.all([store.load("m1"), store.load("m1")]);
  expect(again).toBe(value);
  expect(reportCaught.mock.calls).toEqual([["test-store", "SyntaxError"]]);
  await store.save("m1", { b: 2 });
  const [aside, file] = readdirSync(folder).sort().reverse();
  expect(aside).toMatch(/^m1\.json\.corrupt-\d+$/);
  expect(JSON.parse(readFileSync(join(folder, file ?? ""), "utf8"))).toEqual({ b: 2 });
});

test("callers share one load, and a value forgotten while it was loading is not kept", async () => {
  const answers: ((value: string | null) => void)[] = [];
  let time = 0;
  const load = () => new Promise<string | null>((done) => answers.push(done));
  const cache = createKeyedCache(load, { ttlMs: 10, now: () => time });

  const waiting = [cache.get("m"), cache.get("m")];
  await vi.waitFor(() => expect(answers).toHaveLength(1));
  // This drops the running load too: both earlier callers still get "old", but it is not stored.
  cache.invalidate("m");
  const fresh = cache.get("m");
  await vi.waitFor(() => expect(answers).toHaveLength(2));
  answers[0]?.("old");
  answers[1]?.("new");
  expect(await Promise.all([...waiting, fresh])).toEqual(["old", "old", "new"]);
  expect(await cache.get("m")).toBe("new");

  // "new" was stored at 0, so its age of 10 has reached the limit of 10, while a caller who allows
  // 11 still gets it.
  time = 10;
  const nothing = cache.get("m");
  await vi.waitFor(() => expect(answers).toHaveLength(3));
  answers[2]?.(null);
  expect(await nothing).toBeNull();
  expect(await cache.get("m", { maxAgeMs: 11 })).toBe("new");

  void cache.get("other");
  await vi.waitFor(() => expect(answers).toHaveLength(4));
  answers[3]?.("other");
  await vi.waitFor(() => expect(cache.ageMs("other")).toBe(0));
  // Storing "other" swept out "m", whose age had reached the limit.
  expect(cache.ageMs("m")).toBe(Number.POSITIVE_INFINITY);

  time = -1_000;
  void cache.get("other");
  await vi.waitFor(() => expect(answers).toHaveLength(5));
});

test("a list whose rows moved is read anew, but not for ever", async () => {
  const pages = [
    { page: [1, 2], isDone: false, continueCursor: "b" },
    { page: [3], isDone: true, continueCursor: "" },
  ];
  const failing = (times: number) => {
    let left = times;
    return async (cursor: string | null) => {
      if (cursor && left-- > 0) throw new Error("InvalidCursor: the list changed");
      return pages[cursor ? 1 : 0];
    };
  };
  const onRestart = vi.fn();
  // Two failures use up both restarts, and the third pass gives the rows; a third failure is
  // thrown on.
  expect(await drainPages(failing(2), 10, onRestart)).toEqual([1, 2, 3]);
  expect(onRestart).toHaveBeenCalledTimes(2);
  await expect(drainPages(failing(3), 10)).rejects.toThrow("InvalidCursor");
  expect(await drainPages(failing(0), 1)).toEqual([1, 2]);
});
