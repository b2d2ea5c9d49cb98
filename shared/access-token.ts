/** Reads an access token without testing its signature, which is the backend's to do. */

/** The claims of a token, or nothing when it is no JSON Web Token. */
export function tokenClaims(token: string | undefined): Record<string, unknown> | undefined {
  try {
    const segment = token?.split(".")[1] ?? "";
    const bytes = Uint8Array.from(atob(segment.replace(/-/g, "+").replace(/_/g, "/")), (c) => c.charCodeAt(0));
    const claims: unknown = JSON.parse(new TextDecoder().decode(bytes));
    return typeof claims === "object" && claims !== null ? (claims as Record<string, unknown>) : undefined;
  } catch {
    return undefined;
  }
}

/** When the token runs out, in milliseconds, if it says so. */
export function tokenExpiry(token: string | undefined): number | undefined {
  const seconds = tokenClaims(token)?.exp;
  return typeof seconds === "number" && seconds !== 0 ? seconds * 1000 : undefined;
}
