/*
 * Feeds short papers through `findMissedRequirements` and compares the ids of the findings, so
 * both the rows and the order they come out in are pinned. The helpers fill in a neutral context
 * with no live records, no font and no files in the matter, and each test adds what it is about.
 * Courts are tested by caption, by citation and by live record. The last tests turn to the choice
 * of cited sources, which works on a small record built for the purpose.
 */
import { expect, test } from "vitest";
import { presetCourtFormat } from "../../../../shared/legal/court-rules/presets";
import { courtRecord } from "../../../../shared/legal/court-rules/testing";
import { readCitedSources, selectCitedSources } from "../record/cited-sources";
import { recordOf } from "../testing";
import type { RequirementContext } from "../types";
import { findMissedRequirements } from "./missed-requirements";
import { classifyDeliverable } from "./paper-kind";

/**
 * The third argument of `findMissedRequirements` is replaced by a fixed list, so that no test has
 * to read a matter from disk; the empty `root` is not used.
 */
const check = (text: string, context: Partial<RequirementContext> = {}, sources: string[] = []) =>
  findMissedRequirements(text, { fileName: "paper.docx", root: "", courtFormats: [], ...context }, () => sources);
const idsOf = async (text: string, context?: Partial<RequirementContext>, sources?: string[]) =>
  (await check(text, context, sources)).map(({ id }) => id);

// The file name and the first 4000 characters decide. "memo.docx" from Ann stays an analysis
// although it mentions a memorandum in opposition, since a memo's head outweighs that. In the last
// case 4000 letters push the words of privilege just past the part that is read.
test.each([
  ["Deviation Report.docx", "", "deviation-memo"],
  ["a.docx", "Redline Analysis", "deviation-memo"],
  ["client-memo.docx", "", "analysis-memo"],
  ["a.docx", "PRIVILEGED AND CONFIDENTIAL", "analysis-memo"],
  ["memo.docx", "From: Ann\nThey filed a memorandum in opposition.", "analysis-memo"],
  ["Memorandum of Law.docx", "IN THE CIRCUIT COURT\nCase No. 24-1", "any"],
  ["Memorandum of Lease.docx", "This Memorandum is made in March 2025 between A and B.", "any"],
  ["Offer.docx", "PRIVILEGED AND CONFIDENTIAL\nDear Ms. Lee:\nWe offer less.", "any"],
  ["a.docx", `${"x".repeat(4000)}privileged and confidential`, "any"],
])("%s is classified", (name, text, docType) => expect(classifyDeliverable(name, text)).toBe(docType));

test("memos have to say what their readers need", async () => {
  const fileName = "deviation report.docx";
  // These three rows have no condition. The term-sheet row is silent because the matter holds no
  // files, the others because the text has none of their triggers.
  expect(await idsOf("Nothing.", { fileName })).toEqual([
    "deviation-schema-columns",
    "deviation-category-axis",
    "per-item-action",
  ]);
  // Meets the three unconditional rows with "Favors", "Economic" and "Reject", and at the same
  // time sets off each row that has a condition.
  const memo =
    "Favors the buyer. Economic. Reject. The carve-outs were removed. Consent threshold. Please verify consistency.";
  expect(await idsOf(memo, { fileName }, ["deal/term-sheet.pdf"])).toEqual([
    "no-verification-punts",
    "term-sheet-baseline",
    "removed-carveout-exposure",
    "threshold-scenario-analysis",
    "bilateral-party-impact",
  ]);
  // Numbered issues without a rating are reported; the single question below lists nothing and
  // passes.
  const issues = "We see these issues:\nIssue 1: the term.\nIssue 2: the rent.";
  expect(await idsOf(issues, { fileName: "memo.docx" })).toEqual(["severity-vocabulary"]);
  const answer = "QUESTION\nMay the tenant renew? The issue is notice.\nBRIEF ANSWER\nWe think so.";
  expect(await idsOf(answer, { fileName: "memo.docx" })).toEqual([]);
});

/**
 * The title follows the court's name, as the search starts there, and "Text." follows the title,
 * because a last line is not taken for one. `end` is where the certificate may stand.
 */
const flmd = (title: string, end = "") =>
  `UNITED STATES DISTRICT COURT\nMIDDLE DISTRICT OF FLORIDA\nTAMPA DIVISION\nDoe v. Roe\n${title}\nText.\n${end}`;
const RULE = "flmd-3.01g-certificate";

// A certificate of service after the title doesn't hide the motion. "RESPONSE" before the word
// "motion" does, and after "NOTICE" the later line that speaks of a motion is no longer looked at.
test.each([
  ["PLAINTIFF'S MOTION TO COMPEL DISCOVERY", "Certificate of Service", [RULE]],
  ["MOTION TO COMPEL", "Local Rule 3.01(g) Certificate", []],
  ["MOTION TO COMPEL", "Local Rule 3.01(g) Certification", []],
  ["MOTION FOR SUMMARY JUDGMENT", "", []],
  ["ORDER ON MOTION TO COMPEL", "", []],
  ["RESPONSE TO THE MOTION TO COMPEL", "", []],
  ["NOTICE OF HEARING\nThe motion is set for May.", "", []],
])("in the Middle District, %s with %j lacks %j", async (title, end, missed) => {
  expect(await idsOf(flmd(title, end))).toEqual(missed);
});

/**
 * One point below the 14 that both the Eleventh Circuit and the Middle District ask of this face.
 */
const TIMES_13 = { name: "Times New Roman", sizePt: 13 };

test("a court's typography binds the papers of that court alone", async () => {
  const brief = "IN THE UNITED STATES COURT OF APPEALS\nFOR THE ELEVENTH CIRCUIT\nAPPELLANT'S BRIEF";
  const [font] = await check(brief, { docxFont: TIMES_13 });
  expect(font).toMatchObject({
    id: "fed-appellate-11th-font",
    severity: "high",
    label:
      "body font: Fed. R. App. P. 32(a)(5)(A) and 11th Cir. R. 32: proportionally spaced, 14-point or larger — this file is Times New Roman 13",
  });
  // Empty details mean a file whose font couldn't be read, which is a finding; no details at all,
  // as in the next check, are none.
  expect((await check(brief, { docxFont: {} }))[0]?.label).toMatch(/— this file's font couldn't be read$/);
  expect(await check(brief)).toEqual([]);

  // Cites the appellate rules, but its caption names the Southern District, and the caption wins:
  // Arial at 12 points passes, where the Eleventh Circuit would ask for 14.
  const southern = "UNITED STATES DISTRICT COURT\nSOUTHERN DISTRICT OF FLORIDA\nSee Fed. R. App. P. 32.";
  expect(await idsOf(southern, { docxFont: { name: "Arial", sizePt: 11 } })).toEqual(["fed-district-flsd-font"]);
  expect(await idsOf(southern, { docxFont: { name: "Arial", sizePt: 12 } })).toEqual([]);

  // Names two courts early on and is still held to neither, because it is a memo.
  const memo = "From: Matter file\nThe Eleventh Circuit hears appeals from the M.D. Fla.";
  expect(await idsOf(memo, { docxFont: TIMES_13 })).toEqual([]);

  // After 2400 letters the citation begins at 2407, before the limit of 2500; after 3000 it lies
  // beyond it.
  const late = (chars: number) => `${"x".repeat(chars)} under m.d. fla. rules`;
  expect(await idsOf(late(2400), { docxFont: TIMES_13 })).toEqual(["fed-district-flmd-font"]);
  expect(await idsOf(late(3000), { docxFont: TIMES_13 })).toEqual([]);
});

// No font is passed in, so whatever is found comes from the words of the paper. "courier" has no
// word of type near it, and "2012 points" holds "12 point" just as part of a longer number.
test.each([
  ["This brief is set in 12 point type.", true],
  ["This brief is set in Arial 16-point font.", true],
  ["This brief is set in Arial 14-point font.", false],
  ["This brief is set in the font Calibri.", true],
  ["Served by courier on the secretarial staff.", false],
  ["It weighs 112 pounds, at 2012 points.", false],
])("of an appellate brief %j names a forbidden type: %j", async (text, isForbidden) => {
  const ids = await idsOf(`Initial Brief under Rule 9.210\n${text}`);
  expect(ids).toEqual(isForbidden ? ["fl-appellate-certificate-font"] : []);
});

test("a Florida appellate brief has 14 points, no more and no less", async () => {
  const brief = "Initial Brief\nSupreme Court of Florida";
  // 13 is below the minimum for Arial and 16 above the rule's maximum.
  const sizes = [13, 14, 16].map((sizePt) => idsOf(brief, { docxFont: { name: "Arial", sizePt } }));
  expect(await Promise.all(sizes)).toEqual([["fl-appellate-font"], [], ["fl-appellate-font"]]);
  // Keeps the preset that the message tells the writer to use in step with the size demanded here.
  expect(presetCourtFormat("fl-dca")).toMatchObject({ minSizePt: 14, maxSizePt: 14 });
});

test("a court's live record takes the place of what is built in, and one rule is told once", async () => {
  // Differs from the built-in rule in face and size, so Arial at 14 points passes without a record
  // and fails with one.
  const live = { typeface: { allowed: ["Georgia"] }, minSizePt: 15 };
  const dca = courtRecord({ id: "fl-dca", court: "Florida District Courts of Appeal", ...live });
  const supreme = courtRecord({ id: "fl-supreme", court: "Supreme Court of Florida", ...live });
  const brief = "Initial Brief\nSupreme Court of Florida";
  const docxFont = { name: "Arial", sizePt: 14 };
  expect(await idsOf(brief, { docxFont })).toEqual([]);
  // The brief is the Supreme Court's and the record that of the district courts: they share a
  // built-in entry, which the record replaces for both.
  expect(await idsOf(brief, { docxFont, courtFormats: [dca] })).toEqual(["fl-appellate-font"]);
  // The second record makes rows of its own, but with an equal rule and so an equal signature; the
  // finding that stays has the built-in id.
  expect(await idsOf(brief, { docxFont, courtFormats: [dca, supreme] })).toEqual(["fl-appellate-font"]);
  // A record without a typography rule silences the built-in one, which Times New Roman at 13
  // points would have failed.
  const silent = { ...dca, coverage: "no-statewide-typography-rule" };
  expect(await idsOf(brief, { docxFont: TIMES_13, courtFormats: [silent] })).toEqual([]);
});

test("testimony is cited by its witness, letters by their day, and the lease by its words", async () => {
  // Two files are there to be left out: the wages file has the witness's name but is no
  // deposition, and the reminder is of March 31, which must not pass for March 3. In "0012.pdf"
  // the quoted words run over a line break.
  const root = recordOf({
    "sources/Deposition of Curtis Dale.pdf": "A. I told Ray.",
    "sources/Curtis Dale, wages.pdf": "March 2026",
    "sources/Landlord.pdf": "[p.1]\nMarch 3, 2026\nDear Ms. Reyes:",
    "sources/2026-03-09 reply.pdf": "No.",
    "sources/Reminder.pdf": "March 31, 2026",
    "sources/0012.pdf": "10.1 Electronic mail is not\nnotice under this Lease.",
  });
  const texts = [
    "He told Ray. Dale Dep. 42:2. Nobody answered the letter of March 3, 2026 before March 9, 2026. “Electronic mail is not notice.”",
  ];
  const { cited } = await readCitedSources(root, texts, { charsPerText: 100, charsOfNames: 1000 });
  // Sorted, since this test is about which files are chosen and not their order.
  expect(cited.map(({ name }) => name).sort()).toEqual([
    "0012.pdf",
    "2026-03-09 reply.pdf",
    "Deposition of Curtis Dale.pdf",
    "Landlord.pdf",
  ]);
});

test("what a paper was written from comes before what it only names", async () => {
  const root = recordOf({
    "sources/Answer.pdf": "No.",
    "sources/Rent roll.xlsx": "May 800",
    "sources/Deed.pdf": "Lot 4",
  });
  // "Gone.pdf" is not in the record and has to drop out without an error.
  const caps = { charsPerText: 100, charsOfNames: 1000, first: ["sources/Rent roll.xlsx", "sources/Gone.pdf"] };
  // `charsOfWhole` is put in just when it is given, so the first call runs without that option.
  const cited = async (charsOfWhole?: number) => {
    const found = await readCitedSources(root, ["See Answer.pdf."], { ...caps, ...(charsOfWhole && { charsOfWhole }) });
    return found.cited.map(({ name }) => name);
  };
  // The rent roll comes first although the text never names it, because it is listed under
  // `first`.
  expect(await cited()).toEqual(["Rent roll.xlsx", "Answer.pdf"]);
  expect(await cited(20)).toEqual(["Rent roll.xlsx", "Answer.pdf"]);
  // "The deed" names no file, and a small matter is shown whole.
  expect(await cited(200)).toEqual(["Rent roll.xlsx", "Answer.pdf", "Deed.pdf"]);
});

test("sources are cited by their names, with or without the ending", () => {
  const texts = ["As the Lease Agreement says", "see a.pdf"];
  // The lease is found by its name without the ending; the deed, which neither text mentions,
  // stays out.
  expect(selectCitedSources(texts, ["a.pdf", "Lease Agreement.pdf", "Deed.pdf"])).toEqual(["Lease Agreement.pdf"]);
});
