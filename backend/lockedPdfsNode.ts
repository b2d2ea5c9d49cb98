/*
 * Swaps a password-locked PDF for a readable copy and has that copy read. The action unlock first
 * counts a try, then lets unlockPdf write the copy under a new key, and last runs replace, which
 * points documents and versions to the copy and deletes the locked file. Counting comes before the
 * password is tested, so that tries made at the same moment each use one up; a try is given back
 * when the call itself fails. The storage key seen at the start is passed along, and by it replace
 * notices that the document has moved on.
 */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { action, internalMutation } from "./_generated/server";
import { requireRecord } from "./access";
import { MIB } from "./lib/documents/objectStorage";
import { deleteFiles } from "./lib/erase";
import { unlockPdf } from "./lib/reading/readingService";
import { startIngest } from "./lib/reading/startReading";

const MAX_TRIES = 10;
/**
 * Runs from the last counted try, not the first, since countTry renews the time with each one.
 * Tries that are refused write nothing and so don't prolong the wait.
 */
const PAUSE_MS = 3600_000;
const MAX_BYTES = 200 * MIB;

type Refusal = "wrong_password" | "unsupported" | "too_large" | "too_many_tries" | "not_locked";
type Answer = { ok: true } | { ok: false; reason: Refusal };

/** Puts a readable form in the place of a locked PDF. The password is used here and kept nowhere. */
export const unlock = action({
  args: { documentId: v.id("documents"), password: v.string() },
  handler: async (ctx, { documentId, password }): Promise<Answer> => {
    const begun = await ctx.runMutation(internal.lockedPdfsNode.countTry, { documentId });
    if ("reason" in begun) return { ok: false, reason: begun.reason };
    const { storageKey } = begun;
    // The copy lands beside the locked file: "a/b/old.pdf" gives "a/b/", a random name and ".pdf".
    // The new name keeps the locked file intact until replace has run. The key must contain a
    // slash.
    const targetKey = `${storageKey.slice(0, storageKey.lastIndexOf("/"))}/${crypto.randomUUID()}.pdf`;
    let refusal: Awaited<ReturnType<typeof unlockPdf>>;
    try {
      refusal = await unlockPdf({ storageKey, targetKey, password });
    } catch (error) {
      // Nobody looked at the password, so it doesn't count.
      await ctx.runMutation(internal.lockedPdfsNode.forgetTry, { documentId });
      throw error;
    }
    // Unlike an error, a refusal leaves the try counted, and the document stays as it was.
    if (refusal) return { ok: false, reason: refusal };
    await ctx.runMutation(internal.lockedPdfsNode.replace, { documentId, storageKey, targetKey });
    return { ok: true };
  },
});

export const countTry = internalMutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }): Promise<{ storageKey: string } | { reason: Refusal }> => {
    const { passwordLocked, storageKey, sizeBytes, unlockTries } = await requireRecord(ctx, "contribute", documentId);
    if (!passwordLocked) return { reason: "not_locked" };
    if (sizeBytes > MAX_BYTES) return { reason: "too_large" };
    const now = Date.now();
    // After ten tries, the last at 9:00, the next is refused until 10:00 has passed. Then the
    // count starts from 0 again and is stored as 1.
    const isPast = !unlockTries || unlockTries.at < now - PAUSE_MS;
    const count = isPast ? 0 : unlockTries.count;
    if (count >= MAX_TRIES) return { reason: "too_many_tries" };
    await ctx.db.patch(documentId, { unlockTries: { count: count + 1, at: now } });
    return { storageKey };
  },
});

export const forgetTry = internalMutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    const tries = (await ctx.db.get(documentId))?.unlockTries;
    // The time stays as it is; only the count goes down, and never below 0.
    if (tries) await ctx.db.patch(documentId, { unlockTries: { ...tries, count: Math.max(0, tries.count - 1) } });
  },
});

export const replace = internalMutation({
  args: { documentId: v.id("documents"), storageKey: v.string(), targetKey: v.string() },
  handler: async (ctx, { documentId, storageKey, targetKey }) => {
    const document = await ctx.db.get(documentId);
    // A newer version has come meanwhile: the readable copy is one of the old file.
    if (document?.storageKey !== storageKey) return deleteFiles(ctx, [targetKey]);
    // In a Convex patch, undefined removes the field.
    const cleared = { passwordLocked: undefined, unlockTries: undefined, statusDetail: undefined };
    const now = Date.now();
    const unlocked = { storageKey: targetKey, status: "pending" as const, updatedAt: now, contentUpdatedAt: now };
    // A version that was restored, or kept as a paper of its own, has its file in common with the one it came from.
    const versions = ctx.db.query("documentVersions").withIndex("by_key", (q) => q.eq("storageKey", storageKey));
    // Holders are the documents whose current file is the locked one. A document that only has it
    // among its older versions gets the new key there, but isn't read again. The set keeps a
    // document with several such versions from being read more than once.
    const holders = new Set([documentId]);
    for (const version of await versions.collect()) {
      await ctx.db.patch(version._id, { storageKey: targetKey });
      if ((await ctx.db.get(version.documentId))?.storageKey === storageKey) holders.add(version.documentId);
    }
    // Taken before the patches, so that each holder remembers the hash of the file that was
    // locked.
    const { contentHash: lockedHash } = document;
    for (const holderId of holders) {
      await ctx.db.patch(holderId, { ...unlocked, ...cleared, lockedHash });
      await startIngest(ctx, holderId);
    }
    // Comes last, when the versions and holders found above point to the copy.
    await deleteFiles(ctx, [storageKey]);
  },
});
