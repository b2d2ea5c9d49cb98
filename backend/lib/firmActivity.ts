import type { Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import { currentUser, findOrg, isOfFirm, matterAccess } from "../access";
import { nameOfUser } from "./people";

/** Of a large firm's newest entries, for somebody who works on few of its matters. */
const MOST_LOOKED_THROUGH = 3000;

/**
 * The newest entries that concern matters the caller may read, or the firm's clients. The firm's admins also see who let
 * support staff in, and what these opened.
 */
export async function activityOf(ctx: QueryCtx, organizationId: Id<"organizations"> | undefined, limit: number) {
  if (!organizationId) return [];
  const user = await currentUser(ctx);
  // The firm's clients are its own affair: support staff who were let into some matters don't hear of them.
  const seesClients = user !== null && (await isOfFirm(ctx, user, organizationId));
  const isAdmin = (await findOrg(ctx, "orgAdmin", organizationId)) !== null;
  const open = new Map<string, Doc<"projects"> | null>();
  const shown = [];
  const entries = ctx.db
    .query("auditEntries")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .order("desc");
  let looked = 0;
  for await (const entry of entries) {
    if (shown.length === limit || ++looked > MOST_LOOKED_THROUGH) break;
    // What somebody only looked at stays in the matter's own log.
    if (entry.action === "doc.open") continue;
    const isOfFirmItself = (entry.partyId && seesClients) || (isAdmin && entry.action.startsWith("support."));
    if (!entry.matterId && !isOfFirmItself) continue;
    const matter = await readableMatter(entry.matterId);
    if (entry.matterId && !matter) continue;
    const partyId = entry.partyId ? ctx.db.normalizeId("parties", entry.partyId) : matter?.clientPartyId;
    const client = partyId ? await ctx.db.get(partyId) : null;
    shown.push({
      id: entry._id,
      action: entry.action,
      timestamp: entry.timestamp,
      metadata: entry.metadata,
      who: entry.metadata?.system === true ? "Tolvo" : ((await nameOfUser(ctx, entry.actorUserId)) ?? ""),
      matterId: entry.matterId,
      matterName: matter?.name,
      clientName: client?.name,
      documentId: entry.documentId,
      chatId: entry.chatId,
    });
  }
  return shown;

  async function readableMatter(matterId: string | undefined): Promise<Doc<"projects"> | null> {
    if (!matterId) return null;
    const known = open.get(matterId);
    if (known !== undefined) return known;
    const id = ctx.db.normalizeId("projects", matterId);
    const matter = id && (await ctx.db.get(id));
    const readable = matter && (await matterAccess(ctx, matter, user)) ? matter : null;
    open.set(matterId, readable);
    return readable;
  }
}
