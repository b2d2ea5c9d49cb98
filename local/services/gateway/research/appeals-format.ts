/** What the federal rules want of every court of appeals' papers, in the registry's form and in the rules' own words. */

const RULE_28 = "Fed. R. App. P. 28";
/**
 * Both rule names serve twice: alone as the display name of a rule, and as a prefix to which a
 * subsection is appended, as in "Fed. R. App. P. 32(a)(5)(A)".
 */
const RULE_32 = "Fed. R. App. P. 32";

/**
 * The lists for the appellee and the reply brief pick their parts by `key`, so renaming one here
 * without the filters below changes which parts those briefs have to contain. A part without
 * `requiredWhen` carries no condition.
 */
type Part = { key: string; heading: string; cite: string; quote: string; requiredWhen?: string };

/**
 * The item number is the paragraph of Rule 28(a), not a position in the list: 7 gives "Fed. R.
 * App. P. 28(a)(7)", which is what a finding about a missing summary cites. Spreading an undefined
 * condition adds nothing, so the property is absent rather than present and undefined.
 */
const part = (item: number, key: string, heading: string, quote: string, requiredWhen?: string): Part => ({
  key,
  heading,
  cite: `${RULE_28}(a)(${item})`,
  quote,
  ...(requiredWhen && { requiredWhen }),
});

/**
 * The order matters, since the appellant's entry is marked `ordered`. All three kinds of brief
 * draw on this list: the appellant's takes all ten parts, the appellee's drops the conclusion and
 * keeps nine, the reply keeps the two tables. A changed heading or quote therefore shows in each
 * brief that has the part, and the citations stay those of Rule 28(a).
 */
const APPELLANT_PARTS: Part[] = [
  part(
    1,
    "disclosure",
    "Disclosure Statement",
    "a disclosure statement if required by Rule 26.1",
    "Rule 26.1 asks for one",
  ),
  part(2, "contents", "Table of Contents", "a table of contents, with page references"),
  part(
    3,
    "authorities",
    "Table of Authorities",
    "a table of authorities—cases (alphabetically arranged), statutes, and other authorities—with references to the pages of the brief where they are cited",
  ),
  part(4, "jurisdiction", "Jurisdictional Statement", "a jurisdictional statement"),
  part(5, "issues", "Statement of the Issues", "a statement of the issues presented for review"),
  part(
    6,
    "case",
    "Statement of the Case",
    "a concise statement of the case setting out the facts relevant to the issues submitted for review",
  ),
  part(7, "summary", "Summary of the Argument", "a summary of the argument"),
  part(8, "argument", "Argument", "the argument"),
  part(9, "conclusion", "Conclusion", "a short conclusion stating the precise relief sought"),
  part(
    10,
    "compliance",
    "Certificate of Compliance",
    "the certificate of compliance, if required by Rule 32(g)(1)",
    "the brief relies on the type-volume limit",
  ),
];

/** An appellee repeats these only when it is dissatisfied with the appellant's. */
const OF_THE_APPELLANT = new Set(["jurisdiction", "issues", "case"]);

/**
 * The basis names the unit of the limit, but no figure goes with it; the tests expect both words
 * and pages to be null once the record is read. The condition and the list of exclusions are the
 * same for each document passed in.
 */
const limit = (document: string, cite: string, quote: string) => ({
  document,
  basis: "words",
  cite,
  quote,
  condition: `A circuit's own rules may allow another length (${RULE_32}(e)).`,
  excludes:
    "cover page; disclosure statement; table of contents; table of citations; statement regarding oral argument; addendum containing statutes, rules, or regulations; certificate of counsel; signature block; proof of service",
});

/**
 * One object stands behind the record of every circuit. It has no `id` or `court`, which are added
 * for each court row, and it is spread only one level deep, so nested values such as `margins` and
 * `briefContents` are shared between the records and must not be changed in place. Its rules come
 * before a circuit's own, and its `basis` entries win over a preset's of the same name.
 * `governingRuleKey` has to name an entry of `rules`.
 */
export const APPEALS_FORMAT = {
  jurisdiction: "us",
  level: "intermediate-appellate",
  coverage: "specified",
  typeface: { allowed: "any-serif", monospaced: { allowed: true, maxCharsPerInch: 10.5 } },
  minSizePt: 14,
  footnoteMinSizePt: 14,
  lineSpacing: "double",
  lineSpacingMin: {
    body: 2,
    exceptions: [
      { what: "quotations more than two lines long", note: "indented" },
      { what: "headings" },
      { what: "footnotes" },
    ],
  },
  margins: { all: 1 },
  paperSize: "letter",
  governingRuleKey: "frap-32",
  rules: [
    { key: "frap-32", display: RULE_32 },
    { key: "frap-28", display: RULE_28 },
  ],
  basis: {
    typeface: `${RULE_32}(a)(5)(A): "A proportionally spaced face must include serifs, but sans-serif type may be used in headings and captions."`,
    size: `${RULE_32}(a)(5)(A): "A proportionally spaced face must be 14-point or larger."`,
    spacing: `${RULE_32}(a)(4): "The text must be double-spaced, but quotations more than two lines long may be indented and single-spaced. Headings and footnotes may be single-spaced."`,
    margins: `${RULE_32}(a)(4): "Margins must be at least one inch on all four sides."`,
    paper: `${RULE_32}(a)(4): "The brief must be on 8½ by 11 inch paper."`,
    certificate: `${RULE_32}(g)(1)`,
  },
  certificateOfCompliance: {
    required: true,
    ruleKey: "frap-32",
    form: "certificate",
    contents: `${RULE_32}(g)(1): "The certificate must state the number of words—or the number of lines of monospaced type—in the document."`,
  },
  // Without numbers: a circuit's own rules may set others, and these are not carried.
  limits: [
    limit("principal brief", `${RULE_32}(a)(7)`, `${RULE_32}(a)(7)(B)(i), or the circuit's own rule`),
    limit("reply brief", `${RULE_32}(a)(7)`, `${RULE_32}(a)(7)(B)(ii), or the circuit's own rule`),
    limit(
      "motion or response to a motion",
      "Fed. R. App. P. 27(d)(2)",
      "Fed. R. App. P. 27(d)(2), or the circuit's own rule",
    ),
  ],
  briefContents: [
    {
      brief: "appellant",
      ruleKey: "frap-28",
      cite: `${RULE_28}(a)`,
      quote: "The appellant's brief must contain, under appropriate headings and in the order indicated:",
      ordered: true,
      parts: APPELLANT_PARTS,
    },
    {
      brief: "appellee",
      ruleKey: "frap-28",
      cite: `${RULE_28}(b)`,
      quote: "The appellee's brief must conform to the requirements of Rule 28(a)(1)–(8) and (10)",
      ordered: true,
      parts: APPELLANT_PARTS.filter(({ key }) => key !== "conclusion").map((each) =>
        OF_THE_APPELLANT.has(each.key)
          ? { ...each, mayOmitWhen: "the appellee is not dissatisfied with the appellant's statement" }
          : each,
      ),
    },
    {
      brief: "reply",
      ruleKey: "frap-28",
      cite: `${RULE_28}(c)`,
      quote: "A reply brief must contain a table of contents, with page references, and a table of authorities",
      ordered: false,
      parts: APPELLANT_PARTS.filter(({ key }) => key === "contents" || key === "authorities"),
    },
  ],
  unresolved: ["The circuit's own rules are not carried here: they may add to these, and may allow other lengths."],
  unresolvedItems: [
    {
      text: "The circuit's own rules are not carried here: they may add to these, and may allow other lengths.",
      affects: ["length"],
    },
  ],
};
