/** How large a firm may grow until a function reads or looks up more than a hosted server allows in one transaction. */
import { makeFunctionReference, type TransactionMetrics } from "convex/server";
import { expect, test, vi } from "vitest";
import { api, internal } from "./_generated/api";
import type { Id } from "./_generated/dataModel";
import type { MutationCtx } from "./_generated/server";
import { fill, functions, type Ids, tables } from "./every-function.fixture";
import { codeOf, openFirm } from "./firm.fixture";
import { KEYS_VERSION } from "./lib/conflicts/nameKeys";

/**
 * Each of these has a used and a remaining part in the metrics, which together make up the limit
 * of one transaction.
 */
const COUNTED = ["bytesRead", "documentsRead", "databaseQueries", "documentsWritten"] as const;
/** More than any firm has; where rows are as long as those of a case from a disk, more than most have. */
const BEYOND = { bytesRead: 6_000, documentsRead: 10_000, databaseQueries: 10_000, documentsWritten: 10_000 };
/** Both longer than any page, and than what is looked up one by one. */
const SIZES = [110, 210] as const;

test("no function breaks in a firm of thousands of matters", async () => {
  // No function may reach the network from here; whatever tries gets a rejected promise.
  vi.stubGlobal("fetch", () => Promise.reject(new Error("Nobody is to be asked.")));
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { backend, as, people, organizationId } = await openFirm();
  const firm: Ids = { organizations: organizationId, users: people.lead };
  // For each function, the metrics in the order of SIZES: first with 110 matters, then with 210.
  const used = new Map<string, TransactionMetrics[]>();
  // Holds the ids of the matter added last, so the functions are called on a matter that has all
  // the others before it.
  let ids = firm;
  // Counts on across both sizes, so the second round adds only the 100 matters that are still
  // needed.
  let matters = 0;
  for (const size of SIZES) {
    await backend.run(async (ctx) => {
      for (; matters < size; matters++) ids = await addMatter(ctx as never, matters, firm);
    });
    // The rows were inserted directly, past the mutations, so the firm's counts are made anew
    // before anything is measured.
    await backend.mutation(internal.firmCounts.recount, { organizationId });
    for (const { name, kind, args } of functions) {
      // An action has no transaction of its own that could be measured.
      if (kind === "action") continue;
      const given = fill(args, ids) as Record<string, unknown>;
      // A paged query is asked for its first 20 rows, whatever fill has made up for these options.
      if ("paginationOpts" in given) given.paginationOpts = { numItems: 20, cursor: null };
      // The call runs inside an outer transaction, which gives access to its metrics and can be
      // undone afterwards.
      const call = as("owner").run(async (ctx) => {
        const { meta, runQuery, runMutation } = ctx as unknown as MutationCtx;
        const run: (name: never, args: never) => Promise<unknown> = kind === "query" ? runQuery : runMutation;
        // A function that refuses the made-up arguments doesn't stop the test. What it had used by
        // then is still measured.
        await run(makeFunctionReference<never>(name) as never, given as never).catch(() => undefined);
        used.set(name, [...(used.get(name) ?? []), await meta.getTransactionMetrics()]);
        // Throwing undoes all writes, so a function that deletes or changes the matter doesn't
        // spoil the firm for the next one. The catch below swallows this error.
        throw new Error("Take it back.");
      });
      await call.catch(() => undefined);
    }
  }
  const breaking = [...used].flatMap(([name, [small, large]]) =>
    COUNTED.flatMap((key) => {
      if (!small || !large) return `${name} was not measured`;
      // The growth per matter between the two sizes. With 330 documents read at 110 matters and
      // 630 at 210, it is 3.
      const each = (large[key].used - small[key].used) / (SIZES[1] - SIZES[0]);
      // Divides the whole limit by the growth. If the limit were 32,000 documents, 3 per matter
      // would last to 10,667 matters and pass, while 4 would end at 8,000, below the 10,000 asked
      // for, and be reported.
      const size = Math.round((large[key].used + large[key].remaining) / each);
      // Without growth there is no size at which the function breaks. The empty array vanishes in
      // flatMap, so only offenders remain and a failing test names them.
      return each > 0 && size < BEYOND[key] ? `${name} at ${size} matters (${key})` : [];
    }),
  );
  expect(breaking).toEqual([]);
});

test("no client has too many matters for the people who work on one of them, or for the firm's owner", async () => {
  const { backend, as, people, organizationId, partyId } = await openFirm();
  const insurer = await as("owner").mutation(api.parties.create, { organizationId, name: "Quill Mutual" });
  const documentIds = await backend.run(async (ctx) => {
    const matter = { organizationId, clientPartyId: insurer, status: "active", updatedAt: 1 } as const;
    for (let number = 0; number < 1500; number++) {
      const name = `Claim ${number}`;
      const matterId = await ctx.db.insert("projects", { ...matter, name, createdByUserId: people.lead });
      const place = { organizationId, matterId, userId: people.paralegal, role: "paralegal" } as const;
      // The paralegal is on the team of the last of 1,500 matters only, so code that walks through
      // the client's matters from the oldest meets this one at the very end.
      if (number === 1499) await ctx.db.insert("matterTeam", place);
    }
    const file = { organizationId, clientPartyId: insurer, uploadedBy: people.owner, storageKey: "k", sizeBytes: 1 };
    const facts = { fileType: "pdf", status: "ready", source: "upload", updatedAt: 1 } as const;
    // Twenty documents that belong to the client and to no matter, to be archived in a single
    // call.
    const names = Array.from({ length: 20 }, (_, number) => `Policy ${number}.pdf`);
    return Promise.all(names.map((filename) => ctx.db.insert("documents", { ...file, ...facts, filename })));
  });
  const library = { partyId: insurer, documentIds, archived: true };
  expect(await codeOf(as("paralegal").mutation(api.documents.setClientArchived, library))).toBe("done");
  expect(await codeOf(as("owner").mutation(api.parties.merge, { keepId: partyId, mergeId: insurer }))).toBe("done");
});

test("insurers on thousands of matters are changed, checked and taken on like everybody else", async () => {
  const { backend, as, people, organizationId, matterId: harlow, partyId: clientPartyId } = await openFirm();
  const lead = as("lead");
  const create = (name: string) => lead.mutation(api.parties.create, { organizationId, name });
  // One name is the beginning of the other, so the two insurers are alike to a check as well.
  const [partyId, client] = [await create("Quill Mutual"), await create("Quill Mutual Insurance")];
  await backend.run(async (ctx) => {
    // The long description counts: 3,000 matters of 2,500 characters are 7.5 million characters,
    // for any code that reads the matters themselves.
    const matter = {
      organizationId,
      name: "Claim",
      description: "a".repeat(2500),
      status: "active",
      createdByUserId: people.lead,
      updatedAt: 1,
    } as const;
    for (let number = 0; number < 3000; number++) {
      const matterId = await ctx.db.insert("projects", matter);
      const place = { organizationId, matterId };
      // Odd numbers get the first insurer as opponent, even ones the second as client, which makes
      // 1,500 matters for each.
      if (number % 2) await ctx.db.insert("matterParties", { ...place, partyId, role: "opposing_party" });
      else await ctx.db.insert("matterParties", { ...place, partyId: client, role: "client" });
    }
  });
  const change = { partyId, email: "claims@quill.example" };
  expect(await codeOf(lead.mutation(api.parties.update, change))).toBe("done");
  // The second insurer is a client on other matters, and that must be noticed even when it joins
  // this one as a mere witness.
  const witness = { matterId: harlow, partyId: client, role: "witness" } as const;
  expect(await codeOf(lead.mutation(api.matterParties.add, witness))).toBe("ROLE_CONFLICT");
  const against = { organizationId, clientPartyId, name: "Harlow v. Quill", opposingPartyNames: ["Quill Mutual"] };
  // The opponent is on file, so the new matter is opened with a stated reason.
  const reason = { conflictResolution: "Harlow is no customer of theirs." };
  expect(await codeOf(lead.mutation(api.projects.create, { ...against, ...reason }))).toBe("done");
  for (const each of [partyId, client]) {
    expect((await lead.query(api.parties.listMatters, { partyId: each })).length).toBeGreaterThanOrEqual(1500);
    expect(await lead.query(api.audit.listForParty, { partyId: each, limit: 10 })).not.toEqual([]);
  }
});

test("where more people share a name than can be looked at, the rest don't pass for no conflict", async () => {
  const { backend, as, organizationId, matterId, partyId: clientPartyId } = await openFirm();
  const lead = as("lead");
  const name = "Gurpreet Singh";
  const partyId = await lead.mutation(api.parties.create, { organizationId, name });
  await backend.run(async (ctx) => {
    const [filed] = await ctx.db
      .query("partyNames")
      .withIndex("by_party", (q) => q.eq("partyId", partyId))
      .collect();
    if (!filed) throw new Error("The name is not filed.");
    // The copies need the same filed keys, but insert refuses the system fields _id and
    // _creationTime, so these are taken off.
    const { _id, _creationTime, ...row } = filed;
    // Starting at 1 adds 1,499 people, which with the first makes 1,500 who are filed under the
    // same name.
    for (let count = 1; count < 1500; count++) {
      // They have the name only as an alias. namesFiledAs marks them as filed already, so their
      // copied partyNames rows are what a check goes by.
      const names = { name: "Sukhi", aliases: [name], namesFiledAs: KEYS_VERSION };
      const other = await ctx.db.insert("parties", { organizationId, ...names });
      await ctx.db.insert("partyNames", { ...row, partyId: other, isOwn: false });
    }
  });
  const matter = { organizationId, clientPartyId, name: "Harlow v. Singh", opposingPartyNames: [name] };
  // With conflictsAsResult the conflicts come back as a value instead of an error, so their
  // details can be compared.
  const found = await lead.mutation(api.projects.create, { ...matter, conflictsAsResult: true });
  // One entry stands for the shared name and says that 301 of the 1,500 people were not compared.
  expect(found).toMatchObject({ conflicts: [{ matchedQueryName: name, matchedPartyName: name, notCompared: 301 }] });
  // Somebody who is surely meant by one name may hardly be by another.
  const alike = await lead.mutation(api.parties.create, { organizationId, name });
  await lead.mutation(api.parties.update, { partyId: alike, aliases: ["Mercer"] });
  await lead.mutation(api.parties.create, { organizationId, name: "Joan Mercer" });
  // Joan Mercer is named only in the matter's title, while opposingPartyNames still holds the
  // shared name. She must be reported as an opponent nevertheless, beside whatever that name
  // brings up.
  const named = { ...matter, name: "Harlow v. Joan Mercer", conflictsAsResult: true };
  const opponent = { matchedQueryName: "Joan Mercer", matchedPartyName: "Joan Mercer", isOpponent: true };
  expect(await lead.mutation(api.projects.create, named)).toMatchObject({
    conflicts: expect.arrayContaining([expect.objectContaining(opponent)]),
  });
  const reason = { conflictResolution: "No Singh of this birthday is on file." };
  // A stated reason opens the matter even though not everybody could be compared.
  expect(await codeOf(lead.mutation(api.projects.create, { ...matter, ...reason }))).toBe("done");
  // Adding somebody to a matter is tried without any reason, and there the overlong list is an
  // error.
  const place = { matterId, partyId, role: "opposing_party" } as const;
  await expect(lead.mutation(api.matterParties.add, place)).rejects.toThrow("too many people to look up");
});

/** A matter with a client of its own, and a row in every table that has to do with it. */
async function addMatter(ctx: MutationCtx, number: number, { organizations, users }: Ids): Promise<Ids> {
  const organizationId = organizations as Id<"organizations">;
  const value = "1200 Barton Springs Road, Suite 400, Austin, TX 78704";
  // Every client and witness gets the same e-mail and postal address, so a lookup by either meets
  // two more people with each matter.
  const reached = { email: "claims@client.example", addresses: [{ kind: "mailing" as const, value }] };
  const party = { organizationId, ...reached, clientStatus: "active", isOnMatterAsClient: true } as const;
  const clientPartyId = await ctx.db.insert("parties", { ...party, name: `Client ${number}` });
  await ctx.db.insert("parties", { organizationId, ...reached, name: `Witness ${number}` });
  const projects = await ctx.db.insert("projects", {
    organizationId,
    name: `Matter ${number}`,
    description: "What the dispute is about, in a few lines. ".repeat(10),
    importSource: { kind: "folder", fingerprint: `${number}`, rootName: "Cases", anchors: ["a".repeat(1000)] },
    clientPartyId,
    updatedAt: number,
    createdByUserId: users as Id<"users">,
    status: "active",
  });
  const ids = { organizations, users, parties: clientPartyId, projects } as Ids;
  // Sorted by descending index, chats come first, then documents, then all tables that are not
  // listed, whose index is -1. Rows made later can thus refer to a chat and a document that exist.
  const first = ["documents", "chats"];
  for (const { tableName, documentType } of tables.toSorted(
    (a, b) => first.indexOf(b.tableName) - first.indexOf(a.tableName),
  )) {
    const row = fill(documentType, ids, "x") as Record<string, unknown>;
    // Skips tables that already have their row, such as parties and projects, and those that have
    // no matterId.
    if (tableName in ids || !("matterId" in row)) continue;
    if ("startAt" in row) row.startAt = Date.now();
    if (tableName === "documents") Object.assign(row, { source: "generated", status: "ready" });
    // Some rows need others that are not there.
    const id = await ctx.db.insert(tableName, row as never).catch(() => undefined);
    // Only a row that was really stored passes its id on to the rows after it.
    if (id) ids[tableName] = id;
  }
  return ids;
}
