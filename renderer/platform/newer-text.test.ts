/*
 * Tries putBelow where own lines are new, where they are there already but for a space, and where
 * the other text is empty.
 */
import { expect, test } from "vitest";
import { putBelow } from "./newer-text";

test.each([
  ["both added a line", "Old\nHers", { text: "Old\nMine", from: "Old" }, "Old\nHers\n\nMine"],
  ["hers has mine already", "Old\nMine\nHers", { text: "Old\n Mine", from: "Old" }, "Old\nMine\nHers"],
  ["she emptied it", "", { text: "Old\nMine", from: "Old" }, "Mine"],
])("own words are put below a colleague's: %s", (_, theirs, edit, text) => expect(putBelow(theirs, edit)).toBe(text));
