/*
 * Runs a table of search texts through findForMatter, with two people in the directory and one
 * recent matter, and compares the names in both lists. One person is in both sources, so the rows
 * also show that nobody is listed twice.
 */
import { expect, test } from "vitest";
import type { PartyRecord } from "../directory";
import { findForMatter } from "./found-parties";

/**
 * The name doubles as the _id, which lets an entry in recent point at the same person.
 */
const party = (name: string, more: Partial<PartyRecord> = {}) =>
  ({ _id: name, name, aliases: [], phones: [], ...more }) as unknown as PartyRecord;
const marsh = party("Dr. Leon Marsh", {
  aliases: ["The Radiologist"],
  phones: [{ kind: "work", number: "+1 (202) 555-0133" }],
});
const directory = [marsh, party("Dana Whitlock", { email: "dana@whitlock.example" })];
const recent = [{ partyId: marsh._id, name: marsh.name, role: "expert", matterName: "Reyes" }];

test.each([
  ["", ["Dr. Leon Marsh"], ["Dana Whitlock"]],
  ["marsh", ["Dr. Leon Marsh"], []],
  // Not by that name on the other matter, so the firm's list has to show him.
  ["radiol", [], ["Dr. Leon Marsh"]],
  ["555-01", [], ["Dr. Leon Marsh"]],
  ["whitlock.ex", [], ["Dana Whitlock"]],
  ["zzz", [], []],
])("a search for %j finds %j on the client's matters and %j in the firm", (typed, ofClient, ofFirm) => {
  const found = findForMatter(typed, directory, recent);
  expect(found.ofClient.map(({ name }) => name)).toEqual(ofClient);
  expect(found.ofFirm.map(({ name }) => name)).toEqual(ofFirm);
});
