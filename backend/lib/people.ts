/** Who somebody is: what they are called, whether a signed name is theirs, and in which firm they have a seat. */
import { runsFirm } from "../../shared/matters/roles";
import type { Doc, Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";

/** What a person is called: their name, else the e-mail address. */
export function personName(user: Pick<Doc<"users">, "name" | "firstName" | "lastName" | "email">): string {
  return user.name || [user.firstName, user.lastName].filter(Boolean).join(" ") || user.email;
}

/** For lists that show the address beside the name: empty for somebody who has given no name. */
export function nameBesideEmail(user: Parameters<typeof personName>[0]): string {
  const name = personName(user);
  return name === user.email ? "" : name;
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
  (await activeMembers(ctx, organizationId)).filter(({ role }) => runsFirm(role)).map(({ userId }) => userId);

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
