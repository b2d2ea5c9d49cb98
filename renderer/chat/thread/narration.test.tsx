// @vitest-environment happy-dom
import { renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import type { ContentBlock } from "../../../shared/chat";
import type { ChatMessage } from "../message/message-text";
import { useNarration } from "./use-narration";

const words = (text: string): ContentBlock => ({ type: "text", text });
/**
 * A block that is not text, which parts the words before it from those after it.
 */
const step: ContentBlock = { type: "tool_call", id: "t", toolName: "run", label: "", status: "done" };
/**
 * The id stays "m", so each rerender is the same reply growing. The cast allows the fields this
 * test does not need to be left out.
 */
const reply = (status: ChatMessage["status"], ...content: ContentBlock[]) =>
  [{ _id: "m", role: "assistant", status, content }] as unknown as ChatMessage[];

test("each paragraph of a reply is read once, and its rest when it ends", () => {
  // Has to come before the hook is rendered, so that its timers obey `advanceTimersByTime`.
  vi.useFakeTimers();
  const spoken: string[][] = [];
  const latestReplyRef = { current: "" };
  const say = (id: string, text: string) => void spoken.push([id, text]);
  const narration = { onAssistantProgress: say, onAssistantSettled: say, latestReplyRef };
  const { rerender } = renderHook((messages: ChatMessage[]) => useNarration(messages, narration), {
    initialProps: reply("streaming", words("Looking")),
  });
  rerender(reply("streaming", words("Looking.")));
  vi.advanceTimersByTime(2000); // The model pauses here, and only then begins a step.
  rerender(reply("streaming", words("Looking."), step, words("Found it.")));
  vi.advanceTimersByTime(2000);
  const note = { _id: "n", role: "assistant", status: "complete", content: [words("One item needs review.")] };
  rerender([
    ...reply("complete", words("Looking."), step, words("Found it. Read on.")),
    note as unknown as ChatMessage, // Of the check of a paper; it comes together with the end.
  ]);
  // Both callbacks write to one list, so their order is checked too. Paragraphs read on the way
  // carry a number after the id; the end carries the bare id and only "Read on.", since "Found
  // it." was already read.
  expect(spoken).toEqual([
    ["m:1", "Looking."],
    ["m:2", "Found it."],
    ["m", "Read on."],
  ]);
  // The note is the last message: it reaches the ref but is not spoken.
  expect(latestReplyRef.current).toBe("One item needs review.");
  vi.useRealTimers();
});
