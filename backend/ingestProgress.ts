/** Which files of a matter or client are being read just now, and how far each has got. */
import { v } from "convex/values";
import { BEING_READ } from "../shared/documents/being-read";
import type { Doc } from "./_generated/dataModel";
import { query } from "./_generated/server";
import { findLibrary, findRecord } from "./access";
import { createRowReader } from "./lib/rowsWithRoom";

/**
 * Files that are still waiting for their turn are shown along with those being read.
 */
const UNDER_WAY = [...BEING_READ, "queued"] as const;

const toLine = ({ _id, statusDetail }: Doc<"documents">) => ({ documentId: _id, statusDetail });

/**
 * The caller supplies the index, by matter or by client, and this asks it once for each status.
 * Finished files are thus not loaded at all, however many there are.
 */
async function linesOf(inStatus: (status: (typeof UNDER_WAY)[number]) => AsyncIterable<Doc<"documents">>) {
  const read = createRowReader();
  const found: Doc<"documents">[] = [];
  // One status after the other through the same reader, with up to 1000 asked for each.
  for (const status of UNDER_WAY) found.push(...(await read(inStatus(status), 1000)));
  return found.map(toLine);
}

export const forMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    // A matter that can't be found for this reader gives an empty list, not an error.
    if (!matter) return [];
    return linesOf((status) =>
      ctx.db.query("documents").withIndex("by_matter_status", (q) => q.eq("matterId", matter._id).eq("status", status)),
    );
  },
});

export const forClient = query({
  args: { partyId: v.string() },
  handler: async (ctx, { partyId }) => {
    const client = await findLibrary(ctx, partyId);
    // As for a matter: no client found, no lines.
    if (!client) return [];
    return linesOf((status) =>
      ctx.db
        .query("documents")
        .withIndex("by_client_status", (q) => q.eq("clientPartyId", client._id).eq("status", status)),
    );
  },
});
