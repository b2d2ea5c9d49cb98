/*
 * Checks how files are read and how verdicts are worded, on small inputs made in memory. Word
 * packages are zipped from hand-written XML and go through extractTextFromFile, so the choice of a
 * reader by signature or name is exercised along with the reading. For PDFs the pure helpers
 * joinPages and withoutNoteMarks are called directly, and no PDF is opened. The verdict tests
 * build rows from bare strings, add flags where needed, and compare the exact words that outcomeOf
 * returns.
 */
import { strToU8, zipSync } from "fflate";
import { expect, test } from "vitest";
import { extractTextFromFile, joinPages, withoutNoteMarks } from "./extract-text";
import { outcomeOf, type ShownVerdict, worstFirst } from "./verdict-words";

/**
 * Has just the two members that extractTextFromFile asks for. The slice copies the bytes into a
 * buffer of exactly their length, since a view may sit on a larger one.
 */
const file = (name: string, bytes: Uint8Array) => ({ name, arrayBuffer: async () => bytes.slice().buffer });
const paper = (body: string) => strToU8(`<w:document><w:body>${body}</w:body></w:document>`);
const paragraph = (...runs: string[]) =>
  `<w:p><w:pPr/>${runs.map((text) => `<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`).join("")}</w:p>`;

/**
 * Holds a word split over two runs, an XML entity, an empty paragraph, a tab and a hyphen that is
 * an element of its own. The last string closes and reopens w:t so that these elements stand
 * between texts of one run.
 */
const body = paper(
  paragraph("Smi", "th &amp; Co.") +
    paragraph() +
    paragraph("See</w:t><w:tab/><w:t>42 U.S.C. § 2000e</w:t><w:noBreakHyphen/><w:t>2"),
);
const footnotes = strToU8(`<w:footnotes><w:footnote>${paragraph("410 U.S. 113")}</w:footnote></w:footnotes>`);

test("a Word file is read with its notes, whether it is compressed or not", async () => {
  const parts = { "word/document.xml": body, "word/footnotes.xml": footnotes, "word/media/a.png": new Uint8Array(9) };
  const text = "Smith & Co.\nSee 42 U.S.C. § 2000e-2\n410 U.S. 113";
  expect(await extractTextFromFile(file("Brief.DOCX", zipSync(parts)))).toEqual({ ok: true, text });
  // Without an ending in the name, the zip signature alone leads to the Word reader. Level 0
  // stores the parts uncompressed.
  expect(await extractTextFromFile(file("brief", zipSync(parts, { level: 0 })))).toEqual({ ok: true, text });
});

test("a text that Word saved for Windows keeps its section signs", async () => {
  // Makes one byte of each character, so the section sign is a lone 0xa7, which is not valid
  // UTF-8.
  const bytes = Uint8Array.from("28 U.S.C. \u00a7 1331", (sign) => sign.charCodeAt(0));
  expect(await extractTextFromFile(file("brief.txt", bytes))).toEqual({ ok: true, text: "28 U.S.C. § 1331" });
});

/**
 * The entry's header and name take up the first 47 bytes, so the overwritten bytes 60 to 89 fall
 * in the compressed data.
 */
const damaged = zipSync({ "word/document.xml": body }).fill(7, 60, 90);
/**
 * Zeros shrink to a small archive, while the size declared for the part is 1 MiB over the limit.
 */
const bomb = zipSync({ "word/document.xml": new Uint8Array(21 * 1024 * 1024) });
// The first row has a .docx name, yet the signature decides. The second is a sound zip that lacks
// the document part.
test.each([
  ["old.docx", new Uint8Array([0xd0, 0xcf, 0x11, 0xe0, 0]), "legacy_doc"],
  ["sheet.docx", zipSync({ "xl/workbook.xml": body }), "unreadable"],
  ["damaged.docx", damaged, "unreadable"],
  ["bomb.docx", bomb, "unreadable"],
  ["short.docx", new Uint8Array(3), "unreadable"],
  ["blank.txt", strToU8(" \n"), "unreadable"],
  ["photo", new Uint8Array([0xff, 0xd8, 0xff]), "unsupported"],
])("%s is refused", async (name, bytes, reason) =>
  expect(await extractTextFromFile(file(name, bytes))).toEqual({ ok: false, reason }),
);

/**
 * The raw text repeats the verdict, so a test can tell by it which row it got back.
 */
const verdicts = (...all: string[]) => all.map((verdict) => ({ verdict, raw: verdict, kind: "case" }) as ShownVerdict);

test.each([
  [["not_found", "misquoted"], "1 citation not found", "2 citations checked — 0 verified, 1 not found, 1 misquoted."],
  [["misquoted"], "1 quote doesn't match the source text", "1 citation checked — 0 verified, 1 misquoted."],
  [["verified", "ambiguous"], "No fabricated citations detected", "2 citations checked — 1 verified, 1 ambiguous."],
  [["unverifiable"], "No citation could be verified", "1 citation checked — 0 verified, 1 couldn't be verified."],
])("%j", (given, headline, summary) => expect(outcomeOf(verdicts(...given))).toMatchObject({ headline, summary }));

test("a case that exists does not vouch for the words quoted from it", () => {
  const [quoted, plain] = verdicts("verified", "verified");
  const all = [plain, { ...quoted, quoteUnchecked: true }] as ShownVerdict[];
  expect(outcomeOf(all)).toEqual({
    headline: "Quotations from 1 case were not compared with the opinion",
    summary: "2 citations checked — 1 verified, 1 with quoted words that were not compared.",
    tone: "open",
  });
});

test("a case that exists does not vouch for its page", () => {
  const [paged, plain] = verdicts("verified", "verified");
  // The tone stays good because both rows count as found, 1 verified and 1 unpaged out of 2.
  expect(outcomeOf([plain, { ...paged, pageUnchecked: true }] as ShownVerdict[])).toEqual({
    headline: "No fabricated citations detected; pages not checked",
    summary: "2 citations checked — 1 verified, 1 verified but for the page cited.",
    tone: "good",
  });
});

test("a real volume and page under another name are no sign that nothing was fabricated", () => {
  const [plain, other] = verdicts("verified", "ambiguous");
  const all = [plain, { ...other, caseNameMismatch: true }] as ShownVerdict[];
  expect(outcomeOf(all)).toMatchObject({ headline: "1 citation may belong to another case", tone: "open" });
});

test("a citation that may be wrong comes before a quotation that was not compared", () => {
  const [wrongYear, quoted] = verdicts("ambiguous", "verified");
  // The ambiguous row carries no detail, so it is the uncompared quotation that brings up the
  // headline about a wrong citation.
  const all = [wrongYear, { ...quoted, quoteUnchecked: true }] as ShownVerdict[];
  expect(outcomeOf(all).headline).toBe("1 citation may be wrong");
});

test("a headline tells of what is doubted, and of what nobody could check", () => {
  const [plain, doubted, unchecked] = verdicts("verified", "ambiguous", "unverifiable");
  const wrongYear = { ...doubted, detail: "It was decided in 1982, not 1984." };
  expect(outcomeOf([plain, wrongYear] as ShownVerdict[]).headline).toBe("1 citation may be wrong");
  expect(outcomeOf([plain, unchecked, unchecked] as ShownVerdict[]).headline).toBe(
    "No fabricated citations detected; 2 of 3 could not be checked",
  );
});

test("the worst stands first, and what is new counts as not verified", () => {
  // "new" is no known verdict and ranks with "unverifiable". The sort is stable, so it stays ahead
  // of that one as in the input.
  const order = worstFirst(verdicts("verified", "new", "unverifiable", "not_found")).map(({ raw }) => raw);
  expect(order).toEqual(["not_found", "new", "unverifiable", "verified"]);
});

test("a sentence goes on overleaf, without what is printed around the pages of a PDF", () => {
  // The last line of each page is its number and has to go. The first two page breaks fall inside
  // a sentence and become a space; the third follows a full stop and stays a paragraph break.
  const pages = ["See Lujan, 504\nU.S. 555, and 28 U.S.C. §\n1", "1331. See Doe v.\n2", "Roe.\n3", "It fails.\n4"];
  expect(joinPages(pages)).toBe("See Lujan, 504\nU.S. 555, and 28 U.S.C. § 1331. See Doe v. Roe.\n\nIt fails.");
});

test("the raised number of a note in a PDF is no part of a section's number, a number on the line is", () => {
  const item = (str: string, size: number, y: number) => ({ str, transform: [size, 0, 0, size, 72, y], width: 9 });
  // The "1" has size 7 beside 12, under the limit of 9.6, and stands 4 higher, over the limit of
  // 1.2. The "5" shares size and baseline with its neighbour and stays.
  const items = [item("42 U.S.C. § 1983", 12, 700), item("1", 7, 704), item(" and § 198", 12, 700), item("5", 12, 700)];
  expect(withoutNoteMarks(items).map((each) => "str" in each && each.str)).toEqual([
    "42 U.S.C. § 1983",
    " ",
    " and § 198",
    "5",
  ]);
});
