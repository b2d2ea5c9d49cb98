import { expect, test } from "vitest";
import type { PartyRecord } from "../directory";
import { formFromParty, hasDetails, saveRequest, star } from "./party-form";

const record = {
  name: "Harlow Freight",
  aliases: ["Harlow Freight, Inc.", "HF Lines"],
  email: "office@harlow.example",
  phones: [
    { kind: "work", number: "2025550133", notes: "front desk" },
    { kind: "cell", number: "+1 (202) 555-0144", preferred: true },
  ],
  addresses: [{ kind: "mailing", value: "PO Box 1\nKern" }],
} as unknown as PartyRecord;

test("a save of an untouched form changes nothing but the form of a number", () => {
  const { name, aliases, email, addresses } = record;
  const sent = saveRequest(formFromParty(record));
  expect(sent).toMatchObject({ name, aliases, email, addresses, entityType: "individual" });
  expect(sent.phones?.map(({ number, notes }) => [number, notes])).toEqual([
    ["+1 (202) 555-0133", "front desk"],
    ["+1 (202) 555-0144", undefined],
  ]);
});

test("what was emptied is sent as empty, and rows without a number or an address are dropped", () => {
  const form = formFromParty(record);
  const phones = star([...form.phones, { kind: "other" as const, number: " ", extension: "12" }], 0);
  const addresses = [{ kind: "home" as const, value: "\n" }];
  const sent = saveRequest({ ...form, email: " ", aliases: "\n Old Name \n", phones, addresses });
  expect(sent).toMatchObject({
    email: "",
    aliases: ["Old Name"],
    addresses: [],
    notes: "",
    preferredContactMethod: "",
  });
  expect(sent.phones?.map(({ preferred }) => preferred)).toEqual([true, false]);
});

test("details are open for whoever has some", () => {
  expect(hasDetails(formFromParty(record))).toBe(true);
  expect(hasDetails(formFromParty({ ...record, aliases: [] }))).toBe(false);
});
