import { expect, test } from "vitest";
import { api } from "./_generated/api";
import { codeOf, openFirm } from "./firm.fixture";

test("whoever is named on the other side of a new matter is found by the next check", async () => {
  const { backend, as, organizationId, partyId: clientPartyId } = await openFirm();
  const lead = as("lead");
  const open = (name: string, opposingPartyNames: string[], more = {}) =>
    lead.mutation(api.projects.create, {
      organizationId,
      clientPartyId,
      name,
      opposingPartyNames,
      conflictsAsResult: true,
      ...more,
    });
  const first = await open("Harlow v. Kern", ["Kern Delta Land Company", "Ruben Salcido", "Ruben Salcido "]);
  if (!("matterId" in first)) throw new Error("Nobody is in the way of the first matter.");
  const there = await lead.query(api.matterParties.list, first);
  expect(there.map(({ role, party }) => [role, party?.name, party?.entityType])).toEqual([
    ["client", "Harlow Freight Lines", "corporation"],
    ["opposing_party", "Kern Delta Land Company", "corporation"],
    ["opposing_party", "Ruben Salcido", undefined],
  ]);

  const names = ["Kern Delta Land Company", "Ruben Salcido"];
  expect(await open("Another", names)).toMatchObject({ conflicts: [{ score: 1 }, { score: 1 }] });
  const second = await open("Another", names, {
    conflictResolution: "Against them there as well; not the same Mr. Salcido.",
  });
  if (!("matterId" in second)) throw new Error("The note settles it.");
  const again = await lead.query(api.matterParties.list, second);
  // The company keeps its one record. The person may be somebody else.
  expect(again[1]?.partyId).toBe(there[1]?.partyId);
  expect(again[2]?.partyId).not.toBe(there[2]?.partyId);

  // A legal department checks nothing, but knows its counterparties.
  await backend.run((ctx) => ctx.db.patch(organizationId, { edition: "in_house" }));
  const third = await open("Lease", names);
  if (!("matterId" in third)) throw new Error("Nothing is checked in-house.");
  expect(await lead.query(api.matterParties.list, third)).toHaveLength(3);
});

test("a client without a matter is found, so that nobody becomes a client twice", async () => {
  const { as, organizationId } = await openFirm();
  const prospect = {
    organizationId,
    clientStatus: "prospect" as const,
    entityType: "individual" as const,
    name: "Amara Nwosu",
  };
  await as("lead").mutation(api.clients.createWithOptionalMatter, prospect);
  const again = await as("outsider").mutation(api.clients.createWithOptionalMatter, {
    ...prospect,
    name: "Dr. Nwosu, Amara",
  });
  expect(again).toMatchObject({ conflicts: [{ matchedPartyName: "Amara Nwosu", matchedRole: "client" }] });
});

test("'the same client' doesn't settle that the firm is against them elsewhere", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  const opposed = await lead.mutation(api.projects.create, {
    organizationId,
    clientPartyId: await lead.mutation(api.parties.create, { organizationId, name: "Zenith" }),
    name: "Zenith v. Harlow",
  });
  if (!("matterId" in opposed)) throw new Error("Nobody is in the way of this matter.");
  const place = { matterId: opposed.matterId, partyId, role: "opposing_party" as const };
  await lead.mutation(api.matterParties.add, { ...place, roleConflictReason: "For this test." });
  const again = {
    organizationId,
    name: "Harlow Freight Lines",
    entityType: "corporation" as const,
    clientStatus: "active" as const,
    useExistingPartyId: partyId,
  };
  expect(await lead.mutation(api.clients.createWithOptionalMatter, again)).toHaveProperty("conflicts");
  const settled = { ...again, conflictResolution: "Waived by both in writing." };
  expect(await lead.mutation(api.clients.createWithOptionalMatter, settled)).toEqual({ partyId });
});

test("a conflict check never names a matter to somebody who can't open it", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const outsider = as("outsider");
  const client = await outsider.mutation(api.parties.create, { organizationId, name: "Zenith" });
  const made = await outsider.mutation(api.projects.create, {
    organizationId,
    clientPartyId: client,
    name: "Zenith v. Harlow",
  });
  if (!("matterId" in made)) throw new Error("Nobody is in the way of this matter.");
  const place = { matterId: made.matterId, partyId, role: "opposing_party" as const };
  const refusal = await outsider.mutation(api.matterParties.add, place).catch((error) => JSON.stringify(error.data));
  expect(refusal).toContain("ROLE_CONFLICT");
  expect(refusal).toContain("a matter that you can't open");
  expect(refusal).not.toContain("Ostrava");
  const asOwner = await as("owner")
    .mutation(api.matterParties.add, place)
    .catch((error) => JSON.stringify(error.data));
  expect(asOwner).toContain("Harlow v. Ostrava");
  expect(await codeOf(outsider.mutation(api.matterParties.add, { ...place, roleConflictReason: "Cleared" }))).toBe(
    "done",
  );
});

test("the directory holds everybody of a large firm", async () => {
  const { backend, as, organizationId } = await openFirm();
  await backend.run(async (ctx) => {
    for (let i = 0; i < 1200; i++) await ctx.db.insert("parties", { organizationId, name: `Person ${i}` });
  });
  expect(await as("lead").query(api.parties.list, { organizationId })).toHaveLength(1201);
});
