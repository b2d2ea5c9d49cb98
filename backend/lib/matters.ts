/*
 * Shapes matters for records, shelves and lists, finds those a person may see through a client or
 * as a guest, and writes new matters and conflict checks. The readers build on teamOf and on the
 * access helpers, and change nothing. Opening a matter inserts it first, because the count, the
 * client's place, the lead's place and the audit entry all need its id. Recording a conflict check
 * is a separate call, which can name a matter or do without one.
 */
import { RESTORE_WINDOW_MS } from "../../shared/restore-window";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { currentUser, findSeat, matterAccess } from "../access";
import { reopenClient } from "./clientMark";
import type { ConflictHit } from "./conflicts/conflictHits";
import { initials, personName } from "./people";
import { recordMatterState } from "./today/counts";
import { isOpen } from "./today/matters";
import { audit } from "./writeAudit";

/**
 * Three fields are dropped by being named apart from the rest. What isn't named here goes out to
 * the caller, new fields of the table included.
 */
export function toMatterRecord(matter: Doc<"projects">) {
  const { statusBeforeDelete, deletedWithPartyId, createdByUserId, ...shown } = matter;
  // Until somebody has said that there is none, a matter is treated as holding health information.
  return { ...shown, createdAt: matter._creationTime, containsPhi: matter.phiStatus !== "none" };
}

/**
 * The deadline is counted from deletedAt, so it is undefined for a matter that is archived but not
 * deleted.
 */
export function toShelfRow({ _id, name, updatedAt, archivedAt, deletedAt }: Doc<"projects">) {
  return { _id, name, updatedAt, archivedAt, deletedAt, recoverableUntil: deletedAt && deletedAt + RESTORE_WINDOW_MS };
}

/** The client's other matters that the caller may read, the latest first. */
export async function otherMattersOfClient(ctx: QueryCtx, matter: Doc<"projects">): Promise<Doc<"projects">[]> {
  const { clientPartyId } = matter;
  // The user is looked up only when there is a client; if either is lacking, the answer is an
  // empty list and no matters are read.
  const user = clientPartyId && (await currentUser(ctx));
  if (!user) return [];
  const matters = await ctx.db
    .query("projects")
    .withIndex("by_client", (q) => q.eq("clientPartyId", clientPartyId))
    .collect();
  const readable = [];
  for (const other of matters) {
    // Sharing a client doesn't give access: each matter is checked by itself, and the one asked
    // about is skipped.
    if (other._id !== matter._id && (await matterAccess(ctx, other, user))) readable.push(other);
  }
  return readable.sort((a, b) => b.updatedAt - a.updatedAt);
}

/**
 * Takes the first place with the lead's role, in index order, and gives null when the team has
 * none.
 */
export async function findLead(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"users"> | null> {
  const team = await teamOf(ctx, matterId);
  const lead = team.find((place) => place.role === "lead_attorney");
  return lead ? ctx.db.get(lead.userId) : null;
}

export function teamOf(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"matterTeam">[]> {
  return ctx.db
    .query("matterTeam")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();
}

/**
 * Reads the lead and the client of one matter; favorites and own come ready from the caller as
 * sets of matter ids, so that they needn't be read for each row.
 */
export async function toMatterListRow(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  { favorites, own }: { favorites: Set<string>; own: Set<string> },
) {
  const lead = await findLead(ctx, matter._id);
  const leadName = lead ? personName(lead) : undefined;
  const client = matter.clientPartyId && (await ctx.db.get(matter.clientPartyId));
  const { _id, name, clientPartyId, clientReference, matterType, status, firmRole, lastActivityAt, updatedAt } = matter;
  // The name of a deleted client is withheld although its id stays in the row.
  return {
    _id,
    name,
    clientPartyId,
    clientName: client && !client.deletedAt ? client.name : undefined,
    clientReference,
    matterType,
    status,
    firmRole,
    lastActivityAt,
    updatedAt,
    leadName,
    leadInitials: leadName && initials(leadName),
    favorite: favorites.has(_id),
    mine: own.has(_id),
  };
}

/**
 * Matters that were shared with the person, besides those known. They stand wherever the person works: a guest has no
 * place in the firm that shares them. What another firm of theirs shares stands there.
 */
export async function mattersAsGuest(
  ctx: QueryCtx,
  user: Doc<"users">,
  organizationId: Id<"organizations">,
  known: readonly Doc<"projects">[],
): Promise<Doc<"projects">[]> {
  const places = await ctx.db
    .query("projectMembers")
    .withIndex("by_user", (q) => q.eq("userId", user._id))
    .collect();
  const knownIds = new Set(known.map(({ _id }) => _id));
  const shown = await Promise.all(
    places.map(async ({ matterId }) => {
      // A known matter is not read again: it becomes null and drops out below, just like a place
      // whose matter no longer exists.
      const matter = knownIds.has(matterId) ? null : await ctx.db.get(matterId);
      if (!matter || !isOpen(matter.status)) return [];
      const isElsewhere = matter.organizationId !== organizationId;
      // Someone working in firm A sees a matter shared by firm B here only without a seat in B;
      // with one, it is left to B's own lists. A matter of firm A itself is kept without looking
      // for a seat.
      return isElsewhere && (await findSeat(ctx, user, matter.organizationId)) ? [] : [matter];
    }),
  );
  // Each place gave a list of one or none, so flattening drops the empty ones and keeps the order
  // of the places.
  return shown.flat();
}

/**
 * Leaves out what openMatter sets itself, and makes the client required, though the table allows a
 * matter without one.
 */
type NewMatter = Omit<
  Doc<"projects">,
  "_id" | "_creationTime" | "status" | "createdByUserId" | "updatedAt" | "clientPartyId"
> & { clientPartyId: Id<"parties"> };

/** Opens a matter: its client stands on it, and who opens it leads it. */
export async function openMatter(ctx: MutationCtx, user: Doc<"users">, fields: NewMatter): Promise<Id<"projects">> {
  const matterId = await ctx.db.insert("projects", {
    ...fields,
    status: "active",
    createdByUserId: user._id,
    updatedAt: Date.now(),
  });
  // There is no earlier status to count down from, hence undefined. The stored document isn't read
  // back; its id and the given fields stand in for it.
  await recordMatterState(ctx, { _id: matterId, ...fields }, undefined, "active");
  await ctx.db.insert("matterParties", { matterId, partyId: fields.clientPartyId, role: "client" });
  await reopenClient(ctx, fields.clientPartyId);
  // Support staff who set a matter up for the firm don't become its lawyers.
  if (!(await findSeat(ctx, user, fields.organizationId))?.support) {
    // Only a seat marked as support is passed over. Somebody without a seat in the firm becomes
    // the lead too.
    await ctx.db.insert("matterTeam", { matterId, userId: user._id, role: "lead_attorney" });
  }
  await audit(ctx, {
    action: "matter.create",
    matterId,
    partyId: fields.clientPartyId,
    metadata: { name: fields.name },
  });
  return matterId;
}

/** Keeps what a name check found and how it was settled. */
export async function recordConflictCheck(
  ctx: MutationCtx,
  check: {
    organizationId: Id<"organizations">;
    matterId?: Id<"projects">;
    names: string[];
    hits: ConflictHit[];
    resolution?: string;
    userId: Id<"users">;
  },
): Promise<void> {
  // What remains in where, the firm and perhaps the matter, goes into both the stored check and
  // the audit entry.
  const { names, hits, resolution, userId, ...where } = check;
  // The status follows from the hits alone: none gives "cleared", two give "waived". A resolution
  // passed along without hits is not stored.
  await ctx.db.insert("conflictChecks", {
    ...where,
    queryPartyNames: names,
    hits,
    status: hits.length === 0 ? "cleared" : "waived",
    resolvedAt: Date.now(),
    resolution: hits.length > 0 ? resolution : undefined,
    byUserId: userId,
  });
  await audit(ctx, {
    action: "matter.conflict_check.run",
    ...where,
    metadata: { hitCount: hits.length, waived: hits.length > 0 },
  });
}
