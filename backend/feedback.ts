/** Takes in what somebody reports about an answer or a screen, with a screenshot if they like. */
import type { MutationCtx } from "./_generated/server";
import { findRecord, forbid, requireUser } from "./access";
import { consumeTicket } from "./lib/documents/uploadTickets";
import { invalid, refuse } from "./lib/errors";
import { mutation } from "./lib/mutation";
import { feedbackReport } from "./schema/chats";

const MAX_DETAILS = 5000;

export const submit = mutation({
  args: feedbackReport,
  handler: async (ctx, report) => {
    const user = await requireUser(ctx);
    if ((report.details?.length ?? 0) > MAX_DETAILS) invalid("The description has at most 5,000 characters.");
    if (report.matterId && !(await findRecord(ctx, "read", "projects", report.matterId))) return forbid("read");
    if (report.chatId && !(await findRecord(ctx, "read", "chats", report.chatId))) return forbid("read");
    if (report.screenshotKey) {
      const ticket = await consumeTicket(ctx, report.screenshotKey, user._id);
      if (ticket.purpose !== "feedback") refuse("FORBIDDEN", "That file was not uploaded as a screenshot.");
    }
    const turn = await describeTurn(ctx, report.messageId);
    // Praise needs no facts; a problem does, whether or not its sender has found a category for it.
    const failedTurn = report.rating === "up" ? undefined : turn;
    await ctx.db.insert("feedback", { ...report, userId: user._id, ...(failedTurn && { failedTurn }) });
  },
});

/** How the turn went, without what was said in it: the words go along only when the person shares the thread. */
async function describeTurn(ctx: MutationCtx, messageId: string | undefined) {
  const message = messageId && (await findRecord(ctx, "read", "chatMessages", messageId));
  if (!message) return messageId ? forbid("read") : undefined;
  const { status, stopReason, errorMessage, model, usage, toolEvents = [] } = message;
  const steps = toolEvents.map((event) =>
    event.kind === "call" ? { kind: event.kind, name: event.name } : { kind: event.kind },
  );
  const facts = { status, stopReason, errorMessage, model, usage, steps };
  return Object.fromEntries(Object.entries(facts).filter(([, value]) => value !== undefined));
}
