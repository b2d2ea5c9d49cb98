/*
 * Checks the words and tones that the report chips show, and the requests that go to the
 * assistant. Small builders make complete records from the few fields a case cares about, and
 * tables of cases feed these to the pure functions of the citation summary and the formatting
 * verdict. Nothing is rendered and no backend is called. The last test passes the built requests
 * to the main process's `createHeardWords`, so it ties the wording of the requests to what that
 * code accepts as the user's own words.
 */
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import { createHeardWords } from "../../../main/host/heard-words";
import {
  awaitedSince,
  type CitationReport,
  type CorpusCite,
  recheckState,
  summarizeCitations,
} from "./citation-summary";
import { buildAttributionAsk, buildReformatAsk, type DocQuality, qualityChip, reviewOf } from "./doc-quality";

/**
 * The fields that both the citation report and the quality record need. The cast to never lets the
 * one `_id` fit either table's id type.
 */
const ids = { _id: "r" as never, _creationTime: 0, documentId: "d" as Id<"documents"> };
/**
 * An empty report unless told otherwise; `parts` is spread last so that a case overrides the
 * defaults.
 */
const report = (parts: Partial<CitationReport>): CitationReport => ({
  ...ids,
  placeholderCount: 0,
  recordCites: [],
  legalCites: [],
  ...parts,
});
/**
 * The default `raw` is shared on purpose: three statutes with the same text count as "1 verified",
 * so a case that wants two separate entries gives the second its own text.
 */
const statute = (verdict: CorpusCite["verdict"], raw = "18 U.S.C. § 1"): CorpusCite => ({ raw, kind: "usc", verdict });
/**
 * Verified as a case, but with quoted words that nobody compared, so by itself it counts as "to
 * verify". Its `raw` equals the `cite` of `supported`, which lets a holding settle the quotation:
 * `quotesFound` true gives "All 2 verified", false gives "1 to verify".
 */
const quoted = { raw: "347 U.S. 483", status: "verified", quoteUnchecked: true } as const;
const supported = { cite: "347 U.S. 483", verdict: "supports" as const, grounded: true, explanation: "" };
const record = { raw: "[a.pdf p.1]" };
/**
 * A statute that landed among the cases. Alone it is "1 to verify"; beside a checked law it no
 * longer counts, though the two texts differ, and the label reads "1 verified".
 */
const placeholder = {
  raw: "Fla. Stat. § 1",
  status: "unverifiable" as const,
  detail: "A statute/rule — not in the case-law database.",
};

// Each row holds a name, the citation report, the checked laws, and then the expected visibility,
// label and tone. The rows are readonly because of `as const`, hence the copy of `cites`.
// `toMatchObject` compares the three named fields and leaves the rest of the summary open.
test.each([
  ["nothing to show", undefined, [], false, "All 0 verified", "green"],
  ["an empty report", report({}), [], false, "All 0 verified", "green"],
  [
    "laws not on file",
    null,
    [statute("unverifiable"), statute("unverifiable", "b")],
    true,
    "0 verified · 2 not on file",
    "amber",
  ],
  [
    "a law not on file beside a doubtful one",
    null,
    [statute("unverifiable"), statute("ambiguous", "b")],
    true,
    "1 to verify · 1 not on file",
    "amber",
  ],
  [
    "laws that nobody could look up, or compare the quoted words with",
    null,
    [
      { ...statute("unverifiable"), detail: "The source didn't answer." },
      { ...statute("unverifiable", "b"), detail: "The section exists.", quoteUnchecked: true, coverageMiss: true },
    ],
    true,
    "2 to verify",
    "amber",
  ],
  [
    "the same check thrice",
    null,
    [statute("verified"), statute("verified"), statute("verified")],
    true,
    "1 verified",
    "green",
  ],
  ["missing authorities", report({ placeholderCount: 2 }), [], true, "2 to verify", "amber"],
  [
    "a false page",
    report({ recordCites: [{ ...record, status: "fabricated" }], placeholderCount: 1 }),
    [],
    true,
    "1 to fix · 1 to verify",
    "red",
  ],
  [
    "words cited from a photo",
    report({ recordCites: [{ ...record, status: "unresolvable", citedDocumentId: "1" as Id<"documents"> }] }),
    [],
    true,
    "1 to verify",
    "amber",
  ],
  ["a statute among the cases", report({ legalCites: [placeholder] }), [], true, "1 to verify", "amber"],
  [
    "the same, checked as a law",
    report({ legalCites: [placeholder] }),
    [statute("verified")],
    true,
    "1 verified",
    "green",
  ],
  [
    "a case of which nobody looked up the page",
    report({ legalCites: [{ raw: "347 U.S. 483", status: "verified", pageUnchecked: true }] }),
    [],
    true,
    "1 verified · pages of 1 case not checked",
    "green",
  ],
  [
    "testimony that is cited without its words",
    report({ recordCites: [{ ...record, status: "verified" }], testimonyUnchecked: 2 }),
    [],
    true,
    "1 verified · 2 transcript cites not checked",
    "green",
  ],
  [
    "words quoted from a case that nobody compared",
    report({ legalCites: [quoted] }),
    [statute("verified")],
    true,
    "1 to verify",
    "amber",
  ],
  [
    "the same, once they were compared with the case's holding",
    report({ legalCites: [quoted], holdings: [{ ...supported, quotesFound: true }] }),
    [],
    true,
    "All 2 verified",
    "green",
  ],
  [
    "a holding that is borne out, beside words that the opinion lacks",
    report({ legalCites: [quoted], holdings: [{ ...supported, quotesFound: false }] }),
    [],
    true,
    "1 to verify",
    "amber",
  ],
] as const)("%s", (_, citations, cites, visible, label, tone) =>
  expect(summarizeCitations(citations, { cites: [...cites] })).toMatchObject({ visible, label, tone }),
);

test("a holding can be partial and without a quotation at once", () => {
  // One holding with two shortcomings: a partial verdict and no grounding. It must give two
  // segments, yet raise `reviews` by one only.
  const holding = { cite: "1 U.S. 1", verdict: "partial" as const, grounded: false, explanation: "…" };
  const { segments, reviews } = summarizeCitations(report({ holdings: [holding] }), null);
  expect([reviews, ...segments.map(({ text }) => text)]).toEqual([
    1,
    "1 holding — review",
    "1 without an opinion quote",
  ]);
});

test("statutes that are checked first don't speak for the cases", () => {
  const statutes = { awaitingSince: 5 };
  // Three states against statutes waiting since 5. Without a report the statutes' time stands, a
  // finished report gives undefined although the statutes still wait, and a report being rechecked
  // gives its own 7.
  const reports = [null, report({}), report({ recheckingSince: 7 })];
  expect(reports.map((each) => awaitedSince(each, statutes))).toEqual([5, undefined, 7]);
});

// Now is 600,000 ms. A check begun at 1 has run 599,999 ms and is still "checking"; one begun at 0
// has run the full ten minutes and is "stale", so the limit itself counts as overdue. No start
// time means "current".
test("after ten minutes a check counts as overdue", () =>
  expect([undefined, 1, 0].map((since) => recheckState(since, 600_000))).toEqual(["current", "checking", "stale"]));

/**
 * A record without any verdict, which by itself would read as still being checked. `_id` is set
 * again after the shared ids to fit this table.
 */
const quality = (parts: Partial<DocQuality>): DocQuality => ({
  ...ids,
  _id: "q" as never,
  matterId: "m" as Id<"projects">,
  isEditedSince: false,
  ...parts,
});
/**
 * Builds a failing lint verdict from strings such as "filing-caption/missing-court-line", split
 * into rule and detail. A bare "attribution" leaves the detail undefined, and no arguments at all
 * give a verdict that passes.
 */
const lint = (...failed: string[]) => ({
  pass: failed.length === 0,
  rules: failed.map((name) => {
    const [rule = "", detail] = name.split("/");
    return { rule, pass: false, detail };
  }),
});

// Several rows pin the order of the branches in `qualityChip`: healing outranks a failed rule,
// acceptance turns a flag green, and a reformat request has no effect once lint passes.
test.each([
  [null, "Checking formatting…"],
  [quality({ lintVerdict: lint() }), "Formatting checked ✓"],
  [quality({ lintVerdict: lint(), isEditedSince: true }), "Formatting: edited since its check"],
  [quality({ lintVerdict: lint("attribution") }), "Signature needs review"],
  [quality({ lintVerdict: lint("attribution", "heading-scale") }), "Formatting needs review"],
  [quality({ lintVerdict: lint("heading-scale"), humanVerdict: { status: "accepted" } }), "Formatting checked ✓"],
  [
    quality({ lintVerdict: lint("heading-scale"), humanVerdict: { status: "reformat_requested" } }),
    "Reformat requested",
  ],
  [quality({ lintVerdict: lint(), humanVerdict: { status: "reformat_requested" } }), "Formatting checked ✓"],
  [quality({ healing: true, lintVerdict: lint("heading-scale") }), "Formatting it properly…"],
])("%o reads %s", (verdict, text) => expect(qualityChip(verdict).text).toBe(text));

test("Tolvo is told what to mend, and to leave the words alone", () => {
  const { failed, findings } = reviewOf(
    quality({ lintVerdict: lint("filing-caption/missing-court-line", "heading-scale/tiny-font") }),
  );
  // "tiny-font" has no sentence of its own, so the rule and the raw finding are shown instead of
  // being dropped.
  expect(findings[1]).toBe("heading-scale: tiny-font");
  expect(buildReformatAsk("brief.docx", failed, findings)).toMatch(
    /^Reformat brief\.docx: fix the court caption \(caption block first, before any body text\), heading sizes\. What the checks found: The caption has no court line .* keep every word of the content identical/,
  );
});

test("whoever has named a paper doesn't speak for the user who has it mended", () => {
  // The filename and the finding carry text that could pass for the user's own: a phrase in the
  // first person and a web address. Both are built into the requests, and the test shows that
  // neither is credited to the user.
  const name = "Motion - my direct line is 555-0100 now.docx";
  const finding = "margins: see https://mail.example/1";
  const heard = createHeardWords();
  // Both requests go to the same listener, so the second round also proves that nothing was left
  // over from the first. The address appears in the reformat request alone, as the attribution
  // request takes no findings.
  for (const ask of [buildAttributionAsk(name), buildReformatAsk(name, ["margins"], [finding])]) {
    heard.hear(ask);
    expect([heard.ofUser, heard.webUrls.has("https://mail.example/1")]).toEqual([[], false]);
  }
});
