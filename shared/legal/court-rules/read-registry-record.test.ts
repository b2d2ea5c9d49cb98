/*
 * Follows a court's rules from the registry's raw answer to what the builders and the user get.
 * The first tests feed small raw objects through `normalize` and compare the fields that matter,
 * so they show what is dropped, defaulted or kept. The later ones start from a finished record,
 * made by `courtRecord` with a few fields replaced or by `presetCourtFormat`, and ask whether it
 * is ready for use, what notice goes with it and what the builders receive. The tests share
 * constants but no changing state, so their order doesn't matter.
 */
import { expect, test } from "vitest";
import { toBuilderRecord } from "./builder-record";
import { concernsPaper, courtPageReadiness, noticeFor } from "./missing-rules";
import { presetCourtFormat } from "./presets";
import { normalizeRegistryRecord } from "./read-registry-record";
import type { CourtFormatRecord } from "./record";
import { courtRecord } from "./testing";

/**
 * `raw` is spread last, so a case can replace the valid id and court. The fixed date keeps the
 * clock out of the result.
 */
const normalize = (raw: object) => normalizeRegistryRecord({ id: "fl-dca", court: "Court", ...raw }, "2026-09-30");

// A blank court, or an id that is empty, holds a path, has capitals or is a number, refuses the
// whole record instead of being repaired.
test.each([{ court: "" }, { id: "" }, { id: "../x" }, { id: "FL-DCA" }, { id: 7 }])("%j makes no record", (raw) =>
  expect(normalize(raw)).toBeUndefined(),
);

// `toMatchObject` compares just the fields named in a row, but a list must agree in length too.
// That is how the limit with a blank document is shown to be gone.
test.each<[string, object, Partial<CourtFormatRecord>]>([
  ["nothing but a name", {}, { jurisdiction: "fl", coverage: "specified", typeface: { allowed: null }, shape: 3 }],
  ["an id without a state", { id: "fed-appellate" }, { jurisdiction: "us" }],
  ["an unknown typeface word", { typeface: { allowed: "serif" } }, { typeface: { allowed: null } }],
  ["no largest size", { maxSizePt: 0 }, { maxSizePt: null }],
  ["a rule that is not listed", { governingRuleKey: "x", rules: [{ key: "y" }] }, { governingRule: null }],
  [
    "a certificate known by its rule",
    { certificateOfCompliance: { ruleKey: "app-9.045" } },
    {
      certificateOfCompliance: { required: true, rule: { key: "app-9.045", display: "app-9.045" }, contents: "" },
    },
  ],
  [
    "limits with and without a paper",
    { limits: [{ document: "" }, { document: "brief" }] },
    { limits: [{ document: "brief", basis: "", pages: null, words: null, lines: null }] },
  ],
  [
    "open questions",
    { unresolvedItems: [{ text: "a", affects: ["size", 1], documents: [] }, { text: "b" }], stale: "yes" },
    { unresolvedItems: [{ text: "a", affects: ["size"] }], stale: false },
  ],
])("a record with %s", (_, raw, expected) => expect(normalize(raw)).toMatchObject(expected));

// A body of 0 discards the whole spacing minimum, even though the row for briefs has a usable 2.
// The properties must be absent, not null.
test("spacing without a usable number and blank notes are left out", () => {
  const record = normalize({ lineSpacingMin: { body: 0, papers: [{ documents: ["briefs"], body: 2 }] }, note: "  " });
  expect(record).not.toHaveProperty("lineSpacingMin");
  expect(record).not.toHaveProperty("note");
});

// The first row goes because "docx" is not among the known kinds, which leaves it without a
// format. The third has no formats either but stays, since `docketed: false` is itself the rule.
// `unless` survives only there, and `editable: 1` counts as false because it isn't exactly true.
test("file formats keep what the clerk takes, and what he does not docket", () => {
  const row = { document: "order", ruleKey: "r", quote: "q", unless: "asked" };
  const formats = [
    { ...row, formats: ["docx"] },
    { ...row, formats: ["tiff", "word"], editable: 1 },
    { ...row, docketed: false },
  ];
  const record = normalize({ fileFormats: formats });
  expect(record?.fileFormatsCoverage).toBe("partial");
  expect(record?.fileFormats).toEqual([
    { document: "order", formats: ["tiff", "word"], editable: false, ruleKey: "r", rule: null, quote: "q" },
    { ...row, formats: [], editable: false, rule: null, docketed: false },
  ]);
});

/**
 * A review that is unfinished but misses nothing. With it a null paper size is no obstacle;
 * without it, or with "paper" in `missing`, the same null makes the record not ready.
 */
const pageRules = { complete: false, missing: [], blockedBy: [], reviewedAt: null };
/**
 * The question has blanks around it in `unresolved` but not in its row. The two must still be
 * matched, or the case about briefs would not come out ready.
 */
const question = (documents: string[], affects = ["typeface"]) => ({
  unresolved: [" Which face? "],
  unresolvedItems: [{ text: "Which face?", affects, documents }],
});

// Each row changes a complete record in one respect or a few, and the last value is the expected
// answer. An open question blocks when it affects the page's look and concerns papers in general;
// one about briefs or page numbers doesn't.
test.each<[string, Partial<CourtFormatRecord>, boolean]>([
  ["all stated", {}, true],
  ["a stale rule", { stale: true }, false],
  ["half a review", { coverage: "in-progress" }, false],
  ["an open field", { paperSize: null }, false],
  ["an open field that the review does not miss", { paperSize: null, pageRules }, true],
  ["an open field that it misses", { paperSize: null, pageRules: { ...pageRules, missing: ["paper"] } }, false],
  ["no typography", { coverage: "no-statewide-typography-rule", margins: null, paperSize: null }, true],
  ["unreadable spacing", { lineSpacing: "as the court directs", pageRules }, false],
  [
    "unreadable spacing that is silent",
    { lineSpacing: "?", pageRulesSilent: [{ field: "spacing", ruleKeys: [] }] },
    true,
  ],
  ["an open question about briefs", question(["briefs"]), true],
  ["an open question about all papers", question(["all papers"]), false],
  ["an open question about page numbers", question([], ["pagination"]), true],
  ["an open question without its row", { unresolved: ["?"] }, false],
])("a record with %s is ready: %s", (_, rules, isReady) => {
  expect(courtPageReadiness(courtRecord(rules))).toBe(isReady);
});

// The notice puts a court's name into a sentence, so "The Court" becomes "the Court". Where the
// name is just the id, it says "this court" and adds the id in brackets.
test("built-in rules are never ready", () => {
  const preset = presetCourtFormat("us-cir11");
  expect(preset && courtPageReadiness(preset)).toBe(false);
  expect([concernsPaper(["the document filed"]), concernsPaper(["papers under Rule 5"])]).toEqual([true, false]);
  expect(noticeFor("de-chancery", "The Court of Chancery").tellUser).toContain("complete for the Court of Chancery.");
  expect(noticeFor("xx-a", "xx-a").tellUser).toContain("complete for this court (xx-a).");
});

// The top margin of 0.5 is raised to 1, the unstated bottom becomes 1, and `sides` of 1.5 fills
// left and right. The limit without words drops out of the word statement, and the citation is
// what stands before the colon in the quote.
test("the builders' record states margins of an inch at least and the words for the signature block", () => {
  const limit = { document: "motion", basis: "words", pages: null, words: 5000, lines: null };
  const record = courtRecord({
    margins: { top: 0.5, sides: 1.5, firstPageTop: 2 },
    lineSpacing: null,
    certificateOfCompliance: { required: true, rule: null, contents: "", form: "signature-block" },
    limits: [
      { ...limit, quote: "L.R. 7.1(d): No memorandum shall exceed 20 pages" },
      { ...limit, words: null },
    ],
  });
  expect(toBuilderRecord(record)).toMatchObject({
    margins: { top: 1, bottom: 1, left: 1.5, right: 1.5, firstPageTop: 2 },
    single_spaced: expect.arrayContaining(["heading", "serviceList"]),
    word_statement: { limits: [{ document: "motion", words: 5000, cite: "L.R. 7.1(d)" }] },
  });
  expect(toBuilderRecord(courtRecord()).word_statement).toBeNull();
});
