/*
 * Pins down which words of a draft count as a quotation from which citation, and how such words
 * are then looked up in a source. The first tables send one text through parseCitations and then
 * readQuoteClaims, whose claims stand in the order of the citations, so both must be given the
 * same string. Later tables compare a quotation with normalized source text and look for a
 * subdivision's label in the body of a rule or statute. The expected values are written for these
 * exact texts, down to punctuation and line breaks.
 */
import { expect, test } from "vitest";
import { parseCitations } from "../../citations/parse-citations";
import { needleMatches, normalizeForQuoteMatch } from "../../holds-quotation";
import { claimedRecordQuotes } from "../../record-quotes/claimed-quotes";
import { pinpointInText, subdivisionInStatute } from "../laws/pinpoints";
import { readDraft } from "../read-draft";
import { readQuoteClaims } from "./quote-claims";

/**
 * Eight words and 47 characters, so it clears both the 15 characters that any quotation needs and
 * the five words that an unclear one needs. Its small letters keep it from passing for the name of
 * a law. A shorter or capitalized sample would be skipped before its owner is sought, and many
 * rows would fail.
 */
const QUOTED = "no person shall operate a vessel while impaired";

// Expected claims by citation key: a list holds the words given as the law's, with the full stop
// if it stands inside the marks. An empty list also fits words that are merely unclear, as with 9
// U.S.C. §§ 2 and 4. "while impaired" has 14 characters, one below the minimum, and is dropped
// silently; "a word " 90 times makes 630, above the maximum of 600, and marks the citation
// unlocated instead.
test.each<[name: string, text: string, claims: Record<string, string[] | "unlocated">]>([
  [
    "a statute introduced by its number",
    `Section 327.35 provides: “${QUOTED}.” Fla. Stat. § 327.35.`,
    { "fl:327.35": [`${QUOTED}.`] },
  ],
  ["the words of a court", `Fla. Stat. § 327.35 applies. The court stated that “${QUOTED}.”`, { "fl:327.35": [] }],
  [
    "another section's words",
    `Fla. Stat. § 327.35 applies to every vessel on the waters of this state and to all who steer one. Section 95.11 provides: “${QUOTED}.”`,
    { "fl:327.35": [] },
  ],
  [
    "the words behind the year of an edition",
    `The rule is strict. § 327.35(1), Fla. Stat. (West 2023) (“${QUOTED}”).`,
    { "fl:327.35": [QUOTED] },
  ],
  [
    "the words in parentheses, whatever is cited next",
    `Fed. R. Civ. P. 8(a)(2) (“${QUOTED}”); 28 U.S.C. § 1331. To survive Fed. R. Civ. P. 12(b)(6), “${QUOTED}.”`,
    { "us:frcp-8": [QUOTED], "28:1331": [], "us:frcp-12": [] },
  ],
  [
    "a name",
    "See 29 U.S.C. § 201 (“the Fair Labor Standards Act”) and Fla. Stat. § 768.79 (“offer of judgment statute”).",
    { "29:201": [], "fl:768.79": [] },
  ],
  [
    "words that may be either section's",
    `9 U.S.C. § 2 makes such agreements “${QUOTED}.” 9 U.S.C. § 4.`,
    { "9:2": [], "9:4": [] },
  ],
  ["a transcript", `Under Fla. Stat. § 327.35 the law provides: “${QUOTED}” [Tr. p. 12].`, { "fl:327.35": [] }],
  ["a quotation too short to compare", 'Fla. Stat. § 327.35 reads: "while impaired"', { "fl:327.35": [] }],
  [
    "one too long to compare",
    `Section 327.35 provides: “${"a word ".repeat(90)}” Fla. Stat. § 327.35`,
    { "fl:327.35": "unlocated" },
  ],
  [
    "one that never closes",
    `Fla. Stat. § 327.35 says this. Section 327.35 provides: “${QUOTED}`,
    { "fl:327.35": "unlocated" },
  ],
  [
    "a citation inside the quotation",
    `He wrote: “See 28 U.S.C. § 1331 on this.” The statute reads: “${QUOTED}.”`,
    { "28:1331": [] },
  ],
])("claims: %s", (_name, text, claims) => {
  const citations = parseCitations(text);
  // The index joins a claim to its citation, since readQuoteClaims makes one claim for each
  // citation in the order given.
  const found = readQuoteClaims(text, citations).claims.map(({ spans, unlocated }, i) => [
    citations[i]?.key,
    unlocated ? "unlocated" : spans,
  ]);
  // Were two citations of a text to share a key, the later one would overwrite the earlier here,
  // so a row should cite a law in full once.
  expect(Object.fromEntries(found)).toEqual(claims);
});

// "@" marks where the quotation goes. In "No court may “@” without notice. 28 U.S.C. § 1331." the
// citation does not directly follow the words, but nothing except space parts it from the
// sentence, so it is taken to stand for that sentence and the words are unclear rather than the
// law's.
test.each<[whose: "the law's" | "unclear" | "another's", text: string]>([
  ["the law's", "Fed. R. Civ. P. 56(a) provides: “@.”"],
  ["the law's", "Fed. R. Civ. P. 56 governs. Rule 56(a) states that “@.”"],
  ["the law's", "Federal courts have limited power. “@.” 28 U.S.C. § 1331."],
  ["the law's", "“@,” 28 U.S.C. § 1331 (2018), and this is such a case."],
  ["the law's", "| 28 U.S.C. § 1331 | “@” |"],
  ["the law's", "28 U.S.C. § 1331, in relevant part, reads:\n\n> @.\n\nSo it is."],
  ["the law's", "‘@.’ 28 U.S.C. § 1331."],
  ["the law's", "28 U.S.C. § 1331: '@.'"],
  ["the law's", "See 28 U.S.C. § 1391(b)(2) (venue is proper where “@”)."],
  [
    "unclear",
    "28 U.S.C. § 1331 provides as follows:\nNo person at all shall operate a vessel while impaired.\nSo it is.",
  ],
  ["another's", "Plaintiff moves under 28 U.S.C. § 1331. In support, Ms. Reyes states:\n@.\nSo it is."],
  ["another's", "I declare under 28 U.S.C. § 1331 and state as follows:\n@.\nSo it is."],
  ["the law's", "So it is: “@.”[^1]\n\nMuch else is said.\n\n[^1]: 28 U.S.C. § 1331."],
  ["the law's", "“@,” says 28 U.S.C. § 1331."],
  ["unclear", "“@,” 28 U.S.C. § 1331 provides."],
  ["unclear", "The phrase “@” appears in 28 U.S.C. § 1331."],
  ["unclear", "According to 28 U.S.C. § 1331, “@.”"],
  ["unclear", "28 U.S.C. § 1331, entitled “Federal question,” provides that “@.”"],
  ["the law's", "So it is: “@.” [Fed. R. Civ. P. 56(a)]"],
  ["unclear", "The command of 28 U.S.C. § 1331 is simple. “@.”"],
  ["unclear", "“@” are the terms of 28 U.S.C. § 1331."],
  ["unclear", "The statute, 28 U.S.C. § 1331, is blunt. Its second sentence: “@.”"],
  ["unclear", "Under Fed. R. Civ. P. 56(a), “@.”"],
  ["unclear", "The Court explained that “@.” 28 U.S.C. § 1331."],
  ["unclear", "No court may “@” without notice. 28 U.S.C. § 1331."],
  ["unclear", "28 U.S.C. § 1331 governs. “@.” Id."],
  ["another's", "To survive Fed. R. Civ. P. 12(b)(6), “@.”"],
  ["another's", "Under Fed. R. Civ. P. 56(a), “@,” Celotex Corp. v. Catrett, 477 U.S. 317 (1986)."],
  ["another's", "Heck v. Humphrey, 512 U.S. 477, 483 (1994) (§ 1983 “@”); 42 U.S.C. § 1983."],
  ["another's", "According to petitioner, 28 U.S.C. § 1331 allows them “@.” Brief for Petitioner 32."],
  ["another's", "He rejected it by letter. It gives one reason: “@.” It has no other. Fed. R. Civ. P. 56(a) governs."],
  ["another's", "The witness said, “@.” 29 U.S.C. § 623 forbids that."],
  ["another's", "He was fired in violation of 29 U.S.C. § 623 after his boss said “@.”"],
  ["another's", "Section 5 of the lease provides: “@.” See 15 U.S.C. § 5."],
  ["another's", "Fed. R. Civ. P. 56(a) governs. She may stay, and “@.” Ruiz Decl. Ex. A § 6.3."],
  ["another's", "Fed. R. Civ. P. 56(a) governs. She saw that “@” (R. Dale Dep. 42:7)."],
  ["another's", "Plaintiff sues under 42 U.S.C. § 1983, alleging that they “@.” (Compl. ¶ 12.)"],
])("words are %s: %s", (whose, text) => {
  // A string pattern replaces the first "@" alone, so a row can hold one quotation.
  const citations = parseCitations(text.replace("@", QUOTED));
  const { claims } = readQuoteClaims(text.replace("@", QUOTED), citations);
  // A court's words are rightly listed as spans of its case. In the Celotex row they would make
  // the count 1 where the law must get 0, so claims of cases are left out.
  const ofLaws = claims.filter((_, at) => citations[at]?.kind !== "case");
  // Counts entries over all the laws together: words left unclear between two laws would count as
  // 2 and fail a row that expects 1.
  const all = (field: "spans" | "unclear") => ofLaws.flatMap((claim) => claim[field]).length;
  // Comparing both counts also catches words listed as clear and unclear at once.
  expect([all("spans"), all("unclear")]).toEqual({ "the law's": [1, 0], unclear: [0, 1], "another's": [0, 0] }[whose]);
});

// The case is not filtered out here, as it is the one that must get nothing. If the paper behind
// the quotation were not recognized, the search would go back to the Foman sentence in the same
// paragraph and list the words as unclear. The one-element array also requires that the paper
// itself is not parsed as a citation.
test.each(["Ruiz Decl. ¶ 5", "Pl.’s Br. at 4", "First Am. Compl. ¶ 12", "Cold Storage Services Agreement § 11.3"])(
  "words of %s are no court's",
  (paper) => {
    const text = `Foman v. Davis, 371 U.S. 178 (1962), decides this. It is no answer that “${QUOTED}.” ${paper}.`;
    expect(readQuoteClaims(text, parseCitations(text)).claims).toMatchObject([{ spans: [], unclear: [] }]);
  },
);

// No blank line parts the table's entry from the prose, just a page number or a heading between
// single line breaks. The case must still not be reached from the sentence below.
test.each(["\t2\nArgument", "\nINTRODUCTION"])("what a table of authorities lists is quoted nowhere: %j", (between) => {
  const text = `Foman v. Davis, 371 U.S. 178 (1962)${between}\nIt is late. It is said that “${QUOTED}.” So it goes.`;
  expect(readQuoteClaims(text, parseCitations(text)).claims).toMatchObject([{ spans: [], unclear: [] }]);
});

test("a hard space behind a section's sign changes nothing", () => {
  const text = `42 U.S.C. § 1983 applies. Id. § 1985. “${QUOTED},” § 1983. She said “${QUOTED}.” Lease § 12.`;
  // A hard space is one character like the plain one, so no position in the text shifts and the
  // results can be compared whole.
  const hard = text.replaceAll("§ ", "§\u00a0");
  expect(readDraft(hard)).toEqual(readDraft(text));
  expect(claimedRecordQuotes([hard])).toEqual(claimedRecordQuotes([text]));
});

/**
 * Both sides must be normalized alike before they are matched. The text holds a straight
 * apostrophe, double quotation marks, a long dash and two short ones, for the rows that write
 * these differently.
 */
const SOURCE = normalizeForQuoteMatch(
  'Notice. The department shall within 30 days notify the claimant by mail, and the court may in its discretion award fees. A statement of facts isn\'t needed under section 2000e–5. The term "claimant" means whoever claims. A party fails to respond—or to appear—in time, or breaks the attorney–client privilege.',
);

// Brackets and omission marks may stand for other words, but the rest must keep its order and
// whole words: "facts . . . department" fails because the department comes first, and "state …
// facts" because the source has "statement". Added commas count as a change.
test.each<[quotation: string, appears: boolean]>([
  ["The department shall within 30 days", true],
  ["the [agency] shall . . . notify the claimant", true],
  ["[T]he court may in its discretion award fees", true],
  ["[T]he court may, in its discretion, award fees", false],
  ["shall notify the claimant in writing", false],
  ["the depart-\nment shall within 30 days", true],
  ["state … facts", false],
  ["facts isn’t\u00a0needed", true],
  ["facts . . . department", false],
  ["The term ‘claimant’ means whoever claims.", true],
  ["under section 2000e-5.", true],
  ["a party fails to respond", true],
  ["fails to respond -- or to appear", true],
  ["the attorney-client privilege", true],
  ["a party fails to resp", false],
])("%j in the statute: %s", (quotation, appears) =>
  expect(needleMatches(SOURCE, normalizeForQuoteMatch(quotation))).toBe(appears),
);

/** A paragraph a line, as the sources serve most rules. */
const RULE_IN_PARAGRAPHS = `(a) Motions. A motion under (3) may be joined.
(h) Waiver.
(1) When Waived. A party waives any defense listed in Rule 12(b)(2)–(5) by:
(A) omitting it; or
(B) failing to either:
(i) make it by motion; or
(ii) include it in a pleading.
(3) Jurisdiction. The court must dismiss when (1) it lacks it, or (2) never had it.
(i) Hearing.
(1) When Held.`;

/**
 * Paragraph (b) skips from (1) to (3) while (a) has a (2), so "(b)(2)" is found only by a search
 * that strays out of its parent.
 */
const RULE = "(a) General. (1) One. (2) Two. (A) Deep. (i) Deeper. (ii) Deepest. (b) Exceptions. (1) One. (3) Three.";

// Undefined means that the body has no labels to judge by, which toBe keeps apart from false. In
// the rule by paragraphs "(i)" is both an item under (B) and the paragraph on hearings: "(i)(1)"
// must reach the latter, and "(i)(3)" must not pick up the "(3)" that follows the item. The "(5)"
// in "Rule 12(b)(2)–(5)" is a reference, so "(h)(5)" is absent.
test.each<[pinpoint: string, body: string, found: boolean | undefined]>([
  ["(a)(2)", RULE, true],
  ["(a)(3)", RULE, false],
  ["(a)(2)(A)(ii)", RULE, true],
  ["(b)(2)", RULE, false],
  ["(c)", RULE, false],
  ["(a)", "A rule without labels, see rule 5(a).", undefined],
  ["(h)(1)(B)(ii)", RULE_IN_PARAGRAPHS, true],
  ["(h)(3)", RULE_IN_PARAGRAPHS, true],
  ["(h)(3)(2)", RULE_IN_PARAGRAPHS, true],
  ["(i)(1)", RULE_IN_PARAGRAPHS, true],
  ["(h)(1)(C)", RULE_IN_PARAGRAPHS, false],
  ["(h)(5)", RULE_IN_PARAGRAPHS, false],
  ["(i)(3)", RULE_IN_PARAGRAPHS, false],
])("subdivision %s", (pinpoint, body, found) => expect(pinpointInText(body, pinpoint)).toBe(found));

/**
 * The unlabelled line after (1) starts a list of its own, so (A) and (B) do not plainly belong
 * under (1).
 */
const STATUTE = `(a) Applies to:
(1) agencies.
(b) The notice shall include:
(1) a statement.
Except when a hearing is required, this does not apply:
(A) to rules; or
(B) for good cause.`;

// "(b)(B)" skips a level and stays undecided. Unlike the rule without labels above, a statute with
// none gives false, while one labelled "A." gives undefined.
test.each<[subdivision: string, body: string, found: boolean | undefined]>([
  ["(b)(1)", STATUTE, true],
  ["(b)(B)", STATUTE, undefined],
  ["(b)(2)", STATUTE, false],
  ["(c)", STATUTE, false],
  ["(b)", "Whoever subjects any citizen shall be liable.", false],
  ["(b)", "A. Whoever subjects any citizen shall be liable.", undefined],
])("subdivision %s of a statute", (subdivision, body, found) =>
  expect(subdivisionInStatute(body, subdivision)).toBe(found),
);
