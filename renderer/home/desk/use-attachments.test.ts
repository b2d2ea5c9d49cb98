// @vitest-environment happy-dom
import { act, renderHook } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { useAttachments } from "./use-attachments";

/**
 * Stands in for the save on this computer. It returns a path under sources/, which the hook strips
 * down to the bare name, and it throws for one name only, so that a single save fails in the
 * middle of the set.
 */
const save = vi.fn(async (_firm: string, name: string) => {
  if (name === "Locked.pdf") throw new Error("EACCES");
  return { relPath: `sources/${name}` };
});
vi.mock("../../platform/platform", () => ({ usePlatform: () => ({ personalAttachments: { save } }) }));

test("whatever isn't attached of a set is told, and the rest is", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => {});
  const told = vi.fn();
  const { result } = renderHook(() => useAttachments("firm", told));
  const file = (name: string, text = "words") => new File([text], name);
  // Together with the folder this makes six refusals in the order they are met: the folder, the
  // empty file, the failed save and three programs. Only the lease gets through.
  const set = [
    file("Empty.pdf", ""),
    file("Lease.pdf"),
    file("Locked.pdf"),
    file("setup.exe"),
    file("a.dll"),
    file("b.dll"),
  ];
  await act(() => result.current.attach(set, ["Photos/"]));
  expect(result.current.files.map(({ name }) => name)).toEqual(["Lease.pdf"]);
  // Each refusal tells the whole text again, so the last call holds all of it: four are named, and
  // 6 - 4 = 2 are counted.
  expect(told.mock.lastCall?.[0].split("\n")).toEqual([
    "Could not attach Photos/",
    expect.stringMatching(/^Empty\.pdf: This file is empty/),
    "Could not attach Locked.pdf",
    expect.stringMatching(/^setup\.exe: Programs/),
    "2 more files were not attached.",
  ]);
});
