/** What lists and screens show of a matter: its client, lead and team. */
import { RESTORE_WINDOW_MS } from "../../shared/restore-window";
import type { Doc, Id } from "../_generated/dataModel";
import type { QueryCtx } from "../_generated/server";
import { currentUser, matterAccess } from "../access";
import { initials, isMember, personName } from "./people";

/**
 * Takes out three fields by name and passes on the rest, so a field added to the table later
 * reaches callers unless it is named here too.
 */
export function toMatterRecord(matter: Doc<"projects">) {
  const { statusBeforeDelete, deletedWithPartyId, createdByUserId, ...shown } = matter;
  // Until somebody has said that there is none, a matter is treated as holding health information.
  return { ...shown, createdAt: matter._creationTime, containsPhi: matter.phiStatus !== "none" };
}

/**
 * A matter that isn't deleted has no deletedAt, and recoverableUntil is then undefined as well.
 */
export function toShelfRow({ _id, name, updatedAt, archivedAt, deletedAt }: Doc<"projects">) {
  return { _id, name, updatedAt, archivedAt, deletedAt, recoverableUntil: deletedAt && deletedAt + RESTORE_WINDOW_MS };
}

/** The client's other matters that the caller may read, the latest first. */
export async function otherMattersOfClient(ctx: QueryCtx, matter: Doc<"projects">): Promise<Doc<"projects">[]> {
  const { clientPartyId } = matter;
  // A matter without a client ends here before the user is looked up; so does a call for which no
  // user is found.
  const user = clientPartyId && (await currentUser(ctx));
  if (!user) return [];
  const matters = await ctx.db
    .query("projects")
    .withIndex("by_client", (q) => q.eq("clientPartyId", clientPartyId))
    .collect();
  const readable = [];
  for (const other of matters) {
    // The index gives all matters of the client, this one included, so it is left out and access
    // is checked for each of the others.
    if (other._id !== matter._id && (await matterAccess(ctx, other, user))) readable.push(other);
  }
  return readable.sort((a, b) => b.updatedAt - a.updatedAt);
}

type Matter = Pick<Doc<"projects">, "_id" | "organizationId">;

/**
 * Goes by the present team, so a matter whose lead is suspended has none here. Of several leads
 * the first in index order is taken.
 */
export async function findLead(ctx: QueryCtx, matter: Matter): Promise<Doc<"users"> | null> {
  const lead = (await presentTeamOf(ctx, matter)).find((place) => place.role === "lead_attorney");
  return lead ? ctx.db.get(lead.userId) : null;
}

/** Without those whom the firm has suspended: their places are kept for them, and nobody acts from them. */
export async function presentTeamOf(ctx: QueryCtx, matter: Matter): Promise<Doc<"matterTeam">[]> {
  const team = await teamOf(ctx, matter._id);
  // Promise.all keeps the order of the team, which is why the filter below can match answers to
  // places by index.
  const isPresent = await Promise.all(team.map(({ userId }) => isMember(ctx, matter.organizationId, userId)));
  return team.filter((_, index) => isPresent[index]);
}

/**
 * Gives each place on the team, those of suspended people included; presentTeamOf narrows it down.
 */
export function teamOf(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"matterTeam">[]> {
  return ctx.db
    .query("matterTeam")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();
}

/**
 * The caller gathers the favorites and the person's own matters once and hands them in as sets of
 * ids, so a list doesn't read them anew for each row. Lead and client are read here, per matter.
 */
export async function toMatterListRow(
  ctx: QueryCtx,
  matter: Doc<"projects">,
  { favorites, own }: { favorites: Set<string>; own: Set<string> },
) {
  const lead = await findLead(ctx, matter);
  const leadName = lead ? personName(lead) : undefined;
  const client = matter.clientPartyId && (await ctx.db.get(matter.clientPartyId));
  const { _id, name, clientPartyId, clientReference, matterType, status, firmRole, lastActivityAt, updatedAt } = matter;
  // A deleted client loses its name in the row while clientPartyId stays, so an id without a name
  // is a normal case. Without a lead, leadName and leadInitials are both undefined.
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
