/*
 * Feeds captions and stored court facts to the court lookup and pins the index id that comes back,
 * or that nothing does. The tables run against the built-in index, not a made-up one, so the rows
 * in that index are part of what is tested: a new row that scores as well as an expected one turns
 * its id into undefined. The last tests take the pieces underneath one by one: reading numbers,
 * merging live rows and showing state names. No test changes shared data, so their order doesn't
 * matter.
 */
import { expect, test } from "vitest";
import type { CourtFacts } from "./court";
import { COURT_INDEX, courtIndexEntry, mergeCourtIndex, stateNameOf } from "./court-index";
import { splitOrdinals, tokens } from "./court-words";
import { courtIdFor, isOfOtherJurisdiction } from "./identify-court";

// Only the caption is given here, so the state has to come out of its words, with no stored
// jurisdiction to fall back on. In "DELAWARE COUNTY, OHIO" both states are found, Delaware first
// as the longer name; taking out "delaware" before "county" leaves Ohio as the only one of its
// own, hence "oh-trial". West Virginia likewise comes before the Virginia inside it.
test.each([
  ["IN THE UNITED STATES DISTRICT COURT\nFOR THE SOUTHERN DISTRICT OF FLORIDA\nMIAMI DIVISION", "us-district-flsd"],
  ["UNITED STATES DISTRICT COURT\nMIDDLE DISTRICT OF FLORIDA\nTAMPA DIVISION", "us-district-flmd"],
  ["UNITED STATES DISTRICT COURT\nNORTHERN DISTRICT OF CALIFORNIA", "us-district-cand"],
  ["IN THE UNITED STATES DISTRICT COURT FOR THE DISTRICT OF COLUMBIA", "us-district-dcd"],
  ["US District Court for the Southern District of Florida", "us-district-flsd"],
  ["UNITED STATES COURT OF APPEALS FOR THE ELEVENTH CIRCUIT", "us-cir11"],
  ["United States Court of Appeals for the Federal Circuit", "us-cirfed"],
  ["IN THE CIRCUIT COURT OF THE SEVENTEENTH JUDICIAL CIRCUIT\nIN AND FOR BROWARD COUNTY, FLORIDA", "fl-trial"],
  ["IN THE COUNTY COURT IN AND FOR WASHINGTON COUNTY, FLORIDA", "fl-trial"],
  ["IN THE SUPREME COURT OF FLORIDA", "fl-supreme"],
  ["IN THE DISTRICT COURT OF APPEAL OF THE STATE OF FLORIDA\nFOURTH DISTRICT", "fl-dca"],
  ["IN THE COURT OF CHANCERY OF THE STATE OF DELAWARE", "de-chancery"],
  ["IN THE SUPERIOR COURT OF THE STATE OF DELAWARE", "de-superior"],
  ["SUPERIOR COURT OF THE STATE OF CALIFORNIA\nCOUNTY OF LOS ANGELES", "ca-superior"],
  ["EIGHTH JUDICIAL DISTRICT COURT\nCLARK COUNTY, NEVADA", "nv-eighth-district"],
  ["IN THE COURT OF COMMON PLEAS\nDELAWARE COUNTY, OHIO", "oh-trial"],
  ["COURT OF COMMON PLEAS, COUNTY OF DELAWARE, STATE OF OHIO", "oh-trial"],
  ["IN THE COURT OF APPEALS OF THE STATE OF GEORGIA", "ga-court-of-appeals"],
  ["IN THE SUPREME COURT OF APPEALS OF WEST VIRGINIA", "wv-supreme"],
  ["SUPREME COURT OF THE STATE OF NEW YORK\nAPPELLATE DIVISION: SECOND DEPARTMENT", "ny-appellate-division-2nd"],
  ["COMMONWEALTH OF MASSACHUSETTS\nSUPREME JUDICIAL COURT", "ma-sjc"],
  ["Commonwealth Court of Pennsylvania", "pa-commonwealth"],
  ["IN THE SUPREME COURT OF TEXAS", "tx-supreme"],
  // A court without rules of its own gets none of its neighbour's.
  ["SUPREME COURT OF THE STATE OF NEW YORK, COUNTY OF NEW YORK", undefined],
  ["IN THE SUPREME COURT OF THE STATE OF ARIZONA", undefined],
  ["IN THE CIRCUIT COURT OF ST. LOUIS COUNTY, MISSOURI", undefined],
  ["UNITED STATES BANKRUPTCY COURT\nSOUTHERN DISTRICT OF FLORIDA", undefined],
  ["IN THE UNITED STATES COURT OF FEDERAL CLAIMS", undefined],
  ["IN THE MATTER OF THE ESTATE OF JANE DOE", undefined],
])("the caption %j leads to %s", (captionCourt, id) => expect(courtIdFor({ captionCourt })).toBe(id));

// A caption counts as foreign only if it names some jurisdiction other than as a county and the
// given one isn't among them. "Washington County" alone leaves that list empty, so the answer is
// false, as for an empty caption. Indiana's Delaware Circuit Court names both states, and one
// match is enough. Federal wording gives "us" alone, so even Maryland's federal district is
// foreign to "md".
test.each([
  ["IN THE CIRCUIT COURT FOR MONTGOMERY COUNTY, MARYLAND", "us", true],
  ["UNITED STATES DISTRICT COURT, DISTRICT OF MARYLAND", "md", true],
  ["UNITED STATES DISTRICT COURT, DISTRICT OF MARYLAND", "us", false],
  ["STATE OF INDIANA IN THE DELAWARE CIRCUIT COURT", "in", false],
  ["IN THE CIRCUIT COURT OF WASHINGTON COUNTY", "or", false],
  ["", "fl", false],
])("the caption %j isn't of %s: %s", (caption, jurisdiction, isOther) =>
  expect(isOfOtherJurisdiction(caption, jurisdiction)).toBe(isOther),
);

// A stored id is tried before any name, so "fl-cir-11" wins over a Texas caption. Short district
// ids match in small letters only: "FLSD" is then read as a name, tells no jurisdiction and finds
// nothing. The jurisdiction must be a state code in either case; "Florida" written out isn't one.
test.each<[CourtFacts, string | undefined]>([
  [{ court: "flsd" }, "us-district-flsd"],
  [{ court: "FLSD" }, undefined],
  [{ court: "hid" }, undefined],
  [{ court: "fl-cir-11", captionCourt: "Supreme Court of Texas" }, "fl-trial"],
  [{ court: "fl-dca-4" }, "fl-dca"],
  [{ court: "fl-sc" }, "fl-supreme"],
  [{ court: " ny-court-of-appeals " }, "ny-court-of-appeals"],
  [{ court: "Southern District of Florida", courtSystem: "federal" }, "us-district-flsd"],
  [{ court: "Southern District of Florida" }, "us-district-flsd"],
  [{ court: "District of Maine", courtSystem: "federal", jurisdiction: "ME" }, "us-district-med"],
  [{ court: "Eleventh Circuit", courtSystem: "federal" }, "us-cir11"],
  [{ court: "11th Cir.", courtSystem: "federal" }, "us-cir11"],
  [{ court: "U.S. Court of Appeals, D.C. Circuit" }, undefined],
  [{ court: "Second Department", jurisdiction: "NY" }, "ny-appellate-division-2nd"],
  [{ court: "Appellate Division, Third Department", jurisdiction: "NY" }, "ny-appellate-division"],
  [{ court: "Eighth Judicial", jurisdiction: "NV" }, undefined],
  [{ court: "Family Division, Eighth Judicial District Court", jurisdiction: "NV" }, "nv-eighth-district-family"],
  [{ court: "Fifth Circuit", jurisdiction: "LA" }, "la-courts-of-appeal"],
  [{ court: "Commonwealth Court", jurisdiction: "PA" }, undefined],
  [{ court: "Hawaii Intermediate Court of Appeals", jurisdiction: "HI" }, undefined],
  [{ court: "Hawaiʻi Intermediate Court of Appeals", jurisdiction: "HI" }, "hi-intermediate-court-of-appeals"],
  [{ court: "Supreme Court", jurisdiction: "FL" }, "fl-supreme"],
  [{ court: "Supreme Court", jurisdiction: "Florida" }, undefined],
  [{}, undefined],
])("the facts %j leave %s", (facts, id) => expect(courtIdFor(facts)).toBe(id));

// "2d" and "2th" both give 2, which the set keeps once, at its first place. "1234th" and the plain
// "twenty" stay among the words.
test("numbers are read from words and digits", () => {
  const name = "Twenty-first Judicial Circuit, 2d DCA, 3rd, 101st, 2th, 1234th, twenty, seventieth";
  const { words, ordinals } = splitOrdinals(tokens(name));
  expect([...ordinals]).toEqual([21, 2, 3, 101, 70]);
  expect(words).toEqual(["judicial", "circuit", "dca", "1234th", "twenty"]);
});

// The equal length shows that the row was replaced and not added. The last line passes an empty
// index: county ids are told by their "fl-cty-" prefix, without a lookup, whereas "flsd" would
// need its row.
test("a live row takes the place of the built-in one", () => {
  const live = { id: "fl-dca", court: "District Courts of Appeal", jurisdiction: "fl", level: "" };
  const merged = mergeCourtIndex([live]);
  expect(merged).toHaveLength(COURT_INDEX.length);
  expect(courtIndexEntry("fl-dca", merged)).toBe(live);
  expect(mergeCourtIndex([])).toBe(COURT_INDEX);
  expect(courtIdFor({ court: "fl-cty-broward" }, [])).toBe("fl-trial");
});

// Blanks around the code and its case don't matter, and "Of" gets its capital like the other
// words. A code without a name gives undefined, not the code itself.
test("state names are shown in capitals", () => {
  expect(stateNameOf(" DC ")).toBe("District Of Columbia");
  expect(stateNameOf("gu")).toBeUndefined();
});
