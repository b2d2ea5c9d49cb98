import { expect, test } from "vitest";
import { joinEntries } from "./use-older-entries";

test("what has come since joins the log that was read before, and never over a gap", () => {
  const join = (newest: string) => joinEntries([...newest], [..."fedcba"], (entry) => entry).entries.join("");
  expect([join("fed"), join("hgf"), join("kji"), join("")]).toEqual(["fedcba", "hgfedcba", "kji", ""]);
  // The newest may reach below what was read, past entries that they leave out.
  expect(joinEntries([..."hfb"], [..."fed"], (entry) => entry)).toMatchObject({
    entries: [..."hfedb"],
    unbroken: [..."hfed"],
  });
});
