import { BEING_READ } from "../../../shared/being-read";
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

const MAX_NAMED = 50;

/** The files of a matter whose text isn't there yet, and those of which it never will be. */
export async function unreadOf(ctx: QueryCtx, matterId: Id<"projects">) {
  const inStatus = (status: Doc<"documents">["status"]) =>
    ctx.db
      .query("documents")
      .withIndex("by_matter_status", (q) => q.eq("matterId", matterId).eq("status", status))
      .collect();
  const busy = (await Promise.all(BEING_READ.map(inStatus))).flat();
  // A scan that was never read is as silent as a file that could not be.
  const held = await inStatus("ocr_hold");
  const failed = (await Promise.all([inStatus("error"), inStatus("needs_ocr")])).flat();
  return {
    busy: busy.length,
    busyDocs: busy.slice(0, MAX_NAMED).map(({ filename, relativePath, source, fileType }) => ({
      filename,
      relativePath,
      source,
      fileType,
    })),
    failed: failed.slice(0, MAX_NAMED).map(({ filename }) => filename),
    failedCount: failed.length,
    /** Long scans that wait until somebody says that they are worth reading. */
    held: held.slice(0, MAX_NAMED).map(({ filename }) => filename),
    heldCount: held.length,
    truncated: [busy, failed, held].some((found) => found.length > MAX_NAMED),
  };
}
