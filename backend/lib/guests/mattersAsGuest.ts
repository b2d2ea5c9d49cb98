/** Who is a guest on which matter: somebody from outside the firm, and never one of its members. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { findSeat } from "../../access";
import { isMember } from "../people";
import { isOpen } from "../today/matters";

/** A matter's guests. Whoever has joined the firm since is none any more, though their place may still be there. */
export async function guestsOf(
  ctx: QueryCtx,
  { _id, organizationId }: Pick<Doc<"projects">, "_id" | "organizationId">,
): Promise<Doc<"projectMembers">[]> {
  const places = await ctx.db
    .query("projectMembers")
    .withIndex("by_matter", (q) => q.eq("matterId", _id))
    .collect();
  const areMembers = await Promise.all(places.map(({ userId }) => isMember(ctx, organizationId, userId)));
  return places.filter((_, index) => !areMembers[index]);
}

/** The person's places as a guest of one firm's matters, among the first so many that they have anywhere. */
export async function placesAsGuest(
  ctx: QueryCtx,
  userId: Id<"users">,
  organizationId: Id<"organizations">,
  most?: number,
): Promise<{ placeId: Id<"projectMembers">; matter: Doc<"projects"> }[]> {
  const anywhere = ctx.db.query("projectMembers").withIndex("by_user", (q) => q.eq("userId", userId));
  const places = await (most === undefined ? anywhere.collect() : anywhere.take(most));
  const found = await Promise.all(
    places.map(async ({ _id: placeId, matterId }) => ({ placeId, matter: await ctx.db.get(matterId) })),
  );
  return found.flatMap(({ placeId, matter }) =>
    matter?.organizationId === organizationId ? [{ placeId, matter }] : [],
  );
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
      const matter = knownIds.has(matterId) ? null : await ctx.db.get(matterId);
      if (!matter || !isOpen(matter.status)) return [];
      const seat = await findSeat(ctx, user, matter.organizationId);
      // A member is nobody's guest in their own firm.
      return seat && (!seat.support || matter.organizationId !== organizationId) ? [] : [matter];
    }),
  );
  return shown.flat();
}
