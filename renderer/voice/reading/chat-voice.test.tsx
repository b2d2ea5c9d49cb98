// @vitest-environment happy-dom
import { cleanup, render } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { Api } from "../../../bridge/channels";
import { setQuestionVoice } from "../../chat/questions/question-voice";
import type { ChatVoiceProps } from "../../chat/thread/chat-center";

vi.mock("convex/react", () => ({ useQuery: () => undefined }));
vi.mock("../../platform/firm", () => ({ useActiveFirm: () => ({}) }));
// Stands before the dynamic imports, so the modules they load already find it. Static imports
// would run ahead of this line.
globalThis.api = { voice: { log() {} } } as unknown as Api;
const { ChatVoice } = await import("./chat-voice");
const { chatSpeaker } = await import("./read-aloud");

afterEach(cleanup);

test("a question is answered only by words that were begun after it was asked", () => {
  const kept: string[] = [];
  const answers: string[] = [];
  const composer = { keepSpeech: (text: string) => kept.push(text), clearSpeech() {} };
  const props = { compose: { current: composer }, chatId: "chat", latestReply: () => "" };
  const draw = () => <ChatVoice {...(props as unknown as ChatVoiceProps)} />;
  const { rerender } = render(draw());
  const say = (text: string) => chatSpeaker.inbox()?.keep(text);

  // No question stands yet, so no key is remembered for these words.
  chatSpeaker.inbox()?.begin?.();
  // `push` gives the new length, so this returns true and reports the answer as taken.
  const answer = (said: string) => answers.push(said) > 0;
  setQuestionVoice({ key: "send", question: "Send the letter?", options: ["Yes", "No"], answer });
  // Now the component knows the question; only the moment of beginning keeps the next words from
  // answering it.
  rerender(draw());
  say("Yes, and the second lease too.");
  expect([kept, answers]).toEqual([["Yes, and the second lease too."], []]);
  // Beginning again remembers the key "send", so "No." matches the question and is not kept.
  chatSpeaker.inbox()?.begin?.();
  say("No.");
  expect([kept.length, answers]).toEqual([1, ["No."]]);
});
