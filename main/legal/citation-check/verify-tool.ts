/**
 * The assistant's tool that checks the citations of a text: whether each authority exists, and says what is quoted
 * from it.
 */
import { z } from "zod";
import { inTime } from "../../../shared/in-time";
import { DAY_FORM } from "../../../shared/is-day";
import { MAX_CITE_CHECK_CHARS } from "../../../shared/legal/cite-check-limit";
import { ensureLiveRuleForms } from "../../../shared/legal/verifier/laws/live-rule-forms";
import { fetchCoverageSet } from "../../../shared/legal/verifier/laws/statute-verdicts";
import type { CitationTransport } from "../../../shared/legal/verifier/transport";
import type { CitationVerdict, Verdict, VerdictCache } from "../../../shared/legal/verifier/verdict";
import { readingOptions, verifyDraft } from "../../../shared/legal/verifier/verify";
import { buildTool } from "../../agent/tool";
import { reportCaught } from "../../shell/report";
import { readDraftAside } from "./read-aside";
import { UNRECOGNIZED_RULE_NOTE } from "./unrecognized-court-rules";
import { verifyCitationsPrompt } from "./verify-citations-prompt";

/**
 * Tallies for one jurisdiction. Each counted check lands in exactly one of the other three
 * numbers, so verified, misquoted and notFound add up to checks; an ambiguous verdict is counted
 * as verified.
 */
export type StatuteCheckCount = {
  jurisdiction: string;
  checks: number;
  verified: number;
  misquoted: number;
  notFound: number;
};

/**
 * What the host supplies. The whole object is also handed to verifyDraft. The two record callbacks
 * are optional, are not called with an empty list, and may throw without harming the result.
 */
export type CitationToolDeps = {
  transport: CitationTransport;
  cache: VerdictCache;
  /** Whether the assistant also has the tool that finds a case by its name. */
  hasFindCase?: boolean;
  /**
   * Gets the key of each coverage miss, such as "nc:1-15", or the citation as written where there
   * is no key; at most MAX_UNRESOLVED in one call.
   */
  recordUnresolved?: (patterns: string[]) => void;
  recordStatuteChecks?: (counts: StatuteCheckCount[]) => void;
};

const TIMEOUT_MS = 60_000;
const MAX_UNRESOLVED = 50;
/**
 * Six hours, counted from the moment of asking and not from the answer.
 */
const COVERAGE_TTL_MS = 6 * 3_600_000;

const input = z.object({
  text: z
    .string()
    .min(3)
    .max(MAX_CITE_CHECK_CHARS)
    .describe("The text containing the citations: a draft, a section or a bare citation list"),
  assumeIrc: z
    .boolean()
    .optional()
    .describe(
      'Treat bare "Section 355(b)" references as Internal Revenue Code sections. A convention of tax documents: set it only for a tax matter',
    ),
  asOf: z
    .string()
    .regex(DAY_FORM)
    .optional()
    .describe("As-of date for statute checks, the matter's operative date; omit for current law"),
});

export const createVerifyCitationsTool = (deps: CitationToolDeps) =>
  buildTool({
    name: "verifyCitations",
    userFacingName: () => "Verify citations",
    isReadOnly: true,
    isConcurrencySafe: true,
    untrustedOutput: true,
    timeout: TIMEOUT_MS,
    prompt: () => {
      // An explicit false from the host wins; only when the setting is absent does the transport's
      // own ability to find a case by name decide.
      const hasFindCase = deps.hasFindCase ?? deps.transport.resolveCaseByName !== undefined;
      return verifyCitationsPrompt(hasFindCase ? "findCase" : "legalResearch");
    },
    inputSchema: () => input,
    async *call({ text, assumeIrc = false, asOf }) {
      yield { type: "citations", stage: "verifying" };
      const held = await cachedCoverage(deps.transport);
      // A missing date or coverage set leaves its key out altogether. The same options shape both
      // the reading and the verification, so the two cannot disagree about bare sections or the
      // date.
      const options = {
        assumeIrcForBareSections: assumeIrc,
        ...(asOf && { asOf }),
        ...(held && { coverage: held }),
      };
      // Awaited before the reading, because it is the reading that separates unrecognized rules
      // from the citations that get a verdict.
      await ensureLiveRuleForms(deps.transport, reportCaught);
      const reading = await readDraftAside(text, readingOptions(options));
      const verdicts = await verifyDraft(reading, deps, options);
      const unrecognized = reading.unrecognizedRules;

      // A coverage miss is a flag beside the verdict, so this list is not the same as the
      // unverifiable or the not_found ones.
      const unresolved = verdicts.filter((verdict) => verdict.coverageMiss).map(({ key, raw }) => key ?? raw);
      tell(deps.recordUnresolved, unresolved.slice(0, MAX_UNRESOLVED));
      // Both lists must be empty: a text whose only citation is an unrecognized rule still gets a
      // line and a note.
      if (verdicts.length + unrecognized.length === 0) {
        return { summary: "No legal citations found in the text.", verdicts: [] };
      }
      tell(deps.recordStatuteChecks, statuteCheckCounts(verdicts));

      const count = (wanted: Verdict) => verdicts.filter(({ verdict }) => verdict === wanted).length;
      // Unrecognized rules have no verdict object, so they are added by hand here and in the
      // total. With four verdicts, three of them verified and one unverifiable, plus one such
      // rule, the summary says 5 citations, 3 verified and 2 unverifiable.
      const unverifiable = count("unverifiable") + unrecognized.length;
      return {
        summary: `${verdicts.length + unrecognized.length} citations — ${count("verified")} verified, ${count("not_found")} not found, ${count("misquoted")} misquoted, ${count("ambiguous")} ambiguous, ${unverifiable} unverifiable.`,
        verdicts: [
          ...verdicts.map(verdictLine),
          ...unrecognized.map(
            ({ raw }) => `? [unverifiable] (court_rule, not recognized) ${raw} — ${UNRECOGNIZED_RULE_NOTE}`,
          ),
        ],
        note: closingNote({
          wrong: count("not_found") + count("misquoted"),
          unverifiable,
          ambiguous: count("ambiguous"),
          uncompared: verdicts.filter(({ verdict, quoteUnchecked }) => verdict === "verified" && quoteUnchecked).length,
          unpaged: verdicts.filter(({ verdict, pageUnchecked }) => verdict === "verified" && pageUnchecked).length,
        }),
      };
    },
  });

/** Telling the makers how checks went must never cost the user a verdict. */
function tell<Item>(record: ((items: Item[]) => void) | undefined, items: Item[]): void {
  // With nothing to tell, the callback is not called at all.
  if (items.length === 0) return;
  try {
    record?.(items);
  } catch {
    // Only a fixed reason is reported; the thrown error itself is not passed on.
    reportCaught("citations-telemetry", "host-callback-threw");
  }
}

/**
 * Picks a single note by gravity, so the order of the tests is the rule: one wrong citation among
 * ten unverifiable ones yields only the first note. The last two counts cover verified citations
 * whose quotation or page was not checked, and they matter only when nothing worse was found.
 */
function closingNote(count: Record<"wrong" | "unverifiable" | "ambiguous" | "uncompared" | "unpaged", number>): string {
  const { wrong, unverifiable, ambiguous, uncompared, unpaged } = count;
  if (wrong > 0) {
    return "not_found citations are presumed fabricated and misquoted ones contradict the source text — remove or fix them before delivery.";
  }
  if (unverifiable > 0) {
    return "Flag unverifiable citations [AUTHORITY NEEDED: verify manually] — for state statutes this means could-not-verify, never does-not-exist.";
  }
  if (ambiguous > 0) return "ambiguous citations are not verified — confirm each one as its line says before delivery.";
  if (uncompared > 0) {
    return "All citations exist, but the words quoted from cases were NOT compared — read each opinion (readOpinion) and quote it exactly before delivery.";
  }
  return unpaged > 0
    ? "All citations exist. Where a line says so, the page cited was not checked."
    : "All citations verified.";
}

/** One for the whole process. A failed answer is kept as well: without it nothing is held back from checking. */
let coverage: { held: ReadonlySet<string> | undefined; at: number; inflight?: Promise<void> } | undefined;
const LONGEST_COVERAGE_WAIT_MS = 5000;

/**
 * Returns the coverage set, asking for it on the first call and again once it is six hours old.
 * While a new request runs, the earlier set stays available as a fallback.
 */
async function cachedCoverage(transport: CitationTransport): Promise<ReadonlySet<string> | undefined> {
  if (!coverage || Date.now() - coverage.at >= COVERAGE_TTL_MS) {
    // The time is taken before the request, and the old set is carried along. A failed answer
    // keeps the same time, so it too stands for six hours before the next attempt.
    const asked = { held: coverage?.held, at: Date.now() };
    const inflight = fetchCoverageSet(transport, reportCaught).then((held) => {
      coverage = { held, at: asked.at };
    });
    // Stored before anything is awaited, so calls that arrive meanwhile find a fresh time and
    // share this request instead of sending their own. The handler above can only run later, and
    // it replaces this entry with one that has no inflight.
    coverage = { ...asked, inflight };
  }
  if (coverage.inflight) await inTime(coverage.inflight, LONGEST_COVERAGE_WAIT_MS);
  // Read again after the wait, because the handler has replaced the variable if the answer came.
  // Otherwise this is the older set, or undefined on the very first request.
  return coverage.held;
}

/**
 * Typed by Verdict, so a new verdict does not compile until it has a mark.
 */
const MARKS: Record<Verdict, string> = {
  verified: "✓",
  not_found: "✗",
  misquoted: "≠",
  ambiguous: "≈",
  unverifiable: "?",
};

export function verdictLine(verdict: CitationVerdict): string {
  const { kind, source, raw, detail, agentHint, normalized, disclaimer, pinpoints = [] } = verdict;
  // The order is fixed, and pieces that are undefined or empty drop out.
  const extra = [
    detail,
    agentHint && `next: ${agentHint}`,
    normalized && `normalized: ${normalized}`,
    disclaimer && `source note: ${disclaimer}`,
  ].filter(Boolean);
  // Only court rules get their pinpoints added, and only those that the citation does not already
  // contain: "Fed. R. Civ. P. 12" with "(b)(6)" becomes "Fed. R. Civ. P. 12 (b)(6)".
  const subdivisions = kind === "court_rule" ? pinpoints.filter((pinpoint) => !raw.includes(pinpoint)) : [];
  const cited = [raw, subdivisions.join(", ")].filter(Boolean).join(" ");
  const line = `${MARKS[verdict.verdict]} [${verdict.verdict}] (${kind} via ${source}) ${cited}`;
  return extra.length > 0 ? `${line} — ${extra.join(" · ")}` : line;
}

const FEDERAL_LAW: ReadonlySet<string> = new Set(["usc", "irc", "cfr", "treas_reg"]);

/** How definite the corpus's answers were, by jurisdiction. */
function statuteCheckCounts(verdicts: readonly CitationVerdict[]): StatuteCheckCount[] {
  const counts = new Map<string, StatuteCheckCount>();
  for (const { kind, verdict, source, jurisdiction: own, coverageMiss } of verdicts) {
    // State statutes count under their own jurisdiction, federal law under "us" and only when
    // stattera answered. Cases and court rules get undefined here and are skipped below.
    const jurisdiction =
      kind === "state_statute" ? own : FEDERAL_LAW.has(kind) && source === "stattera" ? "us" : undefined;
    // An answer that says nothing definite is not counted. Whatever reaches the last branch below
    // is therefore a coverage miss.
    const isDefinite = coverageMiss || verdict === "verified" || verdict === "ambiguous" || verdict === "misquoted";
    if (!jurisdiction || !isDefinite) continue;
    const row = counts.get(jurisdiction) ?? { jurisdiction, checks: 0, verified: 0, misquoted: 0, notFound: 0 };
    counts.set(jurisdiction, row);
    row.checks++;
    if (verdict === "verified" || verdict === "ambiguous") row.verified++;
    else if (verdict === "misquoted") row.misquoted++;
    else row.notFound++;
  }
  // Rows come in the order in which each jurisdiction first appeared among the verdicts.
  return [...counts.values()];
}
