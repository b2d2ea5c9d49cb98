/** What support staff fetch is in the firm's own log, whatever program asks for it. */
import type { Id } from "../_generated/dataModel";
import type { MutationCtx, QueryCtx } from "../_generated/server";
import { currentUser, findSeat } from "../access";
import { audit, auditUnlessRecent } from "./writeAudit";

/** Whether the caller looks into the firm as one of the product's staff. */
export async function isSupport(ctx: QueryCtx, organizationId: Id<"organizations">): Promise<boolean> {
  const user = await currentUser(ctx);
  return user !== null && (await findSeat(ctx, user, organizationId))?.support === true;
}

type File = {
  organizationId: Id<"organizations">;
  matterId?: Id<"projects">;
  partyId?: Id<"parties">;
  documentId?: Id<"documents">;
  filename: string;
};

/**
 * The log names each file. All of a matter's files are fetched for its copy on a computer: what the firm sees of that
 * outside the matter's own log is that somebody was there.
 */
export async function logDownload(ctx: MutationCtx, { documentId, filename, ...where }: File): Promise<void> {
  await audit(ctx, { action: "support.download", ...where, documentId, metadata: { filename } });
  const name = where.matterId && (await ctx.db.get(where.matterId))?.name;
  await auditUnlessRecent(ctx, { action: "support.access_viewed", ...where, metadata: { name } });
}
