"use node";

import { v } from "convex/values";
import { internal } from "./_generated/api";
import { action } from "./_generated/server";
import { notFound } from "./lib/errors";
import { readObject } from "./lib/objectStorage";
import { toHtml } from "./lib/word/wordHtml";

/** A Word file as plain HTML, for reading where its own look can't be shown. */
export const renderDocxHtml = action({
  args: { documentId: v.id("documents") },
  handler: async (ctx, args): Promise<{ html: string; warnings: string[] }> => {
    const document = await ctx.runQuery(internal.storage.documentToRead, args);
    if (!document) return notFound("This document is no longer there, or not open to you.");
    return toHtml(await readObject(document.storageKey));
  },
});
