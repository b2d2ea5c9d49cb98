/** Tells people of one firm apart who go by the same name: everybody chooses their own, also a colleague's. */
import { isStaff } from "../../shared/matters/roles";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { asSeen } from "./lookAlikes";
import { activeMembers, findMembership, personName } from "./people";

/** Nor may anybody pass for the assistant. To be called when somebody gets a new name, or comes into the firm with it. */
export async function noteNamesake(ctx: MutationCtx, seat: Doc<"organizationMembers">, name: string): Promise<void> {
  const colleagues = (await activeMembers(ctx, seat.organizationId)).filter(({ userId }) => userId !== seat.userId);
  const users = await Promise.all(colleagues.map(({ userId }) => ctx.db.get(userId)));
  const seen = asSeen(name);
  const isTaken = seen.includes(asSeen("Tolvo")) || users.some((user) => user && asSeen(personName(user)) === seen);
  const hasNamesake = isTaken || undefined;
  if (seat.hasNamesake !== hasNamesake) await ctx.db.patch(seat._id, { hasNamesake });
}

/** Who did something, with the address of outsiders, and of whoever took a name that a colleague has. */
export async function nameOfActor(
  ctx: QueryCtx,
  { actorUserId, organizationId }: { actorUserId?: Id<"users">; organizationId?: Id<"organizations"> },
): Promise<string> {
  const user = actorUserId && (await ctx.db.get(actorUserId));
  if (!user) return "";
  const name = personName(user);
  if (!organizationId || isStaff(user) || name === user.email) return name;
  const seat = await findMembership(ctx, organizationId, user._id);
  return seat && !seat.hasNamesake ? name : `${name} (${user.email})`;
}

/** Who wrote a version: several people may have typed what one of them saved. */
export async function namesOfWriters(
  ctx: QueryCtx,
  { writerIds = [], actorUserId, organizationId }: Parameters<typeof nameOfActor>[1] & { writerIds?: Id<"users">[] },
): Promise<string> {
  const ids = writerIds.length > 0 ? writerIds : [actorUserId];
  const names = await Promise.all(ids.map((id) => nameOfActor(ctx, { actorUserId: id, organizationId })));
  return new Intl.ListFormat("en").format(names.filter(Boolean));
}

/** The same for an entry of the log: what the assistant did, it did for somebody. */
export async function nameInLog(ctx: QueryCtx, entry: Doc<"auditEntries">): Promise<string> {
  const name = await nameOfActor(ctx, entry);
  if (entry.metadata?.system !== true) return name;
  return name ? `Tolvo, for ${name}` : "Tolvo";
}
