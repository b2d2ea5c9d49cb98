/*
 * Pins what the assistant is told about the file formats a court takes, down to the whole wording
 * of the instruction. The advice rests either on the snapshot carried with the program or on a
 * live record passed as the third argument, which replaces the snapshot's entries when it has any
 * of its own. The last tests check how a court is recognised, by its id and by the patterns for
 * its name, state and caption.
 */
import { expect, test } from "vitest";
import type { FileFormatEntry } from "../courts/file-format-entry";
import { COURT_MATCHERS, FILING_FILE_FORMAT_RULES } from "../courts/word-only-filings";
import { matcherForCourtId, toolFileFormatsForCourt } from "./file-format-advice";

/**
 * An editable, Word-only brief unless a test overrides the fields it is about.
 */
const entry = (fields: Partial<FileFormatEntry>): FileFormatEntry => ({
  document: "brief",
  formats: ["word"],
  editable: true,
  ruleKey: "r-1",
  rule: null,
  quote: "",
  ...fields,
});

test("Delaware's chancery takes its papers only as Word files", () => {
  expect(FILING_FILE_FORMAT_RULES).toHaveLength(1);
  expect(FILING_FILE_FORMAT_RULES[0]).toMatchObject({
    id: "de-chancery",
    editableWord: ["proposed-order", "brief", "memorandum"],
    otherPapers: "Every other paper may be filed as Word, TIFF or PDF (size limit 10 MB).",
    basis: [{ kind: "brief" }, { kind: "memorandum" }, { kind: "proposed-order" }],
    source: { title: "Del. Ch. eFiling Best Practices I(4)", updated: "2023-07-26", verifiedAt: "2026-09-29" },
  });
  // The blanks, the capitals and the longer wording of this id must all be overcome before the
  // snapshot of de-chancery is found.
  expect(toolFileFormatsForCourt(" DE-court-of-chancery ")?.instruction).toBe(
    "The Court of Chancery accepts proposed orders, briefs and memoranda ONLY as editable Word files. Build and deliver them as .docx. In your reply, name each delivered paper that must be filed in Word and tell the user to file that .docx exactly as delivered — do NOT convert, export or print it to PDF (the Register in Chancery rejects it). Every other paper may be filed as Word, TIFF or PDF (size limit 10 MB).",
  );
});

test("Florida's appellate courts take the appendix only as a PDF", () => {
  const formats = toolFileFormatsForCourt("fl-dca");
  // No paper is Word-only here, so the instruction opens with the formats accepted in general,
  // then turns to undocketed papers and to PDF-only ones.
  expect(formats).toMatchObject({ from: "snapshot", wordRequired: [], notDocketed: [{ document: "proposed order" }] });
  expect(formats?.instruction).toBe(
    "The Florida District Courts of Appeal accepts e-filed papers as Word or PDF (PDFs must be text-searchable; size limit 50 MB) (Fla. Cts. Tech. Stds. § 2.1.2). If the user will file a PDF instead of the .docx, tell them to save it from Word as a PDF — a scanned copy is not searchable. The Florida District Courts of Appeal: a proposed order e-filed with the clerk is not docketed unless it is filed under a notice of filing for purposes of preserving a record (Fla. R. Gen. Prac. & Jud. Admin. 2.525). When you deliver a proposed order for this court, tell the user exactly that — do not tell them where to submit it instead unless the user or the matter's own papers say so. The Florida District Courts of Appeal takes the appendix only as a PDF — filed as one document, uploaded separately, text-searchable, paginated so the PDF page numbers match its index and bookmarked (Fla. R. App. P. 9.220). If you prepare one, tell the user in your reply how it must be filed.",
  );
});

test("a live record takes the place of what was read of the rules", () => {
  const live = { entries: [entry({}), entry({ document: "proposed consent order" })], coverage: "partial" as const };
  const formats = toolFileFormatsForCourt("de-chancery", undefined, live);
  expect(formats).toMatchObject({ from: "registry", readAt: "2026-09-29" });
  // A brief is a known kind and gets its plural label; the consent order is not, so its own words
  // are kept and come last.
  expect(formats?.wordRequired).toEqual(["briefs", "proposed consent order"]);
  expect(formats?.instruction).toMatch(
    /^The Court of Chancery accepts briefs and proposed consent order ONLY.*confirm them before filing\.$/,
  );
  // The single entry makes this record count as live, but it names no format and no duty, and
  // complete coverage adds no caution. With no sentence to give, the whole answer is undefined.
  const empty = { entries: [entry({ formats: [], editable: false })], coverage: "complete" as const };
  expect(toolFileFormatsForCourt("xx-trial", "Court", empty)).toBeUndefined();
  expect(toolFileFormatsForCourt("xx-trial")).toBeUndefined();
});

// The id has to match to its end, so a trailing hyphen is refused, and so is another state's
// chancery.
test.each([
  ["de-ch", true],
  ["de-court-of-chancery", true],
  ["de-chancery-court", true],
  ["de-chan", false],
  ["fl-chancery", false],
  ["de-chancery-", false],
])("the id %s is the chancery's: %s", (id, isIt) => expect(Boolean(matcherForCourtId(id))).toBe(isIt));

// The results stand in the order name, state, caption. A bare "Chancery Court" is enough for the
// name but not for the state, and "Delmarva" shows that a word merely beginning with "Del" doesn't
// count as the state.
test.each([
  ["Del. Ch.", true, true, false],
  ["Del. Chan.", false, true, false],
  ["Chancery Court", true, false, false],
  ["IN THE COURT OF CHANCERY OF THE STATE OF DELAWARE", true, true, true],
  ["Delmarva Chancery", true, false, false],
])("%j is told by name %s, state %s, caption %s", (text, ...expected) => {
  // The comparison below expects three results, so it holds only while a single court has
  // matchers.
  const patterns = COURT_MATCHERS.flatMap((court) => [
    court.courtNamePattern,
    court.statePattern,
    court.captionPattern,
  ]);
  expect(patterns.map((pattern) => pattern.test(text))).toEqual(expected);
});
