/*
 * Tests the quotation and absence checks from the parts up to the whole. The first tables settle
 * which quoted words count as the record's, the next ones when such words are found in a text. The
 * later tests write a small matter to disk with recordOf and call the exported checks through the
 * check helper, so that reading, matching, audience and wording are tried together. Most of those
 * roots hold a single trap, and many tests pair a paper that must pass with a near twin that must
 * not.
 */
import { truncateSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { needleMatches, normalizeForQuoteMatch } from "../../../../shared/legal/holds-quotation";
import { claimedRecordQuotes } from "../../../../shared/legal/record-quotes/claimed-quotes";
import { recordOf } from "../testing";
import { absenceClaimReviewItems, proseQuoteReviewItems } from "./checks-not-run";
import { isRecordMirrorRel } from "./record-texts";
import { checkWholeRecord } from "./texts-still-coming";

/**
 * Units go in as separate arguments, and the unit numbers are dropped: these tables ask only which
 * words are taken.
 */
const quotesIn = (...units: string[]) => claimedRecordQuotes(units).map(({ quote }) => quote);

// The same words are quoted in all rows, so a row turns on what surrounds them. The expected text
// has no closing comma or full stop, although many rows put one inside the marks. Some rows carry
// a decoy: a court, an amendment or a suggestion that stands near the quotation but isn't its
// source.
test.each([
  ["by a verb", "Smith testified that “I never saw the contract.”"],
  ["by a possessive", "This meets Dr. Lee's “I never saw the contract” in full."],
  [
    "by an exhibit, though an authority stands beside it",
    "See “I never saw the contract” (Ex. 4 at 12); 5 U.S.C. § 7.",
  ],
  ["by what follows", "“I never saw the contract,” she later said."],
  ["by a lettered exhibit", "Pruitt told her, “I never saw the contract.” Ex. B."],
  ["by the section of a document", "Under § 4.2 of the Lease she has to declare “I never saw the contract” first."],
  ["by our own kind of citation", 'He left. [sources/Lee Dep.pdf p.4: "I never saw the contract"]'],
  ["by a verb further ahead", "Lee said that he was “at home” and that “I never saw the contract.”"],
  ["as a right", "Tenant may say “I never saw the contract.” Lease § 12."],
  ["in May", "The letter of May 9 says “I never saw the contract” twice."],
  ["by its writer, whatever we suggest", "We suggest to cite the letter, where Lee wrote “I never saw the contract.”"],
  ["by its writer, in a court", "The Court held a hearing where Lee said “I never saw the contract.”"],
  ["by an amendment", "The First Amendment changed § 4 of the Lease to read “I never saw the contract.”"],
  ["by a person with a title", "According to Dr. Nwosu, “I never saw the contract.”"],
  ["by who admitted it", "“I never saw the contract,” Dale admitted."],
  ["by a page of the record named before", "Lee Dep. at 3. She went on: “I never saw the contract.” Id. at 4."],
  ["by a letter that is named behind it", "“I never saw the contract.” (Whitlock e-mail of Oct. 11, 2025.)"],
  ["by a letter that is cited behind it", "It was denied: “I never saw the contract.” Whitlock E-mail, Oct. 11, 2025."],
  [
    "by a section after others of the same lease",
    "Lease § 9. Rent is due. Id. § 10. It ends: “I never saw the contract.” Id. § 11.",
  ],
  ["by a notice that gives it", "The notice gives “I never saw the contract” as its reason."],
  ["by a summons", "The summons gives Halvorsen “I never saw the contract” to answer."],
  ["by an order that sets dates", "The scheduling order allows motions “I never saw the contract” at the latest."],
  ["by a warranty", "The warranty limits Halvorsen to “I never saw the contract”."],
  ["by a letter with a date", "Your letter of September 2, 2026 calls the matter “I never saw the contract”."],
  ["in single marks", "Whitlock testified: 'I never saw the contract.'"],
  ["by who answers", "Asked about it, she answered “I never saw the contract.”"],
  ["by an oath", "Lee swore it was a case of “I never saw the contract.”"],
  ["by what a document obliges to", "The lease, at its end, obliges Tenant to say “I never saw the contract.”"],
  ["by a page of the clerk's record", "“I never saw the contract.” 2 CR 118."],
])("a quotation is the record's %s", (_, text) => expect(quotesIn(text)).toEqual(["I never saw the contract"]));

// The counterpart of the table above, with near twins of its rows. “The Court held a hearing where
// Lee said” introduces the record, “The Court held” alone introduces law. A bracketed citation of
// sources counts, one of Generated Documents does not. If one of these were taken, the paper would
// be told that a statute or a defined term is missing from the matter's documents.
test.each([
  ["a word", "He said “contract” and “a b c d”."],
  ["the law", "The statute provides “clear and convincing evidence” for this. See Fla. Stat. § 90.1."],
  ["the law's own words", "This is the Act's “clear and convincing” standard."],
  ["a law after a paragraph of a document", "Contract ¶ 4 is void. By § 9 “no such contract binds anybody.” Id."],
  ["a rule", "As Fla. R. Civ. P. 1.510(c) says, “the movant shall identify each claim” here."],
  [
    "a case by its page",
    "The Court held “plausible on its face.” Twombly, 550 U.S. at 570; it stated “more than a sheer possibility,” id. at 678.",
  ],
  [
    "a rule cited just before",
    "Fed. R. Civ. P. 56(a). The rule states that the court “shall grant it.” Id. Fed. R. Evid. 801(d). It says “is not hearsay.” Id.",
  ],
  [
    "a case that follows at once",
    "Courts say “a short and plain statement.” Bell Atl. Corp. v. Twombly, 550 U.S. 544 (2007).",
  ],
  ["what is yet to be said", "Counsel will argue that he said “no notice was given” to anyone."],
  ["a label", "The so-called “pattern of delay” and his “pattern of neglect” narrative say nothing."],
  ["our own ratings", "The memo says “GREEN for this clause” and “sign as-is” and “accept as-is”."],
  ["page marks", "The record says “Page 3 of 10” and “see ABC-0001234 there”."],
  ["a case's name", "He wrote “Doe v. Roe, 12 F. 3 (1990)” on it."],
  ["a statute by its title", "The Act, codified at 18 U.S.C. § 2261, states: “A person who travels across a line.”"],
  ["a report of Congress", "The Senate said “close to half a million girls.” S. Rep. No. 101-545, at 31."],
  ["a section of a cited code", "Section 90.1 provides: “It is so for all.” More follows. Fla. Stat. § 90.1."],
  ["a draft", 'He left. [Generated Documents/Memo.docx p.1: "it was never signed by me"]'],
  ["a purpose", "Nobody needs a lawyer in order to raise “a matter of common sense”."],
  ["the Constitution", "It abridges “the freedom of speech” (First Amendment)."],
  ["scare quotes", "This “very special arrangement” ended."],
  ["a defined date", "This Agreement is made as of March 3, 2026 (the “Effective Date”) between the parties."],
  ["a defined term", "The Lease provides for an allowance (the “Tenant Improvement Allowance”)."],
  ["a word as such", "The phrase “time is of the essence” makes a deadline a condition."],
  ["a proposed clause", "Revise § 9 of the Lease to read: “Consent shall not be withheld.”"],
  ["an amendment's new text", "Section 9 of the Lease is deleted and replaced with “Consent shall not be withheld.”"],
  ["what courts are known to say", "The Eleventh Circuit has warned against “shotgun pleadings of all kinds.”"],
])("%s is no quotation of the record", (_, text) => expect(quotesIn(text)).toEqual([]));

// Figures and short terms are taken when a document of the matter states them: “21 days” from the
// summons counts, “21 days” from Rule 12 does not. A row without a second string leaves quotes
// empty and so expects no quotation at all.
test.each([
  ["The complaint demands “$460,000” in damages.", "$460,000"],
  ["The summons gives the defendant “21 days”.", "21 days"],
  ["The answer is due “28 days after service” under the summons.", "28 days after service"],
  ["Under the scheduling order, Halvorsen has until “May 4” to reply.", "May 4"],
  ["The scheduling order sets trial for “March 31, 2028”.", "March 31, 2028"],
  ["The note bears interest at “9%”.", "9%"],
  ["Invoice 2214 totals “$12,400.00”.", "$12,400.00"],
  ["Amendment No. 1 extends the notice period to “90 days”.", "90 days"],
  ["Brenner’s letter wants payment “no later than June 1”.", "no later than June 1"],
  ["Under the amendment the rate is “three percent (3%)”.", "three percent (3%)"],
  ["The amendment gives Brenner “forty-five (45) days”.", "forty-five (45) days"],
  // Somebody else's figures, or nobody's.
  ["The summons gives 21 days, not “28 days”."],
  ["If the notice gives “10 days”, it is void."],
  ["Ask whether the complaint demands “$460,000”."],
  ["Send the complaint by “May 4”."],
  ["We need “30 days” to respond."],
  ["The statutory notice period is “30 days”."],
  ["Rule 12(a)(1) gives the defendant “21 days” after service of the summons."],
  ["In this Agreement, “30 days” means calendar days."],
  ["The agreement caps liability at five thousand dollars (the “$5,000 cap”)."],
  ["We want “thirty (30) days” to cure."],
  ["Section 2.1 of the Agreement is amended by replacing “$412.50” with “$438.00”."],
  // Names of things, and words that a paper is said to lack.
  ["The lease has a “most favored nation” clause."],
  ["The order sets a “hard stop” for discovery."],
  ["The lease has a “most favored nation” clause. Lease § 12.", "most favored nation"],
  ['Nothing in the deposition [sources/Lee Dep.pdf p.4: "I saw him there"] helps.', "I saw him there"],
  ["The lease does not say “time is of the essence.”"],
  ["Nothing in the lease says “time is of the essence.”"],
])("of %j the record has to hold %j", (text, ...quotes) => expect(quotesIn(text)).toEqual(quotes));

test("a heading is quoted like any other words", () => {
  expect(quotesIn("The letter's subject line reads “Final Notice Before Eviction.”")).toHaveLength(1);
});

test("a paragraph that somebody's words introduce is a quotation without marks, and no other is", () => {
  // Whole words with a closing full stop, which the claim is expected to lose, as in the tables
  // above.
  const words = "I never saw the contract before the day of the fire.";
  for (const lead of [
    "Lee testified as follows:",
    "Section 9 of the Lease reads:",
    "The letter says in relevant part:",
  ]) {
    // The empty unit between lead and paragraph is passed over, and the quote mark and the exhibit
    // behind the words are cut off.
    expect(quotesIn(lead, "", `> ${words} (Ex. 4.)`)).toEqual([words.slice(0, -1)]);
    expect(quotesIn(lead, words)).toHaveLength(1);
  }
  // These leads fail for different reasons: nobody's words are announced, the words are a court's
  // or a statute's, or the colon is missing.
  for (const lead of [
    "The next steps are as follows:",
    "The Court held:",
    "28 U.S.C. § 1331 reads:",
    "Lee testified.",
  ]) {
    expect(quotesIn(lead, words)).toEqual([]);
  }
});

test("a quotation is taken once, with the unit in which it opens", () => {
  // The quotation opens in the second unit and closes in the third. The fourth repeats it with a
  // capital letter.
  const units = ["", "Lee said: “it was", "raining hard” today.", "Lee said “It was raining hard”."];
  // Units count from 1, so the opening one is 2. The repeat adds no claim, and the wording of the
  // first is kept.
  expect(claimedRecordQuotes(units)).toEqual([{ quote: "it was raining hard", unit: 2 }]);
});

/**
 * Gives one character more than asked for: a space, then pairs of a letter and a space. gap(1490)
 * is 1491 characters long.
 */
const gap = (chars: number) => ` ${"x ".repeat(chars / 2)}`;

// Several rows sit on both sides of a limit. A bracketed word may stand for the six words “man in
// the blue old car” but not for eight, and an ellipsis may skip about 1,500 characters but not
// 1,600. “$460” must not match the front of “$460,000”. In “aaaab aab aab” the first place where
// “aab aab” fits begins inside a word, so the search has to go on from there. An ellipsis alone
// holds no words and matches nothing.
test.each([
  ["the defendant was driving", "the [defendant] was driving", true],
  ["the man in the blue old car was driving", "the [defendant] was driving", true],
  ["the man in a blue and very old car was driving", "the [defendant] was driving", false],
  [`the contract${gap(1490)}was terminated`, "the contract … was terminated", true],
  [`the contract${gap(1600)}was terminated`, "the contract . . . was terminated", false],
  ["that the court erred", "[T]he court erred", true],
  ["he was late", "[H]e [was] late", false],
  ["> > I never saw\n> > the contract", "I never saw the contract", true],
  ["I never saw Jose\u0301", "I **never** saw José", true],
  ["[00:10:32] I never saw\n[00:10:36] the contract", "I never saw the contract", true],
  ["he goed home that night", "he goed [sic] home that night", true],
  ["he goed homeward that night", "he goed [sic] home", false],
  ["a well-known man", "a well‑known man", true],
  ["a well- known man", "a well-known man", true],
  ["a wellknown man", "a well–known man", true],
  ["a well known man", "a well-known man", false],
  ["he said “don’t”", 'he said "don\'t"', true],
  ["its pur\u00AD\npose, the o\uFB03ce", "its purpose, the office", true],
  ["a scat sat", "a cat sat", false],
  ["it lost $460,000, and more", "$460", false],
  ["it lost $460, and more", "$460", true],
  ["the cats sat", "cats sat, …", true],
  ["aaaab aab aab", "aab aab", true],
  ["no no no yes", "no no … yes", true],
  ["", "…", false],
])("in %j stands %j: %j", (record, quotation, isThere) => {
  // Both sides are normalized first, because needleMatches compares normalized texts, as
  // findUntrue does.
  expect(needleMatches(normalizeForQuoteMatch(record), normalizeForQuoteMatch(quotation))).toBe(isThere);
});

test("the numbers of a transcript's lines are no part of what was said, wherever a reader put them", () => {
  const quote = normalizeForQuoteMatch("matter came on for oral argument before the Supreme Court");
  // The same three lines with their numbers in front, behind, and on lines of their own.
  for (const text of [
    "12  The matter came on for oral\n13  argument before the Supreme Court\n14  at 1:01 p.m.",
    "The matter came on for oral  12\r\nargument before the Supreme Court 13\r\nat 1:01 p.m. 14\r\n",
    "11\n12\n\nThe matter came on for oral\n\n13\n\nargument before the Supreme Court\n\n14\n\nat 1:01 p.m.",
  ]) {
    expect(normalizeForQuoteMatch(text)).toContain(quote);
  }
  // A number that merely opens a line is kept: 12 has no 13 after it, so it isn't the count of a
  // transcript's lines. Dropping it would change what the document says.
  expect(normalizeForQuoteMatch("due in\n12 days\nor 14 weeks\n")).toBe("due in 12 days or 14 weeks");
});

// The paths are those of the extracted texts, hence the second ending; the document itself is
// refused. Drafts and work product are no record, even inside a related matter, or else a
// quotation could be proved by another draft that repeats it.
test.each([
  ["sources/a.pdf.txt", true],
  ["Client Files/b/c.docx.txt", true],
  ["Related Matters/Doe/Order.pdf.txt", true],
  ["Related Matters/Doe/Work Product/Memo.docx.txt", false],
  ["Generated Documents/Memo.docx.txt", false],
  ["sources/a.pdf", false],
])("%s is record: %j", (path, isRecord) => expect(isRecordMirrorRel(path)).toBe(isRecord));

/**
 * Written with an en dash and a small “before May”, so that it differs from the record below in
 * everything but its words.
 */
const SAID = "Lee testified that “I never saw the contract–before May”.";
/**
 * Without options no audience is given, and the checks then write for the attorney.
 */
const check = (root: string, units: string[], options = {}) =>
  proseQuoteReviewItems(units, "paragraph", { root, ...options });

test("the assistant is told of testimony that it cites from another page of the transcript", async () => {
  // The file's pages and the printed ones differ: the third page of the file bears the number 47.
  const root = recordOf({
    "sources/Lee.pdf": "[p.1]\nLee\n[p.2]\n46\nQ. Yes?\n[p.3]\n47\nA. I never saw the contract.",
  });
  const cited = (page: number) => [`Lee said “I never saw the contract.” Lee Dep. ${page}:3-4.`];
  const hits = await check(root, cited(46), { audience: "model" });
  // The message goes by the printed number, the one that lawyers cite, not by the third page of
  // the file.
  expect(hits).toMatchObject([
    { pattern: "wrong_page_cited", snippet: expect.stringContaining("page 47 of Lee.pdf, not at 46:3-4") },
  ]);
  expect(await check(root, cited(47), { audience: "model" })).toEqual([]);
  // The attorney gets no hit for the same wrong page, because findMisquotations returns before
  // that part.
  expect(await check(root, cited(46))).toEqual([]);
});

test("words that stand in no document are told to the attorney in short, and to the assistant in full", async () => {
  // The record breaks “contract” over two lines, uses an em dash and writes MAY in capitals; SAID
  // must still be found. The memo's words lie in a draft, which can't vouch for them.
  const root = recordOf({
    "sources/Lee Dep.pdf": "[p.1]\nA. I never saw the\n   con-\ntract—before MAY.",
    "Generated Documents/Memo.docx": "it was never signed by me",
  });
  expect(await check(root, [SAID])).toEqual([]);
  const [note] = await check(root, ["", "Lee said “it was never signed by me” then."]);
  expect(note).toMatchObject({ pattern: "quote_not_in_record", match: "it was never signed by me", unit: 2 });
  // Fourteen false quotations, of which twelve are told.
  expect(
    await check(
      root,
      Array.from({ length: 14 }, (_, n) => `Lee said “number ${n} here”.`),
    ),
  ).toHaveLength(12);

  // 53 times three characters and two more make 161, one over the length that is shown whole. 161
  // less 80 less 40 leaves the 41 in the message.
  const long = `Lee said “${"ab ".repeat(53)}cd”.`;
  const snippetOf = async (text: string, audience: string) => (await check(root, [text], { audience }))[0]?.snippet;
  expect(await snippetOf(long, "model")).toContain("[… 41 characters of the quotation not shown …]");
  expect(await snippetOf(long, "attorney")).toHaveLength(200);
  // This quotation has exactly 83 characters. The note comes to 200 again, the same as for the
  // long one.
  expect(await snippetOf(`Lee said “${"ab ".repeat(27)}cd”.`, "attorney")).toHaveLength(200);
});

test("the assistant hears of a page that lacks the words cited from it, and of one that isn't there", async () => {
  // The last line looks like a page mark with a huge number. It must not make the document seem
  // that long: page 7 is still told as missing below.
  const root = recordOf({
    // Its last line is a tenant's own.
    "sources/Lease.pdf": "[p.1]\nRent is due on the first.\n[p.2]\nNo pets are allowed.\n[p.4000000000]",
    "sources/Call.m4a": "We spoke of the rent.",
  });
  const units = [
    'Rent [Lease.pdf p.2: "Rent is due on the first."] and pets [Lease.pdf p.2: "No pets are allowed."].',
    'See [Lease.pdf p.7], [Call.m4a p.3] and [Lease.pdf p.1: "Dogs are never welcome."].',
  ];
  const told = await check(root, units, { audience: "model" });
  // The absent quotation comes first although it stands in the second unit, since
  // findMisquotations puts those hits before the wrong pages. It isn't told again as a wrong page.
  // The right citation of the pets and the page cited from a recording give nothing.
  expect(told.map(({ unit, snippet }) => `${unit} ${snippet}`)).toEqual([
    expect.stringContaining("2 “Dogs are never welcome”"),
    '1 [Lease.pdf p.2: "Rent is due on the first."] — These words stand on page 1. Correct the citation.',
    "2 [Lease.pdf p.7] — The document has no page 7. Correct the citation.",
  ]);
  // Of the three findings the attorney gets the absent quotation alone.
  expect(await check(root, units)).toHaveLength(1);
});

test("a quotation that leaves out a “not” is told with the words that the record has", async () => {
  // Each document has a trap: the letter has sentences that turn around when words are skipped,
  // the transcript has a “No” that merely answers a question.
  const root = recordOf({
    "sources/Lee.eml":
      "I did not promise to repair the roof. We will pay, but only after the audit. I don't care about the roof. The roofer has refused to come back.",
    "sources/Lee Dep.txt": "A. I saw the truck.\nQ. Were you late?\nA. No, and I braked.",
  });
  const seen = async (text: string) =>
    (await check(root, [text])).map(({ pattern, snippet }) => `${pattern} ${snippet}`);
  // The words are there once the ellipsis is allowed for, so the hit isn't quote_not_in_record.
  // The snippet gives the record in its normalized form, hence the small “i”.
  expect(await seen("Lee wrote: “I did … promise to repair the roof.”")).toEqual([
    expect.stringMatching(/^quote_loses_words .*i did not promise to repair/),
  ]);
  // The reversal may also lie in a contraction, in “but only” or in a verb such as “refused”.
  expect(await seen("Lee wrote: “I … care about the roof.”")).toHaveLength(1);
  expect(await seen("Lee wrote: “We will pay … after the audit.”")).toHaveLength(1);
  expect(await seen("Lee wrote: “The roofer has … to come back.”")).toHaveLength(1);
  // Skipping “to repair” is harmless, because the “not” is still quoted.
  expect(await seen("Lee wrote: “I did not promise … the roof.”")).toEqual([]);
  // The skipped part holds “Were you late?” and its “No”. That denies the question, not the quoted
  // words, so nothing is told.
  expect(await seen("Lee said: “I saw the truck … and I braked.” Lee Dep. at 4.")).toEqual([]);
});

test("a quotation may run over the edge of a page, past its number and a running head", async () => {
  // Puts a running head and a foot around the text, so the sentence is cut by a foot, a page mark
  // and a head.
  const page = (number: number, text: string) =>
    `[p.${number}]\nLee Deposition 4/${number}/26\n${text}\nPage ${number} of 3`;
  const root = recordOf({
    "sources/Lee Dep.pdf": [page(1, "Q. And then?\nA. I never"), page(2, "saw the contract."), page(3, "Q. No?")].join(
      "\n",
    ),
  });
  // The head of page 2 is quoted as well. Joining the pages must not make the head itself
  // impossible to find.
  expect(await check(root, ["Lee said “I never saw the contract” and “Lee Deposition 4/2/26” too."])).toEqual([]);
  // An added word still fails, so reading over the edge doesn't loosen the match.
  expect(await check(root, ["Lee said “I never saw the other contract.”"])).toHaveLength(1);
});

// Here the run of line numbers is short: 25 and then 1 and 2 across a page edge, or just 1 and 2
// behind or between the lines.
test.each([
  "[p.7]\n25 A. I never saw\n[p.8]\n1 the contract before May 4\n2 of that year.",
  "[p.8]\nA. I never saw the contract 1\nbefore May 4 of that year. 2",
  "[p.8]\n1\nA. I never saw the contract\n2\nbefore May 4 of that year.",
])("a page of a transcript may have only one or two numbered lines: %j", async (text) => {
  const root = recordOf({ "sources/Lee Dep.pdf": text });
  expect(await check(root, ["Lee said “I never saw the contract before May 4 of that year.”"])).toEqual([]);
  // Leaving out the 4 has to fail. It shows that the day in “May 4” wasn't taken for a line number
  // and thrown away with the others.
  expect(await check(root, ["Lee said “I never saw the contract before May of that year.”"])).toHaveLength(1);
});

test("an attorney hears of a check that could not run", async () => {
  // Keeps the warning that this failure is expected to cause out of the test's output.
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const root = recordOf({ "sources/a.pdf": "[p.1]\nnothing", "sources/b.pdf": "" });
  // Truncating to a greater length extends the file with zero bytes. That makes a text of 128 MiB
  // without building it in memory.
  truncateSync(join(root, ".tolvo/text/sources/b.pdf.txt"), 128 * 1024 * 1024);
  expect(await check(root, [SAID])).toEqual([
    {
      pattern: "quote_check_not_run",
      match: "quote check did not run",
      unit: 0,
      unitKind: "paragraph",
      snippet: expect.stringContaining("(the matter's documents are too large to search in full)"),
    },
  ]);
  // The same failure gives the model an empty list.
  expect(await check(root, [SAID], { audience: "model" })).toEqual([]);
  // Nothing is quoted, so the record isn't opened and the oversized text does no harm.
  expect(await check(root, ["Nobody is quoted."])).toEqual([]);
});

test("words read from a photo or an unread scan are not called false", async () => {
  // The photo has a page but no text on it, so there is nothing to compare a quotation with. The
  // lease has text.
  const root = recordOf({ "sources/Note.jpg": "[p.1]\n", "sources/Lease.pdf": "[p.1]\nRent is due." });
  // The third file isn't in the matter at all. Its ending alone must not excuse the quotation.
  const paper = [
    '[Note.jpg p.1: "I owe you the rent"]',
    '[Lease.pdf p.1: "Rent is never due"]',
    '[Gone.jpg p.1: "I was here once"]',
  ];
  const found = async (audience: "attorney" | "model") =>
    (await check(root, paper, { audience })).map(({ match }) => match);
  // The photo's quotation is left out for both audiences; the other two are told.
  expect(await found("attorney")).toEqual(["Rent is never due", "I was here once"]);
  expect(await found("model")).toEqual(["Rent is never due", "I was here once"]);
});

test("while texts are arriving, no quotation is called false and no record is called missing", async () => {
  const root = recordOf({ "sources/a.pdf": "[p.1]\nnothing" });
  // The first function runs the check with what is known of unread texts, the second lists them.
  // The list has as many entries as asked for, so 0 stands for a complete record.
  const hits = (unread: number) =>
    checkWholeRecord(
      (known) => check(root, [SAID], { unread: known }),
      async () => Array.from({ length: unread }, () => "sources/b.pdf"),
    );
  // The quotation is absent from a.pdf in both runs. With one text to come, the finding is
  // replaced by the waiting hit.
  expect((await hits(1)).map(({ pattern }) => pattern)).toEqual(["quote_check_waits"]);
  expect((await hits(0)).map(({ pattern }) => pattern)).toEqual(["quote_not_in_record"]);
  // When the list of unread texts can't be had, the record counts as incomplete. The text
  // “nothing” gives no lead to a police report, so the waiting hit is what remains.
  const offline = checkWholeRecord(
    (unread) =>
      absenceClaimReviewItems(["The police report was never produced."], "line", {
        root,
        audience: "attorney",
        unread,
      }),
    () => Promise.reject(new Error("offline")),
  );
  expect((await offline).map(({ pattern }) => pattern)).toEqual(["absence_check_waits"]);
});
