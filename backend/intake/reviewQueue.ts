/*
 * Adds up what is open on a matter into one count for each kind, their total, and a flag for
 * counts that went over the ceiling. Queries that take a limit read one row more than is shown, so
 * that 51 can be told from 50 before the counts are cut. Without read access the answer is all
 * zeros and no error, and a guest gets zero for received files and setup.
 */
import { v } from "convex/values";
import { query } from "../_generated/server";
import { findRecord, matterAccess } from "../access";
import { receivedFiles } from "../fileRequests";
import { needingReview } from "../lib/documents/privilegeWords";
import { countMissing } from "./matterMap";

const MAX_COUNTED = 50;

/** How much waits on the matter's Review tab. */
export const count = query({
  args: { matterId: v.string() },
  handler: async (ctx, { matterId }) => {
    const matter = await findRecord(ctx, "read", "projects", matterId);
    if (!matter)
      return { total: 0, capped: false, duplicates: 0, privilege: 0, authorship: 0, missing: 0, received: 0, setup: 0 };
    const open = await ctx.db
      .query("duplicateRelationships")
      .withIndex("by_matter_decision", (q) => q.eq("matterId", matter._id).eq("decision", undefined))
      .take(MAX_COUNTED + 1);
    const proposed = await needingReview(ctx, matter._id, MAX_COUNTED + 1);
    // Splits one list in two: where the privilege is already confirmed the row counts as
    // authorship, otherwise as privilege, so no document counts twice.
    const ofOrigin = proposed.filter(({ privilegeState }) => privilegeState === "confirmed").length;
    const isTeam = (await matterAccess(ctx, matter))?.source !== "guest";
    const counts = [
      open.length,
      proposed.length - ofOrigin,
      ofOrigin,
      await countMissing(ctx, matter._id),
      isTeam ? (await receivedFiles(ctx, matter._id, MAX_COUNTED + 1)).length : 0,
    ];
    const [duplicates = 0, privilege = 0, authorship = 0, missing = 0, received = 0] = counts.map((each) =>
      Math.min(each, MAX_COUNTED),
    );
    // Looks at the counts before they were cut. With 51 duplicates and 3 missing documents, the
    // total is 53 and capped is true.
    const capped = counts.some((each) => each > MAX_COUNTED);
    const setup = isTeam && matter.clientPartyId && !matter.setupConfirmedAt ? 1 : 0;
    const total = duplicates + privilege + authorship + missing + received + setup;
    return { total, capped, duplicates, privilege, authorship, missing, received, setup };
  },
});
