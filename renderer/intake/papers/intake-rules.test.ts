/*
 * Runs the intake's pure rules on small made-up papers, with no backend and no rendering. The
 * cases follow the order of an intake: who may be the client, which names are checked, which hits
 * need an answer, how the answers are gathered, and how the form is built and sent. Roles and
 * ranks come from the real table in `read-roles`, so a change there can alter the expected lists
 * here. The last test carries one form from `buildForm` through `countBlanks` to `toConfirmArgs`.
 */
import { expect, test } from "vitest";
import type { Id } from "../../../backend/_generated/dataModel";
import {
  checkedNames,
  checkResult,
  clientOptions,
  conflictAnswer,
  namesIn,
  namesReadCoverage,
  openHits,
  type ReviewHit,
  rolesBeside,
  rolesOnRecord,
  sameClientHits,
  whatWasChecked,
} from "./intake-rules";
import type { ReadRole, ReadSource } from "./read-roles";
import { buildForm, countBlanks, toConfirmArgs } from "./review-form";

const source: ReadSource = { documentId: "d" as Id<"documents">, page: 1, quote: "words" };
/**
 * Names each person after their role, "the witness" for a witness, so an expected list of names
 * shows at once which roles got through.
 */
const people = (...roles: ReadRole[]) => roles.map((role) => ({ name: `the ${role}`, role, source }));
const [p1, p2, p3] = ["p1", "p2", "p3"] as Id<"parties">[];
// Narrows the ids for the type checker, which may take destructured array items as possibly
// undefined.
if (!p1 || !p2 || !p3) throw new Error();

test("who may be the client", () => {
  const parties = people("witness", "adverse", "insurer", "other", "client", "opposing_counsel");
  const names = (proposal: Parameters<typeof clientOptions>[0]) => clientOptions(proposal).map(({ name }) => name);
  // Witness and opposing counsel have no rank and drop out. "Other" and "client" share rank 1 and
  // keep their order in the papers, adverse follows with 2, and the insurer with 3 falls to the
  // limit of three.
  expect(names({ parties })).toEqual(["the other", "the client", "the adverse"]);
  // A candidate gets rank 0 by name, which puts even a role without a rank first.
  expect(names({ parties, candidate: { name: "the opposing_counsel" } })[0]).toBe("the opposing_counsel");
  // A candidate whom the parties don't list adds no option, as options are made from the parties
  // alone.
  expect(names({ parties, candidate: { name: "Nobody" } })).not.toContain("Nobody");
  // A proven client stands alone. No basis is given here, so the quote is taken from the party of
  // that name.
  expect(clientOptions({ parties, client: { name: "the client" } })).toEqual([
    { name: "the client", role: "client", quote: "words" },
  ]);
  // The chosen name leads and isn't repeated. Nobody here has a side, so the others are decided by
  // role, and "the client" and "the witness" stay out.
  expect(checkedNames("the other", parties)).toEqual([
    "the other",
    "the adverse",
    "the insurer",
    "the opposing_counsel",
  ]);
});

test("a caption that nobody of the firm signed shows the other side as soon as the client is chosen", () => {
  const parties = [
    { name: "Ann Lee", role: "other" as const, side: "plaintiff" as const, source },
    { name: "Bo Lee", role: "adverse" as const, side: "plaintiff" as const, source },
    { name: "Harlow Freight", role: "client" as const, side: "defendant" as const, source },
  ];
  // "ann lee" finds Ann's side in spite of the small letters. Bo stands on the same side and turns
  // from adverse to other, while Harlow, across from them, turns from client to adverse.
  expect(rolesBeside("ann lee", parties).map(({ role }) => role)).toEqual(["other", "other", "adverse"]);
  expect(checkedNames("Ann Lee", parties)).toEqual(["Ann Lee", "Harlow Freight"]);
  // With no parties there is no adverse name among those checked, so the sentence has to admit
  // that no other side was found.
  expect(whatWasChecked(["Ann Lee"], [])).toMatch(
    /^Tolvo checked Ann Lee against .* Tolvo found no other side in the files/,
  );
  expect(whatWasChecked(["Ann Lee", "Harlow Freight"], rolesBeside("Ann Lee", parties))).toBe(
    "Tolvo checked Ann Lee and Harlow Freight against every party in your firm's records.",
  );
  expect(checkedNames("Harlow Freight", parties)).toEqual(["Harlow Freight", "Ann Lee", "Bo Lee"]);
  // No caption names this client, so they may stand on either side and everybody with a side is
  // checked, Harlow included, whose role alone would not call for it.
  expect(checkedNames("Somebody Else", parties)).toEqual(["Somebody Else", "Ann Lee", "Bo Lee", "Harlow Freight"]);
});

test("that an existing client is a client is no conflict; what else they are is", () => {
  const hit = (matchedPartyId: Id<"parties">, ...roles: ReviewHit["roles"]): ReviewHit => ({
    matchedPartyId,
    matchedPartyName: "Ann Lee",
    matchedQueryName: "Ann Lee",
    matchType: "exact",
    roles,
    matters: 1,
  });
  // Three records under one name: a mere client, a client who is also a witness, and an opponent.
  const hits = [hit(p1, "client"), hit(p2, "client", "witness"), hit(p3, "opposing_party")];
  expect(sameClientHits(hits, "Ann Lee")).toHaveLength(2);
  // With p1 as the existing client, its only role is taken away and the hit disappears. The other
  // two are different people on record and stay.
  expect(openHits(hits, p1).map(({ matchedPartyId }) => matchedPartyId)).toEqual([p2, p3]);
  // For p2 the client role goes but the witness role still needs an answer. It is at index 1
  // because p1, now a stranger of the same name, comes first.
  expect(openHits(hits, p2)[1]?.roles).toEqual(["witness"]);
  expect(openHits(hits, undefined)).toEqual(hits);
  const sued = [{ name: "Ann Lee", role: "adverse" }] as Parameters<typeof openHits>[2];
  // Once the papers have an adverse Ann Lee, p1 is kept whole, its client role included.
  expect(openHits(hits, p1, sued)).toEqual(hits);

  expect(namesIn(hits)).toBe(1);
  // In turn: no hits for an existing client, three hits all answered, and three hits of which only
  // p1 was answered.
  expect([checkResult([], [], true), checkResult(hits, [p1, p2, p3], false), checkResult(hits, [p1], false)]).toEqual([
    "No other match in your firm’s book",
    "Possible match, answered by you",
    "A new possible match, which you will be asked about",
  ]);
});

test("the answers to all conflict checks go along, each with the parties it was written about", () => {
  const pages = [
    { note: " a ", partyIds: [p1] },
    { note: "b", partyIds: [p1, p2] },
    { note: " ", partyIds: [p3] },
    { note: "c", partyIds: [] },
  ];
  // The third page is blank and the fourth is about nobody, so neither counts. The notes are
  // trimmed and joined by an empty line, and p1, answered twice, is listed once.
  expect(conflictAnswer(pages)).toEqual({ resolution: "a\n\nb", acknowledged: [p1, p2] });
  expect(conflictAnswer([])).toEqual({ resolution: undefined, acknowledged: [] });
});

// The columns are files read, files ready and files without text. An undefined count is taken as 0
// of 3; 2 read with 1 unreadable gives 2 of 3; 5 read is capped at the 3 ready, which leaves
// nothing to tell; no files give no text.
test.each([
  [undefined, 3, 0, /^These names come from the first pages of 0 of 3 files\. A name in/],
  [2, 2, 1, /of 2 of 3 files\. 1 file has no text/],
  [5, 3, 0, undefined],
  [0, 0, 0, undefined],
])("coverage of %s read, %i ready, %i unreadable", (read, ready, not, expected) => {
  const text = namesReadCoverage(read, ready, not);
  if (expected) expect(text).toMatch(expected);
  else expect(text).toBeUndefined();
});

test("roles read as a phrase", () => {
  // An empty list still needs a phrase. "third_party" isn't in the table, so it is shown with its
  // underscore turned into a space.
  expect([[], ["client", "witness"], ["client", "co_counsel", "third_party"]].map(rolesOnRecord)).toEqual([
    "a named person",
    "a client and a witness",
    "a client, co-counsel and third party",
  ]);
});

test("what was read becomes a form, and the form what is sent", () => {
  const form = buildForm(
    {
      fields: [
        { key: "client.dateOfBirth", value: "2/14/79" },
        { key: "matter.incidentDate", value: "2026-01-12" },
        { key: "matter.state", value: " dc" },
        { key: "otherSide.policyLimits", value: "$50,000" },
      ],
      suggested: { matterName: "Herrera v. Couriers", matterType: "maritime", courtSystem: "moot" },
      parties: [
        { name: "Tomás Herrera", role: "client", entityType: "individual" },
        { name: "Keystone", role: "insurer", entityType: "organization", source },
      ],
    },
    "Tomás Herrera",
  );
  // "2/14/79" isn't in the form's day format and becomes blank, and the unknown type "maritime"
  // falls back to "other".
  expect(form).toMatchObject({ isOrg: false, dateOfBirth: "", matterType: "other", medicalRecords: false });
  // Eight blanks: phone, email, address, birth date, employer, lead, court and case number. For an
  // existing client who is not in court only the lead is left.
  expect([countBlanks(form, false), countBlanks({ ...form, courtSystem: "none" }, true)]).toEqual([8, 1]);
  // A company isn't asked for birth date and employer, so eight becomes six.
  expect(countBlanks({ ...form, isOrg: true }, false)).toBe(6);
  const others = [...form.others, { name: " ", role: "witness" as const, designation: "" }];
  // The row without a name is dropped, " dc" is trimmed and put in capitals, and "moot", which the
  // form had kept, is sent as undefined.
  expect(toConfirmArgs({ ...form, others }, undefined, [])).toMatchObject({
    client: { name: "Tomás Herrera", entityType: "individual" },
    matter: { jurisdiction: "DC", courtSystem: undefined, incidentDate: "2026-01-12", containsPhi: false },
    others: [{ name: "Keystone", role: "other", designation: "Insurer" }],
    note: "Insurance on the other side (Keystone): limits $50,000.",
  });
});
