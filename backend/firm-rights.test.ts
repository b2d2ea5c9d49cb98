/*
 * Checks who may decide what for a whole firm, and what is recorded of it. A table pairs each
 * function with its arguments and the roles that may call it, and the first test tries every entry
 * with seven kinds of callers. openOffice prepares a firm with a row for the functions to act on
 * and returns the ids from which the table builds its arguments. The other tests open an office of
 * their own, one to make changes and read them back from the activity log, one to let two owners
 * demote each other.
 */
import { expect, test } from "vitest";
import { api } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { codeOf, openFirm } from "./firm.fixture";
import { whoMay } from "./whoMay.fixture";

/**
 * Serves the entries that need more than the firm's id as a part, and letterheadNode:removeOf,
 * which takes nothing else, as its whole argument builder.
 */
const firm = ({ organizationId }: FirmIds) => ({ organizationId });
/**
 * These are keys of the callers in the first test, not names of people. Owners are listed too,
 * since an admin's rights are also theirs.
 */
const ADMINS = ["owner", "admin"];
/**
 * For what is beyond an admin. The same function can stand in the table under both lists,
 * depending on its target: changeRole may make a member an admin by ADMINS, but an owner by OWNERS
 * alone.
 */
const OWNERS = ["owner"];

/** Everything that is decided for a whole firm, and who may decide it. */
const FIRM_ACTIONS: [name: string, args: (ids: FirmIds) => object, who: string[]][] = [
  ["organizations:update", ({ organizationId: id }) => ({ id, name: "Hale" }), ADMINS],
  ["organizations:setFirmAddress", (ids) => ({ ...firm(ids), ...ADDRESS }), ADMINS],
  ["organizations:setBillingAnchorDay", (ids) => ({ ...firm(ids), anchorDay: 5 }), OWNERS],
  ["organizationMembers:changeRole", (ids) => ({ ...firm(ids), memberId: ids.member, newRole: "admin" }), ADMINS],
  ["organizationMembers:changeRole", (ids) => ({ ...firm(ids), memberId: ids.member, newRole: "owner" }), OWNERS],
  ["organizationMembers:changeRole", (ids) => ({ ...firm(ids), memberId: ids.partner, newRole: "member" }), OWNERS],
  ["organizationMembers:remove", (ids) => ({ ...firm(ids), memberId: ids.member }), ADMINS],
  ["organizationMembers:remove", (ids) => ({ ...firm(ids), memberId: ids.partner }), []],
  ["organizationMembers:remove", (ids) => ({ ...firm(ids), memberId: ids.supporter }), OWNERS],
  ["spendLimits:setUserCap", (ids) => ({ ...firm(ids), userId: ids.memberUser, capCents: 100 }), ADMINS],
  [
    "organizationMembers:setOffice",
    (ids) => ({ ...firm(ids), userId: ids.memberUser, locationId: ids.locationId }),
    ADMINS,
  ],
  ["teamInvites:create", (ids) => ({ ...firm(ids), email: "new@firm.example", role: "admin" }), ADMINS],
  ["teamInvites:revoke", ({ inviteId }) => ({ inviteId }), ADMINS],
  ["joinRequests:approve", (ids) => ({ ...firm(ids), userId: ids.asking }), ADMINS],
  ["joinRequests:decline", (ids) => ({ ...firm(ids), userId: ids.asking }), ADMINS],
  ["supportAccess:approveByFirm", ({ pending: grantId }) => ({ grantId }), ADMINS],
  ["supportAccess:revoke", ({ pending: grantId }) => ({ grantId }), ADMINS],
  ["supportAccess:revoke", ({ active: grantId }) => ({ grantId }), OWNERS],
  ["firmLocations:create", (ids) => ({ ...firm(ids), label: "Annex", phone: "", ...ADDRESS, line2: "" }), ADMINS],
  ["firmLocations:update", ({ locationId }) => ({ locationId, label: "Annex" }), ADMINS],
  ["firmLocations:remove", ({ locationId }) => ({ locationId }), ADMINS],
  ["playbookEvolution:resolve", ({ proposalId }) => ({ proposalId, action: "reject" }), ADMINS],
  ["projects:restore", ({ deletedId: matterId }) => ({ matterId }), ADMINS],
  ["projects:purgeNow", ({ deletedId: matterId }) => ({ matterId }), OWNERS],
  ["parties:purge", ({ partyId }) => ({ partyId }), OWNERS],
  ["firmSetup:setItemSkipped", (ids) => ({ ...firm(ids), itemId: "team", skipped: true }), ADMINS],
  ["letterhead:setEnabled", (ids) => ({ ...firm(ids), enabled: false }), ADMINS],
  ["letterheadNode:issue", (ids) => ({ ...firm(ids), fileName: "l.docx", contentType: "", sizeBytes: 1 }), ADMINS],
  ["letterheadNode:removeOf", firm, ADMINS],
  ["courtPreferences:set", (ids) => ({ ...firm(ids), font: "Georgia" }), ADMINS],
  ["investigations:setFirmWebSearch", (ids) => ({ ...firm(ids), enabled: false }), ADMINS],
  ["playbooks:setFirmPlaybook", (ids) => ({ ...firm(ids), markdown: "# How we work" }), ADMINS],
  ["memories:resolveProposal", (ids) => ({ ...firm(ids), memoryId: ids.memoryId, accept: true }), ADMINS],
  ["memories:removeFirm", (ids) => ({ ...firm(ids), memoryId: ids.memoryId }), ADMINS],
];
/**
 * The table above uses this before it is declared. That works because its entries are functions,
 * which run only inside the tests, when the whole module has been evaluated.
 */
const ADDRESS = { line1: "1 Main St", city: "Albany", state: "NY", postalCode: "12207" };
/**
 * Taken from what openOffice returns, so an id that is added there can be used in the table at
 * once, and one that is removed there fails the type check.
 */
type FirmIds = Awaited<ReturnType<typeof openOffice>>["ids"];
type Caller = ReturnType<Awaited<ReturnType<typeof openFirm>>["as"]>;

async function openOffice() {
  const { backend, as, people, organizationId, partyId } = await openFirm();
  const ids = await backend.run(async (ctx) => {
    // Read before the partner and the supporter get their seats below, so seatOf knows only the
    // people who came with openFirm.
    const seats = await ctx.db.query("organizationMembers").collect();
    const seatOf = (userId: Id<"users">) => seats.find((seat) => seat.userId === userId)?._id;
    const admin = seatOf(people.paralegal);
    // From here on the paralegal is the firm's admin, which is why the tests act as the paralegal
    // wherever an admin is needed.
    if (admin) await ctx.db.patch(admin, { role: "admin" });
    const seat = { organizationId, status: "active" as const };
    // A second owner. The table needs one as a target, since demoting an owner is for owners and
    // removing one outright is for nobody, and the last test signs in with this subject.
    const partnerUser = await ctx.db.insert("users", {
      subject: "subject-partner",
      email: "partner@firm.example",
      role: "user",
      accountStatus: "active",
    });
    // Shared by the pending and the active grant. Only the status differs, and with it who may
    // revoke: admins too while it is pending, owners alone once it is active.
    const grant = { organizationId, staffUserId: people.support, initiatedBy: "staff" as const, reason: "help" };
    // A billion milliseconds, about eleven and a half days, so the invitation can't expire during
    // a test.
    const later = Date.now() + 1e9;
    // Without an open request, approve and decline would have nothing to decide on for the
    // stranger.
    await ctx.db.insert("joinRequests", { organizationId, userId: people.stranger, status: "open" });
    await ctx.db.insert("letterheads", {
      organizationId,
      fileName: "l.docx",
      sizeBytes: 1,
      storageKey: "l",
      updatedAt: 1,
      enabled: true,
      contentHash: "h",
      exemplarBodyText: "",
      detectedTokens: [],
      validationWarnings: [],
    });
    // The matter is stored as already deleted, because restore and purgeNow are about matters in
    // that state.
    const matter = { organizationId, name: "Old", clientPartyId: partyId, createdByUserId: people.lead, updatedAt: 1 };
    // Each row here is the target of at least one entry in the table. The supporter is the support
    // user's seat: it has the same member role as the lead's, yet the table lets only owners
    // remove it.
    return {
      organizationId,
      partyId,
      deletedId: await ctx.db.insert("projects", { ...matter, status: "deleted", deletedAt: Date.now() }),
      locationId: await ctx.db.insert("firmLocations", { organizationId, label: "Main", isPrimary: true, position: 0 }),
      proposalId: await ctx.db.insert("playbookProposals", {
        organizationId,
        clauseKey: "liability_cap",
        recommendation: "revise",
        direction: "conceded_beyond_standard",
        count: 3,
        windowMonths: 12,
        matterCount: 3,
        basisCounts: [],
        deviationIds: [],
        state: "open",
        views: 0,
      }),
      member: seatOf(people.lead),
      memberUser: people.lead,
      partner: await ctx.db.insert("organizationMembers", { ...seat, userId: partnerUser, role: "owner" }),
      supporter: await ctx.db.insert("organizationMembers", { ...seat, userId: people.support, role: "member" }),
      asking: people.stranger,
      pending: await ctx.db.insert("supportGrants", { ...grant, status: "pending" }),
      active: await ctx.db.insert("supportGrants", { ...grant, status: "active" }),
      inviteId: await ctx.db.insert("teamInvites", {
        organizationId,
        email: "x@firm.example",
        role: "member",
        inviterUserId: people.owner,
        status: "pending",
        expiresAt: later,
      }),
      memoryId: await ctx.db.insert("memories", {
        scope: "organization",
        ownerId: organizationId,
        content: "Courier only.",
        category: "fact",
        writtenBy: "agent",
        state: "pending",
        byGuest: false,
        authorUserId: people.lead,
      }),
    };
  });
  return { backend, as, ids };
}

test("a firm is run by its owners and admins alone, each within their bounds", async () => {
  const { backend, as, ids } = await openOffice();
  // Nobody is the bare backend, a caller without any identity. Support also holds a member seat in
  // this firm, so that caller stands for staff who were let in.
  const callers = {
    owner: as("owner"),
    admin: as("paralegal"),
    member: as("lead"),
    support: as("support"),
    guest: as("guest"),
    stranger: as("stranger"),
    nobody: backend,
  };
  for (const [name, args, allowed] of FIRM_ACTIONS) {
    // The list is copied before sorting, because sort works in place and ADMINS is shared by many
    // entries. The arguments are in the message to tell apart entries with the same function name.
    expect(await whoMay(callers, name, args(ids)), `${name} ${JSON.stringify(args(ids))}`).toEqual([...allowed].sort());
  }
});

test("the firm's admins read who let whom in, changed a role, and what the firm's papers say", async () => {
  const { as, ids } = await openOffice();
  const { organizationId, member: memberId } = ids;
  // seatOf may give undefined. The check also narrows the type for the calls below.
  if (!memberId) throw new Error("The firm has no member.");
  const admin = as("paralegal");
  // The guest is invited and accepts in person. This leaves three entries in the log: the admin's
  // invitation and two in the guest's own name.
  await admin.mutation(api.teamInvites.create, { organizationId, email: "guest@firm.example", role: "admin" });
  const [invite] = await as("guest").query(api.teamInvites.listMyPending, {});
  if (invite) await as("guest").mutation(api.teamInvites.acceptOwn, { inviteId: invite._id });
  await admin.mutation(api.joinRequests.approve, { organizationId, userId: ids.asking });
  await admin.mutation(api.organizationMembers.changeRole, { organizationId, memberId, newRole: "admin" });
  // The lead takes the name owner, which could be mistaken for the real one in the log. That is
  // why the expected entry adds the e-mail address.
  await as("lead").mutation(api.users.updateProfile, { firstName: "owner" });
  // Must come after the role change and the rename, which need the seat. The log still has to show
  // what this person did before.
  await admin.mutation(api.organizationMembers.remove, { organizationId, memberId });
  await admin.mutation(api.organizations.setFirmAddress, { organizationId, ...ADDRESS });
  await admin.mutation(api.firmLocations.update, { locationId: ids.locationId, line1: "9 Elm St" });
  await admin.mutation(api.playbooks.setFirmPlaybook, { organizationId, markdown: "# How we work" });
  await admin.mutation(api.letterhead.setEnabled, { organizationId, enabled: false });
  const log = await as("owner").query(api.home.activityAll, { organizationId });
  expect(log.find(({ action }) => action === "member.rename")?.metadata).toEqual({ former: "lead", name: "owner" });
  const changes = log.filter(({ action }) => action === "firm.change").map(({ metadata }) => metadata);
  // The log runs from the newest to the oldest. The move to Elm St therefore stands above
  // setFirmAddress, and its former address is the one that call had set; the call itself replaced
  // none.
  expect(changes).toEqual([
    { what: "letterhead" },
    { what: "playbook" },
    { what: "offices", former: "1 Main St, Albany, NY 12207" },
    { what: "offices" },
  ]);
  const others = log.filter(({ action }) => action !== "firm.change");
  // Sorted by text, so this compares which entries there are and not their order.
  expect(others.map(({ action, who }) => `${who} ${action}`).sort()).toEqual([
    "guest matter_guest.join_firm",
    "guest member.join",
    "owner (lead@firm.example) member.rename",
    "paralegal member.approve",
    "paralegal member.invite",
    "paralegal member.remove",
    "paralegal member.role",
  ]);
  // The stranger's request was approved above, and the log still comes back empty for them,
  // without an error.
  expect(await as("stranger").query(api.home.activityAll, { organizationId })).toEqual([]);
});

test("a firm never loses its last owner", async () => {
  const { backend, as, ids } = await openOffice();
  const seats = await backend.run((ctx) => ctx.db.query("organizationMembers").collect());
  // The firm has two owners here, so the partner must be left out to find the first one's seat.
  const own = seats.find((seat) => seat.role === "owner" && seat._id !== ids.partner);
  if (!own) throw new Error("The firm has no owner.");
  const partner = backend.withIdentity({ subject: "subject-partner" });
  // codeOf turns the outcome into a word, so that a refusal can be compared like a success.
  const demote = (caller: Caller, memberId: Id<"organizationMembers">) =>
    codeOf(
      caller.mutation(api.organizationMembers.changeRole, {
        organizationId: ids.organizationId,
        memberId,
        newRole: "member",
      }),
    );
  // An owner can't give up the role alone, even while the partner is still there as a second
  // owner.
  expect(await demote(as("owner"), own._id)).toBe("FORBIDDEN");
  // Two owners who turn each other out at once: the second is no owner any more.
  expect(await Promise.all([demote(as("owner"), ids.partner), demote(partner, own._id)])).toEqual([
    "done",
    "FORBIDDEN",
  ]);
});
