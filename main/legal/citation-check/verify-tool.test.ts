/*
 * Drives the citation tool from draft text to finished verdict lines, against one gateway that is
 * started before the tests and stopped after them. Arrays or a throwing function stand in for the
 * tool's callbacks, so a test sees what is counted as well as what is said. Other tests call the
 * line format, the search for unrecognized rules and the findings for finished papers directly,
 * without the tool around them.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startGateway } from "../../../local/services/gateway";
import { findUnrecognizedRuleCitations } from "../../../shared/legal/verifier/laws/unrecognized-rules";
import { transportTo } from "../../../shared/legal/verifier/testing";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { runTool, toolContext } from "../../tools/testing";
import { courtRuleGateFindings, courtRuleReviewItems } from "./unrecognized-court-rules";
import { type CitationToolDeps, createVerifyCitationsTool, type StatuteCheckCount, verdictLine } from "./verify-tool";

let gateway: Awaited<ReturnType<typeof startGateway>>;
beforeAll(async () => {
  // Every user token is answered with "invalid"; the transports below are given the same string
  // that is set here as the service key.
  gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "test" });
});
afterAll(() => gateway.stop());

/**
 * Misses on every get and drops every set, so no verdict passes from one test to the next.
 */
const cache = { get: () => undefined, set: () => undefined };
/**
 * The extra dependencies are spread last, so a test can add callbacks or replace the transport and
 * the cache.
 */
const check = (text: string, more: Partial<CitationToolDeps> = {}) =>
  runTool(
    createVerifyCitationsTool({ transport: transportTo(gateway.url, "test"), cache, ...more }),
    { text },
    toolContext("/matter"),
  );

test("a draft gets a line for each citation, a count and what to do next", async () => {
  const counted: StatuteCheckCount[] = [];
  const unresolved: string[] = [];
  const result = await check(
    "Lujan v. Defenders of Wildlife, 504 U.S. 555 (1992); Fed. R. Civ. P. 12(b)(6); 28 U.S.C. § 1331; N.C. Gen. Stat. § 1-15; under Uniform Magistrate Court Rule 6.4(b).",
    { recordStatuteChecks: (rows) => counted.push(...rows), recordUnresolved: (keys) => unresolved.push(...keys) },
  );
  expect(result.summary).toBe("5 citations — 3 verified, 0 not found, 0 misquoted, 0 ambiguous, 2 unverifiable.");
  // The lines do not follow the draft: the case is cited first but comes fourth, and the
  // unrecognized rule is appended after all verdicts. The gap in "12 (b)(6)" comes from
  // verdictLine, which adds a pinpoint that the raw citation lacks.
  expect(result.verdicts).toEqual([
    expect.stringMatching(
      /^✓ \[verified\] \(usc via stattera\) 28 U\.S\.C\. § 1331 — Federal question — text as published/,
    ),
    expect.stringMatching(
      /^\? \[unverifiable\] \(state_statute via stattera\) N\.C\. Gen\. Stat\. § 1-15 — Tolvo's legal library/,
    ),
    expect.stringMatching(/^✓ \[verified\] \(court_rule via stattera\) Fed\. R\. Civ\. P\. 12 \(b\)\(6\) — /),
    "✓ [verified] (case via courtlistener) 504 U.S. 555 — Lujan v. Defenders of Wildlife · normalized: 504 U.S. 555",
    expect.stringMatching(
      /^\? \[unverifiable\] \(court_rule, not recognized\) Uniform Magistrate Court Rule 6\.4\(b\) — /,
    ),
  ]);
  expect(result.note).toMatch(/^Flag unverifiable/);
  // The verdict's key is reported here rather than the words of the draft.
  expect(unresolved).toEqual(["nc:1-15"]);
  // The case and the court rules enter no row. The N.C. statute reads unverifiable in its line yet
  // counts as notFound, because its verdict is marked as a coverage miss.
  expect(counted).toEqual([
    { jurisdiction: "us", checks: 1, verified: 1, misquoted: 0, notFound: 0 },
    { jurisdiction: "nc", checks: 1, verified: 0, misquoted: 0, notFound: 1 },
  ]);
});

test("other drafts close otherwise, and a failing counter costs no verdict", async () => {
  // This answer has no note, since the tool returns before it chooses one.
  expect(await check("Nothing is cited here.")).toEqual({
    summary: "No legal citations found in the text.",
    verdicts: [],
  });
  const recordStatuteChecks = () => {
    throw new Error("no backend");
  };
  expect((await check("28 U.S.C. § 1331", { recordStatuteChecks })).note).toBe("All citations verified.");
  expect((await check("Fed. R. Civ. P. 12(z)")).note).toMatch(/^ambiguous citations are not verified/);
  // One case not found and one ambiguous rule: the note speaks only of the graver kind.
  expect((await check("Doe v. Roe, 999 U.S. 1 (1990); Fed. R. Civ. P. 12(z)")).note).toMatch(/^not_found citations/);
});

test("an authority that no source serves is named, so that nobody says that all was verified", async () => {
  const { summary, verdicts, note } = await check("28 U.S.C. § 1331; Restatement (Second) of Torts § 402A.");
  expect(summary).toMatch(/^2 citations — 1 verified, .* 1 unverifiable\.$/);
  expect(verdicts).toContainEqual(
    expect.stringMatching(/^\? \[unverifiable\] .*Restatement \(Second\) of Torts § 402A — NOT checked/),
  );
  expect(note).toMatch(/^Flag unverifiable/);
});

test("a verdict line holds what the next step needs", () => {
  const verdict: CitationVerdict = {
    kind: "case",
    raw: "1 U.S. 2",
    occurrences: [],
    verdict: "ambiguous",
    source: "courtlistener",
    detail: "Two.",
    agentHint: "Read it.",
    disclaimer: "Old.",
  };
  // The verdict has no normalized form, so that piece is left out together with its separator.
  expect(verdictLine(verdict)).toBe(
    "≈ [ambiguous] (case via courtlistener) 1 U.S. 2 — Two. · next: Read it. · source note: Old.",
  );
});

// An empty list means that the text must yield nothing: a bare rule number, a name before "Rule",
// or a federal or Florida form. A trailing "of the Rules of the Superior Court" belongs to the
// citation, while "Rule 5 of the Contract" is no court rule.
test.each<[text: string, found: string[]]>([
  ["Uniform Magistrate Court Rule 6.4(b) applies", ["Uniform Magistrate Court Rule 6.4(b)"]],
  ["See Local Rule 7.1(a)(2); Under Local Rule 7.2", ["Local Rule 7.1(a)(2)", "Local Rule 7.2"]],
  ["Smith Rule 5 and a bare Rule 12(b)(6), Under Rule 7.1", []],
  [
    "Rule 3.2(b) of the Rules of the Superior Court. Rule 5 of the Contract",
    ["Rule 3.2(b) of the Rules of the Superior Court"],
  ],
  ["Fed. R. Civ. P. 56(a) and Fla. R. Civ. P. 1.510", []],
  ["Under Ariz. R. Civ. P. 12(b)(6) and N.M. R. Evid. 11-702", ["Ariz. R. Civ. P. 12(b)(6)", "N.M. R. Evid. 11-702"]],
  ["See HRCP 56(c) and Md. Rule 2-501.", ["HRCP 56(c)", "Md. Rule 2-501"]],
])("rules in unknown forms: %s", (text, found) => {
  expect(findUnrecognizedRuleCitations(text).map(({ raw }) => raw)).toEqual(found);
});

// Nothing is asserted: the test passes by returning. Long runs of capitals and repeated
// abbreviations are the inputs on which a backtracking pattern can slow down out of all
// proportion.
test("a redaction does not hang the search for rules", () => {
  findUnrecognizedRuleCitations(
    `${"A".repeat(100_000)} ${"A ".repeat(50_000)} ${"Ct. ".repeat(50_000)} ${"R. Civ. P. ".repeat(20_000)}`,
    [],
  );
});

test("a paper's doubtful rules are shown where they stand, at most fifteen", async () => {
  const units = [
    "MOTION",
    "Under Fed. R. Civ. P. 12(z)(1) it fails.",
    "",
    "See Local Rule 7.1. Fed. R. Civ. P. 12(b).",
  ];
  const deps = { transport: transportTo(gateway.url, "test") };
  const findings = await courtRuleGateFindings(units, "paragraph", deps);
  // Units count from 1 and the empty paragraph counts too, so the last one is 4. Rule 12(b) gives
  // no finding.
  expect(findings.map(({ pattern, match, unit }) => [pattern, match, unit])).toEqual([
    ["court_rule_ambiguous", "Fed. R. Civ. P. 12(z)(1)", 2],
    ["court_rule_unrecognized", "Local Rule 7.1", 4],
  ]);
  expect(findings[0]?.snippet).toMatch(
    /^Fed\. R\. Civ\. P\. 12\(z\)\(1\) — Fed\. R\. Civ\. P\. 12 is in the current rules.* current text\.$/,
  );

  const many = Array.from({ length: 20 }, (_, i) => `See Local Rule ${i + 1}.`);
  const items = courtRuleReviewItems(many, "line", []);
  // Twenty lines with one rule each yield the first fifteen, in order.
  expect(items.map(({ unit }) => unit)).toEqual(Array.from({ length: 15 }, (_, i) => i + 1));
});
