import type { Doc } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";
import { refuse } from "../errors";
import { findUserState, patchUserState } from "../people";

/**
 * Invitations go by the address: whoever only claims to have it must not take up somebody else's. Nor do they write to
 * people outside: anybody can call their firm like another, and the sender's address is all that tells them apart.
 */
export function requireVerifiedEmail(user: Doc<"users">): void {
  if (user.isEmailVerified) return;
  refuse(
    "FORBIDDEN",
    `Confirm first that ${user.email} is yours, by the letter from your sign-up. Then sign in again.`,
  );
}

const HOUR_MS = 60 * 60_000;
/** On its first day a large firm invites everybody who works there, one after the other. */
const MOST_LETTERS_AN_HOUR = 400;

/** To be called before somebody has a letter sent to others, of which an hour allows only so many. */
export async function countLetter(ctx: MutationCtx, user: Doc<"users">): Promise<void> {
  requireVerifiedEmail(user);
  const now = Date.now();
  const known = (await findUserState(ctx, user._id))?.letters;
  const letters = known && known.since > now - HOUR_MS ? known : { since: now, count: 0 };
  if (letters.count >= MOST_LETTERS_AN_HOUR) {
    refuse(
      "TOO_SOON",
      `You have sent ${MOST_LETTERS_AN_HOUR} invitations and requests for files within an hour. Send the others later.`,
    );
  }
  await patchUserState(ctx, user._id, { letters: { ...letters, count: letters.count + 1 } });
}
