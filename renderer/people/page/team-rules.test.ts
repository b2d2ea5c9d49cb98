/*
 * Checks the team rules against a small team that has one lead and one member whose user record is
 * gone.
 */
import { expect, test } from "vitest";
import { teamName } from "../team-roles";
import { candidatesFor, leadName } from "./team-rules";

const dana = { firstName: "Dana", lastName: "Okafor", email: "dana@firm.example" };
const team = [
  { userId: "dana", role: "lead_attorney", user: dana },
  { userId: "gone", role: "paralegal", user: null },
];

// Dana is taken and the suspended member is dropped. Marcus has no name, so he sorts by
// "marcus@x", which comes before "Zoe".
test("active members who are not on the team yet can be assigned, by name", () => {
  const member = (userId: string, name?: string, status = "active") => ({ userId, name, email: `${userId}@x`, status });
  const members = [member("zoe", "Zoe"), member("dana", "Dana"), member("left", "Al", "suspended"), member("marcus")];
  expect(candidatesFor(members, team).map(({ userId }) => userId)).toEqual(["marcus", "zoe"]);
});

// Choosing Dana, who leads already, skips her own row, so nobody is replaced. A lead without a
// user record has no name to give and yields undefined.
test("a new lead replaces the present one, who never replaces themselves", () => {
  expect(leadName(team, "zoe")).toBe("Dana Okafor");
  expect(leadName(team, "dana")).toBeUndefined();
  expect(leadName([{ userId: "gone", role: "lead_attorney", user: null }], "zoe")).toBeUndefined();
  expect(teamName({ user: null })).toBe("(removed)");
});
