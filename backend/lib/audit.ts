import type { Id } from "../_generated/dataModel";
import type { MutationCtx } from "../_generated/server";
import { findUser } from "./caller";

export type AuditEvent = {
  action: string;
  organizationId?: Id<"organizations">;
  matterId?: string;
  partyId?: string;
  documentId?: string;
  chatId?: string;
  /** Who did it, where no caller is signed in: a scheduled step goes on in somebody's name. */
  actorUserId?: Id<"users">;
  timestamp?: number;
  // biome-ignore lint/suspicious/noExplicitAny: each action has facts of its own
  metadata?: Record<string, any>;
};

/** Writes down who did what, in the same transaction as the deed. */
export async function audit(ctx: MutationCtx, { timestamp = Date.now(), metadata, ...event }: AuditEvent) {
  const matterId = event.matterId && ctx.db.normalizeId("projects", event.matterId);
  const matter = matterId && (await ctx.db.get(matterId));
  const facts = dropAbsent({ ...metadata, ...(event.chatId && { chatId: event.chatId }) });
  await ctx.db.insert("auditEntries", {
    ...event,
    organizationId: event.organizationId ?? (matter ? matter.organizationId : undefined),
    actorUserId: event.actorUserId ?? (await findUser(ctx))?._id,
    timestamp,
    ...(Object.keys(facts).length > 0 && { metadata: facts }),
  });
}

function dropAbsent<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;
}
