import { createSourceDesk } from "./ask-sources";
import { affirmedClaim, cacheId, isDateSensitive, pinpointClaim, servableFromCache, unclearClaim } from "./cache-rules";
import { DATABASE_CITE, judgeCases, judgeIncomplete, type PendingCase } from "./cases/judge-cases";
import { judgeMissingPart } from "./laws/constitution-parts";
import { type Judged, judgeLaw, UNLOCATED_DETAIL } from "./laws/judge-law";
import { ensureLiveRuleForms } from "./laws/live-rule-forms";
import { quoteUnplaced } from "./laws/statute-verdicts";
import { judgeLoose } from "./quotes/judge-uncited-quotes";
import { type DraftCitation, type DraftReading, furtherPages, readDraft } from "./read-draft";
import { createHealthTally } from "./source-health";
import { judgeUnread } from "./unread-authorities";
import type { CitationVerdict } from "./verdict";
import { type CitationVerifierDeps, type CitationVerifyOptions, type Run, remember } from "./verify-run";

/**
 * Checks every citation of a text against its source. Nothing is called verified that its source did not confirm, and
 * nothing is called missing because a source was silent.
 */
export async function verifyCitationsInText(
  text: string,
  deps: CitationVerifierDeps,
  options: CitationVerifyOptions = {},
): Promise<CitationVerdict[]> {
  await ensureLiveRuleForms(deps.transport, deps.reportCaught);
  const reading = await (deps.readDraft ?? readDraft)(text, readingOptions(options));
  return verifyDraft(reading, deps, options);
}

export function readingOptions({ assumeIrcForBareSections, onlyKinds }: CitationVerifyOptions) {
  return { ...(assumeIrcForBareSections && { assumeIrcForBareSections }), ...(onlyKinds && { onlyKinds }) };
}

export async function verifyDraft(
  { citations, loose, missingParts, unread }: DraftReading,
  deps: CitationVerifierDeps,
  options: CitationVerifyOptions = {},
): Promise<CitationVerdict[]> {
  const sources = createSourceDesk(deps.transport, options.timeLimitMs);
  const run: Run = {
    ...options,
    ...deps,
    transport: sources,
    now: options.now ?? Date.now(),
    health: createHealthTally(),
  };
  const pending: PendingCase[] = [];
  const lasting: { id: string; verdict: CitationVerdict }[] = [];
  const laws: JudgedLaw[] = [];
  const judge = async (item: DraftCitation): Promise<CitationVerdict[]> => {
    const { citation, claims, caseInDraft } = item;
    const allClaims = caseInDraft
      ? []
      : [
          ...claims.spans,
          ...claims.unclear.map(unclearClaim),
          ...claims.affirmed.map(affirmedClaim),
          ...(citation.pinpoints ?? []).map(pinpointClaim),
        ];
    const id = cacheId(citation, run.asOf, allClaims, caseInDraft?.captionKey);
    const stored = (claims.unlocated && !caseInDraft) || citation.databaseCite ? undefined : run.cache?.get(id);
    const isAsOf = run.asOf !== undefined && isDateSensitive(citation);
    if (stored && servableFromCache(stored, citation.kind, isAsOf, run.now)) {
      run.health.noteCacheHit();
      const verdict = { ...stored, raw: citation.raw, occurrences: citation.occurrences };
      delete verdict.checkedAt;
      if (!caseInDraft) laws.push({ item, verdict });
      return [verdict];
    }
    if (!caseInDraft) {
      const { isLasting, ...judged } = await judgeLaw(item, run);
      if (isLasting) lasting.push({ id, verdict: judged.verdict });
      laws.push({ item, ...judged });
      return [judged.verdict];
    }
    if (citation.databaseCite) return [{ ...citation, ...DATABASE_CITE }];
    if (citation.incomplete) return [{ ...citation, ...(await judgeIncomplete(citation.raw, caseInDraft, run)) }];
    pending.push({ citation, caseInDraft, id });
    return [];
  };

  try {
    const settled = Promise.all(citations.map(judge));
    // By now every case that has to be looked up is in the list.
    const [others, cases] = await Promise.all([settled, judgeCases(pending, run)]);
    remember(run, lasting);
    const placed = findPlaced(laws);
    const doubted = findUnplaced(laws, placed);
    const judged = others.flat().map((verdict) => doubted.get(verdict) ?? verdict);
    return [
      ...withUncompared([...judged, ...cases], citations, placed),
      ...judgeLoose(loose),
      ...missingParts.map(judgeMissingPart),
      ...unread.map(judgeUnread),
    ];
  } finally {
    sources.close();
    tellHealth(run);
  }
}

type JudgedLaw = Pick<Judged, "verdict" | "unplaced"> & { item: DraftCitation };

/** Whether quotations were compared with the law's own words, also where something else about it is wrong. */
const isTextServed = ({ verdict, source, pinpointsMissing }: CitationVerdict) =>
  source === "stattera" && (verdict === "verified" || verdict === "misquoted" || pinpointsMissing !== undefined);

/** Quotations that stand in one of the laws beside them. */
function findPlaced(laws: readonly JudgedLaw[]): ReadonlySet<string> {
  return new Set(
    laws.flatMap(({ item, verdict, unplaced = [] }) =>
      isTextServed(verdict) ? item.claims.unclear.filter((quotation) => !unplaced.includes(quotation)) : [],
    ),
  );
}

/** A quotation beside several sections may be from any of them; where it is in none, it is checked for none. */
function findUnplaced(laws: readonly JudgedLaw[], placed: ReadonlySet<string>): Map<CitationVerdict, CitationVerdict> {
  return new Map(
    laws.flatMap(({ verdict, unplaced = [] }) => {
      const quotation = unplaced.find((each) => !placed.has(each));
      return quotation ? [[verdict, quoteUnplaced(verdict, quotation)] as const] : [];
    }),
  );
}

/** The index confirms a case, and serves no words to compare, and mostly no pages. */
function withUncompared(
  verdicts: CitationVerdict[],
  citations: readonly DraftCitation[],
  placed: ReadonlySet<string>,
): CitationVerdict[] {
  const quoted = new Set(
    citations.flatMap(({ citation, claims }) =>
      citation.kind === "case" &&
      (claims.unlocated || claims.spans[0] || claims.unclear.some((quotation) => !placed.has(quotation)))
        ? [citation.raw]
        : [],
    ),
  );
  const pages = citations.flatMap(({ citation, caseInDraft }) =>
    caseInDraft ? furtherPages(citation.raw, caseInDraft).map((each) => ({ ...each, raw: citation.raw })) : [],
  );
  const startsOf = (each: readonly CitationVerdict[]) =>
    new Set(each.flatMap(({ occurrences }) => occurrences.map(({ start }) => start)));
  const doubted = startsOf(verdicts.filter(({ verdict }) => verdict !== "verified"));
  return verdicts.map((verdict) => {
    if (verdict.verdict !== "verified" || verdict.kind !== "case") return verdict;
    const { detail = "The case exists", clusterId, foundByName, lastPage } = verdict;
    const quoteUnchecked = quoted.has(verdict.raw);
    const isPageOpen = pages.some(
      ({ raw, start, page }) => raw === verdict.raw && !doubted.has(start) && (!lastPage || page > lastPage),
    );
    const notes = [
      ...(quoteUnchecked ? ["the words quoted from it were NOT compared with the opinion"] : []),
      // Of a case that only its name found, this is said already.
      ...(isPageOpen && !foundByName ? ["page not checked"] : []),
    ];
    return {
      ...verdict,
      ...(quoteUnchecked && { quoteUnchecked }),
      ...((isPageOpen || foundByName) && { pageUnchecked: true }),
      ...(notes.length > 0 && { detail: `${detail.replace(/(?<= gives)\.$/, "")} — ${notes.join("; ")}.` }),
      ...(quoteUnchecked && clusterId !== undefined && { agentHint: `Compare them with readOpinion(${clusterId}).` }),
    };
  });
}

function tellHealth({ onSourceHealth, health, reportCaught }: Run): void {
  const tally = health.total();
  if (!tally) return;
  try {
    onSourceHealth?.(tally);
  } catch {
    reportCaught?.("citations-health", "host-callback-threw");
  }
}

export function isUnlocatedQuote({ verdict, detail }: CitationVerdict): boolean {
  return verdict === "unverifiable" && detail === UNLOCATED_DETAIL;
}

export function isQuoteUnchecked({ verdict, quoteUnchecked }: CitationVerdict): boolean {
  return verdict === "unverifiable" && quoteUnchecked === true;
}

export function isDatabaseCite({ kind, databaseCite }: CitationVerdict): boolean {
  return kind === "case" && databaseCite === true;
}
