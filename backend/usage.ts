/** Who pays for a model call and whether it may be made; writes down what it cost, and charges for storage. */
import { v } from "convex/values";
import { isStaff } from "../shared/matters/roles";
import { internal } from "./_generated/api";
import type { Doc, Id } from "./_generated/dataModel";
import { internalMutation, internalQuery, type QueryCtx } from "./_generated/server";
import { findSeat, forbid, matterAccess, workingOrg } from "./access";
import { sayIn } from "./lib/ownWords";
import { findBilledOrg } from "./lib/usage/costSums";
import { findRanges, readPart } from "./lib/usage/readUsage";
import { recordWork, sumUpSomeMonths } from "./lib/usage/recordWork";
import { maybeText, oneOf } from "./schema/fields";
import { limitReached } from "./spendLimits";

const STORAGE_PAGE = 1000;
/**
 * A decimal gigabyte, not 2^30 bytes.
 */
const GIGABYTE = 1e9;

const account = {
  organizationId: v.id("organizations"),
  userId: v.optional(v.id("users")),
  matterId: maybeText,
  chatId: maybeText,
  replyId: maybeText,
  staff: v.optional(v.literal(true)),
  role: v.string(),
  effort: oneOf("normal", "turbo", ""),
};

type Account = Pick<
  Doc<"usageEvents">,
  "organizationId" | "userId" | "matterId" | "chatId" | "replyId" | "staff" | "role" | "effort"
>;
/**
 * The account is what `record` takes together with the units used. isOverLimit tells a spending
 * limit that was reached from a disabled account.
 */
export type Admission = { account: Account } | { refused: string; isOverLimit: boolean } | null;

/** Who pays for a call, or why it may not be made; null when nobody can be found to bill. */
export const admit = internalQuery({
  args: {
    /** The `sub` of the caller's token; without it the backend itself calls. */
    subject: maybeText,
    organizationId: maybeText,
    userId: maybeText,
    matterId: maybeText,
    chatId: maybeText,
    role: maybeText,
    effort: maybeText,
  },
  // A call of the backend is settled early, from the ids it names. One with a token goes on
  // through the account's status, the place where the caller may ask and, for turbo, the spending
  // limit.
  handler: async (ctx, args): Promise<Admission> => {
    const user = await findCaller(ctx, args);
    // Whatever effort is named, anything but "turbo" is booked as normal.
    const work = {
      role: args.role || "chat_default",
      effort: args.effort === "turbo" ? ("turbo" as const) : ("normal" as const),
    };
    // normalizeId gives null for a text that is no id of this table, so a malformed name counts as
    // no matter instead of throwing.
    const matterId = ctx.db.normalizeId("projects", args.matterId ?? "");
    const matter = matterId && (await ctx.db.get(matterId));
    if (args.subject === undefined) {
      // The firm of the matter goes before the one named in the call, so that a matter's costs
      // land with the firm that owns it.
      const organizationId =
        matter?.organizationId ?? ctx.db.normalizeId("organizations", args.organizationId ?? "") ?? undefined;
      if (!organizationId) return null;
      return { account: { organizationId, ...work, ...(matter && { matterId: matter._id }), userId: user?._id } };
    }
    if (!user) return null;
    if (user.accountStatus === "disabled") return { refused: "This account has been disabled.", isOverLimit: false };

    const { chat, ...place } = await placeOfCaller(ctx, user, matter, args.chatId);
    // When neither matter nor chat holds up, the call is billed to the firm the caller works in,
    // without the names that were dropped.
    const organizationId = place.organizationId ?? (await workingOrg(ctx, user));
    if (!organizationId) return null;
    // Normal effort never asks for the limit, so a member who has used it up can still work that
    // way.
    if (work.effort === "turbo") {
      const refused = await limitReached(ctx, organizationId, user._id);
      if (refused) return { refused, isOverLimit: true };
    }
    // Both are needed: a staff member with an ordinary seat in the firm is booked like any other
    // member.
    const isSupport = isStaff(user) && (await findSeat(ctx, user, organizationId))?.support === true;
    return {
      account: {
        organizationId,
        userId: user._id,
        ...work,
        ...(place.matterId && { matterId: place.matterId }),
        ...(chat && { chatId: chat._id, replyId: await runningAnswer(ctx, chat) }),
        ...(isSupport && { staff: true as const }),
      },
    };
  },
});

/** The names in a call are the caller's own words: a firm pays only for those who may ask Tolvo there. */
async function placeOfCaller(
  ctx: QueryCtx,
  user: Doc<"users">,
  named: Doc<"projects"> | null,
  namedChat: string | undefined,
) {
  // Being able to see a matter is not enough. Without canAsk it is treated as if it had not been
  // named.
  const matter = named && (await matterAccess(ctx, named, user))?.canAsk ? named : undefined;
  const chatId = ctx.db.normalizeId("chats", namedChat ?? "");
  const found = chatId && (await ctx.db.get(chatId));
  // A chat in a matter counts only beside that same matter: if the call names matter B and a chat
  // of matter A, the chat is dropped and B is billed. A chat outside matters must be the caller's
  // own, in a firm where they still have a seat.
  const isOwn =
    found &&
    (found.matterId
      ? found.matterId === matter?._id
      : found.ownerId === user._id && (await findSeat(ctx, user, found.organizationId)) !== null);
  const chat = isOwn ? found : undefined;
  return { matterId: matter?._id, chat, organizationId: matter?.organizationId ?? chat?.organizationId };
}

async function findCaller(
  ctx: QueryCtx,
  { subject, userId }: { subject?: string; userId?: string },
): Promise<Doc<"users"> | null> {
  // The backend names a user by id, and may name none; its calls can be billed without a person.
  if (subject === undefined) {
    const id = ctx.db.normalizeId("users", userId ?? "");
    return id && ctx.db.get(id);
  }
  // An unknown subject gives null, and admit then finds nobody to bill.
  return ctx.db
    .query("users")
    .withIndex("by_subject", (q) => q.eq("subject", subject))
    .first();
}

/** The answer that is being written. One that was carried on below a note is still the same. */
async function runningAnswer(ctx: QueryCtx, chat: Doc<"chats">): Promise<Id<"chatMessages"> | undefined> {
  // Walks back to the message the answer began with. If message 2 continues message 1, calls made
  // during either carry the id of 1 and count as one turn. When a message of the chain is gone,
  // the walk ends without an id.
  let reply = chat.driver && (await ctx.db.get(chat.driver.assistantMessageId));
  while (reply?.continuesId) reply = await ctx.db.get(reply.continuesId);
  return reply?._id;
}

/**
 * Takes the account from admit as it is, with the units by kind, such as 100,000 of ai_output.
 */
export const record = internalMutation({
  args: { ...account, units: v.record(v.string(), v.number()) },
  handler: async (ctx, work) => recordWork(ctx, work),
});

/** How a report reads this span. */
export const rangesOf = internalQuery({
  args: { organizationId: v.id("organizations"), sinceMs: v.number(), untilMs: v.number() },
  // Where findBilledOrg gives no firm, the report ends here with a refusal, put in that firm's own
  // wording.
  handler: async (ctx, span) =>
    (await findBilledOrg(ctx, span.organizationId))
      ? findRanges(ctx, span)
      : forbid("orgAdmin", await sayIn(ctx, span.organizationId)),
});

/**
 * Each call is a transaction of its own, so a long span need not be read in one.
 */
export const partOf = internalQuery({
  args: {
    organizationId: v.id("organizations"),
    range: v.object({ isDays: v.boolean(), from: v.number(), to: v.number() }),
    cursor: v.union(v.string(), v.null()),
  },
  handler: (ctx, { organizationId, range, cursor }) => readPart(ctx, organizationId, range, cursor),
});

export const sumUpMonths = internalMutation({
  args: {},
  // Does some of the work and calls itself again as long as there is more, which keeps the single
  // transaction small.
  handler: async (ctx) => {
    if (await sumUpSomeMonths(ctx)) await ctx.scheduler.runAfter(0, internal.usage.sumUpMonths, {});
  },
});

/** Each day every firm pays its part of the month for what it has stored. */
export const chargeStorage = internalMutation({
  args: { after: v.optional(v.id("organizations")) },
  // Handles one firm per run, in order of creation, and hands its id on as `after`. The chain ends
  // when no newer firm is found.
  handler: async (ctx, { after }) => {
    const last = after && (await ctx.db.get(after));
    const firm = await ctx.db
      .query("organizations")
      .withIndex("by_creation_time", (q) => q.gt("_creationTime", last?._creationTime ?? 0))
      .first();
    if (!firm) return;
    // Weighing runs as a separate function, so a failure there does not undo the step to the next
    // firm.
    await ctx.scheduler.runAfter(0, internal.usage.weighDocuments, {
      organizationId: firm._id,
      bytes: 0,
      cursor: null,
    });
    await ctx.scheduler.runAfter(0, internal.usage.chargeStorage, { after: firm._id });
  },
});

/** Adds up the sizes a page at a time: a large firm has more documents than one transaction may read. */
export const weighDocuments = internalMutation({
  args: { organizationId: v.id("organizations"), bytes: v.number(), cursor: v.union(v.string(), v.null()) },
  handler: async (ctx, { organizationId, ...sum }) => {
    const { page, isDone, continueCursor } = await ctx.db
      .query("documents")
      .withIndex("by_org", (q) => q.eq("organizationId", organizationId))
      .paginate({ cursor: sum.cursor, numItems: STORAGE_PAGE });
    // The sum so far travels in the arguments from page to page, since nothing is written before
    // the last page.
    const bytes = page.reduce((total, document) => total + document.sizeBytes, sum.bytes);
    if (!isDone) {
      const next = { organizationId, bytes, cursor: continueCursor };
      return void (await ctx.scheduler.runAfter(0, internal.usage.weighDocuments, next));
    }
    const today = new Date();
    // Day 0 of the next month is the last day of this one: in March 2027 it gives 31. In December
    // the month number 12 rolls over into January.
    const daysOfMonth = new Date(Date.UTC(today.getUTCFullYear(), today.getUTCMonth() + 1, 0)).getUTCDate();
    // A day's share of a month: 310e9 bytes are 310 GB, and divided by 31 days they make 10.
    // Charged daily, an unchanged store adds up to its full size over the month.
    const storage_gb_month = bytes / GIGABYTE / daysOfMonth;
    // No person or matter is given, so reports show this under a null user and as "Outside
    // matters".
    await recordWork(ctx, { organizationId, role: "storage", units: { storage_gb_month } });
  },
});
