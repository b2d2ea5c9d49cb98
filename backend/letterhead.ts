/** Whether the firm's letters go out on its letterhead; its admins turn it on and off. */
import { v } from "convex/values";
import { query } from "./_generated/server";
import { findOrg, requireOrg } from "./access";
import { notFound } from "./lib/errors";
import { logFirmChange } from "./lib/firm/firmChangesLog";
import { findLetterhead } from "./lib/firm/letterheads";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";

export const getForFirm = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    // Somebody who isn't a member and a firm without a letterhead both lead to null.
    const letterhead = firm && (await findLetterhead(ctx, firm._id));
    if (!letterhead) return null;
    // Keeps the storage keys and the failure mark from the caller. Everything else in the row is
    // shown, so a new field that members shouldn't see has to be named here too.
    const { storageKey, previewKey, previewFailed, ...shown } = letterhead;
    return shown;
  },
});

export const setEnabled = mutation({
  args: { organizationId: v.id("organizations"), enabled: v.boolean() },
  handler: async (ctx, { organizationId, enabled }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const letterhead = await findLetterhead(ctx, organizationId);
    if (!letterhead) return notFound((await sayIn(ctx, organizationId))("The firm has no letterhead."));
    await ctx.db.patch(letterhead._id, { enabled });
    // `letterhead` still holds the value from before the patch, so this compares old with new.
    // Setting what is already set leaves no entry in the log.
    if (enabled !== letterhead.enabled) await logFirmChange(ctx, organizationId, "letterhead");
  },
});
