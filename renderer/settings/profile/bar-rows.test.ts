/*
 * Checks that half-filled rows are left out of saving, numbers are trimmed and keys differ.
 */
import { expect, test } from "vitest";
import { barRow, filledBars } from "./bar-rows";

test("only complete admissions are saved, and no row takes another's key", () => {
  const rows = [barRow("NY", " 123 "), barRow("FL", " "), barRow("", "9")];
  expect(filledBars(rows)).toEqual([{ state: "NY", number: "123" }]);
  expect(new Set(rows.map(({ key }) => key)).size).toBe(3);
});
