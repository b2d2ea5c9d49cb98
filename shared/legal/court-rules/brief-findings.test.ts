/*
 * Checks one sample paper against one normalized brief, then edits the paper by small replacements
 * and compares the findings that result. The replacements look for exact words of the sample, so
 * rewording it can turn an edit into no edit at all. The later tests call the helpers for titles,
 * table entries and heading words directly.
 */
import { expect, test } from "vitest";
import { type BriefContents, normalizeBriefContents } from "./brief-contents";
import { briefContentsFindings } from "./brief-findings";
import { briefOfPaper, isTocEntry, stemsOf } from "./brief-headings";

const CITE = "App. R. 9.210";
/**
 * Passes through the normalizer on purpose: the part "dropped" has no heading and is left out, and
 * the brief "empty" goes because no part of it remains.
 */
const [initial] = normalizeBriefContents([
  {
    brief: "initial",
    cite: CITE,
    quote: "The initial brief shall contain the following, in order:",
    ordered: true,
    parts: [
      {
        key: "authorities",
        heading: "Table of Authorities",
        elements: [{ key: "table-of-authorities", quote: "cases" }],
      },
      { key: "case-and-facts", heading: "Statement of the Case and of the Facts", quote: "a statement of the case;" },
      { key: "oral", heading: "Request for Oral Argument", requiredWhen: "oral argument is wanted" },
      {
        key: "argument",
        heading: "Argument",
        perIssue: true,
        elements: [{ key: "standard-of-review", quote: "the applicable standard of review" }],
      },
      { key: "conclusion", heading: "Conclusion" },
      { key: "coverage", heading: "Certificate of Coverage", effectiveFrom: "2030-01-01" },
      { key: "dropped" },
    ],
  },
  { brief: "empty", parts: [{ key: "no-heading" }] },
]);
if (!initial) throw new Error("the brief was dropped");

/**
 * Meets the rule in roundabout ways: "Citations" stands for "Authorities", and the request for
 * oral argument may be absent because it has a `requiredWhen`.
 */
const GOOD = `IN THE DISTRICT COURT OF APPEAL
APPELLANT'S AMENDED INITIAL BRIEF
TABLE OF CONTENTS
Conclusion ..... 9
TABLE OF CITATIONS
Roe v. Wade, 410 U.S. 113 (1973) ... 4
STATEMENT OF THE CASE AND FACTS
The parties agreed.
ARGUMENT
I. The court erred.
The standard of appellate review is de novo.
II. The court erred again.
Review is for abuse; the standard for review is high.
CONCLUSION
Reverse.`;

/**
 * The fixed date keeps the Certificate of Coverage, required from 2030, out of the results on
 * whatever day the tests run.
 */
const findingsOf = (text: string) => briefContentsFindings(text, [initial], "2026-09-30");

test("a complete brief has no findings", () => {
  expect(findingsOf(GOOD)).toEqual([]);
  // Were "That argument fails." taken for a heading, the Argument would begin below its issues and
  // seem to lack their standards of review.
  expect(
    findingsOf(GOOD.replace("\nCONCLUSION", "\nThat argument fails.\nSo does its conclusion.\nConclusion.")),
  ).toEqual([]);
});

test("a heading may be written as a sentence", () => {
  const part = "STATEMENT OF THE CASE AND FACTS\nThe parties agreed.\n";
  // The heading counts as a sentence, so no extra words are allowed; its three stems equal the
  // part's three. The Argument is the first part in rule order with an earlier one below it, so
  // the finding names it.
  const late = `${GOOD.replace(part, "")}\n${part.replace(/^.*/, "Statement of the case and facts.")}`;
  expect(findingsOf(late).map(({ id }) => id)).toEqual(["brief-initial-argument-order"]);
});

test("a part that stands only in the table of contents is missing", () => {
  const [finding, ...more] = findingsOf(GOOD.replace("\nCONCLUSION\n", "\n"));
  expect(more).toEqual([]);
  expect(finding).toEqual({
    id: "brief-initial-conclusion",
    label: `missing the Conclusion (${CITE})`,
    message: `${CITE}: the initial brief must contain a Conclusion. Add it under the heading "Conclusion", in the place the rule gives it.`,
    signature: `${CITE}|conclusion|missing`,
  });
});

test("parts in the wrong order make one finding", () => {
  const [head, facts] = GOOD.split("STATEMENT OF THE CASE AND FACTS");
  // Both the Statement and the Argument now stand below the Conclusion, yet one finding comes out,
  // naming the first of them in rule order.
  const findings = findingsOf(
    `${head}CONCLUSION\nReverse.\nSTATEMENT OF THE CASE AND FACTS${facts?.split("CONCLUSION")[0]}`,
  );
  expect(findings.map(({ id }) => id)).toEqual(["brief-initial-conclusion-order"]);
  expect(findings[0]?.message).toContain(
    "The Conclusion is placed before the Statement of the Case and of the Facts; put the parts in the rule's order: Table of Authorities, Statement",
  );
});

test("each issue has to state its elements", () => {
  const [finding, ...more] = findingsOf(GOOD.replace("the standard for review is high", "that is much"));
  expect(more).toEqual([]);
  expect(finding).toEqual({
    id: "brief-initial-argument-standard-of-review-ii",
    label: `Issue II has no standard of review (${CITE})`,
    message: `${CITE}, for each issue: "the applicable standard of review". Issue II doesn't state it — add it to every issue.`,
    signature: `${CITE}|argument|II|standard-of-review`,
  });
  // Without numerals the Argument is a single unnamed segment, hence "an issue" in place of a
  // number.
  const undivided = GOOD.replace(/^I+\. /gm, "").replace(/standard/g, "measure");
  expect(findingsOf(undivided)[0]?.label).toBe(`an issue has no standard of review (${CITE})`);
});

test("citations, not the words, make a table of authorities", () => {
  // The Roe line ends like a table entry but still counts in the complete brief, since elements
  // are sought in the raw lines of the section.
  const text = GOOD.replace(/Roe.*/, "The authorities are tabled here.");
  expect(findingsOf(text).map(({ id }) => id)).toEqual(["brief-initial-authorities-table-of-authorities"]);
});

test.each([
  ["Amended Initial Brief of Appellant", "initial"],
  ["Jurisdictional Brief", "jurisdiction"],
  ["Brief of Petitioner on Jurisdiction", "jurisdiction"],
  ["Cross Appeal Brief", "cross-appeal"],
  ["Initial Briefing Schedule", undefined],
  ["Motion for Extension of Time to File Initial Brief", undefined],
  ["I hereby certify that the foregoing Initial Brief was served", undefined],
  ["Defendants' Motion to Dismiss\nInitial Brief", undefined],
  ["[Proposed] Order\nInitial Brief", undefined],
  [`${"\n".repeat(40)}Initial Brief`, undefined],
])("%j is the brief %s", (text, name) => {
  // The three briefs differ in name alone, which is what `briefOfPaper` goes by. The last row puts
  // its title on the 41st line, one past those that are read.
  const briefs = ["initial", "jurisdiction", "cross-appeal"].map((brief): BriefContents => ({ ...initial, brief }));
  expect(briefOfPaper(text, briefs)?.brief).toBe(name);
});

// "Rule 9" and "Point II" end in a number that belongs to the word before it, and "civil" has only
// Roman letters but is no Roman number.
test.each([
  ["Statement of the Case ..... 4", true],
  ["Summary of Argument ii", true],
  ["Argument\t12", true],
  ["Point II", false],
  ["Rule 9", false],
  ["Relief in a case that is civil", false],
])("%j is an entry of a table of contents: %s", (line, isEntry) => expect(isTocEntry(line)).toBe(isEntry));

test("headings are compared by the words that matter", () => {
  expect(stemsOf("Table of Authorities")).toEqual(["table", "citations"]);
  expect(stemsOf("JURISDICTIONAL STATEMENT")).toEqual(["jurisdiction", "statement"]);
});

test("long runs of one character take no time", () => {
  // Nothing is asserted: a pattern that backtracks over such a run would show by its running time.
  // The title goes in front so that the check gets past `briefOfPaper` to the other patterns.
  const text = [". ", "I", "…", " ", "§ ", "1", "a-"].map((piece) => piece.repeat(200_000)).join("\n");
  findingsOf(`Initial Brief\n${text}`);
});
