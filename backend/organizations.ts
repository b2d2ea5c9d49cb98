/** The firms a person can work in, how one is founded, and its name, address, time zone and billing day. */
import { v } from "convex/values";
import { isAnchorDay, LAST_ANCHOR_DAY } from "../shared/billing-period";
import { SAY } from "../shared/edition-words";
import { stateCodeFor } from "../shared/legal/courts/forums";
import { isStaff } from "../shared/matters/roles";
import type { Doc } from "./_generated/dataModel";
import { query } from "./_generated/server";
import { activeGrants, currentUser, findOrg, isOfFirm, requireOrg, requireUser } from "./access";
import { insertParty } from "./lib/conflicts/filedNames";
import { invalid } from "./lib/errors";
import { changeOffices, logFirmChange } from "./lib/firm/firmChangesLog";
import { zoneOfState } from "./lib/firm/firmDays";
import { findPrimaryOffice, listOffices } from "./lib/firm/offices";
import { freeSlug } from "./lib/firm/slugs";
import { mutation } from "./lib/mutation";
import { changes, trimmed } from "./lib/patch";
import { maybeText, oneOf, postalAddress, texts } from "./schema/fields";

/** Firms in the order of joining, then the person's own organisation, then firms open through support access. */
export const listForUser = query({
  args: {},
  // The list is built in two passes, seats first and support grants second, and sorted only at the
  // end. A caller without a user gets an empty list, not an error.
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    if (!user) return [];
    const seats = await ctx.db
      .query("organizationMembers")
      .withIndex("by_user", (q) => q.eq("userId", user._id))
      .collect();
    // Holds one row for each firm found. The second pass looks into it, so the seats must be read
    // before the grants.
    const rows: UserOrganization[] = [];
    for (const seat of seats.filter(({ status }) => status === "active")) {
      const organization = await ctx.db.get(seat.organizationId);
      if (!organization) continue;
      // A staff member's seat in a firm is shown as support access, whatever role the seat
      // carries. Only a personal organisation keeps the role of the seat for them.
      const isSupport = isStaff(user) && !organization.isPersonal;
      rows.push(toUserOrganization(organization, isSupport ? "support" : seat.role));
    }
    // Grants are read for staff alone. A firm that already has a row, from a seat or an earlier
    // grant, is passed over, so nobody sees it twice.
    for (const grant of isStaff(user) ? await activeGrants(ctx, user._id) : []) {
      const organization = await ctx.db.get(grant.organizationId);
      if (organization && !rows.some((row) => row._id === organization._id)) {
        const isWhole = await isOfFirm(ctx, organization._id);
        // Spreading false adds nothing: the mark is left out for a firm that is open as a whole,
        // not set to false.
        rows.push({ ...toUserOrganization(organization, "support"), ...(!isWhole && { onlySomeMatters: true }) });
      }
    }
    // Support is asked first, so it outranks the personal mark. The sort is stable and keeps the
    // order of reading within a rank: personal, firm A, support S, firm B rank 1, 0, 2, 0 and come
    // out as A, B, personal, S.
    const place = (row: (typeof rows)[number]) => (row.supportAccess ? 2 : row.isPersonal ? 1 : 0);
    return rows.sort((a, b) => place(a) - place(b));
  },
});

type UserOrganization = ReturnType<typeof toUserOrganization> & {
  /** Single matters are open to the caller, and nothing else of the firm. */
  onlySomeMatters?: boolean;
};

/**
 * Picks the fields by name, so a new field of the table stays out of the answer until it is added
 * here. "support" is no stored role: it becomes "member" together with supportAccess.
 */
function toUserOrganization(organization: Doc<"organizations">, seat: Doc<"organizationMembers">["role"] | "support") {
  const { _id, name, edition, isPersonal, slug, website, primaryState, defaultJurisdiction, timeZone } = organization;
  const { practiceAreas, billingAnchorDay } = organization;
  return {
    _id,
    name,
    edition,
    isPersonal,
    slug,
    website,
    primaryState,
    // Most of a firm's matters are heard at home.
    defaultJurisdiction: defaultJurisdiction ?? stateCodeFor(primaryState),
    timeZone,
    practiceAreas,
    billingAnchorDay,
    role: seat === "support" ? ("member" as const) : seat,
    ...(seat === "support" && { supportAccess: true as const }),
  };
}

/** Founds a firm, or a company's legal department, with the caller as its owner. The web site asks for it. */
export const found = mutation({
  args: { name: v.string(), edition: oneOf("firm", "in_house"), primaryState: maybeText },
  // Convex runs a mutation as one transaction: if a later step throws, no firm is left without its
  // owner, its counter or its company record.
  handler: async (ctx, { edition, ...args }) => {
    const user = await requireUser(ctx);
    const { name, primaryState } = trimmed(args);
    if (!name) return invalid(SAY[edition]("The firm needs a name."));
    // Without a state neither the state nor a time zone is stored; with one, the zone is derived
    // from it.
    const organizationId = await ctx.db.insert("organizations", {
      name,
      edition,
      isPersonal: false,
      slug: await freeSlug(ctx, name),
      ...(primaryState && { primaryState, timeZone: zoneOfState(primaryState) }),
    });
    await ctx.db.insert("organizationMembers", { organizationId, userId: user._id, role: "owner", status: "active" });
    await ctx.db.insert("openMatterCounts", { organizationId, count: 0, drafts: 0 });
    // A legal department's company is itself a party. The party needs the firm's id and the firm
    // the party's, hence the insert first and the patch after it. The archive, merge, remove and
    // purge mutations of the directory compare against companyPartyId to protect this record.
    if (edition === "in_house") {
      const companyPartyId = await insertParty(ctx, { organizationId, name, entityType: "corporation" });
      await ctx.db.patch(organizationId, { companyPartyId });
    }
    // The new firm becomes the active one. Somebody who founds a second firm keeps the time at
    // which onboarding was first completed.
    await ctx.db.patch(user._id, {
      activeOrganizationId: organizationId,
      onboardingCompletedAt: user.onboardingCompletedAt ?? Date.now(),
    });
  },
});

export const update = mutation({
  args: {
    id: v.id("organizations"),
    name: maybeText,
    website: maybeText,
    primaryState: maybeText,
    timeZone: maybeText,
    practiceAreas: v.optional(texts),
  },
  handler: async (ctx, { id, ...fields }) => {
    const firm = await requireOrg(ctx, "orgAdmin", id);
    const given = trimmed(fields);
    // A name left out stays as it is; only one sent empty or blank is refused.
    if (given.name === "") invalid(SAY[firm.edition]("The firm needs a name."));
    if (given.timeZone && !isTimeZone(given.timeZone)) invalid("That time zone is not known.");
    await ctx.db.patch(id, changes(given));
    // The firm was read before the patch and so still holds the former name, which is what the log
    // gets. Sending the same name again logs nothing.
    if (given.name !== undefined && given.name !== firm.name) await logFirmChange(ctx, id, "name", firm.name);
  },
});

export const setBillingAnchorDay = mutation({
  args: { organizationId: v.id("organizations"), anchorDay: v.number() },
  // Asks for the owner's right, where the firm's other particulars need only orgAdmin.
  handler: async (ctx, { organizationId, anchorDay }) => {
    await requireOrg(ctx, "orgOwner", organizationId);
    if (!isAnchorDay(anchorDay)) invalid(`The billing month can begin on the 1st to the ${LAST_ANCHOR_DAY}th.`);
    await ctx.db.patch(organizationId, { billingAnchorDay: anchorDay });
  },
});

export const firmAddress = query({
  args: { organizationId: v.string() },
  // Null stands both for a firm the caller can't find and for one without a primary office. Lines
  // missing from an office come back as empty texts.
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const office = firm && (await findPrimaryOffice(ctx, firm._id));
    if (!office) return null;
    const { line1 = "", line2 = "", city = "", state = "", postalCode = "" } = office;
    return { line1, line2, city, state, postalCode };
  },
});

export const setFirmAddress = mutation({
  args: { organizationId: v.id("organizations"), ...postalAddress.fields },
  handler: async (ctx, { organizationId, line2 = "", ...address }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    // A second line left out goes along as an empty text and so counts as given, unlike a missing
    // field.
    const change = changes(trimmed({ ...address, line2 }));
    const offices = await listOffices(ctx, organizationId);
    const primary = offices.find((office) => office.isPrimary);
    // One past the highest position in use: offices at 0 and 2 give 3. The leading 0 covers a firm
    // without offices, for which Math.max would otherwise give -Infinity.
    const position = Math.max(0, ...offices.map((office) => office.position + 1));
    const first = { organizationId, label: "Main office", isPrimary: true, position, ...change };
    await changeOffices(ctx, organizationId, async () => {
      // An existing primary office gets the address alone and keeps its label and position.
      // Without one, a new primary office is added, even if the firm has others.
      if (primary) await ctx.db.patch(primary._id, change);
      else await ctx.db.insert("firmLocations", first);
    });
  },
});

/**
 * The constructor throws a RangeError for a zone it doesn't know, so building a formatter is the
 * whole test and the formatter itself is dropped.
 */
function isTimeZone(name: string): boolean {
  try {
    new Intl.DateTimeFormat("en-US", { timeZone: name });
    return true;
  } catch (error) {
    // An error of another kind says nothing about the name and is passed on.
    if (error instanceof RangeError) return false;
    throw error;
  }
}
