/// <reference types="vite/client" />
import { convexTest } from "convex-test";
import { expect, test, vi } from "vitest";
import { api, internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import { openFirm } from "./firm.fixture";
import schema from "./schema";

/**
 * convex-test loads the backend's functions from this map of paths. The last pattern leaves out
 * names with a second dot, such as firm.fixture.ts and the tests themselves.
 */
const modules = import.meta.glob(["./**/*.ts", "./_generated/*.js", "!./**/*.*.ts"]);

test("a check finds the same people before and after they are filed, and nobody under a removed name", async () => {
  // With fake timers, whatever a mutation schedules waits instead of running in the middle of the
  // test.
  vi.useFakeTimers();
  const { backend, as, organizationId, matterId } = await openFirm();
  // These rows go straight into the table, past the mutations, so that the first check meets
  // people who are not filed yet.
  const stored = await backend.run(async (ctx) => {
    const make = (fields: { name: string; aliases?: string[]; mergedInto?: Id<"parties"> }) =>
      ctx.db.insert("parties", { organizationId, clientStatus: "active", ...fields });
    const quill = await make({ name: "Barbara Quill", aliases: ["Zorin Interiors"] });
    // A merged row of the same name must not come up as a second hit beside the person it was
    // merged into.
    await make({ name: "Barbara Quill", mergedInto: quill });
    return quill;
  });
  const check = async (...names: string[]) =>
    (await as("lead").query(api.conflicts.preview, { organizationId, names })).map(
      ({ matchedPartyId, matchedQueryName, matchType }) => [matchedPartyId, matchedQueryName, matchType],
    );
  // Barb Quill is near enough to Barbara Quill, and Zorin Interiors, Inc. meets the alias in spite
  // of the ending. Somebody Else must yield nothing, so three names give two hits.
  const expected = [
    [stored, "Barb Quill", "fuzzy"],
    [stored, "Zorin Interiors, Inc.", "alias"],
  ];
  const names = ["Barb Quill", "Zorin Interiors, Inc.", "Somebody Else"];
  expect(await check(...names)).toEqual(expected);
  await backend.mutation(internal.filedNames.fill, {});
  expect(await check(...names)).toEqual(expected);

  // The rename passes empty aliases, and Barb Quill still hits, now as an alias: the former name
  // outlives the rename. Zorin Interiors, which was only an alias, is gone.
  await as("lead").mutation(api.parties.update, { partyId: stored, name: "Barbara Vance", aliases: [] });
  expect(await check(...names)).toEqual([[stored, "Barb Quill", "alias"]]);
  // A second update without a new name clears the former name as well, so nothing is left for any
  // of the three names to meet.
  await as("lead").mutation(api.parties.update, { partyId: stored, aliases: [] });
  expect(await check(...names)).toEqual([]);
  const place = { matterId, partyId: stored, role: "other" as const };
  await as("lead").mutation(api.matterParties.add, place);
  // Once she has a place on a matter, the one name gives two hits.
  expect(await check("Barb Vance")).toHaveLength(2);
  vi.useRealTimers();
});

test("companies of one unusual word are found together, but not all that are called after the firm's town", async () => {
  const { as, organizationId } = await openFirm();
  const lead = as("lead");
  const client = { organizationId, entityType: "corporation", clientStatus: "active" } as const;
  const create = (name: string) => lead.mutation(api.clients.createWithOptionalMatter, { ...client, name });
  const check = async (name: string) =>
    (await lead.query(api.conflicts.preview, { organizationId, names: [name] })).map((hit) => hit.matchedPartyName);
  await create("Pellworth Bakery");
  // So far a single company has the word Pellworth, so sharing it is enough, though the trades
  // differ.
  expect(await check("Pellworth Towing LLC")).toEqual(["Pellworth Bakery"]);
  // Eight more make nine companies called Pellworth. The shared word alone then gives no hit,
  // while Pellworth Bakery Inc. still finds the bakery and none of the other eight.
  for (const trade of ["Dental", "Roofing", "Paving", "Florist", "Pharmacy", "Printing", "Plumbing", "Catering"]) {
    await create(`Pellworth ${trade}`);
  }
  expect(await check("Pellworth Towing LLC")).toEqual([]);
  expect(await check("Pellworth Bakery Inc.")).toEqual(["Pellworth Bakery"]);
});

test("a matter is checked within the limits of a transaction, however many people the firm knows", async () => {
  // The firm below has 601 people, so a check that read them all would go past 320 documents and
  // fail.
  const limits = { documentsRead: 320, databaseQueries: 1000 };
  const backend = convexTest({ schema, modules, transactionLimits: limits });
  const { organizationId, clientPartyId } = await backend.run(async (ctx) => {
    const firm = await ctx.db.insert("organizations", { name: "Firm", isPersonal: false, slug: "f", edition: "firm" });
    const person = { subject: "owner", email: "o@firm.example", isEmailVerified: true, role: "user" as const };
    const userId = await ctx.db.insert("users", { ...person, accountStatus: "active" });
    await ctx.db.insert("organizationMembers", { organizationId: firm, userId, role: "owner", status: "active" });
    const client = await ctx.db.insert("parties", { organizationId: firm, name: "Ostrava Milling Company" });
    for (let i = 0; i < 600; i++) {
      // The four letters repeat after 26, 23, 19 and 17 steps, which share no divisor, so all 600
      // names differ: 0 gives Person abacer, and 26, where the first letter starts over, gives
      // Person aehler.
      const name = `Person ${String.fromCharCode(97 + (i % 26), 98 + (i % 23), 97 + (i % 19), 99 + (i % 17))}er`;
      await ctx.db.insert("parties", { organizationId: firm, name });
    }
    return { organizationId: firm, clientPartyId: client };
  });
  const open = () =>
    backend
      .withIdentity({ subject: "owner" })
      .mutation(api.projects.create, { organizationId, clientPartyId, name: "Ostrava v. Zebulon Quist" });
  // Somebody whom the check can't read might be the conflict.
  await expect(open()).rejects.toThrow();
  // The timers must be faked before fill runs, since it schedules its own next step.
  // finishAllScheduledFunctions then drives that chain until no step is left.
  vi.useFakeTimers();
  await backend.mutation(internal.filedNames.fill, {});
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  vi.useRealTimers();
  expect(await open()).toHaveProperty("matterId");
});

test("people of a hundred names keep nobody behind them from being filed", async () => {
  vi.useFakeTimers();
  const { backend, organizationId } = await openFirm();
  const lastId = await backend.run(async (ctx) => {
    const add = (name: string, aliases: string[]) => ctx.db.insert("parties", { organizationId, name, aliases });
    // A hundred people with a hundred aliases each make 10,000 aliases to file before Barbara
    // Vance, who is added last.
    for (let count = 0; count < 100; count++) {
      const aliases = Array.from({ length: 100 }, (_, place) => `Quill ${count} Mutual ${place} Freight Company`);
      await add(`Quill ${count}`, aliases);
    }
    return add("Barbara Vance", []);
  });
  await backend.mutation(internal.filedNames.fill, {});
  await backend.finishAllScheduledFunctions(vi.runAllTimers);
  vi.useRealTimers();
  // The mark on the last person shows that the chain of steps got past all the others.
  expect(await backend.run((ctx) => ctx.db.get(lastId))).toHaveProperty("namesFiledAs");
});
