/*
 * Checks how a paper's title is matched to a court's length limits, from the title's terms and
 * roles up to the limits that apply, and how a signature block's word counts are read. The tables
 * of titles feed the pure helpers directly. The tests of limits first build a record through
 * `limited`, whose limits differ in nothing but the paper they name, so a result is told by its
 * `document` or its length.
 */
import { expect, test } from "vitest";
import { broadLimitsFor, documentTermsOf, effectiveLimitsFor, limitsFor, parseWordStatement } from "./length-limits";
import { expandAlternatives, rolesOfPhrase } from "./paper-roles";
import { courtRecord } from "./testing";

function limited(documents: string[], exempt: string[] = []) {
  const limit = { basis: "pages", pages: 20, words: null, lines: null };
  return courtRecord({
    limits: documents.map((document) => ({ document, ...limit })),
    noLengthLimit: exempt.map((document) => ({ document, ruleKey: null })),
  });
}

// The first matching name counts: "Order" stands before "Motion" in the second title and empties
// the result, while in "Motion for Protective Order" it comes later and does no harm.
test.each([
  ["Plaintiff's Response in Opposition to Motion for Summary Judgment", ["response"]],
  ["Order Granting Motion to Dismiss", []],
  ["Motion for Protective Order", ["motion"]],
  ["Appellant's Initial Brief", ["initial brief", "brief"]],
  ["Exhibit List", []],
])("%j is named %j", (title, terms) => expect(documentTermsOf(title)).toEqual(terms));

// The roles are spread from a Set, so their order here is the order in which `roles` receives
// them.
test.each([
  ["Plaintiff's Reply in Support of Motion to Dismiss", ["reply"]],
  ["Defendant's Motion to Dismiss and Incorporated Memorandum of Law", ["motion", "supporting-memorandum"]],
  ["Acme Holdings, Inc.'s Motion to Dismiss", ["motion"]],
  ["Second Amended Motion for Sanctions", ["motion"]],
  ["Response in Opposition to Motion for Summary Judgment", ["opposition"]],
  ["Response to Motion", ["opposition"]],
  ["Appellee's Answer Brief", ["answering-brief"]],
  ["Amicus Curiae Brief", ["amicus"]],
  ["Brief", ["opening-brief", "answering-brief"]],
  ["Proposed Order", []],
])("%j plays %j", (title, roles) => expect([...rolesOfPhrase(title, "title")]).toEqual(roles));

test.each([
  ["initial/answer brief", ["initial brief", "answer brief"]],
  ["initial brief or answer brief", ["initial brief", "answer brief"]],
  ["motion or response", ["motion", "response"]],
  ["motion for summary judgment or cross-motion", ["motion for summary judgment or cross-motion"]],
  ["initial brief; answer brief", ["initial brief", "answer brief"]],
])("%j names %j", (words, papers) => expect(expandAlternatives(words)).toEqual(papers));

// With the most qualifiers named, a limit wins: "Reply, With Leave of Court" also meets the
// discovery limit, as it names no subject, but scores 0 there against 1 for leave.
test.each([
  ["Motion for Summary Judgment", ["motion for summary judgment"]],
  ["Motion to Dismiss", ["motion to dismiss under Rule 12(b)"]],
  ["Motion to Stay", ["motion", "motion (other than for summary judgment)"]],
  ["Plaintiff's Reply", ["reply memorandum in support of a discovery motion"]],
  ["Plaintiff's Reply in Support of Motion for Sanctions", []],
  ["Reply, With Leave of Court", ["reply — only with leave of court"]],
  ["Proposed Order", []],
])("%j is held to %j", (title, documents) => {
  const record = limited([
    "motion",
    "motion (other than for summary judgment)",
    "motion for summary judgment",
    "motion to dismiss under Rule 12(b)",
    "reply — only with leave of court",
    "reply memorandum in support of a discovery motion",
  ]);
  // Ties keep the record's order, as "Motion to Stay" shows with two limits at 0.
  expect(limitsFor(record, title).map(({ document }) => document)).toEqual(documents);
});

test("exempt papers have no limit", () => {
  const record = limited(
    ["notice of supplemental authority", "response"],
    ["notice of supplemental authority", "response to a motion for rehearing"],
  );
  expect(effectiveLimitsFor(record, "Notice of Supplemental Authority").limits).toEqual([]);
  expect(broadLimitsFor(record, "Response to Motion for Rehearing")).toEqual([]);
  // The exemption needs all its terms in the title; "rehearing" is absent here, so the limit on
  // responses stays.
  expect(broadLimitsFor(record, "Response to Motion to Dismiss")).toHaveLength(1);
});

test("limits that only share a word with the title have to be confirmed", () => {
  const record = limited(["motion for summary judgment"]);
  // The broad reading shares "motion" with the limit, but the precise one rejects it for want of
  // "summary judgment".
  expect(effectiveLimitsFor(record, "Motion to Dismiss")).toMatchObject({ advisory: true, limits: [{ pages: 20 }] });
  expect(effectiveLimitsFor(record, "Motion for Summary Judgment").advisory).toBe(false);
  expect(effectiveLimitsFor(record, "Exhibit List")).toEqual({ advisory: false, limits: [] });
});

test.each([
  ["Word limit: 5,000. Number of words in this filing: 4,321.", { limit: 5000, count: 4321 }],
  ["The words in this brief come to 900.", { count: 900 }],
  ["Respectfully submitted", {}],
])("%j states %j", (text, statement) => expect(parseWordStatement(text)).toEqual(statement));
