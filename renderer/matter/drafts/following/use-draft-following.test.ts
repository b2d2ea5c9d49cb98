// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import { type Draft, writeDraftFollowPref } from "./follow-rules";
import { useDraftFollowing } from "./use-draft-following";

// Puts the real clock back even when a test fails, so that the fake one doesn't leak into the
// next.
afterEach(() => vi.useRealTimers());

test("a draft that opens by itself waits until nobody types in the open one", () => {
  vi.useFakeTimers();
  // The preference lives in `localStorage`, which the tests here share, so each sets its own
  // before it renders the hook.
  writeDraftFollowPref("always");
  // With no `versionMeta`, `uploadedBy` is what makes these drafts the reader's own work.
  const draft = (id: string, createdAt: number) =>
    ({ _id: id, filename: id, createdAt, uploadedBy: "me" }) as unknown as Draft;
  const onOpen = vi.fn();
  const { rerender } = renderHook(
    (drafts: Draft[]) => useDraftFollowing({ drafts, userId: "me", chatId: "chat", openId: "reply", onOpen }),
    { initialProps: [draft("reply", 1)] },
  );
  // The key is pressed before the memo arrives, so the hook has to know of typing that came
  // earlier.
  window.dispatchEvent(new KeyboardEvent("keydown", { key: "a" }));
  rerender([draft("reply", 1), draft("memo", 2)]);
  // One second after the key the memo is still held back, and at six it has opened, exactly once.
  // The test leaves open where between them the wait ends.
  act(() => void vi.advanceTimersByTime(1000));
  expect(onOpen).not.toHaveBeenCalled();
  act(() => void vi.advanceTimersByTime(5000));
  expect(onOpen.mock.calls).toEqual([["memo"]]);
});

test("a draft that somebody saves doesn't make the one before it the newest", () => {
  writeDraftFollowPref("ask");
  const draft = (id: string, createdAt: number, revisedBy = "Tolvo") => {
    const versionMeta = { versionNumber: 1, revisedBy, revisedAt: createdAt };
    return { _id: id, filename: id, createdAt, uploadedBy: "me", versionMeta } as unknown as Draft;
  };
  const onOpen = vi.fn();
  // There is no chat until a document is open, as `chatId` hangs on `openId`.
  const { result, rerender } = renderHook(
    ({ drafts, openId }) => useDraftFollowing({ drafts, userId: "me", chatId: openId && "chat", openId, onOpen }),
    { initialProps: { drafts: [] as Draft[], openId: undefined as string | undefined } },
  );
  rerender({ drafts: [draft("order", 1), draft("motion", 2)], openId: "motion" });
  // Ann's save leaves "order" as the latest draft revised by Tolvo. It is older than "motion" all
  // the same and must raise no question.
  const saved = [draft("order", 1), draft("motion", 2, "Ann")];
  rerender({ drafts: saved, openId: "motion" });
  expect(result.current.question).toBeUndefined();
  // A paper that is really new does raise one, which shows that the silence before wasn't a hook
  // that never asks.
  rerender({ drafts: [...saved, draft("memo", 3)], openId: "motion" });
  expect(result.current.question?.filename).toBe("memo");
});

test("whoever reads is not taken away by what Tolvo writes for a colleague in another chat", () => {
  writeDraftFollowPref("ask");
  // Uploaded by a colleague from the chat "theirs"; `actorUserId`, where given, outranks the
  // uploader.
  const draft = (id: string, revisedAt: number, actorUserId?: string) => {
    const versionMeta = { versionNumber: 1, revisedBy: "Tolvo", actorUserId, revisedAt };
    const from = { uploadedBy: "colleague", generatedFromChatId: "theirs" };
    return { _id: id, filename: id, createdAt: revisedAt, ...from, versionMeta } as unknown as Draft;
  };
  // Renders a fresh hook for each case, so no question or answer carries over. The first two
  // drafts are there from the start, and `saved` is the one that arrives while "memo" is being
  // read.
  const offered = (chatId: string | undefined, saved: Draft) => {
    const { result, rerender } = renderHook(
      (drafts: Draft[]) => useDraftFollowing({ drafts, userId: "me", chatId, openId: "memo", onOpen: vi.fn() }),
      { initialProps: [draft("memo", 1), draft("letter", 2)] },
    );
    rerender([draft("memo", 1), draft("letter", 2), saved]);
    return result.current.question?.filename;
  };
  expect(offered(undefined, draft("list", 3))).toBeUndefined();
  expect(offered("mine", draft("list", 3))).toBeUndefined();
  // Being in the chat it came from is enough, and so, in the next case, is having caused the
  // revision oneself without any chat open.
  expect(offered("theirs", draft("list", 3))).toBe("list");
  expect(offered(undefined, draft("list", 3, "me"))).toBe("list");
});
