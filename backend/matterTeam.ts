/** The firm's people on a matter: who may put them there, give them another role, or take them off. */
import { v } from "convex/values";
import { runsFirm, runsMatter } from "../shared/matters/roles";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, query } from "./_generated/server";
import { findOrg, findRecord, mayInvite, requireRecord, requireUser } from "./access";
import { invalid, refuse } from "./lib/errors";
import { presentTeamOf, teamOf } from "./lib/matters/matterRecords";
import { putOnTeam } from "./lib/matters/placesOnMatters";
import { mutation } from "./lib/mutation";
import { sayIn } from "./lib/ownWords";
import { findMembership, isMember, nameOfUser } from "./lib/people";
import { isOpen, mattersAmong } from "./lib/today/matters";
import { audit } from "./lib/writeAudit";
import { teamRole } from "./schema/fields";

const place = { matterId: v.id("projects"), userId: v.id("users") };

export const list = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const team = await presentTeamOf(ctx, matter);
    team.sort((a, b) => Number(b.role === "lead_attorney") - Number(a.role === "lead_attorney"));
    return Promise.all(
      team.map(async (row) => {
        const user = await ctx.db.get(row.userId);
        const shown = user && { _id: user._id, firstName: user.firstName, lastName: user.lastName, email: user.email };
        const seat = await findMembership(ctx, matter.organizationId, row.userId);
        // Owners and admins open all matters: off the team they lose nothing.
        return { ...row, user: shown, opensAllMatters: runsFirm(seat?.role) };
      }),
    );
  },
});

/** The active matters that have no lead without this person: told before the firm ends their access. */
export const ledBy = query({
  args: { organizationId: v.string(), userId: v.id("users") },
  handler: async (ctx, { organizationId, userId }) => {
    const firm = await findOrg(ctx, "orgAdmin", organizationId);
    if (!firm) return [];
    const places = await ctx.db
      .query("matterTeam")
      .withIndex("by_user", (q) => q.eq("userId", userId))
      .collect();
    const led = new Set(places.flatMap(({ role, matterId }) => (role === "lead_attorney" ? matterId : [])));
    const matters = await mattersAmong(ctx, firm._id, led);
    return [...matters.values()].flatMap(({ _id, status, name }) => (led.has(_id) && isOpen(status) ? [name] : []));
  },
});

export const assign = mutation({
  args: { ...place, role: teamRole },
  handler: async (ctx, { matterId, ...assignment }) => {
    await assignToMatter(ctx, await requireRoleRight(ctx, matterId, assignment), assignment);
  },
});

type Assignment = { userId: Id<"users">; role: Doc<"matterTeam">["role"] };

/**
 * The team fills its own places; only matter admins make or unmake matter admins. Support staff give and take none, which
 * would last beyond their own access. Without a role somebody leaves.
 */
export async function requireRoleRight(
  ctx: MutationCtx,
  matterId: Id<"projects">,
  { userId, role }: Omit<Assignment, "role"> & Partial<Assignment>,
): Promise<Doc<"projects">> {
  const matter = await requireRecord(ctx, "write", matterId);
  const present = (await findPlace(ctx, matterId, userId))?.role;
  if (role === present) return matter;
  const caller = await requireUser(ctx);
  if (!(await mayInvite(ctx, caller._id, "write", matter))) {
    const say = await sayIn(ctx, matter.organizationId);
    return refuse("FORBIDDEN", say("Only the firm's own people decide who works on its matters."));
  }
  return runsMatter(role) || runsMatter(present) ? requireRecord(ctx, "matterAdmin", matterId) : matter;
}

const findPlace = (ctx: MutationCtx, matterId: Id<"projects">, userId: Id<"users">) =>
  ctx.db
    .query("matterTeam")
    .withIndex("by_matter_user", (q) => q.eq("matterId", matterId).eq("userId", userId))
    .first();

/** Puts a firm member on the matter, or changes what they do on it. There is one lead: the former one steps back. */
export async function assignToMatter(
  ctx: MutationCtx,
  matter: Doc<"projects">,
  { userId, role, via }: Assignment & { via?: string },
): Promise<void> {
  if (!(await isMember(ctx, matter.organizationId, userId))) {
    return invalid((await sayIn(ctx, matter.organizationId))("Only members of the firm can work on its matters."));
  }
  const team = await teamOf(ctx, matter._id);
  const present = team.find((row) => row.userId === userId);
  if (present?.role === role) return;
  if (role === "lead_attorney") {
    for (const row of team) if (row.role === role) await ctx.db.patch(row._id, { role: "second_chair" });
  }
  if (present) await ctx.db.patch(present._id, { role });
  else await putOnTeam(ctx, matter, { userId, role });
  const metadata = { role, name: await nameOfUser(ctx, userId), via };
  await audit(ctx, { action: "matter_team.assign", matterId: matter._id, metadata });
}

export const unassign = mutation({
  args: place,
  handler: async (ctx, { matterId, userId }) => {
    const user = await requireUser(ctx);
    if (userId !== user._id) await requireRoleRight(ctx, matterId, { userId });
    const row = await findPlace(ctx, matterId, userId);
    if (!row) return;
    await ctx.db.delete(row._id);
    const metadata = { role: row.role, name: await nameOfUser(ctx, userId) };
    await audit(ctx, { action: "matter_team.unassign", matterId, metadata });
  },
});
