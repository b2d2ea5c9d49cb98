/** Turns the bearer token of a call into the caller's identity, or refuses with the texts that clients look for. */
import type { Identity } from "./runner";

export type VerifyToken = (token: string) => Promise<Identity | "expired" | "invalid">;

export class RefusedToken extends Error {
  constructor(readonly code: "InvalidAuthHeader" | "TokenExpired") {
    super(code === "TokenExpired" ? "Token expired" : "InvalidAuthHeader: the access token is not valid");
  }
}

export async function identify(verifyToken: VerifyToken, token: string): Promise<Identity> {
  const identity = await verifyToken(token);
  if (identity === "expired") throw new RefusedToken("TokenExpired");
  if (identity === "invalid") throw new RefusedToken("InvalidAuthHeader");
  return identity;
}

/** A connection outlives its token. */
export function hasExpired(identity: Identity | null, now: number): boolean {
  return typeof identity?.exp === "number" && identity.exp * 1000 <= now;
}
