// @vitest-environment edge-runtime
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { DAY_MS } from "../shared/day-ms";
import { api, internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { codeOf, openFirm, type Person } from "./firm.fixture";

// The clock stands at 9:00 UTC on 8 March 2027 (months count from 0) and moves only when a test
// moves it. Expiry times and overdue dates below are reckoned from there, and scheduled functions
// wait for it too.
beforeEach(() => void vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) }));
afterEach(() => void vi.useRealTimers());

// Null means no way in at all, which holds for support staff as long as no grant exists. The guest
// gets the lowest level in the table, can't ask, and is told which firm shares the matter.
test.each([
  ["owner", { level: 3, source: "team", canAsk: true }],
  ["lead", { level: 3, source: "team", canAsk: true }],
  ["paralegal", { level: 2, source: "team", canAsk: true }],
  ["outsider", null],
  ["guest", { level: 1, source: "guest", canAsk: false, sharedBy: "Whitcombe & Okafor" }],
  ["support", null],
] as const)("what %s may do on a matter", async (person, access) => {
  const { as, matterId } = await openFirm();
  expect(await as(person).query(api.projects.myAccess, { matterId })).toEqual(access);
  const matter = await as(person).query(api.projects.get, { matterId });
  // A matter that the person may not open comes back as null and not as an error, so the name is
  // undefined in just the rows without access.
  expect(matter?.name).toBe(access ? "Harlow v. Ostrava" : undefined);
});

test("each change asks for its own right", async () => {
  const { as, matterId } = await openFirm();
  // As used here, codeOf turns a mutation's outcome into a word: the error's code when it is
  // refused, "done" when it goes through.
  const change = (person: Person, fields: object) =>
    codeOf(as(person).mutation(api.projects.update, { matterId, ...fields }));
  // The paralegal may waive the limitation but not rename the matter, and the guest may do neither
  // of the two that are tried. A name of blanks alone is refused even from the lead, as a bad
  // value and not for want of a right.
  expect(await change("paralegal", { name: "New name" })).toBe("FORBIDDEN");
  expect(await change("paralegal", { solWaived: true })).toBe("done");
  expect(await change("guest", { solWaived: true })).toBe("FORBIDDEN");
  expect(await change("lead", { name: " " })).toBe("INVALID");
  expect(await change("lead", { court: "flsd", venue: "Miami" })).toBe("done");
  // An empty string takes the court off the matter: the field is gone afterwards, not blank. The
  // venue set together with it stays.
  expect(await change("lead", { court: "" })).toBe("done");
  const matter = await as("lead").query(api.projects.get, { matterId });
  expect(matter).toMatchObject({ venue: "Miami", solWaived: true });
  expect(matter).not.toHaveProperty("court");
});

test("a guest who works on a matter changes nothing that reaches beyond it", async () => {
  const { as, backend, people, matterId, partyId, organizationId } = await openFirm();
  const documentId = await backend.run(async (ctx) => {
    const place = await ctx.db.query("projectMembers").first();
    // The guest gets the highest role a place on the matter offers here, so the refusals below
    // can't be put down to a low one.
    if (place) await ctx.db.patch(place._id, { role: "admin" });
    const file = { organizationId, clientPartyId: partyId, filename: "Bylaws.pdf", fileType: "pdf" as const };
    const more = { sizeBytes: 1, storageKey: "a", status: "ready" as const, source: "upload" as const, updatedAt: 1 };
    // The document is filed with the client and not with the matter, so a change to it would reach
    // beyond the matter the guest was let into.
    return ctx.db.insert("documents", { ...file, ...more, uploadedBy: people.lead });
  });
  const importSource = { kind: "folder" as const, fingerprint: "a", anchors: [], rootName: "Other case" };
  const block = ["/s/ A. Lead", "Lead"];
  const due = { title: "Answer due", eventType: "filing_deadline" as const, date: "2027-06-30" };
  const form = { sourceTitle: "Answer", captionLeft: ["HARLOW,", "Plaintiff"], captionRight: ["No. 7"] };
  // A function and not a list, because calling a mutation already starts it. Each person gets six
  // fresh calls with the same arguments.
  const changes = (guest: ReturnType<typeof as>) => [
    guest.mutation(api.documents.setDisplayTitle, { documentId, title: "Void" }),
    guest.mutation(api.documents.setClientArchived, { partyId, documentIds: [documentId], archived: true }),
    guest.mutation(api.companySites.removeSiteForMatter, { matterId, partyId, url: "harlow.example" }),
    guest.mutation(api.projects.linkImportSource, { matterId, importSource, decidedBy: "user" }),
    guest.mutation(api.filingForms.propose, { matterId, ...form, signatureLines: block }),
    guest.mutation(api.matterCalendarEvents.proposeFromAgent, { matterId, events: [due] }),
  ];
  // Reading is still open to the guest. The refusals that follow are about changing, not about a
  // document they can't see.
  expect((await as("guest").query(api.documents.get, { documentId }))?.filename).toBe("Bylaws.pdf");
  expect(await Promise.all(changes(as("guest")).map(codeOf))).toEqual(Array(6).fill("FORBIDDEN"));
  // The same six calls go through for a paralegal of the firm, which shows that the arguments are
  // in order and that the guest was refused for who they are. Whoever adds a change to the list
  // has to raise both sixes.
  expect(await Promise.all(changes(as("paralegal")).map(codeOf))).toEqual(Array(6).fill("done"));
  // The folder that was linked just now has a name of its own on the paralegal's disk.
  expect(JSON.stringify(await as("guest").query(api.projects.get, { matterId }))).not.toContain("Other case");
});

test("support staff come in by a grant, and each change of theirs is written down", async () => {
  const { backend, people, as, matterId, organizationId } = await openFirm();
  // Without matterIds the grant opens the whole firm. It runs for 3,600,000 ms, one hour from the
  // frozen clock.
  const grantId = await backend.run((ctx) =>
    ctx.db.insert("supportGrants", {
      organizationId,
      staffUserId: people.support,
      initiatedBy: "staff",
      reason: "A stuck import",
      status: "active",
      expiresAt: Date.now() + 3600_000,
    }),
  );
  const open = () => as("support").query(api.projects.myAccess, { matterId });
  expect(await open()).toEqual({ level: 3, source: "support", canAsk: true });
  const firms = () => as("support").query(api.organizations.listForUser, {});
  // While the grant covers all matters, the flag must not be true. Once the grant is narrowed to
  // one matter, the same query has to set it.
  expect(await firms()).toEqual([expect.not.objectContaining({ onlySomeMatters: true })]);
  expect(await firms()).toMatchObject([{ role: "member", supportAccess: true }]);
  await backend.run((ctx) => ctx.db.patch(grantId, { matterIds: [matterId] }));
  expect(await firms()).toMatchObject([{ supportAccess: true, onlySomeMatters: true }]);
  // The list of firms shows support staff as a member, but no membership stands behind it: asked
  // for their own role in the firm, they get null.
  expect(await as("support").query(api.organizationMembers.myRole, { organizationId })).toBeNull();
  await as("support").mutation(api.projects.update, { matterId, venue: "Tampa" });
  const entries = await as("owner").query(api.audit.listForMatter, { matterId, limit: 50 });
  // Arrays must match in length as well, so this is the only entry in the list: the change of
  // venue shows up as use of the support access, under the name of the person who made it.
  expect(entries).toMatchObject([{ action: "support.access_used", actor: { name: "support" } }]);
  // One millisecond past the hour. The grant's status is still active here, so the time alone has
  // to shut the door.
  vi.advanceTimersByTime(3600_001);
  expect(await open()).toBeNull();
  // The other way round: with undefined the expiry is removed and only the status says that the
  // grant is over. Either of the two must be enough.
  await backend.run((ctx) => ctx.db.patch(grantId, { expiresAt: undefined, status: "ended" }));
  expect(await open()).toBeNull();
});

test("a new matter is held back while somebody on it stands on the firm's other side", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  const client = await lead.mutation(api.parties.create, { organizationId, name: "Ostrava Milling Co." });
  // The opponent's name is shorter than the one under which the firm's client is on record, so the
  // check has to find more than exact matches.
  const matter = {
    organizationId,
    name: "Ostrava lease",
    clientPartyId: client,
    opposingPartyNames: ["Harlow Freight"],
  };
  // With conflictsAsResult the hits come back as a value that a form can show. Without it the same
  // matter fails with an error code, as the next call expects.
  const held = await lead.mutation(api.projects.create, { ...matter, conflictsAsResult: true });
  expect(held).toMatchObject({
    conflicts: [{ matchedPartyId: partyId, matchedQueryName: "Harlow Freight", matchedRole: "client" }],
  });
  expect(await codeOf(lead.mutation(api.projects.create, matter))).toBe("CONFLICT_REVIEW_REQUIRED");
  const made = await lead.mutation(api.projects.create, { ...matter, conflictResolution: "Waived in writing" });
  // The mutation returns either conflicts or a matter. This narrows the type for the calls below
  // and stops the test with a clear message if the matter was still held back.
  if (!("matterId" in made)) throw new Error("The matter was not made.");
  // The opponent was given as a bare name and now has a party record of its own. Whoever opened
  // the matter has become its lead without being named.
  expect(await lead.query(api.matterParties.list, made)).toMatchObject([
    { role: "client", partyId: client },
    { role: "opposing_party", party: { name: "Harlow Freight" } },
  ]);
  expect(await lead.query(api.matterTeam.list, made)).toMatchObject([{ role: "lead_attorney" }]);
  const names = (await lead.query(api.projects.list, { organizationId })).map((row) => [
    row.name,
    row.leadName,
    row.mine,
  ]);
  expect(names).toEqual(expect.arrayContaining([["Ostrava lease", "lead", true]]));

  const add = (more = {}) =>
    codeOf(lead.mutation(api.matterParties.add, { ...made, partyId, role: "opposing_party" as const, ...more }));
  // The firm's own client is put on the other side, which takes a reason. The third call gives
  // none and still passes, because that place already stands, and it adds no second row: client
  // and two opponents make three.
  expect(await add()).toBe("ROLE_CONFLICT");
  expect(await add({ roleConflictReason: "Waived" })).toBe("done");
  expect(await add()).toBe("done");
  expect(await lead.query(api.matterParties.list, made)).toHaveLength(3);
});

test("a firm works for a family and for its company, but against one of them only with a reason", async () => {
  const { as, organizationId, partyId } = await openFirm();
  const lead = as("lead");
  // Opens a matter for a new client, with as many opponents as are named. Conflicts come back as a
  // value, so both outcomes can be read from the result.
  const open = async (client: string, ...opposingPartyNames: string[]) => {
    const clientPartyId = await lead.mutation(api.parties.create, { organizationId, name: client });
    const matter = { organizationId, name: "Lease", clientPartyId, opposingPartyNames, conflictsAsResult: true };
    return lead.mutation(api.projects.create, matter);
  };
  // The new client shares a family name with one of the firm's clients. That alone must not hold
  // the matter back, as both are on the firm's own side.
  expect(await open("Anna Harlow")).toHaveProperty("matterId");
  // Here the bearer of that family name is an opponent, and the same likeness counts as a hit
  // against the existing client.
  expect(await open("Ostrava Milling Co.", "Ben Harlow")).toMatchObject({
    conflicts: [{ matchedPartyId: partyId, matchedQueryName: "Ben Harlow", matchedRole: "client" }],
  });
});

test("deleting, restoring and erasing a client with its matter", async () => {
  const storageKeys = { accessKeyId: "LOCAL", secretAccessKey: "secret", region: "local" };
  vi.stubGlobal("tolvoServices", { storage: "http://localhost:9000", storageKeys });
  // A call to the file storage gets an empty answer with status 200, so stored files can be erased
  // without a storage service running.
  vi.stubGlobal("fetch", async () => new Response());
  // Registered before the test does its work, so the stubs go even if an expectation fails halfway
  // and don't leak into the next test.
  onTestFinished(() => void vi.unstubAllGlobals());
  const { backend, people, as, organizationId, partyId, matterId } = await openFirm();
  const owner = as("owner");
  // Leading the matter isn't enough to delete its client; the owner may. The matter goes with the
  // client and then shows only in the list of deleted ones.
  expect(await codeOf(as("lead").mutation(api.parties.remove, { partyId }))).toBe("FORBIDDEN");
  await owner.mutation(api.parties.remove, { partyId });
  expect(await owner.query(api.projects.get, { matterId })).toBeNull();
  expect(await owner.query(api.projects.listDeleted, { organizationId })).toHaveLength(1);
  // Who had lost it before keeps no copy until it is erased.
  for (const [who, state] of [
    ["paralegal", "keep"],
    ["outsider", "reclaim"],
  ] as const) {
    // The paralegal could open the matter until it was deleted, and it may yet be restored, so
    // their copy stays. The outsider had no access to begin with, and theirs is called back at
    // once.
    const copies = await as(who).query(api.projects.localMirrorStates, { matterIds: [matterId] });
    expect(copies).toEqual([{ matterId, state, isErased: false }]);
  }
  await owner.mutation(api.parties.restore, { partyId });
  expect((await owner.query(api.projects.get, { matterId }))?.status).toBe("active");

  await as("lead").mutation(api.chats.createChat, { matterId });
  await backend.run(async (ctx) => {
    const { direction, basis } = { direction: "conceded_beyond_standard", basis: "client_instruction" } as const;
    const what = { clauseKey: "indemnity", direction, basis, detail: "Harlow asked for it." };
    await ctx.db.insert("clauseDeviations", { organizationId, matterId, userId: people.lead, ...what });
    // More of each than one step removes.
    const file = { organizationId, filename: "a.pdf", fileType: "pdf" as const, sizeBytes: 1, storageKey: "a" };
    const more = {
      ...file,
      status: "ready" as const,
      source: "upload" as const,
      uploadedBy: people.lead,
      updatedAt: 1,
    };
    // Thirty papers of the client, one of the matter and 150 draft steps make the erasure go on
    // over several scheduled steps. If it stopped after the first, rows would be left over below.
    for (let count = 0; count < 30; count++) await ctx.db.insert("documents", { ...more, clientPartyId: partyId });
    const documentId = await ctx.db.insert("documents", { ...more, matterId });
    const facts = { documentId, versionNumber: 1, source: "upload" as const, storageKey: "a", sizeBytes: 1 };
    const baseVersionId = await ctx.db.insert("documentVersions", { ...facts, byAgent: false });
    // The draft hangs on the matter's paper and on its first version, and the steps are tied to
    // the draft only by syncId. Erasing has to follow that thread, as the steps name neither the
    // matter nor the paper.
    const draft = {
      documentId,
      matterId,
      path: "a",
      syncId: "a",
      savedSyncVersion: 0,
      latestVersion: 0,
      baseVersionId,
    };
    await ctx.db.insert("liveDrafts", draft);
    const step = { syncId: "a", step: "{}", clientId: "a" };
    for (let version = 1; version <= 150; version++) await ctx.db.insert("draftSteps", { ...step, version });
  });
  await owner.mutation(api.parties.remove, { partyId });
  // The deletion is 31 days old when the erasure runs, so the matter is past being restored.
  vi.advanceTimersByTime(31 * DAY_MS);
  await backend.mutation(internal.retention.erase, {});
  // The erasure schedules its further steps, and with faked timers they would never start by
  // themselves. This runs the timers until nothing is scheduled any more.
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  // Read straight from the tables, because the app's queries hide deleted rows and would look
  // empty even if nothing had been erased.
  const left = await backend.run(async (ctx) => ({
    chats: await ctx.db.query("chats").collect(),
    documents: await ctx.db.query("documents").collect(),
    drafts: [...(await ctx.db.query("liveDrafts").collect()), ...(await ctx.db.query("draftSteps").collect())],
    matters: await ctx.db.query("projects").collect(),
    parties: await ctx.db.query("parties").collect(),
    deviations: await ctx.db.query("clauseDeviations").collect(),
    entries: (await ctx.db.query("auditEntries").collect()).filter((entry) => entry.matterId === matterId),
  }));
  // An empty list here only matches an empty one. Of the matter's whole log a single entry stays
  // behind, the one that says it was purged.
  expect(left).toMatchObject({
    chats: [],
    documents: [],
    drafts: [],
    matters: [],
    parties: [],
    deviations: [],
    entries: [{ action: "matter.purge" }],
  });
  // The same person is asked twice, once for each computer. The acknowledgement from the first
  // must not make the second one believe that its copy may stay.
  for (const _computer of ["laptop", "desktop"]) {
    expect(await as("lead").query(api.projects.localMirrorStates, { matterIds: [matterId, "unknown"] })).toEqual([
      { matterId, state: "reclaim", isErased: true },
      { matterId: "unknown", state: "keep", isErased: false },
    ]);
    await as("lead").mutation(api.projects.ackLocalReclaim, { matterId });
  }
});

test("a guest is invited, comes in and goes", async () => {
  const { backend, people, as, matterId } = await openFirm();
  // Capital letters and a blank at the end: the address still has to be recognised as that of
  // somebody who is already in the firm.
  const invite = { matterId, email: "Outsider@Firm.example ", role: "member" as const };
  expect(await codeOf(as("lead").mutation(api.projectInvites.create, invite))).toBe("ALREADY_THERE");
  expect(await codeOf(as("lead").mutation(api.projectInvites.create, { ...invite, email: "nobody" }))).toBe("INVALID");
  const email = "guest@new.example";
  await as("lead").mutation(api.projectInvites.create, { ...invite, email });
  // The guest's account takes the invited address only after the invitation went out. Removing
  // them from the matter must withdraw that open invitation too, or they could walk back in with
  // it.
  await backend.run((ctx) => ctx.db.patch(people.guest, { email }));
  await as("lead").mutation(api.projectMembers.remove, { matterId, targetUserId: people.guest });
  expect(await as("guest").query(api.projects.get, { matterId })).toBeNull();
  expect(await as("guest").query(api.projectInvites.listMyPending, {})).toEqual([]);
  await as("lead").mutation(api.projectInvites.create, { ...invite, email });
  const [pending] = await as("guest").query(api.projectInvites.listMyPending, {});
  expect(pending).toMatchObject({ inviterName: "lead", matterName: "Harlow v. Ostrava" });
  if (!pending) return;
  // To somebody else the invitation doesn't exist: the answer is not found, which gives away
  // nothing about it.
  expect(await codeOf(as("outsider").mutation(api.projectInvites.acceptOwn, { inviteId: pending._id }))).toBe(
    "NOT_FOUND",
  );
  await as("guest").mutation(api.projectInvites.acceptOwn, { inviteId: pending._id });
  // Invited as a member, the guest now has level 2, where the place they had at first gave them
  // level 1.
  expect(await as("guest").query(api.projects.myAccess, { matterId })).toMatchObject({ level: 2, source: "guest" });

  // Counsel of another firm find the matter among their own, but can't link or file anything of theirs to it.
  await as("guest").mutation(api.organizations.found, { name: "Lind", edition: "firm" });
  const ownFirm = (await as("guest").query(api.organizations.listForUser, {}))[0]?._id ?? "";
  // Only with withShared does the list of the guest's own firm include matters of other firms.
  // Without it the same call is empty, since the new firm has none, while the overview on the home
  // page does count the shared one.
  const book = { organizationId: ownFirm, withShared: true as const };
  expect(await as("guest").query(api.projects.list, book)).toMatchObject([
    { _id: matterId, mine: true, sharedBy: "Whitcombe & Okafor" },
  ]);
  expect(await as("guest").query(api.projects.list, { organizationId: ownFirm })).toEqual([]);
  expect((await as("guest").query(api.home.overview, { organizationId: ownFirm })).matters.total).toBe(1);

  const [client] = await as("guest").query(api.matterParties.list, { matterId });
  // The guest learns the client's name, but no phone numbers, and the field for the client's
  // standing with the firm is missing altogether.
  expect(client?.party).toMatchObject({ name: "Harlow Freight Lines", phones: [] });
  expect(client?.party).not.toHaveProperty("clientStatus");
});

test("presence ends by itself", async () => {
  const { backend, as, matterId } = await openFirm();
  const chatId = await as("lead").mutation(api.chats.createChat, { matterId });
  // One heartbeat sets off two clocks: a short one for typing and a longer one for being there at
  // all. No second heartbeat follows, so both run out.
  await as("lead").mutation(api.matterPresence.heartbeat, { matterId, chatId, typingInChatId: chatId });
  const seen = () => as("owner").query(api.matterPresence.list, { matterId });
  expect(await seen()).toMatchObject([{ displayName: "lead", isSelf: false, typingInChatId: chatId }]);
  // After six seconds the typing is over, but the person is still listed. After 36 seconds in all,
  // the row itself is gone.
  vi.advanceTimersByTime(6_000);
  // Moving the clock only starts the functions that are due. This waits until they have finished,
  // as the query would otherwise still see the old row.
  await backend.finishInProgressScheduledFunctions();
  expect((await seen())[0]).not.toHaveProperty("typingInChatId");
  vi.advanceTimersByTime(30_000);
  await backend.finishInProgressScheduledFunctions();
  expect(await seen()).toEqual([]);
});

test("a removed date comes back whole, for an hour", async () => {
  const { backend, as, matterId } = await openFirm();
  const lead = as("lead");
  const proposed = { title: "Answer due", date: "2027-03-20", ruleReference: "Rule 12(a)" };
  await lead.mutation(api.matterCalendarEvents.proposeFromAgent, {
    matterId,
    events: [{ ...proposed, eventType: "filing_deadline", caveat: "Counted from service" }],
  });
  const dates = () => lead.query(api.matterCalendarEvents.list, { matterId });
  // Removes the first date on the list and hands on the id that the removal returns. That id, and
  // not the one of the event, is what restore takes.
  const remove = async () => {
    const eventId = (await dates())[0]?._id;
    const removedId = eventId && (await lead.mutation(api.matterCalendarEvents.remove, { eventId }));
    if (!removedId) throw new Error("There was no date to remove.");
    return { removedId };
  };
  const removed = await remove();
  expect(await dates()).toEqual([]);
  // The guest knows the right id here and is refused all the same, so the right is checked and not
  // just the id.
  expect(await codeOf(as("guest").mutation(api.matterCalendarEvents.restore, removed))).toBe("FORBIDDEN");
  await lead.mutation(api.matterCalendarEvents.restore, removed);
  expect(await dates()).toMatchObject([{ ruleReference: "Rule 12(a)", caveat: "Counted from service" }]);
  // Read anew, because the id from before the removal can't be relied on for the restored date.
  const [restored] = await dates();
  if (restored) await lead.mutation(api.matterCalendarEvents.confirm, { eventId: restored._id });
  const trial = { title: " Trial ", eventType: "hearing" as const, startAt: Date.parse("2027-06-01") };
  await lead.mutation(api.matterCalendarEvents.create, { matterId, ...trial, source: "user_entered" });
  const log = await lead.query(api.audit.listForMatter, { matterId, limit: 9 });
  // Newest first. The agent's proposal left no entry of its own: the log begins with the removal.
  // The blanks around the hearing's title are gone too.
  expect(log.map(({ action, metadata }) => [action, metadata?.title])).toEqual([
    ["matter.date_add", "Trial"],
    ["matter.date_confirm", "Answer due"],
    ["matter.date_restore", "Answer due"],
    ["matter.date_remove", "Answer due"],
  ]);
  const again = await remove();
  // Running all timers carries out what the removal had scheduled. After that nothing is kept to
  // restore from, and the same call that worked above finds nothing.
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  expect(await codeOf(lead.mutation(api.matterCalendarEvents.restore, again))).toBe("NOT_FOUND");
});

test("a date that stands on the calendar is not proposed again, and Tolvo hears what stood there", async () => {
  const { as, matterId } = await openFirm();
  const lead = as("lead");
  const day = "2027-01-08";
  const answer = { title: "Answer to complaint due", eventType: "filing_deadline" as const };
  const entered = { matterId, ...answer, startAt: Date.parse(day), source: "user_entered" as const };
  await lead.mutation(api.matterCalendarEvents.create, entered);
  // The event's own title is spread last and so replaces the one from the answer; the type of
  // deadline is the same for all proposals.
  const propose = (...events: { title: string; date: string }[]) =>
    lead.mutation(api.matterCalendarEvents.proposeFromAgent, {
      matterId,
      events: events.map((event) => ({ ...answer, ...event })),
    });
  const onCalendar = [{ title: answer.title, date: day }];
  // Titles are compared without regard to capitals and extra blanks. On the same day this is the
  // same deadline, so nothing is created, and the caller is told under which title and day it
  // already stands.
  expect(await propose({ title: " answer to  Complaint due", date: day })).toEqual({ created: 0, onCalendar });
  const later = { title: answer.title, date: "2027-02-08" };
  const sameDay = { title: "Jury demand due", date: day };
  // The first and third are the same proposal and make one date. The other shares only the day
  // with the entered one, so it is made as well: two in all, and the entered date is reported
  // again.
  expect(await propose(later, sameDay, later)).toEqual({ created: 2, onCalendar });
  const dates = await lead.query(api.matterCalendarEvents.list, { matterId });
  expect(dates.map(({ title, source }) => [title, source])).toEqual([
    [answer.title, "user_entered"],
    ["Jury demand due", "ai_generated"],
    [answer.title, "ai_generated"],
  ]);
});

test("a limitation date is computed for Florida only, and goes alone when the matter moves to another state", async () => {
  const { as, matterId } = await openFirm();
  const lead = as("lead");
  const update = (fields: object) => lead.mutation(api.projects.update, { matterId, ...fields });
  const seed = () => codeOf(lead.mutation(api.matterCalendarEvents.seedSol, { matterId, incidentDate: "2026-05-04" }));
  // Only the days are compared, so an expectation also says how many dates there are: a second
  // limitation date would show as a second item.
  const days = async () =>
    (await lead.query(api.matterCalendarEvents.list, { matterId })).map(({ startAt }) => new Date(startAt).toJSON());
  await update({ matterType: "pi", jurisdiction: "TN" });
  const log = await lead.query(api.audit.listForMatter, { matterId, limit: 9 });
  expect(log.map(({ action, metadata }) => [action, metadata?.what])).toEqual([
    ["matter.fact_change", "type"],
    ["matter.fact_change", "jurisdiction"],
  ]);
  // The list is evaluated from left to right, so the calendar is read after the attempt. For a
  // jurisdiction without a computed period the attempt is refused and leaves nothing behind.
  expect([await seed(), await days()]).toEqual(["INVALID", []]);
  await update({ jurisdiction: "FL", solWaived: true });
  // Two years are added to the day of the incident: 4 May 2026 becomes 4 May 2028. Seeding the
  // date also lifts the waiver that was set just before.
  expect([await seed(), await days()]).toEqual(["done", ["2028-05-04T00:00:00.000Z"]]);
  expect((await lead.query(api.projects.get, { matterId }))?.solWaived).toBeUndefined();
  const [computed] = await lead.query(api.matterCalendarEvents.list, { matterId });
  if (computed) await lead.mutation(api.matterCalendarEvents.confirm, { eventId: computed._id });
  // Seeding once more, after the date was confirmed, must not add a second one beside it.
  expect([await seed(), await days()]).toEqual(["done", ["2028-05-04T00:00:00.000Z"]]);
  if (computed) await lead.mutation(api.matterCalendarEvents.remove, { eventId: computed._id });
  // The date is put there once more after the removal, and this time nobody confirms it before the
  // matter moves.
  await seed();
  // The same type of event, but found in a paper and not computed. When the jurisdiction changes,
  // the computed date goes and this one has to stay.
  const found = { title: "Tolling agreement ends", eventType: "statute_of_limitations" as const, date: "2027-09-01" };
  await lead.mutation(api.matterCalendarEvents.proposeFromAgent, { matterId, events: [found] });
  await update({ jurisdiction: "TN" });
  expect(await days()).toEqual(["2027-09-01T00:00:00.000Z"]);
});

test("deadlines stand among a matter's tasks, and are overdue until they are done or not needed", async () => {
  const { as, matterId, organizationId } = await openFirm();
  const lead = as("lead");
  // Midnight UTC of the current day. At 9:00 on 8 March the remainder is nine hours, so an offset
  // of -2 gives the start of 6 March.
  const today = Date.now() - (Date.now() % DAY_MS);
  const add = (title: string, eventType: "filing_deadline" | "statute_of_limitations" | "hearing", days: number) =>
    lead.mutation(api.matterCalendarEvents.create, {
      matterId,
      title,
      eventType,
      startAt: today + days * DAY_MS,
      source: "user_entered",
    });
  await add("Answer", "filing_deadline", -2);
  await add("Limitation", "statute_of_limitations", -1);
  // As far back as the limitation date, but a hearing is no deadline. It must turn up neither
  // among the tasks nor in the count, which is why two are expected and not three.
  await add("Hearing", "hearing", -1);
  const open = async () => (await lead.query(api.tasks.listByMatter, { matterId })).map(({ title }) => title);
  // Besides giving the number, each call checks that the figure on the home page and the list of
  // all deadlines agree, so the two can't drift apart at any stage of the test.
  const overdue = async () => {
    const { kpis } = await lead.query(api.home.overview, { organizationId });
    const listed = await lead.query(api.home.deadlinesAll, { organizationId });
    expect(listed.filter(({ isOverdue }) => isOverdue)).toHaveLength(kpis.overdue);
    return kpis.overdue;
  };
  expect([await open(), await overdue()]).toEqual([["Answer", "Limitation"], 2]);

  const answer = (await lead.query(api.tasks.listByMatter, { matterId })).find(({ title }) => title === "Answer");
  if (!answer) throw new Error("The answer's deadline is missing.");
  expect(await codeOf(as("guest").mutation(api.tasks.setStatus, { id: answer._id, status: "done" }))).toBe("FORBIDDEN");
  await lead.mutation(api.tasks.setStatus, { id: answer._id, status: "done" });
  // What is done leaves both the tasks and the count. The log says who closed the deadline and
  // how; setting it back to open below brings it back in both places.
  expect([await open(), await overdue()]).toEqual([["Limitation"], 1]);
  const [entry] = await lead.query(api.audit.listForMatter, { matterId, limit: 1 });
  expect(entry).toMatchObject({ actor: { name: "lead" }, metadata: { title: "Answer", closed: "done" } });
  await lead.mutation(api.tasks.setStatus, { id: answer._id, status: "open" });
  // The waiver takes the limitation date out of the tasks and the count without removing it:
  // lifting the waiver is enough to have it back.
  await lead.mutation(api.projects.update, { matterId, solWaived: true });
  expect([await open(), await overdue()]).toEqual([["Answer"], 1]);
  await lead.mutation(api.projects.update, { matterId, solWaived: false });
  expect([await open(), await overdue()]).toEqual([["Answer", "Limitation"], 2]);
});

test("undoing a matter's setup brings its people back as they were, with what is noted about them", async () => {
  const { backend, as, matterId, organizationId, partyId } = await openFirm();
  // Role and note are compared, in sorted order. A link that was put back is a new row and may
  // come at another place in the list.
  const people = async () =>
    (await as("lead").query(api.matterParties.list, { matterId }))
      .map(({ role, matterNotes }) => [role, matterNotes])
      .sort();
  const newClient = await backend.run(async (ctx) => {
    const party = { organizationId, entityType: "individual" as const };
    const witness = await ctx.db.insert("parties", { ...party, name: "Ruth Adler" });
    await ctx.db.insert("matterParties", { matterId, partyId: witness, role: "witness", matterNotes: "Saw it." });
    // The client's link gets a note before the setup. The undo deletes and remakes that link, so
    // the note survives only if it was kept with the confirmation.
    for await (const link of ctx.db.query("matterParties").withIndex("by_party", (q) => q.eq("partyId", partyId))) {
      await ctx.db.patch(link._id, { matterNotes: "Call after five." });
    }
    return ctx.db.insert("parties", { ...party, name: "Mara Velt", clientStatus: "active" });
  });
  const before = await people();
  await as("lead").mutation(api.matterSetup.confirm, { matterId, clientPartyId: newClient });
  expect(await people()).not.toEqual(before);
  await as("owner").mutation(api.matterSetup.undo, { matterId });
  // The witness was never touched and the client was put back, each with their note.
  expect(await people()).toEqual(before);
  const [entry] = await as("lead").query(api.audit.listForMatter, { matterId, limit: 1 });
  expect(entry?.metadata).toMatchObject({ restoredRows: 1, removedRows: 1 }); // The client; the team had not changed.

  // Whoever came since would be lost with the undo, and no conflict check would find them.
  await as("lead").mutation(api.matterSetup.confirm, { matterId, clientPartyId: newClient });
  const opponent = await as("lead").mutation(api.parties.create, { organizationId, name: "Norvelle Group" });
  await as("lead").mutation(api.matterParties.add, { matterId, partyId: opponent, role: "opposing_party" });
  // A refusal on account of the opponent added after the setup, read from the matter's log. Taking
  // the undo through would have dropped that opponent without a word.
  expect(await codeOf(as("owner").mutation(api.matterSetup.undo, { matterId }))).toBe("CONFLICT");
  // The former client is put back by hand, so that the next confirmation changes the client again.
  // That confirmation also draws a new line in the log: the opponent's arrival now lies before it.
  await as("lead").mutation(api.projects.reassignClient, { matterId, clientPartyId: partyId });

  // Meanwhile the firm has taken on somebody against the one who would come back.
  await as("lead").mutation(api.matterSetup.confirm, { matterId, clientPartyId: newClient });
  const against = await backend.run(async (ctx) => {
    // The copy leaves out the two fields that the database sets itself, since an insert doesn't
    // accept them.
    const { _id, _creationTime, ...matter } = (await ctx.db.get(matterId)) as Doc<"projects">;
    const elsewhere = await ctx.db.insert("projects", { ...matter, name: "Velt v. Somebody" });
    // Written straight to the table and on another matter, so this matter's log shows no change of
    // people. The refusal that follows can only come from the check for conflicts.
    return ctx.db.insert("matterParties", { matterId: elsewhere, partyId, role: "opposing_party" });
  });
  expect(await codeOf(as("owner").mutation(api.matterSetup.undo, { matterId }))).toBe("CONFLICT");
  // The refused undo has left the new client where they were. Once the opposing link is deleted,
  // the same undo goes through.
  expect(await as("lead").query(api.projects.get, { matterId })).toMatchObject({ clientPartyId: newClient });
  await backend.run((ctx) => ctx.db.delete(against));
  await as("owner").mutation(api.matterSetup.undo, { matterId });

  // The record that the setup had put aside is merged into another one before somebody undoes it.
  await as("lead").mutation(api.matterSetup.confirm, { matterId, clientPartyId: newClient });
  const keepId = await as("lead").mutation(api.parties.create, { organizationId, name: "Harlow Freight" });
  // The former client's record disappears into another one while the stored confirmation still
  // names the old id. The undo has to follow the merge and set the kept record as client.
  await as("owner").mutation(api.parties.merge, { keepId, mergeId: partyId });
  await as("owner").mutation(api.matterSetup.undo, { matterId });
  expect(await as("lead").query(api.projects.get, { matterId })).toMatchObject({ clientPartyId: keepId });
});

test("undoing a setup forgets neither for whom the firm worked meanwhile nor which limitation period now counts", async () => {
  const { as, matterId, organizationId } = await openFirm();
  const lead = as("lead");
  // The jurisdiction is set before the setup is confirmed, so it belongs to what the undo brings
  // back.
  await lead.mutation(api.projects.update, { matterId, matterType: "pi", jurisdiction: "TN" });
  const clientPartyId = await lead.mutation(api.parties.create, { organizationId, name: "Marsh Dairy" });
  await lead.mutation(api.matterSetup.confirm, { matterId, clientPartyId });
  vi.setSystemTime(Date.now() + 5 * DAY_MS);
  // Five days on, the matter moves to where a period can be computed. Jurisdiction and incident
  // date together are enough for the date to appear, without seeding it.
  await lead.mutation(api.projects.update, { matterId, jurisdiction: "FL", incidentDate: "2026-05-04" });
  expect(await lead.query(api.matterCalendarEvents.list, { matterId })).toHaveLength(1);

  await as("owner").mutation(api.matterSetup.undo, { matterId });
  // With the former jurisdiction back, the date computed for the other one has no ground left and
  // goes.
  expect(await lead.query(api.matterCalendarEvents.list, { matterId })).toEqual([]);
  const log = await lead.query(api.audit.listForMatter, { matterId, limit: 3 });
  // The undo logs the change of jurisdiction like any other, with the value it replaced. It is
  // looked for among the last three entries, since the undo writes one of its own as well.
  expect(log.map(({ metadata }) => metadata)).toContainEqual({ what: "jurisdiction", former: "FL" });
  const hits = await lead.query(api.conflicts.preview, { organizationId, names: ["Marsh Dairy"] });
  // The client of the meantime is on the matter no longer, but the firm did work for them. The
  // conflict check must still find them, marked as former.
  expect(hits).toMatchObject([{ matchedRole: "client", isFormer: true }]);
});

test("an engagement letter is marked as sent and signed by the firm, once it is written", async () => {
  const { backend, people, as, matterId, partyId, organizationId } = await openFirm();
  const lead = as("lead");
  await lead.mutation(api.feeArrangements.create, { matterId, arrangementType: "pro_bono" });
  const letter = () => lead.query(api.engagementLetters.current, { matterId });
  // Nobody wrote a letter: recording the fee arrangement brought one into being, still without a
  // document.
  const engagementLetterId = (await letter())?._id;
  if (!engagementLetterId) throw new Error("The fee brought no letter.");
  const collect = () => lead.query(internal.engagementLettersNode.collect, { engagementLetterId });
  expect((await collect())?.clientName).toBe("Harlow Freight Lines");
  const named = { partyId, name: "Zielinski, Walt" };
  await lead.mutation(api.parties.update, { ...named, entityType: "individual" });
  // A person on record with the family name first, before a comma, is addressed in the letter with
  // the first name in front. The company's name above was taken as it stands.
  expect((await collect())?.clientName).toBe("Walt Zielinski");
  const mark = (person: Person) =>
    codeOf(as(person).mutation(api.engagementLetters.mark, { engagementLetterId, status: "signed" }));
  // There is no document yet, so there is nothing that could have been signed, and the lead's
  // right to mark doesn't help.
  expect(await mark("lead")).toBe("INVALID");
  await backend.run(async (ctx) => {
    const paper = {
      organizationId,
      matterId,
      filename: "Letter.docx",
      fileType: "docx" as const,
      sizeBytes: 9,
      storageKey: "k",
    };
    const origin = { source: "generated", provenance: "tolvo_generated", status: "ready", updatedAt: 0 } as const;
    const documentId = await ctx.db.insert("documents", { ...paper, ...origin, uploadedBy: people.lead });
    await ctx.db.patch(engagementLetterId, { documentId });
  });
  // Now that the letter has its document, the outcome depends on the person alone. The guest is
  // tried first, while the letter is still unsigned.
  expect([await mark("guest"), await mark("lead")]).toEqual(["FORBIDDEN", "done"]);
  expect((await letter())?.status).toBe("signed");
  // It says what the firm earns.
  const papers = async (person: Person) => (await as(person).query(api.documents.listGenerated, { matterId })).length;
  // The guest is on the matter, yet the letter is missing from their list, and asking for it by
  // its id gives them null as well.
  expect([await papers("guest"), await papers("lead")]).toEqual([0, 1]);
  const { documentId = "" } = (await letter()) ?? {};
  const isOpen = async (person: Person) => (await as(person).query(api.documents.get, { documentId })) !== null;
  expect([await isOpen("guest"), await isOpen("lead")]).toEqual([false, true]);
  // What the client has signed isn't written anew below the same mark.
  expect(await codeOf(collect())).toBe("INVALID");
  const versionId = await backend.run((ctx) => {
    const version = { versionNumber: 1, source: "generated" as const, byAgent: true, storageKey: "k", sizeBytes: 9 };
    const ofLetter = { documentId: documentId as Id<"documents">, actorUserId: people.lead };
    return ctx.db.insert("documentVersions", { ...ofLetter, ...version });
  });
  // An earlier version takes the place of the text that was signed, so the mark no longer fits and
  // the letter is a draft again.
  await lead.mutation(api.documents.restoreVersion, { versionId });
  expect((await letter())?.status).toBe("draft");

  // Who has left the firm leads no matter, and signs nothing.
  const owner = as("owner");
  const signer = async () =>
    (await owner.query(internal.engagementLettersNode.collect, { engagementLetterId }))?.signer;
  // The matter's lead signs as long as they belong to the firm. After their removal the firm's own
  // name stands there instead.
  expect(await signer()).toBe("lead");
  const led = { organizationId, userId: people.lead };
  expect(await owner.query(api.matterTeam.ledBy, led)).toEqual(["Harlow v. Ostrava"]);
  // The same question from a paralegal gives an empty list, as it takes the right to run the firm.
  expect(await as("paralegal").query(api.matterTeam.ledBy, led)).toEqual([]);
  const seats = await owner.query(api.organizationMembers.list, { organizationId });
  const memberId = seats.find(({ userId }) => userId === people.lead)?._id;
  if (memberId) await owner.mutation(api.organizationMembers.remove, { organizationId, memberId });
  expect(await signer()).toBe("Whitcombe & Okafor");
  // The former lead is no longer shown on the team, and nobody has moved up: the place of lead
  // stays open until it is given to somebody.
  expect(await owner.query(api.matterTeam.list, { matterId })).toMatchObject([{ role: "paralegal" }]);
  await owner.mutation(api.matterTeam.assign, { matterId, userId: people.owner, role: "lead_attorney" });
  const team = await owner.query(api.matterTeam.list, { matterId });
  // The lead comes first in the list. That is now the owner, who can open all matters anyway,
  // followed by the paralegal, who can't.
  expect(team.map(({ opensAllMatters }) => opensAllMatters)).toEqual([true, false]);
});

test("a legal department's company stays, whoever asks", async () => {
  const { backend, as, organizationId, partyId } = await openFirm();
  // In a legal department one party is the company itself. The test marks the fixture's client as
  // that party.
  await backend.run((ctx) => ctx.db.patch(organizationId, { companyPartyId: partyId, edition: "in_house" }));
  const owner = as("owner");
  const keepId = await owner.mutation(api.parties.create, { organizationId, name: "Ostrava Milling Co." });
  const { archive, remove, purge, merge } = api.parties;
  for (const each of [archive, remove, purge])
    expect(await codeOf(owner.mutation(each, { partyId }))).toBe("FORBIDDEN");
  // Merging would make the company's record disappear into another one, so it is refused like a
  // deletion. The last call shows that the owner can still delete any ordinary party there.
  expect(await codeOf(owner.mutation(merge, { keepId, mergeId: partyId }))).toBe("FORBIDDEN");
  expect(await codeOf(owner.mutation(remove, { partyId: keepId }))).toBe("done");
});

test("the lists of a large firm leave nobody out, and a client is found by whatever it is known by", async () => {
  const { backend, as, organizationId, people, matterId } = await openFirm();
  const fingerprint = "case-folder-1";
  await backend.run(async (ctx) => {
    await ctx.db.patch(matterId, { importSource: { kind: "folder", fingerprint, anchors: [], rootName: "Cases" } });
    const matter = { organizationId, createdByUserId: people.lead, updatedAt: 0, status: "active" as const };
    // With the client and the matter that the fixture brings, 1100 more make 1101 of each. A list
    // that stopped at a round number would come up short.
    for (let number = 0; number < 1100; number++) {
      const party = { organizationId, name: `Client ${number}`, clientStatus: "active" as const };
      const clientPartyId = await ctx.db.insert("parties", { ...party, aliases: number === 7 ? ["Ôstrava"] : [] });
      await ctx.db.insert("projects", { ...matter, name: `Matter ${number}`, clientPartyId });
    }
  });
  const owner = as("owner");
  expect(await owner.query(api.clients.list, { organizationId })).toHaveLength(1101);
  expect(await owner.query(api.projects.list, { organizationId })).toHaveLength(1101);
  // The search has blanks around it, no capital and no accent, and it matches an alias, not the
  // name. One client out of all must still be found, and only that one.
  expect(await owner.query(api.clients.list, { organizationId, search: " ostrava " })).toMatchObject([
    { name: "Client 7" },
  ]);
  const [found] = await owner.query(api.projects.importTargets, {
    organizationId,
    probes: [{ fingerprint, name: "Harlow" }],
  });
  // The matter was there before the 1100 others, and it is found by the fingerprint of its folder,
  // however many came after it.
  expect(found?.byFingerprint).toMatchObject([{ matterId }]);
  // Somebody without a place in the firm gets an empty list and no error.
  expect(await as("stranger").query(api.clients.list, { organizationId })).toEqual([]);
});

test("a proposed filing form can still be decided on after the next one was proposed", async () => {
  const { as, matterId } = await openFirm();
  const propose = async (sourceTitle: string) => {
    const rows = {
      captionLeft: ["HARLOW,", "Plaintiff"],
      captionRight: ["No. 7"],
      signatureLines: ["/s/ A. Lead", "Lead"],
    };
    expect(await as("lead").mutation(api.filingForms.propose, { matterId, sourceTitle, ...rows })).toEqual({
      noted: true,
    });
    // Gives the id of the form just proposed. If there is none, expect.fail throws, so what is
    // returned is always an id.
    return (await as("lead").query(api.filingForms.current, { matterId }))?.proposal?.formId ?? expect.fail();
  };
  const answer = await propose("Answer");
  await propose("Motion");
  // The decision names the earlier form by its id, although a newer one is the current proposal.
  // Going by the newest alone would confirm the wrong form.
  await as("lead").mutation(api.filingForms.decide, { matterId, formId: answer, use: true });
  const forms = await as("lead").query(api.filingForms.current, { matterId });
  // Confirming the one leaves the other open: the later form still waits for its own decision.
  expect(forms).toMatchObject({ confirmed: { sourceTitle: "Answer" }, proposal: { sourceTitle: "Motion" } });
  const log = await as("owner").query(api.audit.listForMatter, { matterId, limit: 1 });
  // The log names the form that was decided on, and as its signer the first of the proposed
  // signature lines.
  expect(log).toMatchObject([{ actor: { name: "lead" }, metadata: { title: "Answer", signer: "/s/ A. Lead" } }]);
});
