/*
 * Pins down how a court's spacing rule becomes a number, first from its words and then by the
 * title of the paper, and how that number is put back into words. The tables for titles and
 * phrases come first because the tests of whole records rest on them: a phrase that covers the
 * title replaces the general rule, and an unsure one is weighed beside whatever applies.
 * Single-spacing exemptions and page margins are checked at the end.
 */
import { expect, test } from "vitest";
import { pageMargins } from "./paper-and-margins";
import { presetCourtFormat } from "./presets";
import { bodyLineSpacing, paperLineSpacing, requiredLineSpacing, spacingByPaper, spacingWords } from "./spacing";
import { singleSpacedKinds, singleSpacingExemptions } from "./spacing-exemptions";
import { phraseCovers, spacingPaperKind } from "./spacing-papers";
import { courtRecord } from "./testing";

// "double" is looked for before 1.5 and "single", so "single, or double where the judge wants it"
// gives 2. Blank or null means that no rule is stated; "unreadable" means that there is one but no
// multiple could be found in it.
test.each([
  ["double (2.0) for main text; indented quotations and footnotes single-spaced", 2],
  ["not less than 1.5 (quoted material of fifty words or more and footnotes may be single-spaced)", 1.5],
  ["single, or double where the judge wants it", 2],
  ["one and one-half", 1.5],
  ["1 ½ lines", 1.5],
  ["Single-spaced", 1],
  ["24 points between lines", "unreadable"],
  ["  ", undefined],
  [null, undefined],
])("the rule %j is spaced %s", (rule, spacing) => expect(requiredLineSpacing(rule)).toBe(spacing));

// Titles often hold the words of several kinds, and one must win: "Motion to Compel Discovery" is
// a motion, though "Discovery Requests" is discovery.
test.each([
  ["Defendant's Motion for Summary Judgment", "motion"],
  ["Plaintiff's Response in Opposition to Motion to Dismiss", "response"],
  ["Reply Brief of Appellant", "brief"],
  ["Plaintiff's Responses to Defendant's Requests for Production", "discovery"],
  ["Motion to Compel Discovery", "motion"],
  ["Discovery Requests", "discovery"],
  ["Notice of Service of Discovery Responses", "notice"],
  ["Plaintiff's Exhibit List", undefined],
])("%j is a %s", (title, kind) => expect(spacingPaperKind(title)).toBe(kind));

// "unsure" is an answer of its own: paperLineSpacing drops a row that says "no" but keeps an
// unsure one among the candidates.
test.each([
  ["briefs", "yes"],
  ["reply briefs", "yes"],
  ["appellate briefs", "unsure"],
  ["motions", "no"],
  ["papers other than briefs", "no"],
  ["all papers other than motions", "yes"],
  ["motions or other papers", "unsure"],
  ["briefs (not reply briefs)", "no"],
  ["briefs of pro se litigants", "no"],
])("the phrase %j covers a reply brief: %s", (phrase, covers) =>
  expect(phraseCovers(phrase, "Reply Brief of Appellant")).toBe(covers),
);

/**
 * Here body is the least spacing and max the greatest, so equal values demand exactly 1.5.
 */
const briefs = { documents: ["briefs"], body: 1.5, max: 1.5 };
const others = { documents: ["papers other than briefs"], body: 2, max: 2 };

test("a paper is held to the row that covers it, else to the general rule", () => {
  const record = courtRecord({ lineSpacingMin: { body: 2, exceptions: [], papers: [briefs] } });
  expect(paperLineSpacing(record, "Appellant's Initial Brief")).toMatchObject({ ok: true, min: 1.5, max: 1.5 });
  // The row for briefs doesn't cover a motion, so the general rule applies; it sets no maximum,
  // hence null.
  expect(paperLineSpacing(record, "Motion to Dismiss")).toMatchObject({ ok: true, min: 2, max: null, lineSpacing: 2 });
  // Without a title the rows aren't consulted at all.
  expect(paperLineSpacing(record)).toMatchObject({ min: 2 });
  expect(spacingByPaper(record)).toEqual([
    { papers: "papers the rows below don't cover (the court's general rule)", lineSpacing: 2 },
    { papers: "briefs", lineSpacing: 1.5 },
  ]);
});

test("a title that may fall under rules that exclude each other leaves the spacing open", () => {
  const record = courtRecord({ lineSpacingMin: { body: 2, exceptions: [], papers: [briefs, others] } });
  const spacing = paperLineSpacing(record, "Plaintiff's Exhibit List");
  // The candidates are the general rule, then the unsure rows in their order. The strictest
  // minimum is 2 and the strictest maximum 1.5, and no spacing meets both.
  expect(spacing).toMatchObject({ ok: false, candidates: [{ min: 2 }, { min: 1.5, max: 1.5 }, { min: 2, max: 2 }] });
  // With no lineSpacingMin the body is read from the rule's text, and an unreadable text ends the
  // matter before any candidates are gathered.
  const unreadable = paperLineSpacing(courtRecord({ lineSpacing: "24 points" }));
  expect(unreadable).toMatchObject({ ok: false, reason: expect.stringContaining('"24 points"'), candidates: [] });
});

// The first row would differ from the general rule with 1 against 2, but it is filtered out as
// never ours; the second settles at 2, like the general rule.
test("papers of people without a lawyer, and rows like the general rule, make no table", () => {
  const proSe = { documents: ["papers filed by pro se litigants"], body: 1 };
  const same = { documents: ["motions"], body: 2 };
  const record = courtRecord({ lineSpacingMin: { body: 2, exceptions: [], papers: [proSe, same] } });
  expect(spacingByPaper(record)).toBeUndefined();
  // The number in lineSpacingMin outranks the words in lineSpacing.
  expect(bodyLineSpacing(courtRecord({ lineSpacing: "single", lineSpacingMin: { body: 2, exceptions: [] } }))).toBe(2);
});

// A minimum of 2 without a maximum reads the same as exactly 2.
test.each([
  [2, 2, "double-spaced"],
  [1, 1, "single-spaced"],
  [1.5, 1.5, "spaced at 1.5 lines"],
  [1.5, 2, "spaced 1.5 to 2 lines"],
  [null, 2, "spaced no more than 2 lines"],
  [2, null, "double-spaced"],
  [1.5, null, "spaced at least 1.5 lines"],
])("from %s to %s reads %j", (min, max, words) => expect(spacingWords({ min, max })).toBe(words));

test("what may stay single-spaced is read from the rule's own words", () => {
  const flsd = presetCourtFormat("us-district-flsd");
  expect(flsd && singleSpacingExemptions(flsd)).toEqual([{ kind: "footnote" }, { kind: "quote", minWords: 50 }]);
  const flmd = presetCourtFormat("us-district-flmd");
  expect(flmd && singleSpacingExemptions(flmd)).toEqual([{ kind: "footnote" }, { kind: "quote" }]);
  const quoted = (spacing: string) => singleSpacingExemptions(courtRecord({ basis: { spacing: `"${spacing}"` } }));
  // "More than fifty words" yields no minWords, unlike the 50 expected of the first preset above.
  expect(quoted("Quotations of more than fifty words may be single-spaced.")).toEqual([{ kind: "quote" }]);
  expect(quoted("Block quotations over three lines may be single-spaced.")).toEqual([]);
  expect(quoted("Text is double-spaced. Headings may be single spaced; Captions are not.")).toEqual([
    { kind: "heading" },
  ]);
  expect(singleSpacedKinds(courtRecord({ lineSpacing: null }))).toHaveLength(7);
});

// A named side beats "sides", sides that nothing sets count as 0, and firstPageTop falls back to
// top. A table with nothing but zeros means the same as no table.
test.each([
  [{ all: 1 }, { top: 1, right: 1, bottom: 1, left: 1, firstPageTop: 1 }],
  [
    { all: 1, firstPageTop: 3 },
    { top: 1, right: 1, bottom: 1, left: 1, firstPageTop: 3 },
  ],
  [
    { left: 1.5, sides: 1 },
    { top: 0, right: 1, bottom: 0, left: 1.5, firstPageTop: 0 },
  ],
  [{ firstPageTop: 2 }, { top: 0, right: 0, bottom: 0, left: 0, firstPageTop: 2 }],
  [{ all: 0 }, undefined],
  [null, undefined],
])("the margins %j mean %j", (table, margins) => expect(pageMargins(table)).toEqual(margins));
