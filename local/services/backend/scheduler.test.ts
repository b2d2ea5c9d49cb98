/*
 * Starts real backends, lets functions leave calls for later, and reads from the lists of notes
 * which of them ran. Hours pass by moving the backend's clock, while the tests on actions and long
 * chains wait in real time. Tests about a restart hand the same data folder to two backends in
 * turn, and the first must have stopped before the second starts, since a folder is locked by one
 * process.
 */
import { afterEach, expect, test, vi } from "vitest";
import { callOnce, connect, eventually, mutation, newFolder, query, start, stopAll, tokenFor } from "./testing/start";

afterEach(stopAll);

const HOUR = 3_600_000;

test("a scheduled call waits for its time, also over a restart, and sees the moved clock", async () => {
  const data = newFolder();
  const first = await start({ data });
  await first.runInternal("notes:addLater", { book: "a", text: "later", afterMs: HOUR });
  const job = await first.runInternal("notes:addLater", { book: "a", text: "cancelled", afterMs: HOUR });
  await first.runInternal("notes:cancelLater", { job });
  // Half of the hour is not enough, so the list must still be empty here and the call must outlive
  // the stop as a stored row.
  await first.advanceClock(HOUR / 2);
  expect(await first.runInternal("notes:list", { book: "a" })).toEqual([]);
  await first.stop();

  const second = await start({ data });
  // Taken before the clock moves: a rank above it lies an hour ahead of the real time, so it
  // cannot stem from an unmoved clock.
  const due = Date.now() + HOUR;
  // The read below does not poll, so this request must be answered only after the due call has
  // run.
  const answer = await fetch(`${second.url}/local/clock`, {
    method: "POST",
    headers: { "content-type": "application/json" },
    body: JSON.stringify({ advanceMs: HOUR }),
  });
  expect(answer.status).toBe(200);
  const paginationOpts = { numItems: 10, cursor: null };
  const { page } = (await second.runInternal("notes:page", { book: "a", paginationOpts })) as never;
  expect(page).toMatchObject([{ text: "later" }]);
  expect((page as { rank: number }[])[0]?.rank).toBeGreaterThan(due);
});

test("a call that another one has scheduled keeps its time when the clock has been moved", async () => {
  const backend = await start();
  await backend.advanceClock(HOUR);
  // Both calls are due half an hour after the moved clock. Reckoned from the real time, they would
  // lie half an hour in the past and run at once.
  await backend.runInternal("notes:cancelAll", { afterMs: HOUR / 2 });
  await connect(backend).mutation(mutation("addLater"), { book: "a", text: "not yet", afterMs: HOUR / 2 });
  // Nothing signals that a call did not run, so the test leaves a moment in which a wrong one
  // would show.
  await new Promise((done) => setTimeout(done, 100));
  expect(await backend.runInternal("notes:list", { book: "log" })).toEqual([]);
  expect(await backend.runInternal("notes:list", { book: "a" })).toEqual([]);
});

test("a scheduled call that cancels all others, and itself, has run once", async () => {
  const backend = await start();
  await backend.runInternal("notes:cancelAll", { afterMs: 60_000 });
  await backend.runInternal("notes:addLater", { book: "a", text: "never", afterMs: HOUR });
  // Passes the minute of the cancelling call but not the hour of the other, which is therefore
  // still pending and counted with it: two. The next move passes that hour, too, and shows that
  // the cancelled note stays away.
  await backend.advanceClock(HOUR / 2);
  await backend.advanceClock(HOUR);
  expect(await backend.runInternal("notes:list", { book: "log" })).toEqual(["cancelled 2"]);
  expect(await backend.runInternal("notes:list", { book: "a" })).toEqual([]);
});

test("an action that a stop cut off runs again with the next start", async () => {
  const data = newFolder();
  const first = await start({ data });
  await first.runInternal("notes:add", { book: "a", text: "one" });
  await first.runInternal("notes:copyLater", { from: "a", to: "b" });
  // Gives the action time to begin, so that the stop finds it in progress rather than pending.
  await new Promise((done) => setTimeout(done, 20));
  await first.stop();

  const second = await start({ data });
  await eventually(async () => expect(await second.runInternal("notes:list", { book: "b" })).toEqual(["one"]));
  await second.advanceClock(0);
  // Looking again after the first success would reveal a second copy.
  expect(await second.runInternal("notes:list", { book: "b" })).toEqual(["one"]);
});

test("a recurring call comes once a day", async () => {
  const backend = await start();
  for (const [hours, times] of [
    [24, 1],
    [24, 2],
    // A longer sleep does not make up for every day.
    [72, 3],
  ] as const) {
    // Three days add one entry, because `queueRecurring` inserts one call for each due row and
    // reckons the next time from the present clock, not from the missed one.
    await backend.advanceClock(hours * HOUR);
    expect(await backend.runInternal("notes:list", { book: "nightly" })).toHaveLength(times);
  }
});

test("work in many steps holds up nobody who calls meanwhile", async () => {
  const backend = await start();
  await callOnce(backend).mutation(mutation("countDown"), { book: "a", left: 2000 });
  const counted = async () => ((await callOnce(backend).query(query("list"), { book: "a" })) as string[]).length;
  // A count below 2000 shows that the query got in between two steps. The scheduler gives up its
  // turn after each job for this.
  expect(await counted()).toBeLessThan(2000);
  await vi.waitFor(async () => expect(await counted()).toBe(2000), { timeout: 60_000 });
});

test("whoever leaves much slow work for later holds up nobody else's", async () => {
  const backend = await start();
  await backend.runInternal("notes:add", { book: "a", text: "one" });
  const [ann, bob] = [callOnce(backend, tokenFor("ann")), callOnce(backend, tokenFor("bob"))];
  for (let count = 0; count < 60; count++) await ann.mutation(mutation("copyLater"), { from: "a", to: "ann" });
  await bob.mutation(mutation("copyLater"), { from: "a", to: "bob" });
  const copies = (book: string) => backend.runInternal("notes:list", { book });
  await vi.waitFor(async () => expect(await copies("bob")).toHaveLength(1), { timeout: 30_000 });
  // Strictly first come, first served, Bob's copy would begin after all 60 of Ann's, with at most
  // 15 of them still running among the 16 actions allowed. At least 45 would be done by then, so
  // fewer than 40 means that he was let ahead.
  expect(((await copies("ann")) as string[]).length).toBeLessThan(40);
  await vi.waitFor(async () => expect(await copies("ann")).toHaveLength(60), { timeout: 60_000 });
});
