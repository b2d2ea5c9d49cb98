/*
 * Follows turns from their beginning until their replies are stored, with plain objects in place
 * of real windows. Updates are noted under running numbers, and the tests then read what a window
 * would have to write, who writes it and which turn of a chat is the newest. Most start from one
 * kept turn, "turn" of "chat".
 */
import { expect, test } from "vitest";
import type { AgentUpdate } from "../../shared/chat";
import { createKeptTurns } from "./kept-turns";

const openWindow = () => {
  // `isDestroyed` reads the field at each call, so a test can close a window halfway through.
  const window = { isClosed: false, isDestroyed: () => window.isClosed };
  return window;
};
const word = (content: string): AgentUpdate => ({ type: "token", content });
const note: AgentUpdate = { type: "interjected", partialText: "", note: "", afterCompletion: false };

function keepTurn() {
  const kept = createKeptTurns<ReturnType<typeof openWindow>>();
  const window = openWindow();
  kept.begin(window, { chatId: "chat", turnId: "turn", replyId: "first" });
  // Returns what `note` answered for each update, so a test can check numbers and writers.
  const say = (...updates: AgentUpdate[]) => updates.map((update) => kept.note("turn", update));
  return { kept, window, say };
}

test("a turn is kept in few pieces, without what only the model reads, until it is stored", () => {
  const { kept, window, say } = keepTurn();
  const read = { toolCallId: "t", toolName: "readFile", durationMs: 1 };
  const heard = say(
    word("In "),
    word("May."),
    { type: "model_activity" },
    { type: "tool-result", ...read, result: "…" },
  );
  // Passing activity takes number 3 although it is not kept, so numbers may have gaps.
  expect(heard.map((event) => event?.number)).toEqual([1, 2, 3, 4]);
  // The two words become one entry under the later number, 2, and the tool result is cut down to
  // what is shown.
  expect(kept.takeUp(window)).toEqual([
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
  kept.noteStored("turn");
  expect([kept.takeUp(window), kept.has("chat"), kept.note("turn", word("!"))]).toEqual([[], false, undefined]);
});

test("after a note only what belongs to the next message is kept", () => {
  const { kept, window, say } = keepTurn();
  say(word("Before"), note, word("after"));
  // "Before" is 1, the note 2 and "after" 3, so `after: 2` leaves only the last.
  kept.noteStored("turn", { replyId: "second", after: 2 });
  expect(kept.takeUp(window)).toMatchObject([{ replyId: "second", events: [{ update: word("after") }] }]);
});

test("another window writes on when the first has closed, and no other before", () => {
  const { kept, window, say } = keepTurn();
  const other = openWindow();
  // This call yields nothing but makes the other window known; without it there would be none to
  // take over below.
  expect(kept.takeUp(other)).toEqual([]);
  window.isClosed = true;
  expect(say(word("Yes"))[0]?.writer).toBe(other);
  expect(kept.takeUp(other)).toHaveLength(1);
});

test("a turn is overtaken by the next of its chat, until that one is stored", () => {
  const { kept, window } = keepTurn();
  kept.begin(window, { chatId: "another", turnId: "elsewhere", replyId: "x" });
  // A newer turn of a different chat does not count.
  expect(kept.isOvertaken("chat", "turn")).toBe(false);
  kept.begin(window, { chatId: "chat", turnId: "next", replyId: "second" });
  expect([kept.isOvertaken("chat", "turn"), kept.isOvertaken("chat", "next")]).toEqual([true, false]);
  kept.noteStored("next");
  // With "next" stored and removed, "turn" is again the newest of its chat.
  expect(kept.isOvertaken("chat", "turn")).toBe(false);
});

test("the next turn of a chat waits for what the earlier ones have said, and for nobody who has gone", async () => {
  const { kept } = keepTurn();
  const order: string[] = [];
  // Not awaited here, because it stays pending until `clear` releases it. The two waits below have
  // no other turn to wait for and finish at once, hence the order.
  const waits = kept.othersStored("chat", "next").then(() => order.push("next"));
  await kept.othersStored("chat", "turn").then(() => order.push("itself"));
  await kept.othersStored("another", "x").then(() => order.push("another"));
  kept.clear();
  await waits;
  expect(order).toEqual(["itself", "another", "next"]);
});
