/** Whatever somebody stores, everybody else's pages still open. */
import { makeFunctionReference } from "convex/server";
import { expect, test } from "vitest";
import { api } from "./_generated/api";
import { fill, functions, type Ids, tables } from "./every-function.fixture";
import { codeOf, openFirm } from "./firm.fixture";

const ENDLESS = "a".repeat(600_000);
/** These say themselves how long they may be. */
const WITH_OWN_LIMIT = /"(content|toolEvents|markdown|spec|steps|seen)":/;

test("no call that changes something takes an endless text", async () => {
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  const ids: Ids = { organizations: organizationId, users: people.lead, parties: partyId, projects: matterId };
  // Twice, because rows need each other's ids.
  for (const { tableName, documentType } of [...tables, ...tables]) {
    if (tableName in ids) continue;
    const row = fill(documentType, ids, "y") as never;
    const id = await backend.run((ctx) => ctx.db.insert(tableName, row)).catch(() => undefined);
    if (id) ids[tableName] = id;
  }
  const taking: string[] = [];
  let tried = 0;
  for (const { name, kind, isPublic, args } of functions) {
    if (kind !== "mutation" || !isPublic) continue;
    const given = JSON.stringify(fill(args, ids));
    if (!given.includes('"x"') || WITH_OWN_LIMIT.test(given)) continue;
    tried++;
    const call = as("owner").mutation(
      makeFunctionReference<"mutation">(name),
      JSON.parse(given.replaceAll('"x"', `"${ENDLESS}"`)),
    );
    const code = await codeOf(call).catch(String);
    if (code !== "INVALID") taking.push(`${name}: ${code.slice(0, 200)}`);
  }
  expect(taking).toEqual([]);
  expect(tried).toBeGreaterThan(50);
});

test("a matter's notes, tasks and dates open, however many of the longest there are", async () => {
  const { backend, as, matterId } = await openFirm();
  const [note, text] = ["€".repeat(20_000), "€".repeat(20_000)];
  const member = as("paralegal");
  await member.mutation(api.memories.addNote, { matterId, content: note });
  await member.mutation(api.tasks.create, { matterId, title: "Call", description: text });
  const date = { matterId, title: "Hearing", eventType: "hearing", startAt: 1, source: "user_entered" } as const;
  await member.mutation(api.matterCalendarEvents.create, { ...date, description: text });
  for (const table of ["memories", "tasks", "matterCalendarEvents"] as const) {
    for (let part = 0; part < 10; part++) {
      await backend.run(async (ctx) => {
        const stored = await ctx.db.query(table).first();
        if (!stored) throw new Error(`Nothing is stored in ${table}.`);
        const { _id, _creationTime, ...row } = stored;
        for (let count = 0; count < 40; count++) await ctx.db.insert(table, row as never);
      });
    }
  }
  const lead = as("lead");
  expect((await lead.query(api.memories.listNotes, { matterId })).length).toBeGreaterThan(40);
  expect((await lead.query(api.memories.listForLoop, { matterId })).matter.length).toBeGreaterThan(40);
  expect((await lead.query(api.tasks.listByMatter, { matterId })).length).toBeGreaterThan(40);
  expect((await lead.query(api.matterCalendarEvents.list, { matterId })).length).toBeGreaterThan(40);
});
