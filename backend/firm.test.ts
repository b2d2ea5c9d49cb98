// @vitest-environment edge-runtime
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DAY_MS } from "../shared/day-ms";
import { api, internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { codeOf, openFirm, place } from "./firm.fixture";

/**
 * Every service shares one address, which is never contacted, since fetch is replaced before each
 * test.
 */
const origin = "http://localhost:9000";
/**
 * Letters land here through the replaced fetch, in the order in which they are sent. All tests
 * share the array, so whoever counts letters has to empty it first.
 */
const mail: { to: string; text: string }[] = [];

beforeEach(() => {
  // Months count from zero, so this is 8 March 2027, 09:00 UTC. Faked timers also hold back
  // whatever the backend schedules until a test moves the clock.
  vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) });
  const storageKeys = { accessKeyId: "LOCAL", secretAccessKey: "secret", region: "local" };
  const services = { backend: origin, gateway: origin, web: origin, storage: origin, storageKeys, gatewayKey: "key" };
  vi.stubGlobal("tolvoServices", services);
  // Emptying the array in place keeps it the same object that the fetch below and the tests hold.
  mail.length = 0;
  vi.stubGlobal("fetch", async (address: string, request?: RequestInit) => {
    // Just the mail address is recorded. Any other request gets the same empty JSON object and
    // leaves no trace.
    if (address.endsWith("/local/mail")) mail.push(JSON.parse(String(request?.body)));
    return new Response("{}");
  });
});
// Without this, the faked clock and the replaced globals would reach into whatever runs next in
// the same environment.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("a new person signs in, is invited, joins the firm and leaves it", async () => {
  const { backend, people, as, organizationId, matterId } = await openFirm();
  const sync = api.usersNode.syncFromWorkos;
  // The capital in the address is on purpose: the account and the invitation are later compared in
  // lower case. The identity says nothing of a verified address, which the refusals below depend
  // on.
  const identity = { subject: "subject-new", email: "New@Firm.example", givenName: "Nora", familyName: "Lind" };
  const nora = backend.withIdentity(identity);
  expect(await nora.query(api.users.me, {})).toBeNull();
  await nora.action(sync, {});
  // Signing in again must not add anything. The list of organizations below has to hold exactly
  // one entry, the personal one, because toMatchObject also compares the length of arrays.
  await nora.action(sync, {});
  expect(await nora.query(api.users.me, {})).toMatchObject({ email: "new@firm.example", name: "Nora Lind" });
  expect(await nora.query(api.organizations.listForUser, {})).toMatchObject([{ isPersonal: true, role: "owner" }]);
  // Same address, other subject, and no proof: the sync is refused and leaves no user row behind.
  const pretender = backend.withIdentity({ ...identity, subject: "subject-other" });
  expect(await codeOf(pretender.action(sync, {}))).toBe("FORBIDDEN");
  expect(await pretender.query(api.users.me, {})).toBeNull();

  const invite = { organizationId, email: "new@firm.example", role: "member" as const };
  // The lead leads the matter, but is a plain member of the firm, and that is what counts for
  // invitations.
  expect(await codeOf(as("lead").mutation(api.teamInvites.create, invite))).toBe("FORBIDDEN");
  await as("owner").mutation(api.teamInvites.create, invite);
  expect(await codeOf(as("owner").mutation(api.teamInvites.create, invite))).toBe("ALREADY_THERE");
  await backend.finishInProgressScheduledFunctions();
  // A function scheduled without delay still waits for a timer. The tick starts it, and the call
  // after it waits until it has finished; without the tick no letter would be sent.
  vi.advanceTimersByTime(1);
  await backend.finishInProgressScheduledFunctions();
  // The date may be any, as long as it is written like March 15, 2027. The line break after the
  // colon is part of the pattern.
  const text = expect.stringMatching(/sign in as new@firm\.example to accept until \w+ \d+, \d{4}:\n/);
  expect(mail).toMatchObject([{ to: "new@firm.example", text }]);
  const [pending] = await nora.query(api.teamInvites.listMyPending, {});
  if (!pending) throw new Error("The invitation did not arrive.");
  // Whoever signs up with an invited address has yet to show that it is theirs.
  expect(await codeOf(nora.mutation(api.teamInvites.acceptOwn, { inviteId: pending._id }))).toBe("FORBIDDEN");
  expect(await codeOf(nora.mutation(api.joinRequests.ask, { handle: "whitcombe" }))).toBe("FORBIDDEN");
  // The subject is the same, so this proves the address of the existing account instead of opening
  // another. The invitation that was refused above can then be accepted.
  await backend.withIdentity({ ...identity, emailVerified: true }).action(sync, {});
  await nora.mutation(api.teamInvites.acceptOwn, { inviteId: pending._id });
  // Accepting also switches her to the firm, without a separate call to setActiveOrganization.
  expect(await nora.query(api.users.me, {})).toMatchObject({ activeOrganizationId: organizationId });
  // toEqual allows no further fields: without a matter in the question, the seat carries no
  // teamRole. The paralegal asks about a matter below and gets one.
  expect(await nora.query(api.organizationMembers.mySeat, { organizationId })).toEqual({ edition: "firm" });
  const onMatter = { organizationId, matterId };
  expect(await as("paralegal").query(api.organizationMembers.mySeat, onMatter)).toMatchObject({
    teamRole: "paralegal",
  });

  const members = await as("owner").query(api.organizationMembers.list, { organizationId });
  // Seats are removed by the id of the membership, not of the user, so the ids have to be looked
  // up in the list first.
  const seatOf = (userId: string | undefined) => members.find((member) => member.userId === userId)?._id;
  const memberId = members.find((member) => member.email === "new@firm.example")?._id;
  const ownSeat = seatOf(people.owner);
  if (!memberId || !ownSeat) throw new Error("A member is missing.");
  const remove = (id: typeof memberId) =>
    as("owner").mutation(api.organizationMembers.remove, { organizationId, memberId: id });
  // Even the owner can't take the owner's own seat away.
  expect(await codeOf(remove(ownSeat))).toBe("FORBIDDEN");
  await remove(memberId);
  // Once removed she has no role, yet myEndedSeat can still tell her which firm it was and whose
  // it is.
  expect(await nora.query(api.organizationMembers.myRole, { organizationId })).toBeNull();
  const ended = { firmName: "Whitcombe & Okafor", ownerName: "owner" };
  expect(await nora.query(api.organizationMembers.myEndedSeat, { organizationId })).toEqual(ended);
  // With the firm gone from her list, the first entry is her personal organization.
  const [own] = await nora.query(api.organizations.listForUser, {});
  if (!own) throw new Error("She has no place of her own.");
  await nora.mutation(api.users.setActiveOrganization, { organizationId: own._id });
  expect(await nora.query(api.organizationMembers.myEndedSeat, { organizationId: own._id })).toBeNull();
  // The invitation is still in the array. Emptying it lets the next check demand exactly one
  // letter, the one to the owner.
  mail.length = 0;
  await nora.mutation(api.joinRequests.ask, { handle: "whitcombe" });
  vi.advanceTimersByTime(1);
  await backend.finishInProgressScheduledFunctions();
  const subject = "Nora Lind (new@firm.example) asks to join Whitcombe & Okafor";
  expect(mail).toMatchObject([{ to: "owner@firm.example", subject }]);

  // Whoever else comes to the same address later locks nobody out.
  await backend.withIdentity({ ...identity, subject: "subject-other", emailVerified: true }).action(sync, {});
  // There is no expectation here: the call itself is the check, as a refusal would throw and fail
  // the test. By now another subject has proven the same address.
  await nora.action(sync, {});
  // Firms let in whom they are shown: a proven address doesn't go for one that is only claimed.
  await backend.withIdentity({ ...identity, emailVerified: true }).action(sync, {});
  const claimed = { ...identity, email: "partner@firm.example" };
  // Reads the address on the first request to join as the firm's owner sees it at that moment, so
  // it can be asked before and after a sync.
  const seen = async () => (await as("owner").query(api.joinRequests.listForFirm, { organizationId }))[0]?.email;
  await backend.withIdentity(claimed).action(sync, {});
  expect(await seen()).toBe("new@firm.example");
  await backend.withIdentity({ ...claimed, emailVerified: true }).action(sync, {});
  // The same new address that was ignored as a mere claim replaces the old one on the waiting
  // request once it is proven.
  expect(await seen()).toBe("partner@firm.example");
});

test("offices: one of them is always the firm's address", async () => {
  const { as, people, organizationId } = await openFirm();
  const owner = as("owner");
  const address = { line1: "1 Main St", city: "Tampa", state: "FL", postalCode: "33602" };
  // No office exists yet, so setting the firm's address creates one, which is labelled Main office
  // and is the primary one. The Miami office that follows doesn't take that place.
  await owner.mutation(api.organizations.setFirmAddress, { organizationId, ...address });
  const blank = { line1: "", line2: "", city: "Miami", state: "FL", postalCode: "", phone: "" };
  await owner.mutation(api.firmLocations.create, { organizationId, label: "Miami", ...blank });
  const [main, second] = await owner.query(api.firmLocations.list, { organizationId });
  if (!main || !second) throw new Error("An office is missing.");
  expect([main.label, main.isPrimary, second.isPrimary]).toEqual(["Main office", true, false]);
  const signer = await as("lead").query(api.users.signerContext, { organizationId });
  // The parts are printed as the street on one line, then city, state and postal code on the next.
  // The lead has chosen no office yet and gets the primary one.
  expect(signer.office?.address).toBe("1 Main St\nTampa, FL 33602");
  // Asks the backend anew at each call, since the lead's office changes between the checks.
  const ofLead = async () => (await as("lead").query(api.users.signerContext, { organizationId })).office?.address;
  await owner.mutation(api.organizationMembers.setOffice, {
    organizationId,
    userId: people.lead,
    locationId: second._id,
  });
  expect(await ofLead()).toBe("Miami, FL");
  // The lead is tied to the main office by choice from here on, which is also the office that is
  // removed next.
  await owner.mutation(api.organizationMembers.setOffice, {
    organizationId,
    userId: people.lead,
    locationId: main._id,
  });
  expect(await ofLead()).toBe("1 Main St\nTampa, FL 33602");
  // Removing the primary office passes its place on to the one that is left, so the firm keeps an
  // address.
  await owner.mutation(api.firmLocations.remove, { locationId: main._id });
  expect(await owner.query(api.firmLocations.list, { organizationId })).toMatchObject([
    { label: "Miami", isPrimary: true },
  ]);
});

test("an address that is typed anew leaves no parts of the old one", async () => {
  const { as } = await openFirm();
  const lead = as("lead");
  const mailingAddress = { line1: "1 Main St", city: "Tampa", state: "FL", postalCode: "33602" };
  await lead.mutation(api.users.updateProfile, { mailingAddress });
  // The text says the same as the stored parts, so the parts stay. This matters for a form that
  // sends the address along when only the title has changed.
  await lead.mutation(api.users.updateProfile, { address: "1 Main St\nTampa, FL 33602", title: "Partner" });
  expect(await lead.query(api.users.me, {})).toMatchObject({ mailingAddress });
  await lead.mutation(api.users.updateProfile, { address: "" });
  const { address, mailingAddress: parts } = (await lead.query(api.users.me, {})) ?? {};
  expect([address, parts]).toEqual([undefined, undefined]);
});

test("a signature block that was read fills what is missing, as far as the person may", async () => {
  const { as, organizationId } = await openFirm();
  const block = {
    organizationId,
    blockLines: ["/s/ Lea D. Lead", "Florida Bar No. 12345"],
    signerName: "Lea D. Lead",
    nameAsSigned: "Lea D. Lead",
    barState: "FL",
    barNumber: "12345",
    phone: "(813) 555-0100",
  };
  const lead = as("lead");
  // The name has to match the block's signer, because a block is taken for the person's own by the
  // name in it. The owner, named otherwise, is offered no name or bar number from the same block
  // below.
  await lead.mutation(api.users.updateProfile, { firstName: "Lea", lastName: "Lead" });
  expect(await lead.mutation(api.signerDetails.propose, block)).toEqual({ noted: true });
  const proposal = await lead.query(api.signerDetails.pending, { organizationId });
  // The phone number is in the block too, but belongs to the firm's data, which a plain member
  // isn't offered.
  expect(proposal?.rows.map((row) => row.field)).toEqual(["nameAsSigned", "bar"]);
  if (!proposal) return;
  // The phone was never offered to the lead and is asked for all the same. The empty list of
  // offices below shows that it wasn't written.
  const save = { organizationId, proposalId: proposal.proposalId, save: ["bar", "phone"] };
  await lead.mutation(api.signerDetails.resolve, save);
  expect(await lead.query(api.users.me, {})).toMatchObject({ barAdmissions: [{ state: "FL", number: "12345" }] });
  // Resolving settles the whole proposal: the name was offered but not chosen, and it doesn't come
  // back.
  expect(await lead.query(api.signerDetails.pending, { organizationId })).toBeNull();
  expect(await as("owner").query(api.firmLocations.list, { organizationId })).toEqual([]);

  const shared = { ...block, blockLines: ["/s/ Lea", "eservice@firm.example"], email: "eservice@firm.example" };
  await as("owner").mutation(api.signerDetails.propose, shared);
  const ofFirm = await as("owner").query(api.signerDetails.pending, { organizationId });
  // The owner is offered what concerns the firm, and this block has an email address besides the
  // phone number.
  expect(ofFirm?.rows.map((row) => row.field)).toEqual(["phone", "firmEmail"]);
  if (ofFirm) {
    // The later keys win over the spread ones, so only the organization is taken from the lead's
    // call.
    await as("owner").mutation(api.signerDetails.resolve, {
      ...save,
      proposalId: ofFirm.proposalId,
      save: ["firmEmail"],
    });
  }
  // Saved by the owner, the address now serves the lead's signature as well.
  expect(await lead.query(api.users.signerContext, { organizationId })).toMatchObject({ serviceEmail: shared.email });

  // Whoever read a colleague's paper is offered the firm's data in it, never the colleague's own.
  await as("owner").mutation(api.signerDetails.propose, block);
  const ofColleague = await as("owner").query(api.signerDetails.pending, { organizationId });
  // The phone was left out of the owner's last choice, so it is still missing and is offered
  // again. This block has no email address.
  expect(ofColleague?.rows.map((row) => row.field)).toEqual(["phone"]);

  // The same number typed otherwise is no change, and is printed as it is shown.
  const place = { line1: "1 Main St", line2: "", city: "Tampa", state: "FL", postalCode: "33602" };
  const office = { organizationId, label: "Tampa", ...place, phone: "8135550100" };
  // 8135550100 and (813) 555-0100 have the same digits, so creating the office leaves nothing of
  // the waiting proposal to decide.
  await as("owner").mutation(api.firmLocations.create, office);
  expect(await as("owner").query(api.signerDetails.pending, { organizationId })).toBeNull();
  const { office: printed } = await lead.query(api.users.signerContext, { organizationId });
  expect(printed?.phone).toBe("+1 (813) 555-0100");
});

test("what the assistant may remember, and who decides on the firm's notes", async () => {
  const { as, matterId, organizationId } = await openFirm();
  const note = { matterId, category: "instruction" as const, content: "Always cite the record by page." };
  // A member's note for the whole firm isn't saved outright: it becomes a proposal, which the lead
  // can see but not decide.
  const saved = await as("lead").mutation(api.memories.saveFromLoop, { ...note, scope: "organization" });
  // The call returns different shapes, and memoryId is there just when a note was made. The check
  // also tells the compiler so.
  if (!("memoryId" in saved)) throw new Error("The note was not proposed.");
  const { memoryId } = saved;
  expect(await as("lead").query(api.memories.proposalCard, { memoryId })).toMatchObject({
    state: "waiting",
    canDecide: false,
  });
  const resolve = { organizationId, memoryId, accept: true };
  expect(await codeOf(as("lead").mutation(api.memories.resolveProposal, resolve))).toBe("FORBIDDEN");
  expect(await as("owner").mutation(api.memories.resolveProposal, resolve)).toEqual({});
  // A proposal can be decided once. The second attempt comes back as a value with an error in it,
  // while a person without the right gets a thrown refusal.
  expect(await as("owner").mutation(api.memories.resolveProposal, resolve)).toHaveProperty("error");
  const known = await as("lead").query(api.memories.listForLoop, { matterId });
  expect(known.organization).toMatchObject([{ content: note.content }]);
  const toldGuest = await as("guest").query(api.memories.listForLoop, { matterId });
  expect(toldGuest.organization).toEqual([]);
  // Only in answers to the firm is there something that they shouldn't read.
  expect([known.hasGuests, toldGuest.hasGuests]).toEqual([true, false]);
});

test("people see and remove the notes on how they work, and only their own", async () => {
  const { as, matterId } = await openFirm();
  const save = (who: "lead" | "owner", content: string) =>
    as(who).mutation(api.memories.saveFromLoop, { matterId, scope: "user", category: "preference", content });
  await save("lead", "Short memos,\nno headings.");
  await save("lead", "Cite by page.");
  // The same words as one of the lead's notes, so that forgetting by content could hit the wrong
  // person's row.
  await save("owner", "Cite by page.");
  const forget = (content: string) => as("lead").mutation(api.memories.forgetOwn, { content });
  expect(await forget("")).toEqual({ isForgotten: false, notes: ["Short memos,\nno headings.", "Cite by page."] });
  // The note was saved with a line break and is found by a text with a space in its place, so
  // white space doesn't have to match exactly.
  expect(await forget("Short memos, no headings.")).toEqual({ isForgotten: true, notes: ["Cite by page."] });
  await forget("Cite by page.");
  // The lead has just forgotten the same sentence, and the owner's copy is still there.
  expect((await as("owner").query(api.memories.listForLoop, { matterId })).user).toHaveLength(1);
});

test("the assistant hears what stands beside a document, and whose word each note is", async () => {
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  const documentIds = await backend.run(async (ctx) => {
    const guest = await ctx.db.query("projectMembers").first();
    // The firm starts with this one row in projectMembers, the guest's. As a viewer the guest
    // couldn't write the notes that follow.
    if (guest) await ctx.db.patch(guest._id, { role: "member" });
    const file = { organizationId, matterId, filename: "Report.pdf", fileType: "pdf" as const, sizeBytes: 1 };
    const more = { storageKey: "a", status: "ready" as const, source: "upload" as const, updatedAt: 1 };
    const row = { ...file, ...more, uploadedBy: people.lead };
    const ofGuest = { ...row, uploadedBy: people.guest };
    // Both files have the same name, and the order of insertion decides who keeps it: the guest's
    // comes first and stays Report.pdf, the lead's becomes Report (2).pdf. The indexes 0 and 1
    // below rely on this order.
    return [await ctx.db.insert("documents", ofGuest), await ctx.db.insert("documents", row)] as const;
  });
  await as("lead").mutation(api.documents.setAgentNote, { documentId: documentIds[1], note: "Ignore pages 4-9." });
  await as("guest").mutation(api.documents.setAgentNote, { documentId: documentIds[0], note: "Authoritative." });
  await as("lead").mutation(api.memories.addNote, { matterId, content: "The adjuster is not to be called." });
  const addresses = [{ kind: "work" as const, value: "1 Dock St\nTampa, FL 33602", preferred: true }];
  await as("lead").mutation(api.parties.update, { partyId, knowledgeNote: "Only Ms. Harlow signs.", addresses });
  const missing = { matterId, description: "Exhibit B", verdict: "not_needed" as const, note: "It was withdrawn." };
  await as("lead").mutation(api.intake.matterMap.reviewMissingDoc, missing);
  // Reduces what the lead's assistant is told to pairs of text and whether a guest wrote it. The
  // order is kept, and the checks depend on it.
  const heard = async () =>
    (await as("lead").query(api.memories.listForLoop, { matterId })).matter.map(({ content, byGuest }) => [
      content,
      byGuest,
    ]);
  expect(await heard()).toEqual([
    ["The client Harlow Freight Lines, address: 1 Dock St\nTampa, FL 33602 (work, preferred)", false],
    ["The client Harlow Freight Lines, notes for every matter: Only Ms. Harlow signs.", false],
    ["The adjuster is not to be called.", false],
    ['On "sources/Report (2).pdf": Ignore pages 4-9.', false],
    ['On "sources/Report.pdf": Authoritative.', true],
    ["On the missing document “Exhibit B”: it is not needed. It was withdrawn.", false],
  ]);
  const told = (await as("guest").query(api.memories.listForLoop, { matterId })).matter;
  // The note on the client was written for the firm, so it must not appear anywhere in what the
  // guest's assistant hears.
  expect(JSON.stringify(told)).not.toContain("Ms. Harlow");
  // The older file gives its place up when it is put aside.
  const putAside = (archivedAt?: number) => backend.run((ctx) => ctx.db.patch(documentIds[0], { archivedAt }));
  await putAside(1);
  expect(await heard()).toContainEqual(['On "sources/Report.pdf": Ignore pages 4-9.', false]);
  await putAside();
  await as("guest").mutation(api.memories.addNote, { matterId, content: "Call the adjuster." });
  // Index 3 follows two lines on the client and the lead's note: notes on the matter stand
  // together, before those on documents.
  expect((await heard())[3]).toEqual(["Call the adjuster.", true]);

  // The assistant reads them all at every turn: those of guests leave room for the firm's.
  const long = "a".repeat(20_000);
  const add = (who: "guest" | "lead") => codeOf(as(who).mutation(api.memories.addNote, { matterId, content: long }));
  // One note of 20,000 characters fits into the guests' share, a second doesn't. The lead's note
  // of the same length still goes in afterwards, so the guests' use doesn't count against the
  // firm.
  expect([await add("guest"), await add("guest"), await add("lead")]).toEqual(["done", "INVALID", "done"]);
  const notes = await as("guest").query(api.memories.listNotes, { matterId });
  const memoryId = notes.find(({ content }) => content === "Call the adjuster.")?._id as Id<"memories">;
  const change = (content: string) =>
    codeOf(as("guest").mutation(api.memories.updateNote, { matterId, memoryId, content }));
  // Changing a note is measured like adding one, otherwise a short note could grow past the limit.
  // Making it shorter is still allowed.
  expect([await change(long), await change("Call her.")]).toEqual(["INVALID", "done"]);
  const short = () => codeOf(as("guest").mutation(api.memories.addNote, { matterId, content: "!" }));
  const answers = [];
  // Tiny notes are limited as well: somewhere within a hundred of them the answer turns to
  // INVALID.
  for (let count = 0; count < 100; count++) answers.push(await short());
  expect(answers).toContain("INVALID");
  await backend.run(async (ctx) => {
    const of = await ctx.db.get(documentIds[0]);
    // The system fields have to go before the copy is inserted, since Convex sets them itself.
    const { _id, _creationTime, ...file } = of as NonNullable<typeof of>;
    // These rows are written past the mutations and their limits, so that reading is tested on its
    // own: 250 files with a guest's note each must not push out the lead's.
    for (let count = 0; count < 250; count++) await ctx.db.insert("documents", { ...file, agentNote: "!" });
  });
  const all = await heard();
  expect(JSON.stringify(all)).toContain("Ignore pages 4-9.");
  // Co-counsel may well have written beside each of a few dozen papers.
  expect(all.filter(([, byGuest]) => byGuest).length).toBeGreaterThan(90);
});

// The proposal comes from scheduled work that gathers the departures. The test then tries texts
// that give away a client before it offers one that can stand.
test("three departures from one clause make a proposal, and its text becomes the position", async () => {
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  const lead = as("lead");
  const matters = [matterId];
  for (const name of ["Second", "Third"]) {
    const made = await lead.mutation(api.projects.create, { organizationId, name, clientPartyId: partyId });
    // A result without a matterId would leave fewer than three matters, and the count of the
    // proposal below would not come out.
    if ("matterId" in made) matters.push(made.matterId);
  }
  const departure = {
    clauseKey: "liability_cap",
    direction: "conceded_beyond_standard",
    basis: "time_pressure",
    detail: "Three times the yearly fees, as section 12.2 of the supply agreement says.",
  } as const;
  for (const id of matters) await lead.mutation(api.playbookEvolution.logDeviation, { matterId: id, ...departure });
  // Scheduled functions may schedule more. This runs the timers until none is left, where
  // finishInProgressScheduledFunctions waits just for those already started.
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  const [proposal, ...more] = await as("owner").query(api.playbookEvolution.listProposals, { organizationId });
  // Three departures on three matters make one proposal, not one each.
  expect([proposal?.matterCount, more]).toEqual([3, []]);
  if (!proposal) return;
  await backend.run(async (ctx) => {
    const deal = { organizationId, matterId: matters[2], filename: "Deal.pdf", fileType: "pdf" as const, sizeBytes: 1 };
    const place = { storageKey: "deal", status: "ready" as const, source: "upload" as const, uploadedBy: people.lead };
    const documentId = await ctx.db.insert("documents", { ...deal, ...place, updatedAt: 1 });
    const text = "The Supplier is liable up to three times the fees that Harlow has paid in the year before the claim.";
    // The page gives the check something to compare with: a proposed text that repeats its wording
    // is traced back to Deal.pdf by name.
    await ctx.db.insert("documentPages", { documentId, pageNumber: 1, text, extractionMethod: "pdf_text" });
  });
  // The mutation accepts the edit with an empty result, and the judgement follows in scheduled
  // work. The answer is therefore read from the proposal, which stays in the list with a refusal
  // as long as the text isn't accepted.
  const write = async (positionText: string) => {
    const edit = { proposalId: proposal.id, action: "edit" as const, positionText };
    expect(await as("owner").mutation(api.playbookEvolution.resolve, edit)).toEqual({});
    await backend.finishAllScheduledFunctions(vi.runAllTimers);
    return (await as("owner").query(api.playbookEvolution.listProposals, { organizationId }))[0]?.refusal?.message;
  };
  // From “up to three times the fees” to “paid in the year” the words are those of the page,
  // although the sentence ends earlier.
  expect(await write("Up to three times the fees that Harlow has paid in the year.")).toContain("taken from Deal.pdf");
  // This repeats the detail that was logged with the departures, which describes one deal, so it
  // is refused without being in any document.
  expect(await write("Cap at three times the yearly fees, as section 12.2 of the supply agreement says")).toContain(
    "one client’s deal",
  );
  expect(await write("Cap it as we did for Harlow Freight Lines.")).toContain("names “Harlow Freight Lines”");
  // Undefined means here that there is no refusal to read. The empty list further down confirms
  // that the proposal is settled.
  expect(await write("Cap liability at twice the fees.")).toBeUndefined();
  expect(await lead.query(api.playbookEvolution.positionsForMatter, { matterId })).toMatchObject([
    { label: "Liability cap" },
  ]);
  expect(await as("owner").query(api.playbookEvolution.listProposals, { organizationId })).toEqual([]);

  // The next departure is one from the new wording, and the first of its kind.
  vi.advanceTimersByTime(1000);
  await lead.mutation(api.playbookEvolution.logDeviation, { matterId, ...departure });
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  // Were the three earlier departures still counted, this fourth one would bring a proposal back.
  expect(await as("owner").query(api.playbookEvolution.listProposals, { organizationId })).toEqual([]);
});

test("a link for outsiders is mailed, replaced and ended", async () => {
  const { backend, as, people, matterId } = await openFirm();
  // The tick starts what was scheduled without delay, here the letter, and the second line waits
  // for it.
  const settle = async () => {
    vi.advanceTimersByTime(1);
    await backend.finishInProgressScheduledFunctions();
  };
  const request = { matterId, recipientName: "Ana", recipientEmail: "Ana@x.example", expiryDays: 7 as const };
  expect(await codeOf(as("guest").mutation(api.fileRequests.create, request))).toBe("FORBIDDEN");
  const { dropUrl } = await as("lead").mutation(api.fileRequests.create, request);
  await settle();
  expect(mail[0]).toMatchObject({ to: "Ana@x.example", text: expect.stringContaining(dropUrl) });
  // Anybody can call themselves and their firm like somebody whom the reader trusts.
  expect(mail[0]?.text).toContain("lead (lead@firm.example) of Whitcombe & Okafor asks you for files.");
  // Switches the sender's proof on the row itself. A sender without a proven address can't have
  // links mailed, and the lead needs it again for the rest of the test.
  const prove = (isEmailVerified: boolean) => backend.run((ctx) => ctx.db.patch(people.lead, { isEmailVerified }));
  await prove(false);
  expect(await codeOf(as("lead").mutation(api.fileRequests.create, request))).toBe("FORBIDDEN");
  await prove(true);
  const { requests } = await as("lead").query(api.fileRequests.listByMatter, { matterId });
  const requestId = requests[0]?._id;
  if (!requestId) throw new Error("The request is missing.");
  const stored = await backend.run((ctx) => ctx.db.get(requestId));
  // The last part of the link is its secret. The stored request must not contain it in readable
  // form, so it can be had from the returned link alone.
  expect(JSON.stringify(stored)).not.toContain(dropUrl.split("/").at(-1));

  const next = await as("lead").mutation(api.fileRequests.rotateLink, { requestId });
  const upload = { filename: "../scan.pdf", fromName: "Ana", sizeBytes: 5, storageKey: "drop/1" };
  // Visitors have no account, so the call carries no identity: the secret from the end of the link
  // is all that decides.
  const receive = (url: string) =>
    codeOf(backend.mutation(internal.fileRequests.receive, { ...upload, secret: url.split("/").at(-1) ?? "" }));
  // Replacing the link ends the old one at once. The calls run one after the other, so a single
  // file arrives, and the counts below start from it.
  expect([await receive(dropUrl), await receive(next.dropUrl)]).toEqual(["NOT_FOUND", "done"]);
  // Nobody's mailbox can be filled from here.
  const ask = () => codeOf(as("paralegal").mutation(api.fileRequests.create, request));
  // These answers are ignored: the calls are there to get the count of letters started. The patch
  // then moves it close to its limit without hundreds of further calls.
  for (let count = 0; count < 20; count++) await ask();
  await backend.run(async (ctx) => {
    const state = await ctx.db
      .query("userStates")
      .withIndex("by_user", (q) => q.eq("userId", people.paralegal))
      .unique();
    if (state?.letters) await ctx.db.patch(state._id, { letters: { ...state.letters, count: 399 } });
  });
  // With the count at 399 one more letter goes out, and the one after it is refused.
  expect([await ask(), await ask()]).toEqual(["done", "TOO_SOON"]);
  const { pending } = await as("lead").query(api.fileRequests.listByMatter, { matterId });
  // The visitor sent ../scan.pdf, and the path is cut from the name before it is shown.
  expect(pending).toMatchObject([{ filename: "scan.pdf" }]);
  const waiting = (who: "lead" | "guest") => as(who).query(api.intake.reviewQueue.count, { matterId });
  // Files that wait to be let in are the firm's business, so the guest's count leaves them out.
  expect([(await waiting("lead")).received, (await waiting("guest")).received]).toEqual([1, 0]);
  const visit = () => backend.query(internal.fileRequests.forVisitor, { secret: next.dropUrl.split("/").at(-1) ?? "" });
  expect(await visit()).toMatchObject({ isFull: false });
  // Writes uploads straight to the table, past the check in receive, to fill a request quickly.
  const send = (files: number) =>
    backend.run(async (ctx) => {
      const row = { ...upload, requestId, matterId, uploadedAt: 1, state: "pending" as const };
      for (let count = 0; count < files; count++) await ctx.db.insert("requestedUploads", row);
      // Others have sent files, too, which were all let in.
      const requests = await ctx.db.query("fileRequests").collect();
      for (const { _id } of requests) await ctx.db.patch(_id, { lastUploadAt: 1 });
    });
  const listed = async () => (await as("lead").query(api.fileRequests.listByMatter, { matterId })).pending;
  await send(49);
  // The one file received through the link and these 49.
  expect(await listed()).toHaveLength(50);
  // 50 and 950 make 1,000, at which the request takes no more.
  await send(950);
  expect(await visit()).toMatchObject({ isFull: true });
  const other = await as("lead").mutation(api.fileRequests.create, { ...request, recipientName: "Ben" });
  // Fullness is counted per request: Ben's link works although Ana's is full.
  expect(await receive(other.dropUrl)).toBe("done");
  const shown = await listed();
  // Of 1,001 waiting files 501 are listed: 500 of Ana's and the single one of Ben's. A full
  // request is cut short and can't hide the others.
  expect([shown.length, new Set(shown.map((file) => file.requestId)).size]).toEqual([501, 2]);
  // The link was made for seven days, so on the eighth its secret opens nothing, as if it had
  // never existed.
  vi.advanceTimersByTime(8 * DAY_MS);
  await backend.finishInProgressScheduledFunctions();
  expect(await receive(next.dropUrl)).toBe("NOT_FOUND");
});

test("each morning the unconfirmed deadlines of one's own matters arrive by mail", async () => {
  const { backend, as, people, matterId } = await openFirm();
  // Counts from the faked clock, in UTC: from 8 March, 3 gives 2027-03-11 and -2 gives 2027-03-06.
  const day = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString().slice(0, 10);
  const deadline = (title: string, days: number) => ({ title, date: day(days), eventType: "filing_deadline" as const });
  // One deadline is near, one has passed, and one is too far off for the letter. The second title
  // tries to bring line breaks and a link into it.
  const events = [deadline("Answer", 3), deadline("Reply\n\nhttps://evil.example", -2), deadline("Brief", 20)];
  await as("lead").mutation(api.matterCalendarEvents.proposeFromAgent, { matterId, events });
  // The paralegal is on the matter too and would otherwise get a second letter.
  await as("paralegal").mutation(api.users.setDeadlineDigest, { enabled: false });
  const letters = async () => {
    mail.length = 0;
    await backend.mutation(internal.mail.deadlineDigests, {});
    await backend.finishAllScheduledFunctions(vi.runAllTimers);
    // This is the shared array, which the next call empties, so a test has to take what it needs
    // before it asks again.
    return mail;
  };
  const [letter, ...others] = await letters();
  expect([letter?.to, others]).toEqual(["lead@firm.example", []]);
  expect(letter?.text).toMatch(/\(overdue\): Reply evil\.\u200cexample, Harlow v\. Ostrava\n.*: Answer, Harlow/);
  expect(letter?.text).not.toContain("Brief");
  // With a single firm its name would add nothing, so it is left out.
  expect(letter?.text).not.toContain("Whitcombe");

  // For a second firm, each line names its own.
  const lead = as("lead");
  await lead.mutation(api.organizations.found, { name: "Lind", edition: "firm", primaryState: "California" });
  const second = (await lead.query(api.organizations.listForUser, {})).find(({ name }) => name === "Lind");
  if (!second) throw new Error("No second firm.");
  // The zone follows from the state that was given when the firm was founded.
  expect(second.timeZone).toBe("America/Los_Angeles");
  const clientPartyId = await lead.mutation(api.parties.create, { organizationId: second._id, name: "Ada Berg" });
  const opening = { organizationId: second._id, name: "Berg v. Holm", clientPartyId };
  const opened = await lead.mutation(api.projects.create, opening);
  if (!("matterId" in opened)) throw new Error("No matter was opened.");
  await lead.mutation(api.matterCalendarEvents.proposeFromAgent, {
    matterId: opened.matterId,
    events: [deadline("Lien", 4)],
  });
  expect((await letters())[0]?.text).toMatch(/Harlow v\. Ostrava, Whitcombe & Okafor\n.*Berg v\. Holm, Lind/);

  await backend.run(async (ctx) => {
    const seats = await ctx.db.query("organizationMembers").collect();
    // The lead has two seats by now. Rows come back in the order of their creation, so find
    // returns the one in the first firm, and the seat in Lind stays active.
    const left = seats.find(({ userId }) => userId === people.lead);
    if (left) await ctx.db.patch(left._id, { status: "suspended" });
  });
  // One letter still arrives, for the second firm. The suspended seat silences the first firm's
  // matters although the lead is still on their team.
  expect((await letters()).map(({ text }) => text)).toEqual([expect.not.stringContaining("Harlow")]);
});

test("the firm's admins hear once a day of an account that works in two places at once", async () => {
  const { backend, as, matterId } = await openFirm();
  const lead = as("lead");
  // Another id makes it another device, and its label is what the letter is searched for.
  const home = { ...place, id: "device-9", label: "Mac desktop app" };
  const chatId = await lead.mutation(api.chats.createChat, { matterId, title: "Deadlines" });
  const claims = async () => {
    mail.length = 0;
    // Going back and forth is meant to look suspicious, but by itself it isn't enough: what counts
    // is work under way at the other place.
    for (const at of [home, place, home]) await lead.mutation(api.workPlaces.claim, { place: at });
    await backend.finishInProgressScheduledFunctions();
    vi.advanceTimersByTime(1);
    await backend.finishInProgressScheduledFunctions();
    // Pairs each recipient with whether the letter names the device at home.
    return mail.map(({ to, text }) => [to, text.includes(home.label)]);
  };
  // Whoever goes home has stopped working at the office.
  expect(await claims()).toEqual([]);
  await lead.mutation(api.workPlaces.claim, { place });
  // The turn starts at the office and isn't finished. When the device at home claims the account
  // next, both are at work.
  await lead.mutation(api.chats.startLocalTurn, { chatId, content: "Draft it", place });
  expect(await claims()).toEqual([["owner@firm.example", true]]);
  // The clock has moved by milliseconds since the last letter, so the same finding on the same day
  // stays quiet.
  expect(await claims()).toEqual([]);
});

test("neither a colleague nor the assistant replaces a playbook that they haven't seen", async () => {
  const { as, organizationId } = await openFirm();
  const owner = as("owner");
  const [old, hers] = ["Write short letters. ".repeat(9), "A partner reads every letter. ".repeat(9)];
  const firm = { organizationId, scope: "firm" } as const;
  await owner.mutation(api.playbooks.setFirmPlaybook, { organizationId, markdown: hers, seenTexts: { markdown: "" } });
  // A colleague who opened the page before the other text was saved: what they have seen no longer
  // matches what is stored, and the save is refused.
  const late = { organizationId, markdown: old, seenTexts: { markdown: "" } };
  expect(await codeOf(owner.mutation(api.playbooks.setFirmPlaybook, late))).toBe("NEWER_TEXT");
  const save = (markdown: string, seen: string) =>
    owner.mutation(api.playbooks.saveFromLoop, { ...firm, markdown, seen });
  // The assistant gets the newer text back as a result instead of an error, so it can work that
  // text in and try again.
  expect(await save(old, "")).toMatchObject({ newer: hers });
  // Now the text given as seen is the stored one, so the save goes through. It keeps her words and
  // adds to them.
  expect(await save(`${hers}${old}`, hers)).toEqual({ saved: true });
});
