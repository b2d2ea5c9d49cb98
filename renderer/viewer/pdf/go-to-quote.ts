/** Where a PDF opens: at the cited page, or wherever else the quoted words stand. */
import type { QuoteOutcome } from "../text/check-quote";
import type { PdfPages } from "./pdf-pages";

type Target = {
  page: number | undefined;
  quote: string | undefined;
  occurrence: number | undefined;
  signal: AbortSignal;
};

/**
 * Resolves to undefined when there is nothing to report: no quote was given, or the request was
 * aborted. A given occurrence is counted from the start of the document, so the cited page plays
 * no part in it.
 */
export async function goTo(pages: PdfPages, target: Target): Promise<QuoteOutcome | undefined> {
  const { page, quote, occurrence, signal } = target;
  if (quote && occurrence !== undefined) return goToOccurrence(pages, quote, occurrence, signal);
  // A page outside the document counts as none: page 12 of 10 leads to a search from page 1.
  const asked = page !== undefined && page >= 1 && page <= pages.count ? page : undefined;
  if (!quote) {
    if (asked) await pages.show(asked);
    return undefined;
  }
  const marks = asked ? await pages.find(asked, quote) : undefined;
  if (signal.aborted) return undefined;
  if (asked && marks?.isExact) {
    await pages.show(asked, marks);
    return { found: "exact", page: asked };
  }
  // The quotation may begin on the page before and run over. With page 5 cited, an exact match
  // from page 4 with boxes in its second group opens page 4, yet is reported as found on 5.
  const begun = asked && asked > 1 ? await pages.find(asked - 1, quote) : undefined;
  if (signal.aborted) return undefined;
  if (asked && begun?.isExact && begun.boxes[1]?.length) {
    await pages.show(asked - 1, begun);
    return { found: "exact", page: asked };
  }
  // The cited page is there at once; the words may turn out to stand on another.
  if (asked) await pages.show(asked, marks);
  // An inexact match is kept in reserve while the other pages are searched for an exact one.
  let near = asked && marks ? { page: asked, marks } : undefined;
  for (let other = 1; other <= pages.count; other++) {
    if (other === asked) continue;
    const found = await pages.find(other, quote);
    if (signal.aborted) return undefined;
    if (found?.isExact) {
      await pages.show(other, found);
      return { found: "exact", page: other };
    }
    // The first inexact match stays, the cited page's before any other. With inexact ones on 2 and
    // 6 and an exact one on 9, page 9 wins.
    if (found) near ??= { page: other, marks: found };
  }
  if (!near) return { found: "none" };
  // The cited page is already open with these marks.
  if (near.page !== asked) await pages.show(near.page, near.marks);
  return { found: "near", page: near.page };
}

async function goToOccurrence(
  pages: PdfPages,
  quote: string,
  occurrence: number,
  signal: AbortSignal,
): Promise<QuoteOutcome | undefined> {
  let passed = 0;
  for (let page = 1; page <= pages.count; page++) {
    // Each search goes on from the end of the last match, so several on one page are counted
    // separately.
    for (let found = await pages.find(page, quote); found; found = await pages.find(page, quote, found.end)) {
      if (signal.aborted) return undefined;
      // Occurrence 2 passes over the matches numbered 0 and 1 and shows the third.
      if (passed++ < occurrence) continue;
      await pages.show(page, found);
      return { found: "exact", page };
    }
  }
  return { found: "none" };
}
