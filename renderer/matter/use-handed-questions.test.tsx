// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { ChatId } from "../chat/turn/turn-writers";
import type { MatterId } from "../chat/turn/use-matter-send";
import { useHandedQuestions } from "./use-handed-questions";

/**
 * vi.mock is lifted above the imports, so its factory can only use what vi.hoisted has made by
 * then.
 */
const begin = vi.hoisted(() => ({ chat: (_id: string) => {} }));
vi.mock("../chat/turn/use-matter-send", () => ({
  useMatterSend: () => ({
    // Resolves at once but keeps the callback, so the test itself decides when the chat begins.
    send: async ({ onActiveChat }: { onActiveChat: (id: string) => void }) => {
      begin.chat = onActiveChat;
    },
  }),
}));

test.each([
  ["opens for whoever waited", undefined, 1],
  ["leaves alone whoever has gone to the files meanwhile", "documents", 0],
])("a chat that was begun from the overview %s", async (_what, goesTo, opened) => {
  const onActiveChat = vi.fn();
  const options = { matterId: "matter" as MatterId, isReady: true, isComposerShown: false, onActiveChat };
  const { result, rerender } = renderHook((place: string | undefined) => useHandedQuestions({ ...options, place }));
  await act(async () => void (await result.current("When is the hearing?", () => {})));
  // Must come between asking and beginning: the hook remembers the place at the question, here
  // undefined, and opens the chat only if it is still the same.
  rerender(goesTo);
  begin.chat("chat" as ChatId);
  expect(onActiveChat).toHaveBeenCalledTimes(opened);
});
