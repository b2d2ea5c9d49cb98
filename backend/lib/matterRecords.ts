/** What lists and screens show of a matter: its client, lead and team. */
import { RESTORE_WINDOW_MS } from "../../shared/restore-window";
import type { Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import { currentUser, matterAccess } from "../access";
import { initials, personName } from "./people";

export function toMatterRecord(matter: Doc<"projects">) {
  const { statusBeforeDelete, deletedWithPartyId, createdByUserId, ...shown } = matter;
  // Until somebody has said that there is none, a matter is treated as holding health information.
  return { ...shown, createdAt: matter._creationTime, containsPhi: matter.phiStatus !== "none" };
}

export function toShelfRow({ _id, name, updatedAt, archivedAt, deletedAt }: Doc<"projects">) {
  return { _id, name, updatedAt, archivedAt, deletedAt, recoverableUntil: deletedAt && deletedAt + RESTORE_WINDOW_MS };
}

/** The client's other matters that the caller may read, the latest first. */
export async function otherMattersOfClient(ctx: QueryCtx, matter: Doc<"projects">): Promise<Doc<"projects">[]> {
  const { clientPartyId } = matter;
  const user = clientPartyId && (await currentUser(ctx));
  if (!user) return [];
  const matters = await ctx.db
    .query("projects")
    .withIndex("by_client", (q) => q.eq("clientPartyId", clientPartyId))
    .collect();
  const readable = [];
  for (const other of matters) {
    if (other._id !== matter._id && (await matterAccess(ctx, other, user))) readable.push(other);
  }
  return readable.sort((a, b) => b.updatedAt - a.updatedAt);
}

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

export async function toMatterListRow(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  { favorites, own }: { favorites: Set<string>; own: Set<string> },
) {
  const lead = await findLead(ctx, matter._id);
  const leadName = lead ? personName(lead) : undefined;
  const client = matter.clientPartyId && (await ctx.db.get(matter.clientPartyId));
  const { _id, name, clientPartyId, clientReference, matterType, status, firmRole, lastActivityAt, updatedAt } = matter;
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
