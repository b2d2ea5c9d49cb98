/**
 * When an account may ask from another computer: once the first has rested for 30 minutes, or the person takes over.
 */
import type { Doc, Id } from "../../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../../_generated/server";
import { refuse } from "../errors";
import { findUserState, patchUserState } from "../people";
import { streamingReplies } from "./replies";
import { isLive } from "./signsOfLife";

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
