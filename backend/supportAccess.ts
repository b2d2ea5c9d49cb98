/**
 * When the product's staff may look into a firm: only once its admins have agreed, until they end it or its days are
 * over.
 */
import { v } from "convex/values";
import { DAY_MS } from "../shared/day-ms";
import { isStaff } from "../shared/matters/roles";
import { internal } from "./_generated/api";
import type { Doc } from "./_generated/dataModel";
import { internalMutation, type MutationCtx, query } from "./_generated/server";
import { currentUser, findOrg, findRecord, findSeat, forbid, requireOrg, requireRecord, requireUser } from "./access";
import { invalid, notFound, refuse } from "./lib/errors";
import { endSupport } from "./lib/firm/leaveFirm";
import { findBySlug } from "./lib/firm/slugs";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { nameOfUser } from "./lib/people";
import { logDownload } from "./lib/supportDownloads";
import { audit } from "./lib/writeAudit";
import { maybeNumber } from "./schema/fields";

/**
 * Follows one row of supportGrants through its life and shows it to both sides. A grant that staff
 * propose starts as pending, becomes active when an admin of the firm approves it, and finishes as
 * declined or ended through revoke or expire. The stored status is the shared state: each step
 * reads it first and does nothing when the grant has already moved on. The firm's list also names
 * staff who hold an active seat of their own, since those need no grant. recordOpen and
 * noteDownload leave a trace of what was looked at or taken.
 */
export const listForFirm = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    const seats = await ctx.db
      .query("organizationMembers")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .collect();
    // Everybody who isn't active staff yields an empty array, which flat() drops below. The kind
    // tells the reader whether _id is that of a seat or of a grant.
    const standing = await Promise.all(
      seats.map(async ({ _id, userId, status }) => {
        const user = status === "active" ? await ctx.db.get(userId) : null;
        if (!user || !isStaff(user)) return [];
        return [{ _id, kind: "membership" as const, staffName: (await nameOfUser(ctx, userId)) ?? "" }];
      }),
    );
    const grants = await ctx.db
      .query("supportGrants")
      .withIndex("by_org", (q) => q.eq("organizationId", firm._id))
      .order("desc")
      .collect();
    // Declined and ended grants stay in the table but aren't shown. The filter keeps the order of
    // the index, newest first.
    const open = grants.filter(({ status }) => status === "pending" || status === "active");
    // A grant without matterIds has an undefined scopedMatterCount, which differs from a count of
    // 0.
    const shown = await Promise.all(
      open.map(async ({ _id, staffUserId, status, initiatedBy, reason, expiresAt, matterIds }) => ({
        _id,
        kind: "grant" as const,
        staffName: (await nameOfUser(ctx, staffUserId)) ?? "",
        status,
        initiatedBy,
        reason,
        expiresAt: expiresAt ?? null,
        scopedMatterCount: matterIds?.length,
      })),
    );
    return [...standing.flat(), ...shown];
  },
});

/** What the caller, one of the product's staff, has proposed or may use. */
export const listMine = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    if (!user || !isStaff(user)) return [];
    // The index is matched on one exact status at a time, hence a read for each. Promise.all keeps
    // the order, so pending grants come before active ones.
    const grants = await Promise.all(
      (["pending", "active"] as const).map((status) =>
        ctx.db
          .query("supportGrants")
          .withIndex("by_staff_status", (q) => q.eq("staffUserId", user._id).eq("status", status))
          .collect(),
      ),
    );
    // A grant that is still pending from propose has no expiresAt, because only its days are
    // stored until the firm approves. A firm that is gone gives an empty name instead of failing
    // the whole list.
    return Promise.all(
      grants.flat().map(async ({ _id, organizationId, status, reason, expiresAt }) => ({
        _id,
        firmName: (await ctx.db.get(organizationId))?.name ?? "",
        status,
        reason,
        expiresAt,
      })),
    );
  },
});

/** Of one person's proposals that the firm hasn't answered: its admins are shown them all. */
const MOST_PROPOSED = 5;

/** Proposes that the caller helps a firm. Nothing opens until the firm has agreed. */
export const propose = mutation({
  args: { handle: v.string(), reason: v.string(), days: maybeNumber },
  handler: async (ctx, { handle, reason, days }) => {
    const user = await requireUser(ctx);
    if (!isStaff(user)) return refuse("FORBIDDEN", "Only Tolvo's staff can propose support access.");
    const firm = await findBySlug(ctx, handle);
    if (!firm || firm.isPersonal) return notFound("There is no firm with this handle.");
    if (!reason.trim()) return invalid("The firm needs a reason.");
    // Written as a negated range so that NaN is turned down too: 0 and 366 fail, 1 and 365 pass.
    // Leaving days out is allowed and means access without a set end.
    if (days !== undefined && !(days > 0 && days <= 365)) return invalid("Access can last from 1 to 365 days.");
    // The filter on the firm works before take, so proposals to other firms don't count. Reading
    // stops at the fifth row, which is enough to know that the limit is reached.
    const unanswered = await ctx.db
      .query("supportGrants")
      .withIndex("by_staff_status", (q) => q.eq("staffUserId", user._id).eq("status", "pending"))
      .filter((q) => q.eq(q.field("organizationId"), firm._id))
      .take(MOST_PROPOSED);
    if (unanswered.length === MOST_PROPOSED) return refuse("ALREADY_THERE", "The firm hasn't answered yet.");
    // The number of days is stored, not a date, so that time the firm takes to answer doesn't use
    // them up.
    await ctx.db.insert("supportGrants", {
      organizationId: firm._id,
      staffUserId: user._id,
      initiatedBy: "staff",
      reason: reason.trim(),
      status: "pending",
      ...(days !== undefined && { days }),
    });
  },
});

export const approveByFirm = mutation({
  args: { grantId: v.id("supportGrants") },
  handler: async (ctx, { grantId }) => {
    const grant = await requireRecord(ctx, "orgAdmin", grantId);
    // A second approval finds the grant active and stops here, so the days don't start again and
    // no second timer or log entry is made.
    if (grant.status !== "pending" || grant.initiatedBy !== "staff") return;
    // The days run from the approval: with 7 days proposed on the 1st and approved on the 10th,
    // access lasts until the 17th. Without days, an end already on the grant is kept, if there is
    // one.
    const expiresAt = grant.days === undefined ? grant.expiresAt : Date.now() + grant.days * DAY_MS;
    await ctx.db.patch(grantId, { status: "active", expiresAt });
    // Convex commits the timer together with the status, so neither exists without the other. A
    // grant without an end gets no timer and lasts until somebody revokes it.
    if (expiresAt) await ctx.scheduler.runAt(expiresAt, internal.supportAccess.expire, { grantId });
    await auditGrant(ctx, "support.access_approved", grant);
  },
});

export const revoke = mutation({
  args: { grantId: v.id("supportGrants") },
  handler: async (ctx, { grantId }) => {
    const grant = await requireRecord(ctx, "orgAdmin", grantId);
    // An admin may decline a proposal, but ending access that is already running also has to pass
    // the owner check.
    if (grant.status === "active") await requireOrg(ctx, "orgOwner", grant.organizationId);
    if (grant.status !== "active" && grant.status !== "pending") return;
    // The patch doesn't change the grant in memory, which still holds the status as it was read.
    // The two lines below rely on that to tell an ended grant from a declined one.
    await ctx.db.patch(grantId, { status: grant.status === "active" ? "ended" : "declined" });
    if (grant.status === "active") await endSupport(ctx, grant.organizationId, grant.staffUserId);
    await auditGrant(ctx, grant.status === "active" ? "support.access_ended" : "support.access_declined", grant);
  },
});

async function auditGrant(
  ctx: MutationCtx,
  action: string,
  { organizationId, staffUserId }: Doc<"supportGrants">,
): Promise<void> {
  // The name is written into the entry itself, so the log keeps it as it was at that time.
  await audit(ctx, { action, organizationId, metadata: { name: await nameOfUser(ctx, staffUserId) } });
}

/** Each look of support staff into a firm is in the firm's own log. */
export const recordOpen = mutation({
  args: { organizationId: v.id("organizations"), matterId: v.optional(v.id("projects")) },
  handler: async (ctx, { organizationId, matterId }) => {
    const user = await requireUser(ctx);
    // Only a seat that is marked as support passes; an ordinary member of the firm is refused as
    // well.
    if (!(await findSeat(ctx, user, organizationId))?.support)
      return forbid("member", await sayIn(ctx, organizationId));
    // The id comes from the client, so the matter is named only if the caller can read it and it
    // belongs to this firm. Otherwise the visit is still logged, just without a matter.
    const matter = matterId && (await findRecord(ctx, "read", "projects", matterId));
    const isFirmsMatter = matter && matter.organizationId === organizationId;
    await audit(ctx, {
      action: "support.access_viewed",
      organizationId,
      ...(isFirmsMatter && { matterId, metadata: { name: matter.name } }),
    });
  },
});

export const noteDownload = internalMutation({
  args: { documentId: v.id("documents") },
  handler: async (ctx, { documentId }) => {
    const document = await ctx.db.get(documentId);
    // A document that is gone, or a call with nobody signed in, leaves user empty and nothing is
    // logged.
    const user = document && (await currentUser(ctx));
    if (!user) return;
    const { organizationId, matterId, clientPartyId: partyId, filename } = document;
    await logDownload(ctx, { organizationId, matterId, partyId, documentId, filename });
  },
});

export const expire = internalMutation({
  args: { grantId: v.id("supportGrants") },
  handler: async (ctx, { grantId }) => {
    const grant = await ctx.db.get(grantId);
    // The timer still fires after a revoke, so the status is checked again. The date is compared
    // too, so a run before the stored end changes nothing; a missing end counts as 0 and is over
    // at once.
    if (grant?.status === "active" && (grant.expiresAt ?? 0) <= Date.now())
      await ctx.db.patch(grantId, { status: "ended" });
  },
});
