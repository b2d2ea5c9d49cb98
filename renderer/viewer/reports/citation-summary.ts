/** What the checks of a draft's citations come to: counts, a tone and the words for a line of its own. */
import type { FunctionReturnType } from "convex/server";
import type { api } from "../../../backend/_generated/api";
import { isUncompared } from "../../../shared/legal/record-quotes/record-cites";
import { counted } from "../../../shared/text/counted";

export type CitationReport = NonNullable<FunctionReturnType<typeof api.citationReport.getForDocument>>;
export type CorpusCiteChecks = NonNullable<FunctionReturnType<typeof api.corpusCiteChecks.getForDocument>>;
export type RecordCite = CitationReport["recordCites"][number];
export type LegalCite = CitationReport["legalCites"][number] & {
  /** Its opinion was read, and not all words that the paper quotes were found there. */
  lacksQuote?: boolean;
};
export type ProseQuote = NonNullable<CitationReport["proseQuotes"]>[number];
export type Holding = NonNullable<CitationReport["holdings"]>[number];
export type CorpusCite = CorpusCiteChecks["cites"][number];

export type Tone = "red" | "amber" | "green";
export type CitationSegment = { text: string; kind: "ok" | "bad" | "warn" | "note" };
type Counts = ReturnType<typeof countReport>;
type CorpusCounts = ReturnType<typeof countCorpus>;

export type CitationSummary = {
  visible: boolean;
  hasReport: boolean;
  total: number;
  problems: number;
  reviews: number;
  tone: Tone;
  allClear: boolean;
  clearLabel: string;
  label: string;
  segments: CitationSegment[];
  counts: Counts | null;
  corpusCounts: CorpusCounts;
  corpusCites: CorpusCite[];
  legalCites: LegalCite[];
};

export function summarizeCitations(
  report: CitationReport | null | undefined,
  corpus: Pick<CorpusCiteChecks, "cites"> | null | undefined,
): CitationSummary {
  const corpusCites = distinct(corpus?.cites ?? []);
  const corpusCounts = countCorpus(corpusCites);
  // The check of holdings reads the opinions, and looks for the quoted words there. Of parallel citations only the first
  // has a holding; all lead to the same opinion.
  const hasQuotes = ({ raw, url }: LegalCite) =>
    report?.holdings?.find((holding) => holding.cite === raw || (url !== undefined && holding.url === url))
      ?.quotesFound;
  const legalCites = (report?.legalCites ?? [])
    .filter((cite) => corpusCounts.total === 0 || !isStatutePlaceholder(cite))
    .map((cite): LegalCite => {
      if (!cite.quoteUnchecked) return cite;
      const found = hasQuotes(cite);
      return found ? { ...cite, quoteUnchecked: false } : { ...cite, lacksQuote: found === false };
    });
  const counts = report ? countReport(report, legalCites) : null;
  const taken = counts && counts.total > 0 ? counts : undefined;
  const problems = (taken?.problems ?? 0) + corpusCounts.problems;
  const reviews = (taken?.reviews ?? 0) + corpusCounts.review;
  const total = (taken?.total ?? 0) + corpusCounts.total;
  const { notOnFile } = corpusCounts;
  const all = total === 1 ? "1 verified" : `All ${total} verified`;
  const unchecked = [
    taken?.legalUnpaged && ` · ${pagesUnchecked(taken.legalUnpaged)}`,
    taken?.testimonyUnchecked && ` · ${testimonyUnchecked(taken.testimonyUnchecked)}`,
  ]
    .filter(Boolean)
    .join("");
  const clearLabel = (notOnFile > 0 ? `${total - notOnFile} verified · ${notOnFile} not on file` : all) + unchecked;
  const allClear = problems === 0 && reviews === 0;
  const open = [
    problems > 0 && `${problems} to fix`,
    reviews > 0 && `${reviews} to verify`,
    notOnFile > 0 && `${notOnFile} not on file`,
  ].filter(Boolean);
  return {
    visible: total > 0,
    hasReport: taken !== undefined,
    total,
    problems,
    reviews,
    // Nobody has seen a law that isn't on file.
    tone: problems > 0 ? "red" : reviews + notOnFile > 0 ? "amber" : "green",
    allClear,
    clearLabel,
    label: allClear ? clearLabel : open.join(" · ") + unchecked,
    segments: taken ? buildSegments(taken, corpusCounts) : [],
    counts,
    corpusCounts,
    corpusCites,
    legalCites,
  };
}

function distinct(cites: readonly CorpusCite[]): CorpusCite[] {
  const seen = new Map<string, CorpusCite>();
  for (const cite of cites) {
    const text = JSON.stringify(cite);
    if (!seen.has(text)) seen.set(text, cite);
  }
  return [...seen.values()];
}

/** A statute that reached the check of cases, which can't tell anything about it. */
export const isStatutePlaceholder = ({ status, detail }: Pick<LegalCite, "status" | "detail">): boolean =>
  status === "unverifiable" && /statute\/rule — not in the case-law database/i.test(detail ?? "");

/** Most sources don't tell which pages a case has: no reason for alarm, and none to be silent. */
const pagesUnchecked = (cases: number): string => `pages of ${counted(cases, "case")} not checked`;

/** "Dale Dep. 42:7" behind words of the paper's own: only whoever opens the transcript knows whether it says so there. */
const testimonyUnchecked = (cites: number): string => `${counted(cites, "transcript cite")} not checked`;

const isQuoteOpen = ({ quoteUnchecked }: { quoteUnchecked?: boolean | undefined }) => quoteUnchecked === true;

const count = <Row, Key extends keyof Row>(rows: readonly Row[], key: Key, ...values: Row[Key][]): number =>
  rows.filter((row) => values.includes(row[key])).length;

/** Any other reason why nobody checked a law, such as a source that didn't answer, is one to look it up by hand. */
export const isNotOnFile = ({ verdict, detail, coverageMiss, quoteUnchecked }: CorpusCite): boolean =>
  verdict === "unverifiable" && !quoteUnchecked && (coverageMiss === true || !detail);

function countCorpus(cites: readonly CorpusCite[]) {
  const verified = count(cites, "verdict", "verified");
  const problems = count(cites, "verdict", "misquoted", "not_found");
  const notOnFile = cites.filter(isNotOnFile).length;
  const review = cites.length - verified - problems - notOnFile;
  return { total: cites.length, verified, problems, review, notOnFile };
}

function countReport(report: CitationReport, legalCites: readonly LegalCite[]) {
  const { recordCites, placeholderCount, proseQuotes = [], holdings = [], testimonyUnchecked = 0 } = report;
  const recordVerified = count(recordCites, "status", "verified");
  const recordUncompared = recordCites.filter(isUncompared).length;
  const recordFlagged = recordCites.length - recordVerified - recordUncompared;
  const legalNotFound = count(legalCites, "status", "not_found");
  // That a case exists says nothing of the words quoted from it.
  const legalUncompared = legalCites.filter((cite) => cite.status === "verified" && isQuoteOpen(cite)).length;
  const legalUnpaged = legalCites.filter((cite) => cite.status === "verified" && cite.pageUnchecked).length;
  const legalReview = count(legalCites, "status", "ambiguous", "unverifiable") + legalUncompared;
  const quoteNotFound = count(proseQuotes, "status", "not_found");
  const quoteUnattributed = count(proseQuotes, "status", "unattributed", "unverifiable");
  const holdingSupports = count(holdings, "verdict", "supports");
  const holdingContradicts = count(holdings, "verdict", "contradicts", "unrelated");
  const holdingReview = holdings.length - holdingSupports - holdingContradicts;
  return {
    total: recordCites.length + legalCites.length + placeholderCount + proseQuotes.length + holdings.length,
    recordVerified,
    recordFlagged,
    recordUncompared,
    testimonyUnchecked,
    legalVerified: count(legalCites, "status", "verified") - legalUncompared,
    legalNotFound,
    legalUnpaged,
    legalReview,
    quoteVerified: count(proseQuotes, "status", "verified"),
    quoteNotFound,
    quoteUnattributed,
    holdingSupports,
    holdingContradicts,
    holdingReview,
    holdingUngrounded: count(holdings, "grounded", false),
    placeholderCount,
    problems: recordFlagged + legalNotFound + quoteNotFound + holdingContradicts,
    reviews: recordUncompared + legalReview + placeholderCount + quoteUnattributed + holdingReview,
  };
}

export function buildSegments(counts: Counts, corpus: CorpusCounts): CitationSegment[] {
  const verify = counts.legalReview + corpus.review;
  const authorities = `${counted(counts.legalVerified, "authority", "authorities")} ✓`;
  const rows: [number, string, CitationSegment["kind"]][] = [
    [counts.recordVerified, `${counted(counts.recordVerified, "record cite")} ✓`, "ok"],
    [counts.recordFlagged, `${counted(counts.recordFlagged, "record cite")} ✗`, "bad"],
    [counts.recordUncompared, `${counted(counts.recordUncompared, "record cite")} — review ⚠`, "warn"],
    [counts.testimonyUnchecked, testimonyUnchecked(counts.testimonyUnchecked), "note"],
    [corpus.verified, `${counted(corpus.verified, "statute")} ✓`, "ok"],
    [corpus.problems, `${counted(corpus.problems, "statute quote")} ✗`, "bad"],
    [corpus.notOnFile, `${counted(corpus.notOnFile, "statute")} not on file`, "note"],
    [counts.legalVerified, authorities, "ok"],
    [counts.legalUnpaged, pagesUnchecked(counts.legalUnpaged), "note"],
    [counts.legalNotFound, `${counts.legalNotFound} not found ✗`, "bad"],
    [counts.holdingSupports, `${counted(counts.holdingSupports, "holding")} ✓`, "ok"],
    [counts.holdingContradicts, `${counted(counts.holdingContradicts, "holding")} ✗`, "bad"],
    [counts.holdingReview, `${counted(counts.holdingReview, "holding")} — review`, "warn"],
    [counts.holdingUngrounded, `${counts.holdingUngrounded} without an opinion quote`, "warn"],
    [counts.quoteVerified, `${counted(counts.quoteVerified, "quote")} ✓`, "ok"],
    [counts.quoteNotFound, `${counted(counts.quoteNotFound, "quote")} ✗`, "bad"],
    [counts.quoteUnattributed, `${counted(counts.quoteUnattributed, "quote")} — review ⚠`, "warn"],
    [verify, `${verify} verify ⚠`, "warn"],
    // Green alone would let a paper pass that still lacks its authorities.
    [counts.placeholderCount, `${counted(counts.placeholderCount, "authority", "authorities")} needed ⚠`, "warn"],
  ];
  return rows.flatMap(([number, text, kind]) => (number > 0 ? [{ text, kind }] : []));
}

/** Of a draft that people have written in since its check: any of what was true then may be false now. */
export function onlyFindings(summary: CitationSummary): CitationSummary {
  const edited = "edited since the check";
  return {
    ...summary,
    label: `${summary.label} · ${edited}`,
    segments: [...summary.segments.filter(({ kind }) => kind !== "ok"), { text: edited, kind: "note" }],
  };
}

const rankIn = (order: readonly string[]) => (value: string) => {
  const place = order.indexOf(value);
  return place < 0 ? order.length : place;
};
/** What needs work comes first. */
export const holdingRank = rankIn(["contradicts", "unrelated", "partial", "cannot_determine"]);
export const quoteRank = (status: string): number =>
  status === "not_found" ? 0 : ["unattributed", "unverifiable"].includes(status) ? 1 : 2;

export const citeLabel = ({ filename, raw, page }: Pick<RecordCite, "filename" | "raw" | "page">): string =>
  `${filename || raw}${page === undefined ? "" : ` · p.${page}`}`;

/** Since when the check of the words as they stand is awaited; nothing when it is there. */
export function awaitedSince(
  report: Pick<CitationReport, "recheckingSince"> | null,
  corpus: Pick<CorpusCiteChecks, "awaitingSince"> | null | undefined,
): number | undefined {
  // The statutes are checked on the computer that wrote the paper, and stand there before the cases are looked up.
  return report ? report.recheckingSince : corpus?.awaitingSince;
}

export const RECHECK_PATIENCE_MS = 10 * 60_000;
export type RecheckState = "current" | "checking" | "stale";

/** Whether the report speaks of the words as they stand now. */
export function recheckState(recheckingSince: number | undefined, now = Date.now()): RecheckState {
  if (recheckingSince === undefined) return "current";
  return now - recheckingSince < RECHECK_PATIENCE_MS ? "checking" : "stale";
}

/** What is said in place of a verdict while there is none on the words as they stand. */
export const RECHECK_TEXT = {
  checking: "Checking the saved version…",
  stale: "Not checked since the last save",
  edited: "Edited since they were checked",
} as const;
