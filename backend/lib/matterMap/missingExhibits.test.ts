/*
 * Checks which exhibits missingExhibits still reports, given a paper's pages and the names of the
 * files beside it.
 */
import { expect, test } from "vitest";
import { isExhibitName, missingExhibits } from "./missingExhibits";

/**
 * The line break before the first label checks that a phrase split across lines still counts.
 */
const complaint = 'A copy of the lease is attached hereto as\nExhibit "A". The ledger is attached as Exhibit B.';

test.each([
  ["neither is there", [complaint], [], ["A", "B"]],
  ["one follows in the paper itself", [complaint, "PLAINTIFF'S EXHIBIT A\n"], [], ["B"]],
  ["both lie beside it", [complaint], ["Doc 1_Ex. A - Lease.pdf", "Exhibit_B.pdf"], []],
  ["a page without words may be one", [complaint, " "], [], []],
  ["one file may hold them all", [complaint], ["Exhibits to complaint.pdf"], []],
  ["a mention is no attachment", ["See Exhibit C to the motion."], [], []],
])("of exhibits that a paper attaches, %s", (_, pages, names, missing) => {
  // An empty list passes, so rows without files test the pages alone.
  expect(names.every(isExhibitName)).toBe(true);
  expect(missingExhibits(pages, names)).toEqual(missing);
});
