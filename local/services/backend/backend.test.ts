/*
 * Runs a backend inside the test process and checks it from outside, over live connections,
 * one-shot calls and raw requests. The tests write notes into books and wait with `eventually`
 * where an answer may take its time; an expectation without it means that the result must already
 * be there. `countRuns` is a running count, so tests compare its value before and after a step.
 * `runInternal` calls functions by name past the clients, to prepare rows or to read what is
 * really stored. What a test started is stopped after it.
 */
import { once } from "node:events";
import { connect as connectTo } from "node:net";
import { afterEach, expect, test, vi } from "vitest";
import { openDoor } from "./door";
import { countRuns } from "./testing/notebook";
import { action, callOnce, connect, eventually, mutation, query, start, stopAll, tokenFor } from "./testing/start";

afterEach(stopAll);

test("one client's mutation reaches the other's subscription, and its own before its answer", async () => {
  const backend = await start();
  const [writer, reader] = [connect(backend), connect(backend)];
  const seen: string[][] = [];
  const own: string[][] = [];
  reader.onUpdate(query("list"), { book: "a" }, (texts) => seen.push(texts));
  writer.onUpdate(query("list"), { book: "a" }, (texts) => own.push(texts));
  // Both subscriptions need their first, empty answer before the write. Otherwise that first
  // answer could already hold the note, and the lists below would have one entry instead of two.
  await eventually(() => expect([seen, own]).toEqual([[[]], [[]]]));

  await writer.mutation(mutation("add"), { book: "a", text: "one" });
  // There is no waiting here: the writer's subscription must be up to date by the time its
  // mutation is answered. The other client only has to follow at some point.
  expect(own).toEqual([[], ["one"]]);
  await eventually(() => expect(seen).toEqual([[], ["one"]]));

  // Nobody subscribes to book b, so this only lays out a note to copy. The count is taken after
  // it, which leaves the runs below to the action alone.
  await callOnce(backend).mutation(mutation("add"), { book: "b", text: "two" });
  const before = countRuns();
  await writer.action(action("copy"), { from: "b", to: "a" });
  expect(own.at(-1)).toEqual(["one", "two"]);
  // The action's own read, and the two subscriptions once each.
  expect(countRuns()).toBe(before + 3);
});

test("who calls before the backend has started is answered once it has", async () => {
  const door = await openDoor();
  const seen: string[][] = [];
  // This caller asks for an upgrade and breaks off with a reset while the door still holds it. The
  // error on its socket must not end the process, and its call stays in the door's waiting list,
  // to be handed on with the live ones.
  const leaves = connectTo(Number(new URL(door.url).port), "localhost");
  leaves.write("GET / HTTP/1.1\r\nHost: localhost\r\nConnection: Upgrade\r\nUpgrade: websocket\r\n\r\n");
  const [, held] = await once(door.server, "upgrade");
  leaves.resetAndDestroy();
  await new Promise((done) => held.once("close", done));
  // Listened for before the calls go out, since `once` misses what has already happened. Waiting
  // for both makes sure that the calls are held at the door before the backend starts.
  const came = [once(door.server, "request"), once(door.server, "upgrade")];
  connect(door).onUpdate(query("list"), { book: "a" }, (texts) => seen.push(texts));
  const answer = callOnce(door).mutation(mutation("add"), { book: "a", text: "early" });
  await Promise.all(came);

  await start({ door });
  await answer;
  await eventually(() => expect(seen.at(-1)).toEqual(["early"]));
});

test("a query runs again only when a write touches what it read", async () => {
  const client = connect(await start());
  client.onUpdate(query("list"), { book: "a" }, () => undefined);
  await client.mutation(mutation("add"), { book: "a", text: "one" });
  // The mutation's answer comes after the client's own subscription is updated, so the count has
  // settled by now and needs no waiting.
  const before = countRuns();
  await client.mutation(mutation("add"), { book: "b", text: "other" });
  expect(countRuns()).toBe(before);
});

test("changes that come fast share an answer, and each writer finds its own in it", async () => {
  const backend = await start();
  const [writer, reader] = [connect(backend), connect(backend)];
  const latest = new Map<string, string[]>();
  writer.onUpdate(query("list"), { book: "a" }, (texts) => latest.set("writer", texts));
  reader.onUpdate(query("list"), { book: "a" }, (texts) => latest.set("reader", texts));
  await eventually(() => expect(latest.size).toBe(2));

  // A run for each of the 200 changes in both subscriptions would make 400. Fewer than 200 is
  // possible only if changes share a run, while each writer must still find its own text as soon
  // as it is answered.
  const before = countRuns();
  const texts = Array.from({ length: 200 }, (_, number) => String(number));
  const add = async (text: string) => {
    await writer.mutation(mutation("add"), { book: "a", text });
    expect(latest.get("writer")).toContain(text);
  };
  await Promise.all(texts.map(add));
  await eventually(() => expect(latest.get("reader")).toEqual(texts));
  expect(countRuns() - before).toBeLessThan(texts.length);
});

test("pages neither lose nor repeat a row while others insert and remove", async () => {
  const backend = await start();
  const add = (rank: number): Promise<unknown> =>
    backend.runInternal("notes:add", { book: "a", text: String(rank), rank });
  // Even ranks from 0 to 38 come first, 20 rows in all. The odd ranks added later fall between
  // them, inside pages that may already be loaded.
  for (let rank = 0; rank < 40; rank += 2) await add(rank);
  const client = connect(backend);
  let latest: { results: { text: string }[]; status: string; loadMore(count: number): void } | undefined;
  client.onPaginatedUpdate_experimental(query("page"), { book: "a" }, { initialNumItems: 4 }, (result) => {
    latest = result as unknown as typeof latest;
  });
  for (let rank = 1; rank < 40; rank += 2) {
    // Pages run from the highest rank down, so 100 + rank lands before everything shown so far,
    // while rank lands in the middle. At ranks 3, 9, 15 and so on the row just put in front is
    // removed again, which leaves 20 + 40 - 7 = 53 rows.
    const ids = await Promise.all([add(rank), add(100 + rank)]);
    if (rank % 3 === 0) await backend.runInternal("notes:remove", { id: String(ids[1]) });
    if (latest?.status === "CanLoadMore") latest.loadMore(4);
  }
  // Each attempt may ask for another page, so repeating the check is also what brings the reader
  // to the end. Only then can its rows be compared with the stored ones.
  await eventually(async () => {
    if (latest?.status === "CanLoadMore") latest.loadMore(10);
    expect(latest?.status).toBe("Exhausted");
    const shown = latest?.results.map(({ text }) => Number(text)) ?? [];
    const stored = (await backend.runInternal("notes:list", { book: "a" })) as string[];
    expect(shown).toEqual(stored.map(Number).sort((a, b) => b - a));
  });
});

test("a function that reads more than a hosted server allows is refused, and pages are cut to what it allows", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => undefined);
  const backend = await start();
  const text = "a".repeat(1_000_000);
  // Sixteen of these texts are 16,000,000 bytes and would fit into 16,777,216; the seventeenth
  // goes past it. Each row by itself stays under the limit for a single row.
  for (let rank = 0; rank < 17; rank++) await backend.runInternal("notes:add", { book: "a", text, rank });
  await expect(callOnce(backend).query(query("list"), { book: "a" })).rejects.toThrow("Server Error");
  expect(log.mock.lastCall?.[1]).toMatchObject({ message: expect.stringContaining("16777216 bytes read") });
  // Two rows stay below 3,000,000 bytes; the third, with its other fields, goes past it. The page
  // ends with that row although 17 were asked for, and its status says that it was cut.
  const paginationOpts = { numItems: 17, cursor: null, maximumBytesRead: 3_000_000 };
  const part = await callOnce(backend).query(query("page"), { book: "a", paginationOpts });
  expect(part).toMatchObject({ page: Array(3).fill({ text }), isDone: false, pageStatus: "SplitRequired" });
});

test("a cursor of another query starts the reader over", async () => {
  const backend = await start();
  const page = (book: string, cursor: string | null) =>
    callOnce(backend).query(query("page"), { book, paginationOpts: { numItems: 1, cursor } });
  for (const text of ["x", "y"]) await backend.runInternal("notes:add", { book: "a", text });
  // The newest note comes first, so this page holds "y" and the cursor leads on to "x". The same
  // cursor is refused for book b, because it belongs to the query with the arguments it was given
  // for.
  const { continueCursor } = await page("a", null);
  expect(await page("a", continueCursor)).toMatchObject({ page: [{ text: "x" }], isDone: true });
  const refusal = { message: expect.stringContaining("InvalidCursor"), data: { paginationError: "InvalidCursor" } };
  await expect(page("b", continueCursor)).rejects.toMatchObject(refusal);
  await expect(page("a", "nonsense")).rejects.toMatchObject(refusal);
});

test("a search finds words, the last one by its beginning, best match first", async () => {
  const backend = await start();
  for (const text of ["Lease of the barn", "Notice about a lease: lease ends", "Will"]) {
    await backend.runInternal("notes:add", { book: "a", text });
  }
  await backend.runInternal("notes:add", { book: "b", text: "lease" });
  // "lea" matches "Lease" and "lease" as a beginning. The notice has the word twice and comes
  // before the barn, though it was added later; "Will" does not match, and the note in book b is
  // outside the search.
  expect(await backend.runInternal("notes:search", { book: "a", words: "lea" })).toEqual([
    "Notice about a lease: lease ends",
    "Lease of the barn",
  ]);
});

test("a failed mutation leaves nothing and says what its caller may know", async () => {
  const log = vi.spyOn(console, "error").mockImplementation(() => undefined);
  const backend = await start();
  // One-shot calls and live connections must treat failures alike, so both go through the same
  // steps. An error meant for the caller arrives with its data; any other becomes "Server Error",
  // and its details go only to the log.
  for (const client of [callOnce(backend), connect(backend)]) {
    await expect(client.mutation(mutation("addAndRefuse"), { book: "a" })).rejects.toMatchObject({
      data: { code: "CONFLICT", message: "This book is closed." },
    });
    const fault = await client.mutation(mutation("crash"), { book: "a" }).catch((error: Error) => error.message);
    expect(fault).toContain("Server Error");
    expect(fault).not.toContain("secret");
    expect(log).toHaveBeenLastCalledWith(expect.stringContaining("notes:crash"), expect.any(Error));
    await client.mutation(mutation("addTwoKeepOne"), { book: "b" });
  }
  log.mockRestore();
  expect(await backend.runInternal("notes:list", { book: "a" })).toEqual([]);
  // One kept note from each of the two clients: what `addTwoKeepOne` gave up is gone, and the
  // mutation around it still counts.
  expect(await backend.runInternal("notes:list", { book: "b" })).toEqual(["kept", "kept"]);
});

test("outside calls reach public functions only, with the arguments they declare", async () => {
  const backend = await start();
  const client = callOnce(backend);
  const author = "0".repeat(32);
  await expect(client.mutation(mutation("addHidden"), { book: "a", text: "x" })).rejects.toThrow("no public function");
  await expect(client.mutation(mutation("list"), { book: "a" })).rejects.toThrow("is a query");
  // Each case breaks one rule. `constructor` is a name that plain objects inherit, so looking it
  // up carelessly among the declared fields would seem to find it.
  for (const [args, fault] of [
    [{ book: "a" }, 'The field "text" is missing'],
    [{ book: "a", text: "x", extra: 1 }, 'There is no field "extra"'],
    [{ book: "a", text: "x", constructor: 1 }, 'There is no field "constructor"'],
    [{ book: "a", text: "x", rank: "1" }, 'Expected a number at "rank"'],
    [{ book: "a", text: "x", parent: author }, 'an id of the table "notes"'],
  ] as const) {
    await expect(client.mutation(mutation("add"), args)).rejects.toThrow(fault);
  }
  // No client of ours sends this: the function would read a rank that it hasn't been given itself.
  const body = '{"path":"notes:add","args":{"book":"a","text":"x","__proto__":{"__proto__":{"rank":"1"}}}}';
  // Written as text because `__proto__` in an object literal sets the prototype, which
  // JSON.stringify leaves out. JSON.parse turns it into a field of the object itself, and that has
  // to be refused like any undeclared one.
  const answer = await fetch(`${backend.url}/api/mutation`, { method: "POST", body });
  expect(await answer.text()).toContain("There is no field");
});

test("a token is checked before the function runs, and its subject is the caller", async () => {
  const backend = await start();
  const ask = (token?: string) => callOnce(backend, token).query(query("whoAmI"), {});
  expect(await ask()).toBe(null);
  expect(await ask(tokenFor("ann"))).toBe("ann");
  await expect(ask(tokenFor("ann", 0))).rejects.toThrow("Token expired");
  await expect(ask("forged")).rejects.toThrow("InvalidAuthHeader");
});

test("a live connection signs in, renews an expired token by itself and signs out", async () => {
  const backend = await start();
  const client = connect(backend);
  const seen: (string | null)[] = [];
  const asked: boolean[] = [];
  let subject = "ann";
  // The client asks once for whatever token there is and then for a fresh one, hence false and
  // true. The lifetime grows with each request, 61 and then 62, so the tokens differ even for the
  // same subject.
  client.setAuth(async ({ forceRefreshToken }) => {
    asked.push(forceRefreshToken);
    return tokenFor(subject, 60 + asked.length);
  });
  client.onUpdate(query("whoAmI"), {}, (name) => seen.push(name));
  await eventually(() => expect(asked).toEqual([false, true]));
  await eventually(() => expect(seen).toEqual(["ann"]));

  subject = "bob";
  // The clock moves further than either token lasts. The mutation then meets an expired token, and
  // the client has to fetch one for bob and still get the note stored exactly once.
  await backend.advanceClock(100_000);
  await client.mutation(mutation("add"), { book: "a", text: "after the token ran out" });
  await eventually(() => expect(seen).toEqual(["ann", "bob"]));
  expect(await backend.runInternal("notes:list", { book: "a" })).toEqual(["after the token ran out"]);

  client.client.clearAuth();
  await eventually(() => expect(seen).toEqual(["ann", "bob", null]));
});

test("an action that is at work when the token runs out is answered all the same", async () => {
  const backend = await start();
  const client = connect(backend);
  client.setAuth(async () => tokenFor("ann", 60));
  const add = (text: string) => client.mutation(mutation("add"), { book: "a", text });
  await add("one");
  // Not awaited, so that the action is under way while the clock moves and the next mutation makes
  // the client renew its token. The Convex client fails an action whose connection is lost, so an
  // answer shows that renewing kept it.
  const copied = client.action(action("copySlowly"), { from: "a", to: "b" });
  await add("two");
  await backend.advanceClock(100_000);
  await add("three");
  expect(await copied).toBe(null);
});
