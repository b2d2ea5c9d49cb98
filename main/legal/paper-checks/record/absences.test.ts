/*
 * Follows a sentence that calls a record missing up to the pages that are offered as that record.
 * The first tests call the text functions directly, with no record at all. The later ones lay out
 * a small record in a folder and send one sentence through absenceClaimReviewItems. They differ by
 * audience: weak leads are expected for "model" but not for "attorney". Several read the places
 * out of the snippet, so its wording is part of what they depend on.
 */
import { truncateSync } from "node:fs";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { recordOf } from "../testing";
import { absenceClaims, absenceTerms } from "./absence-claims";
import { sameNameOtherSpelling } from "./absence-leads";
import { absenceClaimReviewItems } from "./checks-not-run";

// Each sentence has to yield exactly one claim. The one with "Dr. Alvarez" also shows that the
// blank after an abbreviation ends no sentence, and those with a curly apostrophe that "don’t" and
// "wasn’t" are spelled out before the phrasings are tried.
test.each([
  "The MRI from March 3, 2021 was never produced.",
  "We do not have the police report.",
  "We don’t have the police report.",
  "No medical records from Dr. Alvarez were produced.",
  "There is no lease in the file.",
  "The case file contains no autopsy report.",
  "The deposition of Ann Lee is missing from our production.",
  "The toxicology report is still unavailable.",
  "Counsel was unable to locate the affidavit.",
  "The invoice does not appear anywhere in the production.",
  "There are no records of the Hartwell payments.",
  "The Moreno transcript wasn’t produced.",
  "No time records were produced by Hartwell.",
])("%j says that a record is missing", (sentence) => expect(absenceClaims([sentence])).toHaveLength(1));

// The sentences fail at different steps. "The records were not produced." sounds like an absence
// but yields no name, distinctive kind or date. "No MRI found" has exactly the 12 characters
// required and fails because no phrasing fits without a verb such as "was". The last has 27 + 580
// + 1 = 608 characters, above the limit of 600.
test.each([
  "Was the MRI ever produced?",
  "The records were not produced.",
  "Although the X-ray was taken, the technician was unavailable.",
  "No witness was identified by Ann Smith.",
  "The MRI was produced on March 3, 2021.",
  "No MRI found",
  "We have no objection to the lease.",
  "You know that we do not have to sign the lease.",
  "I have no recollection of signing the lease.",
  "The tenant was not provided with notice under the lease.",
  "The record does not show that she signed the lease.",
  `The MRI was never produced ${"and so on ".repeat(58)}.`,
])("%j does not", (sentence) => expect(absenceClaims([sentence])).toEqual([]));

test("a claim knows what it misses", () => {
  // "Neither" is no name, since it opens the sentence and no capitalized word follows. "file" is
  // not among the generic words because the searched place is cut out first.
  const { proper, distinctive, generic, dates } = absenceTerms(
    "Neither the MRI report of Dr. Alvarez from March 3, 2021 nor that of 4/5/22 is in the case file.",
  );
  expect({ proper, distinctive, generic }).toEqual({ proper: ["alvarez"], distinctive: ["MRI"], generic: ["report"] });
  // Written dates come before numeric ones, whatever their order in the sentence, and a year of
  // two digits is read as 20xx.
  expect(dates).toEqual([
    ["march 3", "mar 3", "mar. 3", "3/3", "03/03", "3-3", "3/3/2021", "3/3/21", "03/03/2021", "2021-03-03"],
    ["april 5", "apr 5", "apr. 5", "4/5", "04/05", "4-5", "4/5/2022", "4/5/22", "04/05/2022", "2022-04-05"],
  ]);
});

test("a claim is taken once, and sentences end where sentences end", () => {
  // The empty first unit shows that units are counted from 1. The sentence in capitals is dropped
  // because claims are compared in lower case.
  const text = "He saw Dr. Alvarez. The MRI was never produced. THE MRI WAS NEVER PRODUCED.";
  expect(absenceClaims(["", text]).map(({ unit, sentence }) => [unit, sentence])).toEqual([
    [2, "The MRI was never produced."],
  ]);
  // Fifteen different dates make fifteen different sentences, so it is the limit of 12 that cuts
  // the list and not the check for repeats.
  const many = Array.from({ length: 15 }, (_, n) => `The MRI of 1/${n + 1}/2020 was never produced.`);
  expect(absenceClaims(many)).toHaveLength(12);
});

test.each([
  ["alvarez", "alvares", true],
  ["meyer", "maier", true],
  ["smith", "smith", false],
  ["smith", "smythe", true],
  ["jones", "james", false],
  ["miller", "tiller", false],
])("%s may be written %s: %j", (name, word, isSame) => expect(sameNameOtherSpelling(name, word)).toBe(isSame));

const ask = (root: string, sentence: string, audience: "attorney" | "model" = "model") =>
  absenceClaimReviewItems([sentence], "line", { root, audience });
/**
 * Takes what stands between "mention it: " and ". Open each" in the snippet for the model, without
 * quotation marks. It gives undefined if the snippet is worded otherwise, so it doesn't suit the
 * snippet for an attorney.
 */
const placesIn = (snippet = "") => /mention it: (.*?)\. Open each/.exec(snippet)?.[1]?.replaceAll('"', "").split("; ");

test("the page that may be the record is named", async () => {
  // Only page 2 of the hospital file joins the kind of record with the date. The text before its
  // first page mark has the kind alone, which is not enough for a claim that names a date, and the
  // notes write "mri" in small letters.
  const root = recordOf({
    "sources/Hospital.pdf": "MRI before any page\n[p.1]\nNothing.\n\n[p.2]\nMRI of 03/03/2021, left knee",
    "sources/Notes.txt": "An mri is mentioned on 03/03/2021.",
    "Related Matters/Doe/Work Product/Memo.docx": "MRI of 03/03/2021",
  });
  const sentence = "The MRI from March 3, 2021 was never produced.";
  expect(await ask(root, sentence, "attorney")).toEqual([
    {
      pattern: "absence_claim_has_leads",
      match: sentence,
      unit: 1,
      unitKind: "line",
      snippet: "Says a record is not in the file; sources/Hospital.pdf p.2 may be it.",
    },
  ]);
  const [item] = await ask(root, sentence);
  expect(item?.snippet).toContain(`(“${sentence}”), but these pages mention it: "sources/Hospital.pdf" p.2. Open`);
});

test("a kind of record alone has to be spoken of twice", async () => {
  // Both files speak of the police report, but a single mention in running text is too little when
  // the claim has no name or date.
  const root = recordOf({
    "sources/a.pdf": "The police report says so.",
    "sources/b.pdf": "Police report. The police report",
  });
  expect(placesIn((await ask(root, "We do not have the police report."))[0]?.snippet)).toEqual(["sources/b.pdf"]);
});

test("what somebody saw stands in a report under a heading", async () => {
  // Both files mention a witness once. In the report the word fills a line of its own and counts
  // as a heading; in the letter it stands inside a sentence.
  const root = recordOf({
    "sources/Report.pdf": "[p.1]\nCrash\nWitness\nJoanne Pike stated that he never slowed down.",
    "sources/Letter.pdf": "Ask the witness.",
  });
  const sentence = "No eyewitness statement is in our file.";
  expect(placesIn((await ask(root, sentence))[0]?.snippet)).toEqual(["sources/Report.pdf p.1"]);
});

test("a document that is filed under what is missing is a lead, whatever it says inside", async () => {
  const root = recordOf({
    "sources/Police_report_26-03.pdf": "CRASH REPORT",
    "sources/2026-11-16 Notice.pdf": "Quit.",
  });
  expect(await ask(root, "We do not have the police report.", "attorney")).toHaveLength(1);
  // "Lee" is too short to be taken as a name, which needs four letters, so only the kind and the
  // date are left. The notice matches by the date in its file name alone. That makes a weak lead,
  // shown to the model and kept from the attorney.
  const dated = "The Lee affidavit of November 16, 2026 was never produced.";
  expect(placesIn((await ask(root, dated))[0]?.snippet)).toEqual(["sources/2026-11-16 Notice.pdf"]);
  expect(await ask(root, dated, "attorney")).toEqual([]);
});

test("testimony that mentions a record is no lead for an attorney, unless testimony is what is missing", async () => {
  const root = recordOf({
    "sources/Lee.pdf": "Q. Was there an MRI?\nA. Yes, by Alvarez.\nQ. When?\nA. In May.\nEnd of the deposition",
  });
  // The page has both the name and the kind, so the hit itself is strong; it is the look of
  // testimony that makes the lead weak. For the missing deposition below, the same page keeps its
  // strength.
  const mri = "The Alvarez MRI was never produced.";
  expect(await ask(root, mri, "attorney")).toEqual([]);
  expect(placesIn((await ask(root, mri))[0]?.snippet)).toEqual(["sources/Lee.pdf"]);
  expect(await ask(root, "The Alvarez deposition was never produced.", "attorney")).toHaveLength(1);
});

test("four places are named, two of a folder, and a name that is spelled differently among them", async () => {
  const page = "The Alvarez MRI report";
  const folder = Object.fromEntries([1, 2, 3, 4, 5].map((n) => [`sources/Medical/${n}.pdf`, page]));
  const others = {
    "sources/x.pdf": page,
    "sources/y.pdf": page,
    "sources/z.pdf": "Records of Alvares, no scan of his",
  };
  // The folder may give two of its five files, and x and y would fill the other places. z never
  // says MRI and gets in by "Records" near "Alvares"; as the only page with another spelling it
  // takes the fourth place.
  const root = recordOf({ ...folder, ...others });
  const [item] = await ask(root, "No MRI records from Dr. Alvarez were produced.");
  const places = placesIn(item?.snippet);
  expect(places).toHaveLength(4);
  expect(places?.filter((place) => place.startsWith("sources/Medical/"))).toHaveLength(2);
  expect(places?.at(-1)).toBe("sources/z.pdf");
});

test("an attorney hears of a search that was too large, and nothing is searched for without a claim", async () => {
  vi.spyOn(console, "warn").mockImplementation(() => undefined);
  const root = recordOf({ "sources/a.pdf": "" });
  // Lengthens the stored text to 129 MiB without the test having to write that much.
  truncateSync(join(root, ".tolvo/text/sources/a.pdf.txt"), 129 * 1024 * 1024);
  const sentence = "We do not have the police report.";
  // Unit 0 belongs to no sentence, since real units start at 1.
  expect(await ask(root, sentence, "attorney")).toMatchObject([{ pattern: "absence_check_not_run", unit: 0 }]);
  expect(await ask(root, sentence)).toEqual([]);
  // The oversized text is still there, but a sentence without a claim starts no search and so
  // brings no notice.
  expect(await ask(root, "All is there.", "attorney")).toEqual([]);
});
