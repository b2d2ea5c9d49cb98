/*
 * Runs the checks that a finished paper goes through on small made-up examples: its layout and
 * signatures, its cites of the matter's documents, its quotations and its legal citations. Layout
 * cases go through a Word file that is written and read back, while cites and quotations are found
 * in plain text and then held against pages given as strings. Quotation checks keep state:
 * `seekQuotes` collects the quotations, each `lookIn` adds a document, and `result` tells how they
 * stand so far. Legal citations are verified with a silent transport.
 */
import { expect, test } from "vitest";
import { findRecordCites, isUncompared } from "../../shared/legal/record-quotes/record-cites";
import { countUnquotedTestimony } from "../../shared/legal/record-quotes/transcript-pages";
import { toPublishedChecks } from "../../shared/legal/verifier/published-checks";
import { readDraft } from "../../shared/legal/verifier/read-draft";
import { silentTransport } from "../../shared/legal/verifier/testing";
import { verifyCitationsInText } from "../../shared/legal/verifier/verify";
import type { Id } from "../_generated/dataModel";
import { withoutCellMarks } from "./paperChecks/cellMarks";
import { checkRecordCite, toLegalCites } from "./paperChecks/checkCitedDocuments";
import { seekQuotes, withoutUncompared } from "./paperChecks/quotationsInDocuments";
import { lintLayout, lintText, signedByPeople, withCourtRules, withUnseenWords } from "./word/layoutLint";
import { type Paragraph, readWordParts, writeWord } from "./word/wordFile";

/**
 * Lints the paragraphs as a motion, after a round trip through a Word file, and keeps just the
 * details. Rules without a detail drop out of the list, so an empty result means that no rule had
 * anything to tell, not that no rule ran.
 */
const filing = (...paragraphs: Paragraph[]) =>
  lintLayout(readWordParts(writeWord(paragraphs), true) ?? [], "motion").rules.flatMap((rule) => rule.detail ?? []);
/**
 * 32 characters ten times over, 320 in all: enough to count as the body of a paper. Where it
 * stands relative to the caption decides the case "the text first".
 */
const long = { text: "The defendant moves to dismiss. ".repeat(10) };

// Each row gives a name, the paragraphs and the details expected. The address block is one
// paragraph of 321 characters, longer than `long`, and still doesn't count as body text before the
// caption. A blank "Estate No. ____" is number enough, whereas the "NO" in "CRIMINAL NO CONTACT
// ORDER" is none. The last two rows are linted as motions too, but their words show a letter and a
// notice, which need no caption.
test.each<[string, Paragraph[], string[]]>([
  ["a caption first", [{ text: "IN THE CIRCUIT COURT" }, { text: "Case No. 27-1" }, long], []],
  [
    "counsel's name and address above the caption",
    [{ text: `Lea Lead\n${"1111 Broadway, Suite 1620\n".repeat(12)}` }, { text: "DISTRICT COURT, Case No. 1" }, long],
    [],
  ],
  ["an estate's number", [{ text: "ORPHANS' COURT" }, { text: "Estate No. ____" }, long], []],
  ["a claim's number", [{ text: "COURT OF CLAIMS" }, { text: "Claim No. 136789" }, long], []],
  [
    "an order's title",
    [{ text: "CIRCUIT COURT" }, { text: "CRIMINAL NO CONTACT ORDER" }, long],
    ["missing-case-number"],
  ],
  ["no number", [{ text: "IN THE CIRCUIT COURT" }, long], ["missing-case-number"]],
  ["the text first", [long, { text: "CIRCUIT COURT, Case No. 27-1" }], ["caption-after-body"]],
  [
    "a title in place of a caption, and a signature nobody asked for",
    [{ text: "Motion", style: "title" }, long, { text: "/s/ Lea Lead" }],
    ["missing-court-line", "filing-carries-display-title", "personal-name-signature-without-for-signature"],
  ],
  ["the name of one that is a letter", [{ text: "Dear Mr. Corrigan:" }, long], []],
  ["the name of one that goes to a tenant", [{ text: "Notice of default" }, { text: "You owe rent." }], []],
])("the layout of a motion with %s", (_, paragraphs, findings) => {
  // Compares the whole list, so a finding too many or in another order fails as well.
  expect(filing(...paragraphs)).toEqual(findings);
});

test("a signature that the attorney has confirmed is no unasked one", () => {
  const parts = readWordParts(writeWord([long, { text: "/s/  Priya Raman" }]), true) ?? [];
  // Counts the rules that fail for a given list of confirmed signatures.
  const faults = (signature: string[]) =>
    lintLayout(parts, "letter", signature).rules.filter(({ pass }) => !pass).length;
  // The confirmed line may differ in a leading "By:" and in the spaces after "/s/", and an empty
  // entry does no harm. Another person's name confirms nothing, so one rule still fails.
  expect([faults(["", "By: /s/ Priya Raman"]), faults(["/s/ E. Whitcombe"])]).toEqual([0, 1]);
});

test("a lawyer who signs a paper is not asked who has signed it, and the assistant's own signature stays in question", () => {
  const paper = (...signed: string[]) =>
    readWordParts(writeWord([long, ...signed.map((text) => ({ text }))]), true) ?? [];
  // A signature that the second paper holds too is left out: two names less the one they share
  // leaves one. Without a second paper to compare, as in the next line, every signature counts as
  // a person's. Names come back in small letters.
  expect(signedByPeople(paper("/s/ Priya Raman", "/s/ Lea Lead"), paper("/s/ Lea Lead"))).toEqual(["/s/ priya raman"]);
  expect(signedByPeople(paper("/s/ Lea Lead"))).toEqual(["/s/ lea lead"]);
});

test("a paper that misses its court's rules does not pass for checked", () => {
  const passed = { pass: true, rules: [{ rule: "body-sanity", pass: true }] };
  // One and the same finding but for its pattern, so that the pattern alone decides the outcome.
  const flags = (pattern: string) => {
    const item = { match: "The text is set in 11 pt.", snippet: "", unit: 0, unitKind: "paragraph" as const };
    const items = [{ ...item, pattern }];
    return { scanned: true, citationsSwept: true, count: 1, items, scannedAt: 1 };
  };
  // `toBe` asks for the very same object: a finding of another kind leaves the result untouched. A
  // "court_format" finding instead turns `pass` to false and adds a rule at the end, with the
  // matched words as its detail.
  expect(withCourtRules(passed, flags("placeholder"))).toBe(passed);
  const { pass, rules } = withCourtRules(passed, flags("court_format"));
  expect([pass, rules.at(-1)?.detail]).toEqual([false, "The text is set in 11 pt."]);
});

test("a paper with a colleague's comments in it does not pass for checked: nobody sees them before it is sent", () => {
  // A body part written by hand, with no part that holds the comments themselves. The reference in
  // the text is thus enough to fail the paper, and it fails under that one rule.
  const paper = (mark: string) => [
    { name: "body", xml: `<w:body><w:p><w:r><w:t>Offer</w:t>${mark}</w:r></w:p></w:body>` },
  ];
  expect(lintLayout(paper(""), "letter").pass).toBe(true);
  const { pass, rules } = lintLayout(paper('<w:commentReference w:id="0"/>'), "letter");
  expect([pass, rules.filter((rule) => !rule.pass)]).toEqual([
    false,
    [{ rule: "comments", pass: false, detail: "not-shown" }],
  ]);
});

// The first two texts carry a line that begins with the hidden-words heading or with a cell's
// note. The third has the same words in the middle of a sentence, which must not set the check
// off.
test.each([
  [
    "Lost profit,900000\nHidden words, which nobody sees who opens this file in Excel\nLimit\nBottom line,400000",
    false,
  ],
  ["Lost profit,900000\nNote on B1: 400000 is enough", false],
  ["The note on hidden words says nothing.", true],
])("a workbook that says %j passes as checked: %s", (text, passes) => {
  const file = { filename: "Damages.xlsx", fileType: "xlsx" } as const;
  expect(withUnseenWords(lintText(text, file), text).pass).toBe(passes);
});

test("a file that only its name makes a PDF does not pass for checked", () => {
  // The name claims a PDF while the type found is "other", and this contradiction fails the file.
  // "Brief.md" has the same type, but its name promises nothing else.
  expect(lintText("Words", { filename: "Brief.pdf", fileType: "other" }).pass).toBe(false);
  expect(lintText("Words", { filename: "Brief.md", fileType: "other" }).pass).toBe(true);
});

test("a draft's places in the record are held against the documents' own pages", () => {
  const id = "1" as Id<"documents">;
  const lease = { id, pages: ["Rent is due on the first.", "The tenant “may not” sub-\nlet."] };
  // Holds six cites: the Markdown link "[a link.pdf](x)" is none. The last cite carries no words
  // of its own, so the quotation in the sentence before it is held against the page.
  const text = `See [sources/Lease.pdf p. 2: "may not sublet"] and [Lease.pdf pp. 1-2: "Rent is due on"],
    [Lease.pdf p. 9], [Lease.pdf p. 2: "Rent is due"], [Letter.pdf] and [a link.pdf](x).
    It adds: "Rent is never due." [Lease.pdf p. 1]`;
  // Only Lease.pdf is handed over as a document; any other name gets `undefined`, which makes
  // Letter.pdf "unresolvable". For the range "pp. 1-2" it is enough that the words stand on page
  // 1, while the same words cited from page 2 are answered with the page where they do stand.
  const checked = findRecordCites(text).map((cite) =>
    checkRecordCite(cite, cite.filename === "Lease.pdf" ? lease : undefined),
  );
  expect(checked.map(({ status, detail }) => [status, detail])).toEqual([
    ["misquoted", "These words aren't in the document."],
    ["verified", undefined],
    ["fabricated", "The document has no page 9."],
    ["misquoted", "These words stand on page 1."],
    ["unresolvable", "No document of this matter has that name."],
    ["misquoted", "These words aren't in the document."],
  ]);
});

// The first quotation begins on page 1 and ends on page 2, so either page is a right cite and page
// 3 is not. The fourth passes over a note's number stuck to a word, "land12". In the last, one
// changed word, "no" for "any", is enough to fail.
test.each([
  ["in writing and that any delay entitles the tenant", 1, undefined],
  ["in writing and that any delay entitles the tenant", 2, undefined],
  ["in writing and that any delay entitles the tenant", 3, "These words stand on page 1."],
  ["runs with the land and binds every owner", 3, undefined],
  ["in writing and that no delay entitles the tenant", 1, "These words aren't in the document."],
])("“%s”, cited from page %s of a brief with heads, feet and notes: %s", (quote, page, detail) => {
  // Between "in writing" and "and that" lie a rule, a footnote, a page number, a foot and the next
  // page's head. All of these have to be skipped for the sentence to join up.
  const pages = [
    "Case 1:24-cv-1 Page 1 of 3\nHe left (2018).1 Notice shall be given in writing\n———\n1 See the lease.\n1\nBRIEF",
    "Case 1:24-cv-1 Page 2 of 3\nand that any delay entitles the tenant to abate.\n2\nBRIEF",
    "Case 1:24-cv-1 Page 3 of 3\nIt runs with the land12 and binds every owner.\n3\nBRIEF",
  ];
  const cite = { raw: "", filename: "Brief.pdf", page, quote };
  expect(checkRecordCite(cite, { id: "1" as Id<"documents">, pages }).detail).toBe(detail);
});

test("a paper's reports name what nobody could check, and what the Constitution doesn't hold", async () => {
  const text =
    "Restatement (Second) of Torts § 402A governs. So does U.S. Const. amend. XXXI. The First Amendment provides that “Congress shall make any law it likes.”";
  const verdicts = await verifyCitationsInText(text, { transport: silentTransport });
  // The verdicts are split over two reports: the Restatement appears here alone, and the two
  // places in the Constitution only in the published checks below. `toMatchObject` on a list also
  // compares its length, so a verdict that turned up in both would fail.
  expect(toLegalCites(verdicts, { text, citations: readDraft(text).citations })).toMatchObject([
    { raw: "Restatement (Second) of Torts § 402A", status: "unverifiable" },
  ]);
  // The amendments get a definite verdict though the transport is silent. The misquoted one comes
  // first here, although it stands last in the text.
  expect(toPublishedChecks(verdicts)).toMatchObject([
    { raw: "First Amendment", verdict: "misquoted" },
    { raw: "U.S. Const. amend. XXXI", verdict: "not_found" },
  ]);
});

test("words cited from a scan without text are nobody's fault, and told once", () => {
  const text = 'She signed. [Scan.jpg: "I, Ann Lee, agree"] He paid. [Scan.jpg p.1: "paid in full today"]';
  // One page with nothing but a space, as from a scan without text.
  const scan = { id: "1" as Id<"documents">, pages: [" "] };
  const cites = findRecordCites(text).map((cite) => checkRecordCite(cite, scan));
  expect(cites.map(isUncompared)).toEqual([true, true]);
  // No document is looked in, so all three quotations are unfound. The two that the cites already
  // report as uncompared are then taken out, and the one without a cite remains.
  const quotes = seekQuotes(`${text} She wrote: "I never agreed to this."`).result(true);
  expect(withoutUncompared(quotes, cites)).toMatchObject([{ quote: "I never agreed to this", status: "not_found" }]);
});

test("quotations are sought in the record, and one that nobody finds is said to be missing", () => {
  const quotes = seekQuotes(
    'The lease says that "the tenant may not sublet the premises." The letter states, "the roof has leaked since May."',
  );
  const lease = { documentId: "1" as Id<"documents">, filename: "Lease.pdf" };
  // The sentence is broken by a hyphen at the foot of page 1 and by the head "Page 2 of 2", and is
  // still found as one.
  quotes.lookIn(lease, ["Page 1 of 2\n9.1 The tenant may not sub-", "Page 2 of 2\nlet the premises."]);
  expect(quotes.result(true)).toMatchObject([
    { status: "verified", foundIn: "Lease.pdf" },
    { status: "not_found", quote: "the roof has leaked since May" },
  ]);
  // The same miss, told more mildly: with `false`, words that weren't found are "unverifiable" and
  // not "not_found". Asking for a result doesn't use up the quotations, so it can be asked again.
  expect(quotes.result(false)[1]?.status).toBe("unverifiable");
});

test("a quotation that leaves out a “not” is no true one, unless another document holds it", () => {
  const quotes = seekQuotes('Lee wrote: "We have … to repair the roof." He wrote: "I did … promise it."');
  const letter = { documentId: "1" as Id<"documents">, filename: "Letter.pdf" };
  // The dots in the draft hide "refused" in the first sentence and "not" in the second, and each
  // turns the meaning round. The e-mail fills the first gap with "today agreed", which does no
  // such harm, so that quotation is verified there.
  const pages = ["We have refused to repair the roof. I did not promise it."];
  quotes.lookIn(letter, pages);
  quotes.lookIn({ ...letter, filename: "E-mail.eml" }, ["We have today agreed to repair the roof."]);
  expect(quotes.result(true)).toMatchObject([
    { status: "verified", foundIn: "E-mail.eml" },
    { status: "not_found", detail: expect.stringContaining("i did not promise it") },
  ]);
  // A cite names its one document, so the e-mail can't help here: the same words that were
  // verified above are misquoted.
  const cite = { raw: "", filename: "Letter.pdf", page: 1, quote: "We have … to repair the roof" };
  const { status, detail } = checkRecordCite(cite, { id: letter.documentId, pages });
  expect([status, detail]).toEqual(["misquoted", expect.stringContaining("refused to repair")]);
});

test("testimony that is cited from another page is no true citation, unless another transcript has it there", () => {
  const quotes = seekQuotes(
    "Dana “told him to leave it.” Whitlock Dep. 45:18-19. She “never read the agreement.” Id. at 48:1. She “was at home.” Id. at 45:2-47:3. She “left early.” Lee Dep. 3:1; Whitlock Dep. 46:5, 48:2.",
  );
  const transcript = { documentId: "1" as Id<"documents">, filename: "Whitlock.pdf" };
  quotes.lookIn(transcript, [
    "WITNESS: Dana Whitlock",
    "46\n1\nQ. When?",
    "47\n1\nI told him to leave it.\n2\nI was at home.\n25\nI never",
    "48\n1\nread the agreement.\n2\nI left early.",
  ]);
  const detail = "These words stand on page 47 of Whitlock.pdf, not at 45:18-19.";
  expect(quotes.result(true)).toMatchObject([
    { status: "unverifiable", detail },
    { status: "verified" },
    { status: "verified" },
    { status: "verified" },
  ]);
  // Another transcript with these words on its page 45 settles the first quotation, and the
  // earlier complaint gives way. This page shows no line numbers, so the page alone decides.
  quotes.lookIn({ ...transcript, filename: "Day 2.pdf" }, ["45\nI told him to leave it.", "46\nNo."]);
  expect(quotes.result(true)[0]).toMatchObject({ status: "verified", foundIn: "Day 2.pdf" });
});

test("cites of testimony are told that quote none of it", () => {
  const quoting =
    "Dana “told him to leave it.” Whitlock Dep. 45:18-19. She “left.” Lee Dep. 3:1; Whitlock Dep. 46:5, 48:2.";
  // Both sentences quote, so their cites don't count, not even the several behind "left". The time
  // 3:15 is no cite.
  expect(countUnquotedTestimony(`${quoting} He called at 3:15 (see "Exhibit 4").`)).toBe(0);
  const telling = "The light was red (Ames Dep. 4:14-17; Trial Tr. at 12:3). He had looked down. *Id.* at 5:2.";
  // The three are Ames 4:14-17, Trial Tr. 12:3 and the "Id." at 5:2; the quoting sentences before
  // them still add nothing.
  expect(countUnquotedTestimony(`${quoting} ${telling}`)).toBe(3);
});

test("a workbook's cells are no quotations, and what they quote is", () => {
  // Marks around a cell only keep its commas together. Doubled marks within a cell are a real
  // quotation, the only one to remain once the cell marks are gone.
  const sheet = `2025-07-22,"Change order, $21,350.00",Contract p. 1
2026-01-20,"The owner wrote: ""I am not disputing the number.""","Letter, p. 1"`;
  const quotes = seekQuotes(withoutCellMarks(sheet)).result(true);
  expect(quotes.map(({ quote }) => quote)).toEqual(["I am not disputing the number"]);
});

test("a case that nobody could check is named once, with all its reporters", async () => {
  const text = `Temple v. Wean United, Inc., 50 Ohio St.2d 317, 327, 364 N.E.2d 267 (1977); see
    Dresher v. Burt, 75 Ohio St.3d 280, 662 N.E.2d 264 (1996).`;
  const verdicts = await verifyCitationsInText(text, { transport: silentTransport });
  const cites = toLegalCites(verdicts, { text, citations: readDraft(text).citations });
  // Parallel reporters are joined into one entry for each case, and the page 327 within the first
  // opinion and the years are left out.
  expect(cites.map(({ raw }) => raw)).toEqual([
    "Temple v. Wean United, Inc., 50 Ohio St.2d 317, 364 N.E.2d 267",
    "Dresher v. Burt, 75 Ohio St.3d 280, 662 N.E.2d 264",
  ]);
});
