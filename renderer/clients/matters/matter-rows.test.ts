/*
 * Checks the filtering, sorting, grouping and wording of the matter list without drawing anything.
 * Four sample matters go through toRow first, so the functions get rows of the shape that the
 * directory gives them. Most expectations rest on these same four, so a change to one matter can
 * move several results.
 */
import { expect, test } from "vitest";
import {
  countBadge,
  emptyReason,
  footerLine,
  groupByPractice,
  type ListedMatter,
  shownMatters,
  toRow,
} from "./matter-rows";

/**
 * Matters 3 and 4 share the time 20, so that the name has to decide. Matter 3 has initials but no
 * lead's name, and matter 2 has an activity time that differs from its updatedAt.
 */
const MATTERS: ListedMatter[] = [
  { _id: "1", name: "Smith v. Jones", matterType: "civil", leadName: "Ana Ruiz", updatedAt: 10, mine: true },
  { _id: "2", name: "Jones v. Smith", matterType: "family", updatedAt: 30, lastActivityAt: 40 },
  {
    _id: "3",
    name: "Adler estate",
    clientReference: "Smithson",
    updatedAt: 20,
    leadInitials: "X",
    firmRole: "observer",
  },
  { _id: "4", name: "Zeller lease", matterType: "contract", leadName: "Bo Chen", updatedAt: 20 },
];
const rows = MATTERS.map((matter) => toRow(matter, "firm"));
const ids = (...args: Parameters<typeof shownMatters>) => shownMatters(...args).map((row) => row.id);
const all = { scope: "firm", practice: "all", search: "" } as const;
const newest = { key: "activity", dir: "desc" } as const;

// The activity times are 10, 40, 20 and 20, hence 2, 3, 4, 1 with Adler before Zeller. By owner
// downwards Bo comes before Ana, then the two without a name, newest first. “smith ” finds only
// matter 1, as neither “Jones v. Smith” nor “Smithson” has a blank after those letters.
test.each([
  ["newest first, equal times by name", all, newest, ["2", "3", "4", "1"]],
  ["rows without a lead's name last, also when reversed", all, { key: "owner", dir: "desc" }, ["4", "1", "2", "3"]],
  ["blanks alone filter nothing", { ...all, search: "  " }, newest, ["2", "3", "4", "1"]],
  ["a typed blank counts", { ...all, search: "smith " }, newest, ["1"]],
  ["the client's name is searched too", { ...all, search: "SMITHSON" }, newest, ["3"]],
  ["only mine", { ...all, scope: "mine" }, newest, ["1"]],
  ["one practice", { ...all, practice: "Family" }, newest, ["2"]],
] as const)("%s", (_, filter, sort, expected) => expect(ids(rows, filter, sort)).toEqual(expected));

// Matter 3 has no type and so lands under the dash.
test("groups stand in order of their practice, the rest at the end", () => {
  expect(groupByPractice(rows).map(([practice]) => practice)).toEqual([
    "Business & transactional",
    "Civil",
    "Family",
    "—",
  ]);
});

// Both calls have no matters at all; only seesAll differs, so it alone must change the text.
test("a member without a place on a team hears why there are no matters", () => {
  const why = (seesAll: boolean) => emptyReason(0, 0, all, { canImport: false, seesAll }).sub;
  expect([true, false].map(why)).toEqual([
    "Create your first matter to get started.",
    expect.stringContaining("Ask a colleague to put you on theirs"),
  ]);
});

test("counts tell observed matters apart", () => {
  // Matter 3 is the observed one and is taken off the four.
  expect(countBadge(rows)).toBe("3 active · 1 observed");
  expect(footerLine(1, 1)).toBe("Showing all 1 active matter");
  expect(footerLine(2, 4)).toBe("Showing 2 of 4 active matters");
  expect(footerLine(4, 4, true)).toBe("Showing 4 of the newest 4 active matters; the firm has more");
});
