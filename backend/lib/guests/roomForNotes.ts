import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

/** In characters, of all that guests note on one matter: the assistant reads the firm's notes beside theirs. */
export const MAX_LENGTH_BY_GUESTS = 30_000;

/** A shorter note counts as this long: very many short ones would push out the firm's, too. */
const LEAST_LENGTH = 300;

export const lengthByGuest = (note: string): number => Math.max(note.length, LEAST_LENGTH);

/** Whether a guest's note still fits beside those that guests have on the matter, or in the place of one of them. */
export async function hasRoomForGuests(
  ctx: QueryCtx,
  matterId: Id<"projects">,
  text: string,
  replaced?: Doc<"memories">,
): Promise<boolean> {
  const notes = ctx.db
    .query("memories")
    .withIndex("by_owner", (q) => q.eq("scope", "matter").eq("ownerId", matterId).eq("state", "active"))
    .filter((q) => q.eq(q.field("byGuest"), true));
  let length = lengthByGuest(text) - (replaced ? lengthByGuest(replaced.content) : 0);
  for await (const { content } of notes) {
    length += lengthByGuest(content);
    if (length > MAX_LENGTH_BY_GUESTS) return false;
  }
  return true;
}
