// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { getFunctionName } from "convex/server";
import { expect, test, vi } from "vitest";
import { runLocalTurn } from "../turn/running-turns";
import type { MessageId } from "../turn/turn-writers";
import type { MatterId } from "../turn/use-matter-send";
import type { LiveChat } from "./use-live-chat";
import { useSendJob } from "./use-send-message";

const { desktop, mutations } = vi.hoisted(() => ({
  desktop: { agent: {} as Record<string, unknown> },
  mutations: { called: [] as [string, unknown][] },
}));
vi.mock("../../platform/platform", () => ({ usePlatform: () => desktop }));
vi.mock("convex/react", () => ({
  useQuery: () => ({ name: "Harlow v. Ostrava" }),
  useMutation: (reference: never) => async (args: unknown) => {
    mutations.called.push([getFunctionName(reference), args]);
    return { userMessageId: "note", assistantMessageId: "second", live: true };
  },
}));

test("a message that comes just as its turn ends stops no other turn of the chat", async () => {
  const { playDesktop } = await import("../../../main/host/testing/played-desktop");
  const played = playDesktop();
  const cancel = vi.fn(async () => undefined);
  const interject = async () => {
    played.say(played.latestTurn(), { type: "done" });
    return false;
  };
  const agent = { ...played.agent, cancel, interject };
  desktop.agent = agent;
  const write = async () => ({ live: true, assistantMessageId: "next" as MessageId });
  const writers = { patchAssistant: write, markAlive: write, appendLateCompletion: write, continueTurn: write };
  const chat = { chatId: "chat" } as LiveChat;
  runLocalTurn({
    agent,
    ...writers,
    chatId: "chat" as never,
    assistantMessageId: "first" as MessageId,
    message: "Why?",
  });
  const { result } = renderHook(() =>
    useSendJob({ matterId: "matter" as MatterId, chat, onActiveChat() {}, onSent() {}, onFailed() {} }),
  );
  await act(async () => result.current.run("And when?", true));
  await vi.waitFor(() =>
    expect(mutations.called).toContainEqual([
      "chats:startLocalTurn",
      expect.objectContaining({ content: "And when?", existingUserMessageId: "note" }),
    ]),
  );
  expect(cancel).not.toHaveBeenCalled();
});
