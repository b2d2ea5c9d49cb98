/** Tells people of one firm apart who go by the same name: everybody chooses their own, also a colleague's. */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { isStaff } from "../access";
import { activeMembers, findMembership, personName } from "./people";

/** To be called when somebody gets a new name, or comes into the firm with it. */
export async function noteNamesake(ctx: MutationCtx, seat: Doc<"organizationMembers">, name: string): Promise<void> {
  const colleagues = (await activeMembers(ctx, seat.organizationId)).filter(({ userId }) => userId !== seat.userId);
  const users = await Promise.all(colleagues.map(({ userId }) => ctx.db.get(userId)));
  const plain = (text: string) => text.toLowerCase().replace(/\s+/g, " ").trim();
  const hasNamesake = users.some((user) => user && plain(personName(user)) === plain(name)) || undefined;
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
