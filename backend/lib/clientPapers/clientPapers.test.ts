/*
 * Feeds invented letters, captions, records and call notes to the rule-based readers and compares
 * what comes out with exact expectations. Page texts pass through pagesOf into readNames, which
 * tells who plays which part, or into readDetails, which adds fields and suggestions once a client
 * is chosen; one test hands that result on to detailsFromModel. Many cases are variants of four
 * shared papers, made by replacing a phrase. A replacement whose phrase no longer occurs changes
 * nothing and raises no error, so the wording of the shared papers has to be kept in step with the
 * cases.
 */
import { expect, test } from "vitest";
import type { Id } from "../../_generated/dataModel";
import { readDetails } from "./details";
import { detailsFromModel } from "./readByModel";
import { readNames } from "./readByRules";

/**
 * The papers also print this name in capitals, and some captions sign without "LLP", so the cases
 * need a match that is looser than plain equality.
 */
const FIRM = "Whitcombe Hale LLP";
/**
 * The firm's own lawyer signs one letter and is addressed in another, yet no expected result lists
 * her among the parties.
 */
const OWN = ["Eleanor Whitcombe"];
/**
 * Each text becomes the first page of a document of its own, and the ids count from 1 in the order
 * of the arguments. The sources expected further down, such as "paper 2", depend on that order.
 */
const pagesOf = (...texts: string[]) =>
  texts.map((text, at) => ({ documentId: `paper ${at + 1}` as Id<"documents">, page: 1, text }));

/**
 * Two phone numbers stand here: the firm's in the letterhead and the client's under the client's
 * name. Only the second may become a detail of the client. The blank line after the email closes
 * the block that is read as the client's.
 */
const ENGAGEMENT = `WHITCOMBE HALE LLP
1200 Harbor Street, Washington, DC 20005
Telephone: (202) 555-0100

March 3, 2026

Tomás Herrera
614 Girard Street NW
Washington, DC 20001
Phone: (202) 555-0117
Email: tomas@mail.example

Dear Mr. Herrera:

Thank you for choosing us. This firm represents Tomás Herrera in his claim against Capital Couriers, Inc.

Sincerely,
Eleanor Whitcombe`;

/**
 * The case number stands in the right column, behind a wide gap. It is cut off when the parties
 * are read, but is still found because the number is searched for in the uncut lines. The street
 * under the first name tests that an address isn't taken into the name, which ends at the first
 * line that closes with a comma.
 */
const COMPLAINT = `SUPERIOR COURT OF THE DISTRICT OF COLUMBIA
Civil Division

TOMÁS HERRERA,
614 Girard Street NW
Washington, DC 20001
        Plaintiff,
v.                                        Case No. 2026-CAB-001482
CAPITAL COURIERS, INC.,
        Defendant.

On or about January 12, 2026, Plaintiff was struck by a van.

WHITCOMBE HALE LLP
Counsel for Plaintiff`;

/** From the other side's lawyer: every number in it is theirs. */
const OPPONENT = `BRANNIGAN & STOLL, P.C.
1900 K Street NW, Washington, DC 20006
Telephone: (202) 555-0199
d.stoll@brannigan.example

April 2, 2026

Eleanor Whitcombe
Whitcombe Hale LLP

Re: Claim No. KM-448812

Dear Ms. Whitcombe:

We represent Capital Couriers, Inc. in this matter. Call me at (202) 555-0199.

Sincerely,
Daniel Stoll`;

/**
 * The surname comes first here, and the date of birth shares the line with the name, so both have
 * to be taken from one line. The phone number is the same as in the engagement letter, which lets
 * the two papers agree on it. The witness has the client's surname but is another person.
 */
const RECORD = `EMERGENCY DEPARTMENT
Patient: HERRERA, Tomás A.   DOB: 02/14/1979
Employer: Union Kitchen Supply
Phone: (202) 555-0117
Insurance: Keystone Mutual

Chief complaint: struck by a van
Witness: Lucía Herrera`;

// A row holds a title, the texts of the papers and the names expected under each role. "client" is
// a person the papers show the firm to act for; "candidate" is one they put forward as client or
// patient without showing that. The comparison is of the whole object, so a name under a role that
// the row doesn't mention fails as well, apart from the two exceptions made below.
test.each([
  ["a letter of engagement", [ENGAGEMENT], { client: "Tomás Herrera", adverse: ["Capital Couriers, Inc."] }],
  [
    "a letter of engagement to somebody who speaks for a company",
    [
      ENGAGEMENT.replace("Tomás Herrera\n", "Tomás Herrera\nNorthgate Dental Group, P.C.\n").replace(
        /Thank you.*\n/,
        "Thank you for asking Whitcombe Hale LLP (the “Firm”) to represent Northgate Dental Group, P.C. (“Northgate”) in this lawsuit. This letter sets out the terms of our engagement. We will represent Northgate only.\n",
      ),
    ],
    { client: "Northgate Dental Group, P.C.", other: ["Tomás Herrera"] },
  ],
  [
    "our own signature under a complaint",
    [COMPLAINT],
    { client: "Tomás Herrera", adverse: ["Capital Couriers, Inc."] },
  ],
  [
    "an opponent's letter, which never makes one of us the client",
    [OPPONENT],
    { adverse: ["Capital Couriers, Inc."], opposing_counsel: ["Brannigan & Stoll, P.C.", "Daniel Stoll"] },
  ],
  [
    "a hospital's record, which says whom it is about, not for whom we act",
    [RECORD],
    { candidate: "Tomás A. Herrera", witness: ["Lucía Herrera"], insurer: ["Keystone Mutual"] },
  ],
  [
    "a letter that names the other side in passing",
    [ENGAGEMENT.replace("Capital Couriers, Inc.", "Capital Couriers, Inc. and Alan Petty. Please call us.")],
    { client: "Tomás Herrera", adverse: ["Capital Couriers, Inc.", "Alan Petty"] },
  ],
  [
    "a letter to somebody who is sued",
    [ENGAGEMENT.replace(/This firm.*/, "We looked at the lawsuit against Tomás Herrera.")],
    { other: ["Tomás Herrera"] },
  ],
  [
    "a letter of the firm to nobody in particular",
    [ENGAGEMENT.replace("Dear Mr. Herrera:", "To whom it may concern:")],
    { client: "Tomás Herrera", adverse: ["Capital Couriers, Inc."] },
  ],
  [
    "notes of a call, with the address behind the name",
    ["Client: Rosa Quint, 14 Elm Street, Washington, DC. Phone (202) 555-0177\nOpposing party: Harbor Holdings LLC"],
    { candidate: "Rosa Quint", adverse: ["Harbor Holdings LLC"] },
  ],
  [
    "the firm's own form",
    ["Client: Rosa Quint\nOpposing party: Harbor Holdings LLC\nOpposing counsel: Dan Pike"],
    { candidate: "Rosa Quint", adverse: ["Harbor Holdings LLC"], opposing_counsel: ["Dan Pike"] },
  ],
  ["a record in one line", ["Patient: Rosa Quint DOB: 02/14/1979 Home phone: none"], { candidate: "Rosa Quint" }],
  [
    "a record with a number behind the name",
    ["Patient: Rosa Quint MRN 0093127 Arrival: 18:20"],
    { candidate: "Rosa Quint" },
  ],
  ["a name that is a form's word, too", ["Patient: Rosa Chart, 12 Elm Street"], { candidate: "Rosa Chart" }],
  [
    "a caption signed by somebody else",
    [COMPLAINT.replace("WHITCOMBE HALE LLP", "OTHER & SONS LLP")],
    { opposing_counsel: ["Other & Sons LLP"], other: ["Tomás Herrera", "Capital Couriers, Inc."] },
  ],
  [
    "a caption in one line, with the firm for the defence",
    [
      "IN THE CIRCUIT COURT\nMARA VELT, Plaintiff, v. HARLOW FREIGHT LINES, a Utah corporation, Defendant.\n\nWhitcombe Hale\nAttorneys for Defendant",
    ],
    { client: "Harlow Freight Lines", adverse: ["Mara Velt"] },
  ],
  [
    "two clients, of whom neither is the one",
    [COMPLAINT.replace("TOMÁS HERRERA,", "TOMÁS HERRERA and LUCÍA HERRERA, et al.,")],
    { adverse: ["Capital Couriers, Inc."], clients: ["Tomás Herrera", "Lucía Herrera"] },
  ],
  [
    "an opponent's letter that speaks of our client",
    [
      OPPONENT.replace("Re: Claim", "Re: Your client Tomás Herrera; Claim").replace(
        "Call me",
        "Your client, Tomás Herrera, was not hurt. Call me",
      ),
    ],
    {
      client: "Tomás Herrera",
      adverse: ["Capital Couriers, Inc."],
      opposing_counsel: ["Brannigan & Stoll, P.C.", "Daniel Stoll"],
    },
  ],
  [
    "an order, whose judge speaks of counsel and is none",
    ["Counsel for Plaintiff shall initiate the call.\n\nBY THE COURT:\n\n/s/ M. K. Sorensen, J."],
    {},
  ],
  [
    "a caption with a company and others in one line",
    [COMPLAINT.replace("CAPITAL COURIERS, INC.,", "ALAN PETTY, CAPITAL COURIERS, INC., and KERN SURETY COMPANY,")],
    { client: "Tomás Herrera", adverse: ["Alan Petty", "Capital Couriers, Inc.", "Kern Surety Company"] },
  ],
  [
    'a caption with a company that has an "and" in its name',
    [COMPLAINT.replace("CAPITAL COURIERS, INC.,", "HARLOW AND SONS FREIGHT, INC.,")],
    { client: "Tomás Herrera", adverse: ["Harlow and Sons Freight, Inc."] },
  ],
  [
    "a caption with several on one side",
    [COMPLAINT.replace("CAPITAL COURIERS, INC.,", "ALAN PETTY,\n12 Low Road\n\n     and\n\nCAPITAL COURIERS, INC.,")],
    { client: "Tomás Herrera", adverse: ["Alan Petty", "Capital Couriers, Inc."] },
  ],
  [
    "a caption whose right column got between the names",
    [
      "SUPERIOR COURT\nANNA VELDT,\nPlaintiff,\nv.\nCase No. 24-C-26-000317\nHARLOW FREIGHT CORPORATION,\nand\nALAN PETTY,\nDefendants.\n\nWhitcombe Hale\nAttorneys for Plaintiff",
    ],
    { client: "Anna Veldt", adverse: ["Harlow Freight Corporation", "Alan Petty"] },
  ],
  [
    "a caption without a versus",
    [
      "SUPERIOR COURT\n\nANNA VELDT,\n     Petitioner,\nand\nJAN VELDT,\n     Respondent.\n\nWhitcombe Hale\nAttorneys for Petitioner",
    ],
    { client: "Anna Veldt", adverse: ["Jan Veldt"] },
  ],
  ["prose without names", ["The driver struck Plaintiff.\nNobody called the Defendant"], {}],
])("names in %s", (_, texts, expected) => {
  // No client is chosen here, so the roles come from the papers alone.
  const { client, candidate, parties } = readNames(pagesOf(...texts), FIRM, OWN);
  const found: Record<string, unknown> = {
    ...(client && { client: client.name }),
    ...(candidate && { candidate: candidate.name }),
  };
  // The order of roles doesn't matter to the comparison, but the order of names within a role
  // does.
  for (const role of ["adverse", "opposing_counsel", "witness", "insurer", "other"]) {
    const names = parties.filter((party) => party.role === role).map(({ name }) => name);
    // An empty list is left out because toEqual would tell it from a missing key. Where there is a
    // candidate, "other" isn't compared, so those rows prove nothing about it.
    if (names.length > 0 && (role !== "other" || !candidate)) found[role] = names;
  }
  // Two or more clients are listed under a key of their own, as in the row where two plaintiffs
  // are joined by "and" and no single client is expected. One alone is left to the "client" key.
  const clients = parties.filter(({ role }) => role === "client").map(({ name }) => name);
  if (clients.length > 1) found.clients = clients;
  expect(found).toEqual(expected);
});

// Covers both directions: two forms of a name are joined while they can mean one person, and kept
// apart once a single paper uses both for different people.
test("a client with and without her middle name is one, unless a paper names both", () => {
  // The full name occurs twice in the letter, in the address and in the text, so both have to be
  // replaced; the salutation has the surname alone and is changed separately.
  const letter = ENGAGEMENT.replaceAll("Tomás Herrera", "Theodora Blackwell").replace("Mr. Herrera", "Ms. Blackwell");
  const sheet = `INTAKE SHEET\nClient: Theodora Jane Blackwell\nDOB: 02/14/1979\nEmail: theo@mail.example`;
  // Looks through all roles, so a second form of the name would be noticed whatever role it was
  // given.
  const clientsIn = (...texts: string[]) =>
    readNames(pagesOf(...texts), FIRM, OWN).parties.filter(({ name }) => name.includes("Blackwell"));
  // The letter has the short form and the sheet the long one; the long one is kept.
  expect(clientsIn(letter, sheet).map(({ name }) => name)).toEqual(["Theodora Jane Blackwell"]);
  // Whichever form the user settles on, the facts of both papers must be reached. The date of
  // birth stands under the long form only, so choosing the short one tests that the sheet still
  // counts as the client's.
  for (const chosen of ["Theodora Jane Blackwell", "Theodora Blackwell"]) {
    const { fields, parties } = readDetails(pagesOf(letter, sheet), chosen, FIRM, OWN);
    expect(fields.find(({ key }) => key === "client.dateOfBirth")?.value).toBe("1979-02-14");
    // The client is listed under the name as it was chosen, and the other form must not come back
    // as a further party.
    expect(parties.map(({ name }) => name)).toEqual([chosen, "Capital Couriers, Inc."]);
  }
  // The same sheet now gives the short form to a spouse, so the two names can no longer be one
  // person.
  expect(clientsIn(letter, `${sheet}\nSpouse: Theodora Blackwell\nWitness: Theodora Blackwell`)).toHaveLength(2);
});

// The opponent's letter comes first on purpose of order: its phone number is met before the
// client's and must still be passed over.
test("the client's details come from where the papers speak of the client, and name that paper", () => {
  const { fields, suggested, parties } = readDetails(
    pagesOf(OPPONENT, ENGAGEMENT, COMPLAINT, RECORD),
    "Tomás Herrera",
    FIRM,
    OWN,
  );
  // The order is that in which readDetails puts the fields together. The phone number stands in
  // papers 2 and 4 alike, and the source of the first is kept. Dates come out with the year first:
  // 02/14/1979 becomes 1979-02-14.
  expect(fields.map(({ key, value, source }) => [key, value, source?.documentId])).toEqual([
    ["client.phone", "(202) 555-0117", "paper 2"],
    ["client.email", "tomas@mail.example", "paper 2"],
    ["client.dateOfBirth", "1979-02-14", "paper 4"],
    ["client.employer", "Union Kitchen Supply", "paper 4"],
    ["client.address", "614 Girard Street NW, Washington, DC 20001", "paper 2"],
    ["matter.caseNumber", "2026-CAB-001482", "paper 3"],
    ["matter.court", "Superior Court of the District of Columbia", "paper 3"],
    ["matter.state", "DC", "paper 3"],
    ["matter.incidentDate", "2026-01-12", "paper 3"],
    ["otherSide.claimNumber", "KM-448812", "paper 1"],
  ]);
  // A person is called by the last name and a company by its full name. The court counts as a
  // state court since its heading has neither "United States" nor "federal".
  expect(suggested).toMatchObject({ matterName: "Herrera v. Capital Couriers, Inc.", courtSystem: "state" });
  // The pattern would also catch the firm and its lawyer, so this shows that neither became a
  // party, while the relative with the same surname remains.
  expect(parties.filter(({ name }) => /Whitcombe|Herrera/.test(name)).map(({ name }) => name)).toEqual([
    "Tomás Herrera",
    "Lucía Herrera",
  ]);
});

test("notes of a call may tell all about the client in one line, and then of others", () => {
  // Behind the name the line falls into three parts: the address, the phone with the email, and a
  // sentence about somebody else. The third doesn't begin like a fact of the client's, so reading
  // stops there and the number ending in 0199 is not taken.
  const line =
    "Client: Rosa Quint, 14 Elm Street, Washington, DC 20009. Phone (202) 555-0177, rosa@mail.example. Her boss has (202) 555-0199";
  const { fields } = readDetails(
    pagesOf(`INTAKE\n${line}\nOpposing party: Capital Couriers, Inc.`),
    "Rosa Quint",
    FIRM,
  );
  expect(fields.map(({ key, value }) => [key, value])).toEqual([
    ["client.phone", "(202) 555-0177"],
    ["client.email", "rosa@mail.example"],
    ["client.address", "14 Elm Street, Washington, DC 20009"],
  ]);
});

// With a stranger's signature the firm's side can't be told from the paper, so the chosen client's
// place in the caption has to decide.
test("the client's place in a caption shows the other side, whoever signed it", () => {
  const pages = pagesOf(COMPLAINT.replace("WHITCOMBE HALE LLP", "OTHER & SONS LLP"));
  const rolesFor = (client: string) =>
    Object.fromEntries(readDetails(pages, client, FIRM, OWN).parties.map(({ name, role }) => [name, role]));
  // The name is typed without its accent and must still match.
  expect(rolesFor("Tomas Herrera")).toMatchObject({ "Capital Couriers, Inc.": "adverse" });
  // The company is named without "Inc." and must still match, this time from the defendant's side.
  expect(rolesFor("Capital Couriers")).toMatchObject({ "Tomás Herrera": "adverse" });
  // Somebody who isn't in the caption gives no side to start from, so both parties stay "other".
  expect(rolesFor("Lucía Vega")).toMatchObject({ "Tomás Herrera": "other", "Capital Couriers, Inc.": "other" });
  const nameFor = (client: string) => readDetails(pages, client, FIRM, OWN).suggested.matterName;
  // The client is the defendant here, and the plaintiff still comes first in the matter's name.
  expect(nameFor("Capital Couriers, Inc.")).toBe("Herrera v. Capital Couriers, Inc.");
  // The model's answer gives the company the role "other", although the rules know it as the
  // adverse party.
  const answer = JSON.stringify({
    parties: [{ name: "Capital Couriers, Inc.", role: "other", paper: 1, quote: "CAPITAL COURIERS, INC." }],
  });
  const byRules = readDetails(pages, "Tomás Herrera", FIRM, OWN);
  const read = detailsFromModel(answer, pages, byRules, OWN);
  // The role found by the rules outlasts the vaguer one in the model's answer.
  expect(read.parties.find(({ name }) => name === "Capital Couriers, Inc.")?.role).toBe("adverse");
});

// The number has blanks within it and a judge's name behind it, so reading must neither stop at
// the first blank nor run on into the name.
test("a case number that the court writes in three words is read whole", () => {
  const { fields } = readDetails(
    pagesOf(COMPLAINT.replace("2026-CAB-001482", "2021 DRB 001874   Judge Whitaker")),
    "Tomás Herrera",
    FIRM,
    OWN,
  );
  expect(fields.find(({ key }) => key === "matter.caseNumber")?.value).toBe("2021 DRB 001874");
});

test("a complaint for divorce opens a family matter, and a mention of one doesn't", () => {
  const typeOf = (text: string) => readDetails(pagesOf(text), "Tomás Herrera", FIRM, OWN).suggested.matterType;
  // The title stands at the start of its line, after blanks, which is what marks the paper as one
  // that opens such a case.
  expect(typeOf("TOMÁS HERRERA, Plaintiff,\nv.\nANN LEE, Defendant.\n\n  COMPLAINT FOR DIVORCE WITH CHILDREN")).toBe(
    "family",
  );
  // Here the same kind of words stand in the middle of a sentence, and no type is suggested.
  expect(typeOf("The will was signed after her petition for divorce was dismissed.")).toBeUndefined();
});

test("a judge who stands beside a party's name is no party", () => {
  const namesIn = (text: string) =>
    readDetails(pagesOf(text), "Tomás Herrera", FIRM, OWN).parties.map(({ name }) => name);
  // One blank parts the company from the judge, too little for a column gap. The cut is made at
  // the comma before "Hon." instead.
  const beside = COMPLAINT.replace("INC.,", "INC., Hon. Miriam T. Castellano");
  // The unchanged complaint is the measure, so the test holds even if the names come to be written
  // otherwise.
  expect(namesIn(beside)).toEqual(namesIn(COMPLAINT));
});

test("what papers leave open, or tell in two ways, stays open", () => {
  const fieldsOf = (...texts: string[]) =>
    readDetails(pagesOf(...texts), "Tomás Herrera", FIRM, OWN).fields.map(({ key }) => key);
  // The letter is full of the other side's details, and none of them may be put down to the
  // client.
  expect(fieldsOf(OPPONENT)).toEqual(["otherSide.claimNumber"]);
  // The two letters differ in the last digit of the client's phone, so neither number is offered.
  expect(fieldsOf(ENGAGEMENT, ENGAGEMENT.replace("555-0117", "555-0118"))).not.toContain("client.phone");
  const other = COMPLAINT.replace("001482", "009999");
  expect(fieldsOf(COMPLAINT, other)).not.toContain("matter.caseNumber");
  // Two numbers leave the field open, and the conflict is reported separately so that it isn't
  // lost.
  expect(readDetails(pagesOf(COMPLAINT, other), "Tomás Herrera", FIRM).multipleMatters).toBeDefined();
});
