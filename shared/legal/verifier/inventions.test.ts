/*
 * Runs short drafts through verifyCitationsInText, over a locally started gateway, and holds the
 * verdicts to invented and to real law. One gateway serves the whole run: it starts before the
 * first test and stops after the last, and check builds a transport to it for each draft. The two
 * tables expect a single verdict per draft, while the later tests look at details, positions,
 * flags and the order of verdicts in mixed drafts. The test of unread authorities calls its finder
 * directly and doesn't use the gateway.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startGateway } from "../../../local/services/gateway";
import { transportTo } from "./testing";
import { findUnreadAuthorities } from "./unread-authorities";
import { verifyCitationsInText } from "./verify";

/**
 * Filled in by beforeAll, so check works only inside a running test and not while the tables below
 * are being built.
 */
let gateway: Awaited<ReturnType<typeof startGateway>>;
beforeAll(async () => {
  // No token is accepted, since verifyToken answers "invalid" to each one. The key "test" is the
  // same string that check hands to transportTo, so the two have to change together.
  gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "test" });
});
afterAll(() => gateway.stop());

/**
 * Leaves asOf out altogether when no day is given, so that the verifier sees no such option
 * instead of an undefined one.
 */
const check = (text: string, asOf?: string) =>
  verifyCitationsInText(text, { transport: transportTo(gateway.url, "test") }, asOf ? { asOf } : {});

test.each([
  // A name that is not the case's.
  "State v. Brown, 347 U.S. 483 (1954)",
  "State v. City of Madison, 340 U.S. 349 (1951)",
  "County Board v. Miranda, 384 U.S. 436 (1966)",
  "In re Miranda, 384 U.S. 436 (1966)",
  "State v. Batson, 476 U.S. 79 (1986)",
  "Arizona v. Miranda, 384 U.S. 436 (1966)",
  "Graham v. O’Connor, 490 U.S. 386 (1989)",
  "L.A. Times Co. v. Sullivan, 376 U.S. 254 (1964)",
  "Nat’l Fed’n of Fed. Emps. v. Sebelius, 567 U.S. 519 (2012)",
  // A place that is not its own.
  "Wallace v. Kato, 494 U.S. 384 (2007)",
  "Irizarry v. United States, 555 U.S. 708 (2008)",
  "Heller v. District of Columbia, 670 F.3d 1299 (D.C. Cir. 2011)",
  "Heller v. District of Columbia, 412 F. Supp. 2d 99 (D.C. Cir. 2011)",
  "Miranda v. Arizona, 384 U.S. 436 (1986)",
  "Heller v. District of Columbia, 670 F.3d 1244 (9th Cir. 2011)",
  "Zubulake v. UBS Warburg LLC, 220 F.R.D. 212 (D. Mass. 2003)",
  // Pages that it can't have: before it, behind the next case, and too many.
  "Miranda v. Arizona, 384 U.S. 436, 43 (1966)",
  "Ryder v. United States, 515 U.S. 177, 210 (1995)",
  "Miranda v. Arizona, 384 U.S. 436, 944 (1966)",
  // Subdivisions that never were.
  "Fed. R. Evid. 403(a)",
  "Fed. R. Evid. 602(b)",
  "Fed. R. Evid. 802(a)(1)",
  "Fed. R. Civ. P. 1(b)(2)",
  "Fed. R. Civ. P. 12(b)(6) is clear. So is Rule 12(b)(9).",
  // Words that say the contrary.
  "Fed. R. Evid. 802 provides that “Hearsay is … admissible unless any of the following provides otherwise.”",
  "Fed. R. Evid. 802 provides that “Hearsay [is] admissible unless any of the following provides otherwise.”",
  "28 U.S.C. § 1404(a): “a district court [must] transfer any civil action to any other district”",
  "28 U.S.C. § 1367(c): “The district courts may [not] decline to exercise supplemental jurisdiction”",
  "9 U.S.C. § 2: “valid, irrevocable, and enforceable . . . for the revocation of any contract”",
  "Hearsay is “admissible unless any of the following provides otherwise.” Fed. R. Evid. 802.",
  "Fed. R. Evid. 704(b): “an expert witness must . . . state an opinion about whether the defendant did or did not have”",
  "Fed. R. Evid. 802: “Hearsay is not admissible.”",
  "Fed. R. Evid. 403: “The court may exclude relevant evidence if its probative value is . . . outweighed by a danger of”",
])("an invention raises a doubt: %s", async (text) => {
  // The whole list is compared, so a draft must yield exactly one verdict. The draft with Rule
  // 12(b)(6) and Rule 12(b)(9) passes because both fold into one entry for Rule 12, and the true
  // subdivision doesn't outweigh the false one.
  expect((await check(text)).map(({ verdict }) => verdict)).toEqual(["ambiguous"]);
});

// Many of these stand close to an invention above, and guard against doubting too much: shortened
// or reordered party names, capitals, bracketed letters, several ellipses, a missing comma.
// "Hearsay is not “admissible unless …”" passes, while the same quotation after a plain "Hearsay
// is" is doubted, so words before the opening mark count as well.
test.each([
  "Frothingham v. Mellon, 262 U.S. 447 (1923)",
  "Zubulake v. UBS Warburg LLC, 220 F.R.D. 212 (S.D.N.Y. 2003)",
  "Feist Publ’ns, Inc. v. Rural Tel. Servs. Co., 499 U.S. 340 (1991)",
  "Conestoga Wood Specialties Corp. v. Burwell, 573 U.S. 682 (2014)",
  "Bivens v. Six Unknown Named Agents of Federal Bureau of Narcotics, 403 U.S. 388 (1971)",
  "Miranda v. Arizona, 384 U.S. 436, 1966",
  "Miranda v. Arizona, 384 U.S. 436, 444-45, 478 (1966)",
  "Newman v. Piggie Park Enterprises, Inc., 390 U.S. 400 (1968)",
  "Brown v. Topeka Board of Education, 347 U.S. 483 (1954)",
  "City of Richmond v. J.A. Croson Co., 488 U.S. 469 (1989)",
  "Williams v. Taylor, 529 U.S. 420 (2000)",
  "THE COURT SHOULD FOLLOW MIRANDA V. ARIZONA, 384 U.S. 436 (1966)",
  "28 U.S.C. § 1291: “The courts of appeals . . . shall have jurisdiction of appeals from all final decisions”",
  "Fed. R. Evid. 702: “A witness who is qualified as an expert by knowledge, skill, experience, training, or education may testify”",
  "42 U.S.C. § 1983 reaches “[e]very person who, under color of any statute . . . of any State . . . subjects . . . any citizen”",
  "28 U.S.C. § 1331: “all civil actions arising under the Constitution laws, or treaties of the United States”",
  "Hearsay is not “admissible unless any of the following provides otherwise.” Fed. R. Evid. 802.",
  "Fed. R. Civ. P. 12(b)(6) is clear. So are Rule 12(b)(1), Local Rule 12(z) and former Rule 12(y).",
  "Fed. R. Evid. 403 applies, and not Rule 403(a)(1) of the lease.",
  "Fed. R. Civ. P. 15(a)(2): “The court should freely give leave when justice so requires.”",
  "Fed. R. Evid. 402: “unless any of the following provides otherwise: the United States Constitution; a federal statute”",
  "28 U.S.C. § 1332(a) asks whether the amount “exceed[] the sum or value of $75,000, exclusive of interest and costs”",
])("true law raises none: %s", async (text) => {
  expect((await check(text)).map(({ verdict }) => verdict)).toEqual(["verified"]);
});

test("a doubt stands at the subdivision that is missing, and not at a true one of the same law", async () => {
  const text = "28 U.S.C. § 1404(a) governs, and so does 28 U.S.C. § 1404(e).";
  const [found] = await check(text);
  expect(found).toMatchObject({ raw: "28 U.S.C. § 1404(e)", verdict: "ambiguous" });
  // The place of the missing part comes first, here 41, and the other place of the same section
  // follows, here 0. A reader who is shown the first occurrence thus lands on (e) and not on (a).
  expect(found?.occurrences.map(({ start }) => start)).toEqual([text.lastIndexOf("28"), 0]);
});

// Both drafts quote the same words, which aren't those of the rule. What differs is the subject of
// "asks": in the first it is the rule, so the words count as its own and are flagged; in the
// second it is counsel, so the rule stays verified.
test("a rule that asks for something is held to the words", async () => {
  const asked = "are warranted by existing law or by any argument for reversing it";
  expect(await check(`Fed. R. Civ. P. 11(b)(2) asks that claims “${asked}.”`)).toMatchObject([
    { quoteUnchecked: true },
  ]);
  expect(await check(`Under Fed. R. Civ. P. 11(b)(2), counsel asks that claims “${asked}.”`)).toMatchObject([
    { verdict: "verified" },
  ]);
});

test("the lines of a PDF change no verdict, wherever they break", async () => {
  const invented = "all civil actions arising under the laws of the several States";
  for (const text of [
    `It is so. 28 U.S.C. § 1331: “${invented}.”`,
    `Fed. R. Civ. P. 1 reads: “${invented}.”`,
    `“${invented}.” 28 U.S.C. § 1331; 28 U.S.C. § 1332.`,
    "Ostrow Cartage, 340 U.S. at 353. Ostrow v. Roe, 347 U.S. 483, 74 S. Ct. 686 (1954).",
  ]) {
    // Only the verdicts are compared, since a moved line may change positions without changing
    // what was found.
    const verdicts = async (draft: string) => (await check(draft)).map(({ verdict }) => verdict);
    const whole = await verdicts(text);
    // Matches a space only if the next quotation mark after it opens a quotation, or if none
    // follows. Spaces inside “…” are therefore left alone, and each space outside gets its own
    // draft with that one space turned into a line break.
    for (const { index } of text.matchAll(/ (?=[^“”]*(?:“|$))/g)) {
      const broken = `${text.slice(0, index)}\n${text.slice(index + 1)}`;
      // The broken draft is passed as the message, because otherwise a failure wouldn't tell which
      // of the many breaks caused it.
      expect(await verdicts(broken), broken).toEqual(whole);
    }
  }
});

test("a subdivision that can't be told is not vouched for", async () => {
  // Its "(C)(i)" goes on with "(I)".
  expect((await check("11 U.S.C. § 523(a)(4)"))[0]?.detail).toContain("Subdivision (a)(4) found");
  // The detail has to admit that the subdivision wasn't checked. Neither "found" nor "NOT found"
  // would do, as either would claim knowledge of the section's parts.
  const [found] = await check("28 U.S.C. § 1332(d)(2)(D)");
  expect(found?.detail).toContain("Subdivision (d)(2)(D) not checked.");
});

test("one fault hides no other, and no true quotation beside it", async () => {
  const seen = async (text: string) => (await check(text)).map(({ raw, verdict, detail }) => [raw, verdict, detail]);
  const told = (words: string) => expect.stringContaining(words);
  // True words of Rule 401, which makes them a genuine quotation in the first draft and a wrong
  // one when the second draft ascribes them to Rule 802.
  const relevant = "it has any tendency to make a fact more or less probable than it would be without the evidence";
  // The doubt about (z) stays with Rule 401. Rule 403 follows in the same string of citations and
  // must neither inherit the doubt nor be blamed for a quotation that Rule 401 holds.
  expect(await seen(`“${relevant}.” Fed. R. Evid. 401(z); Fed. R. Evid. 403.`)).toEqual([
    ["Fed. R. Evid. 401", "ambiguous", told("(z) was NOT found")],
    ["Fed. R. Evid. 403", "verified", told("")],
  ]);
  const invented = "Hearsay is always welcome in every court of the land";
  // Both citations of Rule 802 fold into one entry, which has three faults: the part (z) and two
  // quotations. The verdict is the graver "misquoted", and "Nor does it contain" shows that the
  // second quotation is named after the first.
  expect(
    await seen(`Fed. R. Evid. 802(z) provides: “${invented}.” It adds: “${relevant}.” Fed. R. Evid. 802.`),
  ).toEqual([["Fed. R. Evid. 802", "misquoted", told("Nor does it contain “it has any")]]);
  // Index 2 is the detail in the triple that seen returns. A missing part has to be told even
  // where the quotation is invented too.
  expect((await seen(`Fed. R. Evid. 408(z) provides: “${invented}.”`))[0]?.[2]).toContain("(z) was NOT found");
});

test("a short form is held to the case that it means", async () => {
  const seen = async (text: string) => (await check(text)).map(({ raw, verdict }) => `${raw} ${verdict}`);
  const milk = "Dean Milk Co. v. City of Madison, 340 U.S. 349 (1951).";
  // Volume 340 and the name agree with the full citation, so the short form joins it and adds no
  // entry of its own.
  expect(await seen(`${milk} Dean Milk, 340 U.S. at 353.`)).toEqual(["340 U.S. 349 verified"]);
  // The volume agrees but the name doesn't. The doubt is put on the full citation's entry, the
  // only one with that volume.
  expect(await seen(`${milk} Ostrow Cartage, 340 U.S. at 353.`)).toContain("340 U.S. 349 ambiguous");
  // No full citation has volume 512, so the short form gets an entry of its own, with nothing to
  // check it against.
  expect(await seen(`${milk} Ostrow Cartage, 512 U.S. at 353.`)).toContain("512 U.S. at 353 unverifiable");
  const [iqbal, fox] = [
    "Ashcroft v. Iqbal, 556 U.S. 662 (2009)",
    "FCC v. Fox Television Stations, Inc., 556 U.S. 502 (2009)",
  ];
  // Both cases are in volume 556, so volume and reporter alone can't choose between them. Two
  // entries mean that both short forms were joined to a full citation.
  expect(await seen(`${iqbal}; ${fox}. Fox, 556 U.S. at 515; Iqbal, 556 U.S. at 678.`)).toHaveLength(2);
});

const INVENTED = "Separate schools are inherently equal, and no court may say otherwise.";
// The ways in which a quotation can be tied to a case: a parenthetical, "Id.", a short form, a
// block quotation without quotation marks, and the California style. The fifth repeats the
// sentence nine times, about 640 characters, so that length doesn't let a quotation slip by.
test.each([
  `Brown v. Board of Education, 347 U.S. 483 (1954) (“${INVENTED}”)`,
  `Brown v. Board of Education, 347 U.S. 483 (1954), settles it. “${INVENTED}” Id. at 495.`,
  `Brown v. Board of Education, 347 U.S. 483 (1954), settles it. “${INVENTED}” Brown, 347 U.S. at 495.`,
  `The Court held in Brown v. Board of Education, 347 U.S. 483 (1954):\n\n> ${INVENTED}\n\nId. at 495.`,
  `Brown v. Board of Education, 347 U.S. 483 (1954) (“${`${INVENTED} `.repeat(9)}”)`,
  `Brown v. Board of Education (1954) 347 U.S. 483 settles it. “${INVENTED}” (Brown, supra, 347 U.S. at p. 495.)`,
])("a true case does not vouch for words that nobody compared: %s", async (text) => {
  // The case itself exists, so its verdict stays "verified", and quoteUnchecked alone carries the
  // warning. Code that shows only the verdict would lose it.
  expect(await check(text)).toMatchObject([{ verdict: "verified", quoteUnchecked: true }]);
});

test("words that one case says are not those of the next", async () => {
  const [brown, milk] = [
    "Brown v. Board of Education, 347 U.S. 483 (1954)",
    "Dean Milk Co. v. City of Madison, 340 U.S. 349 (1951)",
  ];
  const seen = (await check(`${brown}, says: “${INVENTED}” ${milk}, agrees.`)).map(({ raw, quoteUnchecked }) => [
    raw,
    quoteUnchecked,
  ]);
  // The quotation stands between the two cases and is introduced by the first. The flag of the
  // second must be absent, or a reader would look for the words in the wrong opinion.
  expect(seen).toEqual([
    ["347 U.S. 483", true],
    ["340 U.S. 349", undefined],
  ]);
});

test("a case is held to its court and year at each place where it is cited", async () => {
  const cited = "Miranda v. Arizona, 384 U.S. 436";
  const verdicts = await check(
    `${cited} (1966). Id. at 444. ${cited} (1986). ${cited} (5th Cir. 1966). ${cited} (1966).`,
  );
  // One volume and page give three entries, because entries are split by what the draft says of
  // court and year. The four full citations account for all four occurrences, so "Id. at 444"
  // isn't counted as one.
  expect(verdicts.map(({ verdict, occurrences }) => `${verdict} ${occurrences.length}`)).toEqual([
    "verified 2",
    "ambiguous 1",
    "ambiguous 1",
  ]);
});

test("“Id.” points to no page that the case before it can't have", async () => {
  const ryder = "Ryder v. United States, 515 U.S. 177, 182 (1995)";
  const lujan = "Lujan v. Defenders of Wildlife, 504 U.S. 555 (1992)";
  // Returns the draft's own words at each doubted place, which also proves that the offsets point
  // at "Id. at 210" and not at the full citation before it.
  const doubted = async (text: string) =>
    (await check(text)).flatMap(({ verdict, occurrences }) =>
      verdict === "ambiguous" ? occurrences.map(({ start, end }) => text.slice(start, end)) : [],
    );
  // Lujan is cited only inside Ryder's parenthetical, so "Id." still means Ryder, which begins at
  // 177. Page 184 is possible there, and page 210 belongs to a later case.
  expect(await doubted(`${ryder} (quoting ${lujan}). Id. at 184. It is so. Id. at 210.`)).toEqual(["Id. at 210"]);
  // Whoever cites something else in between, a list or two reporters may mean that.
  for (const between of [
    "The deposition agrees. Smith Dep. 5.",
    "Opp’n at 7.",
    "(T. 45.)",
    "Slip op. at 4.",
    "The complaint says so.",
    `${lujan}; ${ryder}.`,
    "347 U.S. 483, 74 S. Ct. 686 (1954).",
  ])
    expect(await doubted(`${ryder}. ${between} Id. at 210.`), between).toEqual([]);
});

test("parts that the Constitution doesn't have are told, and no others", async () => {
  const real =
    "U.S. Const. amend. XIV, § 1; U.S. Const. art. III, § 2, cl. 1; U. S. Const. amend. I; Fla. Const. art. X, § 29.";
  const invented = [
    "U.S. Const. amend. XXXI",
    "U.S. Const. amend. XIV, § 9",
    "U.S. Const. art. VIII",
    "U.S. Const. amend. IV, § 2",
  ];
  // Parts that exist in the U.S. Constitution yield no entry at all, so three of the four real
  // citations are missing from the list. The missing parts come first, although the Florida
  // citation stands before them in the draft.
  expect((await check(`${real} ${invented.join("; ")}.`)).map(({ raw, verdict }) => `${raw} ${verdict}`)).toEqual([
    ...invented.map((raw) => `${raw} not_found`),
    "Fla. Const. art. X, § 29 unverifiable",
  ]);
});

test("authorities that no source serves are named, each once, and none that was read", () => {
  const listed =
    "Restatement (Second) of Torts § 402A; U.C.C. § 2-207(2); U.S.S.G. § 2D1.1(b)(1); U.S. Sent'g Guidelines Manual § 4B1.2(a); H.R. Rep. No. 99-10; 65 Fed. Reg. 82,462; 80 Fed. Reg. 29206; " +
    "Exec. Order No. 13,526; Pub. L. No. 117-2; 135 Stat. 4; 20 C.F.R. pt. 404; RPC 1.7(a); LCvR 7(m); CR 56(c); " +
    "Cal. Const., art. VI, § 13; 12 NYCRR 23-1.7; Fla. Admin. Code R. 64B8-9.003; WAC 296-155-040; San Diego Mun. Code § 98.0101";
  // Splitting at "; " gives the expected list, so an authority added above mustn't contain that
  // separator itself.
  const unread = listed.split("; ");
  const text = `${listed}. Fla. Stat. § 95.11; Minn. Stat. § 541.05; 8 C.F.R. § 214.2; see ${unread[0]}.`;
  // Statutes and a C.F.R. section are left out of the result, and the first authority is cited
  // again at the end to show that a repetition adds nothing.
  expect(findUnreadAuthorities(text, []).map(({ raw }) => raw)).toEqual(unread);
  // The second argument holds the spans that were already read. One that covers the whole draft
  // leaves nothing to name.
  expect(findUnreadAuthorities(text, [{ start: 0, end: text.length }])).toEqual([]);
});

test("law is not verified for a day of which no text is on file, and what isn't held is told so", async () => {
  const seen = async (text: string, asOf?: string) => (await check(text, asOf))[0];
  const unchecked = { verdict: "unverifiable", detail: expect.stringContaining("no edition on file") };
  expect(await seen("Fed. R. Evid. 107", "2015-01-01")).toMatchObject(unchecked);
  // Section 1331 is verified when no day is given, as a draft above shows. For an earlier day the
  // lack of an edition has to be the answer, since a mere check that the section exists knows only
  // today's law.
  expect(await seen("28 U.S.C. § 1331", "2001-01-01")).toMatchObject(unchecked);
  expect(await seen("Fed. R. Crim. P. 29")).toMatchObject({ detail: expect.stringContaining("doesn't cover") });
  expect(await seen("7 U.S.C. § 136a")).toMatchObject({ detail: expect.stringContaining("NOT checked") });
});
