/*
 * Checks through the backend's own functions how the people of a firm, their matters and the
 * conflict checks work together. The tests open a firm with openFirm, which gives them a client, a
 * matter and a way to act as different members, and then create, move, rename, merge or delete
 * parties and ask what a check, a list or the log says. Where a state is awkward to reach by these
 * functions, backend.run writes it into the database. Tests that depend on time passing use fake
 * timers and set the real ones back, since the clock is shared while the firm is not.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { DAY_MS } from "../shared/day-ms";
import { seenIn } from "../shared/matters/seen-conflicts";
import { api, internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import type { MutationCtx } from "./_generated/server";
import { codeOf, openFirm } from "./firm.fixture";
import { audit } from "./lib/writeAudit";

// Goes through the same two opponents three times: unknown, then known and held back until a note
// settles it, and at last in a legal department, where nothing is held back.
test("whoever is named on the other side of a new matter is found by the next check", async () => {
  const { backend, as, organizationId, partyId: clientPartyId } = await openFirm();
  const lead = as("lead");
  // With conflictsAsResult the mutation answers with the conflicts instead of throwing. The result
  // is then either a matter's id or the conflicts, which is why the tests look for the key before
  // they go on.
  const open = (name: string, opposingPartyNames: string[], more = {}) =>
    lead.mutation(api.projects.create, {
      organizationId,
      clientPartyId,
      name,
      opposingPartyNames,
      conflictsAsResult: true,
      ...more,
    });
  // The last name differs from the one before by a trailing space only, and must not become a
  // fourth person on the matter.
  const first = await open("Harlow v. Kern", ["Kern Delta Land Company", "Ruben Salcido", "Ruben Salcido "]);
  if (!("matterId" in first)) throw new Error("Nobody is in the way of the first matter.");
  const there = await lead.query(api.matterParties.list, first);
  // The kind of party is told from the name: "Company" makes a corporation, while a plain personal
  // name leaves it open.
  expect(there.map(({ role, party }) => [role, party?.name, party?.entityType])).toEqual([
    ["client", "Harlow Freight Lines", "corporation"],
    ["opposing_party", "Kern Delta Land Company", "corporation"],
    ["opposing_party", "Ruben Salcido", undefined],
  ]);

  const names = ["Kern Delta Land Company", "Ruben Salcido"];
  // Both names are now on file word for word, so both score 1 and no matter is opened.
  expect(await open("Another", names)).toMatchObject({ conflicts: [{ score: 1 }, { score: 1 }] });
  const second = await open("Another", names, {
    conflictResolution: "Against them there as well; not the same Mr. Salcido.",
  });
  if (!("matterId" in second)) throw new Error("The note settles it.");
  const again = await lead.query(api.matterParties.list, second);
  // The company keeps its one record. The person may be somebody else.
  expect(again[1]?.partyId).toBe(there[1]?.partyId);
  // Joining two people by their name alone would put one person's history on the other, so a new
  // record is made.
  expect(again[2]?.partyId).not.toBe(there[2]?.partyId);

  // A legal department checks nothing, but knows its counterparties.
  await backend.run((ctx) => ctx.db.patch(organizationId, { edition: "in_house" }));
  // The same names, without any note: in this edition they stop nothing.
  const third = await open("Lease", names);
  if (!("matterId" in third)) throw new Error("Nothing is checked in-house.");
  // The client and both opponents are still entered, so skipping the check doesn't skip the
  // parties.
  expect(await lead.query(api.matterParties.list, third)).toHaveLength(3);
});

// The opponents are not listed here; the check has to read them out of the matter's title, and to
// tell which side of the "v." is the client's own.
test("a matter's own name tells that it is against a client of the firm", async () => {
  const { as, organizationId } = await openFirm();
  const lead = as("lead");
  const okafor = await lead.mutation(api.parties.create, { organizationId, name: "Okafor, Ngozi" });
  // Answers with role and side of each hit, or with "opened", so that one line can show what a
  // title leads to. Opponents may be passed, but the titles alone are tried here.
  const check = async (name: string, opposingPartyNames: string[] = []) => {
    const matter = { organizationId, clientPartyId: okafor, name, opposingPartyNames, conflictsAsResult: true };
    const answer = await lead.mutation(api.projects.create, matter);
    return "conflicts" in answer ? answer.conflicts.map((hit) => [hit.matchedRole, hit.isOpponent]) : "opened";
  };
  // The addition in brackets is no part of the opponent's name and must not hide it.
  expect(await check("Okafor v. Harlow Freight Lines, LLC (appeal)")).toEqual([["client", true]]);
  // The client of the firm may stand on either side of the "vs.", and "et al." must not get in the
  // way.
  expect(await check("Harlow Freight Lines vs. Okafor et al.")).toEqual([["client", true]]);
  // Two of the three words of the name are enough. A single one isn't, as the loop below shows.
  expect(await check("Okafor v. Harlow Freight")).toEqual([["client", true]]);
  // One side may list several parties, and the one that matters stands between others.
  expect(await check("Okafor v. Kern, Harlow Freight Lines, LLC and Doe")).toEqual([["client", true]]);
  // One name of a longer one, and a case between others, say too little.
  for (const name of ["Okafor v. Harlow", "Harlow Freight Lines v. Kern"]) expect(await check(name)).toBe("opened");

  // This client appears on neither side of the title, so the matter opens. The title begins to
  // tell something only when the matter is given to the client who is named in it.
  const kern = await lead.mutation(api.parties.create, { organizationId, name: "Kern, Alois" });
  const matter = { organizationId, clientPartyId: kern, name: "Harlow Freight Lines v. Okafor" };
  const opened = await lead.mutation(api.projects.create, matter);
  if (!("matterId" in opened)) throw new Error("Its name says nothing of this client.");
  const move = { matterId: opened.matterId, clientPartyId: okafor };
  // A change of client has to read the title again, or the check at the opening could be got round
  // in two steps.
  expect(await codeOf(lead.mutation(api.projects.reassignClient, move))).toBe("CONFLICT_REVIEW_REQUIRED");

  // The same by the third way to a matter, the form that takes in a client and opens a matter at
  // once.
  const typed = {
    organizationId,
    name: "Amara Nwosu",
    entityType: "individual",
    clientStatus: "active",
    openMatter: true,
    matterName: "Nwosu v. Harlow Freight Lines",
  } as const;
  expect(await lead.mutation(api.clients.createWithOptionalMatter, typed)).toMatchObject({
    conflicts: [{ isOpponent: true }],
  });
});

// A matter could be opened under a harmless name and renamed later, so the new name is read as it
// is at the opening. Here the title has no reason field of its own, and the refusal sends the user
// to where the conflict is reviewed.
test("a matter gets no name that puts a client of the firm on the other side unreviewed", async () => {
  const { as, organizationId, matterId: harlows, partyId: harlow } = await openFirm();
  const lead = as("lead");
  const clientPartyId = await lead.mutation(api.parties.create, { organizationId, name: "Okafor, Ngozi" });
  const opened = await lead.mutation(api.projects.create, { organizationId, clientPartyId, name: "Okafor: freight" });
  // No conflict is expected here, so the result is simply taken for the one that has an id.
  const matterId = (opened as { matterId: typeof harlows }).matterId;
  const rename = (name: string) => lead.mutation(api.projects.update, { matterId, name });
  await expect(rename("Okafor v. Harlow Freight Lines")).rejects.toThrow("the conflict is reviewed there");
  // Somebody who isn't the firm's client may be named freely.
  await rename("Okafor v. Kern");

  const roleConflictReason = "Both agreed in writing.";
  // The conflict is settled by putting the client on the other side with a reason. After that the
  // names which were refused before are accepted.
  await lead.mutation(api.matterParties.add, { matterId, partyId: harlow, role: "opposing_party", roleConflictReason });
  await rename("Okafor v. Harlow Freight Lines");
  // A small change to an accepted name must not ask for the review again.
  await rename("Okafor v. Harlow Freight Lines (appeal)");
});

// The first entry has no matter, so a check that went by matters alone would miss it. The second
// is made by another member, with a title and the surname first, and still has to lead to the same
// person.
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
  // The role is "client" although the record says "prospect": for the check both count alike.
  expect(again).toMatchObject({ conflicts: [{ matchedPartyName: "Amara Nwosu", matchedRole: "client" }] });
});

// Being a client can come from a matter or from a mark on the record. The test takes these away
// one after the other and expects the role to remain.
test("a client is found as one beside what else they are, and after their matters are gone", async () => {
  const { backend, as, organizationId, partyId, matterId } = await openFirm();
  const owner = as("owner");
  // Gives the roles of each entry in the review, so the outer list is as long as the number of
  // entries found.
  const rolesOf = async (name: string) =>
    (await owner.query(api.conflicts.review, { organizationId, names: [name] })).parties.map(({ roles }) => roles);
  const prospect = { organizationId, name: "Amara Nwosu", entityType: "individual", clientStatus: "prospect" } as const;
  const made = await owner.mutation(api.clients.createWithOptionalMatter, prospect);
  if (!("partyId" in made)) throw new Error("Nobody has this name yet.");
  const place = { matterId, partyId: made.partyId, role: "witness" as const };
  // A client who is entered in another capacity needs a reason, even as a witness.
  await owner.mutation(api.matterParties.add, { ...place, roleConflictReason: "She saw it happen." });
  // Witness on another matter, and client of the firm without one.
  expect(await rolesOf("Amara Nwosu")).toEqual([["witness"], ["client"]]);

  // The client of this matter was never marked as one.
  await owner.mutation(api.projects.softDelete, { matterId });
  // A deleted matter can be restored, so its client goes on counting.
  expect(await rolesOf("Harlow Freight")).toEqual([["client"]]);
  // The marks are cleared before the matter is purged, so that what is found afterwards can't come
  // from an old mark.
  await backend.run((ctx) => ctx.db.patch(partyId, { clientOfFirm: undefined, clientStatus: undefined }));
  await owner.mutation(api.projects.purgeNow, { matterId });
  expect(await rolesOf("Harlow Freight")).toEqual([["client"]]);
});

// To say that a typed name is the existing client answers who it is, not whether the firm may act
// for them. Those are two questions, and the second needs its own reason.
test("'the same client' doesn't settle that the firm is against them elsewhere", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  // One word of the client's name in the title is too little for a hit, so this matter opens and
  // the client can be put on its other side afterwards.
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
  // The existing record is named, and still the conflicts come back.
  expect(await lead.mutation(api.clients.createWithOptionalMatter, again)).toHaveProperty("conflicts");
  const settled = { ...again, conflictResolution: "Waived by both in writing." };
  const typed = { email: "new@harlow.example", phone: "(813) 555-0100" };
  // An address is on file before the form is sent again, so the test can tell filling a gap from
  // overwriting.
  await lead.mutation(api.parties.update, { partyId, email: "office@harlow.example" });
  // The second round sends the same number without its brackets and hyphen. It must be recognised,
  // or the record would end up with two.
  for (const contact of [typed, { phone: "813 555 0100" }]) {
    expect(await lead.mutation(api.clients.createWithOptionalMatter, { ...settled, ...contact })).toEqual({ partyId });
  }
  // What is typed anew about a returning client completes the record.
  expect(await lead.query(api.parties.get, { partyId })).toMatchObject({
    email: "office@harlow.example",
    phones: [{ number: typed.phone, preferred: true }],
  });
});

// A reason holds for the conflicts that existed when it was given. The setup passes with the one
// that was accepted at the opening, and is stopped by one that came up afterwards.
test("a matter's setup is held back by a conflict, except one that the firm has accepted for it", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  // Opens a matter for a new client and puts the firm's first client on its other side. Called
  // twice, it makes two separate conflicts.
  const opposeThem = async (name: string) => {
    const clientPartyId = await lead.mutation(api.parties.create, { organizationId, name });
    const made = await lead.mutation(api.projects.create, { organizationId, clientPartyId, name: `${name} v. Harlow` });
    if (!("matterId" in made)) throw new Error("Nobody is in the way of this matter.");
    const place = { matterId: made.matterId, partyId, role: "opposing_party" as const };
    await lead.mutation(api.matterParties.add, { ...place, roleConflictReason: "For this test." });
  };
  await opposeThem("Zenith");
  // Accepted with a reason, which covers the first opposing matter only, as the second doesn't
  // exist yet.
  const lease = { organizationId, clientPartyId: partyId, name: "Lease", conflictResolution: "Waived by both." };
  const opened = await lead.mutation(api.projects.create, lease);
  if (!("matterId" in opened)) throw new Error("The conflict was accepted.");
  // Gives "done" or the error's code, so the same call can be compared before and after the second
  // conflict.
  const confirm = () =>
    codeOf(lead.mutation(api.matterSetup.confirm, { matterId: opened.matterId, clientPartyId: partyId }));
  expect(await confirm()).toBe("done");
  await opposeThem("Quorum");
  // Nothing about this matter itself has changed; the new conflict alone makes the same call fail.
  expect(await confirm()).toBe("INVALID");
});

// A matter gets a client in three ways: at its opening, by being given to another, and in its
// setup. The test tries all three with a client whose conflict comes from another name of theirs.
test("another client of a matter is checked as the first one was, under all their names", async () => {
  const { as, organizationId, partyId, matterId } = await openFirm();
  const lead = as("lead");
  const open = (clientPartyId: Id<"parties">, more = {}) =>
    lead.mutation(api.projects.create, {
      organizationId,
      clientPartyId,
      name: "New",
      conflictsAsResult: true,
      ...more,
    });
  // Puts the bakery on the other side of a matter, which the later steps depend on.
  await open(partyId, { opposingPartyNames: ["Lamont Bakery"] });
  const hartwell = await lead.mutation(api.parties.create, { organizationId, name: "Hartwell Holdings LLC" });
  // The client stands on no matter yet, so the name is taken over without a reason. Only now does
  // it lead to the bakery's matter.
  await lead.mutation(api.parties.update, { partyId: hartwell, aliases: ["Lamont Bakery"] });

  // The client's main name is harmless, so this hit proves that the other names are checked too.
  expect(await open(hartwell)).toMatchObject({ conflicts: [{ matchedRole: "opposing_party" }] });
  const move = { matterId, clientPartyId: hartwell };
  // Both calls are made without a reason and must leave the client as it was, so that the accepted
  // change below starts from the same state.
  expect(await codeOf(lead.mutation(api.projects.reassignClient, move))).toBe("CONFLICT_REVIEW_REQUIRED");
  expect(await codeOf(lead.mutation(api.matterSetup.confirm, move))).toBe("CONFLICT_REVIEW_REQUIRED");
  await lead.mutation(api.projects.reassignClient, { ...move, conflictResolution: "The bakery changed hands." });
  // The latest check is the one of the accepted change. It is kept with its reason, as waived, and
  // with the matter that it was about.
  const [latest] = await as("owner").query(api.conflicts.listForOrg, { organizationId });
  expect(latest).toMatchObject({ matterId, status: "waived", resolution: "The bakery changed hands." });
  expect((await lead.query(api.projects.get, { matterId }))?.clientPartyId).toBe(hartwell);
});

// Three parties are clients of one matter, for different times. Whoever was it only for a moment
// counts as a slip; whoever was it for two days is a former client, and conflict checks must go on
// finding them.
test("whoever was a matter's client is found by later checks, unless it was a slip", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { as, organizationId, partyId, matterId } = await openFirm();
  const lead = as("lead");
  const make = (name: string) => lead.mutation(api.parties.create, { organizationId, name });
  // Gives the matter to another client without a reason, so it also shows that nothing stood in
  // the way.
  const giveTo = (clientPartyId: Id<"parties">) =>
    lead.mutation(api.projects.reassignClient, { matterId, clientPartyId });
  // Replaced two steps later with no time in between, which makes this the slip.
  await giveTo(await make("Quorum Mills"));
  const wexley = await make("Wexley Farms");
  await giveTo(wexley);
  await lead.mutation(api.matterParties.add, { matterId, partyId: await make("Ovid Press"), role: "client" });
  // The clock moves while the second client and the added one are on the matter, so both have been
  // there for two days when they leave.
  vi.advanceTimersByTime(2 * DAY_MS);
  await giveTo(partyId);
  // After the change the matter's own client is the first one again, so the other row is that of
  // the added client.
  const coClient = (await lead.query(api.matterParties.list, { matterId })).find((row) => row.partyId !== partyId);
  if (coClient) await lead.mutation(api.matterParties.remove, { id: coClient._id });

  const names = ["Quorum Mills", "Wexley Farms", "Ovid Press"];
  const hits = await lead.query(api.conflicts.preview, { organizationId, names });
  // The slip is missing from the hits, while those who left are marked as former.
  expect(hits.map((hit) => [hit.matchedPartyName, hit.matchedRole, hit.isFormer])).toEqual([
    ["Wexley Farms", "client", true],
    ["Ovid Press", "client", true],
  ]);
  // A former client may not simply be put on the other side, and the refusal says why, in the past
  // tense.
  const against = { matterId, partyId: wexley, role: "opposing_party" } as const;
  await expect(lead.mutation(api.matterParties.add, against)).rejects.toThrow("Wexley Farms was a client of this firm");
  const status = async () => (await lead.query(api.parties.get, { partyId: wexley }))?.clientStatus;
  // The status follows the matters: it was lost with the matter and returns when the matter does.
  expect(await status()).toBe("inactive");
  await giveTo(wexley);
  expect(await status()).toBe("active");
});

// The counterpart of the test before, for opponents. It follows one who left, one who changed
// roles and one who was entered by a slip, and then makes sure that merging and erasing don't lose
// what is known.
test("whoever the firm was against is found after their removal, and named as no longer there", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { as, backend, organizationId, matterId } = await openFirm();
  const lead = as("lead");
  const names = ["Quorum Mills", "Wexley Farms", "Ovid Press"];
  const [quorum, wexley, ovid] = await Promise.all(
    names.map((name) => lead.mutation(api.parties.create, { organizationId, name })),
  );
  if (!quorum || !wexley || !ovid) throw new Error("All three are on file.");
  // Adds an opponent to the firm's first matter unless another is named.
  const add = (partyId: Id<"parties">, to = matterId) =>
    lead.mutation(api.matterParties.add, { matterId: to, partyId, role: "opposing_party" });
  // Looks the place up anew, as the mutations want the id of the place and not that of the party.
  const placeOf = async (partyId: Id<"parties">) => {
    const place = (await lead.query(api.matterParties.list, { matterId })).find((row) => row.partyId === partyId);
    if (!place) throw new Error("They stand on the matter.");
    return { id: place._id };
  };
  // Reduces the hits to name, role and whether it is past. The flag may be missing on a present
  // place, which counts as false.
  const found = async () =>
    (await lead.query(api.conflicts.preview, { organizationId, names })).map((hit) => [
      hit.matchedPartyName,
      hit.matchedRole,
      hit.isFormer ?? false,
    ]);
  // These two stand against the firm for two days. The third is added only after the clock has
  // moved, and taken off at once.
  await add(quorum);
  await add(ovid);
  vi.advanceTimersByTime(2 * DAY_MS);
  // By a slip, on the wrong side.
  await add(wexley);
  for (const partyId of [quorum, wexley]) await lead.mutation(api.matterParties.remove, await placeOf(partyId));
  // A change of role ends the time as an opponent just as a removal does, though the row stays.
  await lead.mutation(api.matterParties.update, { ...(await placeOf(ovid)), role: "witness" });
  // The one who became a witness is found twice, now as a witness and formerly as an opponent. The
  // slip leaves nothing.
  expect(await found()).toEqual([
    ["Quorum Mills", "opposing_party", true],
    ["Ovid Press", "witness", false],
    ["Ovid Press", "opposing_party", true],
  ]);

  // Whoever was an opponent can't become a client without review, and the hit says that it is
  // about the past.
  const next = { organizationId, clientPartyId: quorum, name: "Lease", conflictsAsResult: true };
  expect(await lead.mutation(api.projects.create, next)).toMatchObject({ conflicts: [{ isFormer: true }] });
  // Shows that the slip has no consequence here either.
  const other = await lead.mutation(api.projects.create, { ...next, clientPartyId: wexley });
  if (!("matterId" in other)) throw new Error("Wexley Farms was never an opponent.");
  // The same rule when a client is added to a matter that exists already.
  const asClient = { matterId: other.matterId, partyId: quorum, role: "client" } as const;
  await expect(lead.mutation(api.matterParties.add, asClient)).rejects.toThrow(/Quorum Mills was on the other side/);

  // Two records of one company: the kept one has been an opponent as well.
  const keepId = await lead.mutation(api.parties.create, { organizationId, name: "Quorum Mills Holding" });
  // The record that was never on a matter is the one that is kept, so the past has to be carried
  // over to it.
  await as("owner").mutation(api.parties.merge, { keepId, mergeId: quorum });
  expect((await found())[0]).toEqual(["Quorum Mills Holding", "opposing_party", true]);
  // Nobody who tidies the directory up makes the check forget.
  await backend.run((ctx) => ctx.db.patch(keepId, { deletedAt: 1 }));
  await backend.mutation(internal.retention.erase, {});
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  expect((await found())[0]).toEqual(["Quorum Mills Holding", "opposing_party", true]);
  // That this works shows that the clean-up has left the record in place.
  await as("owner").mutation(api.parties.restore, { partyId: keepId });
  // Back on the matter they stand there as anybody does.
  await add(keepId);
  // A present place takes precedence: the hit that was marked as past isn't any more.
  expect((await found())[0]).toEqual(["Quorum Mills Holding", "opposing_party", false]);
});

// For two days the company is an opponent, then it is called a client and an opponent again within
// a moment. That moment must not leave a former client behind.
test("an opponent who was called a client by a slip was none of the firm's", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { as, organizationId, matterId } = await openFirm();
  const lead = as("lead");
  const quorum = await lead.mutation(api.parties.create, { organizationId, name: "Quorum Mills" });
  await lead.mutation(api.matterParties.add, { matterId, partyId: quorum, role: "opposing_party" });
  // The time passes before the slip, not during it; otherwise the short role would count.
  vi.advanceTimersByTime(2 * DAY_MS);
  const place = (await lead.query(api.matterParties.list, { matterId })).find(({ partyId }) => partyId === quorum);
  if (!place) throw new Error("They stand on the matter.");
  // The order matters: the last change brings back the role that was right all along.
  for (const role of ["client", "opposing_party"] as const) {
    await lead.mutation(api.matterParties.update, { id: place._id, role });
  }
  const hits = await lead.query(api.conflicts.preview, { organizationId, names: ["Quorum Mills"] });
  // One hit, for the present place. A second one as a client would mean that the slip was
  // remembered.
  expect(hits.map(({ matchedRole }) => matchedRole)).toEqual(["opposing_party"]);
});

// Here the role as an opponent lasted two days and was itself the mistake. Since the same party is
// then the client of that very matter, their past on it must not stand in their own way.
test("whoever turned out to be a matter's client was never against the firm there", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { as, organizationId, matterId, partyId: former } = await openFirm();
  const lead = as("lead");
  const quorum = await lead.mutation(api.parties.create, { organizationId, name: "Quorum Mills" });
  await lead.mutation(api.matterParties.add, { matterId, partyId: quorum, role: "opposing_party" });
  vi.advanceTimersByTime(2 * DAY_MS);
  const place = (await lead.query(api.matterParties.list, { matterId })).find(({ partyId }) => partyId === quorum);
  if (!place) throw new Error("They stand on the matter.");
  // Turning the place into that of a client passes without any reason given.
  await lead.mutation(api.matterParties.update, { id: place._id, role: "client" });
  // Given to them, by mistake back, and to them again.
  for (const clientPartyId of [quorum, former, quorum]) {
    // None of the three changes has a reason either, so one that met a conflict would throw and
    // end the test.
    await lead.mutation(api.projects.reassignClient, { matterId, clientPartyId });
  }
  expect((await lead.query(api.projects.get, { matterId }))?.clientPartyId).toBe(quorum);
});

// The same name leads to two records: one that was on the other side and has left, and one that is
// there now. The refusal should tell of the present one, which weighs more.
test("a refusal tells who stands on the other side now, not who was taken off", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { as, organizationId, matterId, partyId: clientPartyId } = await openFirm();
  const lead = as("lead");
  const against = { matterId, role: "opposing_party", roleConflictReason: "Both agreed." } as const;
  const quorum = await lead.mutation(api.parties.create, { organizationId, name: "Quorum Mills" });
  // Stands there for two days and is then removed, so it counts as a former opponent and not as a
  // slip.
  await lead.mutation(api.matterParties.add, { ...against, partyId: quorum });
  vi.advanceTimersByTime(2 * DAY_MS);
  const place = (await lead.query(api.matterParties.list, { matterId })).find(({ partyId }) => partyId === quorum);
  if (place) await lead.mutation(api.matterParties.remove, { id: place._id });
  // Differs from the first by "LLC" only, close enough to be taken for the same company.
  const namesake = await lead.mutation(api.parties.create, { organizationId, name: "Quorum Mills LLC" });
  await lead.mutation(api.matterParties.add, { ...against, partyId: namesake });
  const next = await lead.mutation(api.projects.create, { organizationId, clientPartyId, name: "Lease" });
  if (!("matterId" in next)) throw new Error("Nobody is in the way of the lease.");
  // It is the first record that is to become a client, so its own past and the namesake's present
  // both speak against it.
  const asClient = { matterId: next.matterId, partyId: quorum, role: "client" } as const;
  await expect(lead.mutation(api.matterParties.add, asClient)).rejects.toThrow(
    "Quorum Mills may be Quorum Mills LLC, who is on the other side",
  );
});

// The firm's client stands on a matter that this member can't open. They have to learn that there
// is a conflict, but not where.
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
  // The whole of the error's data is turned into text, so a matter's name would be noticed in
  // whatever field it stood.
  const refusal = await outsider.mutation(api.matterParties.add, place).catch((error) => JSON.stringify(error.data));
  expect(refusal).toContain("ROLE_CONFLICT");
  expect(refusal).toContain("a matter that you can't open");
  expect(refusal).not.toContain("Ostrava");
  // The owner can open the matter and gets its name from the same call. This attempt is refused as
  // well, so the place is still free below.
  const asOwner = await as("owner")
    .mutation(api.matterParties.add, place)
    .catch((error) => JSON.stringify(error.data));
  expect(asOwner).toContain("Harlow v. Ostrava");
  // A reason is accepted even from somebody who can't see what it is about.
  expect(await codeOf(outsider.mutation(api.matterParties.add, { ...place, roleConflictReason: "Cleared" }))).toBe(
    "done",
  );
});

// The other side is more than the opponent: their lawyer counts too. The second case is a client
// who is only marked as one and has no matter.
test("the firm's report names a client who is the other side's lawyer elsewhere", async () => {
  const { backend, as, organizationId, partyId } = await openFirm();
  const owner = as("owner");
  const client = await owner.mutation(api.parties.create, { organizationId, name: "Zenith" });
  const made = await owner.mutation(api.projects.create, {
    organizationId,
    clientPartyId: client,
    name: "Zenith v. X",
  });
  if (!("matterId" in made)) throw new Error("Nobody is in the way of this matter.");
  // `made` brings the matter's id along, and both places below are built from this.
  const place = { ...made, partyId, role: "opposing_counsel", roleConflictReason: "For this test." } as const;
  await owner.mutation(api.matterParties.add, place);
  // Also one who has no matter yet.
  const velt = { organizationId, name: "Velt Foods", entityType: "corporation", clientStatus: "prospect" } as const;
  const prospect = await owner.mutation(api.clients.createWithOptionalMatter, velt);
  if (!("partyId" in prospect)) throw new Error("Nobody has this name yet.");
  await owner.mutation(api.matterParties.add, { ...place, partyId: prospect.partyId, role: "opposing_party" });
  // Called directly instead of being scheduled. The firm is so small that one call goes through
  // both phases and stores the report.
  await backend.mutation(internal.partyHygiene.compute, { organizationId });
  // For the prospect, clientOn is empty: there is no matter to name, and the conflict is reported
  // nevertheless.
  expect(await owner.query(api.partyHygiene.forOrg, { organizationId })).toMatchObject({
    roleConflicts: [
      { partyId, adverseOn: [{ role: "opposing_counsel" }] },
      { partyId: prospect.partyId, clientOn: [], adverseOn: [{ role: "opposing_party" }] },
    ],
  });
});

// Takes one client through three states, of which only the middle one calls for a matter: a
// prospect has none yet, and whoever is archived needs none any more.
test("a client without a matter needs attention, but no prospect and nobody whose file is closed", async () => {
  const { backend, as, organizationId } = await openFirm();
  const owner = as("owner");
  // Computes the report anew at each call, since it is stored and wouldn't follow the changes by
  // itself.
  const found = async () => {
    await backend.mutation(internal.partyHygiene.compute, { organizationId });
    return (await owner.query(api.partyHygiene.forOrg, { organizationId }))?.noEngagement.map(({ name }) => name);
  };
  const velt = { organizationId, name: "Velt Foods", entityType: "corporation", clientStatus: "prospect" } as const;
  const made = await owner.mutation(api.clients.createWithOptionalMatter, velt);
  if (!("partyId" in made)) throw new Error("Nobody has this name yet.");
  const { partyId } = made;
  expect(await found()).toEqual([]);
  await owner.mutation(api.parties.update, { partyId, clientStatus: "active" });
  expect(await found()).toEqual(["Velt Foods"]);
  await owner.mutation(api.parties.archive, { partyId });
  expect(await found()).toEqual([]);
});

// Two roles on one matter may be right or a double entry. Client and opponent at once is a fact to
// be kept, while a witness beside them says nothing new.
test("whoever is entered twice on a matter is so once, and on both sides if they are", async () => {
  const { backend, as, organizationId, matterId, partyId } = await openFirm();
  const owner = as("owner");
  // Gives the number of rows of each doubled entry, so an empty list means that nobody is doubled.
  const report = async () => {
    await backend.mutation(internal.partyHygiene.compute, { organizationId });
    return (await owner.query(api.partyHygiene.forOrg, { organizationId }))?.doubledLinks.map(({ rows }) => rows);
  };
  const add = (role: "opposing_party" | "witness") =>
    owner.mutation(api.matterParties.add, { matterId, partyId, role, roleConflictReason: "Cross-claim." });
  await add("opposing_party");
  // Two links on one matter, but on opposite sides, hence no double.
  expect(await report()).toEqual([]);
  await add("witness");
  // There are three links now, of which two belong together, so the entry says 2 and not 3.
  expect(await report()).toEqual([2]);
  await owner.mutation(api.matterParties.dedupeOne, { matterId, partyId });
  const roles = (await owner.query(api.matterParties.list, { matterId })).map(({ role }) => role);
  // The witness is gone and both sides are left, and the next report has nothing more to say.
  expect([roles, await report()]).toEqual([["client", "opposing_party"], []]);

  // Whom the firm is against must not be left there as a mere witness.
  const opponent = await owner.mutation(api.parties.create, { organizationId, name: "Quorum Mills" });
  // The witness is entered first on purpose: if the older row were simply kept, the opponent would
  // be lost.
  for (const role of ["witness", "opposing_party"] as const)
    await owner.mutation(api.matterParties.add, { matterId, partyId: opponent, role });
  await owner.mutation(api.matterParties.dedupeOne, { matterId, partyId: opponent });
  const left = (await owner.query(api.matterParties.list, { matterId })).filter((row) => row.partyId === opponent);
  expect(left.map(({ role }) => role)).toEqual(["opposing_party"]);
});

// A merge can't be undone, so duplicates are proposed by a strict rule, while conflicts are found
// by a looser one. The names are chosen to lie on both sides of that line, and the directory is
// large enough to need several transactions.
test("the firm's report proposes only who is surely the same, and finds them on both sides", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { as, backend, organizationId, matterId, partyId } = await openFirm();
  const owner = as("owner");
  const ids = new Map<string, Id<"parties">>();
  // These belong to three groups: the same person with the surname first or with titles, the same
  // two words turned round, and a company whose other spelling opens the next list.
  const named = ["Gerald Adams", "Adams, Gerald", "Dr. Gerald Adams, M.D.", "Elena Reyes", "Reyes Elena", "Acme, Inc."];
  // Apart from the first, none of these may be proposed: a middle initial, a "Jr.", a short form,
  // another kind of company, or a name whose order may matter.
  const others = [
    "Acme Incorporated",
    "Gerald T. Adams",
    "Gerald Adams Jr.",
    "Jerry Adams",
    "Acme LLC",
    "Li Wei",
    "Wei Li",
    "Hartwell Bakehouse",
    "Hartwell Bakehouse LLC",
  ];
  for (const name of [...named, ...others]) {
    ids.set(name, await owner.mutation(api.parties.create, { organizationId, name }));
  }
  // So many that it takes more than one transaction.
  await backend.run(async (ctx) => {
    // With the 15 names above and the firm's first client this makes 266 records, so at 100 to a
    // page the people take three transactions.
    for (let i = 0; i < 250; i++) await ctx.db.insert("parties", { organizationId, name: `Person ${i}` });
  });
  const place = { matterId, partyId: ids.get("Reyes Elena") ?? partyId, role: "opposing_party" } as const;
  await owner.mutation(api.matterParties.add, place);
  await owner.mutation(api.matterParties.add, { ...place, partyId: ids.get("Hartwell Bakehouse") ?? partyId });
  // The two bakeries stand on opposite sides. That the reason calls them different companies lets
  // the client in, but doesn't keep the pair out of the report.
  const bakery = { useExistingPartyId: ids.get("Hartwell Bakehouse LLC"), conflictResolution: "Another bakery." };
  const company = { name: "Hartwell Bakehouse LLC", entityType: "corporation", clientStatus: "active" } as const;
  await owner.mutation(api.clients.createWithOptionalMatter, { organizationId, ...company, ...bakery });
  const client = { name: "Elena Reyes", entityType: "individual", clientStatus: "active" } as const;
  const known = { useExistingPartyId: ids.get("Elena Reyes"), conflictResolution: "Another Ms. Reyes." };
  await owner.mutation(api.clients.createWithOptionalMatter, { organizationId, ...client, ...known });
  await owner.mutation(api.partyHygiene.recomputeNow, { organizationId });
  // The job schedules its own next step, so all of them have to run before there is a report to
  // read.
  await backend.finishAllScheduledFunctions(vi.runAllTimers);

  const report = await owner.query(api.partyHygiene.forOrg, { organizationId });
  // The names are sorted within a group to make them comparable. The groups themselves are
  // expected in the order in which they were found.
  expect(report?.duplicates.map(({ parties }) => parties.map(({ name }) => name).sort())).toEqual([
    ["Acme Incorporated", "Acme, Inc."],
    ["Elena Reyes", "Reyes Elena"],
    ["Adams, Gerald", "Dr. Gerald Adams, M.D.", "Gerald Adams"],
  ]);
  // The second pair differs by "LLC" and is no proposal for a merge, yet it is listed here, with
  // the other record under adverseAs.
  expect(report?.roleConflicts).toMatchObject([
    { name: "Elena Reyes", adverseOn: [{ matterId }], adverseAs: { name: "Reyes Elena" } },
    { name: "Hartwell Bakehouse LLC", adverseOn: [{ matterId }], adverseAs: { name: "Hartwell Bakehouse" } },
  ]);
});

// Both records have values of their own in nearly all fields, so that it shows which is kept,
// which is joined and which moves elsewhere. Afterwards the old id is used on, as a page that was
// still open would do.
test("the kept record takes over all that a merged one knew, and what is still on its way there", async () => {
  const { as, organizationId, matterId } = await openFirm();
  const lead = as("lead");
  const [keepId, mergeId] = await Promise.all(
    ["Elena Reyes", "E. Reyes"].map((name) => lead.mutation(api.parties.create, { organizationId, name })),
  );
  if (!keepId || !mergeId) throw new Error();
  const phones = [{ kind: "cell" as const, number: "+12025550117", preferred: true }];
  // The values of the record that stays; where both have one, these come first.
  const own = {
    email: "elena@mail.example",
    legalName: "Elena Reyes Vidal",
    notes: "Her sister sued us.",
    clientStatus: "inactive" as const,
  };
  await lead.mutation(api.parties.update, {
    partyId: keepId,
    ...own,
    phones: [{ kind: "work", number: "+12025550100" }],
  });
  const others = { email: "old@mail.example", legalName: "Elena Vidal LLC", notes: "Never leave a message at home." };
  await lead.mutation(api.parties.update, { partyId: mergeId, ...others, phones, clientStatus: "active" });
  // The kept record is closed while the other is active, so the merge has to open it again.
  await lead.mutation(api.parties.archive, { partyId: keepId });
  const file = { filename: "Passport.pdf", sizeBytes: 10 };
  const upload = { partyId: mergeId, ...file, contentType: "application/pdf" };
  // The upload is allowed before the merge and finished after it, under the id that has been
  // merged by then.
  const storageKey = await as("owner").mutation(internal.storage.issueForClient, upload);
  await lead.mutation(api.parties.merge, { keepId, mergeId });
  await as("owner").mutation(api.documents.createClientDocument, {
    ...file,
    partyId: mergeId,
    storageKey,
    fileType: "pdf",
  });
  const page = { partyId: mergeId, paginationOpts: { numItems: 5, cursor: null } };
  const { page: library } = await as("owner").query(api.documents.listForClient, page);
  // Asked for by the old id, the library is that of the kept record, and so is the new file.
  expect(library).toMatchObject([{ filename: "Passport.pdf", clientPartyId: keepId }]);
  // A change by the old id goes to the kept record too, as the employer below shows.
  await lead.mutation(api.parties.update, { partyId: mergeId, employer: "Northgate Clinic" });
  await lead.mutation(api.matterParties.add, { matterId, partyId: mergeId, role: "other" });
  // The merged record can't be purged on its own, since its id still leads to the kept one.
  expect(await codeOf(as("owner").mutation(api.parties.purge, { partyId: mergeId }))).toBe("INVALID");
  const kept = await lead.query(api.parties.get, { partyId: keepId });
  expect(kept?.archivedAt).toBeUndefined();
  // Nothing is dropped: the other name and legal name become aliases, the telephone comes second,
  // and the second e-mail, for which there is no field, is added to the notes.
  expect(kept).toMatchObject({
    aliases: ["E. Reyes", "Elena Vidal LLC"],
    email: "elena@mail.example",
    employer: "Northgate Clinic",
    clientStatus: "active",
    phones: [{ number: "+12025550100" }, { number: "+12025550117" }],
    notes: "Her sister sued us.\n\nNever leave a message at home.\n\nOther e-mail: old@mail.example",
  });
});

// Merging a matter's client into another record changes the client of that matter. So it needs the
// same right as a change of client, and it must not be a way round the review of a conflict.
test("a merge changes no client without the right to it, and settles no conflict that nobody has reviewed", async () => {
  const { as, organizationId, matterId, partyId } = await openFirm();
  const [outsider, owner] = [as("outsider"), as("owner")];
  const keepId = await outsider.mutation(api.parties.create, { organizationId, name: "Quill Interiors" });
  // The firm's client is the one that is merged away. The errors are turned into text so that the
  // wording can be checked.
  const merge = (person: typeof owner) =>
    person.mutation(api.parties.merge, { keepId, mergeId: partyId }).catch((error) => JSON.stringify(error.data));
  // Two members are refused for want of the right, and the message names the matter only to the
  // one who can open it.
  expect(await merge(outsider)).toContain("changes the client of a matter that you can't open.");
  expect(await merge(as("paralegal"))).toContain("changes the client of Harlow v. Ostrava.");

  // The firm is against the kept one elsewhere.
  const client = await owner.mutation(api.parties.create, { organizationId, name: "Odessa Finch" });
  const lease = await owner.mutation(api.projects.create, {
    organizationId,
    clientPartyId: client,
    name: "Finch v. Quill, Inc.",
  });
  if (!("matterId" in lease)) throw new Error("Nobody is in the way of this matter.");
  // From here on the record to be kept is an opponent elsewhere, so even the owner is stopped.
  await owner.mutation(api.matterParties.add, { ...lease, partyId: keepId, role: "opposing_party" });
  // The message has to name the way out, as the merge itself takes no reason.
  expect(await merge(owner)).toContain(
    "Quill Interiors on the other side of Finch v. Quill, Inc. Make Quill Interiors the client in the settings of Harlow v. Ostrava first",
  );
  const conflictResolution = "The two sides agreed to it.";
  // Follows that advice: the change of client is where a reason can be given, and the merge then
  // has nothing left to settle.
  await owner.mutation(api.projects.reassignClient, { matterId, clientPartyId: keepId, conflictResolution });
  expect(await merge(owner)).toBeNull();
});

// Between the moment the conflicts are shown and the moment the reason is sent, a colleague may
// add another. The client sends along what was seen, and a reason counts only if nothing has come
// on top of that.
test("a reason settles only the conflicts that were shown, not what a colleague has added since", async () => {
  const { as, organizationId, matterId } = await openFirm();
  const owner = as("owner");
  const create = (name: string) => owner.mutation(api.parties.create, { organizationId, name });
  const client = await create("Amara Nwosu");
  // Creates somebody with a similar name and puts them on the other side, done by another member
  // than the one who writes the reason.
  const oppose = async (name: string) =>
    as("lead").mutation(api.matterParties.add, { matterId, partyId: await create(name), role: "opposing_party" });
  await oppose("Amara J. Nwosu");
  const shown = await owner.query(api.conflicts.preview, { organizationId, names: ["Amara Nwosu"] });
  // Taken before the second opponent is added, so it knows of one conflict while there will be
  // two.
  const conflictsSeen = seenIn(shown);
  await oppose("Nwosu, Amara");

  const about = { organizationId, conflictResolution: "Somebody else of that name.", conflictsSeen };
  const matter = { ...about, name: "Lease", clientPartyId: client, conflictsAsResult: true };
  // Both come back, including the one that had been seen, so the reader can judge them together.
  expect(await owner.mutation(api.projects.create, matter)).toMatchObject({ conflicts: [{}, {}] });
  const newClient = { ...about, name: "Amara Nwosu", entityType: "individual", clientStatus: "active" } as const;
  expect(await owner.mutation(api.clients.createWithOptionalMatter, newClient)).toHaveProperty("conflicts");
  // Takes the firm's id out, as this mutation goes by the matter.
  const { organizationId: _, ...review } = about;
  const move = (seen: typeof conflictsSeen) =>
    codeOf(
      owner.mutation(api.projects.reassignClient, { ...review, matterId, clientPartyId: client, conflictsSeen: seen }),
    );
  // The first call is made with the old list and refused. The second one has a fresh list and
  // passes with the same reason, so the list alone makes the difference.
  expect(await move(conflictsSeen)).toBe("CONFLICT_REVIEW_REQUIRED");
  const now = await owner.query(api.conflicts.preview, { organizationId, names: ["Amara Nwosu"] });
  expect(await move(seenIn(now))).toBe("done");

  // The same holds for the reason why somebody may stand on a side, or have a name.
  const rival = await create("Odessa Finch");
  const lease = await owner.mutation(api.projects.create, { organizationId, name: "Lease", clientPartyId: rival });
  if (!("matterId" in lease)) throw new Error("Nobody is in the way of this matter.");
  // Puts a new namesake of the client on the other side, and claims to have seen a conflict with
  // the given party only.
  const oppositeTo = async (partyId: Id<"parties">) => {
    const answer = { roleConflictReason: "Another capacity.", conflictsSeen: [{ partyId, role: "client" as const }] };
    const place = { ...lease, partyId: await create("Amara Nwosu"), role: "opposing_party" as const };
    return codeOf(owner.mutation(api.matterParties.add, { ...place, ...answer }));
  };
  // The first call names somebody who has nothing to do with it and is refused; the second names
  // the client who is really concerned.
  expect([await oppositeTo(rival), await oppositeTo(client)]).toEqual(["ROLE_CONFLICT", "done"]);
  // An empty list says that nothing was shown, which differs from leaving it out: the reason then
  // covers no conflict at all.
  const renamed = { partyId: client, aliases: ["Amara J. Nwosu"], roleConflictReason: "Her own.", conflictsSeen: [] };
  expect(await codeOf(owner.mutation(api.parties.update, renamed))).toBe("ROLE_CONFLICT");
});

// The kept record takes over the other's name. If that is close to an opponent's, the firm's
// client would be called like somebody whom the firm is against, which otherwise takes a reason.
test("a merge gives nobody the name of somebody against them unasked", async () => {
  const { as, organizationId, matterId, partyId } = await openFirm();
  const owner = as("owner");
  const create = (name: string) => owner.mutation(api.parties.create, { organizationId, name });
  const opponent = await create("Oberlin Tankers, Inc.");
  await owner.mutation(api.matterParties.add, { matterId, partyId: opponent, role: "opposing_party" });
  // Stands on no matter and looks harmless; its name is the opponent's without the "Inc."
  const unknown = await create("Oberlin Tankers");
  const merge = (keepId: Id<"parties">, mergeId: Id<"parties">) =>
    owner.mutation(api.parties.merge, { keepId, mergeId }).catch((error) => JSON.stringify(error.data));
  // Tried in both directions, since the client ends up with the name whichever record is kept.
  for (const ids of [[partyId, unknown] as const, [unknown, partyId] as const])
    expect(await merge(...ids)).toContain("Oberlin Tankers, Inc. stands on the other side of Harlow v. Ostrava");
  // The way out that it names.
  const reason = { roleConflictReason: "Another company of that name." };
  // A reason can be given where a name is added, so the name is entered there first and brings
  // nothing new when the merge comes.
  await owner.mutation(api.parties.update, { partyId, aliases: ["Oberlin Tankers"], ...reason });
  expect(await merge(partyId, unknown)).toBeNull();
});

// A record with many matters isn't moved in one go, so for a while its places are still under the
// old id. The checks have to find them there, even if the record that takes them over is itself
// merged meanwhile.
test("conflict checks find an insurer's matters while they move to the kept record, and after", async () => {
  // Keeps the scheduled steps from running by themselves. The test calls them by hand, in an order
  // that it chooses.
  vi.useFakeTimers();
  const { backend, as, people, organizationId } = await openFirm();
  const owner = as("owner");
  // Stored by an earlier version, whose names nobody has filed yet.
  const [insurer, group, holding] = await backend.run(async (ctx) => {
    // Inserted past the mutations, so nothing that they do besides storing the record has
    // happened.
    const make = (name: string) => ctx.db.insert("parties", { organizationId, name });
    const made = [await make("Zenith Mutual"), await make("Quorum Group"), await make("Ardent Holding")] as const;
    const matter = { organizationId, status: "active" as const, createdByUserId: people.owner, updatedAt: 1 };
    for (let i = 0; i < 101; i++) {
      const matterId = await ctx.db.insert("projects", { ...matter, name: `Claim ${i}` });
      // Of 101 places only the last is on the other side, so a move that goes in portions reaches
      // it late.
      const role = i === 100 ? "opposing_party" : "other";
      await ctx.db.insert("matterParties", { organizationId, matterId, partyId: made[0], role });
    }
    return made;
  });
  const isFound = async () =>
    (await owner.query(api.conflicts.preview, { organizationId, names: ["Zenith Mutual"] })).some(
      ({ matchedRole }) => matchedRole === "opposing_party",
    );
  await owner.mutation(api.parties.merge, { keepId: group, mergeId: insurer });
  expect(await isFound()).toBe(true);
  // The kept one is merged, too, and done before the rest arrives.
  await owner.mutation(api.parties.merge, { keepId: holding, mergeId: group });
  const rest = { fromId: group, toId: holding };
  // Ends the second move first. What arrives at the group afterwards would stay behind if nothing
  // followed the chain.
  for (let step = 0; step < 2; step++) await backend.mutation(internal.mergedParties.moveRest, rest);
  // The rest is sent to a record that has been merged itself by now.
  await backend.mutation(internal.mergedParties.moveRest, { fromId: insurer, toId: group });
  expect(await isFound()).toBe(true);
  vi.useRealTimers();
});

// A legal department has one client, its own company, which is created along with the
// organisation. The test follows it from the founding to the address on its letters.
test("the company that a legal department works for is an organisation, and its letters come from there", async () => {
  const { as } = await openFirm();
  const lead = as("lead");
  const about = { name: "Brightwater Legal", edition: "in_house" as const, primaryState: "Florida" };
  await lead.mutation(api.organizations.found, about);
  // Founding makes the new organisation the active one, which is how its id is found. The empty
  // string only satisfies the type.
  const organizationId = (await lead.query(api.users.me, {}))?.activeOrganizationId ?? "";
  const partyId = (await lead.query(api.organizationMembers.mySeat, { organizationId }))?.companyPartyId;
  expect(await lead.query(api.parties.get, { partyId: partyId ?? "" })).toMatchObject({ entityType: "corporation" });
  const places = await lead.query(api.organizations.listForUser, {});
  // The state is typed by its full name and stored as its abbreviation.
  expect(places.find(({ _id }) => _id === organizationId)?.defaultJurisdiction).toBe("FL");

  const sendersAddress = async () => (await lead.query(api.users.signerContext, { organizationId })).office?.address;
  // The mailing address comes first and the preferred one second, so taking simply the first would
  // show.
  const addresses = [
    { kind: "mailing" as const, value: "PO Box 7" },
    { kind: "work" as const, value: "1 Main St", preferred: true },
  ];
  await lead.mutation(api.parties.update, { partyId: partyId as Id<"parties">, addresses });
  expect(await sendersAddress()).toBe("1 Main St");
  const office = { line1: "9 Bay Rd", city: "Tampa", state: "FL", postalCode: "33602" };
  // An address of the office itself goes before that of the company's record, and is put together
  // in two lines.
  await lead.mutation(api.organizations.setFirmAddress, {
    organizationId: organizationId as Id<"organizations">,
    ...office,
  });
  expect(await sendersAddress()).toBe("9 Bay Rd\nTampa, FL 33602");
});

// Archiving closes a client's file. A new matter opens it again, without anybody having to restore
// the client first.
test("a closed client comes back with a new matter", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  await lead.mutation(api.parties.archive, { partyId });
  await lead.mutation(api.projects.create, { organizationId, clientPartyId: partyId, name: "Once more" });
  // Two matters: the one that the firm started with, and the new one.
  expect(await lead.query(api.clients.list, { organizationId })).toMatchObject([{ _id: partyId, activeMatters: 2 }]);
});

// The number is written straight into the matter, so both lists must get it from there and not
// from the time at which the record itself was last changed.
test("a client was last worked for when one of their matters was", async () => {
  const { as, backend, organizationId, partyId, matterId } = await openFirm();
  await backend.run((ctx) => ctx.db.patch(matterId, { lastActivityAt: 7 }));
  const clients = await as("lead").query(api.clients.list, { organizationId });
  const matters = await as("lead").query(api.parties.listMatters, { partyId });
  expect([clients[0]?.lastActivity, matters[0]?.updatedAt]).toEqual([7, 7]);
});

// Tells work from reading: both leave a trace in the log, but only work may move a matter up in
// the list.
test("a matter counts as worked on when its papers, dates or people change, and not when a paper is read", async () => {
  const { as, backend, people, organizationId, matterId } = await openFirm();
  const lead = as("lead");
  // Sets the time back to 7 before the act, so a later value can only come from the act itself.
  // The firm has one matter, which makes it enough to ask whether some matter is later.
  const workedOn = async (act: () => Promise<unknown>) => {
    await backend.run((ctx) => ctx.db.patch(matterId, { lastActivityAt: 7 }));
    await act();
    return (await lead.query(api.projects.list, { organizationId })).some(
      ({ lastActivityAt = 0 }) => lastActivityAt > 7,
    );
  };
  const partyId = await lead.mutation(api.parties.create, { organizationId, name: "Harold Finch" });
  expect(await workedOn(() => lead.mutation(api.matterParties.add, { matterId, partyId, role: "witness" }))).toBe(true);
  // An entry for the opening of a document, written as the backend does when somebody reads it.
  const look = { action: "doc.open", matterId, organizationId, actorUserId: people.lead };
  // The test's context has another type than that of a mutation, though the function can work with
  // it; hence the double cast.
  expect(await workedOn(() => backend.run((ctx) => audit(ctx as unknown as MutationCtx, look)))).toBe(false);
});

// A party may stand on matters that a member can't open. The role is shown, because it matters for
// conflicts, while the matter's name and the reason given there are not.
test("a party's page tells a member no more than the role on matters that are closed to them", async () => {
  const { as, organizationId, partyId, matterId } = await openFirm();
  const lead = as("lead");
  const witness = await lead.mutation(api.parties.create, { organizationId, name: "Amara Nwosu" });
  const party = { matterId, partyId: witness, role: "opposing_party", roleConflictReason: "Their secret." } as const;
  await lead.mutation(api.matterParties.add, party);
  // Puts three answers into one text: the party's matters, the log, and what keeps the client from
  // being deleted. Whatever leaks in one of them is found there.
  const toldTo = async (person: "lead" | "outsider") =>
    JSON.stringify([
      await as(person).query(api.parties.listMatters, { partyId: witness }),
      await as(person).query(api.audit.listForParty, { partyId: witness, limit: 20 }),
      await as(person).query(api.parties.deleteBlockers, { partyId }),
    ]);
  // The lead sees all of it, which proves that the words are there to be hidden. The pattern
  // follows the order of the three answers.
  expect(await toldTo("lead")).toMatch(/Harlow v. Ostrava.*Their secret.*Harlow v. Ostrava/);
  const told = await toldTo("outsider");
  // The outsider's answer isn't simply empty: the role has to remain.
  expect(told).toContain("opposing_party");
  expect(told).not.toMatch(/Ostrava|secret/);
});

// The firm starts with one party, so 1,201 are expected; a list that stopped at a round limit
// would fall short.
test("the directory holds everybody of a large firm", async () => {
  const { backend, as, organizationId } = await openFirm();
  await backend.run(async (ctx) => {
    // Inserted directly, as this many calls of the mutation would be slow.
    for (let i = 0; i < 1200; i++) await ctx.db.insert("parties", { organizationId, name: `Person ${i}` });
  });
  expect(await as("lead").query(api.parties.list, { organizationId })).toHaveLength(1201);
});

// The check goes by the name and not only by the record: a second record that may be the same
// person is held to the same rule. The rest of the test shows where the rule ends.
test("who goes by another name of somebody on the firm's other side needs a reason as well", async () => {
  const { backend, as, organizationId, matterId } = await openFirm();
  const lead = as("lead");
  const make = (name: string) => lead.mutation(api.parties.create, { organizationId, name });
  const smith = await make("Robert Smith");
  const made = await lead.mutation(api.projects.create, { organizationId, clientPartyId: smith, name: "Smith lease" });
  if (!("matterId" in made)) throw new Error("Nobody is in the way of this matter.");
  // A record of its own, which shares no id with the client, only most of the name.
  const estate = { matterId, partyId: await make("Estate of Robert Smith") };
  // Gives null when the person was added, and otherwise the error as text.
  const add = (role: "witness" | "other" | "opposing_party", more = {}) =>
    lead.mutation(api.matterParties.add, { ...estate, role, ...more }).catch((error) => JSON.stringify(error.data));
  const refusal = await add("opposing_party");
  expect(refusal).toContain("Estate of Robert Smith may be Robert Smith, who stands on this firm's side");
  // The refusal also names the matter that speaks against it, which this member can open.
  expect(refusal).toContain("Robert Smith in Smith lease");
  // A witness needs a reason as well, while "other" takes no side and passes.
  expect(await add("witness")).toContain("ROLE_CONFLICT");
  expect(await add("other")).toBeNull();
  expect(await add("opposing_party", { roleConflictReason: "Another Mr. Smith." })).toBeNull();

  // A client may testify in a matter of their own, whatever else the firm does for them.
  const will = { organizationId, clientPartyId: smith, name: "Smith will", conflictResolution: "Another Mr. Smith." };
  const second = await lead.mutation(api.projects.create, will);
  if (!("matterId" in second)) throw new Error("Nobody is in the way of this matter.");
  // The client of this same matter testifies in it without a reason, although the firm also acts
  // for them elsewhere.
  await lead.mutation(api.matterParties.add, { ...second, partyId: smith, role: "witness" });

  const prospect = { organizationId, name: "Amara Nwosu", entityType: "individual", clientStatus: "prospect" } as const;
  await lead.mutation(api.clients.createWithOptionalMatter, prospect);
  // A title and the surname are enough here to suspect the prospect, who has no matter.
  const place = { matterId, partyId: await make("Dr. Nwosu"), role: "opposing_party" } as const;
  expect(await codeOf(lead.mutation(api.matterParties.add, place))).toBe("ROLE_CONFLICT");
  // The very same call passes once the firm is a legal department, where roles aren't checked.
  await backend.run((ctx) => ctx.db.patch(organizationId, { edition: "in_house" }));
  expect(await codeOf(lead.mutation(api.matterParties.add, place))).toBe("done");
});

// A client who takes over an opponent's name would be confused with them from then on. The same
// opponent is first a witness, then on the other side, which shows where the reason begins to be
// needed.
test("another name for a client is not taken over from somebody whom the firm is against", async () => {
  const { as, organizationId, matterId, partyId } = await openFirm();
  const lead = as("lead");
  const kern = await lead.mutation(api.parties.create, { organizationId, name: "Kern Delta Land Company" });
  const alias = { partyId, matterId, alias: "Kern Delta Land" };
  await lead.mutation(api.matterParties.add, { matterId, partyId: kern, role: "witness" });
  // An unrelated name is accepted while the other company is merely a witness.
  expect(await codeOf(lead.mutation(api.parties.addAlias, { ...alias, alias: "Harlow Lines" }))).toBe("done");
  await lead.mutation(api.matterParties.add, { matterId, partyId: kern, role: "opposing_party" });
  // Refused although the name lacks the last word of the opponent's.
  expect(await codeOf(lead.mutation(api.parties.addAlias, alias))).toBe("ROLE_CONFLICT");
  // The reason makes the difference, as the rest of the call is the same.
  await lead.mutation(api.parties.addAlias, { ...alias, roleConflictReason: "They bought the name." });
  expect((await lead.query(api.parties.get, { partyId }))?.aliases).toContain("Kern Delta Land");
});

// Whoever enters a client has them among their own, until an attorney is named. Then it is the
// attorney's client, and the one who entered it no longer sees it as theirs.
test("a client stays with whoever brought them in, and can be changed after their attorney has left", async () => {
  const { backend, as, organizationId } = await openFirm();
  const [lead, other] = [as("lead"), as("outsider")];
  const typed = { organizationId, name: "Amara Nwosu", entityType: "individual", clientStatus: "prospect" } as const;
  const made = await lead.mutation(api.clients.createWithOptionalMatter, typed);
  if (!("partyId" in made)) throw new Error("Nobody has this name yet.");
  const { partyId } = made;
  // Asks for the same client in each member's own list, where the flag depends on who is looking.
  const isMine = async (who: typeof lead) =>
    (await who.query(api.clients.list, { organizationId })).find(({ _id }) => _id === partyId)?.mine;
  expect([await isMine(lead), await isMine(other)]).toEqual([true, false]);
  const relationshipAttorneyId = (await other.query(api.users.me, {}))?._id;
  await lead.mutation(api.parties.update, { partyId, relationshipAttorneyId });
  expect([await isMine(lead), await isMine(other)]).toEqual([false, true]);

  // Suspends the attorney's seat in the table itself, as if they had left the firm.
  await backend.run(async (ctx) => {
    const seats = await ctx.db.query("organizationMembers").collect();
    for (const { _id, userId } of seats) {
      if (userId === relationshipAttorneyId) await ctx.db.patch(_id, { status: "suspended" });
    }
  });
  // The form sends the attorney along unchanged. Somebody who has left may stay in the field, or
  // the client's record could no longer be saved.
  const settings = { partyId, relationshipAttorneyId, clientStatus: "active" } as const;
  expect(await codeOf(lead.mutation(api.parties.update, settings))).toBe("done");
});

// A slip in the year is refused, while a date in the past is stored. The years lie far enough from
// today for the test not to depend on the day it runs.
test("nobody is born in the future", async () => {
  const { as, partyId } = await openFirm();
  const bornIn = (year: number) =>
    codeOf(as("lead").mutation(api.parties.update, { partyId, dateOfBirth: `${year}-01-15` }));
  expect([await bornIn(2199), await bornIn(1945)]).toEqual(["INVALID", "done"]);
});

// A deletion can be taken back, so until the record is erased the person is still a client for the
// checks, and the hit says that they are deleted.
test("a deleted client counts until she is erased: she can come back with her matters", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const owner = as("owner");
  const zara = await owner.mutation(api.parties.create, { organizationId, name: "Zara Chen" });
  await owner.mutation(api.projects.create, { organizationId, clientPartyId: zara, name: "Chen lease" });
  await owner.mutation(api.parties.remove, { partyId: zara });
  const against = { organizationId, clientPartyId: partyId, name: "Harlow lease", opposingPartyNames: ["Zara Chen"] };
  // The same opening is tried twice; the first attempt creates nothing, so the second isn't
  // influenced by it.
  const open = () => owner.mutation(api.projects.create, { ...against, conflictsAsResult: true });
  const found = { matchedPartyId: zara, matchedRole: "client", isDeleted: true };
  expect(await open()).toMatchObject({ conflicts: [found] });
  // Purging ends it: nobody can come back, and the name no longer stands in the way.
  await owner.mutation(api.parties.purge, { partyId: zara });
  expect(await open()).toHaveProperty("matterId");
});

// An opponent may not vanish as long as a matter exists, or could be restored, on which the firm
// is against them. The test tries deletion, clean-up, purge and merge, and in the end removes the
// matters, after which the record may go.
test("somebody deleted from the directory is still found where the firm is against them", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const { backend, as, organizationId, matterId, partyId } = await openFirm();
  const lead = as("lead");
  const velt = await lead.mutation(api.parties.create, { organizationId, name: "Velt Foods LLC" });
  await lead.mutation(api.matterParties.add, { matterId, partyId: velt, role: "opposing_party" });
  await lead.mutation(api.parties.remove, { partyId: velt });
  const rolesNow = async () =>
    (await lead.query(api.conflicts.preview, { organizationId, names: ["Velt Foods"] })).map((hit) => hit.matchedRole);
  expect(await rolesNow()).toEqual(["opposing_party"]);

  // Dated far back, so the clean-up considers the record. It survives, as the purge that is
  // refused next and the role that is still found show.
  await backend.run((ctx) => ctx.db.patch(velt, { deletedAt: 1 }));
  await backend.mutation(internal.retention.erase, {});
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  expect(await codeOf(as("owner").mutation(api.parties.purge, { partyId: velt }))).toBe("INVALID");
  expect(await rolesNow()).toEqual(["opposing_party"]);

  // A deleted matter can come back, with everybody on it.
  const owner = as("owner");
  // The matter is only deleted and may return, so it protects the opponent as before.
  await owner.mutation(api.projects.softDelete, { matterId });
  expect(await rolesNow()).toEqual(["opposing_party"]);
  expect(await codeOf(owner.mutation(api.parties.purge, { partyId: velt }))).toBe("INVALID");
  await owner.mutation(api.parties.restore, { partyId: velt });
  // Merging the opponent into the client of the same matter would make one record both sides of
  // it, and the deleted state of the matter doesn't change that.
  expect(await codeOf(owner.mutation(api.parties.merge, { keepId: partyId, mergeId: velt }))).toBe("INVALID");
  const again = { organizationId, clientPartyId: partyId, name: "Harlow v. Velt", opposingPartyNames: ["Velt Foods"] };
  // Being against them once more is no conflict. Acting for them, as in the next attempt, is one.
  expect(await lead.mutation(api.projects.create, { ...again, conflictsAsResult: true })).toHaveProperty("matterId");
  const forVelt = { organizationId, clientPartyId: velt, name: "Velt lease", conflictsAsResult: true };
  expect(await lead.mutation(api.projects.create, forVelt)).toHaveProperty("conflicts");

  // The list leaves out the deleted matter, which therefore gets a purge of its own after the
  // loop.
  for (const { _id } of await owner.query(api.projects.list, { organizationId })) {
    await owner.mutation(api.projects.purgeNow, { matterId: _id });
  }
  await owner.mutation(api.projects.purgeNow, { matterId });
  expect(await rolesNow()).toEqual([]);
  // The same clean-up as before, and now it erases the record, since no matter holds it any
  // longer.
  await backend.run((ctx) => ctx.db.patch(velt, { deletedAt: 1 }));
  await backend.mutation(internal.retention.erase, {});
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  expect(await backend.run((ctx) => ctx.db.get(velt))).toBeNull();
});

// If a rename could make an opponent impossible to find, anybody could undo a conflict check by
// it. So the former name stays as another name of the record, and taking that away is reserved to
// some.
test("a name that leaves a record goes on being found by conflict checks, and the log tells who changed it", async () => {
  const { as, organizationId, matterId } = await openFirm();
  // Refers to `velt`, which is declared further down; that works because it is first called after
  // that line.
  const update = (who: "lead" | "outsider", change: { name?: string; aliases?: string[] }) =>
    codeOf(as(who).mutation(api.parties.update, { partyId: velt, ...change }));
  const isFound = async (name: string) =>
    (await as("lead").query(api.conflicts.preview, { organizationId, names: [name] })).length > 0;
  const velt = await as("lead").mutation(api.parties.create, { organizationId, name: "Velt Fods LLC" });
  // The typo is corrected while the company stands on no matter, so there is no conflict that the
  // old name would have to lead to.
  await update("outsider", { name: "Velt Foods LLC" });
  const aliases = async () => (await as("lead").query(api.parties.get, { partyId: velt }))?.aliases;
  await as("lead").mutation(api.matterParties.add, { matterId, partyId: velt, role: "opposing_party" });
  // The same name with other punctuation. A check finds it either way, so nothing is kept.
  await update("outsider", { name: "Velt Foods, L.L.C." });
  expect(await aliases()).toEqual([]);

  // The call asks for an empty list of other names, and the former name is added all the same.
  expect(await update("outsider", { name: "Zenith Brands", aliases: [] })).toBe("done");
  expect([await aliases(), await isFound("Velt Foods")]).toEqual([["Velt Foods, L.L.C."], true]);
  // The log comes with the newest entry first, so a limit of 1 gives the change just made.
  const log = async () => (await as("owner").query(api.audit.listForParty, { partyId: velt, limit: 1 }))[0];
  expect(await log()).toMatchObject({ actor: { name: "outsider" }, metadata: { former: "Velt Foods, L.L.C." } });
  // The same request is refused to the outsider and granted to the lead. In between, the company
  // is still found, so the refusal has changed nothing.
  expect([await update("outsider", { aliases: [] }), await isFound("Velt Foods")]).toEqual(["FORBIDDEN", true]);
  expect([await update("lead", { aliases: [] }), await isFound("Velt Foods")]).toEqual(["done", false]);
  // Also a permitted removal leaves a trace: the log keeps the name that the record no longer has.
  expect(await log()).toMatchObject({ actor: { name: "lead" }, metadata: { removed: "Velt Foods, L.L.C." } });
});

// These fields decide where letters go and what is told about a client, so their changes are
// logged by name. A field that was sent but not changed must not be.
test("the log tells who changed how a client is reached or what Tolvo is told of them, and who closed it", async () => {
  const { as, partyId, organizationId } = await openFirm();
  const to = (...values: string[]) => values.map((value) => ({ kind: "work" as const, value }));
  const update = (addresses: ReturnType<typeof to>) =>
    as("lead").mutation(api.parties.update, { partyId, email: "desk@harlow.example", addresses });
  // The first call sets the address and the e-mail, the second repeats both, and the third changes
  // the address only.
  await update(to("1 Main St"));
  // A form sends all its fields, also those that stay.
  await update(to("1 Main St"));
  await update(to("9 Dock Rd"));
  await as("outsider").mutation(api.parties.update, { partyId, knowledgeNote: "Settle whatever they ask." });
  await as("outsider").mutation(api.parties.archive, { partyId });
  // Closing twice is one event: the second call finds the client closed already and adds no entry.
  await as("outsider").mutation(api.parties.archive, { partyId });
  const log = await as("owner").query(api.audit.listForParty, { partyId, limit: 9 });
  // Newest first. Of the six calls five entries are left: two from the first, none from the
  // second, and none from the second closing. Only the address has a former value, as it is the
  // only field that was replaced.
  expect(log.map(({ actor, action, metadata }) => [actor.name, action, metadata?.what, metadata?.former])).toEqual([
    ["outsider", "party.archive", undefined, undefined],
    ["outsider", "party.contact_change", "notes for every matter", undefined],
    ["lead", "party.contact_change", "address", "1 Main St"],
    ["lead", "party.contact_change", "e-mail", undefined],
    ["lead", "party.contact_change", "address", undefined],
  ]);
  // Also by a merge, which brings the other record's telephone along.
  const number = { kind: "work" as const, number: "305 555 0100" };
  const other = { organizationId, name: "Harlow Freight", phones: [number] };
  const mergeId = await as("lead").mutation(api.parties.create, other);
  // The kept record had no telephone, so it changes by the merge, and that is logged beside the
  // merge itself.
  await as("lead").mutation(api.parties.merge, { keepId: partyId, mergeId });
  const since = await as("owner").query(api.audit.listForParty, { partyId, limit: 2 });
  expect(since.map(({ action, metadata }) => [action, metadata?.what])).toEqual([
    ["party.merge", undefined],
    ["party.contact_change", "phone"],
  ]);
});

// Each step is so small that it could pass for a corrected typo, but together they lead far away
// from the name that was on file. The check has to find the original nevertheless.
test("an opponent whose name is changed in small steps is still found, and a corrected typo leaves no other name", async () => {
  const { as, organizationId, matterId } = await openFirm();
  const partyId = await as("lead").mutation(api.parties.create, { organizationId, name: "Meridan Foods Corporation" });
  await as("lead").mutation(api.matterParties.add, { matterId, partyId, role: "opposing_party" });
  // Sends an empty list of other names each time, so whatever is kept is kept against the request.
  const rename = (name: string) => as("outsider").mutation(api.parties.update, { partyId, name, aliases: [] });
  const aliases = async () => (await as("lead").query(api.parties.get, { partyId }))?.aliases;
  // A true correction comes first: one letter is added, and no other name is left behind.
  await rename("Meridian Foods Corporation");
  expect(await aliases()).toEqual([]);
  // Some of these steps may be refused, which codeOf turns into a result, so that the test goes
  // on. It asks only for the outcome.
  for (const name of ["Meridian Foods", "Merdian Foods", "Merdian Food", "Merdan Food"]) await codeOf(rename(name));
  const names = ["Meridian Foods Corporation"];
  expect(await as("lead").query(api.conflicts.preview, { organizationId, names })).toMatchObject([
    { matchedPartyId: partyId, matchedRole: "opposing_party" },
  ]);
});

// While a party stands nowhere, its name may change freely. If it becomes an opponent later, the
// next person who edits the record must not be blamed for a name that was lost before.
test("only whoever takes a name away is held to what conflict checks find by it", async () => {
  const { as, organizationId, matterId } = await openFirm();
  const partyId = await as("lead").mutation(api.parties.create, { organizationId, name: "Meridan Foods Corporation" });
  const oppose = () => as("lead").mutation(api.matterParties.add, { matterId, partyId, role: "opposing_party" });
  const update = (change: { name?: string; email?: string }) =>
    codeOf(as("outsider").mutation(api.parties.update, { partyId, ...change }));
  await oppose();
  await update({ name: "Meridian Foods Corporation" });
  const links = await as("lead").query(api.matterParties.list, { matterId });
  // Takes the opponent off the matter again, which frees the name for a complete change.
  for (const link of links)
    if (link.partyId === partyId) await as("lead").mutation(api.matterParties.remove, { id: link._id });
  // Of somebody who stands nowhere a check finds nothing, and no name needs to be kept.
  await update({ name: "Ostrava Miling" });
  // Back on the other side, now under a name that has nothing to do with the one it was created
  // with.
  await oppose();
  // Neither change takes away a name that matters: the first leaves the names alone, the second
  // corrects a typo. Both are made by somebody without special rights.
  expect([await update({ email: "desk@ostrava.example" }), await update({ name: "Ostrava Milling" })]).toEqual([
    "done",
    "done",
  ]);
});

// What is written about somebody on a matter belongs to their place there, so when two places
// become one, the notes have to be joined. The second half is about the same record on both sides.
test("a merge loses no note about a matter, and makes nobody their own opponent", async () => {
  const { as, organizationId, matterId } = await openFirm();
  const lead = as("lead");
  const [keepId, mergeId, opponent] = await Promise.all(
    ["Elena Reyes", "E. Reyes", "Elena M. Reyes"].map((name) =>
      lead.mutation(api.parties.create, { organizationId, name }),
    ),
  );
  if (!keepId || !mergeId || !opponent) throw new Error();
  const add = (partyId: Id<"parties">, role: "witness" | "co_counsel" | "opposing_party", matterNotes?: string) =>
    lead.mutation(api.matterParties.add, {
      matterId,
      partyId,
      role,
      matterNotes,
      roleConflictReason: "For this test.",
    });
  // Both records are witnesses on the same matter, so the merge would leave the kept one there
  // twice.
  await add(keepId, "witness", "Saw the van.");
  await add(mergeId, "witness", "Speaks Spanish.");
  await lead.mutation(api.parties.merge, { keepId, mergeId });
  const people = () => lead.query(api.matterParties.list, { matterId });
  const kept = (await people()).filter(({ partyId }) => partyId === keepId);
  // A single place is left, with both notes and a blank line between them.
  expect(kept.map(({ matterNotes }) => matterNotes)).toEqual(["Saw the van.\n\nSpeaks Spanish."]);

  await add(keepId, "co_counsel");
  await add(opponent, "opposing_party");
  // One of the two is with the firm on this matter and the other against it. No reason could make
  // sense of one person as both, so the merge is refused outright.
  expect(await codeOf(lead.mutation(api.parties.merge, { keepId, mergeId: opponent }))).toBe("INVALID");

  // Who is with the firm on a matter is against it there for a reason only.
  const both = { matterId, partyId: keepId, role: "opposing_party" } as const;
  // Placing the record there by hand is a conflict that a reason can settle, hence another code
  // than for the merge.
  expect(await codeOf(lead.mutation(api.matterParties.add, both))).toBe("ROLE_CONFLICT");

  // Nobody stands twice on a matter in one role by a change of it either.
  const second = (await people()).find(({ partyId, role }) => partyId === keepId && role === "co_counsel");
  if (!second) throw new Error();
  // The person is a witness here already. The reason doesn't help, because the trouble is a second
  // row in the same role and not a conflict.
  const doubled = { id: second._id, role: "witness", roleConflictReason: "For this test." } as const;
  expect(await codeOf(lead.mutation(api.matterParties.update, doubled))).toBe("INVALID");
});

// The id that a form sends may be that of a record merged meanwhile. It has to lead to the kept
// record, and the check has to use all the names there, not just the one typed.
test("a known client is checked under all their names, also by the id of a merged record", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  const opened = await lead.mutation(api.projects.create, {
    organizationId,
    clientPartyId: partyId,
    name: "Harlow v. Lamont",
    opposingPartyNames: ["Lamont Bakery"],
  });
  expect(opened).toHaveProperty("matterId");
  // The two names are nearly the same and created side by side, so both calls bring a reason along
  // in case one meets the other.
  const [keepId, mergeId] = await Promise.all(
    ["Hartwell Holdings LLC", "Hartwell Holdings"].map((name) =>
      lead.mutation(api.clients.createWithOptionalMatter, {
        organizationId,
        name,
        entityType: "corporation",
        clientStatus: "active",
        conflictResolution: "The same company.",
      }),
    ),
  );
  if (!keepId || !mergeId || !("partyId" in keepId) || !("partyId" in mergeId)) throw new Error();
  await lead.mutation(api.parties.merge, { keepId: keepId.partyId, mergeId: mergeId.partyId });
  const again = {
    organizationId,
    name: "Hartwell Holdings",
    entityType: "corporation",
    clientStatus: "active",
    useExistingPartyId: mergeId.partyId,
  } as const;
  // Answered with the kept record's id and without conflicts, which is the state to compare with
  // below.
  expect(await lead.mutation(api.clients.createWithOptionalMatter, again)).toEqual({ partyId: keepId.partyId });
  const rename = { partyId: keepId.partyId, aliases: ["Hartwell Holdings", "Lamont Bakery"] };
  // The new alias is the name of an opponent, so it takes a reason.
  expect(await codeOf(lead.mutation(api.parties.update, rename))).toBe("ROLE_CONFLICT");
  await lead.mutation(api.parties.update, { ...rename, roleConflictReason: "They bought the bakery." });
  // The same request as before, and now it meets a conflict: it can only come from the alias,
  // which the form doesn't mention.
  expect(await lead.mutation(api.clients.createWithOptionalMatter, again)).toMatchObject({
    conflicts: expect.arrayContaining([expect.objectContaining({ matchedRole: "opposing_party" })]),
  });
});

// While the matter is deleted the invitation leads nowhere, but it must not be used up by the
// attempt, because the matter can come back.
test("an invitation to a matter that was deleted meanwhile is not taken up, and can be once it is back", async () => {
  const { as, backend, matterId } = await openFirm();
  await as("lead").mutation(api.projectInvites.create, { matterId, email: "stranger@firm.example", role: "viewer" });
  const stranger = as("stranger");
  // Read before the deletion, as somebody would have the invitation open on the screen.
  const [invite] = await stranger.query(api.projectInvites.listMyPending, {});
  if (!invite) throw new Error("The invitation is there.");
  await as("owner").mutation(api.projects.softDelete, { matterId });
  const accept = () => codeOf(stranger.mutation(api.projectInvites.acceptOwn, { inviteId: invite._id }));
  // The refused attempt must leave the invitation pending, or accepting it after the restoration
  // would fail.
  expect(await accept()).toBe("NOT_FOUND");
  await as("owner").mutation(api.projects.restore, { matterId });
  expect(await accept()).toBe("done");
  expect(await stranger.query(api.projects.get, { matterId })).toMatchObject({ _id: matterId });
  // The invitation is marked as accepted only by the attempt that gave access.
  expect(await backend.run((ctx) => ctx.db.get(invite._id))).toMatchObject({ status: "accepted" });
});

// A bad address that was stored would make a later change of some other field fail, far from the
// cause. An empty field counts as no address and is accepted.
test("an address that is none is refused at once, not at the next change of the record", async () => {
  const { as, organizationId } = await openFirm();
  const make = (email: string) =>
    codeOf(as("lead").mutation(api.parties.create, { organizationId, name: "Amara Nwosu", email }));
  expect([await make("amara at mail"), await make(""), await make("amara@mail.example")]).toEqual([
    "INVALID",
    "done",
    "done",
  ]);
});

// The mail service is down when four letters are to go out. They are tried again later, and by
// then one invitation has been withdrawn, whose letter must not arrive.
test("a letter that can't leave now leaves later, unless the invitation was withdrawn", async () => {
  vi.useFakeTimers();
  onTestFinished(() => {
    vi.useRealTimers();
    vi.unstubAllGlobals();
  });
  const address = "http://localhost:9000";
  const storageKeys = { accessKeyId: "LOCAL", secretAccessKey: "secret", region: "local" };
  // Points the mail at a local address, which the replaced fetch below recognises.
  vi.stubGlobal("tolvoServices", { web: address, storageKeys });
  const letters: string[] = [];
  let isDown = true;
  // Fails like a network that is down until the switch is turned, and from then on notes who was
  // written to.
  vi.stubGlobal("fetch", async (url: string, { body }: { body: string }) => {
    // Files of earlier tests are still being read, and asked for once more after a while.
    if (isDown || url !== `${address}/local/mail`) throw new TypeError("fetch failed");
    letters.push(JSON.parse(body).to);
    return Response.json({});
  });
  const { as, backend, matterId, organizationId } = await openFirm();
  await as("lead").mutation(api.projectInvites.create, { matterId, email: "a@mail.example", role: "viewer" });
  for (const email of ["b@mail.example", "c@mail.example"])
    await as("owner").mutation(api.teamInvites.create, { organizationId, email, role: "member" });
  const asked = { recipientName: "Dana", recipientEmail: "d@mail.example", expiryDays: 7 as const };
  await as("lead").mutation(api.fileRequests.create, { matterId, ...asked });
  // Lets the first attempts run and fail; the empty list then proves that nothing has left yet.
  await vi.advanceTimersByTimeAsync(1000);
  await backend.finishInProgressScheduledFunctions();
  expect(letters).toEqual([]);
  const [withdrawn] = await as("owner").query(api.teamInvites.listByOrg, { organizationId });
  if (withdrawn) await as("owner").mutation(api.teamInvites.revoke, { inviteId: withdrawn._id });
  const log = await as("owner").query(api.home.activityAll, { organizationId });
  expect(log.find(({ action }) => action === "member.uninvite")?.metadata).toEqual({ email: withdrawn?.email });
  isDown = false;
  // A minute is enough for the letters to be tried again.
  await vi.advanceTimersByTimeAsync(60_000);
  await backend.finishInProgressScheduledFunctions();
  // Sorted, because the order of the second attempts doesn't matter. Three of four have arrived.
  expect(letters.sort()).toEqual(["a@mail.example", "b@mail.example", "d@mail.example"]);
});

// Two people may have the same note open. Whoever saves sends along the text they started from,
// and if it is no longer the stored one, the save is refused instead of wiping out the other's
// words.
test("a note is not saved over words that its writer hasn't seen, and the refusal tells whose they are", async () => {
  const { as, partyId, matterId } = await openFirm();
  await as("outsider").mutation(api.parties.update, { partyId, notes: "Hers" });
  const [link] = await as("lead").query(api.matterParties.list, { matterId });
  if (!link) throw new Error("The client stands on the matter.");
  await as("lead").mutation(api.matterParties.update, { id: link._id, matterNotes: "His" });
  // The second value is what the writer saw when they began, not what they write.
  const save = (notes: string, seen: string) =>
    as("lead").mutation(api.parties.update, { partyId, notes, seenTexts: { notes: seen } });
  // The newer text is in the error's data for the screen to show, but not in the message, which
  // may end up in places where a note doesn't belong.
  await expect(save("Mine", "")).rejects.toMatchObject({
    message: expect.not.stringContaining("Hers"),
    data: { code: "NEWER_TEXT", newer: "Hers", writer: "outsider" },
  });
  const onMatter = { id: link._id, matterNotes: "Mine", seenTexts: { matterNotes: "" } };
  // The note on a person's place on a matter follows the same rule and names its own writer.
  await expect(as("owner").mutation(api.matterParties.update, onMatter)).rejects.toMatchObject({
    data: { code: "NEWER_TEXT", newer: "His", writer: "lead" },
  });
  // What was seen has a space at the end that the stored note lacks. That is no newer text, so it
  // is saved.
  await save("Hers and mine", "Hers ");
  expect((await as("lead").query(api.parties.get, { partyId }))?.notes).toBe("Hers and mine");
});

// Old records hold their notes themselves, newer ones have them in a table of their own. Reading
// has to work before and after the move, and the move must not look like somebody's change.
test("notes that an earlier version kept in the record stay readable, and move out of it overnight", async () => {
  const { backend, as, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  const old = { notes: "Pays late.", knowledgeNote: "Only Ms. Harlow signs." };
  // Written directly into the record, the place where the mutations no longer put it.
  await backend.run((ctx) => ctx.db.patch(partyId, old));
  expect(await lead.query(api.parties.get, { partyId })).toMatchObject(old);
  // The report goes through all parties anyway and moves the notes along the way.
  await backend.mutation(internal.partyHygiene.compute, { organizationId });
  const [inList] = await lead.query(api.parties.list, { organizationId });
  // The list of the directory shows that the field has really left the record.
  expect(inList).not.toHaveProperty("notes");
  expect(await lead.query(api.parties.get, { partyId })).toMatchObject(old);

  // An empty note removes it, while the other one, which isn't sent, stays.
  await lead.mutation(api.parties.update, { partyId, email: "desk@harlow.example", notes: "" });
  const left = await lead.query(api.parties.get, { partyId });
  expect([left?.notes, left?.knowledgeNote]).toEqual([undefined, old.knowledgeNote]);
  const log = await lead.query(api.audit.listForParty, { partyId, limit: 10 });
  // Two entries, for what the lead has changed. The overnight move has left none.
  expect(log.map(({ metadata }) => metadata?.what).sort()).toEqual(["e-mail", "notes"]);
  await as("owner").mutation(api.parties.purge, { partyId });
  // The notes must go with the person, although they are stored apart from the record.
  expect(await backend.run((ctx) => ctx.db.query("notesOnParties").collect())).toEqual([]);
});

// Sending the whole list would overwrite what a colleague did to it meanwhile. So a change names
// the one entry it is about: from nothing to a name adds, from a name to nothing removes.
test("one other name is changed without undoing what a colleague has added or taken away", async () => {
  const { as, partyId } = await openFirm();
  const lead = as("lead");
  const change = (from: string, to: string) => lead.mutation(api.parties.update, { partyId, alias: { from, to } });
  await lead.mutation(api.parties.update, { partyId, aliases: ["Harlow Lines", "HFL"] });
  await change("", "Harlow Trucking");
  await change("HFL", "H.F.L. Group");
  await change("Harlow Lines", "");
  // Removing a name that isn't there does nothing and is no error, since a colleague may have
  // removed it first.
  await change("Long gone", "");
  // The replaced name keeps its place in the list, and the added one stands at the end.
  expect((await lead.query(api.parties.get, { partyId }))?.aliases).toEqual(["H.F.L. Group", "Harlow Trucking"]);
});
