/*
 * Runs the gate on small papers built in memory, and the recognizer of captions on plain lists of
 * lines. The gate's tests share one filing and override only the fields that a case is about, so a
 * change to the shared values reaches nearly all of them. Certain failures are expected in
 * violation and defect, doubtful ones in hits, and page limits that must wait in pendingPageLimit.
 * The last tests feed in broken or huge papers, where finishing in time matters as much as the
 * result.
 */
import { expect, test } from "vitest";
import { courtRecord } from "../../../../shared/legal/court-rules/testing";
import { W } from "../../word/testing";
import { courtFormatGate, readsAsCourtFiling } from "./court-format-gate";
import { courtPaper, paragraph, run } from "./testing";

/**
 * The space at the end adds no word, as words are counted as runs of visible characters.
 */
const words = (count: number) => "word ".repeat(count);
const limit = { document: "motion (excluding exhibits)", basis: "words", pages: null, words: 5000, lines: null };
const record = courtRecord({ limits: [limit] });
const filing = { title: "Motion to Dismiss", isFiling: true, record, preferredFaces: [] };

// A paper that is no filing passes even with a record at hand, because the gate asks that first.
// Without a record there is a hit but no checkedAgainst, as nothing was checked.
test("only filings are checked, and only against their own court", () => {
  const file = courtPaper(paragraph("a"));
  expect(courtFormatGate(file, { ...filing, isFiling: false })).toEqual({ hits: [] });
  expect(courtFormatGate(file, { ...filing, record: undefined })).toEqual({
    hits: [
      {
        pattern: "court_format_unverified",
        match: expect.stringContaining("holds no format rules for its court"),
        unit: 0,
        unitKind: "paragraph",
        snippet: expect.stringContaining("holds no format rules for its court"),
      },
    ],
  });
  expect(courtFormatGate(file, filing)).toEqual({ hits: [], checkedAgainst: "Trial R. 1" });
});

test("violations are parted into what a repair mends and what it leaves", () => {
  // The space after "a" keeps it apart from the next run: 1 + 6,000 makes 6,001 words against a
  // limit of 5,000. Without it the two would join into "aword" and the count would be 6,000.
  const file = courtPaper(paragraph(run("a ", '<w:rFonts w:ascii="Arial"/>') + run(words(6000))));
  const { defect, violation } = courtFormatGate(file, filing);
  // Relies on the report naming the typeface before the length.
  const [face, length] = violation?.violations.map(({ message }) => message) ?? [];
  expect(violation).toMatchObject({ courtId: "xx-trial", fixable: [face], remaining: [length] });
  expect(defect).toBe(`It breaks Trial R. 1: ${face} ${length}`);
  expect(length).toContain("6,001 words");
});

test("a face that the court allows and the paper asked for is kept", () => {
  // The footer has a page field but no run, so no text in it is measured for its face or size.
  const footer = `<w:ftr ${W}><w:p><w:fldSimple w:instr="PAGE"/></w:p></w:ftr>`;
  // Word gives sizes in half-points: 26 here is the 13 points wished for below.
  const text = paragraph(run("a", '<w:rFonts w:ascii="Georgia"/><w:sz w:val="26"/>'));
  const file = courtPaper(text, { "word/footer1.xml": footer });
  // A gap in the list of faces must not hide the one after it.
  const wishes = { preferredFaces: [undefined, "Georgia"], preferredSizePt: 13 };
  expect(courtFormatGate(file, { ...filing, ...wishes }).violation).toBeUndefined();
});

test("what has to wait or to be looked at is told apart", () => {
  // 6,000 words are over the limit of 5,000, yet 20 pages would also do, so the verdict waits for
  // the page count. The label loses its bracketed part, and the limit's own cite goes before the
  // name of the court's rules.
  const pages = { ...limit, basis: "pages-or-words", pages: 20, cite: "Trial R. 7" };
  const file = courtPaper(paragraph(words(6000)));
  expect(courtFormatGate(file, { ...filing, record: courtRecord({ limits: [pages] }) })).toEqual({
    hits: [],
    checkedAgainst: "Trial R. 1",
    pendingPageLimit: { pages: 20, label: "motion", rule: "Trial R. 7" },
  });
  const lines = courtRecord({ limits: [{ ...limit, basis: "lines" }] });
  const { hits, defect } = courtFormatGate(file, { ...filing, record: lines });
  expect(defect).toBeUndefined();
  // The gate adds the last sentence itself and then cuts at 200 characters, so matching up to the
  // end also shows that the message fits.
  expect(hits[0]?.snippet).toMatch(/can't be checked mechanically\. Check it before filing \(Trial R\. 1\)\.$/);
});

// A line with IN THE and COURT counts only if all of it is in capitals, so the small letters of
// "11th" rule it out. COURTHOUSE and "Nos." fail because COURT and NO must end as whole words.
// "Case No." may be in any case.
test.each([
  ["IN THE CIRCUIT COURT OF THE SEVENTEENTH JUDICIAL CIRCUIT IN AND FOR BROWARD COUNTY, FLORIDA", true],
  ["  Case No. 1:24-cv-01234", true],
  ["CASE NUMBER: 2024-DR-000123", true],
  ["UNITED STATES COURT OF APPEALS FOR THE ELEVENTH CIRCUIT", true],
  ["United States Court of Appeals for the Eleventh Circuit", false],
  ["In the Circuit Court of Broward County", false],
  ["IN THE MATTER OF THE ESTATE OF JANE DOE", false],
  ["IN THE CIRCUIT COURT OF THE 11th JUDICIAL CIRCUIT", false],
  ["IN THE COURTHOUSE", false],
  ["Case Nos. 24-1 and 24-2", false],
])("%j begins a filing: %s", (line, isFiling) => {
  // After 24 empty units the line is the 25th, the last one looked at; after 25 it is out of
  // reach.
  expect(readsAsCourtFiling([...Array(24).fill(""), line])).toBe(isFiling);
  expect(readsAsCourtFiling([...Array(25).fill(""), line])).toBe(false);
});

test("a letter and a memorandum about a case are no filings", () => {
  for (const line of ["Dear Mr. Reyes:", "**From:** Matter file"]) {
    expect(readsAsCourtFiling(["Case No. 1:24-cv-01234", line])).toBe(false);
  }
  // The capitals of IN THE and COURT settle it before the look for a letter or memo, which only
  // the other captions go through.
  expect(readsAsCourtFiling(["IN THE SUPERIOR COURT", "To: All counsel", "From: Plaintiff"])).toBe(true);
});

const UNREADABLE = "The exported file couldn't be read back to check it.";

// Papers are made by functions, so a huge one is built only when its own test runs. No time is
// asserted: a slow case fails by the runner's timeout.
test.each<[string, () => Buffer]>([
  ["a part that inflates without end", () => courtPaper("", { "word/document.xml": " ".repeat(70_000_000) })],
  ["a million nested tags", () => courtPaper("<w:p>".repeat(1_000_000) + "</w:p>".repeat(1_000_000))],
  ["tags that are never closed", () => courtPaper("<w:p><w:r>".repeat(500_000))],
  ["millions of elements", () => courtPaper("<w:r/>".repeat(5_000_000))],
  ["an attribute without an end", () => courtPaper('<w:p w:x=" '.repeat(500_000))],
  ["comments without an end", () => courtPaper("<!-- <w:p>".repeat(500_000))],
  ["letters that are none", () => Buffer.from(courtPaper("").map((byte) => byte ^ 1))],
])("%s: refused in bounded time", (_, make) => {
  const file = make();
  const { violation } = courtFormatGate(file, filing);
  // The whole list is compared, so an unreadable paper must give this one failure and no others
  // beside it.
  expect(violation?.violations).toEqual([{ requirement: "other", message: UNREADABLE }]);
});

// Nothing is expected of the result; the test passes if the gate returns in time without throwing.
test("long runs of one character in a paper take no more time than text", () => {
  const runs = ["A", "1", ",", ".", "§ ", " ", "(", "A a "].map((piece) => piece.repeat(300_000));
  const certificate = { required: true, rule: null, contents: "" };
  const file = courtPaper([`Certificate of Compliance`, ...runs].map((text) => paragraph(text)).join(""));
  courtFormatGate(file, { ...filing, record: courtRecord({ limits: [limit], certificateOfCompliance: certificate }) });
});
