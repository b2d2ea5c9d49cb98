import { makeFunctionReference } from "convex/server";
import { expect, test, vi } from "vitest";
import type { Id, TableNames } from "./_generated/dataModel";
import { fill, functions, type Ids, tables } from "./every-function.fixture";
import { openFirm } from "./firm.fixture";

test("nothing tells a guest of an engagement letter, not even what it is called", async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  const ids: Ids = { organizations: organizationId, users: people.lead, parties: partyId, projects: matterId };
  // Three times, because rows need each other's ids, and the letter comes after its paper.
  for (const { tableName, documentType } of [...tables, ...tables, ...tables]) {
    if (tableName in ids || (tableName === "engagementLetters" && !ids.documents)) continue;
    const isAboutIt =
      tableName === "documents" || Object.values(fill(documentType, ids) as object).includes(ids.documents);
    const row = fill(documentType, ids, isAboutIt ? "sealed" : "open") as never;
    const id = await backend.run((ctx) => ctx.db.insert(tableName as TableNames, row)).catch(() => undefined);
    if (id) ids[tableName] = id;
  }
  await backend.run(async (ctx) => {
    const documentId = ids.documents as Id<"documents">;
    const filed = { source: "generated", provenance: "firm_work_product", privilegeState: "proposed" } as const;
    await ctx.db.patch(documentId, { ...filed, sourcePath: "Generated Documents/sealed.docx" });
    const tombstone = { matterId, sourcePath: "Generated Documents/sealed before.docx", deletedAt: 1 };
    await ctx.db.insert("generatedTombstones", { ...tombstone, movedTo: documentId });
    const entry = { organizationId, matterId, documentId, timestamp: Date.now() + 1000, actorUserId: people.lead };
    await ctx.db.insert("auditEntries", { ...entry, action: "doc.generated", metadata: { filename: "sealed.docx" } });
  });
  const told = async (who: "lead" | "guest") => {
    const names: string[] = [];
    for (const { name, args } of functions.filter(({ isPublic, kind }) => isPublic && kind === "query")) {
      const answer = await as(who)
        .query(makeFunctionReference<"query">(name), fill(args, ids) as never)
        .catch(({ data }) => data);
      if (JSON.stringify(answer ?? "").includes("sealed")) names.push(name);
    }
    return names;
  };
  expect(await told("guest")).toEqual([]);
  expect(await told("lead")).toEqual(
    expect.arrayContaining(["audit:listForMatter", "documents:get", "workProduct:list"]),
  );
});
