/*
 * Plays whole turns through the local turn functions, with a scripted agent on one side and a
 * recording backend on the other. A test opens a chat, runs or resumes a turn in it, sends updates
 * to the subscribed listeners, and moves a fake clock so that waiting writes and promises get
 * their chance. It then compares what the backend was given: the latest patch of each message, the
 * continuations after a note, and answers delivered late. Updates carry the id of the turn last
 * started, unless a test sets another to play events of a different turn.
 */
import { ConvexError } from "convex/values";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import type { AgentEvent, AgentUpdate, ContentBlock } from "../../../shared/chat";
import { resumeLocalTurn, runLocalTurn } from "./local-turn";
import type { AssistantMessagePatch } from "./persist-limits";
import { cancelLocalTurn, hasLocalTurn, interjectLocalTurn, takeOverLocalTurn } from "./running-turns";
import type { ChatId, Continuation, LateCompletion, MessageId } from "./turn-driver";

// Writes wait on timers, so time stands still until a test calls tick.
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The code is what counts: the stored reply stops streaming on PRECONDITION_FAILED, while after
 * other errors it only reports and tries again with the next change.
 */
const closed = () => new ConvexError({ code: "PRECONDITION_FAILED", message: "closed" });
/**
 * Flattens a message for comparison. A tool call shows as its status in angle brackets, so "So
 * far<error>" is a text followed by a step that ended in error.
 */
const text = (content: ContentBlock[] = []) =>
  content
    .map((block) => (block.type === "text" ? block.text : `<${block.type === "tool_call" ? block.status : ""}>`))
    .join("");

/**
 * Running turns are looked up by chat id alone, so each opened chat gets a new id and cannot meet
 * a turn from an earlier test.
 */
let chats = 0;

/** A chat with a turn of a played agent, and a backend that notes what is written into which row. */
function openChat() {
  const chatId = `chat${++chats}` as ChatId;
  const listeners = new Set<(event: AgentEvent) => void>();
  // Holds the last patch of each message, which is enough because every patch carries the whole
  // content; `writes` keeps all of them in order.
  const rows: Record<string, AssistantMessagePatch> = {};
  const writes: AssistantMessagePatch[] = [];
  const late: LateCompletion[] = [];
  const continuations: Continuation[] = [];
  const closedRows = new Set<string>();
  let turnId: string | undefined;
  const agent = {
    start: vi.fn(async (turn: { turnId?: string }) => {
      turnId = turn.turnId;
    }),
    cancel: vi.fn(async () => {}),
    interject: vi.fn(async () => true),
    onEvent: (listener: (event: AgentEvent) => void) => {
      listeners.add(listener);
      return () => void listeners.delete(listener);
    },
  };
  const writers = {
    patchAssistant: vi.fn(async (patch: AssistantMessagePatch) => {
      // The refusal comes before anything is noted: a refused patch is missing from both `writes`
      // and `rows`, but the mock still counts the call.
      if (closedRows.has(patch.assistantMessageId)) throw closed();
      writes.push(patch);
      rows[patch.assistantMessageId] = patch;
    }),
    markAlive: vi.fn(async () => ({ live: true })),
    appendLateCompletion: async (completion: LateCompletion) => void late.push(completion),
    continueTurn: vi.fn(async (continuation: Continuation) => {
      continuations.push(continuation);
      // Counted after the push, so the first continuation opens row2 and the second row3; row1 is
      // the message the turn began with.
      return { assistantMessageId: `row${continuations.length + 1}` as MessageId };
    }),
  };
  const base = { agent, ...writers, chatId, assistantMessageId: "row1" as MessageId };
  return {
    chatId,
    agent,
    writers,
    rows,
    writes,
    late,
    continuations,
    closedRows,
    listeners,
    run: () => runLocalTurn({ ...base, message: "Did the lease renew?" }),
    resume: (blocks: ContentBlock[]) => resumeLocalTurn({ ...base, blocks, toolEvents: [] }),
    say: (...updates: (AgentUpdate | string)[]) => {
      for (const update of updates) {
        const spoken: AgentUpdate = typeof update === "string" ? { type: "token", content: update } : update;
        // The copy settles who hears this update: a listener that is added or removed during the
        // round makes no difference until the next one.
        for (const listener of Array.from(listeners)) listener({ conversationId: chatId, turnId, update: spoken });
      }
    },
    setTurnId: (id: string) => {
      turnId = id;
    },
  };
}

/**
 * `whole` is the final text as the agent reports it. Tests that leave it out expect the streamed
 * words to stand.
 */
const completed = (whole = "", stopReason = "end_turn"): AgentUpdate => ({
  type: "completed",
  text: whole,
  turnCount: 1,
  totalInputTokens: 0,
  totalOutputTokens: 0,
  stopReason,
});
const done: AgentUpdate = { type: "done" };
/**
 * No result ever follows this call, so the step is still running when its message ends and must be
 * stored as an error.
 */
const step: AgentUpdate = { type: "tool-call-start", toolCallId: "t", toolName: "run", toolInput: {} };
const note: AgentUpdate = { type: "interjected", partialText: "", note: "", afterCompletion: false };
/**
 * `input` is what one call used and `total` the engine's running count; the same numbers serve for
 * output tokens.
 */
const cost = (input: number, total: number): AgentUpdate => ({
  type: "cost",
  inputTokens: input,
  outputTokens: input,
  totalInputTokens: total,
  totalOutputTokens: total,
});
/**
 * Even with 0 milliseconds this lets pending promise callbacks run, which is all that ending a
 * message needs.
 */
const tick = (ms = 0) => vi.advanceTimersByTimeAsync(ms);

describe("a turn", () => {
  test("is written at most four times a second, and whole when it ends", async () => {
    const chat = openChat();
    chat.run();
    for (let i = 0; i < 10; i++) {
      chat.say("word ");
      await tick(100);
    }
    // The wait of 250 ms starts with a word, not with the previous write. Words at 0, 300 and 600
    // ms lead to writes at 250, 550 and 850; the word at 900 would be written at 1150, after the
    // loop is over.
    expect(chat.writes).toHaveLength(3);
    chat.say(completed(), done);
    await tick();
    expect(chat.rows.row1).toMatchObject({ status: "complete", stopReason: "end_turn" });
    expect(text(chat.rows.row1?.content)).toBe("word ".repeat(10));
    expect(chat.listeners.size).toBe(0);
    expect(hasLocalTurn(chat.chatId)).toBe(false);
  });

  test("waits with the next write while one is out, and loses none of the words", async () => {
    const chat = openChat();
    chat.run();
    let answer = () => {};
    // Holds the first write open until `answer` is called. Because this replaces the recording
    // version once, that write does not appear in `rows`.
    chat.writers.patchAssistant.mockImplementationOnce(() => new Promise((resolve) => (answer = () => resolve())));
    chat.say("one ");
    await tick(1000);
    chat.say("two");
    await tick(1000);
    expect(chat.writers.patchAssistant).toHaveBeenCalledTimes(1);
    answer();
    await tick(250);
    expect(text(chat.rows.row1?.content)).toBe("one two");
  });

  test("that cannot start says why in the chat", async () => {
    const chat = openChat();
    chat.agent.start.mockRejectedValueOnce(new Error("no agent"));
    chat.run();
    await tick();
    expect(chat.rows.row1).toMatchObject({ status: "error", errorMessage: "no agent" });
  });

  test("keeps everything said when it is stopped, and ignores its own echo in the next turn", async () => {
    const chat = openChat();
    chat.run();
    chat.say("So far", step);
    // What the engine sends after a stop. It is kept back here and played only once the next turn
    // is running.
    const stoppedEvents = [completed("", "User aborted"), done];
    expect(cancelLocalTurn(chat.chatId)).toBe(true);
    await tick();
    expect(chat.rows.row1).toMatchObject({ status: "complete", stopReason: "Stopped by user" });
    expect(text(chat.rows.row1?.content)).toBe("So far<error>");

    chat.run();
    chat.say("Anew");
    // The id has to change before the old events are sent: it is all that tells them from the end
    // of the new turn, which must stay "streaming".
    chat.setTurnId("the-stopped-turn");
    chat.say(...stoppedEvents);
    await tick(250);
    expect(chat.rows.row1).toMatchObject({ status: "streaming", content: [{ text: "Anew" }] });
    cancelLocalTurn(chat.chatId);
  });

  test("counts only its own tokens, though the engine counts on from turn to turn", async () => {
    const chat = openChat();
    chat.run();
    // The first count gives 1010 - 10 = 1000 tokens that belong to others, so the first message
    // ends at 1015 - 1000 = 15. After the note the reckoning starts anew: 1022 - 7 = 1015 are
    // foreign, and 7 remain.
    chat.say(cost(10, 1010), cost(5, 1015), note, cost(7, 1022), completed());
    await tick();
    expect(chat.continuations[0]?.usage).toEqual({ inputTokens: 15, outputTokens: 15 });
    expect(chat.rows.row2?.usage).toEqual({ inputTokens: 7, outputTokens: 7 });
  });
});

describe("a note into the running turn", () => {
  test("closes the message and the answer goes on in the next, whatever comes meanwhile", async () => {
    const chat = openChat();
    chat.run();
    // All of this is said without a pause, so the second note arrives before the backend has named
    // the message that follows the first.
    chat.say("Before", step, note, "between", note, "after", completed());
    await tick();
    expect(chat.continuations.map((each) => [each.interruptedAssistantMessageId, text(each.content)])).toEqual([
      ["row1", "Before<error>"],
      ["row2", "between"],
    ]);
    expect(chat.rows.row3).toMatchObject({ status: "complete", content: [{ text: "after" }] });
  });

  test("and a stop right after it still write both messages down", async () => {
    const chat = openChat();
    chat.run();
    chat.say("Before", note, "After", step);
    cancelLocalTurn(chat.chatId);
    await tick();
    expect(text(chat.continuations[0]?.content)).toBe("Before");
    expect(text(chat.rows.row2?.content)).toBe("After<error>");
    expect(chat.rows.row2).toMatchObject({ status: "complete", stopReason: "Stopped by user" });
  });

  test("after the reply leaves its final text alone", async () => {
    const chat = openChat();
    chat.run();
    chat.say("Answer", completed(), note, "More", completed(), done);
    await tick();
    // The continuation carries no content at all, since the reply had already ended and its stored
    // text must not be written again.
    expect(chat.continuations).toEqual([{ chatId: chat.chatId, interruptedAssistantMessageId: "row1", note: "" }]);
    expect(text(chat.rows.row1?.content)).toBe("Answer");
    expect(text(chat.rows.row2?.content)).toBe("More");
  });

  test("loses no word when the backend gives no next message", async () => {
    const chat = openChat();
    chat.writers.continueTurn.mockRejectedValue(new Error("offline"));
    chat.run();
    chat.say("Before. ", note, "After.");
    await tick();
    // With no new message to go to, the turn carries on in row1, and what came before the note is
    // put in front of what follows.
    expect(text(chat.rows.row1?.content)).toBe("Before. After.");
    expect(chat.rows.row1?.status).toBe("complete");
    expect(chat.agent.cancel).toHaveBeenCalledOnce();
  });

  test("leaves everything in one message when a newer turn has the chat", async () => {
    const chat = openChat();
    // Getting the same id back means that no further message was opened, so both notes leave the
    // turn in row1.
    chat.writers.continueTurn.mockResolvedValue({ assistantMessageId: "row1" as MessageId });
    chat.run();
    chat.say("Before. ", note, "After. ", note, "At last.", completed(), done);
    await tick();
    expect(text(chat.rows.row1?.content)).toBe("Before. After. At last.");
    expect(chat.agent.cancel).not.toHaveBeenCalled(); // It would stop the newer one.
  });

  test("reaches the assistant only from the window that drives the turn", async () => {
    const chat = openChat();
    expect(await interjectLocalTurn(chat.agent, chat.chatId, "wait")).toBe(false);
    chat.run();
    expect(await interjectLocalTurn(chat.agent, chat.chatId, "wait")).toBe(true);
    cancelLocalTurn(chat.chatId);
  });
});

describe("a message that the backend has closed", () => {
  test.each([
    ["a finished answer is added below", [completed()], "Answer"],
    ["a stopped one stays away", [completed("", "User aborted")], undefined],
    ["a failed one too", [{ type: "error", error: "529" } as const], undefined],
  ])("%s", async (_, ending, delivered) => {
    const chat = openChat();
    chat.run();
    // Closed before the first write is due, so the very first patch is refused.
    chat.closedRows.add("row1");
    chat.say("Answer");
    await tick(5000);
    chat.say("!");
    await tick(5000);
    // One attempt in ten seconds: after the refusal streaming stops for good, and "!" is only kept
    // in memory until the end.
    expect(chat.writers.patchAssistant).toHaveBeenCalledTimes(1);
    chat.say(...ending, done);
    await tick();
    // The first block is the lead that announces a late answer; it is skipped so that only the
    // answer is compared.
    expect(chat.late.map((each) => text(each.content.slice(1)))).toEqual(delivered ? [`${delivered}!`] : []);
  });
});

describe("a reloaded window", () => {
  const before: ContentBlock[] = [{ type: "text", text: "The notice came " }];

  test("writes on in the message, with what was said while nobody listened", async () => {
    const chat = openChat();
    const leave = chat.resume(before);
    // Resuming a chat that is already being followed returns the same function, so no second
    // listener writes into the message.
    expect(chat.resume(before)).toBe(leave);
    chat.say("so the lease", " renewed.");
    await tick(250);
    expect(text(chat.rows.row1?.content)).toBe("The notice came so the lease renewed.");
    leave(); // The reader opens another chat: the answer must still be written down.
    // The final text covers the whole message, so it replaces the part from before the reload as
    // well, and its trailing line break is gone from what is stored.
    chat.say(completed("The notice came eleven days late, so the lease renewed.\n"), done);
    await tick();
    expect(text(chat.rows.row1?.content)).toBe("The notice came eleven days late, so the lease renewed.");
    expect(hasLocalTurn(chat.chatId)).toBe(false);
  });

  test("never takes the end of an earlier turn for that of a reply which another window writes", async () => {
    const chat = openChat();
    chat.run();
    cancelLocalTurn(chat.chatId);
    // Forgets the writes of the stopped turn, so that the check below sees only those made after
    // resuming.
    chat.writes.length = 0;
    chat.resume(before);
    // These events still carry the id of the stopped turn. Were they taken for the resumed reply,
    // it would end here and the words that follow would be lost.
    chat.say(completed("", "User aborted"), done);
    chat.setTurnId("of another start");
    chat.say("so the lease renewed.");
    await tick(250);
    expect(chat.writes.map((write) => text(write.content))).toEqual(["The notice came so the lease renewed."]);
    takeOverLocalTurn(chat.chatId);
  });

  test("lets go of a turn that never spoke, and never takes the next one for it", async () => {
    const chat = openChat();
    chat.resume(before);
    chat.run();
    chat.say("New");
    await tick(250);
    // Only "New" is written: the text handed to the resumed turn must not end up in front of the
    // next turn's answer.
    expect(chat.writes.map((write) => text(write.content))).toEqual(["New"]);
    takeOverLocalTurn(chat.chatId);
    expect([hasLocalTurn(chat.chatId), chat.listeners.size]).toEqual([false, 0]);
  });
});

test("a question keeps the message alive for as long as it waits", async () => {
  const chat = openChat();
  chat.run();
  const ask = { toolCallId: "q", toolName: "askUser" };
  chat.say({ type: "tool-call-start", ...ask, toolInput: { questions: [{ question: "Which?" }] } });
  chat.say({ type: "tool-result", ...ask, result: { answers: {} }, durationMs: 1 });
  // Three signals: a plain one, one that says the user is awaited when the question is put, and
  // one that takes this back when the answer comes.
  expect(chat.writers.markAlive.mock.calls).toEqual([
    [{ assistantMessageId: "row1" }],
    [{ assistantMessageId: "row1", awaitingUser: true }],
    [{ assistantMessageId: "row1", awaitingUser: false }],
  ]);
  cancelLocalTurn(chat.chatId);
});
