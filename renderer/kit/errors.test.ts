/*
 * Checks that a full disk is told in its own words, without the client's prefix, while a bare
 * server error gives the fallback.
 */
import { expect, test, vi } from "vitest";
import { describeMutationError } from "./errors";

test.each([
  [
    "Server Error: The disk is full: free some space, then try again.",
    "The disk is full: free some space, then try again.",
  ],
  ["Server Error", "Not saved."],
])("of a fault told as “%s” the user reads “%s”", (told, shown) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  // The line break ends the match, so "Called by client" stays out.
  const error = new Error(`[CONVEX M(tasks:create)] [Request ID: 1a2b] ${told}\n  Called by client`);
  expect(describeMutationError("test", error, undefined, "Not saved.")).toBe(shown);
});
