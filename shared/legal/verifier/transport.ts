/** What a citation check can ask the research sources, and how an outage is told from "there is no such case". */
import type { CaseByNameRow } from "./cases/case-resolver-answer";

/** `code` tells an outage from a refusal, so that neither is taken for a citation that does not exist. */
export type TransportFailure = { error: string; code?: string };

export type SourceAnswer = { status: number; body: string };

/** Without an address where the opinion can be read nowhere that is known. */
export type CaseCandidate = {
  clusterId: number;
  caseName: string;
  url?: string;
  /** The pages at which it begins, where the index says so. */
  citations?: readonly string[];
};

/** What the case index says about one citation. */
export type CaseLookupRow = {
  citation: string;
  /** 200 one opinion, 300 several, 404 none, 400 an unknown reporter or form; 0 when the answer gave no number. */
  status: number;
  caseName?: string;
  /** When the first of its opinions was decided, where the index says so. */
  year?: number;
  /** Who decided it, as a citation names the court, where the index says so. */
  court?: string;
  /** Where the next case begins that is known in the volume. */
  nextCaseAt?: number;
  /** Its own last page, where the text of the opinion marks its pages. */
  lastPage?: number;
  normalized?: string[];
  candidates: CaseCandidate[];
  reason?: string;
  source?: "stattera" | "courtlistener";
};

export type CaseNameQuery = { name: string; court: string; year?: number };

/** The research sources behind the gateway. No member ever throws. */
export type CitationTransport = {
  /** Asks one connector for one key; answers every status but those of a refusal. */
  probe(connector: string, key: string): Promise<SourceAnswer | TransportFailure>;
  lookupCaseCitations(citations: string[]): Promise<CaseLookupRow[] | TransportFailure>;
  resolveCaseByName?(query: CaseNameQuery): Promise<CaseByNameRow[] | TransportFailure>;
  citationForms?(): Promise<SourceAnswer | TransportFailure>;
  /** The words of an opinion, with "*560" where a page begins; without any where the source has none. */
  readOpinion?(clusterId: number): Promise<{ text?: string } | TransportFailure>;
};
