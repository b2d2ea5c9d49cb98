// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, test } from "vitest";
import { putBelow } from "./newer-text";
import { useKeptText } from "./use-kept-text";

test.each([
  ["both added a line", "Old\nHers", { text: "Old\nMine", from: "Old" }, "Old\nHers\n\nMine"],
  ["hers has mine already", "Old\nMine\nHers", { text: "Old\n Mine", from: "Old" }, "Old\nMine\nHers"],
  ["she emptied it", "", { text: "Old\nMine", from: "Old" }, "Mine"],
])("own words are put below a colleague's: %s", (_, theirs, edit, text) => expect(putBelow(theirs, edit)).toBe(text));

test("an editor's words that were put below newer ones take nobody's place any more", () => {
  const { result, rerender } = renderHook(({ stored }) => useKeptText("note", stored), {
    initialProps: { stored: "Old" },
  });
  act(() => result.current[1]("Mine"));
  rerender({ stored: "Hers" });
  expect(result.current[2]).toBe("Hers");
  act(() => result.current[3]());
  expect([result.current[0], result.current[2]]).toEqual(["Hers\n\nMine", undefined]);
});
