/*
 * Checks which records of a directory are offered for a typed name, how many, and in what order.
 */
import { expect, test } from "vitest";
import { nearMatches } from "./near-matches";

test("the four closest that may be the same are offered, never one that is gone", () => {
  const party = (name: string, more = {}) => ({ name, ...more });
  const directory = [
    party("Mara Velt", { deletedAt: 1 }),
    party("Mara Velt", { mergedInto: "other" }),
    party("Mara Velt", { benchmark: true }),
    ...["Marah Velts", "Somebody Else", "Marah Velt", "Mara Velts", "Maria Veldt"].map((name) => party(name)),
    party("M. Vogel", { aliases: ["Velt, Mara"] }),
    party("Mara Velt", { archivedAt: 1 }),
  ];
  // The one Mara Velt expected below is the archived record at the end of the list; the other
  // three are skipped.
  const names = nearMatches("Mara Velt", directory).map(({ name }) => name);
  expect(names).toEqual(["M. Vogel", "Mara Velt", "Marah Velt", "Mara Velts"]);
});
