/*
 * Plants words in a firm's records, asks queries about them as a guest and as the lead, and
 * searches the serialized answers for those words. The first test fills rows from the tables' own
 * document types and runs the public queries of the fixture's list; the second joins two matters
 * and asks three queries that read across them. The lead's answers matter as much as the guest's:
 * they prove that the planted rows can be reached, without which an empty result would mean
 * nothing.
 */
import { makeFunctionReference } from "convex/server";
import { expect, test, vi } from "vitest";
import { api } from "./_generated/api";
import type { Id, TableNames } from "./_generated/dataModel";
import { fill, functions, type Ids, tables } from "./every-function.fixture";
import { openFirm } from "./firm.fixture";

test("nothing tells a guest of an engagement letter, not even what it is called", async () => {
  vi.spyOn(console, "error").mockImplementation(() => undefined);
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  const ids: Ids = { organizations: organizationId, users: people.lead, parties: partyId, projects: matterId };
  // Three times, because rows need each other's ids, and the letter comes after its paper.
  for (const { tableName, documentType } of [...tables, ...tables, ...tables]) {
    // A table that has its id is passed over, so a later pass tries just what was refused before.
    // The letter waits for a document's id to point to.
    if (tableName in ids || (tableName === "engagementLetters" && !ids.documents)) continue;
    // Compares top-level values alone; an id nested deeper in a row doesn't make it count as being
    // about the letter.
    const isAboutIt =
      tableName === "documents" || Object.values(fill(documentType, ids) as object).includes(ids.documents);
    const row = fill(documentType, ids, isAboutIt ? "sealed" : "open") as never;
    // A refused row gives undefined, leaves no id behind, and is tried again once more ids are
    // known.
    const id = await backend.run((ctx) => ctx.db.insert(tableName as TableNames, row)).catch(() => undefined);
    if (id) ids[tableName] = id;
  }
  await backend.run(async (ctx) => {
    const documentId = ids.documents as Id<"documents">;
    const filed = { source: "generated", provenance: "firm_work_product", privilegeState: "proposed" } as const;
    await ctx.db.patch(documentId, { ...filed, sourcePath: "Generated Documents/sealed.docx" });
    // The former path carries the searched word too, so a list of moved files that names it would
    // be noticed.
    const tombstone = { matterId, sourcePath: "Generated Documents/sealed before.docx", deletedAt: 1 };
    await ctx.db.insert("generatedTombstones", { ...tombstone, movedTo: documentId });
    const entry = { organizationId, matterId, documentId, timestamp: Date.now() + 1000, actorUserId: people.lead };
    await ctx.db.insert("auditEntries", { ...entry, action: "doc.generated", metadata: { filename: "sealed.docx" } });
  });
  const told = async (who: "lead" | "guest") => {
    const names: string[] = [];
    for (const { name, args } of functions.filter(({ isPublic, kind }) => isPublic && kind === "query")) {
      // A refusal's data counts as an answer, because an error message can give the name away as
      // well.
      const answer = await as(who)
        .query(makeFunctionReference<"query">(name), fill(args, ids) as never)
        .catch(({ data }) => data);
      if (JSON.stringify(answer ?? "").includes("sealed")) names.push(name);
    }
    return names;
  };
  expect(await told("guest")).toEqual([]);
  // Other queries may also tell the lead; these three must be among them.
  expect(await told("lead")).toEqual(
    expect.arrayContaining(["audit:listForMatter", "documents:get", "workProduct:list"]),
  );
});

test("of two joined matters, both open to a guest, neither tells of the other's engagement letter", async () => {
  const { backend, as, people, organizationId, partyId, matterId } = await openFirm();
  const relatedMatterId = await backend.run(async (ctx) => {
    const of = { organizationId, clientPartyId: partyId, createdByUserId: people.lead, updatedAt: 1 };
    const otherId = await ctx.db.insert("projects", { ...of, name: "Harlow: appeal", status: "active" });
    await ctx.db.insert("matterTeam", {
      organizationId,
      matterId: otherId,
      userId: people.lead,
      role: "lead_attorney",
    });
    // The guest belongs to this matter as well, so a missing letter can't be put down to a closed
    // matter.
    await ctx.db.insert("projectMembers", { matterId: otherId, userId: people.guest, role: "viewer" });
    for (const filename of ["Brief.docx", "Letter.docx"]) {
      const file = {
        filename,
        fileType: "docx",
        storageKey: filename,
        sizeBytes: 1,
        status: "ready",
        updatedAt: 1,
      } as const;
      const row = { ...file, organizationId, matterId: otherId, uploadedBy: people.lead, source: "upload" } as const;
      const documentId = await ctx.db.insert("documents", row);
      // Both files have the same shape; this link alone makes one of them an engagement letter.
      if (filename === "Letter.docx")
        await ctx.db.insert("engagementLetters", { matterId: otherId, status: "sent", documentId });
    }
    return otherId;
  });
  const joined = { matterAId: matterId, matterBId: relatedMatterId, type: "appeal_of" } as const;
  await as("lead").mutation(api.matterAssociations.link, joined);
  const both = { matterId, relatedMatterId };
  const paginationOpts = { numItems: 9, cursor: null };
  const told = async (who: "lead" | "guest") => {
    const { listCorpusLite, listDocuments, findCitedDocuments } = api.relatedMattersAgent;
    const filenames = ["Brief.docx", "Letter.docx"];
    const answers = [
      await as(who).query(listCorpusLite, { ...both, paginationOpts }),
      await as(who).query(listDocuments, both),
      await as(who).query(findCitedDocuments, { matterId, filenames }),
    ];
    return answers.map((answer) => filenames.filter((name) => JSON.stringify(answer).includes(name)));
  };
  expect(await told("lead")).toEqual(Array(3).fill(["Brief.docx", "Letter.docx"]));
  // The brief must still turn up, or a query that showed the guest nothing would pass.
  expect(await told("guest")).toEqual(Array(3).fill(["Brief.docx"]));
});
