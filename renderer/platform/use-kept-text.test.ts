// @vitest-environment happy-dom
import { act, cleanup, renderHook } from "@testing-library/react";
import { afterEach, expect, test } from "vitest";
import { forgetText, useKeptText } from "./use-kept-text";

afterEach(cleanup);

const open = (stored?: string) =>
  renderHook((now: string | undefined) => useKeptText("note", now), { initialProps: stored });

test.each([["One"], [undefined]])(
  "text begun on %s is kept, and what a colleague stored meanwhile is named",
  (first) => {
    // With "One" the draft keeps "One" as its start, without a stored text it keeps "". Both
    // differ from "Two", which therefore comes back as the newer text.
    const before = open(first);
    act(() => before.result.current[1]("One and a half"));
    before.unmount();

    const { result, rerender, unmount } = open("Two");
    expect([result.current[0], result.current[2]]).toEqual(["One and a half", "Two"]);
    // Once the stored text equals the typed one, there is nothing newer to name.
    rerender("One and a half");
    expect(result.current[2]).toBeUndefined();
    // The hook's effect doesn't run again, since its dependencies are unchanged, so the emptied
    // draft stays empty.
    forgetText("note");
    unmount();
    const [text, , newer] = open("Two").result.current;
    expect([text, newer]).toEqual(["Two", undefined]);
    expect(sessionStorage).toHaveLength(0);
  },
);

test("words that were put below newer ones take nobody's place any more", () => {
  const { result, rerender } = open("Old");
  act(() => result.current[1]("Mine"));
  rerender("Hers");
  expect(result.current[2]).toBe("Hers");
  // The start moves from "Old" to "Hers", so "Hers" stops counting as newer.
  act(() => result.current[3]());
  expect([result.current[0], result.current[2]]).toEqual(["Hers\n\nMine", undefined]);
});
