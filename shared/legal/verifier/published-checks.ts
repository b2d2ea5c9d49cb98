/** Which checks of a paper's citations its readers find among the statutes, and what of each. */
import { shortenAtWord } from "../../text/cut-text";
import type { CitationVerdict } from "./verdict";

const RAW_CHARS = 200;
const DETAIL_CHARS = 400;

/** Cases have a report of their own, which also names the authorities that nobody could check. */
export const isInCaseReport = ({ kind, verdict }: CitationVerdict): boolean =>
  kind === "case" || (kind === "other" && verdict === "unverifiable");

/** What a paper's readers are told of its statutes, regulations and rules, and of the Constitution. */
export const toPublishedChecks = (verdicts: readonly CitationVerdict[]) =>
  verdicts.filter((verdict) => !isInCaseReport(verdict)).map(toPublishedCheck);

function toPublishedCheck(verdict: CitationVerdict) {
  const { sourceUrl, versionLabel, contentHash, retrievedAt } = verdict.provenance ?? {};
  const check = {
    raw: verdict.raw.slice(0, RAW_CHARS),
    display: verdict.citationDisplay,
    kind: verdict.kind,
    jurisdiction: verdict.jurisdiction,
    corpus: verdict.corpus,
    verdict: verdict.verdict,
    detail: verdict.detail && shortenAtWord(verdict.detail, DETAIL_CHARS),
    temporalBasis: verdict.temporalBasis,
    disclaimer: verdict.disclaimer && shortenAtWord(verdict.disclaimer, DETAIL_CHARS),
    coverageMiss: verdict.coverageMiss,
    quoteUnchecked: verdict.quoteUnchecked,
    sourceUrl,
    versionLabel,
    contentHash,
    retrievedAt,
  };
  // The backend takes absent fields, but none that are undefined.
  return Object.fromEntries(Object.entries(check).filter(([, value]) => value !== undefined)) as typeof check;
}
