import { cutText } from "../../../shared/cut-text";
import { CASE_LAW_SITE } from "../../../shared/legal/verifier/case-resolver-answer";
import type { Doc } from "../../_generated/dataModel";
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
    const url = address && URL.canParse(`${address}`, CASE_LAW_SITE) ? new URL(`${address}`, CASE_LAW_SITE) : undefined;
    if (!url || !/^https?:$/.test(url.protocol)) return [];
    return [
      {
        title: textOf(row.title) ?? textOf(row.case_name) ?? url.host,
        snippet: textOf(row.description) ?? textOf(row.snippet),
        url: url.href,
        host: url.host,
        publishedAt: textOf(row.page_age) ?? textOf(row.date_filed),
        tier: tierOf(url.host),
      },
    ];
  });
}

const MAX_TEXT_LENGTH = 500;
const textOf = (value: unknown) =>
  typeof value === "string" && value.trim() ? cutText(value, MAX_TEXT_LENGTH) : undefined;
