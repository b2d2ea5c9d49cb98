/** When deleted matters, clients and unused uploads are erased for good: after 30 days, uploads after 7. */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { RESTORE_WINDOW_MS } from "../shared/restore-window";
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { removeNewest } from "./lib/chats/removeMessages";
import { deleteFiles, eraseMatter, eraseSomeDocumentRows, eraseSomeMatterRows, eraseSomeSteps } from "./lib/erase";
import { takeMattersAlong as followClient } from "./lib/parties/clientWithMatters";
import { eraseParty, eraseSomeOfLibrary } from "./lib/parties/eraseParty";
import { linksOfParty } from "./lib/placesOnMatters";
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
    const matters = await ctx.db
      .query("projects")
      .withIndex("by_deletedAt", (q) => q.gt("deletedAt", 0).lt("deletedAt", before))
      .take(AT_ONCE);
    const parties = await ctx.db
      .query("parties")
      .withIndex("by_deletedAt", (q) => q.gt("deletedAt", 0).lt("deletedAt", before))
      .take(AT_ONCE);
    const drafts = await ctx.db
      .query("projects")
      .withIndex("by_status_updated", (q) => q.eq("status", "draft").lt("updatedAt", before))
      .take(AT_ONCE);
    for (const matter of [...matters, ...drafts]) await eraseMatter(ctx, matter);
    for (const party of parties) {
      // A matter must not lose one of its people, nor a conflict check who is against whom: look again in 30 days.
      const links = await linksOfParty(ctx, party._id);
      const known = [...links, ...(party.formerlyAgainst ?? [])];
      const places = await Promise.all(known.map(({ matterId }) => ctx.db.get(matterId)));
      // A deleted matter can still come back, with all its people.
      const isNeeded = places.some(
        (matter) =>
          matter && (matter.status === "deleted" ? (matter.deletedAt ?? 0) >= before : matter.status !== "draft"),
      );
      if (isNeeded) await ctx.db.patch(party._id, { deletedAt: Date.now() });
      else await eraseParty(ctx, party);
    }
    const isFull = [matters, parties, drafts].some((rows) => rows.length === AT_ONCE);
    if (isFull) await ctx.scheduler.runAfter(0, internal.retention.erase, {});
  },
});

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
