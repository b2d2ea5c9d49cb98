/** Turns the bearer token of a call into the caller's identity, or refuses with the texts that clients look for. */
import { decodeJwt } from "jose";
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

/** When an accepted token runs out: a live connection outlasts it. */
export function expiryOf(token: string): number {
  try {
    const { exp } = decodeJwt(token);
    return exp === undefined ? Infinity : exp * 1000;
  } catch {
    return Infinity;
  }
}
