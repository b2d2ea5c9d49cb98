import type { Doc } from "../_generated/dataModel";
import { refuse } from "./errors";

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
