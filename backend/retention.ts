/** When deleted matters, clients and unused uploads are erased for good: after 30 days, uploads after 7. */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { RESTORE_WINDOW_MS } from "../shared/matters/restore-window";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { internalMutation, type MutationCtx } from "./_generated/server";
import { removeNewest } from "./lib/chats/removeMessages";
import { deleteFiles, eraseMatter, eraseSomeDocumentRows, eraseSomeMatterRows, eraseSomeSteps } from "./lib/erase";
import { linksOfParty } from "./lib/matters/placesOnMatters";
import { takeMattersAlong as followClient } from "./lib/parties/clientWithMatters";
import { eraseParty, eraseSomeOfLibrary } from "./lib/parties/eraseParty";
import { oneOf } from "./schema/fields";

const AT_ONCE = 20;
/** A large upload may go on for days, and a computer that sleeps in between finishes it later. */
const UPLOAD_LIFETIME_MS = 7 * DAY_MS;

export const eraseMatterRows = internalMutation({
  args: { matterId: v.id("projects") },
  handler: async (ctx, args) => {
    if (await eraseSomeMatterRows(ctx, args.matterId)) {
      await ctx.scheduler.runAfter(0, internal.retention.eraseMatterRows, args);
    }
  },
});

export const eraseChatMessages = internalMutation({
  args: { chatId: v.id("chats") },
  handler: async (ctx, args) => {
    if (!(await removeNewest(ctx, args.chatId))) {
      await ctx.scheduler.runAfter(0, internal.retention.eraseChatMessages, args);
    }
  },
});

export const takeMattersAlong = internalMutation({
  args: { partyId: v.id("parties"), fate: oneOf("deleted", "restored", "erased"), byUserId: v.id("users") },
  handler: (ctx, follow) => followClient(ctx, follow),
});

export const eraseDocumentRows = internalMutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, args) => {
    if (await eraseSomeDocumentRows(ctx, args.documentId)) {
      await ctx.scheduler.runAfter(0, internal.retention.eraseDocumentRows, args);
    }
  },
});

export const eraseDraftSteps = internalMutation({
  args: { syncId: v.string() },
  handler: async (ctx, args) => {
    if (await eraseSomeSteps(ctx, args.syncId)) {
      await ctx.scheduler.runAfter(0, internal.retention.eraseDraftSteps, args);
    }
  },
});

export const eraseLibrary = internalMutation({
  args: { partyId: v.id("parties") },
  handler: async (ctx, args) => {
    if (await eraseSomeOfLibrary(ctx, args.partyId)) {
      await ctx.scheduler.runAfter(0, internal.retention.eraseLibrary, args);
    }
  },
});

/** Every night: what has been deleted for 30 days, and intakes that nobody has gone on with for as long. */
export const erase = internalMutation({
  args: {},
  handler: async (ctx) => {
    const before = Date.now() - RESTORE_WINDOW_MS;
    for (const what of ["deleted", "intakes", "parties"] as const)
      await ctx.scheduler.runAfter(0, internal.retention.findOld, { what, before });
  },
});

/** Each is erased in a step of its own, so that one that can't be doesn't hold up the others. */
export const findOld = internalMutation({
  args: { what: oneOf("deleted", "intakes", "parties"), before: v.number(), cursor: v.optional(v.string()) },
  handler: async (ctx, { what, before, cursor = null }) => {
    const page = { cursor, numItems: AT_ONCE };
    const found =
      what === "parties"
        ? await ctx.db
            .query("parties")
            .withIndex("by_deletedAt", (q) => q.gt("deletedAt", 0).lt("deletedAt", before))
            .paginate(page)
        : what === "deleted"
          ? await ctx.db
              .query("projects")
              .withIndex("by_deletedAt", (q) => q.gt("deletedAt", 0).lt("deletedAt", before))
              .paginate(page)
          : await ctx.db
              .query("projects")
              .withIndex("by_status_updated", (q) => q.eq("status", "draft").lt("updatedAt", before))
              .paginate(page);
    for (const { _id: id } of found.page) await ctx.scheduler.runAfter(0, internal.retention.eraseOld, { id, before });
    if (found.isDone) return;
    await ctx.scheduler.runAfter(0, internal.retention.findOld, { what, before, cursor: found.continueCursor });
  },
});

export const eraseOld = internalMutation({
  args: { id: v.union(v.id("projects"), v.id("parties")), before: v.number() },
  handler: async (ctx, { id, before }) => {
    const matterId = ctx.db.normalizeId("projects", id);
    const matter = matterId && (await ctx.db.get(matterId));
    const partyId = ctx.db.normalizeId("parties", id);
    const party = partyId && (await ctx.db.get(partyId));
    // Somebody may have brought it back a moment ago.
    if (matter && (matter.status === "draft" ? matter.updatedAt : (matter.deletedAt ?? before)) < before)
      await eraseMatter(ctx, matter);
    if (party && (party.deletedAt ?? before) < before) await eraseUnneeded(ctx, party, before);
  },
});

/** A matter must not lose one of its people, nor a conflict check who is against whom: look again in 30 days. */
async function eraseUnneeded(ctx: MutationCtx, party: Doc<"parties">, before: number): Promise<void> {
  const links = await linksOfParty(ctx, party._id);
  const known = [...links, ...(party.formerlyAgainst ?? [])];
  const places = await Promise.all(known.map(({ matterId }) => ctx.db.get(matterId)));
  // A deleted matter can still come back, with all its people.
  const isNeeded = places.some(
    (matter) => matter && (matter.status === "deleted" ? (matter.deletedAt ?? 0) >= before : matter.status !== "draft"),
  );
  if (isNeeded) await ctx.db.patch(party._id, { deletedAt: Date.now() });
  else await eraseParty(ctx, party);
}

/** Every night: files that were sent but never taken in. Whatever names an uploaded file has spent its ticket. */
export const eraseUnusedUploads = internalMutation({
  args: {},
  handler: async (ctx) => {
    const before = Date.now() - UPLOAD_LIFETIME_MS;
    const found = await Promise.all(
      (["issued", "aborted"] as const).map((state) =>
        ctx.db
          .query("uploadTickets")
          .withIndex("by_state", (q) => q.eq("state", state).lt("_creationTime", before))
          .take(AT_ONCE),
      ),
    );
    const tickets = found.flat();
    await deleteFiles(
      ctx,
      tickets.map(({ storageKey }) => storageKey),
    );
    for (const { _id } of tickets) await ctx.db.delete(_id);
    if (tickets.length >= AT_ONCE) await ctx.scheduler.runAfter(0, internal.retention.eraseUnusedUploads, {});
  },
});
