/** A matter's sets of documents, such as exhibits: what is in them, and how an imported folder becomes one. */
import { paginationOptsValidator } from "convex/server";
import { v } from "convex/values";
import { cleanRelPath } from "../shared/disk-file-names";
import { cutText } from "../shared/text/cut-text";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, type MutationCtx, query } from "./_generated/server";
import { findRecord, requireRecord, requireUser } from "./access";
import { documentsBelow, shelvedAs } from "./lib/documents/documentRecords";
import { countInFiles, isInFiles, noteInSets } from "./lib/documents/setMembers";
import { invalid } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { audit } from "./lib/writeAudit";
import { evidenceStatus, setKind } from "./schema/documents";
import { maybeText, oneOf } from "./schema/fields";

/**
 * The refusal in `addMembers` names this number in its text, so the two must change together.
 */
const MAX_ADDED = 200;
/** So many documents are sorted in one step. */
const AT_ONCE = 500;

export const listForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const sets = await ctx.db
      .query("documentSets")
      .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
      .collect();
    return Promise.all(sets.map(async ({ _id, name }) => ({ id: _id, name, count: await countInFiles(ctx, _id) })));
  },
});

/** Page by page, of one set or of all: a set may hold every document of a large matter. */
export const membershipForMatter = query({
  args: { matterId: v.string(), setId: v.optional(v.id("documentSets")), paginationOpts: paginationOptsValidator },
  handler: async (ctx, { matterId, setId: onlySet, paginationOpts }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const set = onlySet && (await ctx.db.get(onlySet));
    // Access is checked on the matter alone, so a set of another matter has to be turned away
    // here. The empty answer has the form of a last page, which ends the caller's paging without
    // an error.
    if (!matter || (onlySet && set?.matterId !== matter._id)) return { page: [], isDone: true, continueCursor: "" };
    const members = ctx.db.query("documentSetMembers");
    const wanted = onlySet
      ? members.withIndex("by_set_document", (q) => q.eq("setId", onlySet))
      : members.withIndex("by_matter", (q) => q.eq("matterId", matter._id));
    const found = await wanted.paginate(paginationOpts);
    return { ...found, page: found.page.map(({ setId: id, documentId }) => ({ setId: id, documentId })) };
  },
});

export const namesForDocument = query({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    if (!(await findRecord(ctx, "read", "documents", documentId))) return [];
    const members = await ctx.db
      .query("documentSetMembers")
      .withIndex("by_document", (q) => q.eq("documentId", documentId))
      .collect();
    // A deleted set leaves its members behind until `forgetMembers` has reached them, so some ids
    // may lead to no set; those are dropped below.
    const sets = await Promise.all(members.map((member) => ctx.db.get(member.setId)));
    return sets.flatMap((set) => set?.name ?? []);
  },
});

export const createSet = mutation({
  args: { matterId: v.id("projects"), name: v.string() },
  handler: async (ctx, { matterId, name }) => {
    await requireRecord(ctx, "write", matterId);
    return { setId: await ctx.db.insert("documentSets", { matterId, name: cleanName(name), kind: "custom" }) };
  },
});

export const renameSet = mutation({
  args: { setId: v.id("documentSets"), name: v.string() },
  handler: async (ctx, { setId, name }) => {
    await requireRecord(ctx, "write", setId);
    await ctx.db.patch(setId, { name: cleanName(name) });
  },
});

/**
 * "  Exhibits  " becomes "Exhibits". A name of nothing but spaces becomes an empty text, which is
 * falsy and is refused.
 */
const cleanName = (name: string) => cutText(name.trim(), 200) || invalid("The set needs a name.");

export const deleteSet = mutation({
  args: { setId: v.id("documentSets") },
  handler: async (ctx, args) => {
    // Asking twice is no error: a set that is already gone ends the call before access is checked
    // on its record.
    if (!(await ctx.db.get(args.setId))) return;
    const { matterId, name } = await requireRecord(ctx, "write", args.setId);
    await ctx.db.delete(args.setId);
    // The set disappears at once, while its members are erased afterwards, because a large set may
    // have more of them than one step can delete.
    await ctx.scheduler.runAfter(0, internal.documentSets.forgetMembers, args);
    // Somebody may have put hundreds of exhibits together.
    await audit(ctx, { action: "matter.set_delete", matterId, metadata: { name } });
  },
});

export const forgetMembers = internalMutation({
  args: { setId: v.id("documentSets") },
  handler: async (ctx, args) => {
    const members = await ctx.db
      .query("documentSetMembers")
      .withIndex("by_set_document", (q) => q.eq("setId", args.setId))
      .take(AT_ONCE);
    for (const member of members) await ctx.db.delete(member._id);
    // A full batch means there may be more. With 1200 members the steps delete 500, 500 and 200,
    // and the last one schedules nothing; after exactly 500 one more step finds none and ends.
    if (members.length === AT_ONCE) await ctx.scheduler.runAfter(0, internal.documentSets.forgetMembers, args);
  },
});

export const addMembers = mutation({
  args: { setId: v.id("documentSets"), documentIds: v.array(v.id("documents")) },
  handler: async (ctx, { setId, documentIds }) => {
    const set = await requireRecord(ctx, "write", setId);
    if (documentIds.length > MAX_ADDED) invalid("At most 200 documents are added at once.");
    for (const documentId of documentIds) {
      const document = await ctx.db.get(documentId);
      // A document that is gone fails this test too. The refusal undoes the whole mutation, so the
      // documents added earlier in the loop don't stay in the set.
      if (document?.matterId !== set.matterId) return invalid("A set holds documents of its own matter only.");
      await addMember(ctx, set, document);
    }
  },
});

/**
 * Adding a document twice leaves one member, because the pair is looked up first. `inFiles` is
 * worked out from the document at this moment and stored with the member.
 */
async function addMember(ctx: MutationCtx, set: Doc<"documentSets">, document: Doc<"documents">): Promise<void> {
  const member = { matterId: set.matterId, setId: set._id, documentId: document._id };
  if (await findMember(ctx, set._id, document._id)) return;
  await ctx.db.insert("documentSetMembers", { ...member, inFiles: isInFiles(document) });
}

function findMember(ctx: MutationCtx, id: Id<"documentSets">, documentId: Id<"documents">) {
  return ctx.db
    .query("documentSetMembers")
    .withIndex("by_set_document", (q) => q.eq("setId", id).eq("documentId", documentId))
    .first();
}

export const removeMember = mutation({
  args: { setId: v.id("documentSets"), documentId: v.id("documents") },
  handler: async (ctx, { setId, documentId }) => {
    if (!(await ctx.db.get(setId))) return;
    await requireRecord(ctx, "write", setId);
    const member = await findMember(ctx, setId, documentId);
    if (member) await ctx.db.delete(member._id);
  },
});

export const setEvidenceStatus = mutation({
  args: { matterId: v.id("projects"), documentIds: v.array(v.id("documents")), status: v.optional(evidenceStatus) },
  handler: async (ctx, { matterId, documentIds, status }) => {
    await requireRecord(ctx, "write", matterId);
    for (const documentId of documentIds) {
      // Documents that are gone or belong to another matter are passed over and the rest are still
      // marked, unlike in `addMembers`, where one of them stops everything.
      if ((await ctx.db.get(documentId))?.matterId !== matterId) continue;
      // Without a status the field is patched with undefined, which removes it.
      await ctx.db.patch(documentId, { evidenceStatus: status, updatedAt: Date.now() });
    }
  },
});

/** Sorts an imported folder tree: each folder becomes a set, joins one, or tells that the firm wrote what is in it. */
export const applyFolderMapping = mutation({
  args: {
    matterId: v.id("projects"),
    mappings: v.array(
      v.object({
        folder: v.string(),
        action: oneOf("create_set", "existing_set", "firm_work_product", "ignore"),
        setName: maybeText,
        setKind: v.optional(setKind),
        existingSetId: v.optional(v.id("documentSets")),
      }),
    ),
  },
  handler: async (ctx, { matterId, mappings }) => {
    await requireRecord(ctx, "write", matterId);
    const { _id: userId } = await requireUser(ctx);
    // The folders share this room. If the first holds 300 documents, 200 are left; a second with
    // 250 is handed to `sortFolder` and uses up nothing, so a third with 150 is still sorted here.
    let room = AT_ONCE;
    for (const { folder, action, setName, setKind: kind = "custom", existingSetId } of mappings) {
      let setId: Id<"documentSets"> | undefined;
      if (action === "existing_set") {
        setId = existingSetId;
        // The set must belong to this matter. A refusal here also takes back the sets that earlier
        // mappings created, as the mutation is one transaction.
        if (!setId || (await ctx.db.get(setId))?.matterId !== matterId) return invalid("That set is no longer there.");
      }
      if (action === "create_set") {
        setId = await ctx.db.insert("documentSets", { matterId, name: cleanName(setName ?? folder), kind });
      }
      const place = cleanRelPath(folder);
      if (!place) continue;
      // "ignore" goes on as well, without a set and without being firm work: its documents are
      // still marked as sorted.
      const job = { matterId, folder: place, setId, isWork: action === "firm_work_product", userId };
      // One more than there is room for is enough to tell that the folder is too large, without
      // reading all of it.
      const inside = await documentsBelow(ctx, matterId, place).take(room + 1);
      if (inside.length > room) {
        // Thousands of files outgrow one step: this folder goes on by itself.
        await ctx.scheduler.runAfter(0, internal.documentSets.sortFolder, { ...job, cursor: null });
        continue;
      }
      for (const document of inside) await sort(ctx, job, document);
      room -= inside.length;
    }
  },
});

/**
 * What one folder's sorting needs, whether done at once or later. `setId` is missing for
 * "firm_work_product" and "ignore". `userId` is carried along because a scheduled function runs
 * without a signed-in user, and the audit has to name somebody.
 */
type Job = {
  matterId: Id<"projects">;
  folder: string;
  setId?: Id<"documentSets">;
  isWork: boolean;
  userId: Id<"users">;
};

export const sortFolder = internalMutation({
  args: {
    matterId: v.id("projects"),
    folder: v.string(),
    setId: v.optional(v.id("documentSets")),
    isWork: v.boolean(),
    userId: v.id("users"),
    cursor: v.union(v.string(), v.null()),
  },
  // Each page of up to 500 is a transaction of its own, so what earlier pages sorted stays even if
  // a later one fails. A null cursor begins at the start of the folder.
  handler: async (ctx, { cursor, ...job }) => {
    const found = await documentsBelow(ctx, job.matterId, job.folder).paginate({ numItems: AT_ONCE, cursor });
    for (const document of found.page) await sort(ctx, job, document);
    if (found.isDone) return;
    await ctx.scheduler.runAfter(0, internal.documentSets.sortFolder, { ...job, cursor: found.continueCursor });
  },
});

async function sort(ctx: MutationCtx, { matterId, setId, isWork, userId }: Job, document: Doc<"documents">) {
  const { _id: documentId, filename } = document;
  if (document.archivedAt) return; // It is offered again once it is back.
  const now = Date.now();
  // The empty object adds nothing to the patch, so a document that isn't marked as the firm's work
  // keeps its provenance.
  const provenance = isWork ? shelvedAs(document, "firm_work_product") : {};
  await ctx.db.patch(documentId, { folderMappingAppliedAt: now, updatedAt: now, ...provenance });
  // Read again for each document, since the set may have been deleted before a later step runs.
  // The document is then marked as sorted but joins nothing.
  const set = setId && (await ctx.db.get(setId));
  if (set) await addMember(ctx, set, document);
  if (!isWork) return;
  // The document may already be in sets, whose members carry their own `inFiles`; this follows the
  // patch so that it can go by the new provenance.
  await noteInSets(ctx, documentId);
  const metadata = { provenance: "firm_work_product", filename };
  await audit(ctx, { action: "doc.provenance", matterId, documentId, actorUserId: userId, metadata });
}
