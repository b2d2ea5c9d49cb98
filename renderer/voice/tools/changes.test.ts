// @vitest-environment happy-dom
import { expect, test } from "vitest";
import { api as backend } from "../../../backend/_generated/api";
import { pendingConfirm } from "../confirmation/pending";
import { conflictSummary } from "./conflicts";
import { openSpokenFirm } from "./spoken-firm.fixture";

/**
 * Makes a list of the body whether it is one value, several or absent; with no question waiting
 * the list is empty.
 */
const bodyShown = () => [pendingConfirm()?.body].flat().filter(Boolean);

test("a conflict is heard before the yes, and what was heard is recorded", async () => {
  const { talk, as, organizationId } = await openSpokenFirm();
  const { call, hear, outcome, address } = talk("/today");
  // `address()` is evaluated after the confirm call has resolved, so `outcome` gets the address as
  // it stands after the change.
  const agree = async () => {
    await hear("Yes.");
    return outcome(await call("confirm", { answer: "yes" }), address());
  };
  await call("create_matter", { clientName: "nwosu", opposingParty: "Jane Smith" });
  // Compares the whole list, so the order counts too: the parties, then the conflicts, then what a
  // yes will record. The client said as "nwosu" must appear under the full name on file.
  expect(bodyShown()).toEqual([
    "Client: Amara Nwosu",
    "Opposing party: Jane Smith",
    expect.stringMatching(/^Possible conflicts: Jane Smith \(client on another matter\)/),
    "Creating it records that you reviewed these and chose to proceed.",
  ]);
  // The next step depends on this matter being created: it is what makes Jane Smith an opposing
  // party.
  expect(await agree()).toBe("changed projects:create");

  // She now stands against a client of the firm: a matter of her own is in conflict with that.
  await call("create_matter", { clientName: "jane smith", matterName: "Will" });
  expect(bodyShown().join()).toContain("Jane Smith (opposing party on another matter)");
  // Asked while the question about the "Will" matter still waits. The yes below must then create
  // the client, not that matter.
  await call("create_client", { name: "Jane Smith", status: "inactive" });
  expect(bodyShown()).toContain("Status: Prospect");
  expect(await agree()).toBe("changed clients:createWithOptionalMatter");
  const clients = await as("lead").query(backend.clients.list, { organizationId });
  // The client already on file is kept and the new one is added beside it, although the names are
  // equal.
  expect(clients.filter(({ name }) => name === "Jane Smith")).toHaveLength(2);
});

test("a conflict is found also under a name that was misheard", async () => {
  const { talk, as, organizationId } = await openSpokenFirm();
  const filed = { organizationId, name: "Brückner & Sons Builders, L.L.C.", entityType: "corporation" } as const;
  await as("lead").mutation(backend.clients.createWithOptionalMatter, { ...filed, clientStatus: "active" });
  const { call } = talk("/today");
  // Differs from the filed name in spelling, word breaks, "and" for "&" and the missing ending, so
  // comparing the text exactly would find nothing.
  const heard = "Brook Ner and Sons";
  const told = "Possible conflicts: Brückner & Sons Builders, L.L.C. (client of the firm).";
  const checked = await call("check_conflicts", { names: [heard, "Bluewater Marina"] });
  // Two names are checked but only one conflicts, hence 1. The same sentence must then appear when
  // the misheard name is given for a new client and for an opposing party.
  expect(checked).toMatchObject({ conflicts: 1, spoken: told });
  await call("create_client", { name: heard });
  expect(bodyShown()).toContain(told);
  await call("create_matter", { clientName: "nwosu", opposingParty: heard });
  expect(bodyShown()).toContain(told);
  expect(await call("check_conflicts", { names: ["Bluewater Marina"] })).toMatchObject({
    spoken: "No conflicts found for Bluewater Marina.",
  });
});

test("a legal department opens its matters for the company, and has no clients", async () => {
  const { talk, backend: server, organizationId, partyId } = await openSpokenFirm();
  // Set before the conversation starts, so that its tools meet the organization as a legal
  // department from the first call.
  await server.run((ctx) => ctx.db.patch(organizationId, { edition: "in_house", companyPartyId: partyId }));
  const { call } = talk("/today");
  expect(await call("create_client", { name: "Sam Otter" })).toMatchObject({ ok: false });
  expect(await call("create_matter", { opposingParty: "Harbor Lane LLC" })).toMatchObject({ ok: true });
  // Only the first two lines are compared; here the company stands where a firm's matter names its
  // client.
  expect(bodyShown().slice(0, 2)).toEqual([expect.stringMatching(/^Company: Harlow/), "Counterparty: Harbor Lane LLC"]);
});

test("only what was said is changed, and each change is shown with what stood there", async () => {
  const { talk, as, organizationId } = await openSpokenFirm();
  const lead = as("lead");
  const clients = await lead.query(backend.clients.list, { organizationId });
  const partyId = clients.find(({ name }) => name === "John Smith")?._id;
  if (!partyId) throw new Error("The fixture has no John Smith.");
  // Two numbers show which one an update touches: the preferred work number must change while the
  // home number stays.
  const phones = [
    { kind: "home" as const, number: "+1 (202) 555-0100" },
    { kind: "work" as const, number: "+1 (202) 555-0101", extension: "7", preferred: true },
  ];
  await lead.mutation(backend.parties.update, { partyId, phones, email: "john@smith.example" });

  const { call, hear } = talk("/clients/John Smith");
  await hear("His number is 202 555 0147.");
  // The name is spelled differently and the email is the one already on file. Neither may show up
  // as a change, which leaves the phone number alone in the list.
  const heard = { name: "Jon Smyth", phone: "2025550147", email: "john@smith.example", status: "closed" };
  const { changes } = await call("update_client", heard);
  expect(changes).toEqual(["Phone: +1 (202) 555-0101 → +1 (202) 555-0147"]);
  await hear("Save it.");
  await call("confirm", { answer: "yes" });
  const saved = await lead.query(backend.parties.get, { partyId });
  // The extension and the preferred mark must survive, as only `number` is replaced in the second
  // entry. The name also stays "John Smith", not the "Jon Smyth" that was heard.
  expect(saved).toMatchObject({
    name: "John Smith",
    phones: [phones[0], { ...phones[1], number: "+1 (202) 555-0147" }],
  });
});

test("of two whose names sound the same, the user says which", async () => {
  const { talk, as, organizationId } = await openSpokenFirm();
  const namesake = { organizationId, name: "Jon Smith", entityType: "individual", clientStatus: "active" } as const;
  await as("lead").mutation(backend.clients.createWithOptionalMatter, { ...namesake, conflictResolution: "Another." });
  const { call, hear, end } = talk("/today");
  await hear("Delete John Smith.");
  const asked = await call("delete_client", { client: "John Smith" });
  // The order matters: "The second one" below is counted in this list, where Jon Smith stands
  // second.
  expect(asked.askWhich).toEqual([
    expect.stringMatching(/^John Smith \(client since /),
    expect.stringMatching(/^Jon Smith \(client since /),
  ]);
  // While the choice is open, no deletion may be waiting that a stray yes could confirm.
  expect(pendingConfirm()).toBeUndefined();
  await hear("The second one.");
  await call("delete_client", { client: "Jon Smith" });
  expect(pendingConfirm()?.title).toBe("Delete Jon Smith?");
  await end();
  // These words hold no position in the list, yet the call after them must settle on John Smith.
  await hear("No, John with an H.");
  await call("delete_client", { client: "John Smith" });
  expect(pendingConfirm()?.title).toBe("Delete John Smith?");
  await end();
});

test("a deletion names the matters that go along, and says when it is somebody else's to do", async () => {
  const { talk } = await openSpokenFirm();
  const { call, hear } = talk("/clients/Jane Smith");
  // No client is passed, so the one whose page is open is meant.
  await call("delete_client");
  expect(bodyShown()[1]).toMatch(/^Their 2 matters go to Matters → Deleted with it: Smith/);
  await hear("Go ahead.");
  // The question is still shown to this user; the refusal comes only as the answer to confirming
  // it.
  const refused = { ok: false, message: "Only the firm's owners and admins can do this." };
  expect(await call("confirm", { answer: "go ahead" })).toEqual(refused);
});

test("nobody is told names of matters that are closed to them", async () => {
  const { talk } = await openSpokenFirm();
  const { call } = talk("/clients/Harlow", "outsider");
  // Tries several ways in as a user without access: by matter name, by an item, by "the matter" on
  // the open page and by a list of chats.
  const answers = await Promise.all([
    call("go_to", { matter: "harlow" }),
    call("go_to", { matter: "ostrava" }),
    call("go_to", { item: "intake" }),
    call("start_new_chat", { matter: "the matter" }),
    call("look_up", { what: "matter_chats", matter: "harlow" }),
  ]);
  // Searching the answers as one text also catches a name inside a message or a nested list. Case
  // counts, so repeating the user's own "ostrava" would not fail the test.
  expect(JSON.stringify(answers)).not.toMatch(/Ostrava|Discovery/);
});

test("many conflicts are counted, not read out", () => {
  const hits = Array.from({ length: 7 }, (_, place) => ({
    matchedPartyName: `P${place}`,
    matchedRole: "opposing_party",
    matchedMatterId: "m1",
  }));
  // Of 7 hits, "2 more" leaves five to be named, starting with P0.
  expect(conflictSummary(hits, []).spoken).toMatch(
    /^Possible conflicts: P0 \(opposing party on another matter\); .*, and 2 more\.$/,
  );
});
