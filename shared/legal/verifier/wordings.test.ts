import { afterAll, beforeAll, expect, test } from "vitest";
import { startGateway } from "../../../local/services/gateway";
import { transportTo } from "./testing";
import { verifyCitationsInText } from "./verify";

let gateway: Awaited<ReturnType<typeof startGateway>>;
beforeAll(async () => {
  gateway = await startGateway({ verifyToken: async () => "invalid", serviceKey: "test" });
});
afterAll(() => gateway.stop());

const verdictsOf = async (text: string) => {
  const verdicts = await verifyCitationsInText(text, { transport: transportTo(gateway.url, "test") });
  return verdicts.map(({ verdict }) => verdict);
};

const TRUE_WORDS =
  "district courts shall have original jurisdiction of all civil actions arising under the Constitution";
const INVENTED = "district courts shall hear every claim that a citizen of good standing may wish to bring";

test.each([
  "Congress wrote “@” into 28 U.S.C. § 1331.",
  "Congress wrote “@” into § 1331. See 28 U.S.C. § 1331.",
  "28 U.S.C. § 1331 settles it. There we find: “@.”",
  "28 U.S.C. § 1331 governs.\n\nThe statute provides: “@.”",
  "28 U.S.C. § 1331 and 28 U.S.C. § 1332 provide: “@.”",
  "28 U.S.C. § 1331 and 28 U.S.C. § 1332 govern. One of them has this to offer: “@.”",
  "Look no further than 28 U.S.C. § 1331, whose drafters chose “@” with care.",
  "The answer is in 28 U.S.C. § 1331. “@”: nothing could be plainer.",
  "With 28 U.S.C. § 1331 the legislature announced that “@.”",
  "Since 1875 the rule has been “@,” and 28 U.S.C. § 1331 keeps it.",
  "Jurisdiction rests on 28 U.S.C. § 1331 (as amended). The key passage: “@.”",
  "Anyone who opens 28 U.S.C. § 1331 meets “@” at once.",
  "“@” — thus 28 U.S.C. § 1331.",
  "“@.” So runs 28 U.S.C. § 1331.",
  "Plaintiff relies on 28 U.S.C. § 1331. Its promise that “@” is kept here.",
  "Thanks to 28 U.S.C. § 1331, “@.”",
  "What does 28 U.S.C. § 1331 demand? That “@.”",
])("words that may be a section's are looked for in it: %s", async (wording) => {
  const [ofTrue, ofInvented] = [
    await verdictsOf(wording.replace("@", TRUE_WORDS)),
    await verdictsOf(wording.replace("@", INVENTED)),
  ];
  expect(new Set(ofTrue)).toEqual(new Set(["verified"]));
  expect(ofInvented).not.toContain("verified");
});

test.each([
  "28 U.S.C. § 1331 applies. The foreman told her that “@.”",
  "28 U.S.C. § 1331 applies. His email was short: “@.”",
  "28 U.S.C. § 1331 applies. The complaint puts it so: “@.” (Compl. ¶ 12.)",
  "28 U.S.C. § 1331 applies. A plaintiff hopes that “@.” Lopez, supra, at 561.",
  "28 U.S.C. § 1331 applies.\n\nThe sign at the gate was plain: “@.”",
])("words of somebody else raise no doubt about a section: %s", async (wording) => {
  expect(await verdictsOf(wording.replace("@", INVENTED))).toEqual(["verified"]);
});

const OF_CONSTITUTION =
  "nor shall any State deprive any person of life, liberty, or property, without due process of law";

test.each<[wording: string, ofTrue: string, ofInvented: string]>([
  ["“@.” U.S. Const. amend. XIV, § 1.", "verified", "misquoted"],
  ["U.S. Const. amend. XIV, § 1: “@.”", "verified", "misquoted"],
  ["The Constitution binds. The Fourteenth Amendment provides that “@.”", "verified", "misquoted"],
  ["Congress is bound. The Fourteenth Amendment provides: “@.”", "verified", "misquoted"],
  ["Congress is bound. The First Amendment to the Lease is not. The First Amendment provides: “@.”", "", ""],
  ["The Constitution binds. Under the Fourteenth Amendment no State may “@.”", "", "unverifiable"],
  ["The Fourteenth Amendment to the Constitution was ratified in 1868. It promises that “@.”", "", "unverifiable"],
  ["Fla. Const. art. I, § 9 (“@”).", "unverifiable,unverifiable", "unverifiable,unverifiable"],
  ["“@.” Art. I, § 9, Fla. Const.", "unverifiable,unverifiable", "unverifiable,unverifiable"],
  ["Section 1441(b) provides “@.”", "unverifiable", "unverifiable"],
  ["Section 1441(b) provides “@.” 28 U.S.C. § 1331 governs.", "verified,unverifiable", "verified,unverifiable"],
  ["Removal is proper where “@.” § 1441(b).", "unverifiable", "unverifiable"],
  ["The statute provides: “@.”", "unverifiable", "unverifiable"],
  ["Section 5.2 of the lease provides: “@.”", "", ""],
  ["Article V provides: “@.”", "", ""],
  ["The lease was changed by its First Amendment, which provides: “@.”", "", ""],
  ["The witness said that “@.”", "", ""],
])("words of a law that no source serves are compared or told of: %s", async (wording, ofTrue, ofInvented) => {
  expect((await verdictsOf(wording.replace("@", OF_CONSTITUTION))).join()).toBe(ofTrue);
  expect((await verdictsOf(wording.replace("@", INVENTED))).join()).toBe(ofInvented);
});

test.each([
  "Relief under Fed. R. Civ. P. 60(b)(6) requires “extraordinary circumstances.” Gonzalez v. Crosby, 545 U.S. 524 (2005).",
  "Relief under Fed. R. Civ. P. 60(b)(6) requires a showing of “extraordinary circumstances.”",
  "Fed. R. Civ. P. 8(a)(2) requires “more than an unadorned, the-defendant-unlawfully-harmed-me accusation.” Iqbal, 556 U.S. at 678.",
  "42 U.S.C. § 1983 “is not itself a source of substantive rights.” Albright v. Oliver, 510 U.S. 266, 271 (1994).",
  "28 U.S.C. § 1331 provides that “the * * * courts shall have original jurisdiction of all civil actions.”",
])("what courts say of a section is not held against it, nor are stars for words left out: %s", async (text) => {
  expect((await verdictsOf(text))[0]).toBe("verified");
});

test.each([
  "Twombly, 550 U.S. at 555, holds so: “@.” Conley, 355 U.S. at 47 (quoting 28 U.S.C. § 1331).",
  "Section 1 of the FAA is blunt: “@.” 28 U.S.C. § 1331.",
  "The rule is old: “@.”1\n\nMuch else is said.\n\n1 28 U.S.C. § 1331.",
  "The rule is old: “@.”[1]\n\nMuch else is said.\n\n[1] 28 U.S.C. § 1331.",
  "''The @.'' 28 U.S.C. § 1331.",
  "28 U.S.C. § 1331 reads as follows:\n\n    The courts that the law of this land calls\n    @.\n\nThat is plain.",
  "28 U.S.C. § 1331 reads as follows:\n\n(a) The @.\n\nThat is plain.",
])("invented words are no section's, wherever it is cited: %s", async (wording) => {
  expect((await verdictsOf(wording.replace("@", INVENTED))).at(-1)).not.toBe("verified");
});

test("a section cited by its number answers for the words beside it, however far its full citation is", async () => {
  const wording = `28 U.S.C. § 1331 governs.\n\n${"Much else is said here. ".repeat(40)}\n\nThe courts are open where “@” in this sense, § 1331, and so it is.`;
  expect(await verdictsOf(wording.replace("@", TRUE_WORDS))).toEqual(["verified"]);
  expect(await verdictsOf(wording.replace("@", INVENTED))).toEqual(["unverifiable"]);
});

test("of words beside a case it is said that they were not compared", async () => {
  for (const wording of ["In @, the Court held that “*.”", "@, is clear. It says “*.”", "“*” is the rule of @."]) {
    const text = wording.replace("@", "South Dakota v. Dole, 483 U.S. 203 (1987)").replace("*", INVENTED);
    const [verdict] = await verifyCitationsInText(text, { transport: transportTo(gateway.url, "test") });
    expect(verdict?.detail).toContain("NOT compared");
  }
});

test.each<[isConfirmed: boolean, text: string]>([
  [false, "People v. Dole, 483 U.S. 203 (1987)"],
  [false, "Commonwealth v. Dole, 483 U.S. 203 (1987)"],
  [false, "South Dakota v. Acme Dole Co., 483 U.S. 203 (1987)"],
  [false, "South Dakota v. Zezi, 483 U.S. 203 (1987)"],
  [false, "Dole v. Dole, 483 U.S. 203 (1987)"],
  [false, "In re Acme Dole, 483 U.S. 203 (1987)"],
  [false, "Acme's rule (483 U.S. 203) is strict."],
  [false, "The Acme test (483 U.S. 203) is strict."],
  [false, "Acme’s three-part test, 483 U.S. 203, is strict."],
  [false, "The rule is strict. 483 U.S. 203 (Acme)."],
  [false, "The rule is strict. 483 U.S. 203 (CSX Transp., Inc. v. McBride)."],
  [true, "as South Dakota v. Dole held, 483 U.S. 203 (1987)"],
  [false, "The rule is strict. 483 U.S. 203, 207 (1987) (Acme Holdings)."],
  [false, "Acme controls (483 U.S. 203)."],
  [false, "The doctrine of the famous Acme case, 483 U.S. 203, is strict."],
  [false, "Twombly, 483 U.S. 203, is strict."],
  [false, "Brown v. Acme Board of Education, 347 U.S. 483 (1954)"],
  [true, "South Dakota v. Dole, 483 U.S. 203 (1987)"],
  [true, "the Court’s South Dakota v. Dole decision, 483 U.S. 203 (1987), is strict."],
  [true, "That is settled—South Dakota v. Dole, 483 U.S. 203 (1987)—and strict."],
  [true, "State v. Dole, 483 U.S. 203 (1987)"],
  [true, "S. Dakota v. Dole, 483 U.S. 203, 207 (1987)"],
  [true, "South Dakota v. Dole, Secretary of Transportation, 483 U.S. 203 (1987)"],
  [true, "Dole's rule (483 U.S. 203) is strict."],
  [true, "The Dole test (483 U.S. 203) is strict."],
  [true, "The rule is strict. 483 U.S. 203 (Dole)."],
  [true, "The rule is strict. 483 U.S. 203 (1987) (O'Connor, J., dissenting)."],
  [true, "Florida's highway money and Congress's power over it (483 U.S. 203) are at issue."],
  [true, "Congress may set conditions (483 U.S. 203)."],
  [true, "Brown v. Board of Education of Topeka, 347 U.S. 483 (1954)"],
  [true, "Oliver Brown v. Board of Education of Topeka, 347 U.S. 483 (1954)"],
  [true, "Brown v. Bd. of Educ., 347 U.S. 483 (1954)"],
])("a case is confirmed by its own name only (%s): %s", async (isConfirmed, text) => {
  expect(await verdictsOf(text)).toEqual([isConfirmed ? "verified" : "ambiguous"]);
});
