/** Rewrites a question more clearly before it is sent, when the person asks for that. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { action, internalQuery, query } from "./_generated/server";
import { currentUser, findRecord, forbid, workingOrg } from "./access";
import { invalid, refuse } from "./lib/errors";
import { askModel, type Payer } from "./lib/gateway";
import { sayIn } from "./lib/ownWords";
import { platformSettings } from "./lib/platformSettings";

const MAX_PROMPT = 8000;
const SYSTEM = `You sharpen a request that somebody in a law firm is about to send to their assistant.
Keep its meaning, language and every fact. Say plainly what is wanted, for whom and in which form; add nothing that is not implied.
Answer with the request alone. If it is clear already, answer with it unchanged.`;

export const config = query({
  args: {},
  handler: async (ctx) => ({
    enabled: (await currentUser(ctx)) !== null && (await platformSettings(ctx)).promptEnhancer,
  }),
});

/** The same text again means that there is nothing to change. */
export const enhance = action({
  args: { rawPrompt: v.string(), matterId: v.optional(v.id("projects")) },
  handler: async (ctx, { rawPrompt, matterId }): Promise<{ text: string }> => {
    // payerOf runs before the text is looked at, so even a blank prompt is turned away when the
    // person isn't signed in or may not ask in the matter. It is a query of its own because an
    // action has no ctx.db.
    const payer = await ctx.runQuery(internal.promptEnhancer.payerOf, { matterId });
    if (!rawPrompt.trim()) return { text: rawPrompt };
    // The length is taken untrimmed, so surrounding blanks count; exactly 8000 still passes.
    if (rawPrompt.length > MAX_PROMPT) return invalid("This prompt is too long to enhance — send it as is.");
    const text = await askModel({ role: "prompt_enhancer", payer, system: SYSTEM, prompt: rawPrompt, maxTokens: 4000 });
    // An empty answer counts as a failure, so the caller never gets a blank text in place of the
    // prompt.
    return text ? { text } : refuse("NO_MODEL", "Couldn't enhance — send your prompt as is.");
  },
});

export const payerOf = internalQuery({
  args: { matterId: v.optional(v.id("projects")) },
  handler: async (ctx, { matterId }): Promise<Payer> => {
    const user = await currentUser(ctx);
    // Without a matter, being signed in is enough; with one, the person also needs the right to
    // "ask" there.
    if (!user || (matterId && !(await findRecord(ctx, "ask", "projects", matterId)))) {
      return forbid("ask", await sayIn(ctx, matterId && (await ctx.db.get(matterId))?.organizationId));
    }
    // The organization is worked out from the person, not taken from the matter.
    return { userId: user._id, matterId, organizationId: await workingOrg(ctx, user) };
  },
});
