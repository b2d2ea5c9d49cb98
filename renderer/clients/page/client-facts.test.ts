/*
 * Checks the lines and labels that a client's page builds from its record. One base client is
 * changed by a few fields in each case, so that every expected line shows the effect of just those
 * fields. The casts allow samples with only the fields that matter here.
 */
import { expect, test } from "vitest";
import { type Client, clientSince, contactFacts, documentsLabel, type FirmMember } from "./client-facts";

/**
 * Months count from zero, so 2 is March. The hour is 23:00 UTC, and the expected day holds in
 * every time zone because the line is cut from an ISO date.
 */
const since = Date.UTC(2026, 2, 18, 23);
const client = { _creationTime: since, isOnMatterAsClient: true, phones: [], addresses: [] } as unknown as Client;
/**
 * The empty name makes memberName fall back to the email.
 */
const members = [{ userId: "u1", name: "", email: "daniel@firm.example" }] as unknown as FirmMember[];

// A since of 0 must give 1970 and not the creation time. The user “gone” is not among the members,
// so the line names the source of the mark instead.
test.each([
  [{}, "client since 2026-03-18 · no lead attorney assigned"],
  [{ isOnMatterAsClient: undefined }, "not a client of the firm"],
  [{ clientStatus: "prospect" }, "prospect since 2026-03-18 · no lead attorney assigned"],
  [
    { clientOfFirm: { since: 0, byUserId: "u1" }, relationshipAttorneyId: "u1" },
    "client since 1970-01-01 · added by daniel@firm.example · lead daniel@firm.example",
  ],
  [
    { clientOfFirm: { since, byUserId: "gone", source: "migration" } },
    "client since 2026-03-18 · on record before Sept 2026 · no lead attorney assigned",
  ],
])("%o", (more, line) => expect(clientSince({ ...client, ...more } as Client, members)).toBe(line));

test("the preferred number and address count, and blank ones are missing", () => {
  const facts = contactFacts({
    email: "  ",
    phones: [
      { kind: "home", number: "2025550100" },
      { kind: "work", number: "2025550148", extension: "12", preferred: true },
    ],
    addresses: [{ kind: "work", value: " 1 Main St " }],
  });
  // The second phone wins by its preferred mark; with none marked, the first address counts.
  expect(facts.map(({ value }) => value)).toEqual([undefined, "+1 (202) 555-0148 x12", "1 Main St"]);
});

// Archived documents are not counted, so one alone leaves the bare label. An unfinished list with
// a live document reads “200+” whatever its length.
test.each([
  [{ page: [{ archivedAt: 1 }], isDone: false }, "Documents"],
  [{ page: [{}, {}, { archivedAt: 1 }], isDone: true }, "Documents · 2"],
  [{ page: [{}], isDone: false }, "Documents · 200+"],
])("%o reads %s", (documents, label) => expect(documentsLabel(documents, false)).toBe(label));

test("nobody is said to be missing while the firm's members load", () => {
  expect(clientSince({ ...client, relationshipAttorneyId: "u1" } as Client, undefined)).toBe("client since 2026-03-18");
});
