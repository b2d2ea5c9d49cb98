import { ConvexError } from "convex/values";
import { expect, test, vi } from "vitest";
import { describeMutationError, sayRightsAs } from "./errors";

test.each([
  [
    "Server Error: The disk is full: free some space, then try again.",
    "The disk is full: free some space, then try again.",
  ],
  ["Server Error", "Not saved."],
])("of a fault told as “%s” the user reads “%s”", (told, shown) => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const error = new Error(`[CONVEX M(tasks:create)] [Request ID: 1a2b] ${told}\n  Called by client`);
  expect(describeMutationError("test", error, undefined, "Not saved.")).toBe(shown);
});

test("who has a right is said in the user's words, and nothing else is changed", () => {
  sayRightsAs((sentence) => sentence.replace("firm", "department"));
  const shown = (code: string) => describeMutationError("test", new ConvexError({ code, message: "The firm's file" }));
  expect([shown("FORBIDDEN"), shown("ALREADY_THERE")]).toEqual(["The department's file", "The firm's file"]);
  sayRightsAs((sentence) => sentence);
});
