/** Whose sign-in tokens a deployment trusts. On one machine the local web site says so itself. */
import type { AuthConfig } from "convex/server";

declare const process: { env: { TOLVO_SIGN_IN_ISSUER: string; TOLVO_SIGN_IN_KEYS_URL: string } };

export default {
  providers: [
    {
      type: "customJwt",
      // It has to sign for this product alone: its tokens name no application that could be checked.
      issuer: process.env.TOLVO_SIGN_IN_ISSUER,
      jwks: process.env.TOLVO_SIGN_IN_KEYS_URL,
      algorithm: "RS256",
    },
  ],
} satisfies AuthConfig;
