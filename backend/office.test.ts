// @vitest-environment edge-runtime
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { DAY_MS } from "../shared/day-ms";
import { api, internal } from "./_generated/api";
import { codeOf, openFirm } from "./firm.fixture";

/**
 * Checks who gets into a firm and who loses access, what support staff may see, and how referrals,
 * locked files and broken-off checks turn out. Each test opens a firm of its own and calls the
 * functions as one of its people. Rows are written directly through backend.run where a test needs
 * a state without going through the steps that lead to it. The clock and the global service
 * settings are shared by all tests, so they are set before each one and put back afterwards.
 */
const origin = "http://localhost:9000";

beforeEach(() => {
  // Months count from zero, so this is 8 March 2027, 9:00 UTC. The clock stands still unless a
  // test moves it, which lets the tests reckon in whole days.
  vi.useFakeTimers({ now: Date.UTC(2027, 2, 8, 9) });
  const storageKeys = { accessKeyId: "LOCAL", secretAccessKey: "secret", region: "local" };
  const services = { backend: origin, gateway: origin, web: origin, storage: origin, storageKeys, gatewayKey: "key" };
  vi.stubGlobal("tolvoServices", services);
});
afterEach(() => {
  // Without this, the false clock and the stubbed settings would reach into the next test.
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test("whoever is suspended finds no other way back in", async () => {
  const { backend, people, as, organizationId, matterId } = await openFirm();
  const [owner, guest] = [as("owner"), as("guest")];
  const invited = { organizationId, email: "guest@firm.example", role: "member" as const };
  // The guest asks to join before the owner invites them, so two ways in are open at once.
  // Approving the one must also settle the other.
  await guest.mutation(api.joinRequests.ask, { handle: "whitcombe" });
  expect(await guest.query(api.joinRequests.myPending, {})).toMatchObject({ isGuest: true });
  await owner.mutation(api.teamInvites.create, invited);
  // Joining ends what they read as a guest: both sides know beforehand.
  const [left] = await guest.query(api.teamInvites.listMyPending, {});
  expect(left).toMatchObject({ isGuest: true });
  const asking = await owner.query(api.joinRequests.listForFirm, { organizationId });
  expect(asking).toMatchObject([{ userId: people.guest, guestOf: ["Harlow v. Ostrava"] }]);
  await owner.mutation(api.joinRequests.approve, { organizationId, userId: people.guest });
  // The approval has used up the invitation as well. Its id stays in left, to be tried again after
  // the removal.
  expect(await guest.query(api.teamInvites.listMyPending, {})).toEqual([]);
  expect((await guest.query(api.users.me, {}))?.onboardingCompletedAt).toBeDefined();
  const members = await owner.query(api.organizationMembers.list, { organizationId });
  const memberId = members.find(({ userId }) => userId === people.guest)?._id;
  // Both ids are needed further down. Stopping here gives a clear message and lets the compiler
  // treat them as present.
  if (!left || !memberId) throw new Error("The guest did not join.");
  await owner.mutation(api.organizationMembers.remove, { organizationId, memberId });
  expect(await guest.query(api.projects.get, { matterId })).toBeNull();
  // The old invitation must not work as a way round the removal, even for somebody who kept its
  // id.
  expect(await codeOf(guest.mutation(api.teamInvites.acceptOwn, { inviteId: left._id }))).toBe("NOT_FOUND");

  // Nor does the firm pay for what they go on to ask.
  const admit = () => backend.query(internal.usage.admit, { subject: "subject-guest", matterId });
  // A suspended seat gives null, while a disabled account, set next, gives a refusal with its
  // reason.
  expect(await admit()).toBeNull();
  await backend.run((ctx) => ctx.db.patch(people.guest, { accountStatus: "disabled" }));
  expect(await admit()).toMatchObject({ refused: "This account has been disabled." });

  // Another firm that lets them in is where they work then, whatever they had chosen before.
  const secondId = await backend.run(async (ctx) => {
    const id = await ctx.db.insert("organizations", { name: "Lind", isPersonal: false, slug: "lind", edition: "firm" });
    // The account is made active again, but its chosen firm is the one that suspended it. The
    // approval by the second firm has to replace that choice.
    await ctx.db.patch(people.guest, { accountStatus: "active", activeOrganizationId: organizationId });
    // The owner needs a seat in the second firm too, or they could not approve the request there.
    const seat = { organizationId: id, userId: people.owner, role: "owner" as const, status: "active" as const };
    await ctx.db.insert("organizationMembers", seat);
    return id;
  });
  await guest.mutation(api.joinRequests.ask, { handle: "lind" });
  await owner.mutation(api.joinRequests.approve, { organizationId: secondId, userId: people.guest });
  expect(await guest.query(api.users.me, {})).toMatchObject({ activeOrganizationId: secondId });
  expect(await admit()).toMatchObject({ account: { organizationId: secondId } });

  // A new invitation lets them in again.
  await owner.mutation(api.teamInvites.create, invited);
  // The same two ways in as at the start, but now the invitation is accepted and the request has
  // to disappear.
  await guest.mutation(api.joinRequests.ask, { handle: "whitcombe" });
  const [again] = await guest.query(api.teamInvites.listMyPending, {});
  // A missing invitation does not pass unnoticed: the request would then still be listed, and the
  // next expectation would fail.
  if (again) await guest.mutation(api.teamInvites.acceptOwn, { inviteId: again._id });
  expect(await owner.query(api.joinRequests.listForFirm, { organizationId })).toEqual([]);
  expect(await guest.query(api.organizationMembers.myRole, { organizationId })).toBe("member");
});

test("a check that breaks off gives its proposal back, with the text", async () => {
  const { backend, as, organizationId } = await openFirm();
  // The row is written as a check leaves it while it runs: state "verifying", with the text under
  // check. Nothing is running behind it, so only reopenStalled can bring it back.
  const proposalId = await backend.run((ctx) =>
    ctx.db.insert("playbookProposals", {
      organizationId,
      clauseKey: "liability_cap",
      recommendation: "revise",
      direction: "conceded_beyond_standard",
      count: 3,
      windowMonths: 12,
      matterCount: 3,
      basisCounts: [],
      deviationIds: [],
      state: "verifying",
      check: { text: "Cap liability at twice the fees.", at: Date.now() },
      views: 0,
    }),
  );
  await backend.mutation(internal.playbookEvolution.reopenStalled, { proposalId });
  // Runs whatever the mutation has scheduled, and what that schedules in turn, by moving the false
  // clock on.
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  // The text that was being checked has to come back as the refusal's text, or the person would
  // have to write it again.
  expect(await as("owner").query(api.playbookEvolution.listProposals, { organizationId })).toMatchObject([
    { verifying: false, refusal: { text: "Cap liability at twice the fees." } },
  ]);
});

test("the days of support access begin with the firm's consent, and reach the matters it names", async () => {
  const { as, backend, organizationId, matterId } = await openFirm();
  const support = as("support");
  await support.mutation(api.supportAccess.propose, { handle: "whitcombe", reason: "A scan stays unread.", days: 2 });
  // Five days pass before the firm agrees, more than the two that were asked for. If the days ran
  // from the proposal, access would be over before it began.
  vi.setSystemTime(Date.now() + 5 * DAY_MS);
  const [grant] = await as("owner").query(api.supportAccess.listForFirm, { organizationId });
  // The list holds entries of more than one kind, so the kind is checked before the id is used as
  // that of a grant.
  if (grant?.kind !== "grant") throw new Error("The proposal is missing.");
  await as("owner").mutation(api.supportAccess.approveByFirm, { grantId: grant._id });
  expect(await support.query(api.projects.get, { matterId })).not.toBeNull();
  // Until here the grant named no matters and the matter could be read. Naming one narrows it: the
  // list shows that matter alone, and the clients are gone.
  await backend.run((ctx) => ctx.db.patch(grant._id, { matterIds: [matterId] }));
  expect(await support.query(api.projects.list, { organizationId })).toMatchObject([{ _id: matterId }]);
  expect(await support.query(api.clients.list, { organizationId })).toEqual([]);
  // Leaves a trace in the firm's activity that belongs to no named matter. The lead must see it
  // and support must not.
  await as("lead").mutation(api.parties.create, { organizationId, name: "Zephyr Orchards" });
  // The activity is turned into one string, so that a name is found in whatever field it stands.
  const activityOf = async (caller: typeof support) =>
    JSON.stringify((await caller.query(api.home.overview, { organizationId })).activity);
  expect(await activityOf(as("lead"))).toContain("Zephyr");
  expect(await activityOf(support)).not.toContain("Zephyr");
  await support.mutation(api.supportAccess.recordOpen, { organizationId });
  // The pattern also fixes the order, newest first: the opening just recorded, then the new
  // client, then the consent.
  expect(await activityOf(as("owner"))).toMatch(/access_viewed.*Zephyr.*access_approved/);
  expect(await activityOf(as("lead"))).not.toContain("access_viewed");
  // Exactly two days after the consent, as the clock has not moved since. Access must already be
  // gone at that moment, not only after it.
  vi.setSystemTime(Date.now() + 2 * DAY_MS);
  expect(await support.query(api.projects.get, { matterId })).toBeNull();
});

test("the log names each file that support staff fetch, whatever program asks for it", async () => {
  const { as, backend, people, organizationId, matterId } = await openFirm();
  const storageKeys = { accessKeyId: "a", secretAccessKey: "b", region: "c" };
  // Replaces the whole object set before the test, so only the storage address and its keys are
  // there for the download links.
  vi.stubGlobal("tolvoServices", { storage: "https://files.example", storageKeys });
  const documentId = await backend.run(async (ctx) => {
    const grant = { organizationId, staffUserId: people.support, initiatedBy: "staff" as const, reason: "help" };
    // An active grant is written straight away, which skips the proposal and the consent and
    // leaves no entries of theirs in the log.
    await ctx.db.insert("supportGrants", { ...grant, status: "active" });
    const file = { organizationId, matterId, filename: "Terms.pdf", fileType: "pdf" as const, sizeBytes: 1 };
    const facts = { storageKey: "k", status: "ready" as const, source: "upload" as const, updatedAt: 1 };
    return ctx.db.insert("documents", { ...file, ...facts, uploadedBy: people.lead });
  });
  for (const who of ["support", "support", "lead"] as const) {
    await as(who).action(api.storage.requestDownloadUrl, { documentId });
  }
  const log = (await as("lead").query(api.audit.listForMatter, { matterId, limit: 9 })).map(({ action }) => action);
  // Three downloads leave three entries: one for the first look by support and one for each of its
  // two fetches. The lead's own download adds none. Sorting makes the order of the entries
  // irrelevant.
  expect(log.sort()).toEqual(["support.access_viewed", "support.download", "support.download"]);
  const shown = await as("owner").query(api.home.activityAll, { organizationId });
  // The owner's activity shows the look but not the single downloads, which stand in the log of
  // the matter.
  expect(shown.map(({ action }) => action)).toEqual(["support.access_viewed"]);
});

test("whoever ends somebody's support access ends all of it", async () => {
  const { as, organizationId, matterId } = await openFirm();
  const [owner, support] = [as("owner"), as("support")];
  for (const reason of ["A scan stays unread.", "Another one, too."]) {
    await support.mutation(api.supportAccess.propose, { handle: "whitcombe", reason });
  }
  const grants = await owner.query(api.supportAccess.listForFirm, { organizationId });
  // Both proposals are approved, so that two grants are in force side by side.
  for (const { _id, kind } of grants) {
    if (kind === "grant") await owner.mutation(api.supportAccess.approveByFirm, { grantId: _id });
  }
  expect(await support.query(api.projects.get, { matterId })).not.toBeNull();
  const [first] = grants;
  // Only one of the two is revoked. If that ended just the one, the other would still open the
  // matter and the last expectation would fail.
  if (first?.kind === "grant") await owner.mutation(api.supportAccess.revoke, { grantId: first._id });
  expect(await support.query(api.projects.get, { matterId })).toBeNull();
});

test("support staff take a client in for the firm, and get no place on the matter", async () => {
  const { as, backend, people, organizationId } = await openFirm();
  await backend.run((ctx) =>
    ctx.db.insert("supportGrants", {
      organizationId,
      staffUserId: people.support,
      initiatedBy: "staff",
      reason: "help",
      status: "active",
    }),
  );
  const support = as("support");
  const { matterId } = await support.mutation(api.intake.drafts.create, { organizationId });
  // Confirms the draft made just before, with no other parties and no conflicts to acknowledge.
  // The matter then has to be active for the owner.
  await support.mutation(api.intake.confirm.confirm, {
    matterId,
    client: { name: "Mara Velt", entityType: "individual" },
    matter: { name: "Velt", matterType: "pi", containsPhi: false },
    others: [],
    conflictAcknowledged: [],
  });
  expect(await as("owner").query(api.projects.get, { matterId })).toMatchObject({ status: "active" });
  // An empty list shows that the person who took the client in was not put on the team on the way.
  expect(await as("owner").query(api.matterTeam.list, { matterId })).toEqual([]);
});

test("credit for a referral goes to the firm it was agreed for, while the person runs it", async () => {
  const { backend, as, people, organizationId } = await openFirm();
  const owner = as("owner");
  await backend.run(async (ctx) => {
    await ctx.db.insert("referralTerms", { title: "Terms", version: "1", text: "…", current: true });
    // This domain is what makes the firm known: the second referral below gives an address under
    // it and must be answered with "known".
    await ctx.db.patch(people.lead, { mailDomain: "firm.example" });
  });
  // The firm is chosen before the payout is set to credit, and both before the first referral,
  // which is expected to name this firm.
  await owner.mutation(api.users.setActiveOrganization, { organizationId });
  await owner.mutation(api.referrals.acceptTerms, {});
  await owner.mutation(api.referrals.setPayout, { mode: "firm_credit" });
  const refer = (firmName: string, contactEmail: string) =>
    owner.mutation(api.referrals.refer, {
      firmName,
      contactEmail,
      contactName: "Ana",
      consent: true,
      introRequested: false,
    });
  expect(await refer("Cole PLLC", "ana@cole.example")).toEqual({ status: "received" });
  // A customer is known by the addresses of its people.
  expect(await refer("Somebody new", "ana@firm.example")).toEqual({ status: "known" });
  // From here the person is only a member. The first referral must keep its credit to the firm,
  // while the next one goes to the person.
  await backend.run(async (ctx) => {
    const seats = await ctx.db.query("organizationMembers").collect();
    const own = seats.find(({ userId }) => userId === people.owner);
    if (own) await ctx.db.patch(own._id, { role: "member" });
  });
  await refer("Dale PLLC", "ana@dale.example");
  const { items, payout } = await owner.query(api.referrals.mine, {});
  // Newest first: Dale, made after the change of role, goes to the user; the known firm earns
  // nothing; Cole stays with the firm.
  expect(items.map(({ payTo, creditedFirm }) => [payTo, creditedFirm])).toEqual([
    ["user", undefined],
    ["none", undefined],
    ["firm", "Whitcombe & Okafor"],
  ]);
  // The choice of firm credit no longer holds for somebody who does not run the firm, so the
  // payout reads as cash.
  expect(payout.mode).toBe("cash");

  // Whatever a stranger refers, others go on.
  const fill = () =>
    backend.run(async (ctx) => {
      const first = await ctx.db.query("referrals").first();
      if (!first) throw new Error("No referral is on file.");
      // The two system fields are taken off, because an insert does not accept them.
      const { _id, _creationTime, ...referral } = first;
      // The character takes three bytes in UTF-8, so each row carries about 15,000 bytes, and 800
      // rows about 12 MB.
      const long = { userId: people.stranger, location: "語".repeat(5000) };
      for (let count = 0; count < 800; count++) await ctx.db.insert("referrals", { ...referral, ...long });
    });
  // Two runs, each a transaction of its own, bring it to 1600 rows and some 24 MB. One more
  // referral must go through all the same.
  await fill();
  await fill();
  expect(await refer("Finch PLLC", "ana@finch.example")).toEqual({ status: "received" });
});

test("whoever has left sees no names of locked files, and a fault of the service costs no try", async () => {
  const { backend, as, people, matterId, organizationId } = await openFirm();
  const documentId = await backend.run((ctx) =>
    ctx.db.insert("documents", {
      organizationId,
      matterId,
      filename: "Sealed.pdf",
      fileType: "pdf",
      sizeBytes: 1,
      storageKey: "m/sealed.pdf",
      status: "error",
      source: "upload",
      uploadedBy: people.paralegal,
      passwordLocked: true,
      updatedAt: 1,
    }),
  );
  // The person who uploaded the file sees its name as long as they belong to the firm.
  expect(await as("paralegal").query(api.lockedPdfs.mine, {})).toMatchObject([{ filename: "Sealed.pdf" }]);
  // Every call to the outside is now answered with 503, as by a service that is down.
  vi.stubGlobal("fetch", async () => new Response("{}", { status: 503 }));
  // Not awaited here, so that the next line can watch the promise fail.
  const unlock = as("paralegal").action(api.lockedPdfsNode.unlock, { documentId, password: "x" });
  await expect(unlock).rejects.toThrow("503");
  // Zero and not undefined: a record of tries must exist, with the failed one not counted.
  expect((await backend.run((ctx) => ctx.db.get(documentId)))?.unlockTries?.count).toBe(0);

  const members = await as("owner").query(api.organizationMembers.list, { organizationId });
  const memberId = members.find(({ userId }) => userId === people.paralegal)?._id;
  // If the seat were not found, nobody would be removed, and the last expectation would fail
  // because the file is still listed.
  if (memberId) await as("owner").mutation(api.organizationMembers.remove, { organizationId, memberId });
  expect(await as("paralegal").query(api.lockedPdfs.mine, {})).toEqual([]);
});
