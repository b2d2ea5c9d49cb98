/** Reads the pages of documents' texts, in parts for which one transaction has room. */
import type { Doc, Id } from "../../_generated/dataModel";
import type { QueryCtx } from "../../_generated/server";

/** A hosted server allows 16 MB for all that a transaction reads, and a single page may have close to one. */
const MAX_BYTES = 10_000_000;
/** Counted for each page beside its text, so that nearly empty ones aren't more than the 8192 rows of an answer. */
const BYTES_FOR_A_ROW = 1300;

/** `next`: the page at which to read on, where the room and not the text has ended. */
export type TextPart = { pages: Doc<"documentPages">[]; next?: number };

/** All that is asked of one reader shares its room: it answers no pages once that is used up. */
export function createPageReader(ctx: QueryCtx) {
  const encoder = new TextEncoder();
  let room = MAX_BYTES;
  return async (documentId: Id<"documents">, { from = 1, most = Number.POSITIVE_INFINITY } = {}): Promise<TextPart> => {
    const pages: TextPart["pages"] = [];
    if (room <= 0) return { pages, next: from };
    if (most <= 0) return { pages };
    const rows = ctx.db
      .query("documentPages")
      .withIndex("by_document", (q) => q.eq("documentId", documentId).gte("pageNumber", from));
    for await (const page of rows) {
      pages.push(page);
      room -= BYTES_FOR_A_ROW + encoder.encode(page.text ?? "").length;
      if (pages.length >= most) break;
      if (room <= 0) return { pages, next: page.pageNumber + 1 };
    }
    return { pages };
  };
}
