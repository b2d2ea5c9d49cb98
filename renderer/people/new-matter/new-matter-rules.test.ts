/*
 * Checks the pure rules behind the dialog without rendering it: how one choice changes others,
 * what each edition sends, which roles clash, how a team is corrected and how jurisdictions are
 * tagged. Most cases start from one shared form and override the fields they are about.
 */
import { describe, expect, test } from "vitest";
import { type ConflictHit, sidesClash } from "../conflicts/name-conflict-rules";
import { changeForm, jurisdictionOptions, type MatterForm, teamChanges, toCreateArgs } from "./new-matter-rules";

/**
 * The stray spaces and the blank line show that names are trimmed and empty lines dropped. The
 * business unit and test flag are filled so that the cases below can show when they are left out.
 */
const form: MatterForm = {
  name: " Reyes v. Capital ",
  firmRole: "counsel",
  matterType: "",
  jurisdiction: "FL",
  phi: "none",
  isPhiSaid: false,
  courtSystem: "state",
  court: "fl-circuit-11",
  opposing: " Kern Delta \n\n Ruben Salcido",
  notes: " ",
  businessUnit: "Finance",
  isTest: true,
};

// Each row gives a change and what must hold afterwards. A new state or system empties the court,
// a typed court stays, and "pi" assumes health records without touching the court.
describe("a choice in the form", () => {
  test.each([
    [{ jurisdiction: "CA" }, { court: "" }],
    [{ courtSystem: "federal" }, { court: "" }],
    [{ court: "typed" }, { court: "typed" }],
    [{ matterType: "pi" }, { phi: "phi", court: "fl-circuit-11" }],
    [{ matterType: "" }, { phi: "none" }],
  ] as const)("%j leaves %j", (change, left) => expect(changeForm(form, change, "firm")).toMatchObject(left));

  test("leaves the health records alone once somebody has said it, and in a legal department", () => {
    const said = changeForm(form, { phi: "none", isPhiSaid: true }, "firm");
    expect(changeForm(said, { matterType: "pi" }, "firm").phi).toBe("none");
    // The starting value is "phi" because a firm would reset it to "none" for a contract; the
    // in-house edition must leave it.
    expect(changeForm({ ...form, phi: "phi" }, { matterType: "contract" }, "in_house").phi).toBe("phi");
  });
});

test("each edition sends what it asks for", () => {
  // toEqual ignores keys that are undefined, so the blank type and notes, the business unit and
  // the test flag may be absent from this list.
  expect(toCreateArgs({ ...form, firmRole: "observer" }, "firm", false)).toEqual({
    name: "Reyes v. Capital",
    phiStatus: "none",
    jurisdiction: "FL",
    courtSystem: "state",
    court: "fl-circuit-11",
    opposingPartyNames: ["Kern Delta", "Ruben Salcido"],
    firmRole: "observer",
  });
  const inHouse = toCreateArgs({ ...form, firmRole: "observer", matterType: "contract" }, "in_house", true);
  // An in-house contract has no forum, so the court is dropped although the form holds one. The
  // test flag passes here because the last argument says the user is staff.
  expect(inHouse).toMatchObject({ businessUnit: "Finance", synthetic: true, courtSystem: undefined, court: undefined });
  expect(inHouse.firmRole).toBeUndefined();
});

test.each([
  ["elena reyes", "opposing_counsel", /against this person/],
  ["Ruben Salcido", "co_counsel", /firm's co-counsel/],
  ["Ruben Salcido", "witness", undefined],
  ["Ruben Salcido", "opposing_party", undefined],
])("%s, elsewhere %s, is a conflict of roles: %s", (matchedQueryName, matchedRole, sentence) => {
  const hit = { matchedQueryName, matchedRole, matchedMatterId: "m2" } as ConflictHit;
  // The trailing space checks that opposing names are compared without regard to it.
  const conflict = sidesClash(hit, ["Ruben Salcido "]);
  if (sentence) expect(conflict).toMatch(sentence);
  else expect(conflict).toBeUndefined();
});

test("going back and choosing again leaves nobody behind", () => {
  const stored = { lead: "dana", assigned: new Set(["dana", "marcus", "priya"]) };
  const others = new Map([
    ["marcus", ""],
    ["priya", "paralegal"],
    ["me", "second_chair"],
  ] as const);
  // "me" takes over the lead and is therefore left out of the others despite having a role there.
  // Marcus was unticked and Dana no longer has a place, so both come off, while Priya stays as
  // paralegal.
  expect(teamChanges({ lead: "me", others }, stored)).toEqual({
    lead: "me",
    others: [{ userId: "priya", role: "paralegal" }],
    off: ["dana", "marcus"],
  });
});

test("a jurisdiction that only stands there because the last matter had it says so", () => {
  // The last jurisdiction is passed twice, as the current value and as the last matter's, which is
  // how a freshly opened form stands.
  const tags = (firmDefault: string, last: string) =>
    jurisdictionOptions(last, firmDefault, (text) => String(text), last).flatMap(({ id, tag }) =>
      tag ? [`${id}: ${tag}`] : [],
    );
  expect(tags("District of Columbia", "PA")).toEqual(["DC: Firm default", "PA: Last matter"]);
  // When both tags fit one state, the firm default wins because it is spread later.
  expect(tags("PA", "PA")).toEqual(["PA: Firm default"]);
});
