/*
 * Holds the text checks to a time limit on long texts made of one piece repeated over and over.
 * The table pairs each check with pieces that resemble what it looks for, often begun and not
 * ended, so that a search which starts afresh from each of them would show. One loop builds the
 * texts and measures each reading on its own.
 */
import { expect, test } from "vitest";
import { needleMatches, normalizeForQuoteMatch } from "../../../shared/legal/holds-quotation";
import { claimedRecordQuotes } from "../../../shared/legal/record-quotes/claimed-quotes";
import { analyzeFilingSet } from "./filing-set/analyze";
import { absenceClaims } from "./record/absence-claims";
import { absenceLeads } from "./record/absence-leads";
import { findMissedRequirements } from "./requirements/missed-requirements";
import { stripHtmlTags } from "./scan/html-text";
import { scanPlaceholders } from "./scan/placeholders";

const CHARS = 500_000;
/** Reading such a text takes some hundredths of a second; reading it again from each of its places, minutes. */
const LIMIT_MS = 3_000;

/**
 * Hands the text to `absenceLeads` as the one file of a record.
 */
async function* record(text: string) {
  yield { path: "sources/a.pdf", text };
}

const READERS: [name: string, read: (text: string) => unknown, pieces: string[]][] = [
  ["placeholders", (text) => scanPlaceholders([text], "line"), ["[cite ", "[AUTHORITY NEEDED ", "{{a", "[__"]],
  ["pages", stripHtmlTags, ["<", "<script>", "<style "]],
  ["quotations", (text) => claimedRecordQuotes([text]), ["“a b ", "Id. ", "R. P. 1", "1 A ", "[a", '"a b c d ']],
  ["normal forms", normalizeForQuoteMatch, ["1\n", "1·", "- ", " "]],
  [
    "matches",
    (text) => needleMatches(text, `${text.slice(0, 9999)} … ${text.slice(0, 999)}[a]${text.slice(0, 99)}q`),
    ["a", "ab "],
  ],
  ["claims", (text) => absenceClaims([text]), ["Case No. ", "there is no ", "not ", "A. "]],
  [
    "pages of the record",
    (text) => absenceLeads(absenceClaims(["No MRI report of Dr. Alvarez was produced."]), record(text)),
    ["Alvarez ", "Alvares report ", "MRI\n", "[p.1]\n"],
  ],
  [
    "requirements",
    (text) => findMissedRequirements(text, { fileName: "redline", root: "", courtFormats: [] }),
    ["vote ", "carve-out ", "middle district of florida ", "rule 9.210 arial "],
  ],
  [
    "filing sets",
    (text) =>
      analyzeFilingSet(
        ["MOTION", "DECLARATION"].map((title) => ({
          name: title,
          paragraphs: ["TAX COURT", "Case No. 1", title, text],
        })),
      ),
    ["John A. ", "this motion ", "Case No. ", "the court has "],
  ],
];

test.each(READERS)("no text keeps the check of %s busy", async (_, read, pieces) => {
  for (const piece of pieces) {
    // `repeat` drops the fraction: the 6 characters of "[cite " go in 83,333 times, for 499,998
    // characters.
    const text = piece.repeat(CHARS / piece.length);
    const start = process.cpuUsage();
    await read(text);
    // `cpuUsage` counts in microseconds, hence the division. It is processor time, so waiting for
    // other programs doesn't count against a reader. The piece is the message, to tell which text
    // was slow.
    expect(process.cpuUsage(start).user / 1000, piece).toBeLessThan(LIMIT_MS);
  }
});
