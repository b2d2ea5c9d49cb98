// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { joinEntries, useOlderEntries } from "./use-older-entries";

// Each letter is an entry and its own id, newest first. "hgf" meets the read log at "f", so "hg"
// goes on top of it; "kji" meets nothing, so it is shown alone.
test("what has come since joins the log that was read before, and never over a gap", () => {
  const join = (newest: string) => joinEntries([...newest], [..."fedcba"], (entry) => entry).entries.join("");
  expect([join("fed"), join("hgf"), join("kji"), join("")]).toEqual(["fedcba", "hgfedcba", "kji", ""]);
  // The newest may reach below what was read, past entries that they leave out.
  expect(joinEntries([..."hfb"], [..."fed"], (entry) => entry)).toMatchObject({
    entries: [..."hfedb"],
    unbroken: [..."hfed"],
  });
});

test("a log whose older entries didn't come says so, until they do", async () => {
  // Before anything is read only the first entry counts as unbroken, so the first press asks below
  // "f" although "e" is shown too. The later ones ask below "d", and the empty answer ends the
  // log.
  const load = vi.fn(async (olderThan: string): Promise<string[]> => (olderThan === "f" ? ["e", "d"] : []));
  const { result } = renderHook(() => useOlderEntries({ newest: ["f", "e"], most: 2, idOf: String, load }));
  const loadMore = () => act(async () => result.current.more?.onMore());
  await loadMore();
  load.mockRejectedValueOnce(new Error("offline"));
  await loadMore();
  expect([result.current.entries.join(""), result.current.more?.hasFailed]).toEqual(["fed", true]);
  await loadMore();
  expect(result.current.more).toBeUndefined();
});
