/** Looks for the quotations of a generated paper in the matter's documents, and how far it looks. */
import { needleMatches, normalizeForQuoteMatch } from "../../../shared/legal/holds-quotation";
import { claimedRecordQuotes } from "../../../shared/legal/record-quotes/claimed-quotes";
import { lossDetail, lostInAll } from "../../../shared/legal/record-quotes/lost-words";
import { readWhole } from "../../../shared/legal/record-quotes/place-of-quote";
import { isUncompared } from "../../../shared/legal/record-quotes/record-cites";
import { wrongTranscriptPage } from "../../../shared/legal/record-quotes/transcript-pages";
import { internal } from "../../_generated/api";
import type { Doc, Id } from "../../_generated/dataModel";
import type { ActionCtx } from "../../_generated/server";
import type { RecordCite } from "./checkCitedDocuments";

const MAX_QUOTES = 100;
/** A record of more pages is not looked through to its end. */
const MAX_RECORD_PAGES = 10_000;

type RecordFile = { documentId: Id<"documents">; filename: string };
export type RecordList = {
  documents: RecordFile[];
  /** The texts of all of them are there. */
  isRead: boolean;
  next: string | null;
};
export type RecordPart = { pages: string[]; next?: number };

/** Looks for the paper's quotations in what people provided, some pages at a time. */
export async function findQuotations(
  ctx: ActionCtx,
  text: string,
  matterId: Id<"projects"> | undefined,
): Promise<ProseQuote[]> {
  const quotes = seekQuotes(text);
  if (!matterId) return quotes.result(true);
  let pagesLeft = MAX_RECORD_PAGES;
  let isWhole = true;
  for (let cursor: string | null = null; !quotes.isDone(); ) {
    const record: RecordList = await ctx.runQuery(internal.reviews.listRecord, { matterId, cursor });
    if (!record.isRead) isWhole = false;
    for (const { documentId, filename } of record.documents) {
      for (let from: number | undefined = 1; from !== undefined; ) {
        if (quotes.isDone()) return quotes.result(true);
        if (pagesLeft <= 0) return quotes.result(false);
        const part: RecordPart = await ctx.runQuery(internal.reviews.readRecord, { documentId, from });
        quotes.lookIn({ documentId, filename }, part.pages);
        pagesLeft -= part.pages.length;
        from = part.next;
      }
    }
    if (record.next === null) break;
    cursor = record.next;
  }
  return quotes.result(isWhole);
}

type ProseQuote = NonNullable<Doc<"citationReports">["proseQuotes"]>[number];

/** Words on a photo, or on a scan that nobody has read, stand in no text: the report says so of their citation. */
export function withoutUncompared(quotes: readonly ProseQuote[], cites: readonly RecordCite[]): ProseQuote[] {
  const unread = cites.filter(isUncompared);
  return quotes.filter(
    ({ quote, status }) => status === "verified" || !unread.some((cite) => cite.quote?.includes(quote)),
  );
}

/** Quotations that a paper attributes to the record, until a document is found that holds them. */
export function seekQuotes(text: string) {
  const claims = claimedRecordQuotes([text]).slice(0, MAX_QUOTES);
  const pending = new Map(claims.map((claim) => [normalizeForQuoteMatch(claim.quote), claim]));
  const found = new Map<string, RecordFile>();
  /** How a document reads that holds a quotation only without a "not". Another may hold the words themselves. */
  const losses = new Map<string, string>();
  /** Words that stand on another page than the paper cites. Another transcript may have them there. */
  const misplaced = new Map<string, { file: RecordFile; detail: string }>();
  return {
    isDone: () => pending.size === 0,
    lookIn(file: RecordFile, pages: readonly string[]): void {
      const { whole } = readWhole(pages);
      for (const [needle, claim] of pending) {
        const { quote } = claim;
        if (!whole.some((reading) => needleMatches(reading, needle))) continue;
        const lost = lostInAll(whole, needle);
        if (lost) {
          losses.set(quote, lost);
          continue;
        }
        const detail = wrongTranscriptPage(claim, file.filename, pages);
        if (detail) {
          misplaced.set(quote, { file, detail });
          continue;
        }
        pending.delete(needle);
        found.set(quote, file);
      }
    },
    /** `isWhole`: every document was looked through. */
    result: (isWhole: boolean): ProseQuote[] =>
      claims.map(({ quote }) => {
        const file = found.get(quote);
        if (file) return { quote, status: "verified", foundIn: file.filename, foundInId: file.documentId };
        const elsewhere = misplaced.get(quote);
        if (elsewhere) {
          const { file, detail } = elsewhere;
          return { quote, status: "unverifiable", foundIn: file.filename, foundInId: file.documentId, detail };
        }
        const lost = losses.get(quote);
        if (lost && isWhole) return { quote, status: "not_found", detail: lossDetail(lost) };
        return isWhole
          ? { quote, status: "not_found", detail: "These words stand in no document of this matter." }
          : { quote, status: "unverifiable", detail: "Not all of this matter's documents could be looked through." };
      }),
  };
}
