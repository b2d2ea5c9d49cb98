/*
 * Checks what is read around a case citation and what is done with it: the name, court and year in
 * the text, the state of a court, the gaps of the index, the comparison of captions, the results
 * of a search by name, and the court in the heading of a paper. Most tests are tables of input and
 * expected answer, and the tests share no state but a fixed date. The expected courts are in a
 * normalised spelling, so "2d DCA" in a text is "2nd DCA" in the answer.
 */
import { expect, test } from "vitest";
import { captionCourtText } from "../courts/caption-court";
import { parseCaseByNameResults } from "../verifier/cases/case-resolver-answer";
import { captionIsGeneric, captionMatches } from "./compare-case-names";
import { caseCiteContext, courtForResolver, decisionYearAfter, isIndexGap, stateOfCourt } from "./court-and-year";

// Parallel citations share one name and one year: both "504 Mich 152" and "934 NW2d 665" get 2019,
// though the year stands behind the second only. A citation quoted inside another keeps its own,
// so Ekiu gets 1892 and not the 1893 of Doe v. Roe. The year may also come from a date, as
// "2/26/08" gives 2008, or from the citation itself, as in "2013-Ohio-1234".
test.each<[text: string, cite: string, context: object]>([
  [
    "See Smith v. Jones, 123 So. 3d 456, 457-58 (Fla. 4th DCA 2013)",
    "123 So. 3d 456",
    { name: "Smith v. Jones", court: "Fla. 4th DCA", year: 2013 },
  ],
  ["Compare Smith v. Jones, 100 Fla. 200, 123 So. 456 (1931)", "123 So. 456", { name: "Smith v. Jones", year: 1931 }],
  [
    "The court in *Zezi v. Rudazer, Inc.*, 1 So. 2d 3 (Fla. 2d DCA 2009)",
    "1 So. 2d 3",
    { name: "Zezi v. Rudazer, Inc.", court: "Fla. 2nd DCA", year: 2009 },
  ],
  [
    "In re Estate of Muñoz, 1 So. 2d 3 (Fla. DCA 2020)",
    "1 So. 2d 3",
    { name: "In re Estate of Muñoz", court: "Fla. Dist. Ct. App.", year: 2020 },
  ],
  ["State v. Smith 123 So. 3d 456", "123 So. 3d 456", { name: "State v. Smith" }],
  [
    "The Court relied on Acme, Inc. v. Committee for Industrial Organization , 550 U.S. 544, 570 n.5, 127 S. Ct. 1955, 1974 (2007)",
    "550 U.S. 544",
    { name: "Acme, Inc. v. Committee for Industrial Organization", year: 2007 },
  ],
  [
    "Doe v. Roe, 149 U.S. 698, 705 (1893) (quoting Ekiu v. United States, 142 U.S. 651 (11th Cir. Jan. 15, 1892))",
    "142 U.S. 651",
    { name: "Ekiu v. United States", court: "11th Cir.", year: 1892 },
  ],
  ["beyond the power of Congress. Doe v. Roe, 1 So. 2d 3 (1990)", "1 So. 2d 3", { name: "Doe v. Roe", year: 1990 }],
  ["See People v. Doe (2021) 11 Cal.5th 66, 70", "11 Cal.5th 66", { name: "People v. Doe", year: 2021 }],
  [
    "(Smith v Jones, 182 AD2d 213 [1st Dept 1992])",
    "182 AD2d 213",
    { name: "Smith v Jones", court: "1st Dept", year: 1992 },
  ],
  [
    "Doe v. Roe, 595 S.W.3d 1, 3 (Tex. App.—Houston [14th Dist.] 2020, pet. denied)",
    "595 S.W.3d 1",
    { name: "Doe v. Roe", court: "Tex. App.—Houston [14th Dist.]", year: 2020 },
  ],
  [
    "Doe v Roe, Inc, 504 Mich 152, 159-160; 934 NW2d 665 (2019)",
    "504 Mich 152",
    { name: "Doe v Roe, Inc", year: 2019 },
  ],
  [
    "Doe v Roe, Inc, 504 Mich 152, 159-160; 934 NW2d 665 (2019)",
    "934 NW2d 665",
    { name: "Doe v Roe, Inc", year: 2019 },
  ],
  ["Doe v. Roe, 287 Ga. 622, 624 (1) (a) (697 SE2d 779) (2010)", "287 Ga. 622", { name: "Doe v. Roe", year: 2010 }],
  [
    "Doe v. Roe, 2007-1726, p. 4 (La. 2/26/08), 977 So. 2d 880",
    "977 So. 2d 880",
    { name: "Doe v. Roe", court: "La.", year: 2008 },
  ],
  [
    "State v. Roe, 120 Ohio St.3d 23, 2008-Ohio-4912, 896 N.E.2d 124",
    "896 N.E.2d 124",
    { name: "State v. Roe", year: 2008 },
  ],
  [
    "Doe v. Superior Court (1985) 39 Cal.3d 311, 318 [216 Cal.Rptr. 718, 703 P.2d 58]",
    "703 P.2d 58",
    { name: "Doe v. Superior Court", year: 1985 },
  ],
  ["see _Doe v. Roe,_ 443 U.S. 76, 89, 99 S.Ct. 2655 (1979)", "99 S.Ct. 2655", { name: "Doe v. Roe", year: 1979 }],
  [
    "Doe v. Roe, 249 Ariz. 123, 125 ¶ 7 (App. 2020)",
    "249 Ariz. 123",
    { name: "Doe v. Roe", court: "App.", year: 2020 },
  ],
  [
    "(Doe v Roe, 66 Misc 3d 1213[A], 2020 NY Slip Op 50137[U] [Sup Ct, NY County 2020])",
    "66 Misc 3d 1213[A]",
    { name: "Doe v Roe", court: "Sup Ct, NY County", year: 2020 },
  ],
  [
    "(Doe v Roe, 66 Misc 3d 1213[A], 2020 NY Slip Op 50137[U] [Sup Ct, NY County 2020])",
    "2020 NY Slip Op 50137[U]",
    { name: "Doe v Roe", court: "Sup Ct, NY County", year: 2020 },
  ],
  ["State v. Roe, 2013-Ohio-1234, ¶ 5", "2013-Ohio-1234", { name: "State v. Roe", year: 2013 }],
])("around the citation in %j", (text, cite, context) => {
  // indexOf takes the first occurrence, so a new row must not contain its citation earlier in the
  // text. The end is exclusive: "123 So. 3d 456" behind "State v. Smith " runs from 15 to 29.
  const start = text.indexOf(cite);
  // toEqual treats a key that holds undefined like a missing one, so a row without a court expects
  // that none was read.
  expect(caseCiteContext(text, start, start + cite.length)).toEqual(context);
});

// A state's abbreviation inside a federal court's name must not count: "S.D." alone is South
// Dakota, but "S.D. Fla." is a federal district and has no state here. The same parts "D.C." from
// "D.C. Cir.". The input is a court's abbreviation, so the bare code "fl" gives nothing.
test.each<[court: string, state: string | undefined]>([
  ["Fla. 4th DCA", "fl"],
  ["W. Va.", "wv"],
  ["Ohio Ct. App.", "oh"],
  ["N. Y. App. Div.", "ny"],
  ["S.D.", "sd"],
  ["S.D. Fla.", undefined],
  ["11th Cir.", undefined],
  ["D.C.", "dc"],
  ["D.C. Cir.", undefined],
  ["Bankr. M.D. Fla.", undefined],
  ["fl", undefined],
])("the state of %s is %s", (court, state) => expect(stateOfCourt(court)).toBe(state));

// The spaces around the court go as well.
test("the resolver knows ordinals by their long form", () =>
  expect(courtForResolver(" Fla. 2d DCA ")).toBe("Fla. 2nd DCA"));

/**
 * Passed in as the present time, so that the rows don't change their answer with the day on which
 * the tests run.
 */
const NOW = Date.parse("2026-03-09");
// The limit depends on the reporter: So. 3d is covered in 2018 and a gap in 2019, while U.S. is a
// gap in 2014 already. A source in the row turns the 2019 gap into none, but the reason
// "reporter_not_indexed" makes a gap even without a year. A year after NOW, such as 2099, is no
// gap, nor is a missing year with an empty row.
test.each<[raw: string, year: number | undefined, row: object, isGap: boolean]>([
  ["123 So. 3d 456", 2018, {}, false],
  ["123 So. 3d 456", 2019, {}, true],
  ["550 U.S. 544", 2014, {}, true],
  ["12 Zezi 34", 2019, {}, true],
  ["123 So. 3d 456", 2019, { source: "stattera" }, false],
  ["123 So. 3d 456", undefined, { source: "stattera", reason: "reporter_not_indexed" }, true],
  ["123 So. 3d 456", 2099, {}, false],
  ["123 So. 3d 456", undefined, {}, false],
])("%s of %s with %j: a gap of the index is %s", (raw, year, row, isGap) => {
  expect(isIndexGap(row, raw, year, NOW)).toBe(isGap);
});

test("the year of decision stands close behind", () => {
  // 8 is the end of "1 U.S. 2". The year begins 19 characters further on, past a page and a
  // parallel citation whose numbers must not be taken for it.
  expect(decisionYearAfter("1 U.S. 2, 5, 100 S. Ct. 3 (1990)", 8)).toBe(1990);
  // Here 93 characters lie between the citation and the year, which is too far.
  expect(decisionYearAfter(`1 U.S. 2 ${"x".repeat(90)} (1990)`, 8)).toBeUndefined();
});

// Parties may change sides, and the candidate may add first names, write out abbreviations or drop
// accents. One shared party is not enough, as Smith v. Brown shows, and "In re" alone has no party
// to compare, so it doesn't match even "In re Smith".
test.each<[cited: string, candidate: string, matches: boolean]>([
  ["Rudazer v. Zezi", "Zededo Zezi v. Revorur Rudazer", true],
  ["Broward Cnty. Hous. Auth. v. Doe", "Broward County Housing Authority v. John Doe", true],
  ["In re Estate of Smith", "In re Estate of John Smith", true],
  ["Smith vs. Jones", "In re Smith and Jones", true],
  ["Muñoz v. García", "Maria Munoz v. Juan Garcia", true],
  ["Smith v. Jones", "Smith v. Brown", false],
  ["In re", "In re Smith", false],
])("%s is %s: %s", (cited, candidate, matches) => expect(captionMatches(cited, candidate)).toBe(matches));

test("some captions name many cases", () => {
  // The first two leave a single surname to tell the case by; the last two have two.
  const captions = ["State v. Smith", "In re Estate of Smith", "Smith v. Jones", "In re Marriage of Smith and Jones"];
  expect(captions.map(captionIsGeneric)).toEqual([true, true, false, false]);
});

test("cases found by name need a number and a name", () => {
  // The number comes from the id or, without one, from the path, as 456 does. An empty name counts
  // as none, so id 7 is dropped in spite of its number.
  const results = [
    { id: 123, case_name: "A v. B" },
    { absolute_url: "/opinion/456/smith-v-jones/", case_name: "Smith v. Jones", docket_number: "3D20-1" },
    { case_name: "Without a number" },
    { id: 7, case_name: "" },
  ];
  expect(parseCaseByNameResults(JSON.stringify({ results }))).toEqual([
    { clusterId: 123, caseName: "A v. B" },
    {
      clusterId: 456,
      caseName: "Smith v. Jones",
      docketNumber: "3D20-1",
      url: "https://www.courtlistener.com/opinion/456/smith-v-jones/",
    },
  ]);
});

// Marks of emphasis and blank lines go, and the lines are joined by one space. Reading stops at
// the case number, so the later "DISTRICT" stays out. "COUNTY OF YORK" between state and court is
// left out, but the county that ends the Florida heading belongs to the court. Prose that mentions
// a court gives nothing, nor does a heading on the 41st line.
test.each<[lines: string[], court: string | undefined]>([
  [
    [
      "**IN THE CIRCUIT COURT OF THE**",
      "**FIFTEENTH JUDICIAL CIRCUIT IN AND FOR**",
      "**PALM BEACH COUNTY, FLORIDA**",
      "",
      "CASE NO.: 2024-CA-001234",
    ],
    "IN THE CIRCUIT COURT OF THE FIFTEENTH JUDICIAL CIRCUIT IN AND FOR PALM BEACH COUNTY, FLORIDA",
  ],
  [
    [
      "UNITED STATES DISTRICT COURT",
      "SOUTHERN DISTRICT OF FLORIDA",
      "MIAMI DIVISION",
      "CASE NO. 1:24-cv-1",
      "DISTRICT",
    ],
    "UNITED STATES DISTRICT COURT SOUTHERN DISTRICT OF FLORIDA MIAMI DIVISION",
  ],
  [
    ["In the United States District Court for the Southern District of Florida", "JOHN SMITH,"],
    "In the United States District Court for the Southern District of Florida",
  ],
  [
    ["STATE OF MICHIGAN", "", "IN THE CIRCUIT COURT FOR THE COUNTY OF WAYNE", "JOHN SMITH,"],
    "STATE OF MICHIGAN IN THE CIRCUIT COURT FOR THE COUNTY OF WAYNE",
  ],
  [
    ["STATE OF SOUTH CAROLINA", "COUNTY OF YORK", "IN THE COURT OF COMMON PLEAS", "JOHN SMITH,"],
    "STATE OF SOUTH CAROLINA IN THE COURT OF COMMON PLEAS",
  ],
  [["Dear Ms. Jones,", "In the court's view, the motion fails", "The court ruled."], undefined],
  [[...Array(40).fill("x"), "SUPREME COURT OF TEXAS"], undefined],
])("a paper that begins %j", (lines, court) => expect(captionCourtText(lines.join("\r\n"))).toBe(court));
