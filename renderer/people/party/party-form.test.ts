/*
 * Checks how a party's record becomes a form and how an edited form becomes the request that saves
 * it. The tests take a form from one record, alter a copy, and hand both to `saveRequest`, at
 * times with a third form for what is stored by now. No component is rendered and no backend is
 * called.
 */
import { expect, test } from "vitest";
import type { PartyRecord } from "../directory";
import { formFromParty, hasDetails, saveRequest, star } from "./party-form";

/**
 * One number is bare and one is formatted, so that both ways of storing it are covered. The cast
 * lets the fields that don't matter here be left out.
 */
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

// Changing one row sends the whole list of phones, with " 4 " trimmed to "4", while fields left
// alone don't appear at all.
test("only what was changed is sent: a colleague may have changed the rest", () => {
  const form = formFromParty(record);
  expect(saveRequest(form, form)).toEqual({});
  const [desk, cell] = form.phones;
  if (!desk || !cell) throw new Error();
  const { phones, ...rest } = saveRequest({ ...form, phones: [desk, { ...cell, extension: " 4 " }] }, form);
  expect([phones?.map(({ number, notes, extension }) => [number, notes, extension]), rest]).toEqual([
    [
      ["+1 (202) 555-0133", "front desk", undefined],
      ["+1 (202) 555-0144", undefined, "4"],
    ],
    {},
  ]);
});

// Two phones were taken over, the second is removed here, and a third has been stored meanwhile:
// the first and third go out. The alias added meanwhile isn't sent, since the aliases weren't
// edited here.
test("a changed list keeps what a colleague has added to it meanwhile, and not what was taken out here", () => {
  const taken = formFromParty(record);
  const added = { kind: "home" as const, number: "(202) 555-0199" };
  const stored = { ...taken, phones: [...taken.phones, added], aliases: `${taken.aliases}\nHarlow` };
  const { phones, ...rest } = saveRequest({ ...taken, phones: taken.phones.slice(0, 1) }, taken, stored);
  expect([phones?.map(({ number }) => number), rest]).toEqual([["+1 (202) 555-0133", "+1 (202) 555-0199"], {}]);
});

// The third row has an extension but a blank number, so two phones remain, and the star has moved
// from the second to the first.
test("what was emptied is sent as empty, and rows without a number or an address are dropped", () => {
  const taken = formFromParty({ ...record, notes: "Call first.", preferredContactMethod: "phone" });
  const form = { ...taken, notes: "", preferredContactMethod: "" } as const;
  const phones = star([...form.phones, { kind: "other" as const, number: " ", extension: "12" }], 0);
  const addresses = [{ kind: "home" as const, value: "\n" }];
  const sent = saveRequest({ ...form, email: " ", aliases: "\n Old Name \n", phones, addresses }, taken);
  expect(sent).toMatchObject({
    email: "",
    aliases: ["Old Name"],
    addresses: [],
    notes: "",
    preferredContactMethod: "",
  });
  expect(sent.phones?.map(({ preferred }) => preferred)).toEqual([true, false]);
});

// Of the fields that count as details this record fills only the aliases; its email, phones and
// address don't open them.
test("details are open for whoever has some", () => {
  expect(hasDetails(formFromParty(record))).toBe(true);
  expect(hasDetails(formFromParty({ ...record, aliases: [] }))).toBe(false);
});
