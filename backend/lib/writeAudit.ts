/** Writes the log of who did what, in the same step as the deed. */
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
  const facts = dropAbsent({ ...metadata, ...(event.chatId && { chatId: event.chatId }) });
  await ctx.db.insert("auditEntries", {
    ...event,
    organizationId: event.organizationId ?? (await firmOf(ctx, event.matterId)),
    actorUserId: event.actorUserId ?? (await findUser(ctx))?._id,
    timestamp,
    ...(isOnlyLook(event) && { isLook: true as const }),
    ...(Object.keys(facts).length > 0 && { metadata: facts }),
  });
  if (event.matterId && isWork(event)) await noteWork(ctx, event.matterId);
}

const LOOK_MS = 30 * 60_000;

/** For looks: whoever goes back and forth between two files has looked at each once. */
export async function auditUnlessRecent(ctx: MutationCtx, event: AuditEvent): Promise<void> {
  const user = await findUser(ctx);
  const latest = await ctx.db
    .query("auditEntries")
    .withIndex("by_actor", (q) =>
      q
        .eq("actorUserId", user?._id)
        .eq("action", event.action)
        .eq("matterId", event.matterId)
        .gt("timestamp", Date.now() - LOOK_MS),
    )
    .filter((q) =>
      q.and(q.eq(q.field("organizationId"), event.organizationId), q.eq(q.field("documentId"), event.documentId)),
    )
    .first();
  if (!latest) await audit(ctx, event);
}

/** Somebody opened a file, and did nothing. */
export const isOnlyLook = ({ action }: Pick<AuditEvent, "action">) =>
  action === "doc.open" || action === "support.download";

/** Not what support staff open; when they change something, that has an entry of its own. */
const isWork = ({ action }: AuditEvent) => action !== "doc.open" && !action.startsWith("support.");

/** Everybody who has a list of matters open hears of each change, and a folder of papers brings thousands. */
const WORK_NOTED_EVERY_MS = 60_000;

/** Lists of matters show when each was last worked on, whether in a chat or not. */
async function noteWork(ctx: MutationCtx, matterId: string): Promise<void> {
  const id = ctx.db.normalizeId("projects", matterId);
  const matter = id && (await ctx.db.get(id));
  const now = Date.now();
  if (matter && now - (matter.lastActivityAt ?? 0) > WORK_NOTED_EVERY_MS) {
    await ctx.db.patch(matter._id, { lastActivityAt: now });
  }
}

async function firmOf(ctx: MutationCtx, matterId: string | undefined): Promise<Id<"organizations"> | undefined> {
  const id = matterId && ctx.db.normalizeId("projects", matterId);
  return id ? (await ctx.db.get(id))?.organizationId : undefined;
}

function dropAbsent<T extends object>(record: T): T {
  return Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined)) as T;
}
