/** Takes over name and e-mail address from the sign-in at each start. */
import { internal } from "./_generated/api";
import { action } from "./_generated/server";
import { refuse } from "./lib/errors";

export const syncFromWorkos = action({
  args: {},
  handler: async (ctx) => {
    const identity = await ctx.auth.getUserIdentity();
    if (!identity) return refuse("UNAUTHENTICATED", "Please sign in again.");
    // The window puts its own full stop behind the sentence of a refusal.
    if (!identity.email) return refuse("FORBIDDEN", "This sign-in has no e-mail address");
    await ctx.runMutation(internal.users.sync, {
      subject: identity.subject,
      email: identity.email,
      isEmailVerified: identity.emailVerified === true,
      name: identity.name,
      firstName: identity.givenName,
      lastName: identity.familyName,
      picture: identity.pictureUrl,
    });
    return null;
  },
});
