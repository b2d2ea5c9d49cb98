/*
 * Runs readersOf with guests and access present or undefined, as useQuery leaves them while
 * loading. The rows follow its order of checks: anything unknown first, then sharedBy, then the
 * number of guests.
 */
import { expect, test } from "vitest";
import { readersOf } from "./shared-with";

test.each([
  ["nobody is sure of their readers while these are loading", undefined, {}, "shared with everybody on the matter"],
  ["nor while their own place is", [], undefined, "shared with everybody on the matter"],
  ["the firm writes for its team", [], {}, "shared with your team"],
  ["and for guests, who may be the client", ["Sofia"], {}, "shared with the matter's team and guests"],
  ["a guest writes for another firm", ["me"], { sharedBy: "Voss" }, "shared with Voss and the matter's guests"],
])("%s", (_, guests, access, words) => expect(readersOf(guests, access)).toBe(words));
