// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { getFunctionName } from "convex/server";
import { expect, test, vi } from "vitest";
import { playDesktop } from "../../../main/host/testing/played-desktop";
import { runLocalTurn } from "../turn/running-turns";
import type { ChatId, MessageId, TurnAgent } from "../turn/turn-writers";
import type { MatterId } from "../turn/use-matter-send";
import { useRelay } from "./use-colleagues-notes";
import type { LiveChat } from "./use-live-chat";
import { useSendJob } from "./use-send-message";

/**
 * Hoisted because vi.mock is moved above the imports, and its factories need these two. Each test
 * puts its own agent into the one platform object.
 */
const { platform, calls } = vi.hoisted(() => ({ platform: {} as { agent?: TurnAgent }, calls: [] as string[] }));
vi.mock("../../platform/platform", () => ({ usePlatform: () => platform }));
vi.mock("convex/react", () => ({
  useQuery: () => ({ name: "Harlow v. Ostrava" }),
  // Logs the backend function's name, so that mutations and the agent's starts and stops end up in
  // one list whose order can be checked.
  useMutation: (reference: never) => async () => {
    calls.push(getFunctionName(reference));
    return { userMessageId: "second", assistantMessageId: "answer", live: true };
  },
}));

// Both cases send a message into a turn that refuses it. They differ in whether that turn is still
// running afterwards, and so in whether a stop is expected before the new start.
test.each([
  ["is cut off only when the next one has the chat", false, ["stop", "start"]],
  ["is not stopped when it ended by itself: another may run by then", true, ["start"]],
])("a turn that takes no message any more %s", async (_, hasEnded, after) => {
  const chatId = `chat ${hasEnded}` as ChatId;
  const desktop = playDesktop();
  const agent: TurnAgent = {
    ...desktop.agent,
    start: async (turn) => {
      calls.push("start");
      await desktop.agent.start(turn);
    },
    cancel: async () => void calls.push("stop"),
    interject: async () => {
      // The old turn ends while the message is being offered to it, so by the time of the refusal
      // there is nothing left to stop.
      if (hasEnded) desktop.say(desktop.latestTurn(), { type: "done" });
      return false;
    },
  };
  platform.agent = agent;
  const write = async () => ({ live: true, assistantMessageId: "next" as MessageId });
  const writers = { patchAssistant: write, markAlive: write, appendLateCompletion: write, continueTurn: write };
  // Makes this window the one that drives the chat; otherwise the message would not be offered to
  // a running turn at all.
  runLocalTurn({ agent, ...writers, chatId, assistantMessageId: "first" as MessageId, message: "Why?" });
  const chat = { chatId } as LiveChat;
  const { result } = renderHook(() =>
    useSendJob({ matterId: "matter" as MatterId, chat, onActiveChat() {}, onSent() {}, onFailed() {} }),
  );
  // Forgets what the first turn logged. The array is emptied, not replaced, because the mocks hold
  // on to this very one.
  calls.length = 0;
  await act(async () => result.current.run("And when?", true));
  // The hook's run returns nothing to await, so the test waits for the new turn's start to appear
  // in the log.
  await vi.waitFor(() => expect(calls).toContain("start"));
  const told = calls.filter((call) => !/patchAssistant|markLocal/.test(call));
  // The message is stored once, before it is offered. After the refusal it is sent on under its
  // stored id, so no second queueUserMessage appears, and the stop comes only after
  // startLocalTurn.
  expect(told).toEqual(["chats:queueUserMessage", "chats:startLocalTurn", ...after]);
});

test.each([
  ["of a colleague are handed on", {}, {}, ["And when?"]],
  ["of a guest wait for a turn with the guest's own rights", {}, { byGuest: true }, []],
  ["of the firm wait while a guest's turn runs", { byGuest: true }, {}, []],
])("notes into a running turn: those %s", async (_, turn, question, handedOn) => {
  const noted: string[] = [];
  const { agent: played } = playDesktop();
  const agent: TurnAgent = {
    ...played,
    interject: async (_chatId, text) => {
      noted.push(text);
      return true;
    },
  };
  platform.agent = agent;
  // The set of relayed messages belongs to the module and outlives each case, so fresh ids for
  // chat and message keep the cases apart.
  const chatId = crypto.randomUUID() as ChatId;
  const write = async () => ({ live: true, assistantMessageId: "next" as MessageId });
  const writers = { patchAssistant: write, markAlive: write, appendLateCompletion: write, continueTurn: write };
  // Without a local turn in this chat useRelay returns early, and the two guest cases would pass
  // for the wrong reason.
  runLocalTurn({ agent, ...writers, chatId, assistantMessageId: "first" as MessageId, message: "Why?" });
  const streaming = { _id: "first", role: "assistant", status: "streaming", content: [], ...turn };
  const written = { _id: crypto.randomUUID(), role: "user", content: "And when?", authorUserId: "priya", ...question };
  // The tail holds the same streaming object, since useRelay looks up its place by identity and
  // hands on only what comes after it.
  const chat = { chatId, streaming, tail: [streaming, written], viewerId: "daniel", isMine: true };
  // Whoever leaves the chat and comes straight back hands nothing on twice.
  for (const _ of ["left", "back"]) {
    const { unmount } = renderHook(() => useRelay(chat as never as LiveChat));
    // Lets the pending promises settle before the hook goes, including the step that would forget
    // the message had it been refused.
    await act(async () => {});
    unmount();
  }
  // The hook was mounted twice, yet the colleague's message is expected once.
  expect(noted).toEqual(handedOn);
});
