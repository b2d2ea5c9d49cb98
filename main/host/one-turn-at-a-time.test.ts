/*
 * Drives a turn table whose dependencies are stubs reading the variables below at call time, so a
 * test changes the world between two turns by assigning to one of them. Sessions land in a list in
 * the order they are built, and the abort signal on each tells whether the table has ended it. The
 * fake engine echoes what it was given, which lets the tests read the model's message back from
 * the updates. Before each test the variables are reset, but the record of heard words is not.
 */
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import type { QueryUpdate } from "../../shared/chat";
import type { SessionOwner } from "../account/signed-in-user";
import { type ImportGateOutcome, SETTLED } from "./arriving-documents-gate";
import { type AgentSession, createTurnTable, type EndedTurn } from "./one-turn-at-a-time";

let owner: SessionOwner | undefined;
let built: (AgentSession & { prompts: string[] })[];
let counts: Record<string, number>;
/**
 * Milliseconds that building a session takes, read when the build begins; a test raises it to
 * catch a turn that is still starting.
 */
let buildMs: number;
let imported: ImportGateOutcome;
let ended: EndedTurn[];
/**
 * While undefined, the table skips its check for missed questions and keeps the session.
 */
let questionBefore: string | undefined;
let readMs: number;
let beats: number;
let surroundings: string | undefined;

/** An engine that streams words until it is stopped or told to end. */
function makeSession(sessionOwner: SessionOwner | undefined): AgentSession & { prompts: string[] } {
  const abort = new AbortController();
  const prompts: string[] = [];
  return {
    prompts,
    engine: {
      async *run(message): AsyncGenerator<QueryUpdate> {
        seen.push(message);
        yield { type: "token", content: message };
        // Holds the reply open until the signal is aborted, and only for exactly "long": with a
        // reminder in front, the message would no longer match and the run would end at once.
        while (message === "long" && !abort.signal.aborted) await new Promise((done) => setTimeout(done, 1));
        const stopReason = abort.signal.aborted ? "User aborted" : "end_turn";
        yield { type: "completed", text: "", turnCount: 1, totalInputTokens: 0, totalOutputTokens: 0, stopReason };
      },
      interject: () => true,
      untrustedFenceNonce: "secret",
      // Shares the controller with the session's own `abort` field, so the second abort that the
      // table makes when ending a session changes nothing.
      abort: () => abort.abort(),
      updateSystemPrompt: (text) => prompts.push(text),
    },
    matterId: "m1",
    model: "anthropic/claude-sonnet-5",
    abort,
    createdAt: 0,
    lastTurnAt: 0,
    running: false,
    gateTurn: { current: { modelMessage: "", message: "", effort: "normal" } },
    papers: { begin: () => undefined, list: () => [{ path: "Generated Documents/Memo.md", at: 1 }] },
    // The speaker is undefined for a turn's own message and set for an interjection.
    hear: (text, speaker) => heard.push([text, speaker]),
    prompt: { text: "old", next: async () => "new" },
    owner: sessionOwner,
  };
}

/**
 * Grows through all tests, so a test must look at its tail, not at its length.
 */
const heard: [text: string, speaker?: string][] = [];
/** What happened, in its order. */
let seen: string[] = [];

function setUp() {
  // Started adds one and settled takes one away, so `counts.running` is the number of turns now
  // running on a matter.
  const count = (name: string, by: number) => (matterId: string | undefined) => {
    if (matterId) counts[name] = (counts[name] ?? 0) + by;
  };
  return createTurnTable({
    createSession: async (_params, sessionOwner) => {
      await new Promise((done) => setTimeout(done, buildMs));
      const session = makeSession(sessionOwner);
      built.push(session);
      return session;
    },
    currentOwner: () => owner,
    earlierStored: async () => undefined,
    questionBefore: async () => {
      if (readMs > 0) await new Promise((done) => setTimeout(done, readMs));
      return questionBefore;
    },
    leaveUnjoined: async (matterId) => {
      // The pause proves that the turn waits for this: were it merely begun, a reused session
      // would get its message first and `seen` would be in the wrong order.
      await new Promise((done) => setTimeout(done, 1));
      seen.push(`left what is not joined to ${matterId}`);
    },
    surroundingsOf: async () => surroundings,
    imports: { waitForCorpusImports: async () => imported, isWaiting: () => false, cancel() {}, clear() {} },
    afterTurn: (turn) => ended.push(turn),
    beat: async () => beats++,
    onTurn: { started: count("running", 1), settled: count("running", -1) },
    // Throwing brings to light what the table would otherwise report and carry on from, such as a
    // failed or timed-out read.
    reportError: (_area, error) => {
      throw error;
    },
  });
}

const turn = (message: string) => ({ conversationId: "c1", matterId: "m1", message });
const ending = (updates: QueryUpdate[]) =>
  updates.flatMap((update) => (update.type === "completed" ? [update.stopReason] : []));

beforeEach(() => {
  questionBefore = undefined;
  // The same value on every turn counts as unchanged surroundings, so by default the session is
  // reused.
  surroundings = "alone";
  seen = [];
  readMs = 0;
  beats = 0;
  owner = { userId: "anna", orgId: "firm" };
  built = [];
  counts = {};
  buildMs = 0;
  imported = SETTLED;
  ended = [];
  vi.spyOn(console, "log").mockReturnValue();
});

test("a chat keeps its session and reads its prompt anew, until somebody else signs in", async () => {
  const table = setUp();
  await table.startTurn(turn("one"), () => undefined);
  await table.startTurn(turn("two"), () => undefined);
  expect(built).toHaveLength(1);
  // The first turn builds the session and updates no prompt; the reuse in the second gives the
  // single "new".
  expect(built[0]?.prompts).toEqual(["new"]);
  owner = { userId: "ben", orgId: "firm" };
  await table.startTurn(turn("three"), () => undefined);
  expect(built).toHaveLength(2);
  expect(built[0]?.abort.signal.aborted).toBe(true);
});

test("before each turn, also of a chat that goes on, what is joined to the matter no longer is taken away", async () => {
  const table = setUp();
  for (const message of ["one", "two"]) await table.startTurn(turn(message), () => undefined);
  expect(built).toHaveLength(1);
  const left = "left what is not joined to m1";
  expect(seen).toEqual([left, "one", left, "two"]);
});

test("what was read for the firm alone, or in a matter that is joined no longer, is not known to the next turn", async () => {
  const table = setUp();
  const ask = () => table.startTurn(turn("one"), () => undefined);
  await ask();
  surroundings = "with a guest";
  await ask();
  await ask();
  // Nobody could be asked.
  surroundings = undefined;
  await ask();
  // "alone" builds the first session, "with a guest" differs and builds the second, the third turn
  // matches it, and undefined counts as unknown, not as changed. Four turns thus make two
  // sessions.
  expect(built.map(({ abort }) => abort.signal.aborted)).toEqual([true, false]);
});

test("a chat that was moved to a matter works there, and no longer in its user's own folder", async () => {
  const table = setUp();
  await table.startTurn(turn("one"), () => undefined);
  // The fake session says "m1" whatever it was built for, so a further turn in "m2" would end this
  // one as well.
  await table.startTurn({ ...turn("two"), matterId: "m2" }, () => undefined);
  expect(built.map(({ abort }) => abort.signal.aborted)).toEqual([true, false]);
});

test("what the host has changed since the last reply is told once, before the next message", async () => {
  const table = setUp();
  table.tellAssistant("c1", "An authority was filled in.");
  const heard: QueryUpdate[] = [];
  for (const message of ["one", "two"]) await table.startTurn(turn(message), (update) => heard.push(update));
  const said = heard.flatMap((update) => (update.type === "token" ? [update.content] : []));
  // The news is dropped once it has been put before a message, so "two" arrives bare.
  expect(said).toEqual(["<system-reminder>\nAn authority was filled in.\n</system-reminder>\n\none", "two"]);
});

test("a session that missed what a colleague asked in the chat gives way to one that has read it", async () => {
  const table = setUp();
  await table.startTurn(turn("one"), () => undefined);
  // Equals what the session was last asked, so it has missed nothing and stays.
  questionBefore = "one";
  await table.startTurn(turn("two"), () => undefined);
  expect(built).toHaveLength(1);
  questionBefore = "a colleague's";
  // Also on a busy computer.
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Longer than the 3 s that a prompt read may take, but within the 30 s for this one. With the
  // shorter limit the question would count as unread and the old session would stay.
  readMs = 10_000;
  const asked = table.startTurn(turn("three"), () => undefined);
  await vi.advanceTimersByTimeAsync(20_000);
  await asked;
  expect(built).toHaveLength(2);
});

test("a question that gave way to the next before it was put to the session is not unknown to that one", async () => {
  const table = setUp();
  await table.startTurn(turn("one"), () => undefined);
  // Both start in the same tick, so "three" finds "two" still being prepared and ends the session
  // that "two" had meant to reuse.
  await Promise.all(["two", "three"].map((message) => table.startTurn(turn(message), () => undefined)));
  // The next session reads both from the chat.
  expect(built.map(({ abort }) => abort.signal.aborted)).toEqual([true, false]);
});

test("of two starts on one chat only the later runs, and Stop reaches it", async () => {
  buildMs = 5;
  const table = setUp();
  const first: QueryUpdate[] = [];
  const second: QueryUpdate[] = [];
  const both = [
    table.startTurn(turn("long"), (update) => first.push(update)),
    table.startTurn(turn("long"), (update) => second.push(update)),
  ];
  // An interjection is refused until the session runs, so wait for its first word.
  await vi.waitFor(() => expect(second).toContainEqual({ type: "token", content: "long" }));
  expect(counts.running).toBe(1);
  expect(table.interjectTurn("c1", "and the deposit?")).toBe(true);
  expect(table.interjectTurn("c1", "my number is 555-0100", "Ada")).toBe(true);
  expect(heard.slice(-2).map(([, speaker]) => speaker)).toEqual(["user-note", "colleague-note"]);
  table.cancelTurn("c1");
  await Promise.all(both);
  // Just the notice that it was stopped before it ran: no token, and no count in `running`.
  expect(first).toHaveLength(1);
  expect([ending(first), ending(second)]).toEqual([["User aborted"], ["User aborted"]]);
  expect(counts.running).toBe(0);
  expect(table.interjectTurn("c1", "too late")).toBe(false);
});

test("the later question runs also when the earlier one comes after it, and on a session that has read both", async () => {
  const table = setUp();
  await table.startTurn({ ...turn("one"), order: 1 }, () => undefined);
  const endings: Record<string, unknown[]> = {};
  const ask = async (message: string, order: number) => {
    const updates: QueryUpdate[] = [];
    await table.startTurn({ ...turn(message), order }, (update) => updates.push(update));
    endings[message] = ending(updates);
  };
  // "three" has already picked the old session when "two" arrives. "two" ends that session, then
  // stops because 2 is below 3, and "three" finds its session aborted and builds another.
  await Promise.all([ask("three", 3), ask("two", 2)]);
  expect(endings).toEqual({ two: ["User aborted"], three: ["end_turn"] });
  expect(built.map(({ abort }) => abort.signal.aborted)).toEqual([true, false]);
});

test("a reply is kept alive also while its turn waits for documents, and no longer than it runs", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  buildMs = 200_000;
  const running = setUp().startTurn(turn("one"), () => undefined);
  await vi.advanceTimersByTimeAsync(180_000);
  // One beat per 45 s gives 45, 90, 135 and 180 s. The build ends at about 200 s, before the fifth
  // beat at 225 s.
  expect(beats).toBe(4);
  await vi.advanceTimersByTimeAsync(600_000);
  await running;
  expect(beats).toBe(4);
});

test("signing out stops what runs and what is being built", async () => {
  const table = setUp();
  const running = table.startTurn(turn("long"), () => undefined);
  await vi.waitFor(() => expect(built[0]?.running).toBe(true));
  buildMs = 5;
  const updates: QueryUpdate[] = [];
  const starting = table.startTurn({ ...turn("x"), conversationId: "c2" }, (update) => updates.push(update));
  // One running session and one start still being prepared make two.
  expect(table.clearAllAgentSessions("signed out")).toBe(2);
  await Promise.all([running, starting]);
  expect(ending(updates)).toEqual(["User aborted"]);
});

test("only a session that has been idle for half an hour is swept", async () => {
  const table = setUp();
  await table.startTurn(turn("one"), () => undefined);
  expect(table.sweepIdleSessions(Date.now() + 29 * 60_000)).toBe(0);
  // The limit is 30 minutes since the last activity, and the time is passed in, so no clock needs
  // faking.
  expect(table.sweepIdleSessions(Date.now() + 31 * 60_000)).toBe(1);
});

test("the model hears of missing documents first, and only a turn that ended by itself is looked over", async () => {
  const table = setUp();
  imported = { ...SETTLED, failed: ["a.pdf"], failedCount: 1 };
  const heard: QueryUpdate[] = [];
  const running = table.startTurn(turn("short"), (update) => {
    heard.push(update);
    // Must be called during the turn, whose start empties the set of families. It runs for both
    // updates, yet the set keeps one entry.
    table.noteServedFamily("c1", "abc123");
  });
  await running;
  expect(heard[0]).toMatchObject({ content: expect.stringMatching(/^<system-reminder>.*a\.pdf.*\n\nshort$/s) });
  expect(built[0]?.gateTurn.current.message).toBe("short");
  expect(ended).toMatchObject([{ matterId: "m1", effort: "normal", reviewExclude: ["abc123"] }]);

  // Without this the reminder would stand before "long" and the engine would not keep running.
  imported = SETTLED;
  const stopped = table.startTurn(turn("long"), () => undefined);
  await vi.waitFor(() => expect(built[0]?.running).toBe(true));
  table.cancelTurn("c1");
  await stopped;
  // Cancelling took the session out of the table, so the turn's end is not passed on although a
  // paper is listed.
  expect(ended).toHaveLength(1);
});
