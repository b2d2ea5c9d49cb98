/*
 * Takes a client with over a hundred matters through removal, restoring and purging, and checks
 * that every matter follows and that the audit log names only the owner.
 */
import { afterEach, expect, test, vi } from "vitest";
import { api } from "../../_generated/api";
import { openFirm } from "../../firm.fixture";

afterEach(() => void vi.useRealTimers());

test("a client's matters follow it however many there are, in the name of who decided it", async () => {
  vi.useFakeTimers();
  const { backend, as, people, organizationId, partyId } = await openFirm();
  const row = { organizationId, clientPartyId: partyId, createdByUserId: people.lead, updatedAt: 1 };
  await backend.run(async (ctx) => {
    // More than the 50 that takeMattersAlong handles per run, so it must schedule itself again.
    for (let i = 0; i < 120; i++) await ctx.db.insert("projects", { ...row, name: `Claim ${i}`, status: "active" });
  });
  const states = async () => {
    await backend.finishAllScheduledFunctions(vi.runAllTimers);
    const matters = await backend.run((ctx) => ctx.db.query("projects").collect());
    // Distinct states only: a single entry proves that no matter was left behind.
    return [...new Set(matters.map(({ status, clientPartyId }) => `${status}${clientPartyId ? "" : ", no client"}`))];
  };
  await as("owner").mutation(api.parties.remove, { partyId });
  expect(await states()).toEqual(["deleted"]);
  await as("owner").mutation(api.parties.restore, { partyId });
  expect(await states()).toEqual(["active"]);
  await as("owner").mutation(api.parties.purge, { partyId });
  // The client goes from the matters only in eraseParty, after the last batch is deleted.
  expect(await states()).toEqual(["deleted, no client"]);
  const log = await backend.run((ctx) => ctx.db.query("auditEntries").collect());
  expect(log.length).toBeGreaterThan(3 * 121);
  expect(new Set(log.map((entry) => entry.actorUserId))).toEqual(new Set([people.owner]));
});
