/*
 * Checks what a turn log keeps of a running turn and which window may have it. The helpers open
 * one turn in one window and feed it updates, and the tests then read back the log's answers and
 * what takeUp hands over. Together they cover the merging and trimming of events, the cut made by
 * an interjected note, the change of writer once a window closes, and the order in which turns
 * wait for one another.
 */
import { expect, test } from "vitest";
import type { AgentUpdate } from "../../shared/chat";
import { createTurnLog } from "./turn-log";

const openWindow = () => {
  // isDestroyed reads the field when it is called, so a test closes the window by setting
  // isClosed.
  const window = { isClosed: false, isDestroyed: () => window.isClosed };
  return window;
};
const word = (content: string): AgentUpdate => ({ type: "token", content });
const note: AgentUpdate = { type: "interjected", partialText: "", note: "", afterCompletion: false };

function openLog() {
  const log = createTurnLog<ReturnType<typeof openWindow>>();
  const window = openWindow();
  log.begin(window, { chatId: "chat", turnId: "turn", replyId: "first" });
  const say = (...updates: AgentUpdate[]) => updates.map((update) => log.note("turn", update));
  return { log, window, say };
}

test("a turn is kept in few pieces, without what only the model reads, until it is stored", () => {
  const { log, window, say } = openLog();
  const read = { toolCallId: "t", toolName: "readFile", durationMs: 1 };
  const heard = say(
    word("In "),
    word("May."),
    { type: "model_activity" },
    { type: "tool-result", ...read, result: "…" },
  );
  expect(heard.map((event) => event?.number)).toEqual([1, 2, 3, 4]);
  // The two tokens become one piece under the later number, 2. Number 3, the model_activity, is
  // counted but not kept, and the tool result is emptied.
  expect(log.takeUp(window)).toEqual([
    {
      conversationId: "chat",
      turnId: "turn",
      replyId: "first",
      events: [
        { number: 2, update: word("In May.") },
        { number: 4, update: { type: "tool-result", ...read, result: {} } },
      ],
      last: 4,
    },
  ]);
  log.noteStored("turn");
  expect([log.takeUp(window), log.has("chat"), log.note("turn", word("!"))]).toEqual([[], false, undefined]);
});

test("after a note only what belongs to the next message is kept", () => {
  const { log, window, say } = openLog();
  say(word("Before"), note, word("after"));
  // "Before" is 1, the note 2 and "after" 3, so a cut after 2 leaves the last word.
  log.noteStored("turn", { replyId: "second", after: 2 });
  expect(log.takeUp(window)).toMatchObject([{ replyId: "second", events: [{ update: word("after") }] }]);
});

test("another window writes on when the first has closed, and no other before", () => {
  const { log, window, say } = openLog();
  const other = openWindow();
  // This call also makes the second window known to the log, which hears of it nowhere else before
  // it becomes the writer.
  expect(log.takeUp(other)).toEqual([]);
  window.isClosed = true;
  expect(say(word("Yes"))[0]?.writer).toBe(other);
  expect(log.takeUp(other)).toHaveLength(1);
});

test("the next turn of a chat waits for what the earlier ones have said, and for nobody who has gone", async () => {
  const { log } = openLog();
  const order: string[] = [];
  // Not awaited here, because the open turn of the same chat holds it back until clear(); awaiting
  // it at once would hang the test.
  const waits = log.othersStored("chat", "next").then(() => order.push("next"));
  await log.othersStored("chat", "turn").then(() => order.push("itself"));
  await log.othersStored("another", "x").then(() => order.push("another"));
  log.clear();
  await waits;
  expect(order).toEqual(["itself", "another", "next"]);
});
