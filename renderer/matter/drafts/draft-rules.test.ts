/*
 * Checks the rules for work product as plain functions on small objects: which paper a dropped
 * file is a copy of and whether it may replace it, which type a paper has, how names sort, and
 * what the user reads after a drop.
 */
import { expect, test } from "vitest";
import { typeOfDoc } from "./draft-rules";
import { dropNote, isSameKind, matchDropped } from "./match-dropped-copy";
import { sortDrafts } from "./sort-drafts";

// An exact name wins over the name without its “ (2)”, and case counts.
test.each([
  ["Memo (2).docx", ["Memo.docx"], "Memo.docx"],
  ["Memo (2).docx", ["Memo.docx", "Memo (2).docx"], "Memo (2).docx"],
  ["memo.docx", ["Memo.docx"], undefined],
])("%s dropped beside %j is a copy of %s", (name, filenames, match) => {
  const docs = filenames.map((filename) => ({ filename }));
  expect(matchDropped(name, docs)?.filename).toBe(match);
});

test("an edited copy becomes no version of a paper that a guest has named like the firm's", () => {
  const guests = (filename: string) => ({ filename, provenance: "received" as const });
  const letter = { filename: "Letter.docx", provenance: "tolvo_generated" as const };
  const papers = [guests("Letter.docx"), guests("Letter (2).docx"), letter, guests("Lease.docx")];
  // "Letter (2).docx" has an exact namesake among the guest's papers and still goes to the firm's
  // letter: who wrote it counts before the name. The lease has no such rival, so the guest's paper
  // is the match.
  expect(["Letter.docx", "Letter (2).docx"].map((name) => matchDropped(name, papers))).toEqual([letter, letter]);
  expect(matchDropped("Lease.docx", papers)).toBe(papers[3]);
});

test.each([
  ["Memo.docx", true],
  ["Memo.pdf", false],
  ["Memo.doc", false],
  ["Memo", false],
])("%s may replace a Word document: %s", (name, isAllowed) => {
  expect(isSameKind(name, { filename: "Memo.docx", fileType: "docx" })).toBe(isAllowed);
});

// Whole words decide, hence "Memorable" is no memo, and a recorded type overrules the filename.
test.each([
  [{ filename: "Demand_on_insurer.docx" }, "letter"],
  [{ filename: "Memorandum on rent.docx" }, "memo"],
  [{ filename: "Memorable day.docx" }, "other"],
  [{ filename: "Letter.docx", docType: "motion" as const }, "other"],
])("%j is a %s", (doc, group) => expect(typeOfDoc(doc)).toBe(group));

test("names sort by their numbers, and those that differ only in case keep their order", () => {
  // Compared digit by digit, "Exhibit 10" would come before "Exhibit 2".
  const names = ["Exhibit 10", "exhibit 2", "Exhibit 2", "Answer"];
  const sorted = sortDrafts(names, { key: "name", dir: "asc" }, (name) => ({ name, createdAt: 0 }));
  expect(sorted).toEqual(["Answer", "exhibit 2", "Exhibit 2", "Exhibit 10"]);
});

test("a drop tells what was saved, what failed and what matched nothing", () => {
  // Of four unmatched names three are quoted and the rest become an ellipsis; the failure gets its
  // full stop here.
  expect(
    dropNote(
      { saved: 2, learnedFrom: 2 },
      ["Your version stands beside it."],
      ["“Memo.docx” couldn't be saved — try again"],
      ["a", "b", "c", "d"],
    ),
  ).toBe(
    "2 documents saved as new versions — Tolvo will read the changes and learn from them. Your version stands beside it. " +
      "“Memo.docx” couldn't be saved — try again. " +
      "No work product matches “a”, “b”, “c”… — the filename must match the document being updated.",
  );
  // Tolvo learns nothing from an engagement letter.
  expect(dropNote({ saved: 1, learnedFrom: 0 }, [], [], [])).toBe("1 document saved as new version.");
});
