/** Starts the reading of a document, and takes it up again when it has broken off. */
import { internal } from "../../_generated/api";
import type { Id } from "../../_generated/dataModel";
import type { MutationCtx } from "../../_generated/server";

export async function startIngest(ctx: MutationCtx, documentId: Id<"documents">, forceOcr?: true): Promise<void> {
  const ingestJob = await ctx.scheduler.runAfter(0, internal.ingest.run, { documentId, ...(forceOcr && { forceOcr }) });
  await ctx.db.patch(documentId, { ingestJob });
  await watchWork(ctx, documentId);
}

const WATCH_MS = 2 * 60_000;

/** Looks now and then whether the work on a document goes on, until it has ended. */
export async function watchWork(ctx: MutationCtx, documentId: Id<"documents">, revivals = 0): Promise<void> {
  await ctx.scheduler.runAfter(WATCH_MS, internal.ingest.watch, { documentId, revivals });
}
