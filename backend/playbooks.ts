/** The house rules that the assistant follows: a firm's, which its admins write, and each person's own. */
import { v } from "convex/values";
import type { Doc, Id } from "./_generated/dataModel";
import { type MutationCtx, type QueryCtx, query } from "./_generated/server";
import {
  currentUser,
  findOrg,
  findRecord,
  isFirmAdmin,
  isOfFirm,
  requireOrg,
  requireRecord,
  requireUser,
} from "./access";
import { invalid } from "./lib/errors";
import { logFirmChange } from "./lib/firm/firmChangesLog";
import { mutation } from "./lib/mutation";
import { isNewer, refuseOverNewer, seenTexts } from "./lib/newerTexts";
import { sayIn } from "./lib/ownWords";
import { oneOf } from "./schema/fields";

/**
 * The refusal in store spells this number out by hand, so a new limit needs a new sentence there,
 * while saveFromLoop builds its message from the constant. Length counts UTF-16 units, so an emoji
 * takes two or more.
 */
const MAX_LENGTH = 24_000;
/**
 * Only saveFromLoop asks for this minimum. The two setters take shorter texts too, down to an
 * empty one.
 */
const MIN_SAVED_BY_ASSISTANT = 100;

type Owner = { organizationId: Id<"organizations"> } | { userId: Id<"users"> };

/**
 * Checks no rights, so callers settle first whether the person may see this owner's playbook.
 * Reads a single row; store keeps to one per owner by patching what this finds.
 */
function findPlaybook(ctx: QueryCtx, owner: Owner): Promise<Doc<"playbooks"> | null> {
  const playbooks = ctx.db.query("playbooks");
  return "userId" in owner
    ? playbooks.withIndex("by_user", (q) => q.eq("userId", owner.userId)).first()
    : playbooks.withIndex("by_org", (q) => q.eq("organizationId", owner.organizationId)).first();
}

/**
 * With || an emptied playbook, whose markdown is "", reads as null, just like one that was never
 * written.
 */
const markdownOf = async (ctx: QueryCtx, owner: Owner) => (await findPlaybook(ctx, owner))?.markdown || null;

/**
 * Writes for whichever owner it is given, without asking who calls: the mutations below check that
 * first.
 */
async function store(ctx: MutationCtx, owner: Owner, markdown: string): Promise<void> {
  if (markdown.length > MAX_LENGTH) invalid("A playbook has at most 24,000 characters.");
  const known = await findPlaybook(ctx, owner);
  // Only a firm's playbook is logged, and only when its text differs. A missing one counts as "",
  // so saving the same text again moves updatedAt but leaves no entry in the log.
  if ("organizationId" in owner && markdown !== (known?.markdown ?? "")) {
    await logFirmChange(ctx, owner.organizationId, "playbook");
  }
  const text = { markdown, updatedAt: Date.now() };
  if (known) await ctx.db.patch(known._id, text);
  else await ctx.db.insert("playbooks", { ...owner, ...text });
}

export const getForMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    const user = matter && (await currentUser(ctx));
    if (!user) return { firmPlaybook: null, personalPlaybook: null };
    const { organizationId } = matter;
    // Reading the matter isn't enough for the firm's playbook: a reader who isn't of the firm gets
    // null for it, but still their own.
    const isMember = await isOfFirm(ctx, organizationId);
    return {
      firmPlaybook: isMember ? await markdownOf(ctx, { organizationId }) : null,
      personalPlaybook: await markdownOf(ctx, { userId: user._id }),
    };
  },
});

export const getForPersonalSession = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const user = firm && (await currentUser(ctx));
    if (!user) return { firmPlaybook: null, personalPlaybook: null };
    return {
      firmPlaybook: await markdownOf(ctx, { organizationId: firm._id }),
      personalPlaybook: await markdownOf(ctx, { userId: user._id }),
    };
  },
});

export const getForOrg = query({
  args: { organizationId: v.string() },
  handler: async (ctx, { organizationId }) => {
    const firm = await findOrg(ctx, "member", organizationId);
    const playbook = firm && (await findPlaybook(ctx, { organizationId: firm._id }));
    // An emptied playbook gives null here together with the time at which it was emptied.
    return {
      firmPlaybook: playbook?.markdown || null,
      updatedAt: playbook?.updatedAt,
      canEdit: firm !== null && (await isFirmAdmin(ctx, firm._id)),
    };
  },
});

export const getMine = query({
  args: {},
  handler: async (ctx) => {
    const user = await currentUser(ctx);
    const playbook = user && (await findPlaybook(ctx, { userId: user._id }));
    return { personalPlaybook: playbook?.markdown || null, updatedAt: playbook?.updatedAt };
  },
});

export const setFirmPlaybook = mutation({
  args: { organizationId: v.id("organizations"), markdown: v.string(), seenTexts },
  handler: async (ctx, { organizationId, markdown, seenTexts }) => {
    await requireOrg(ctx, "orgAdmin", organizationId);
    // Has to run before store, which overwrites the text that this compares with. A firm without a
    // playbook is compared as an empty record.
    await refuseOverNewer((await findPlaybook(ctx, { organizationId })) ?? {}, { markdown }, seenTexts);
    await store(ctx, { organizationId }, markdown);
  },
});

export const setPersonalPlaybook = mutation({
  args: { markdown: v.string() },
  handler: async (ctx, { markdown }) => {
    const user = await requireUser(ctx);
    await store(ctx, { userId: user._id }, markdown);
  },
});

/**
 * What the assistant can put right or pass on, such as a wrong length, a missing right or a newer
 * text, comes back as an error value. Failed access checks and a missing firm go through the
 * throwing helpers.
 */
export const saveFromLoop = mutation({
  args: {
    matterId: v.optional(v.id("projects")),
    organizationId: v.optional(v.id("organizations")),
    scope: oneOf("firm", "personal"),
    markdown: v.string(),
    /** The firm's playbook as the assistant knows it. */
    seen: v.optional(v.string()),
  },
  handler: async (
    ctx,
    { matterId, scope, markdown, seen, ...args },
  ): Promise<{ saved: true } | { error: string; newer?: string }> => {
    const user = await requireUser(ctx);
    // A matter decides the firm, and the organizationId argument is then ignored. Without a matter
    // the caller must be a member of the organisation named.
    const organizationId = matterId
      ? (await requireRecord(ctx, "ask", matterId)).organizationId
      : args.organizationId && (await requireOrg(ctx, "member", args.organizationId))._id;
    if (!organizationId) return invalid("A playbook needs a matter or an organisation.");
    // 99 characters are turned down and 100 pass. Testing the upper limit here too gives the
    // assistant an answer to read, where store would throw.
    if (markdown.length < MIN_SAVED_BY_ASSISTANT || markdown.length > MAX_LENGTH) {
      return { error: `A playbook has ${MIN_SAVED_BY_ASSISTANT} to ${MAX_LENGTH} characters.` };
    }
    // The access checks above let in people who aren't admins, so the firm's scope needs this one
    // as well. The personal scope doesn't.
    if (scope === "firm" && !(await isFirmAdmin(ctx, organizationId))) {
      return {
        error: (await sayIn(ctx, organizationId))("Only an owner or admin of the firm can change the firm's playbook."),
      };
    }
    // Becomes false, null or the current text. Nothing is compared for a personal playbook,
    // without seen, or while the firm's playbook is empty.
    const newer = scope === "firm" && seen !== undefined && (await markdownOf(ctx, { organizationId }));
    if (newer && isNewer(newer, markdown, seen)) {
      const error = `Not saved: somebody has changed this playbook since you read it. Keep their changes, and save it again. It now reads:\n\n${newer}`;
      return { error, newer };
    }
    await store(ctx, scope === "firm" ? { organizationId } : { userId: user._id }, markdown);
    return { saved: true };
  },
});
