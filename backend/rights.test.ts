import { makeFunctionReference } from "convex/server";
import { afterEach, expect, test, vi } from "vitest";
import type { Id, TableNames } from "./_generated/dataModel";
import type { MutationCtx } from "./_generated/server";
import { functions as all, fill, type Ids, tables } from "./every-function.fixture";
import { openFirm } from "./firm.fixture";

const functions = all.filter(({ isPublic }) => isPublic);

type Backend = Awaited<ReturnType<typeof openFirm>>["backend"];
type Db = Pick<MutationCtx, "db">;
type Caller = ReturnType<Backend["withIdentity"]>;

afterEach(() => void vi.unstubAllGlobals());

test("what is closed to somebody stays closed, whichever function is called with its ids", async () => {
  vi.stubGlobal("fetch", () => Promise.reject(new Error("Nobody is to be asked.")));
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  const ids: Ids = { organizations: organizationId, users: people.lead, parties: partyId, projects: matterId };
  // Whatever hangs on the matter is sealed, and a refusal tells no more of it than an answer.
  await backend.run(async (ctx) => {
    await ctx.db.patch(matterId, { name: "sealed" });
    await ctx.db.patch(partyId, { name: "internal" });
    await ctx.db.patch(people.lead, { firstName: "internal" });
  });
  const ofMatter = new Set([matterId as string]);
  const ofFirm = new Set(Object.values(ids));
  await addRows(backend, ids, (links) => {
    const owner = [ofMatter, ofFirm].find((known) => links.some((link) => known.has(link)));
    return { owner, text: owner === ofMatter ? "sealed" : owner ? "internal" : "public" };
  });
  const everything = new Set(Object.values(ids));

  // One person left the firm while on the matter's team, one leads another matter, one owns another firm.
  const own = await backend.run(async (ctx) => {
    const seats = await ctx.db.query("organizationMembers").collect();
    const left = seats.find(({ userId }) => userId === people.paralegal);
    if (left) await ctx.db.patch(left._id, { status: "suspended" });

    const firm = { name: "own", isPersonal: false, slug: "own", edition: "firm" as const };
    const otherFirm = await ctx.db.insert("organizations", firm);
    const owner = { userId: people.stranger, role: "owner" as const, status: "active" as const };
    await ctx.db.insert("organizationMembers", { organizationId: otherFirm, ...owner });
    const otherClient = await ctx.db.insert("parties", { organizationId: otherFirm, name: "own" });
    const openMatter = async (userId: Id<"users">, firmId: Id<"organizations">, clientPartyId: Id<"parties">) => {
      const matter = { organizationId: firmId, clientPartyId, createdByUserId: userId, name: "own", updatedAt: 1 };
      const matterId = await ctx.db.insert("projects", { ...matter, status: "active" });
      await ctx.db.insert("matterTeam", { matterId, userId, role: "lead_attorney" });
      return { organizations: firmId, users: userId, parties: clientPartyId, projects: matterId } as Ids;
    };
    const secondClient = await ctx.db.insert("parties", { organizationId, name: "own" });
    const helped = await openMatter(people.support, organizationId, secondClient);
    return {
      support: helped,
      outsider: await openMatter(people.outsider, organizationId, partyId),
      stranger: await openMatter(people.stranger, otherFirm, otherClient),
    };
  });
  await addRows(backend, own.outsider, () => ({ text: "own" }));
  await addRows(backend, own.stranger, () => ({ text: "own" }));
  await addRows(backend, own.support, () => ({ text: "own" }));
  await backend.run(async (ctx) => {
    const { organizationMembers, supportGrants, projects } = own.support;
    await ctx.db.delete(organizationMembers as Id<"organizationMembers">);
    const grant = { status: "active" as const, expiresAt: undefined, matterIds: [projects as Id<"projects">] };
    await ctx.db.patch(supportGrants as Id<"supportGrants">, grant);
  });

  // Reading them takes most of the time, and no call that is taken back changes them for the next.
  const read = async ({ db }: Db, rows: Set<string>) =>
    JSON.stringify(await Promise.all([...rows].map((id) => db.get(id as Id<TableNames>))));
  /** Also what leads to them: whoever writes a closed id down beside their own may read more of it later. */
  const readWithLinks = async ({ db }: Db, rows: Set<string>) => {
    const closed = [...rows].filter((id) => id !== organizationId && id !== people.lead);
    const links: string[] = [];
    for (const { tableName } of tables.filter((table) => !NOTES.includes(table.tableName))) {
      const others = (await db.query(tableName).collect()).filter(({ _id }) => !rows.has(_id));
      const texts = others.map((row) => JSON.stringify(row));
      links.push(...texts.filter((text) => closed.some((id) => text.includes(id))));
    }
    return [await read({ db }, rows), ...links].join();
  };
  /** Calls it and takes back what it wrote; `before` is what `look` found, without which only the answer counts. */
  const attempt = async (
    caller: Caller,
    { name, kind }: (typeof functions)[number],
    args: unknown,
    look?: (ctx: Db) => Promise<string>,
    before?: string,
  ) => {
    const reference = makeFunctionReference<never>(name);
    let answer: unknown;
    let isChanged = false;
    if (kind === "mutation") {
      const undone = caller.run(async (ctx) => {
        answer = await ctx.runMutation(reference, args as never);
        isChanged = (await look?.(ctx)) !== before;
        throw new Error("Take it back.");
      });
      await undone.catch((error) => {
        answer ??= error.data;
      });
    } else {
      answer = await (caller[kind] as (...call: unknown[]) => Promise<unknown>)(reference, args).catch(
        ({ data }) => data,
      );
      isChanged = kind === "action" && look !== undefined && (await backend.run(look)) !== before;
    }
    return { isChanged, text: JSON.stringify(answer ?? "") };
  };

  const lookAtMatter = (ctx: Db) => read(ctx, ofMatter);
  const sealed = await backend.run(lookAtMatter);
  const done = { read: [] as string[], changed: [] as string[] };
  for (const each of functions.filter(({ kind }) => kind !== "action")) {
    const { isChanged, text } = await attempt(as("lead"), each, fill(each.args, ids), lookAtMatter, sealed);
    if (/sealed/.test(text)) done.read.push(each.name);
    if (isChanged) done.changed.push(each.name);
  }
  expect(done.read).toEqual(expect.arrayContaining(["chats:tail", "documents:get", "matterCalendarEvents:list"]));
  expect(done.changed).toEqual(
    expect.arrayContaining(["chats:deleteChat", "documents:setArchived", "projects:update"]),
  );

  for (const [who, caller, rows, secret, ownIds] of [
    ["nobody", backend, everything, /sealed|internal/, undefined],
    ["who left the firm", as("paralegal"), everything, /sealed|internal/, undefined],
    ["a guest who may only look", as("guest"), everything, undefined, undefined],
    ["the owner of another firm", as("stranger"), everything, /sealed|internal/, own.stranger],
    ["support staff let into another matter", as("support"), everything, /sealed|internal/, own.support],
    ["who leads another matter of the firm", as("outsider"), ofMatter, /sealed/, own.outsider],
  ] as [string, Caller, Set<string>, RegExp | undefined, Ids | undefined][]) {
    const faults: string[] = [];
    const look = (ctx: Db) => (secret ? readWithLinks : read)(ctx, rows);
    const before = await backend.run(look);
    for (const each of functions) {
      const closed = fill(each.args, ids);
      // Also with a single closed id among the caller's own, which passes when only the others are looked at.
      for (const args of [closed, ...(ownIds ? mixes(fill(each.args, ownIds), closed) : [])]) {
        const { isChanged, text } = await attempt(caller, each, args, look, before);
        if (isChanged || secret?.test(text)) faults.push(`${each.name} ${JSON.stringify(args)}`);
      }
      // Asked about what is the caller's own, an answer may still tell of the rest.
      const { text } = ownIds ? await attempt(caller, each, fill(each.args, ownIds)) : { text: "" };
      if (secret?.test(text)) faults.push(`${each.name} with the caller's own ids`);
    }
    expect(faults, who).toEqual([]);
  }
});

/** What hangs on nothing but the caller's own look at something, or on the firm's check for conflicts. */
const NOTES: TableNames[] = ["matterPresence", "reclaimAcks", "conflictChecks"];

/** A row in every table that has none yet, in rounds, because rows need each other's ids. */
async function addRows(
  backend: Backend,
  ids: Ids,
  describe: (links: string[]) => { text: string; owner?: Set<string> | undefined },
) {
  for (let round = 0; round < 3; round++) {
    for (const { tableName, documentType } of tables.filter((table) => !(table.tableName in ids))) {
      const { owner, text } = describe(Object.values(fill(documentType, ids) as object));
      const row = fill(documentType, ids, text) as never;
      const id = await backend.run((ctx) => ctx.db.insert(tableName as TableNames, row)).catch(() => undefined);
      if (!id) continue;
      ids[tableName] = id;
      owner?.add(id);
    }
  }
  expect(Object.keys(ids)).toHaveLength(tables.length);
}

/** The first value again and again, each time with another one of its leaves from the second. */
function mixes(value: unknown, other: unknown): unknown[] {
  if (value === other) return [];
  if (typeof value !== "object" || !value) return [other];
  return Object.entries(value).flatMap(([key, part]) =>
    mixes(part, (other as Record<string, unknown>)[key]).map((mixed) =>
      Array.isArray(value) ? [mixed] : { ...value, [key]: mixed },
    ),
  );
}
