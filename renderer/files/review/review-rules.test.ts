/*
 * Pins down the choices and sentences of the review page's rules with plain objects in place of
 * backend rows. Most expectations are whole sentences, so a change of wording in a rule has to be
 * made here too. The cases lie at the edges: a memo passed over for its name or status, a list
 * that needs no note, two files added at the same moment.
 */
import { expect, test } from "vitest";
import { missingDocKey } from "../../../shared/documents/missing-document";
import { duplicateFacts, versionFacts } from "./duplicate-rules";
import { restNote } from "./duplicates-strip";
import { findReviewMemo, redraftQuestion } from "./earlier-memo";
import { reviewMemoPrompt } from "./memo-prompts";

test("the newest review memo counts, wherever it is kept", () => {
  // The later drafts at 9, 8 and 7 must lose: one is deleted, one was uploaded, and one has two
  // spaces in its name. That leaves the oldest, at 5.
  const drafts = [
    { source: "generated", status: "ready", filename: "Matter_Review.docx", createdAt: 5 },
    { source: "generated", status: "deleted", filename: "Matter review 2.docx", createdAt: 9 },
    { source: "upload", status: "ready", filename: "Matter review of ours.pdf", createdAt: 8 },
    { source: "generated", status: "ready", filename: "Matter  review.docx", createdAt: 7 },
  ];
  // The memo at 6 is newer than 5 but has no title, so it doesn't count; with a fitting title, as
  // in the next case, it wins.
  expect(findReviewMemo(drafts, [{ createdAt: 6 }])).toEqual({ name: "Matter_Review.docx", time: 5 });
  expect(findReviewMemo(drafts, [{ title: "REVIEW-MEMO", createdAt: 6 }])?.time).toBe(6);
  expect(redraftQuestion({ name: "M", time: 5 }, 1)).toContain("1 document has been added");
});

test("a memo has the focus of the matter's type, where it has one", () => {
  expect(reviewMemoPrompt("other")).toBe(reviewMemoPrompt());
  expect(reviewMemoPrompt("pi")).toContain("This is a personal injury matter — focus on: ");
});

// The numbers follow from four sure pairs being in view already: 6 − 4 leaves 2, and 4 leaves
// nothing to say. Unsure pairs are counted in full.
test.each([
  [6, 0, "…and 2 more on the Review page."],
  [6, 3, "…and 2 more and 3 lower-confidence matches on the Review page."],
  [3, 1, "…and 1 more lower-confidence match on the Review page."],
  [4, 0, undefined],
])("%i sure and %i unsure duplicates: %s", (high, lower, note) => expect(restNote(high, lower)).toBe(note));

test("duplicates and missing documents", () => {
  // 0.956 is rounded to the nearest whole per cent, not cut to 95.
  expect(duplicateFacts({ type: "duplicate_of", confidence: 0.956, skipRecommended: true })).toBe(
    "Duplicate · 96% match · skip recommended",
  );
  // Months count from 0 here, so 2 is March and 3 is April.
  const [march, april] = [new Date(2026, 2, 3, 9).getTime(), new Date(2026, 3, 4, 9).getTime()];
  const lease = { filename: "Lease.docx", folder: "Contracts", addedAt: march };
  const signed = { filename: "Lease.docx", folder: "", addedAt: april };
  expect(versionFacts({ document: lease, target: signed })).toBe(
    "“Skip” puts the older one aside (in Contracts, added Mar 3, 2026) and keeps the newer one (outside any folder, added Apr 4, 2026).",
  );
  // Of two that came at once only the names say which is which.
  expect(versionFacts({ document: lease, target: { ...lease, filename: "Lease (1).docx" } })).toMatch(
    /aside \(“Lease.docx” in Contracts, .* newer one \(“Lease \(1\).docx” in Contracts, /,
  );
  // An altered copy may have been sent to take the firm's place.
  expect(versionFacts({ document: lease, target: { ...signed, isFromOutside: true } })).toMatch(
    / newer one \(.*\)\. Somebody from outside sent the newer one: compare the two first\.$/,
  );
  // 120 letters go in and 80 come out, trimmed and in lower case.
  expect(missingDocKey(` ${"Ab".repeat(60)} `)).toBe(`missingDoc:${"ab".repeat(40)}`);
});
