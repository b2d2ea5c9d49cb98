/** The steps in which pairs of files are looked at again that were noted by an older rule, or have lost one of the two. */
import { v } from "convex/values";
import { internal } from "./_generated/api";
import { internalMutation } from "./_generated/server";
import { leavePairs } from "./lib/documents/duplicateDocuments";
import { noteEarlierVersion } from "./lib/documents/earlierVersions";

/** Few, for the words of both files are compared. */
const STEP = 10;

export const leave = internalMutation({
  args: { documentId: v.id("documents"), until: v.number() },
  handler: (ctx, { documentId, until }) => leavePairs(ctx, { _id: documentId }, until),
});

/** The older rule went by their names alone, and had the newer step aside. */
export const judge = internalMutation({
  args: {},
  handler: async (ctx) => {
    const unjudged = await ctx.db
      .query("duplicateRelationships")
      .withIndex("by_judgement", (q) =>
        q.eq("type", "version_of").eq("decision", undefined).eq("confidenceBand", undefined),
      )
      .take(STEP);
    for (const { _id } of unjudged) await ctx.db.delete(_id);
    for (const { documentId, targetId } of unjudged) {
      for (const id of [documentId, targetId]) {
        const document = await ctx.db.get(id);
        if (document?.status === "ready") await noteEarlierVersion(ctx, document);
      }
    }
    if (unjudged.length === STEP) await ctx.scheduler.runAfter(0, internal.versionPairs.judge, {});
  },
});
