/*
 * Drives TransientQueryRetry with a played query whose answer the tests set by hand. A test
 * subscribes through the wrapped watch, puts in an answer or an error, and reads it as a screen
 * would. Fake timers then carry the retry through dropping the subscription, subscribing again and
 * giving up.
 */
import { ConvexError } from "convex/values";
import { beforeEach, expect, test, vi } from "vitest";
import { queryRetryKey, TransientQueryRetry } from "./transient-retry";

/** One query at the backend: what it answers now, and who is subscribed. */
function playQuery() {
  const listeners = new Set<() => void>();
  const query = {
    answer: undefined as unknown,
    listeners,
    watch: {
      onUpdate: (callback: () => void) => {
        listeners.add(callback);
        return () => listeners.delete(callback);
      },
      // Throws a stored error instead of returning it, since that is how a failed query reaches
      // its reader.
      localQueryResult: () => {
        if (query.answer instanceof Error) throw query.answer;
        return query.answer;
      },
    },
  };
  return query;
}

const failure = new Error("[Request ID: 1] Server Error");
let retry: TransientQueryRetry;
let reported: string[];

beforeEach(() => {
  vi.useFakeTimers();
  reported = [];
  retry = new TransientQueryRetry({
    now: Date.now,
    schedule: setTimeout,
    // Deferred by a timer and not a microtask, so that the step happens only when a test moves the
    // clock.
    defer: (run) => setTimeout(run, 0),
    reportTransient: (_error, name) => reported.push(name),
  });
  // Vitest runs a function returned from beforeEach after the test.
  return () => vi.useRealTimers();
});

test("a screen keeps its answer while the query is subscribed afresh", () => {
  const query = playQuery();
  const watch = retry.wrap("k", "chats:list", query.watch);
  const redraw = vi.fn();
  watch.onUpdate(redraw);
  query.answer = ["a chat"];
  expect(watch.localQueryResult()).toEqual(["a chat"]);

  query.answer = failure;
  // The read itself notices the failure and reports it, yet still gives the last good answer. The
  // old subscription goes a moment later, in the deferred step.
  expect(watch.localQueryResult()).toEqual(["a chat"]);
  expect(reported).toEqual(["chats:list"]);
  vi.advanceTimersByTime(1);
  expect(query.listeners.size).toBe(0);

  vi.advanceTimersByTime(750);
  expect(query.listeners.size).toBe(1);
  expect(redraw).toHaveBeenCalledTimes(1);
  query.answer = undefined;
  expect(watch.localQueryResult()).toBeUndefined();
  query.answer = ["another chat"];
  expect(watch.localQueryResult()).toEqual(["another chat"]);

  // A good answer came in between, so this failure starts a new round and is reported again.
  query.answer = failure;
  watch.localQueryResult();
  expect(reported).toHaveLength(2);
});

test("the same failure surfaces after its grace, another one at once", () => {
  for (const [next, isHidden] of [
    [failure, true],
    [new Error("Server Error: other"), false],
  ] as const) {
    const query = playQuery();
    // Each case has its own key, because the retry keeps its state by key and the first case would
    // otherwise reach into the second.
    const watch = retry.wrap(next.message, "chats:list", query.watch);
    const redraw = vi.fn();
    watch.onUpdate(redraw);
    query.answer = failure;
    watch.localQueryResult();
    vi.advanceTimersByTime(800);
    query.answer = next;
    // Nothing was ever answered here, so a hidden failure reads as undefined, like a query that is
    // still loading.
    if (isHidden) expect(watch.localQueryResult()).toBeUndefined();
    else expect(() => watch.localQueryResult()).toThrow(next);
    vi.advanceTimersByTime(10_000);
    expect(redraw).toHaveBeenCalledTimes(2);
    expect(() => watch.localQueryResult()).toThrow(next);
  }
});

test("nothing is left behind when the last screen goes during the wait", () => {
  const query = playQuery();
  const watch = retry.wrap("k", "chats:list", query.watch);
  const stop = watch.onUpdate(() => {});
  query.answer = failure;
  watch.localQueryResult();
  stop();
  vi.advanceTimersByTime(20_000);
  // The new subscription that was due must not come, as nobody is left to end it.
  expect(query.listeners.size).toBe(0);
  watch.localQueryResult();
  // A second report shows that the first failure was forgotten together with the last screen.
  expect(reported).toHaveLength(2);
});

test("refusals and other failures reach the screen unchanged", () => {
  const query = playQuery();
  // The first has the text of a passing failure but the type of a deliberate refusal, and the type
  // decides.
  for (const error of [new ConvexError("Server Error"), new Error("Could not find function")]) {
    query.answer = error;
    expect(() => retry.read("k", "chats:list", query.watch)).toThrow(error);
  }
  expect(reported).toEqual([]);
});

// Order does not matter in nested objects either, and leaving the arguments out equals passing an
// empty object.
test("arguments in any order are the same query", () => {
  const key = queryRetryKey("a:b", { x: 1, y: { b: [1], a: null } });
  expect(queryRetryKey("a:b", { y: { a: null, b: [1] }, x: 1 })).toBe(key);
  expect(queryRetryKey("a:b")).toBe(queryRetryKey("a:b", {}));
});
