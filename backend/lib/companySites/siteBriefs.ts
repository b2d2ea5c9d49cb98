/*
 * Looks up a party's site records by index, then folds the briefs stored on them into one; the
 * folding works on records already loaded and needs no database.
 */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

export function sitesOfParty(ctx: QueryCtx, partyId: Id<"parties">): Promise<Doc<"companySites">[]> {
  return ctx.db
    .query("companySites")
    .withIndex("by_party", (q) => q.eq("partyId", partyId))
    .collect();
}

export type WebsiteBrief = { sites: string[]; pageCount: number; updatedAt: number; text: string };

/** The summaries of a party's web sites as one text; undefined when there is none. */
export function websiteBrief(sites: readonly Doc<"companySites">[]): WebsiteBrief | undefined {
  const briefs = sites.flatMap(({ brief }) => (brief ? [brief] : []));
  // Math.max over no dates would give -Infinity below.
  if (briefs.length === 0) return undefined;
  // Page counts add up, while an address or text that several briefs share appears once.
  return {
    sites: [...new Set(briefs.flatMap((brief) => brief.sites))],
    pageCount: briefs.reduce((sum, brief) => sum + brief.pageCount, 0),
    updatedAt: Math.max(...briefs.map((brief) => brief.createdAt)),
    text: [...new Set(briefs.map((brief) => brief.text))].join("\n\n"),
  };
}
