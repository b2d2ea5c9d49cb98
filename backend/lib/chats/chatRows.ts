/** A matter's chats as lists show them. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { currentUser, findRecord, isFirmAdmin } from "../../access";
import { isFavorite } from "../favorites";
import { nameOfActor } from "../namesakes";

/**
 * Gives an empty list, not an error, when the matter can't be found for reading. The order is by
 * creation, not by last update, so beyond 1000 chats the ones begun first drop out.
 */
export async function chatsOfMatter(ctx: QueryCtx, id: string): Promise<Doc<"chats">[]> {
  const matter = await findRecord(ctx, "read", "projects", id);
  if (!matter) return [];
  return ctx.db
    .query("chats")
    .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
    .order("desc")
    .take(1000);
}

/** Who began a chat and the firm's admins; the others may only add to it. */
export const isOwnChat = async (
  ctx: QueryCtx,
  { ownerId, organizationId }: Doc<"chats">,
  user: Doc<"users">,
): Promise<boolean> => ownerId === user._id || (await isFirmAdmin(ctx, organizationId));

/** The firm may have asked in a guest's chat, too. */
export const mayDeleteChat = async (ctx: QueryCtx, chat: Doc<"chats">, user: Doc<"users">): Promise<boolean> =>
  (await isOwnChat(ctx, chat, user)) && (await findRecord(ctx, "erase", "chats", chat._id)) !== null;

export async function toChatRows(ctx: QueryCtx, chats: Doc<"chats">[]) {
  const user = await currentUser(ctx);
  // Looked up once, from the first chat, and given to every row: the chats passed in should belong
  // to one matter.
  const isShared = chats[0]?.matterId ? await isSharedMatter(ctx, chats[0].matterId) : false;
  // Few people begin many chats.
  const names = new Map<Id<"users">, Promise<string>>();
  const nameOf = (actorUserId: Id<"users">, organizationId: Id<"organizations">) => {
    // Keeps the promise, not the finished name, so rows built in parallel share one lookup. The
    // key is the person alone, so the organization of the first chat that asks decides the name
    // for all their rows.
    const name = names.get(actorUserId) ?? nameOfActor(ctx, { actorUserId, organizationId });
    names.set(actorUserId, name);
    return name;
  };
  return Promise.all(
    chats.map(async ({ _id, title, matterId, organizationId, personalKind, ownerId, updatedAt, archivedAt }) => ({
      _id,
      title,
      matterId,
      organizationId,
      personalKind,
      updatedAt,
      archivedAt,
      favorite: user ? await isFavorite(ctx, user._id, "chat", _id) : false,
      createdByName: await nameOf(ownerId, organizationId),
      sharedMatter: isShared,
    })),
  );
}

async function isSharedMatter(ctx: QueryCtx, matterId: Id<"projects">): Promise<boolean> {
  const byMatter = { team: "matterTeam", guests: "projectMembers" } as const;
  // Two rows from each table are enough to tell: one team member and one guest make 2, which is
  // shared, while a single team member makes 1, which isn't.
  const team = await ctx.db
    .query(byMatter.team)
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .take(2);
  const guests = await ctx.db
    .query(byMatter.guests)
    .withIndex("by_matter", (q) => q.eq("matterId", matterId))
    .take(2);
  return team.length + guests.length > 1;
}
