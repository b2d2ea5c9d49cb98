/** A matter's chats as lists show them. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { currentUser, findOrg, findRecord, isGuest } from "../../access";
import { invalid } from "../errors";
import { isFavorite } from "../favorites";
import { nameOfActor } from "../namesakes";

const MOST_LISTED = 1000;
/** In every list of a matter's chats the newest stand: a guest's leave room for the firm's. */
const MOST_BY_GUEST = 300;

export async function chatsOfMatter(ctx: QueryCtx, id: string): Promise<Doc<"chats">[]> {
  const matter = await findRecord(ctx, "read", "projects", id);
  if (!matter) return [];
  return ctx.db
    .query("chats")
    .withIndex("by_matter", (q) => q.eq("matterId", matter._id))
    .order("desc")
    .take(MOST_LISTED);
}

export async function refuseMoreByGuest(ctx: QueryCtx, matter: Doc<"projects">, userId: Id<"users">): Promise<void> {
  if (!(await isGuest(ctx, matter))) return;
  const theirs = (await chatsOfMatter(ctx, matter._id)).filter(({ ownerId }) => ownerId === userId);
  if (theirs.length >= MOST_BY_GUEST) invalid("Guests can't begin more chats here. Go on in one of yours.");
}

/** Who began a chat and the firm's admins; the others may only add to it. */
export const isOwnChat = async (
  ctx: QueryCtx,
  { ownerId, organizationId }: Doc<"chats">,
  user: Doc<"users">,
): Promise<boolean> => ownerId === user._id || (await findOrg(ctx, "orgAdmin", organizationId)) !== null;

/** The firm may have asked in a guest's chat, too. */
export const mayDeleteChat = async (ctx: QueryCtx, chat: Doc<"chats">, user: Doc<"users">): Promise<boolean> =>
  (await isOwnChat(ctx, chat, user)) && (await findRecord(ctx, "erase", "chats", chat._id)) !== null;

export async function toChatRows(ctx: QueryCtx, chats: Doc<"chats">[]) {
  const user = await currentUser(ctx);
  const isShared = chats[0]?.matterId ? await isSharedMatter(ctx, chats[0].matterId) : false;
  // Few people begin many chats.
  const names = new Map<Id<"users">, Promise<string>>();
  const nameOf = (actorUserId: Id<"users">, organizationId: Id<"organizations">) => {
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
