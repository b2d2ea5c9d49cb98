// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { afterEach, expect, test, vi } from "vitest";
import type { DocumentId } from "../../../viewer/document-record";
import { type Draft, writeDraftFollowPref } from "./follow-rules";
import { useDraftFollowing } from "./use-draft-following";

afterEach(() => vi.useRealTimers());

test("a draft that opens by itself waits until nobody types in the open one", () => {
  vi.useFakeTimers();
  writeDraftFollowPref("always");
  const draft = (id: string, createdAt: number): Draft => ({ _id: id as DocumentId, filename: id, createdAt });
  const onOpen = vi.fn();
  const { rerender } = renderHook(
    (drafts: Draft[]) => useDraftFollowing({ drafts, chatId: "chat", openId: "reply", onOpen }),
    { initialProps: [draft("reply", 1)] },
  );
  window.dispatchEvent(new KeyboardEvent("keydown", { key: "a" }));
  rerender([draft("reply", 1), draft("memo", 2)]);
  act(() => void vi.advanceTimersByTime(1000));
  expect(onOpen).not.toHaveBeenCalled();
  act(() => void vi.advanceTimersByTime(5000));
  expect(onOpen.mock.calls).toEqual([["memo"]]);
});
