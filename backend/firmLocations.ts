/** A firm's offices and their addresses: its admins add, change and remove them. */
import { v } from "convex/values";
import { formatPhone } from "../shared/text/phone-number";
import { query } from "./_generated/server";
import { findOrg, requireOrg, requireRecord } from "./access";
import { invalid } from "./lib/errors";
import { changeOffices } from "./lib/firm/firmChangesLog";
import { listOffices, makePrimary, removeOffice } from "./lib/firm/offices";
import { mutation } from "./lib/mutation";
import { changes, trimmed } from "./lib/patch";
import { maybeText } from "./schema/fields";
import { officeContact } from "./schema/people";

const NAMELESS = "The office needs a name.";

export const list = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    // Someone for whom no firm is found gets an empty list, not an error.
    return firm ? listOffices(ctx, firm._id) : [];
  },
});

export const create = mutation({
  args: {
    organizationId: v.id("organizations"),
    label: v.string(),
    line1: v.string(),
    line2: v.string(),
    city: v.string(),
    state: v.string(),
    postalCode: v.string(),
    phone: v.string(),
  },
  handler: async (ctx, { organizationId, label, ...fields }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    if (!label.trim()) invalid(NAMELESS);
    const offices = await listOffices(ctx, organizationId);
    // The firm's first office becomes the primary one. The position goes one past the highest in
    // use, so gaps left by removed offices aren't filled: offices at 0 and 2 put the new one at 3,
    // and without offices it is 0.
    const office = {
      organizationId,
      label: label.trim(),
      ...changes(trimmed({ ...fields, phone: formatPhone(fields.phone) })),
      isPrimary: offices.length === 0,
      position: Math.max(0, ...offices.map(({ position }) => position + 1)),
    };
    await changeOffices(ctx, organizationId, () => ctx.db.insert("firmLocations", office));
  },
});

/**
 * Changes only the fields that are sent. The flag isPrimary can only be true: an office loses the
 * rank when another takes it, never by being told to give it up.
 */
export const update = mutation({
  args: {
    locationId: v.id("firmLocations"),
    label: maybeText,
    ...officeContact,
    isPrimary: v.optional(v.literal(true)),
  },
  handler: async (ctx, { locationId, isPrimary, ...fields }) => {
    const office = await requireRecord(ctx, "orgAdmin", locationId);
    const { phone } = fields;
    // A phone number is formatted only if one was sent. A label that is left out passes the check
    // below, which refuses just an empty one.
    const given = trimmed({ ...fields, ...(phone !== undefined && { phone: formatPhone(phone) }) });
    if (given.label === "") invalid(NAMELESS);
    await changeOffices(ctx, office.organizationId, async () => {
      await ctx.db.patch(locationId, changes(given));
      if (isPrimary) await makePrimary(ctx, office);
    });
  },
});

export const remove = mutation({
  args: { locationId: v.id("firmLocations") },
  handler: async (ctx, { locationId }) => {
    // An office that is already gone ends the call quietly, so removing it twice does no harm.
    if (!(await ctx.db.get(locationId))) return;
    const office = await requireRecord(ctx, "orgAdmin", locationId);
    await changeOffices(ctx, office.organizationId, () => removeOffice(ctx, office));
  },
});
