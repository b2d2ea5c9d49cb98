/** A matter's and a party's log: who did what and when. Guests see only what happened to papers and chats since they came. */
import { v } from "convex/values";
import type { Doc } from "./_generated/dataModel";
import { type QueryCtx, query } from "./_generated/server";
import { createMayOpen, findRecord } from "./access";
import { mayKnowMatter, standings } from "./lib/conflicts/conflictHits";
import { FEW } from "./lib/fewRows";
import { activityOnMatter, newestOn, placeBelow } from "./lib/firm/firmActivity";
import { nameInLog } from "./lib/namesakes";
import { activityOfMatter } from "./lib/today/matters";
import { maybeText } from "./schema/fields";

/**
 * Applies however large a limit the caller sends; see clamp.
 */
const MAX_LISTED = 100;

export const listForMatter = query({
  args: { matterId: v.string(), limit: v.number(), olderThan: maybeText },
  handler: async (ctx, { matterId, limit, olderThan }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const place = matter && (await placeBelow(ctx, olderThan));
    // A matter that can't be read and an olderThan that gives no place both end in an empty list,
    // not in an error.
    if (!place) return [];
    const entries = await activityOnMatter(ctx, matter, clamp(limit), place);
    return Promise.all(entries.map((entry) => toAuditEntry(ctx, entry)));
  },
});

export const listForParty = query({
  args: { partyId: v.string(), limit: v.number() },
  handler: async (ctx, { partyId, limit }) => {
    const party = await findRecord(ctx, "member", "parties", partyId);
    if (!party) return [];
    const isOpen = rememberAccess(ctx);
    const mayOpen = await createMayOpen(ctx, party.organizationId);
    const entries: Doc<"auditEntries">[] = [];
    const ofParty = ctx.db.query("auditEntries").withIndex("by_party", (q) => q.eq("partyId", party._id));
    // Reads from the newest entry down and stops at the limit. Entries of closed matters don't
    // count towards it, so the loop goes on past them.
    for await (const entry of ofParty.order("desc")) {
      // What happened on a matter, the reason for a conflict among it, is for those who may open the matter.
      if (!entry.matterId || (await isOpen(entry.matterId))) entries.push(entry);
      if (entries.length === clamp(limit)) break;
    }
    const matters = (await standings(ctx, party._id)).map(({ matter }) => matter).filter(mayOpen);
    // Of an insurer's thousands, those that were last worked on have the newest entries.
    for (const { _id } of matters.sort((a, b) => activityOfMatter(b) - activityOfMatter(a)).slice(0, FEW)) {
      // Each matter may give a whole limit of entries, because the newest ones may all lie on one
      // matter. The surplus is cut after sorting.
      entries.push(...(await newestOn(ctx, _id).take(clamp(limit))));
    }
    // An entry that names the party and lies on one of its matters is found twice; the map by id
    // keeps one.
    const unique = [...new Map(entries.map((entry) => [entry._id, entry])).values()];
    const newest = unique.sort((a, b) => b.timestamp - a.timestamp).slice(0, clamp(limit));
    return Promise.all(newest.map((entry) => toAuditEntry(ctx, entry)));
  },
});

function rememberAccess(ctx: QueryCtx): (matterId: string) => Promise<boolean> {
  const known = new Map<string, Promise<boolean>>();
  const look = async (matterId: string) => {
    const id = ctx.db.normalizeId("projects", matterId);
    const matter = id && (await ctx.db.get(id));
    // An id that is no matter's, or a matter that is gone, counts as closed.
    return matter !== null && mayKnowMatter(ctx, matter);
  };
  return (matterId) => {
    // Keeps the promise and not its result, so a matter is looked up once per request however many
    // entries it has.
    const isOpen = known.get(matterId) ?? look(matterId);
    known.set(matterId, isOpen);
    return isOpen;
  };
}

/**
 * Whole numbers from 1 to MAX_LISTED: 2.9 becomes 2, 0 and NaN become 1, -5 becomes 1 and 500
 * becomes 100.
 */
const clamp = (limit: number) => Math.min(Math.max(Math.floor(limit) || 1, 1), MAX_LISTED);

async function toAuditEntry(ctx: QueryCtx, entry: Doc<"auditEntries">) {
  // Fields are picked by name, so a new field of the table doesn't reach callers until it is added
  // here.
  const { _id, action, timestamp, metadata, documentId, matterId } = entry;
  return { _id, action, timestamp, metadata, actor: { name: await nameInLog(ctx, entry) }, documentId, matterId };
}
