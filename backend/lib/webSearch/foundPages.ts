/*
 * Brings the rows of a search answer into one shape, whether they stand under web.results or
 * directly under results. Each row is read by itself, so one without a usable address is left out
 * and the others still count. An answer without a list gives no pages.
 */
import { CASE_LAW_SITE } from "../../../shared/legal/verifier/cases/case-resolver-answer";
import type { Doc } from "../../_generated/dataModel";
import { keptText } from "../fieldsByModel";
import { tierOf } from "./pageKinds";

export type FoundPage = Pick<
  Doc<"investigationResults">,
  "title" | "snippet" | "url" | "host" | "publishedAt" | "tier"
>;

/** The pages in the answer of one of the gateway's sources, whichever form it has. */
export function readFoundPages(body: unknown): FoundPage[] {
  const answer = (body ?? {}) as { web?: { results?: unknown }; results?: unknown };
  const rows = answer.web?.results ?? answer.results;
  if (!Array.isArray(rows)) return [];
  return rows.flatMap((row: Record<string, unknown>) => {
    const address = [row.url, row.absolute_url].find((each) => typeof each === "string" && each !== "");
    // A full address ignores the base, while a bare path such as /opinion/12/ is completed with
    // the case-law site.
    const url = address && URL.canParse(`${address}`, CASE_LAW_SITE) ? new URL(`${address}`, CASE_LAW_SITE) : undefined;
    // Other schemes, such as mailto:, parse as well, so the protocol needs its own check.
    if (!url || !/^https?:$/.test(url.protocol)) return [];
    return [
      {
        title: words(row.title) ?? words(row.case_name) ?? url.host,
        snippet: words(row.description) ?? words(row.snippet),
        url: url.href,
        host: url.host,
        publishedAt: words(row.page_age) ?? words(row.date_filed),
        tier: tierOf(url.host),
      },
    ];
  });
}

const MAX_TEXT_LENGTH = 500;
const words = (value: unknown) => keptText(value, MAX_TEXT_LENGTH);
