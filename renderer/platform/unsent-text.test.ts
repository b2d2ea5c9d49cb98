// @vitest-environment happy-dom
import { expect, test, vi } from "vitest";

/**
 * Disk reads wait here until the test answers them, in the order of the claims: 0 for ann, 1 for
 * bo, 2 for cleo. Starting to keep drafts reads nothing, as nobody owns them yet.
 */
const readers: ((texts: Map<string, string>) => void)[] = [];
vi.mock("./kept-on-disk", () => ({
  textsOnDisk: {
    keep: async () => {},
    read: () => new Promise((done) => void readers.push(done)),
  },
}));
vi.mock("./windows", () => ({ whenFirstWindow: ({ begin }: { begin: () => void }) => begin() }));
const { areDraftsBack, chatDraftKey, claimDrafts, keepDraftsForNextStart, readDraft } = await import("./unsent-text");

test("nothing that reads an unsent text opens before the last start's texts are back", async () => {
  window.location.hash = "#/matters/7";
  keepDraftsForNextStart();
  claimDrafts("ann");
  expect(window.location.hash).toBe("#/matters/7");
  expect(areDraftsBack.get()).toBe(false);
  readers[0]?.(new Map([[`tolvo.chatDrafts/ann/${chatDraftKey("a")}`, "Dear Sir"]]));
  // By default waitFor gives up after a second, so the five-second limit can't be what sets this.
  await vi.waitFor(() => expect(areDraftsBack.get()).toBe(true));
  expect(readDraft(chatDraftKey("a"))).toBe("Dear Sir");

  // Whoever signs in next waits for their own, and begins on a page of their own.
  claimDrafts("bo");
  expect(window.location.hash).toBe("");
  claimDrafts("cleo");
  // This answer is bo's, but cleo owns the drafts by now, so it neither fills the storage nor ends
  // the wait.
  readers[1]?.(new Map());
  await Promise.resolve();
  expect(areDraftsBack.get()).toBe(false);
  readers[2]?.(new Map([[`tolvo.chatDrafts/cleo/${chatDraftKey("c")}`, "Dear Madam"]]));
  await vi.waitFor(() => expect(areDraftsBack.get()).toBe(true));
  expect(readDraft(chatDraftKey("c"))).toBe("Dear Madam");
});
