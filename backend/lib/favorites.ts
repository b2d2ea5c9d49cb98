/** Which matters, clients and chats a person has starred. */
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { requireUser } from "../access";

type Kind = Doc<"favorites">["kind"];

/**
 * Looks up by all three index fields; `kind` says what sort of thing the plain string `targetId`
 * refers to.
 */
function findStar(ctx: QueryCtx, userId: Id<"users">, kind: Kind, targetId: string): Promise<Doc<"favorites"> | null> {
  return ctx.db
    .query("favorites")
    .withIndex("by_user_kind_target", (q) => q.eq("userId", userId).eq("kind", kind).eq("targetId", targetId))
    .first();
}

export const isFavorite = async (ctx: QueryCtx, userId: Id<"users">, kind: Kind, targetId: string) =>
  (await findStar(ctx, userId, kind, targetId)) !== null;

/** Everything of this kind that the person has starred, for lists. */
export async function favoritesOf(ctx: QueryCtx, userId: Id<"users">, kind: Kind): Promise<Set<string>> {
  // Leaving out the index's last field, `targetId`, matches every target of this kind.
  const stars = await ctx.db
    .query("favorites")
    .withIndex("by_user_kind_target", (q) => q.eq("userId", userId).eq("kind", kind))
    .collect();
  return new Set(stars.map((star) => star.targetId));
}

/**
 * Stars what isn't starred and unstars what is, for the signed-in person only. Lookup and write
 * share one transaction, so two quick calls cannot both insert a row: the second sees the first's
 * star and removes it.
 */
export async function toggleFavorite(ctx: MutationCtx, kind: Kind, targetId: string): Promise<void> {
  const user = await requireUser(ctx);
  const star = await findStar(ctx, user._id, kind, targetId);
  if (star) await ctx.db.delete(star._id);
  else await ctx.db.insert("favorites", { userId: user._id, kind, targetId });
}
