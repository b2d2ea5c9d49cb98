/*
 * Checks that dropping or sending unsaved words ends in bounded time although the backend doesn't
 * answer. A real editor state and a real sync are registered as the draft "paper", words are
 * typed, and their submission hangs for good; a fake clock then runs past the limits. The register
 * of open drafts outlives a test, so each new editor takes the place of the one before under the
 * same key.
 */
import { EditorState } from "@tiptap/pm/state";
import { collab } from "prosemirror-collab";
import { afterEach, expect, test, vi } from "vitest";
import { paperSchema } from "../../../shared/editor/schema";
import { createDraftSync } from "./draft-sync";
import { dropOwnEdits, openDraft, sendOwnEdits } from "./open-drafts";

afterEach(() => void vi.useRealTimers());

/** An editor whose calls wait for a connection. */
function typeOffline() {
  let state = EditorState.create({ schema: paperSchema, plugins: [collab({ clientID: "me.1" })] });
  const dispatch = (transaction: typeof state.tr) => (state = state.apply(transaction));
  const submitSteps = vi.fn(() => new Promise<never>(() => {}));
  const transport = {
    getSnapshot: async () => null,
    getSteps: async () => ({ steps: [], clientIds: [] }),
    submitSteps,
  };
  const sync = createDraftSync({ editor: { state: () => state, dispatch }, transport, keepPending: () => {} });
  const forget = vi.fn();
  openDraft("paper", 0, 0).connect(sync, "me.1", () => state, forget);
  dispatch(state.tr.insertText("Words", 1));
  void sync.sync();
  return { forget, submitSteps };
}

test.each([
  ["the backend drops them", async () => true, true],
  ["there is no connection", () => new Promise<never>(() => {}), true],
  ["a colleague has written, too", async () => false, false],
])("closing without saving gives up this window's words when %s: it never waits", async (_when, discard, isDropped) => {
  vi.useFakeTimers();
  const { forget } = typeOffline();
  const asked = vi.fn(discard);
  const dropped = dropOwnEdits("paper", asked);
  // Beyond the 3000 ms that a drop waits: the call that hangs then counts as dropped, and only an
  // answer of false keeps the words.
  await vi.advanceTimersByTimeAsync(5000);
  expect(await dropped).toBe(isDropped);
  expect([asked.mock.calls, forget.mock.calls.length]).toEqual([[[["me.1"]]], isDropped ? 1 : 0]);
});

test("a failed drop keeps them, and a save doesn't wait for ever", async () => {
  vi.useFakeTimers();
  const { forget } = typeOffline();
  await expect(dropOwnEdits("paper", () => Promise.reject(new Error("No.")))).rejects.toThrow("No.");
  expect(forget).not.toHaveBeenCalled();
  // The expectation is attached before the clock moves, or the rejection would come while nobody
  // handles it.
  const sent = expect(sendOwnEdits("paper")).rejects.toThrow("in time");
  await vi.advanceTimersByTimeAsync(20_000);
  await sent;
});
