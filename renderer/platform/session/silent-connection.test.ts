/*
 * Runs watchSilence on fake timers against a network that a test can switch off, and collects its
 * reports in one list, in order. The connection counts as open from the start through heard(),
 * without which questions and looks do nothing.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { watchSilence } from "./silent-connection";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function connection() {
  const seen: string[] = [];
  const network = { isThere: true };
  const watch = watchSilence({
    canReach: async () => network.isThere,
    restart: () => seen.push("restart"),
    onChange: (isSilent) => seen.push(isSilent ? "silent" : "back"),
  });
  watch.heard();
  return { watch, seen, network, pass: (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000) };
}

test("a lost network is noticed soon after a question, and at the latest when the server's sign of life is missing", async () => {
  const asking = connection();
  const idle = connection();
  asking.network.isThere = false;
  idle.network.isThere = false;
  asking.watch.asked();
  // The question moves the look forward to 1.5 seconds, while the idle connection waits for its 20
  // seconds of quiet.
  await asking.pass(3);
  expect([asking.seen, idle.seen]).toEqual([["silent"], []]);
  await asking.pass(20);
  expect(idle.seen).toEqual(["silent"]);
});

test("once the network is back, a connection that stays silent is made anew, at most once a minute", async () => {
  const { watch, seen, network, pass } = connection();
  const lose = async () => {
    network.isThere = false;
    await watch.look();
    network.isThere = true;
    await pass(3);
  };
  await lose();
  expect(seen.splice(0)).toEqual(["silent", "back", "restart"]);
  // About three seconds after the first restart, well within the minute, so the network is
  // reported back but nothing is restarted.
  await lose();
  expect(seen).toEqual(["silent", "back"]);
});

test("a question that takes long is no lost connection", async () => {
  const { watch, seen, pass } = connection();
  watch.asked();
  await pass(120);
  expect(seen).toEqual([]);
});
