/** What the check of a citation can come to: verified, not found, ambiguous, misquoted or unverifiable. */
import type { CitationKind, ParsedCitation } from "../citations/citation";

export const VERDICTS = ["verified", "not_found", "ambiguous", "misquoted", "unverifiable"] as const;
export type Verdict = (typeof VERDICTS)[number];

export type CitationSource = "courtlistener" | "stattera" | "uscode" | "ecfr" | "irs" | "none";

/** Which text a source served, in its own words. */
export type Provenance = { sourceUrl?: string; versionLabel?: string; contentHash?: string; retrievedAt?: string };

/** What checking one citation of a text came to. */
export type CitationVerdict = Omit<ParsedCitation, "kind"> & {
  kind: CitationKind | "other";
  verdict: Verdict;
  /** Who said so; "none" when nobody was asked. */
  source: CitationSource;
  /** For the attorney. */
  detail?: string;
  /** For the assistant: what to do next, naming the tool. */
  agentHint?: string;
  normalized?: string;
  clusterId?: number;
  /** Where the opinion can be read online. */
  url?: string;
  /** What the source calls the case. */
  caseName?: string;
  foundByName?: boolean;
  /** Found by name, and the name alone does not tell which case is meant. */
  nameUnconfirmed?: boolean;
  /** Volume and page belong to another case than the draft names. */
  caseNameMismatch?: boolean;
  /** The index no longer carries this reporter for that year. */
  caseIndexGap?: boolean;
  /** The source holds no edition for this citation, date or jurisdiction. */
  coverageMiss?: boolean;
  /** The section or case exists, and the words quoted from it were compared with nothing. */
  quoteUnchecked?: boolean;
  /** The case exists, and nobody looked whether it has the page that is cited. */
  pageUnchecked?: boolean;
  /** Of a case, where the text of its opinion marks its pages. */
  lastPage?: number;
  sourceFailure?: string;
  corpus?: "statutes" | "regulations" | "rules";
  temporalBasis?: string;
  disclaimer?: string;
  provenance?: Provenance;
  citationDisplay?: string;
  catchline?: string;
  pinpointsFound?: string[];
  pinpointsMissing?: string[];
  /** Only on the copy kept in the cache: milliseconds since 1970. */
  checkedAt?: number;
};

export type CachedVerdict = Omit<CitationVerdict, "occurrences">;

/** The verdicts of one matter that may be used again. */
export type VerdictCache = {
  get(id: string): CachedVerdict | undefined;
  set(id: string, verdict: CachedVerdict): void;
  /** Many at once, where keeping each by itself would take long. */
  setAll?(verdicts: readonly (readonly [id: string, verdict: CachedVerdict])[]): void;
};

/** How the sources answered during one verification. */
export type SourceHealthEntry = {
  source: CitationSource;
  attempted: number;
  answered: number;
  failed: number;
  failures: Record<string, number>;
  statuses?: Record<string, number>;
};
export type SourceHealthTally = { entries: SourceHealthEntry[]; hasTotalFailure: boolean; cacheHits: number };
