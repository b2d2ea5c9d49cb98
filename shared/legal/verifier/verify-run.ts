/**
 * The settings of a citation check (for which date, which kinds, how long), and which results it keeps for the next.
 */
import type { ReportCaught } from "../../reports";
import type { CitationKind } from "../citations/citation";
import { cacheable } from "./cache-rules";
import type { DraftReading, DraftReadingOptions } from "./read-draft";
import type { HealthTally } from "./source-health";
import type { CitationTransport } from "./transport";
import type { CitationVerdict, SourceHealthTally, VerdictCache } from "./verdict";

export type CitationVerifierDeps = {
  transport: CitationTransport;
  cache?: VerdictCache;
  onSourceHealth?: (tally: SourceHealthTally) => void;
  /** Reads long drafts where that doesn't hold up the caller. */
  readDraft?: (text: string, options: DraftReadingOptions) => Promise<DraftReading>;
  reportCaught?: ReportCaught;
};

export type CitationVerifyOptions = {
  assumeIrcForBareSections?: boolean;
  /** The day, as "YYYY-MM-DD", for which statutes and rules are checked; today's law when absent. */
  asOf?: string;
  /** What the statute corpus carries, as "fl:statutes"; when absent, everything is asked for. */
  coverage?: ReadonlySet<string>;
  onlyKinds?: ReadonlySet<CitationKind>;
  now?: number;
  /** What the sources have not answered by then stays unconfirmed. */
  timeLimitMs?: number;
};

/** What the steps of one verification share. */
export type Run = CitationVerifierDeps & CitationVerifyOptions & { now: number; health: HealthTally };

/** Keeps the verdicts about which nothing is in doubt for the next time. */
export function remember({ cache, now }: Run, verdicts: readonly { id: string; verdict: CitationVerdict }[]): void {
  const kept = verdicts.flatMap(({ id, verdict }) => {
    const copy = cacheable(verdict, now);
    return copy ? [[id, copy] as const] : [];
  });
  if (cache?.setAll) cache.setAll(kept);
  else for (const [id, copy] of kept) cache?.set(id, copy);
}
