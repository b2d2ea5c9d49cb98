import { expect, test } from "vitest";
import { nearMatches } from "./near-matches";

test("the first four that may be the same are offered, never one that is gone", () => {
  const party = (name: string, more = {}) => ({ name, ...more });
  const directory = [
    party("Mara Velt", { deletedAt: 1 }),
    party("Mara Velt", { mergedInto: "other" }),
    party("Mara Velt", { benchmark: true }),
    party("Mara Veldt", { archivedAt: 1 }),
    ...["Marah Velt", "Somebody Else", "Mara Velts", "M. Mara Velt", "Mara Velt"].map((name) => party(name)),
  ];
  const names = nearMatches("Mara Velt", directory).map(({ name }) => name);
  expect(names).toEqual(["Mara Veldt", "Marah Velt", "Mara Velts", "M. Mara Velt"]);
});
