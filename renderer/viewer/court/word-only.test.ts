/*
 * Checks the path from a filename to the Word-only notice: which kind of paper a title names,
 * whether the forum's court has a rule for it, and what the notice says. The court cases start
 * from an empty state forum and change only the fields they are about, so each shows which fact
 * decides.
 */
import { expect, test } from "vitest";
import { filingDocKind } from "./filing-kind";
import { type Forum, mayHaveFileFormatRule, wordRequiredNotice } from "./word-only";

// "Opening_Brief" needs the underscore turned into a space first, since an underscore counts as a
// word character and would hide the start of "Brief". "Debriefing" holds the letters but not the
// whole word.
test.each([
  ["[Proposed] Order Granting Stay.docx", "proposed-order"],
  ["Order-Granting-Stay.docx", "proposed-order"],
  ["Opening_Brief.docx", "brief"],
  ["Debriefing notes.docx", undefined],
  ["Memorandum of Law in Support.docx", "memorandum"],
  ["Memorandum to File.docx", undefined],
])("%s is a %s", (title, kind) => expect(filingDocKind(title)).toBe(kind));

/**
 * With jurisdiction empty, a match has to find the state in the caption or in the court's name.
 */
const nowhere: Forum = { courtSystem: "state", jurisdiction: "", court: "", captionHead: null };
const CAPTION = "IN THE COURT OF CHANCERY OF THE STATE OF DELAWARE";

// In the second case the matter alone would match, but the caption's Superior Court overrides it.
// In the last, the federal system rules the notice out before the matching caption is read.
test.each<[string, Partial<Forum>, boolean]>([
  ["the caption alone", { captionHead: CAPTION }, true],
  [
    "another court in the caption",
    { captionHead: "SUPERIOR COURT", court: "Court of Chancery", jurisdiction: "de" },
    false,
  ],
  ["the matter's court", { court: "Del. Ch." }, true],
  ["a chancery court elsewhere", { court: "Chancery Court", jurisdiction: "tn" }, false],
  ["a federal court", { courtSystem: "federal", captionHead: CAPTION }, false],
])("a brief is wanted in Word, told by %s: %s", (_, forum, isWanted) =>
  expect(wordRequiredNotice("Opening Brief.docx", { ...nowhere, ...forum }) !== undefined).toBe(isWanted),
);

test("the notice names the court, the paper and who turns it away", () => {
  const notice = wordRequiredNotice("Opening Brief.docx", { ...nowhere, captionHead: CAPTION });
  expect(notice).toMatchObject({
    headline: "The Court of Chancery requires briefs in Word (.docx).",
    detail: "Download the Word file to file it — the Register in Chancery rejects a brief filed as a PDF.",
    afterDownload: "File this Word file as it is — the Court of Chancery takes briefs only in Word, not PDF.",
  });
  // An empty jurisdiction counts as possible, because the caption may still name the state.
  expect(["", "de", "fl"].map(mayHaveFileFormatRule)).toEqual([true, true, false]);
});
