/** Who is signed in, and who must hear when that ends: an assistant's session never outlives its owner's sign-in. */
import type { AuthState } from "../../bridge/records";
import type { ReportError } from "../../shared/reports";
import { type StoredTokens, tokenOrgId } from "./sign-in-rules";

export type SessionOwner = { userId: string; orgId?: string };

/** May a chat's session go on for the person who is signed in now? */
export function canReuseSession(owner: SessionOwner | undefined, current: SessionOwner | undefined): boolean {
  return (
    owner !== undefined && current !== undefined && owner.userId === current.userId && owner.orgId === current.orgId
  );
}

export function createIdentityWatch(
  store: { currentState: () => AuthState; currentTokens: () => StoredTokens | undefined },
  reportError: ReportError,
) {
  let lastUserId: string | undefined;
  const listeners: ((reason: string) => void)[] = [];

  const fireSignedInUserGone = (reason: string) => {
    for (const listener of listeners) {
      try {
        listener(reason);
      } catch (error) {
        reportError("auth-clear-agent-sessions", error);
      }
    }
  };

  return {
    onSignedInUserGone: (listener: (reason: string) => void) => {
      listeners.push(listener);
    },
    fireSignedInUserGone,

    noteSignedInIdentity: () => {
      const before = lastUserId;
      lastUserId = store.currentTokens()?.user.id;
      if (before && before !== lastUserId) fireSignedInUserGone(lastUserId ? "user-changed" : store.currentState());
    },

    currentSessionOwner: (): SessionOwner | undefined => {
      const tokens = store.currentTokens();
      return tokens && { userId: tokens.user.id, orgId: tokenOrgId(tokens.accessToken) };
    },
  };
}
