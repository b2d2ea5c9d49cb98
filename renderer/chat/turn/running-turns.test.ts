/*
 * Plays turns of an assistant against a desktop and a backend that live in memory, and checks
 * which text and status end up in which message row. A chat is opened, its turn is run, and
 * updates are spoken through the played desktop; ticks of the fake clock then let timers and
 * promises do their work before the rows are read. The backend can be made to hang, refuse or hand
 * out no new row. The module under test keeps its turns in maps that outlive a single test, so
 * chats get ids of their own, and turns left open are stopped or let go at the end.
 */
import { ConvexError } from "convex/values";
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { playDesktop } from "../../../main/host/testing/played-desktop";
import type { AgentUpdate, ContentBlock } from "../../../shared/chat";
import { cancelLocalTurn, hasLocalTurn, interjectLocalTurn, runLocalTurn, takeUpTurns } from "./running-turns";
import type { AssistantMessagePatch } from "./stored-steps";
import type { ChatId, Continuation, LateCompletion, MessageId } from "./turn-writers";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

/**
 * The refusal of a row that takes no more writes, as opposed to the plain errors that stand for a
 * lost connection.
 */
const closed = () => new ConvexError({ code: "PRECONDITION_FAILED", message: "closed" });
/**
 * A step shows as its status in angle brackets, so text followed by a step that never got its
 * result reads "So far<error>".
 */
const text = (content: ContentBlock[] = []) =>
  content
    .map((block) => (block.type === "text" ? block.text : `<${block.type === "tool_call" ? block.status : ""}>`))
    .join("");

let chats = 0;

/** A chat with a turn of a played agent, and a backend that notes what is written into which row. */
function openChat() {
  const chatId = `chat${++chats}` as ChatId;
  const desktop = playDesktop();
  // Holds the latest patch of a row, while `writes` keeps all accepted ones in order. A patch
  // carries the whole message so far, so the latest is enough to know the row.
  const rows: Record<string, AssistantMessagePatch> = {};
  const writes: AssistantMessagePatch[] = [];
  const late: LateCompletion[] = [];
  const continuations: Continuation[] = [];
  const closedRows = new Set<string>();
  const agent = { ...desktop.agent, start: vi.fn(desktop.agent.start), cancel: vi.fn(desktop.agent.cancel) };
  const writers = {
    patchAssistant: vi.fn(async (patch: AssistantMessagePatch) => {
      // Thrown before anything is noted, so a refused patch leaves the row as it was.
      if (closedRows.has(patch.assistantMessageId)) throw closed();
      writes.push(patch);
      rows[patch.assistantMessageId] = patch;
    }),
    markAlive: vi.fn(async () => ({ live: true })),
    appendLateCompletion: async (completion: LateCompletion) => void late.push(completion),
    continueTurn: vi.fn(async (continuation: Continuation) => {
      continuations.push(continuation);
      // The turn starts in row1; the first continuation is counted before this line and so gives
      // row2, the second row3.
      return { assistantMessageId: `row${continuations.length + 1}` as MessageId };
    }),
  };
  return {
    chatId,
    desktop,
    agent,
    writers,
    rows,
    writes,
    late,
    continuations,
    closedRows,
    // Every run writes into row1, also a second one in the same chat.
    run: () =>
      runLocalTurn({ agent, ...writers, chatId, assistantMessageId: "row1" as MessageId, message: "Did it renew?" }),
    // Speaks for the turn started last. To let an earlier one speak, its id has to be taken before
    // the next run.
    say: (...updates: (AgentUpdate | string)[]) => desktop.say(desktop.latestTurn(), ...updates),
  };
}

const completed = (stopReason = "end_turn"): AgentUpdate => ({
  type: "completed",
  text: "",
  turnCount: 1,
  totalInputTokens: 0,
  totalOutputTokens: 0,
  stopReason,
});
const done: AgentUpdate = { type: "done" };
/**
 * Gets no result, so it is still open when its message ends and is then written down as an error.
 */
const step: AgentUpdate = { type: "tool-call-start", toolCallId: "t", toolName: "run", toolInput: {} };
const note: AgentUpdate = { type: "interjected", partialText: "", note: "", afterCompletion: false };
/**
 * The first number serves for input and output alike; the second is the engine's running total.
 */
const cost = (input: number, total: number): AgentUpdate => ({
  type: "cost",
  inputTokens: input,
  outputTokens: input,
  totalInputTokens: total,
  totalOutputTokens: total,
});
/**
 * Even without time to pass this runs what is due and lets promises settle.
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
    // Ten words within a second make three writes; the rest waits for the ending below, which
    // brings the row up to all ten.
    expect(chat.writes).toHaveLength(3);
    chat.say(completed(), done);
    await tick();
    expect(chat.rows.row1).toMatchObject({ status: "complete", stopReason: "end_turn" });
    expect(text(chat.rows.row1?.content)).toBe("word ".repeat(10));
    expect([chat.desktop.listeners.size, chat.desktop.kept()]).toEqual([0, []]);
    expect(hasLocalTurn(chat.chatId)).toBe(false);
  });

  test("waits with the next write while one is out, and loses none of the words", async () => {
    const chat = openChat();
    chat.run();
    let answer = () => {};
    // Holds the first write until `answer` is called. It also bypasses the recorder, so the row
    // can get "one two" from the second write alone.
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
    // Needed further down, when the desktop's latest turn is already the next one.
    const stopped = chat.desktop.latestTurn();
    await cancelLocalTurn(chat.chatId);
    await tick();
    expect(chat.rows.row1).toMatchObject({ status: "complete", stopReason: "Stopped by user" });
    expect(text(chat.rows.row1?.content)).toBe("So far<error>");

    chat.run();
    chat.say("Anew");
    // The late ending of the stopped turn. Both turns write into row1, so taking it for the new
    // turn's would close the message after "Anew".
    chat.desktop.say(stopped, completed("User aborted"), done);
    await tick(250);
    expect(chat.rows.row1).toMatchObject({ status: "streaming", content: [{ text: "Anew" }] });
    await cancelLocalTurn(chat.chatId);
  });

  test("counts only its own tokens, though the engine counts on from turn to turn", async () => {
    const chat = openChat();
    chat.run();
    // The totals include a thousand tokens from before. The single costs count: 10 and 5 make 15
    // for the message before the note, and the 7 after it belong to the next.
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
    // All of this is said before the backend has answered for the first new row, so the words
    // after each note must wait for their own message.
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
    // The stop comes while the next message is still being asked for; "After" has to end up there
    // all the same.
    await cancelLocalTurn(chat.chatId);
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
    // Neither content nor usage is sent along, because the first message already has its final
    // text.
    expect(chat.continuations).toEqual([{ chatId: chat.chatId, interruptedAssistantMessageId: "row1", note: "" }]);
    expect(text(chat.rows.row1?.content)).toBe("Answer");
    expect(text(chat.rows.row2?.content)).toBe("More");
  });

  test("loses no word when the backend gives no next message", async () => {
    const chat = openChat();
    chat.writers.continueTurn.mockRejectedValue(new Error("offline"));
    chat.run();
    // With no row to go on in, the words after the note join those before it.
    chat.say("Before. ", note, "After.");
    await tick();
    expect(text(chat.rows.row1?.content)).toBe("Before. After.");
    expect(chat.rows.row1?.status).toBe("complete");
    // The assistant is stopped too, as what it went on to say would have no message.
    expect(chat.agent.cancel).toHaveBeenCalledOnce();
  });

  test("after the reply that gets no next message ends its own turn only, and repeats nothing", async () => {
    const chat = openChat();
    chat.writers.continueTurn.mockRejectedValue(closed());
    chat.run();
    chat.say("Answer", completed());
    await tick();
    // From here a further patch of the finished answer would be refused, and must not turn into a
    // late completion that repeats it.
    chat.closedRows.add("row1");
    chat.say(note, "More");
    await tick();
    // The turn's id goes with the chat's, so that the stop can't hit another turn of the same
    // chat.
    expect(chat.agent.cancel.mock.calls).toEqual([[chat.chatId, chat.desktop.latestTurn()]]);
    expect([text(chat.rows.row1?.content), chat.late, chat.desktop.kept()]).toEqual(["Answer", [], []]);
  });

  test("after the reply writes nothing more when a newer turn has the chat", async () => {
    const chat = openChat();
    // Being given the same row again tells the turn that there is no next message for it.
    chat.writers.continueTurn.mockResolvedValue({ assistantMessageId: "row1" as MessageId });
    chat.run();
    chat.say("Answer", completed());
    await tick();
    chat.closedRows.add("row1");
    chat.say(note, "More", completed(), done);
    await tick();
    expect([text(chat.rows.row1?.content), chat.late, chat.desktop.kept()]).toEqual(["Answer", [], []]);
    expect(chat.agent.cancel).not.toHaveBeenCalled();
  });

  test("leaves everything in one message when a newer turn has the chat", async () => {
    const chat = openChat();
    chat.writers.continueTurn.mockResolvedValue({ assistantMessageId: "row1" as MessageId });
    chat.run();
    chat.say("Before. ", note, "After. ", note, "At last.", completed(), done);
    await tick();
    expect(text(chat.rows.row1?.content)).toBe("Before. After. At last.");
    expect(chat.agent.cancel).not.toHaveBeenCalled(); // It would stop the newer one.
  });

  test("reaches the assistant only from the window that drives the turn", async () => {
    const chat = openChat();
    // Without a running turn here the answer is false before the assistant is even asked.
    expect(await interjectLocalTurn(chat.agent, chat.chatId, "wait")).toBe(false);
    chat.run();
    expect(await interjectLocalTurn(chat.agent, chat.chatId, "wait")).toBe(true);
    await cancelLocalTurn(chat.chatId);
  });
});

describe("a message that the backend has closed", () => {
  test.each([
    ["a finished answer is added below", [completed()], "Answer"],
    ["a stopped one stays away", [completed("User aborted")], undefined],
    ["a failed one too", [{ type: "error", error: "529" } as const], undefined],
  ])("%s", async (_, ending, delivered) => {
    const chat = openChat();
    chat.run();
    // Closed from the start, so the very first write is refused.
    chat.closedRows.add("row1");
    chat.say("Answer");
    await tick(5000);
    chat.say("!");
    await tick(5000);
    // The later "!" causes no second attempt: after the refusal the turn just collects its words
    // until it ends.
    expect(chat.writers.patchAssistant).toHaveBeenCalledTimes(1);
    chat.say(...ending, done);
    await tick();
    // The first block of a late completion is left out of the comparison, which is about the
    // answer's own text.
    expect(chat.late.map((each) => text(each.content.slice(1)))).toEqual(delivered ? [`${delivered}!`] : []);
  });
});

describe("a window that was loaded anew", () => {
  /** The page before goes without a word, and the next one begins. */
  const reload = (chat: ReturnType<typeof openChat>) => {
    // Stopping at once lets go of every turn the window follows. The question for kept turns that
    // it had just asked is answered after the stop and has no effect.
    takeUpTurns(chat.agent, chat.writers)();
    return takeUpTurns(chat.agent, chat.writers);
  };

  test("writes down what was said before, meanwhile and after, and then nothing is kept", async () => {
    const chat = openChat();
    chat.run();
    chat.say("The notice came ", step);
    const leave = reload(chat);
    // No tick has passed since the reload, so these words come while the new window still waits
    // for the kept turns. They must appear once, after the earlier ones.
    chat.say("eleven days late, ");
    await tick();
    expect(hasLocalTurn(chat.chatId)).toBe(true);
    chat.say("so the lease renewed.", completed(), done);
    await tick();
    expect(text(chat.rows.row1?.content)).toBe("The notice came <error>eleven days late, so the lease renewed.");
    expect(chat.desktop.kept()).toEqual([]);
    leave();
  });

  test("writes down an answer that ended while nobody listened", async () => {
    const chat = openChat();
    chat.run();
    takeUpTurns(chat.agent, chat.writers)();
    // The whole answer and its ending pass without a listener, so the next window has just what
    // the desktop kept.
    chat.say("Yes.", completed(), done);
    const leave = takeUpTurns(chat.agent, chat.writers);
    await tick();
    expect(chat.rows.row1).toMatchObject({ status: "complete", content: [{ text: "Yes." }] });
    leave();
  });

  test("knows in which message a note has left the turn", async () => {
    const chat = openChat();
    chat.run();
    chat.say("Before", note, "after");
    // Lets the second message be opened before the reload.
    await tick();
    const leave = reload(chat);
    await tick();
    chat.say(" it", completed(), done);
    await tick();
    expect([text(chat.continuations[0]?.content), text(chat.rows.row2?.content)]).toEqual(["Before", "after it"]);
    // Taking the turn up again must not ask for another message because of the note already dealt
    // with.
    expect(chat.continuations).toHaveLength(1);
    leave();
  });
});

test("a question keeps the message alive for as long as it waits", async () => {
  const chat = openChat();
  chat.run();
  const ask = { toolCallId: "q", toolName: "askUser" };
  chat.say({ type: "tool-call-start", ...ask, toolInput: { questions: [{ question: "Which?" }] } });
  chat.say({ type: "tool-result", ...ask, result: { answers: {} }, durationMs: 1 });
  await tick();
  // The first call comes with the start, the second with the question and the third with its
  // answer. No time passes in between, so no regular sign of life is mixed in.
  expect(chat.writers.markAlive.mock.calls).toEqual([
    [{ assistantMessageId: "row1" }],
    [{ assistantMessageId: "row1", awaitingUser: true }],
    [{ assistantMessageId: "row1", awaitingUser: false }],
  ]);
  await cancelLocalTurn(chat.chatId);
});
