/** Which files of a matter or client are being read just now, and how far each has got. */
import { v } from "convex/values";
import { BEING_READ } from "../shared/being-read";
import type { Doc } from "./_generated/dataModel";
import { query } from "./_generated/server";
import { findLibrary, findRecord } from "./access";

const UNDER_WAY = [...BEING_READ, "queued"] as const;

const toLine = ({ _id, statusDetail }: Doc<"documents">) => ({ documentId: _id, statusDetail });

export const forMatter = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter) return [];
    const documents = UNDER_WAY.map((status) =>
      ctx.db
        .query("documents")
        .withIndex("by_matter_status", (q) => q.eq("matterId", matter._id).eq("status", status))
        .take(1000),
    );
    return (await Promise.all(documents)).flat().map(toLine);
  },
});

export const forClient = query({
  args: { partyId: v.string() },
  handler: async (ctx, { partyId }) => {
    const client = await findLibrary(ctx, partyId);
    if (!client) return [];
    const documents = UNDER_WAY.map((status) =>
      ctx.db
        .query("documents")
        .withIndex("by_client_status", (q) => q.eq("clientPartyId", client._id).eq("status", status))
        .take(1000),
    );
    return (await Promise.all(documents)).flat().map(toLine);
  },
});
