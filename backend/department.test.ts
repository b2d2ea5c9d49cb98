/*
 * Checks what changes for a firm when its edition becomes "in_house": the words of refusals, the
 * merging of parties and the profile that the assistant reads. Each test opens an example firm of
 * its own, switches the edition directly in the database and then goes through the public
 * functions as one of the firm's people. Refusals are expected results here, so they are caught
 * and turned into their message before they are compared.
 */
import { expect, test } from "vitest";
import { api } from "./_generated/api";
import { openFirm } from "./firm.fixture";

test("the server refuses in the words of a law firm, or of a legal department", async () => {
  const { backend, as, organizationId, matterId } = await openFirm();
  const span = { organizationId, sinceMs: 0, untilMs: Date.now() };
  // With the search turned off, the lead's question about availability has a reason to give. That
  // query answers with its state instead of throwing, so its words come from `offReason`.
  await as("owner").mutation(api.investigations.setFirmWebSearch, { organizationId, enabled: false });
  // A function, because the same calls are made twice: once as a law firm and once after the
  // edition has changed.
  const refusals = async () => {
    const calls = {
      organisation: as("paralegal").mutation(api.organizations.update, { id: organizationId, name: "Mine" }),
      report: as("paralegal").action(api.usageBilling.firmUsageReport, span),
      model: as("guest").action(api.promptEnhancer.enhance, { rawPrompt: "Sum it up", matterId }),
      matter: as("guest").mutation(api.projectInvites.create, { matterId, email: "me@mine.example", role: "viewer" }),
      export: as("guest").mutation(api.matterExport.begin, { matterId }),
      web: as("lead")
        .query(api.investigations.availability, { matterId })
        .then((state) => state?.offReason),
    };
    // Each call catches its own refusal, so one of them can't end `Promise.all` early. A call that
    // went through would put its result where the message belongs, and the comparison would fail.
    const told = Object.entries(calls).map(async ([name, call]) => [name, await call.catch(messageOf)]);
    return Object.fromEntries(await Promise.all(told));
  };
  expect(await refusals()).toEqual({
    organisation: "Only the firm's owners and admins can do this.",
    report: "Only the firm's owners and admins can do this.",
    model: "Asking Tolvo here stays with the firm.",
    matter: "Only the firm's own people who work on this can do this.",
    export: "Only the firm's own people can download the client file.",
    web: "Your firm has turned web search off.",
  });
  await backend.run((ctx) => ctx.db.patch(organizationId, { edition: "in_house" }));
  expect(await refusals()).toEqual({
    organisation: "Only the legal department's owners and admins can do this.",
    report: "Only the legal department's owners and admins can do this.",
    model: "Asking Tolvo here stays with the legal department.",
    matter: "Only the legal department's own people who work on this can do this.",
    export: "Only the legal department's own people can download the matter file.",
    web: "Your legal department has turned web search off.",
  });
});

test("a legal department is shown a way to merge its outside counsel with a counterparty, and it works", async () => {
  const { backend, as, organizationId, matterId } = await openFirm();
  const owner = as("owner");
  await backend.run((ctx) => ctx.db.patch(organizationId, { edition: "in_house" }));
  const create = (name: string) => owner.mutation(api.parties.create, { organizationId, name });
  const [keepId, mergeId] = [await create("Quill Interiors"), await create("Odessa Finch")];
  // A second matter with the fields of the first. `_id` and `_creationTime` are left out because
  // Convex gives a new record its own.
  const lease = await backend.run(async (ctx) => {
    const matter = await ctx.db.get(matterId);
    if (!matter) throw new Error("The example has no matter.");
    const { _id, _creationTime, ...fields } = matter;
    return ctx.db.insert("projects", { ...fields, name: "Lease" });
  });
  // Odessa Finch helps on the first matter while Quill Interiors is the opponent on Lease: one
  // merged party would stand on both sides.
  await owner.mutation(api.matterParties.add, { matterId, partyId: mergeId, role: "co_counsel" });
  const onLease = { matterId: lease, role: "opposing_party" as const };
  await owner.mutation(api.matterParties.add, { ...onLease, partyId: keepId });
  // Serves both outcomes: the message while the merge is refused, null once it goes through.
  const merge = () => owner.mutation(api.parties.merge, { keepId, mergeId }).catch(messageOf);
  expect(await merge()).toMatch(/other side of Lease\. Put Odessa Finch in the place of Quill Interiors there first/);
  const roleConflictReason = "Both sides agreed to it.";
  // A place on a matter is removed by its own id and not by the party's, so the list is searched
  // for it first.
  for (const { _id: id, partyId } of await owner.query(api.matterParties.list, { matterId: lease })) {
    if (partyId === keepId) await owner.mutation(api.matterParties.remove, { id });
  }
  // The party is co-counsel on the other matter, so a reason for the clash of roles goes with it.
  await owner.mutation(api.matterParties.add, { ...onLease, partyId: mergeId, roleConflictReason });
  expect(await merge()).toBeNull();
});

test("the assistant of a legal department is told what was written about its company", async () => {
  const { backend, as, organizationId } = await openFirm();
  const company = await as("owner").mutation(api.parties.create, { organizationId, name: "Calloway Farms" });
  await backend.run((ctx) => ctx.db.patch(organizationId, { edition: "in_house", companyPartyId: company }));
  await as("owner").mutation(api.parties.update, { partyId: company, notes: "Sells flour in three states." });
  const profile = await as("lead").query(api.organizationMembers.orgProfile, { organizationId });
  expect(profile).toMatchObject({ kind: "company", background: "Sells flour in three states." });
});

/**
 * The data of a refusal comes as JSON text or as an object. An error without data fails here with
 * a TypeError, so an ordinary crash can't pass for a refusal.
 */
const messageOf = ({ data }: { data: unknown }) => (typeof data === "string" ? JSON.parse(data) : data).message;
