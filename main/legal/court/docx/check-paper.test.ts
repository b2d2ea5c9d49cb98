import { expect, test } from "vitest";
import type { CourtFormatRecord, LengthLimit } from "../../../../shared/legal/court-rules/record";
import { courtRecord } from "../../../../shared/legal/court-rules/testing";
import { W } from "../../word/testing";
import { verifyCourtDocx } from "./check-paper";
import { courtPaper, PAGE, paragraph, run } from "./testing";

const font = (face: string) => `<w:rFonts w:ascii="${face}"/>`;
const size = (halfPoints: number) => `<w:sz w:val="${halfPoints}"/>`;
const style = (id: string) => `<w:pStyle w:val="${id}"/>`;
const words = (count: number) => "word ".repeat(count);

function findings(file: Buffer, rules: Partial<CourtFormatRecord> = {}, title = "Motion to Dismiss"): string[] {
  const record = courtRecord(rules);
  const { failures } = verifyCourtDocx(file, record, record.render, { title });
  return failures.map(
    ({ requirement, message, unverifiable }) => `${requirement}${unverifiable ? "?" : ""}: ${message}`,
  );
}

test("a paper that keeps the rules has no findings", () => expect(findings(courtPaper(paragraph("Text")))).toEqual([]));

test("an unreadable file says only that", () => {
  const message = ["other: The exported file couldn't be read back to check it."];
  expect(findings(courtPaper("", { "word/styles.xml": undefined }))).toEqual(message);
  expect(findings(courtPaper("<w:p><w:r></w:p>"))).toEqual(message);
  expect(findings(Buffer.from("no file"))).toEqual(message);
});

const LIST = { typeface: { allowed: ["Times New Roman", "Century Schoolbook"] } };
const THEME = {
  "word/theme/theme1.xml": '<a:theme><a:majorFont><a:latin typeface="Cambria"/></a:majorFont></a:theme>',
};

test.each<[string, string, Partial<CourtFormatRecord>, string[]]>([
  [
    "another face, twice",
    paragraph(run("a", font("Arial")) + run("b", font("Arial"))),
    LIST,
    [
      "typeface: Some text is set in Arial; the whole document must be Times New Roman (Trial R. 1).",
      "typeface: Arial isn't allowed — Trial R. 1 permits only Times New Roman or Century Schoolbook.",
    ],
  ],
  ["blanks in another face", paragraph(run(" ", font("Arial")) + run("a")), LIST, []],
  [
    "a theme's face over the style's",
    paragraph(run("a", '<w:rFonts w:asciiTheme="majorHAnsi" w:ascii="Times New Roman"/>')),
    { typeface: { allowed: "any-serif", prohibited: ["Cambria"] } },
    [
      "typeface: Some text is set in Cambria; the whole document must be Times New Roman (Trial R. 1).",
      "typeface: Cambria is prohibited by Trial R. 1.",
    ],
  ],
  [
    "a slot that the theme lacks",
    paragraph(run("a", '<w:rFonts w:asciiTheme="minorHAnsi"/>')),
    {},
    ["typeface: Some text has no font Word can resolve — it would fall back to whatever the reader's machine uses."],
  ],
  [
    "a small character style",
    paragraph(run("a", '<w:rStyle w:val="Small"/>')),
    {},
    [
      "size: Some text is 8-point; Trial R. 1 requires at least 12-point.",
      "size: Body text must be 12-point throughout; some is 8-point.",
    ],
  ],
  ["a large heading", paragraph(run("A", size(32)), style("Heading1")), { maxSizePt: 14 }, []],
  [
    "a small heading in a style based on one",
    paragraph(run("A", size(20)), style("Deep")),
    { minSizePt: 10 },
    ["size: Headings must be at least as large as the text (12-point); one is 10-point."],
  ],
  [
    "a tracked change of the size",
    paragraph(run("a", `<w:rPrChange w:id="1"><w:rPr>${size(60)}</w:rPr></w:rPrChange>`)),
    {},
    [],
  ],
  [
    "a typewriter's face where any is taken",
    paragraph(run("a", font("Courier New"))),
    {},
    ["typeface: Some text is set in Courier New; the whole document must be Times New Roman (Trial R. 1)."],
  ],
])("text with %s", (_, body, rules, expected) => expect(findings(courtPaper(body, THEME), rules)).toEqual(expected));

test("notes have a size of their own", () => {
  const note = (halfPoints: number) => ({
    "word/footnotes.xml": `<w:footnotes ${W}><w:footnote w:type="separator" w:id="-1">${paragraph(run("-", size(2)))}</w:footnote><w:footnote w:id="1">${paragraph(run("a", size(halfPoints)))}</w:footnote></w:footnotes>`,
  });
  expect(findings(courtPaper("", note(20)), { footnoteMinSizePt: 10 })).toEqual([]);
  expect(findings(courtPaper("", note(19)), { footnoteMinSizePt: 10 })).toEqual([
    "footnoteSize: Some text is 9.5-point; Trial R. 1 requires at least 10-point.",
  ]);
});

test("the words of the notes count, unless the rule leaves them out", () => {
  const limit = { document: "motion", basis: "words", pages: null, words: 5, lines: null, quote: "Trial R. 2" };
  const paper = courtPaper(paragraph(`${run("Four words stand here.")}<w:r><w:footnoteReference w:id="1"/></w:r>`), {
    "word/footnotes.xml": `<w:footnotes ${W}><w:footnote w:id="1">${paragraph("And two.")}</w:footnote><w:footnote w:id="2">${paragraph("Nobody refers to this.")}</w:footnote></w:footnotes>`,
  });
  expect(findings(paper, { limits: [limit] })).toEqual([
    "length: This motion has 6 words; the limit is 5 (Trial R. 2).",
  ]);
  expect(findings(paper, { limits: [{ ...limit, excludes: "caption and footnotes" }] })).toEqual([]);
});

const briefs = { documents: ["briefs"], body: 1.5, max: 1.5 };
const others = { documents: ["papers other than briefs"], body: 2, max: 2 };
const byPaper = { lineSpacingMin: { body: 2, exceptions: [], papers: [briefs, others] } };
const spaced = (line: number, rule = "auto") => `<w:spacing w:line="${line}" w:lineRule="${rule}"/>`;
const quotes = { lineSpacing: "double (quoted material of fifty words or more may be single-spaced)" };

test.each<[string, string, Partial<CourtFormatRecord>, string, string[]]>([
  [
    "close lines",
    paragraph("a", spaced(259)),
    {},
    "Motion",
    ["spacing: Text must be double-spaced (Trial R. 1); some is 1.0791666666666666."],
  ],
  ["the lines of pleading paper", paragraph("a", spaced(480, "exact")), {}, "Motion", []],
  [
    "a fixed height",
    paragraph("a", spaced(400, "exact")),
    {},
    "Motion",
    ['spacing: A paragraph uses fixed line spacing ("exact"), which can\'t be confirmed as double-spaced.'],
  ],
  ["a long quotation", paragraph(words(55), style("Quote")), quotes, "Motion", []],
  [
    "a short quotation",
    paragraph(words(45), style("Quote")),
    quotes,
    "Motion",
    ["spacing: Text must be double-spaced (Trial R. 1); some is 1."],
  ],
  [
    "a paper that may be one or the other",
    paragraph("a", spaced(360)),
    byPaper,
    "Exhibit List",
    [
      'spacing?: This court sets different line spacing for different papers, and "Exhibit List" doesn\'t say clearly enough which one it is. Confirm this paper may be spaced at 1.5 lines (Trial R. 1).',
    ],
  ],
  [
    "a paper that can be neither",
    paragraph("a", spaced(240)),
    byPaper,
    "Exhibit List",
    [
      "spacing: Text is spaced 1, which none of this court's spacing rules allows (double-spaced or spaced at 1.5 lines or double-spaced).",
    ],
  ],
  ["a rule in points", paragraph("a", spaced(240)), { lineSpacing: "24 points" }, "Motion", []],
])("%s", (_, body, rules, title, expected) => expect(findings(courtPaper(body), rules, title)).toEqual(expected));

const BAND = paragraph("<w:r/>", `${style("CourtFirstPageSpace")}<w:spacing w:line="1440" w:lineRule="exact"/>`);
const top = (twips: string) => PAGE.replace('w:top="1440"', twips);

test.each<[string, string, Partial<CourtFormatRecord>, string[]]>([
  ["no page set-up", "<w:sectPr/>", {}, ["paper: The file states no page setup."]],
  [
    "another paper",
    PAGE.replace("12240", "11906"),
    { paperSize: "Letter" },
    ["paper: The page isn't Letter size (Trial R. 1)."],
  ],
  ["a narrow margin", top('w:top="1080"'), {}, ['margins: The top margin is 0.75"; Trial R. 1 requires at least 1".']],
  ["a margin off by a hair", top('w:top="1438"'), {}, []],
  ["a margin left open", top(""), {}, ['margins: The top margin is unset; Trial R. 1 requires at least 1".']],
  [
    "a high first page",
    PAGE,
    { margins: { all: 1, firstPageTop: 2 } },
    ['margins: The first page\'s text starts 1.00" from the top; Trial R. 1 requires at least 2" on the first page.'],
  ],
  ["a first page that starts lower", BAND + PAGE, { margins: { all: 1, firstPageTop: 2 } }, []],
])("pages with %s", (_, body, rules, expected) => expect(findings(courtPaper(body), rules)).toEqual(expected));

test("a number has to stand in a footer, and be a page's", () => {
  const field = (instruction: string) => `<w:ftr ${W}><w:p><w:fldSimple w:instr="${instruction}"/></w:p></w:ftr>`;
  const missing = ["pagination: Pages must be numbered consecutively."];
  expect(
    findings(courtPaper("", { "word/footer1.xml": field("PAGEREF _Toc1"), "word/header1.xml": field("PAGE") })),
  ).toEqual(missing);
  expect(findings(courtPaper("", { "word/footer1.xml": field("PAGE \\* Arabic") }))).toEqual([]);
});

const limit = (fields: Partial<LengthLimit>) => ({
  limits: [{ document: "motion", basis: "words", pages: null, words: null, lines: null, ...fields }],
});
const TO_CONFIRM = " (Which limit applies to this paper couldn't be told from its title — confirm it.)";

test.each<[string, Partial<LengthLimit>, string, string[]]>([
  ["within it", { words: 1500 }, "Motion", []],
  [
    "over it",
    { words: 1000, quote: "R. 2" },
    "Motion",
    ["length: This motion has 1,200 words; the limit is 1,000 (R. 2)."],
  ],
  [
    "over one that may not apply",
    { words: 1000, document: "motion to seal" },
    "Motion",
    [`length?: This motion to seal has 1,200 words; the limit is 1,000 (Trial R. 1).${TO_CONFIRM}`],
  ],
  [
    "in lines",
    { basis: "lines", lines: 9 },
    "Motion",
    [`length?: This motion's length rule ("lines") can't be checked mechanically.`],
  ],
  ["in pages", { basis: "pages", pages: 20 }, "Motion", []],
])("a paper of 1,200 words under a limit, %s", (_, fields, title, expected) => {
  expect(findings(courtPaper(paragraph(words(1200))), limit(fields), title)).toEqual(expected);
});

test("page limits wait for the pages to be counted, the shortest first", () => {
  const { limits } = limit({ basis: "pages-or-words", pages: 30, words: 1000 });
  const record = courtRecord({ limits: [...limits, ...limit({ basis: "pages", pages: 20 }).limits] });
  const report = verifyCourtDocx(courtPaper(paragraph(words(1200))), record, record.render, { title: "Motion" });
  expect(report.failures).toEqual([]);
  expect(report.deferredPageLimits.map(({ pages }) => pages)).toEqual([20, 30]);
});

test("what the rule leaves out is not counted", () => {
  const heading = (text: string) => paragraph(text, style("Heading1"));
  const body = [
    paragraph("IN THE COURT"),
    heading("Table of Authorities"),
    paragraph("Cases"),
    heading("ARGUMENT"),
    paragraph("One two three."),
    paragraph("Respectfully submitted,"),
    paragraph("Counsel"),
    heading("Certificate of Service"),
    paragraph("Served."),
  ].join("");
  const disclosed = heading("Corporate Disclosure Statement") + paragraph("None.");
  for (const [paper, excludes] of [
    [body, "caption, signature block, certificates, and tables"],
    [disclosed + body, "cover page; disclosure statement; table of citations; certificate of counsel; signature block"],
    [
      body.replace("ARGUMENT", "The addendum fails").replace("One two three.", "Clearly."),
      "caption, signature block, certificates, tables, and any addendum",
    ],
  ] as const)
    expect(findings(courtPaper(paper), limit({ words: 1, excludes }))).toEqual([
      "length: This motion has 4 words; the limit is 1 (Trial R. 1).",
    ]);
});

const certificate = { required: true, rule: { key: "c", display: "Trial R. 9" }, contents: "" };

test("a certificate of compliance has to tell the truth", () => {
  const rules = { certificateOfCompliance: certificate, ...limit({ words: 6000 }) };
  const text = paragraph(words(5000));
  expect(findings(courtPaper(text), rules)).toEqual(["certificate: Trial R. 9 requires a certificate of compliance."]);
  const stated = ["Certificate of Compliance", "Set in Century Schoolbook, 14 point, with 4,950 words."].map((line) =>
    paragraph(line),
  );
  expect(findings(courtPaper(text + stated.join("")), rules)).toEqual([
    "certificate: The certificate says Century Schoolbook 14-point, but the document is Times New Roman 12-point.",
    "certificate: The certificate states 4,950 words; the document has 5,012.",
  ]);
  const unknown = { certificateOfCompliance: certificate, ...limit({ words: null }) };
  const contents = paragraph("Certificate of Compliance 12");
  expect(findings(courtPaper(contents + text + stated.join("")), unknown)).toContain(
    "certificate: The certificate states 4,950 words; the document has 5,016.",
  );
});

test("a signature block states the limit and the count", () => {
  const rules = {
    certificateOfCompliance: { ...certificate, form: "signature-block" as const },
    ...limit({ words: 100 }),
  };
  expect(findings(courtPaper(paragraph("a")), rules)).toEqual([
    "certificate: Trial R. 9 requires the signature block to state the word limit and the number of words in the filing.",
  ]);
  const statement = paragraph("Word limit: 90. Words in this motion: 7.");
  expect(findings(courtPaper(statement), rules)).toEqual([
    "certificate: The signature block states a 90-word limit; this motion's limit is 100.",
    "certificate: The signature block states 7 words; the filing has 8.",
  ]);
});
