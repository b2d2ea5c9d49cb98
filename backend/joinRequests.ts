/** Requests to join a firm: anybody may ask by its handle, and its admins let them in or decline. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import { currentUser, findOrg, requireOrg, requireUser } from "./access";
import { notFound, refuse } from "./lib/errors";
import { joinFirm } from "./lib/firm/joinFirm";
import { findBySlug } from "./lib/firm/slugs";
import { requireVerifiedEmail } from "./lib/firm/verifiedEmail";
import { placesAsGuest } from "./lib/guests/mattersAsGuest";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { adminsOf, isMember, nameBesideEmail, nameOfUser } from "./lib/people";
import { audit } from "./lib/writeAudit";

/** So many requests are listed, for anybody may ask. Further ones follow once these are answered. */
const MOST_ASKED = 100;
/** So many of somebody's places as a guest are looked at: they may have thousands with other firms. */
const MOST_PLACES = 20;

const person = { organizationId: v.id("organizations"), userId: v.id("users") };

export const listForFirm = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    const open = await ctx.db
      .query("joinRequests")
      .withIndex("by_org_status", (q) => q.eq("organizationId", firm._id).eq("status", "open"))
      .take(MOST_ASKED);
    const people = await Promise.all(
      open.map(async ({ userId }) => {
        const user = await ctx.db.get(userId);
        const shared = await placesAsGuest(ctx, userId, firm._id, MOST_PLACES);
        const guestOf = shared.map(({ matter }) => matter.name);
        return user ? [{ userId, name: nameBesideEmail(user), email: user.email, guestOf }] : [];
      }),
    );
    return people.flat();
  },
});

export const myPending = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    const firm = user && (await latestFirm(ctx, user._id, "open"));
    if (!firm) return null;
    const place = ctx.db.query("projectMembers").withIndex("by_user", (q) => q.eq("userId", user._id));
    return { firmName: firm.name, edition: firm.edition, isGuest: (await place.first()) !== null };
  },
});

/** The firm that declined the caller's latest request: they would go on waiting for its answer. */
export const myDeclined = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    const firm = user && (await latestFirm(ctx, user._id, "declined"));
    return firm && { firmName: firm.name };
  },
});

/** The firm that was asked last, of those whose answer is the given one. */
async function latestFirm(
  ctx: QueryCtx,
  userId: Id<"users">,
  status: "open" | "declined",
): Promise<Doc<"organizations"> | null> {
  const request = await ctx.db
    .query("joinRequests")
    .withIndex("by_user_status", (q) => q.eq("userId", userId).eq("status", status))
    .order("desc")
    .first();
  return request && ctx.db.get(request.organizationId);
}

/** Asks the firm with that handle to be let in. The web site asks for it. */
export const ask = mutation({
  args: { handle: v.string() },
  handler: async (ctx, { handle }) => {
    const user = await requireUser(ctx);
    const firm = await findBySlug(ctx, handle);
    if (!firm || firm.isPersonal) return notFound("There is no firm with this handle. Ask a colleague for it.");
    // The firm decides by the address it is shown.
    requireVerifiedEmail(user);
    if (await isMember(ctx, firm._id, user._id))
      return refuse("ALREADY_THERE", (await sayIn(ctx, firm._id))("You are a member of this firm."));
    if (await findOpen(ctx, firm._id, user._id)) return;
    const row = { organizationId: firm._id, userId: user._id, status: "open" as const };
    const requestId = await ctx.db.insert("joinRequests", row);
    for (const id of await adminsOf(ctx, firm._id)) {
      await ctx.scheduler.runAfter(0, internal.mail.deliver, { about: { kind: "join request", id, requestId } });
    }
  },
});

export const approve = mutation({
  args: person,
  handler: async (ctx, { organizationId, userId }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const request = await findOpen(ctx, organizationId, userId);
    if (!request) return;
    await ctx.db.patch(request._id, { status: "approved" });
    await joinFirm(ctx, organizationId, userId, "member");
    const metadata = { name: await nameOfUser(ctx, userId) };
    await audit(ctx, { action: "member.approve", organizationId, metadata });
  },
});

export const decline = mutation({
  args: person,
  handler: async (ctx, { organizationId, userId }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    const request = await findOpen(ctx, organizationId, userId);
    if (request) await ctx.db.patch(request._id, { status: "declined" });
  },
});

async function findOpen(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
): Promise<Doc<"joinRequests"> | undefined> {
  const open = await ctx.db
    .query("joinRequests")
    .withIndex("by_user_status", (q) => q.eq("userId", userId).eq("status", "open"))
    .collect();
  return open.find((request) => request.organizationId === organizationId);
}
