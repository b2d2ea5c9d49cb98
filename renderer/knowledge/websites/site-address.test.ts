/*
 * Checks how a typed address is trimmed to its bare form and to its host, how a party's role is
 * worded, and how the state of a site reads. The wording of the state comes from the reading
 * module; the rest comes from the address module.
 */
import { expect, test } from "vitest";
import { SAY } from "../../../shared/edition-words";
import { bareAddress, hostOfAddress, roleOf } from "./site-address";
import { statusOf } from "./site-reading";

// Only schemes at the start go, even when repeated. "https:/" lacks its second slash and stays, as
// does an address inside a query string.
test.each([
  ["https://Example.com/About", "Example.com/About"],
  ["  https://HTTP://example.com/a?b=c", "example.com/a?b=c"],
  ["https:/", "https:/"],
  [" example.com", "example.com"],
  ["example.com/?next=https://other.example", "example.com/?next=https://other.example"],
])("%j is the address %j", (typed, bare) => expect(bareAddress(typed)).toBe(bare));

test("a company without a name is called by its host", () => {
  expect(hostOfAddress("https://WWW.kessler.example/retail?a#b")).toBe("kessler.example");
  expect(hostOfAddress("  ")).toBe("");
});

test("a designation goes before the side, and stays as it was written", () => {
  expect(roleOf({ designation: " Client's landlord ", role: "opposing_party" }, SAY.in_house)).toBe(
    "Client's landlord",
  );
  // Spaces alone do not count as a designation, so the role is worded by the edition's `say`.
  expect(roleOf({ designation: "  ", role: "opposing_party" }, SAY.in_house)).toBe("Counterparty");
});

/**
 * 12 pages done of 10 is more than the total, so the "10 of 10" case below holds only while the
 * count is capped.
 */
const site = { state: "ready", runDone: 12, runTotal: 10, pageCount: 1 } as Parameters<typeof statusOf>[0];
test.each([
  [{ state: "error" }, "Couldn't be read", "error"],
  [{ state: "queued" }, "Waiting to be read", "muted"],
  [{ state: "reading" }, "Reading 10 of 10 pages", "muted"],
  [{ state: "reading", runTotal: 0 }, "Reading", "muted"],
  [{}, "1 page", "muted"],
] as const)("a site %j reads %s", (change, text, tone) =>
  expect(statusOf({ ...site, ...(change as object) })).toEqual({ text, tone }),
);
