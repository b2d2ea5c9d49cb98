/** After how long a slow start says what is missing: the network, the sign-in or the account. */

export type ConnectingKind = "offline" | "sign-in" | "account";

/** Which part a long connection is missing; nothing while the wait is still an ordinary one. */
export function connectingKind(facts: {
  online: boolean;
  isAuthenticated: boolean;
  isLongOffline: boolean;
  isStuck: boolean;
}): ConnectingKind | undefined {
  if (!facts.online) return facts.isLongOffline ? "offline" : undefined;
  if (!facts.isStuck) return undefined;
  return facts.isAuthenticated ? "account" : "sign-in";
}

export const OFFLINE_AFTER_MS = 7_000;
export const STUCK_AFTER_MS = 15_000;
