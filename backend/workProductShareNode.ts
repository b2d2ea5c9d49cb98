/** Sends a copy of a draft to a related matter, up to 200 MB. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { action, internalQuery } from "./_generated/server";
import { findRecord } from "./access";
import { MIB, readObject, writeObject } from "./lib/documents/objectStorage";
import { invalid, notFound } from "./lib/errors";
import { relatedMatters } from "./lib/matters/relatedMatters";

/**
 * Shared by the action and its query, so the request can be handed on unchanged.
 */
const args = { documentId: v.id("documents"), targetMatterId: v.id("projects") };
type Shared = { filename: string; storageKey: string; sizeBytes: number };

/** It is held in memory on its way. */
const MAX_BYTES = 200 * MIB;

/** Puts a copy of a draft among the drafts of a matter that is joined to this one. */
export const sendToRelatedMatter = action({
  args,
  // An action can't touch the database itself, so it goes by turns: find the draft, read its
  // content, have a key issued, write the copy, and register it last. Each database call is a
  // transaction of its own, so a later failure doesn't undo an earlier one.
  handler: async (ctx, request): Promise<null> => {
    const document = await ctx.runQuery(internal.workProductShareNode.find, request);
    if (!document) return notFound("The other matter must be joined to this one, and open to you.");
    const { filename } = document;
    // Judged by the recorded size, before anything is read into memory. Exactly the limit still
    // passes.
    if (document.sizeBytes > MAX_BYTES) invalid("This file is too large to be sent. Download it, and upload it there.");
    const content = await readObject(document.storageKey);
    // The size is that of the bytes just read, not the recorded one, so the upload and its
    // registration name the same number.
    const [matterId, contentType, sizeBytes] = [request.targetMatterId, "application/octet-stream", content.byteLength];
    const upload = { matterId, filename, contentType, sizeBytes, kind: "generated" as const };
    const storageKey = await ctx.runMutation(internal.storage.issueForMatter, upload);
    await writeObject(storageKey, content, contentType);
    const copy = { matterId, filename, storageKey, sizeBytes, copyOf: request.documentId };
    await ctx.runMutation(internal.papers.register, { ...copy, by: "person" });
    return null;
  },
});

/**
 * Gives null alike when the draft can't be read, the target can't be written to, the draft has no
 * matter, or the two aren't joined. The action therefore has one sentence for all of them.
 */
export const find = internalQuery({
  args,
  handler: async (ctx, { documentId, targetMatterId }): Promise<Shared | null> => {
    const document = await findRecord(ctx, "read", "documents", documentId);
    const target = await findRecord(ctx, "write", "projects", targetMatterId);
    const matter = target && document?.matterId && (await ctx.db.get(document.matterId));
    if (!matter) return null;
    const related = await relatedMatters(ctx, matter);
    // The related matters are sought from the draft's own matter, and the target must be among
    // them; write access to the target alone is not enough.
    const isJoined = related.some(({ matter: other }) => other._id === target._id);
    const { filename, storageKey, sizeBytes } = document;
    return isJoined ? { filename, storageKey, sizeBytes } : null;
  },
});
