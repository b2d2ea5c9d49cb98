/** What a turn takes when it begins: the account's place of work, the chat, and the matter. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { refuse } from "../errors";
import { findUserState, nameOfUser, patchUserState } from "../people";
import { isLive } from "./silentReplies";
import { closeReply, streamingReplies } from "./turns";

type Message = Doc<"chatMessages">;

/** How long a place keeps the account to itself after it last claimed or started work. */
const PLACE_HOLD_MS = 30 * 60_000;

/** A firm pays for persons: an account works in one place at a time. */
export async function takePlace(
  ctx: MutationCtx,
  user: Doc<"users">,
  place: { id: string; kind: "desktop" | "web"; label: string },
  id: Id<"chats">,
): Promise<void> {
  const state = await findUserState(ctx, user._id);
  const other = state?.workPlace;
  if (other && other.id !== place.id) {
    // A claim from here ends the other place's hold; work that still runs there finishes.
    if ((await isAtWork(ctx, state)) || (state.workPlaceAt ?? 0) > Date.now() - PLACE_HOLD_MS) {
      return refuse("IN_USE_ELSEWHERE", `This account is working on ${other.label}.`, { where: other.label });
    }
  }
  await patchUserState(ctx, user._id, { workPlace: place, workPlaceAt: Date.now(), workPlaceChatId: id });
}

/** Whether the turn still runs that the account started at its place of work. */
export async function isAtWork(ctx: QueryCtx, { userId, workPlaceChatId }: Doc<"userStates">): Promise<boolean> {
  const replies = workPlaceChatId ? await streamingReplies(ctx, workPlaceChatId) : [];
  return replies.some((message) => message.authorUserId === userId && isLive(message));
}

/** Ends what still streams in the chat, unless it is another person's live turn. */
export async function freeForTurn(ctx: MutationCtx, chat: Doc<"chats">, user: Doc<"users">): Promise<void> {
  const running = await streamingReplies(ctx, chat._id);
  await refuseWhileDriven(ctx, running, user);
  for (const message of running) {
    const isOwn = message.authorUserId === user._id;
    await closeReply(ctx, message, { stopReason: isOwn ? "interrupted" : "stream_died" });
  }
}

export async function refuseWhileDriven(ctx: QueryCtx, running: Message[], user: Doc<"users">): Promise<void> {
  const theirs = running.find((message) => message.authorUserId !== user._id && isLive(message));
  if (!theirs) return;
  const name = (await nameOfUser(ctx, theirs.authorUserId)) ?? "A teammate";
  refuse("CONFLICT", `${name} is getting an answer in this chat.`);
}

export async function lockMatter(ctx: MutationCtx, matterId: Id<"projects">, userId: Id<"users">): Promise<void> {
  const lock = await ctx.db
    .query("matterAgentLocks")
    .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", userId))
    .first();
  if (lock) await ctx.db.patch(lock._id, { at: Date.now() });
  else await ctx.db.insert("matterAgentLocks", { matterId, userId, at: Date.now() });
}
