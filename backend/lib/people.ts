import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { refuse } from "./errors";

/** What a person is called: their name, else the e-mail address. */
export function personName(user: Pick<Doc<"users">, "name" | "firstName" | "lastName" | "email">): string {
  return user.name || [user.firstName, user.lastName].filter(Boolean).join(" ") || user.email;
}

const SUFFIX = /^(?:jr|sr|esq|esquire|ii|iii|iv|md|phd|jd)$/;
const wordsOf = (name: string): string[] =>
  name
    .normalize("NFD")
    .replace(/[\u0300-\u036f.]/g, "")
    .toLowerCase()
    .split(/[\s,]+/)
    .filter((word) => word && !SUFFIX.test(word));

/** Whether a name as signed, such as "Daniel R. Okafor, Esq.", is this person's. */
export function isNameOf(
  user: Pick<Doc<"users">, "name" | "displayName" | "firstName" | "lastName" | "preferredName" | "email">,
  signed: string,
): boolean {
  const words = wordsOf(signed);
  const known = [user.displayName ?? "", user.name ?? "", `${user.firstName ?? ""} ${user.lastName ?? ""}`].map(
    wordsOf,
  );
  return known.some((own) => {
    const [first, last] = [own[0], own.at(-1)];
    const isCalled = [first, ...wordsOf(user.preferredName ?? "")].some((name) => name && words.includes(name));
    return own.length > 1 && words.length > 1 && words.at(-1) === last && isCalled;
  });
}

export function initials(name: string): string {
  const words = name.split(/\s+/).filter(Boolean);
  return [words[0], words.length > 1 ? words.at(-1) : undefined].map((word) => word?.[0]?.toUpperCase() ?? "").join("");
}

export async function nameOfUser(ctx: QueryCtx, userId: Id<"users"> | undefined): Promise<string | undefined> {
  const user = userId && (await ctx.db.get(userId));
  return user ? personName(user) : undefined;
}

export function findUserState(ctx: QueryCtx, userId: Id<"users">): Promise<Doc<"userStates"> | null> {
  return ctx.db
    .query("userStates")
    .withIndex("by_user", (q) => q.eq("userId", userId))
    .unique();
}

export async function patchUserState(
  ctx: MutationCtx,
  userId: Id<"users">,
  change: Partial<Omit<Doc<"userStates">, "_id" | "_creationTime" | "userId">>,
): Promise<void> {
  const state = await findUserState(ctx, userId);
  if (state) await ctx.db.patch(state._id, change);
  else await ctx.db.insert("userStates", { userId, ...change });
}

/** The person's place in the firm, also a former one. */
export function findMembership(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
): Promise<Doc<"organizationMembers"> | null> {
  return ctx.db
    .query("organizationMembers")
    .withIndex("by_org_user", (q) => q.eq("organizationId", organizationId).eq("userId", userId))
    .first();
}

export const isMember = async (ctx: QueryCtx, organizationId: Id<"organizations">, userId: Id<"users">) =>
  (await findMembership(ctx, organizationId, userId))?.status === "active";

export const adminsOf = async (ctx: QueryCtx, organizationId: Id<"organizations">): Promise<Id<"users">[]> =>
  (await activeMembers(ctx, organizationId)).filter(({ role }) => role !== "member").map(({ userId }) => userId);

export function activeMembers(
  ctx: QueryCtx,
  organizationId: Id<"organizations">,
): Promise<Doc<"organizationMembers">[]> {
  return ctx.db
    .query("organizationMembers")
    .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
    .filter((q) => q.eq(q.field("status"), "active"))
    .collect();
}

/** Invitations go by the address: whoever only claims to have it must not take up somebody else's. */
export function requireVerifiedEmail(user: Doc<"users">): void {
  if (user.isEmailVerified) return;
  refuse(
    "FORBIDDEN",
    `Confirm first that ${user.email} is yours, by the letter from your sign-up. Then sign in again.`,
  );
}

/** Makes the person an active member, also when they were one before. */
export async function joinFirm(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  userId: Id<"users">,
  role: Doc<"organizationMembers">["role"],
): Promise<void> {
  const seat = await findMembership(ctx, organizationId, userId);
  if (!seat) await ctx.db.insert("organizationMembers", { organizationId, userId, role, status: "active" });
  else if (seat.status !== "active") await ctx.db.patch(seat._id, { status: "active", role });
  // Whoever a firm has let in has nothing left to set up.
  const user = await ctx.db.get(userId);
  if (user && !user.onboardingCompletedAt) await ctx.db.patch(userId, { onboardingCompletedAt: Date.now() });
}

/** Ends every other way into the firm that a person who leaves it may still have. */
export async function closeWaysIn(
  ctx: MutationCtx,
  organizationId: Id<"organizations">,
  user: Doc<"users">,
): Promise<void> {
  const isOfFirm = async (matterId: Id<"projects">) => (await ctx.db.get(matterId))?.organizationId === organizationId;
  const places = await ctx.db
    .query("projectMembers")
    .withIndex("by_user", (q) => q.eq("userId", user._id))
    .collect();
  for (const place of places) if (await isOfFirm(place.matterId)) await ctx.db.delete(place._id);

  const toMatters = await ctx.db
    .query("projectInvites")
    .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
    .collect();
  for (const { _id, matterId } of toMatters)
    if (await isOfFirm(matterId)) await ctx.db.patch(_id, { status: "revoked" });

  const toFirms = await ctx.db
    .query("teamInvites")
    .withIndex("by_email_status", (q) => q.eq("email", user.email).eq("status", "pending"))
    .collect();
  for (const invite of toFirms) {
    if (invite.organizationId === organizationId) await ctx.db.patch(invite._id, { status: "revoked" });
  }
  const requests = await ctx.db
    .query("joinRequests")
    .withIndex("by_user_status", (q) => q.eq("userId", user._id).eq("status", "open"))
    .collect();
  for (const request of requests) {
    if (request.organizationId === organizationId) await ctx.db.patch(request._id, { status: "declined" });
  }
}
