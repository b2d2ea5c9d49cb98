/** The members of a firm: their roles and offices, and who may change a role or remove somebody. */
import { v } from "convex/values";
import { isStaff } from "../shared/matters/roles";
import { addressText } from "../shared/text/address-text";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, type QueryCtx, query } from "./_generated/server";
import { currentUser, findOrg, findSeat, forbid, isFirmAdmin, requireOrg, requireUser } from "./access";
import { sitesOfParty, websiteBrief } from "./lib/companySites/siteBriefs";
import { notFound, refuse } from "./lib/errors";
import { closeWaysIn, leaveTeams } from "./lib/firm/leaveFirm";
import { listOffices } from "./lib/firm/offices";
import { placesAsGuest } from "./lib/guests/mattersAsGuest";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { withNotes } from "./lib/parties/longNotes";
import { findMembership, nameBesideEmail, nameOfUser, personName } from "./lib/people";
import { audit } from "./lib/writeAudit";
import { firmRole, maybeNumber, oneOf } from "./schema/fields";

/**
 * Reads and changes the rows that give people a seat in a firm. The queries answer callers without
 * access with null, an empty list or blank settings, while the mutations demand admin rights
 * first. Removing somebody suspends their row instead of deleting it, and myEndedSeat later reads
 * that status to tell them what happened. The removal also hands over to leaveTeams and
 * closeWaysIn, and the two internal mutations at the end are entry points for carrying that work
 * on.
 */
export const list = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    if (!firm) return [];
    const isAdmin = await isFirmAdmin(ctx, firm._id);
    const seats = await ctx.db
      .query("organizationMembers")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .collect();
    const members = await Promise.all(seats.map((seat) => toFirmMember(ctx, seat, isAdmin)));
    return members.sort((a, b) => a.name.localeCompare(b.name) || a.email.localeCompare(b.email));
  },
});

/**
 * A seat whose user is gone is still listed, with a blank name and email. The staff mark is left
 * out, not false, for everybody else, and the spending cap is left out unless the caller is an
 * admin, so nobody takes a hidden cap for an unset one.
 */
async function toFirmMember(ctx: QueryCtx, seat: Doc<"organizationMembers">, withLimit: boolean) {
  const user = await ctx.db.get(seat.userId);
  return {
    _id: seat._id,
    userId: seat.userId,
    name: user ? nameBesideEmail(user) : "",
    email: user?.email ?? "",
    role: seat.role,
    status: seat.status,
    seatType: seat.seatType,
    officeId: seat.officeId,
    picture: user?.picture,
    pictureKey: user?.pictureKey,
    ...(user && isStaff(user) && { isTolvoStaff: true as const }),
    ...(withLimit && { aiOverageCapCents: seat.aiOverageCapCents }),
  };
}

/** Null for guests, strangers and support staff. */
export const myRole = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    // The id arrives as plain text. Text that is no id of this table becomes null here, and the
    // lookups below are then skipped instead of throwing.
    const id = ctx.db.normalizeId("organizations", organizationId);
    const user = id && (await currentUser(ctx));
    const seat = user && (await findSeat(ctx, user, id));
    // findSeat also finds seats held through support, so having a seat is not enough to be given a
    // role.
    return seat && !seat.support ? seat.role : null;
  },
});

export const mySeat = query({
  /** With a matter, also what the caller does on it. */
  args: { organizationId: v.string(), matterId: v.optional(v.string()) },
  handler: async (ctx, { organizationId, matterId }) => {
    const id = ctx.db.normalizeId("organizations", organizationId);
    const user = id && (await currentUser(ctx));
    const organization = user && (await ctx.db.get(id));
    if (!organization) return null;
    const seat = await findSeat(ctx, user, id);
    // Places as a guest are looked up only for somebody without a seat.
    const shared = seat ? [] : await placesAsGuest(ctx, user._id, id);
    // An empty list passes this test too, so a stranger gets null just like a guest whose matters
    // are all deleted. A guest with one deleted and one open matter still gets an answer.
    if (!seat && shared.every(({ matter }) => matter.status === "deleted")) return null;

    // The seat type is read from the stored row, which may be missing even where findSeat gives a
    // seat.
    const row = await findMembership(ctx, id, user._id);
    // Guests are not told which company the firm belongs to; they get little more than the
    // edition.
    const company = seat && organization.companyPartyId ? await ctx.db.get(organization.companyPartyId) : null;
    return {
      seatType: seat ? row?.seatType : undefined,
      ...(seat && matterId && { teamRole: await teamRoleOf(ctx, user._id, matterId) }),
      edition: organization.edition,
      ...(company && { companyPartyId: company._id, companyName: company.name }),
    };
  },
});

/**
 * Text that is no matter id and a matter on which the person has no place give the same answer,
 * undefined.
 */
async function teamRoleOf(ctx: QueryCtx, userId: Id<"users">, matter: string) {
  const matterId = ctx.db.normalizeId("projects", matter);
  if (!matterId) return undefined;
  const place = ctx.db
    .query("matterTeam")
    .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", userId));
  return (await place.first())?.role;
}

/** The firm that the caller has just worked in, when it has ended their access; and who can say why. */
export const myEndedSeat = query({
  args: { organizationId: v.id("organizations") },
  handler: async (ctx, { organizationId }) => {
    const user = await currentUser(ctx);
    const firm = user && (await ctx.db.get(organizationId));
    // Support staff get no such notice, even when their row is suspended.
    if (!firm || isStaff(user)) return null;
    // All seats are read once, since both the caller's own and an owner's are looked for among
    // them.
    const seats = await ctx.db
      .query("organizationMembers")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .collect();
    // Somebody who never had a seat has no status here and gets null, so an outsider does not
    // learn the firm's name or its owner's.
    if (seats.find((seat) => seat.userId === user._id)?.status !== "suspended") return null;
    // A suspended owner is passed over. When no active one is left, the firm's name is returned
    // without a person.
    const owner = seats.find((seat) => seat.role === "owner" && seat.status === "active");
    const person = owner && (await ctx.db.get(owner.userId));
    return { firmName: firm.name, ownerName: person ? personName(person) : undefined };
  },
});

export const companySettings = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const organization = await findOrg(ctx, "member", organizationId);
    // A caller without access gets the same shape, with canEdit false and the rest null, so there
    // is no separate case to handle.
    return {
      canEdit: organization !== null && (await isFirmAdmin(ctx, organization._id)),
      primaryState: organization?.primaryState ?? null,
      timeZone: organization?.timeZone ?? null,
    };
  },
});

/** What the assistant is told about the firm, or about the company whose legal department this is. */
export const orgProfile = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const organization = await findOrg(ctx, "member", organizationId);
    if (!organization) return null;
    const shared = { state: organization.primaryState, practiceAreas: organization.practiceAreas ?? [] };
    const record = organization.companyPartyId && (await ctx.db.get(organization.companyPartyId));
    // Both are needed. An in-house department whose company record is missing falls through to the
    // answer for a firm below.
    if (organization.edition === "in_house" && record) {
      const company = await withNotes(ctx, record);
      return {
        ...shared,
        kind: "company" as const,
        name: company.name,
        industry: company.employer,
        aliases: company.aliases ?? [],
        websites: company.websites?.map((site) => site.url) ?? [],
        addresses: (company.addresses ?? []).map(({ kind, value, preferred, notes }) => ({
          value,
          label: kind,
          main: preferred ?? false,
          notes,
        })),
        phones: (company.phones ?? []).map(({ kind, number, extension }) => ({ label: kind, number, extension })),
        email: company.email,
        background: company.notes,
        brief: websiteBrief(await sitesOfParty(ctx, company._id)),
      };
    }
    // A firm's addresses and phones come from its offices. One without an address is dropped from
    // the first list, and one without a phone from the second, so the two can differ in length.
    const offices = await listOffices(ctx, organization._id);
    return {
      ...shared,
      kind: "firm" as const,
      name: organization.name,
      aliases: [],
      websites: organization.website ? [organization.website] : [],
      addresses: offices
        .map((office) => ({ value: addressText(office), label: office.label, main: office.isPrimary }))
        .filter(({ value }) => value !== ""),
      phones: offices.flatMap(({ label, phone }) => (phone ? [{ label, number: phone }] : [])),
      email: organization.email,
    };
  },
});

/** Whoever is assigned to the primary office moves along when the firm does. */
export const setOffice = mutation({
  args: { organizationId: v.id("organizations"), userId: v.id("users"), locationId: v.id("firmLocations") },
  handler: async (ctx, { organizationId, userId, locationId }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const seat = await findMembership(ctx, organizationId, userId);
    if (!seat) return notFound((await sayIn(ctx, organizationId))("This person is no longer a member of the firm."));
    const office = await ctx.db.get(locationId);
    // Covers an office that has been deleted as well as one of another firm, since a missing
    // office has no matching organizationId.
    if (office?.organizationId !== organizationId) return notFound("This office is no longer there.");
    // The primary office is stored as no office at all: undefined removes the field. Any other
    // office is stored by its id.
    await ctx.db.patch(seat._id, { officeId: office.isPrimary ? undefined : locationId });
  },
});

export const changeRole = mutation({
  args: { organizationId: v.id("organizations"), memberId: v.id("organizationMembers"), newRole: firmRole },
  handler: async (ctx, { organizationId, memberId, newRole }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const user = await requireUser(ctx);
    const seat = await ctx.db.get(memberId);
    // The member id comes from the caller, and admin rights were checked for this firm alone, so a
    // seat of another firm is treated like a missing one.
    if (seat?.organizationId !== organizationId)
      return notFound((await sayIn(ctx, organizationId))("This person is no longer a member of the firm."));
    if (seat.userId === user._id) return refuse("FORBIDDEN", "Your own role is changed by another admin.");
    // Counts in both directions: making an admin an owner and making an owner a member both need
    // an owner, while turning a member into an admin does not.
    const touchesOwner = seat.role === "owner" || newRole === "owner";
    if (touchesOwner && !(await findOrg(ctx, "orgOwner", organizationId)))
      return forbid("orgOwner", await sayIn(ctx, organizationId));
    await ctx.db.patch(memberId, { role: newRole });
    const metadata = { name: await nameOfUser(ctx, seat.userId), role: newRole };
    // Setting the role that somebody already has goes through but leaves no entry in the log.
    if (newRole !== seat.role) await audit(ctx, { action: "member.role", organizationId, metadata });
  },
});

/** Ends a member's access at once; what they made stays. */
export const remove = mutation({
  args: { organizationId: v.id("organizations"), memberId: v.id("organizationMembers") },
  handler: async (ctx, { organizationId, memberId }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const user = await requireUser(ctx);
    const seat = await ctx.db.get(memberId);
    // Unlike changeRole, this returns quietly when the seat is gone, since there is nobody left to
    // remove.
    if (seat?.organizationId !== organizationId) return;
    if (seat.userId === user._id)
      return refuse("FORBIDDEN", (await sayIn(ctx, organizationId))("You can't remove yourself from the firm."));
    const member = await ctx.db.get(seat.userId);
    // Must be asked before the role, or a staff row marked as owner would run into the refusal
    // below and could not be removed.
    if (member && isStaff(member)) {
      // The product's support staff own nothing here, whatever their row says; only an owner sends them away.
      await requireOrg(ctx, "orgOwner", organizationId);
      await audit(ctx, { action: "support.access_ended", organizationId, metadata: { name: personName(member) } });
    } else if (seat.role === "owner")
      return refuse("FORBIDDEN", (await sayIn(ctx, organizationId))("An owner can't be removed from the firm."));
    else if (seat.status === "active") {
      // Only an active seat is logged. Removing a member who is already suspended adds no second
      // entry, but still goes through the steps below.
      const metadata = { name: await nameOfUser(ctx, seat.userId) };
      await audit(ctx, { action: "member.remove", organizationId, metadata });
    }
    // The row stays with its role, and a later call finds it again. Deleting it would leave
    // myEndedSeat with nothing to tell.
    await ctx.db.patch(memberId, { status: "suspended" });
    // The time is fixed at the moment of removal and passed along with whoever did it, as
    // leaveMore takes the same two values for work done later.
    await leaveTeams(ctx, { organizationId, userId: seat.userId, until: Date.now(), byUserId: user._id });
    // Settles the person's other ways into the firm as declined, so that an earlier request or
    // invitation does not let them back in.
    await closeWaysIn(ctx, { organizationId, userId: seat.userId, answer: "declined" });
  },
});

/**
 * Takes the same values as the call in remove, plus after, which that first call leaves out. It
 * asks for no caller, because the rights were checked before the work began.
 */
export const leaveMore = internalMutation({
  args: {
    organizationId: v.id("organizations"),
    userId: v.id("users"),
    until: v.number(),
    byUserId: v.id("users"),
    after: maybeNumber,
  },
  handler: (ctx, leaving) => leaveTeams(ctx, leaving),
});

/**
 * The counterpart for closeWaysIn. The answer travels along, so that what is closed later gets the
 * same one as what was closed first.
 */
export const closeMore = internalMutation({
  args: {
    organizationId: v.id("organizations"),
    userId: v.id("users"),
    answer: oneOf("approved", "declined"),
    after: maybeNumber,
  },
  handler: (ctx, closing) => closeWaysIn(ctx, closing),
});
