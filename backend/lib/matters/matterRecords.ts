/** What lists and screens show of a matter: its client, lead and team. */
import { RESTORE_WINDOW_MS } from "../../../shared/matters/restore-window";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { currentUser, matterAccess } from "../../access";
import { FEW } from "../fewRows";
import { initials, isMember, nameOfUser, personName } from "../people";
import { leadsInFirm, recordsOfClients } from "./placesOnMatters";

export function toMatterRecord(matter: Doc<"projects">) {
  // Guests read it, too: how somebody calls the case's folder on their own disk is for nobody else.
  const { statusBeforeDelete, deletedWithPartyId, createdByUserId, clientChosen, importSource, ...shown } = matter;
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

type Matter = Pick<Doc<"projects">, "_id" | "organizationId">;

export async function findLead(ctx: QueryCtx, matter: Matter): Promise<Doc<"users"> | null> {
  const lead = (await presentTeamOf(ctx, matter)).find((place) => place.role === "lead_attorney");
  return lead ? ctx.db.get(lead.userId) : null;
}

/** Without those whom the firm has suspended, who may still stand there from before places ended with a seat. */
export async function presentTeamOf(ctx: QueryCtx, matter: Matter): Promise<Doc<"matterTeam">[]> {
  const team = await teamOf(ctx, matter._id);
  const isPresent = await Promise.all(team.map(({ userId }) => isMember(ctx, matter.organizationId, userId)));
  return team.filter((_, index) => isPresent[index]);
}

export function teamOf(ctx: QueryCtx, matterId: Id<"projects">): Promise<Doc<"matterTeam">[]> {
  return ctx.db
    .query("matterTeam")
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .collect();
}

/** The rows of a list, in the same order. What belongs to them is read for all at once, however many there are. */
export async function toMatterListRows(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  matters: Doc<"projects">[],
  { favorites, own }: { favorites: Set<string>; own: Set<string> },
) {
  const leads = await namesOfLeads(ctx, organizationId, matters);
  const clientIds = new Set(matters.flatMap(({ clientPartyId }) => clientPartyId ?? []));
  const clients = await recordsOfClients(ctx, organizationId, clientIds);
  const others = new Set(matters.map((matter) => matter.organizationId).filter((id) => id !== organizationId));
  const sharing = new Map(
    await Promise.all([...others].map(async (id) => [id, (await ctx.db.get(id))?.name] as const)),
  );
  return matters.map((matter) => {
    const client = matter.clientPartyId && clients.get(matter.clientPartyId);
    const leadName = leads.get(matter._id);
    return {
      _id: matter._id,
      name: matter.name,
      clientPartyId: matter.clientPartyId,
      clientName: client && !client.deletedAt ? client.name : undefined,
      clientReference: matter.clientReference,
      sharedBy: sharing.get(matter.organizationId),
      matterType: matter.matterType,
      status: matter.status,
      firmRole: matter.firmRole,
      lastActivityAt: matter.lastActivityAt,
      updatedAt: matter.updatedAt,
      leadName,
      leadInitials: leadName && initials(leadName),
      favorite: favorites.has(matter._id),
      mine: own.has(matter._id),
    };
  });
}

async function namesOfLeads(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  matters: Doc<"projects">[],
): Promise<Map<string, string | undefined>> {
  const isMany = matters.length > FEW;
  const inFirm = isMany ? await leadsInFirm(ctx, organizationId) : [];
  const names = new Map<string, string | undefined>();
  for (const userId of new Set(inFirm.map((lead) => lead.userId))) {
    // Nobody acts from the place of a suspended lead.
    names.set(userId, (await isMember(ctx, organizationId, userId)) ? await nameOfUser(ctx, userId) : undefined);
  }
  const present = inFirm.filter(({ userId }) => names.get(userId) !== undefined);
  // Should there be two, the first is meant.
  const leads = new Map<string, string | undefined>(
    present.toReversed().map(({ matterId, userId }) => [matterId, names.get(userId)]),
  );
  // Matters that other firms share are few.
  const others = matters.filter((matter) => !isMany || matter.organizationId !== organizationId);
  const found = await Promise.all(others.map((matter) => findLead(ctx, matter)));
  for (const [place, matter] of others.entries()) {
    const lead = found[place];
    leads.set(matter._id, lead ? personName(lead) : undefined);
  }
  return leads;
}
