/**
 * The files in use of a matter whose text isn't there yet, those of which it never will be, and scans that wait for an
 * OK.
 */
import { BEING_READ } from "../../../shared/documents/being-read";
import type { Doc } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";
import { createReadable } from "../../access";
import { createRowReader } from "../rowsWithRoom";

const MAX_NAMED = 50;
/** A query may read only so much; beyond these the counts are no longer full, and say so. */
const MAX_COUNTED = 12_000;
const MAX_BYTES = 12_000_000;

type Status = Doc<"documents">["status"];

export async function unreadOf(ctx: QueryCtx, matter: Doc<"projects">) {
  const isReadable = await createReadable(ctx, matter);
  const read = createRowReader(MAX_BYTES);
  let room = MAX_COUNTED;
  const inStatus = async (...statuses: Status[]) => {
    const found: Doc<"documents">[] = [];
    for (const status of statuses) {
      const rows = ctx.db
        .query("documents")
        .withIndex("by_matter_status", (q) => q.eq("matterId", matter._id).eq("status", status));
      const documents = await read(rows, room);
      room -= documents.length;
      found.push(...documents.filter(({ _id, archivedAt }) => !archivedAt && isReadable(_id)));
    }
    return found;
  };
  const busy = await inStatus(...BEING_READ);
  const held = await inStatus("ocr_hold");
  // A scan that was never read is as silent as a file that could not be.
  const failed = await inStatus("error", "needs_ocr");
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
    held: held.slice(0, MAX_NAMED).map(({ filename }) => filename),
    heldCount: held.length,
    truncated: room === 0 || read.isFull() || [busy, failed, held].some((found) => found.length > MAX_NAMED),
  };
}
