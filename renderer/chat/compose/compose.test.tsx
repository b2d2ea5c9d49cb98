// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { ConvexError } from "convex/values";
import { useState } from "react";
import { beforeEach, describe, expect, onTestFinished, test, vi } from "vitest";
import { consumePendingDeskAsk, setPendingDeskAsk } from "../../platform/matter/pending-ask";
import { chatDraftKey, claimDrafts, readDraft, storeDraft } from "../../platform/unsent-text";
import { importBannerState } from "./import-banner";
import { useArrivedQuestion } from "./use-arrived-question";
import type { LiveChat } from "./use-live-chat";
import { useSpeechDraft } from "./use-spoken-text";
import { useDraft } from "./use-unsent-text";
import { queuedHere, useWaitingMessages } from "./use-waiting-messages";

// Several tests use the same matter and a chat "a", so a text left in sessionStorage would come up
// in the next test. Sets held by the modules themselves aren't reset here.
beforeEach(() => sessionStorage.clear());

const documents = (...statuses: string[]) => statuses.map((status) => ({ status }));
/**
 * The smallest content in which importBannerState finds its gate: it takes the last waitForImports
 * call and looks at its status.
 */
const gate = (status: "running" | "done") => [
  { type: "tool_call" as const, id: "g", toolName: "waitForImports", label: "", status },
];
/**
 * The rows override these facts one by one. With canProceed true, the button depends on the phase
 * alone.
 */
const quiet = { streaming: false, canProceed: true, overrideActive: false };

// Generated and deleted documents drop out before anything is counted, so the first row has one
// ready document, nothing busy and no banner. In the fourth row ocr_hold and error count neither
// as ready nor as being read. In the sixth the gate still runs, but with no document being read
// the phase is already "started".
test.each([
  [{ documents: [{ status: "pending", source: "generated" }, ...documents("deleted", "ready")] }, undefined],
  [
    { documents: documents("ready", "processing_ocr") },
    "1 ready · 1 being read. Ask anytime — Tolvo finishes the one being read first, then answers from what's on file.",
  ],
  [
    { documents: documents("ready", "pending", "pending"), overrideActive: true },
    "1 ready · 2 being read. You chose not to wait — answers name what wasn't read.",
  ],
  [
    { documents: documents("ready", "ocr_hold", "error"), uploading: 2 },
    "1 ready · 2 still uploading. Ask anytime — Tolvo answers from what's on file. Files still uploading aren't included until they land.",
  ],
  [
    { documents: documents("ready", "pending"), streaming: true, streamingContent: gate("running") },
    "Finishing the one being read before starting · 1 ready.",
  ],
  [
    { documents: documents("ready"), uploading: 1, streaming: true, streamingContent: gate("running") },
    "Started with the 1 ready — the answer names anything it didn't read. Files still uploading aren't included until they land.",
  ],
  [
    { documents: documents("ready", "pending"), streaming: true, streamingContent: gate("done") },
    "Started with the 1 ready — the answer names the 1 it didn't read.",
  ],
])("while %j the banner reads %j", (facts, text) => {
  const banner = importBannerState({ ...quiet, ...facts });
  expect(banner?.text).toBe(text);
  // Also holds for the row without a banner: both sides are false then.
  expect(banner?.showButton ?? false).toBe(banner?.phase === "waiting");
});

describe("spoken words", () => {
  // Keeps the draft in real state, so that each change renders again and the hook works on the new
  // text, as it would under the composer. There is no text field here, hence the null ref.
  const speak = (draft: string, canSend = true) => {
    const sent = vi.fn();
    const { result } = renderHook(() => {
      const [text, change] = useState(draft);
      return {
        text,
        change,
        ...useSpeechDraft({ chatId: "a", text, change, canSend, send: sent, field: { current: null } }).handle,
      };
    });
    return { sent, result };
  };

  // Each showSpeech replaces the words shown before: "and" followed by "and send" gives one "and",
  // not two. Clearing also takes away the space that joined them to the typed text.
  test("grow behind what was typed, and are withdrawn without it", () => {
    const { result } = speak("Draft it");
    act(() => result.current.showSpeech("and"));
    act(() => result.current.showSpeech("and send"));
    expect(result.current.text).toBe("Draft it and send");
    act(() => result.current.clearSpeech());
    expect(result.current.text).toBe("Draft it");
  });

  test("leave what is typed meanwhile alone, and go when they were meant for something else", () => {
    const { result } = speak("");
    act(() => result.current.showSpeech("and the"));
    act(() => result.current.change("Dear Sir, and the, as agreed"));
    // The final words replace the provisional "and the" where it now stands, in the middle of the
    // sentence, rather than being added at the end.
    act(() => result.current.keepSpeech("and the lease"));
    expect(result.current.text).toBe("Dear Sir, and the lease, as agreed");
    // Words that the user has typed around stay, even when they are taken back. "Open today" below
    // was not touched after it was kept, so it goes completely.
    act(() => result.current.takeBackSpeech("and the lease"));
    expect(result.current.text).toBe("Dear Sir, and the lease, as agreed");
    act(() => result.current.keepSpeech("Open today"));
    act(() => result.current.takeBackSpeech("Open today"));
    expect(result.current.text).toBe("Dear Sir, and the lease, as agreed");
  });

  test("go on behind those that the user has corrected", () => {
    const { result } = speak("");
    act(() => result.current.showSpeech("write to jon"));
    act(() => result.current.change("Write to John"));
    // The recogniser repeats "jon", but that part was already corrected to "John". Only what
    // follows it, "about" and then "about the roof.", may be added.
    act(() => result.current.showSpeech("write to jon about"));
    act(() => result.current.keepSpeech("Write to Jon about the roof."));
    expect(result.current.text).toBe("Write to John about the roof.");
  });

  test("are sent with it, or stay when they can't be", () => {
    const { result, sent } = speak("Draft it");
    act(() => result.current.showSpeech("an"));
    // The final words replace the provisional "an", and the space at their end is trimmed before
    // the text goes out.
    act(() => void expect(result.current.sendSpeech("and send. ")).toBe(true));
    expect(sent).toHaveBeenCalledWith("Draft it and send.");
    const busy = speak("", false);
    // A refusal returns false and leaves the words in the draft, so nothing that was said is lost.
    act(() => void expect(busy.result.current.sendSpeech("Wait")).toBe(false));
    expect(busy.result.current.text).toBe("Wait");
  });
});

test("what could not be sent stands before what was typed since, in its own chat", () => {
  const { result, rerender } = renderHook((chatId: string) => useDraft("matter", chatId, false), { initialProps: "a" });
  act(() => result.current.change("Typed since"));
  rerender("b");
  // Chat b is on screen when the text for a comes back, so it has to be kept for a and must not
  // appear in b.
  act(() => result.current.putBack("a", "Not sent"));
  expect(result.current.text).toBe("");
  rerender("a");
  expect(result.current.text).toBe("Not sent\n\nTyped since");
});

describe("a question that arrives while its chat is closed leaves the draft, and can't be sent again before", () => {
  // Each call stands for one composer. Two of them share the stored drafts and the module's sets,
  // which is how the second learns what the first was sending.
  const open = (tail?: object[]) =>
    renderHook(
      (tail?: object[]) => {
        const draft = useDraft("matter", "a", false);
        const chat = { chatId: "a", viewerId: "daniel", tail } as unknown as LiveChat;
        return { draft, arrival: useArrivedQuestion(chat, draft, false) };
      },
      { initialProps: tail },
    );
  const waiting = { _creationTime: 5, authorUserId: "priya", content: "Mine?" };
  // Counts as the question on its way because it has the viewer's name, the same text and a time
  // after 5, the newest one when sending began.
  const sent = { _creationTime: 7, authorUserId: "daniel", content: "When?" };
  test.each([
    ["while they load", undefined],
    ["as long as those of the last visit show", [waiting]],
  ])("%s", (_, shownFirst) => {
    const first = open([waiting]);
    act(() => first.result.current.draft.change("When?"));
    first.result.current.arrival.begin("When?");
    first.unmount();
    const { result, rerender } = open(shownFirst);
    // The first composer is already unmounted, so its end call can't clean up. It marks the chat
    // as arrived, and the second composer has to take the text out.
    first.result.current.arrival.end("a", true);
    // The mark keeps the question under way although sending has ended. Without it the user could
    // send the same text again before the messages catch up.
    expect([result.current.draft.text, result.current.arrival.isUnderWay()]).toEqual(["When?", true]);
    rerender([sent, waiting]);
    expect([result.current.draft.text, result.current.arrival.isUnderWay()]).toEqual(["", false]);
  });
});

// The last column is what is left in the chat after the refusal. A question that was taken
// elsewhere is gone and b is next; after a conflict a is still there and is tried again.
test.each([
  ["taken elsewhere", "PRECONDITION_FAILED", ["b"]],
  ["refused while a colleague was answered", "CONFLICT", ["a", "b"]],
])(
  "questions that wait are asked on when one was %s, though the chat has come to rest before",
  async (_, code, next) => {
    vi.useFakeTimers();
    // Runs even if an expectation fails, so that fake time doesn't reach the following tests.
    onTestFinished(() => void vi.useRealTimers());
    const question = (_id: string) => ({ _id, chatId: "c", content: _id, queued: true, authorUserId: "priya" });
    const chatWith = (...tail: object[]) =>
      ({ chatId: "c", viewerId: "priya", isLoaded: true, tail }) as never as LiveChat;
    for (const id of ["a", "b"]) queuedHere.add(id);
    // A promise runs its function at once, so refuse is the real one before the hook first sends.
    // The first send then hangs until the test refuses it.
    let refuse = () => {};
    const send = vi.fn(() => Promise.resolve({ sent: true as const }));
    send.mockReturnValueOnce(
      new Promise((_done, fail) => (refuse = () => fail(new ConvexError({ code, message: "Not now." })))),
    );
    const { rerender } = renderHook(
      (chat: LiveChat) => useWaitingMessages({ chat, isSending: false, send, onError: vi.fn() }),
      { initialProps: chatWith(question("a"), question("b")) },
    );
    // The chat changes for the last time while the first send is still open. No later render can
    // prompt the next question, so the hook has to go on by itself after the refusal.
    rerender(chatWith(...next.map(question)));
    expect(send).toHaveBeenCalledTimes(1);
    refuse();
    // Lets the rejection settle and gives a delayed retry two seconds of fake time.
    await act(() => vi.advanceTimersByTimeAsync(2000));
    expect(send).toHaveBeenNthCalledWith(2, expect.objectContaining({ existingUserMessageId: next[0] }));
  },
);

test("a cleared draft comes back in its own chat only", () => {
  const { result, rerender } = renderHook((chatId: string) => useDraft("matter", chatId, false), { initialProps: "a" });
  act(() => result.current.change("Half a thought"));
  // There is no text field to hand over in this test.
  act(() => result.current.clear(null));
  rerender("b");
  expect(result.current.undoClear()).toBe(false);
  rerender("a");
  act(() => void expect(result.current.undoClear()).toBe(true));
  expect(result.current.text).toBe("Half a thought");
});

test("what is typed while a question begins its chat is there when it opens", () => {
  const { result, rerender } = renderHook((chatId?: string) => useDraft("matter", chatId, !chatId));
  act(() => result.current.change("When does it end? And"));
  // Only the question itself moves out. What was typed behind it, and is still being typed before
  // the new id arrives, has to follow into chat a.
  act(() => result.current.moveTo("a", "When does it end?"));
  act(() => result.current.change("When does it end? And the deposit?"));
  rerender("a");
  expect(result.current.text).toBe("And the deposit?");
});

test("what is written in a blank chat that somebody else begins doesn't come up in the next one", () => {
  const first = { chatId: "a", isBlank: true };
  const { result, rerender } = renderHook(({ chatId, isBlank }) => useDraft("matter", chatId, isBlank), {
    initialProps: first,
  });
  act(() => result.current.change("Half a"));
  // The same chat stops being blank because somebody else wrote in it. The text now belongs to
  // that chat, and no longer to whichever blank one comes next.
  rerender({ ...first, isBlank: false });
  expect(result.current.text).toBe("Half a");
  rerender({ chatId: "b", isBlank: true });
  expect(result.current.text).toBe("");
});

test("what is being written in a chat when somebody deletes it comes up in the next blank one", () => {
  const { result, rerender } = renderHook(({ chatId, isBlank }) => useDraft("matter", chatId, isBlank), {
    initialProps: { chatId: "deleted", isBlank: false },
  });
  act(() => result.current.change("And the roof?"));
  // The reverse of the test above: a chat that turns blank under the writer gives its text to the
  // matter's next blank chat.
  rerender({ chatId: "deleted", isBlank: true });
  rerender({ chatId: "next", isBlank: true });
  expect(result.current.text).toBe("And the roof?");
});

test("a draft waits for the person who wrote it, and for nobody else", () => {
  claimDrafts("daniel");
  storeDraft(chatDraftKey("c1"), "Half a question");
  setPendingDeskAsk("firm", "A question that was handed over");
  // Claiming again as the same person must keep everything; a different person empties both the
  // drafts and the question that was handed over.
  claimDrafts("daniel");
  expect(readDraft(chatDraftKey("c1"))).toBe("Half a question");
  claimDrafts("priya");
  expect(readDraft(chatDraftKey("c1"))).toBe("");
  expect(consumePendingDeskAsk("firm")).toBeUndefined();
});
