/*
 * Checks what a save of the settings sends, with plain records and no screen. A form is taken from
 * a record by formOf, altered, and then either compared with a newer record or turned into the
 * arguments of the update.
 */
import { expect, test } from "vitest";
import type { Client } from "./client-facts";
import { clientChanges, companyChanges, formOf, withNewer } from "./settings-rules";

/**
 * Has neither status nor lead attorney: formOf fills these with "active" and "", and clientChanges
 * sends the second as null, as `unchanged` expects.
 */
const client = {
  _id: "p1",
  entityType: "corporation",
  preferredContactMethod: "email",
  websites: [{ url: "https://a.example" }],
} as unknown as Client;
const unchanged = { partyId: "p1", entityType: "corporation", clientStatus: "active", relationshipAttorneyId: null };

test.each([
  ["everything is sent as it stands", client, {}, { ...unchanged, preferredContactMethod: "email" }],
  ["no preference clears a stored one", client, { contactMethod: "" }, { ...unchanged, preferredContactMethod: "" }],
  [
    "no preference stays unsaid where there was none",
    { ...client, preferredContactMethod: undefined },
    { leadId: "u1" },
    { ...unchanged, relationshipAttorneyId: "u1" },
  ],
  [
    "a person keeps no web sites",
    client,
    { entityType: "individual" },
    { ...unchanged, entityType: "individual", websites: [], preferredContactMethod: "email" },
  ],
] as const)("%s", (_, stored, change, sent) => {
  // Each case is a freshly opened form with one edit laid over it.
  expect(clientChanges(stored, { ...formOf(stored), ...change })).toEqual(sent);
});

test("a save keeps what a colleague has changed since the settings were opened", () => {
  const taken = formOf(client);
  // Differs from `taken` in two fields that the form leaves alone, so both are expected from here,
  // while the edited contact method wins.
  const newer = { ...client, entityType: "government", relationshipAttorneyId: "u2" } as unknown as Client;
  expect(withNewer(newer, taken, { ...taken, contactMethod: "phone" })).toEqual({
    entityType: "government",
    clientStatus: "active",
    leadId: "u2",
    contactMethod: "phone",
  });
});

test("only what differs from the saved settings of a company is sent", () => {
  const saved = { primaryState: "Florida", timeZone: "America/New_York" };
  // Equal settings give `undefined` and not an empty object, which a caller can tell from a change
  // by a plain test.
  expect(companyChanges(saved, saved)).toBeUndefined();
  expect(companyChanges(saved, { ...saved, timeZone: "Europe/London" })).toEqual({ timeZone: "Europe/London" });
});
