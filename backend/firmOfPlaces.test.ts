/*
 * Both tests store places on a matter without a firm, run the job that fills it in, and look at
 * what the database holds afterwards. The first follows the job through its scheduled repeats, the
 * second what a client's place does to the party.
 */
import { afterEach, expect, test, vi } from "vitest";
import { internal } from "./_generated/api";
import { openFirm } from "./firm.fixture";

afterEach(() => void vi.useRealTimers());

test("places from an older version get their firm, in as many steps as they need", async () => {
  vi.useFakeTimers();
  const { backend, matterId, people, organizationId } = await openFirm();
  await backend.run(async (ctx) => {
    // The job takes 500 rows a run, so 1001 need at least three: two full ones and one for the
    // rest.
    for (let i = 0; i < 1001; i++)
      await ctx.db.insert("matterTeam", { matterId, userId: people.lead, role: "paralegal" });
  });
  await backend.mutation(internal.firmOfPlaces.fill, { table: "matterTeam" });
  // Later runs wait on timers, which are faked here and must be driven by hand.
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  const places = await backend.run((ctx) => ctx.db.query("matterTeam").collect());
  expect(new Set(places.map((place) => place.organizationId))).toEqual(new Set([organizationId]));
});

test("a former client stays one when an old place gets its firm", async () => {
  const { backend, matterId, partyId } = await openFirm();
  await backend.run(async (ctx) => {
    await ctx.db.patch(partyId, { clientStatus: "inactive", isOnMatterAsClient: undefined });
    await ctx.db.insert("matterParties", { matterId, partyId, role: "client" });
  });
  await backend.mutation(internal.firmOfPlaces.fill, { table: "matterParties" });
  const party = await backend.run((ctx) => ctx.db.get(partyId));
  expect(party).toMatchObject({ clientStatus: "inactive", isOnMatterAsClient: true });
});
