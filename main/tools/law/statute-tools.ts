/** The assistant's tools that look up a section of law, search statutes, and tell which jurisdictions are covered. */
import { z } from "zod";
import { DAY_FORM } from "../../../shared/is-day";
import { isInForce, notInForceAdvice, statusPhrase } from "../../../shared/legal/verifier/laws/statute-verdicts";
import type { CitationTransport, SourceAnswer } from "../../../shared/legal/verifier/transport";
import { buildTool, type ToolStream } from "../../agent/tool";
import { capText, reserializeJsonCapped } from "./source-answers";
import { CITATION_KEY, CORPUS_NAME, type CorpusManifestEntry, corpusSection, JURISDICTION } from "./statute-corpora";
import { lookupStatutePrompt, STATUTE_COVERAGE_PROMPT, searchStatutesPrompt } from "./statute-prompts";

/**
 * Only probe is taken from the transport, so a plain object with that one function is enough to
 * run the tools.
 */
export type StatuteDeps = Pick<CitationTransport, "probe"> & {
  /** The corpora served now; nothing before the corpus has told. */
  manifest?: () => readonly CorpusManifestEntry[] | undefined;
};

/**
 * Counted in characters, and used both for the text of one section and for the results of one
 * search.
 */
const BODY_CAP = 24_000;
const LOOKUP_TIMEOUT_MS = 30_000;
const SEARCH_TIMEOUT_MS = 50_000;
const COVERAGE_TIMEOUT_MS = 15_000;

const JURISDICTION_MESSAGE = "Jurisdiction is a two-letter code (us, nc, fl, az, …).";
/** The instructions name the matter's state as lawyers write it: "DE". */
const code = z.string().toLowerCase();
/**
 * The pattern sees the lowercased text because zod runs the steps in the order they are chained,
 * so "DE" is checked as "de".
 */
const jurisdiction = code
  .regex(JURISDICTION, JURISDICTION_MESSAGE)
  .describe("Two-letter code. Call statuteCoverage for the authoritative list instead of assuming from memory");
/**
 * The schema leaves a missing corpus undefined; lookup and search each fill in "statutes" when
 * they take their input apart.
 */
const corpus = z
  .string()
  .regex(CORPUS_NAME, "Corpus is a lowercase name (statutes, regulations, rules, …).")
  .optional()
  .describe("The corpora that stattera serves, with their key formats, are listed in this tool's description");
const asOf = z
  .string()
  .regex(DAY_FORM)
  .optional()
  .describe("The matter's operative date, so that the edition in force then is served; omit for current law");

/**
 * The citation may itself hold a colon, as in "2C:11-3", although colons also part the pieces of
 * the probe key.
 */
const lookupInput = z.object({
  jurisdiction,
  citation: z
    .string()
    .regex(CITATION_KEY)
    .describe('The section key as printed ("768.28", "42-418.112", "PEN-155.00", "2C:11-3", "5-100/1-1")'),
  corpus,
  asOf,
});
/**
 * Unlike a lookup, a search may span jurisdictions, so "all" is accepted beside the codes. "ALL"
 * passes too, being lowercased first.
 */
const searchInput = z.object({
  jurisdiction: code
    .regex(/^(?:[a-z]{2}|all)$/, JURISDICTION_MESSAGE)
    .describe('Two-letter code, or "all" for every jurisdiction'),
  query: z.string().min(3).max(200),
  corpus,
  asOf,
});
const coverageInput = z.object({
  jurisdiction: code.regex(JURISDICTION, JURISDICTION_MESSAGE).optional().describe("Omit for all coverage"),
});

/**
 * Spread into the three tools below: they only read, may run side by side, and return text that
 * comes from outside and is marked so.
 */
const shared = { isReadOnly: true, isConcurrencySafe: true, untrustedOutput: true } as const;
/**
 * The progress event sent before a probe; connector is the same name that the probe is given.
 */
const searching = (connector: string) => ({ type: "research", stage: "searching", connector });

/** A missing manifest is no reason to fail a lookup. */
function manifestOf({ manifest }: StatuteDeps) {
  // A manifest that throws is treated like one that hasn't come: the prompt is built without it
  // and dates for constitutions are withheld.
  try {
    return manifest?.();
  } catch {
    return undefined;
  }
}

/** Constitutions have no dated editions, unless the corpus says that they do. */
function effectiveAsOf(deps: StatuteDeps, corpusName: string, date: string | undefined) {
  // For "constitutions" with "2020-01-01" and no manifest the result is no date and isWithheld
  // true. For "rules" the same date passes through. Without an asked date nothing is withheld, so
  // no remark about it appears later.
  const isWithheld = date !== undefined && corpusName === "constitutions" && !manifestOf(deps);
  return { date: isWithheld ? undefined : date, isWithheld };
}

export const createLookupStatuteTool = (deps: StatuteDeps) =>
  buildTool({
    ...shared,
    name: "lookupStatute",
    userFacingName: () => "Look up statute",
    timeout: LOOKUP_TIMEOUT_MS,
    // The manifest is read when the prompt is asked for, not when the tool is built, so corpora
    // that become known later are still listed.
    prompt: () => lookupStatutePrompt(corpusSection(manifestOf(deps))),
    inputSchema: () => lookupInput,
    // What is yielded is progress; the returned value is the tool's result.
    async *call({ jurisdiction: place, citation, corpus: name = "statutes", asOf: wanted }): ToolStream {
      yield searching("statutes-lookup");
      const { date, isWithheld } = effectiveAsOf(deps, name, wanted);
      // The pieces are joined as place, corpus, citation and, if there is one, date:
      // "fl:constitutions:art-VII-5:2020-01-01". Without a date the piece is left out entirely, so
      // the key has no trailing colon.
      const answer = await deps.probe("statutes-lookup", [place, name, citation, ...(date ? [date] : [])].join(":"));
      if ("error" in answer) throw new Error(answer.error);
      // This has to come before the general status check: a 404 is an answer the model can act on,
      // whereas other statuses fail the call.
      if (answer.status === 404) return missedLookup(readError(answer));
      if (answer.status !== 200) throw new Error(`Statute source returned ${answer.status}.`);
      const { result } = readJson<{ result?: StatuteRecord }>(
        answer.body,
        "Statute source returned an unreadable (non-JSON) response — try again.",
      );
      // A 200 without a result is described as an empty record, so the fallbacks in describeRecord
      // apply.
      return describeRecord(result ?? {}, isWithheld);
    },
  });

/**
 * The shape is a cast over parsed JSON and is not checked at run time, which is why the fields are
 * optional and are read with fallbacks.
 */
type StatuteRecord = {
  citation?: unknown;
  catchline?: string;
  status?: string;
  temporalBasis?: string;
  versionLabel?: string;
  historyNote?: string;
  note?: string;
  bodyText?: string;
  disclaimer?: string;
  notInForceNote?: string;
  /**
   * Only an explicit false leads to the as-of remark; a missing field says nothing about the date.
   */
  asOfApplied?: boolean;
};

/**
 * Ends in a blank because the pieces of the note are joined without a separator.
 */
const ASOF_NOT_APPLIED_NOTE =
  "stattera served CURRENT text: the as-of date could not be applied (this section has no dated edition that old). If the matter turns on the text at an earlier date, say so and flag it for the attorney. ";

/**
 * Turns a record into the tool's result and composes the note that governs its use. The source's
 * own note is taken as caveat, since note is the name of the composed text.
 */
function describeRecord(record: StatuteRecord, isDateWithheld: boolean) {
  const { citation, catchline, status, temporalBasis, versionLabel, historyNote, disclaimer, note: caveat } = record;
  const inForce = isInForce(status);
  // The order matters: the warning that a section is not in force comes first, and "Cite as"
  // appears only when it is in force. A repealed record with the note "Renumbered." gives the
  // warning, the caveat and "Text basis: unknown (current)", with no citation form between them.
  // Pieces that don't apply are empty strings and leave no gap.
  const note = [
    inForce
      ? ""
      : `NOT IN FORCE: ${record.notInForceNote?.trim() || `this section is ${statusPhrase(status)} on the checked date — ${notInForceAdvice(status)}`} Do NOT cite it as current law. If the matter needs it, say what it is and why it does not apply today. `,
    isDateWithheld || record.asOfApplied === false ? ASOF_NOT_APPLIED_NOTE : "",
    caveat ? `CAVEAT from the source on this record: ${caveat} — say so when you rely on it. ` : "",
    inForce ? "Cite as [verified: stattera]. " : "",
    `Text basis: ${temporalBasis ?? "unknown"} (${versionLabel ?? "current"}) — state the basis when currency matters.`,
  ].join("");
  // The text is cut to BODY_CAP, but the note is not, so the instructions survive however long the
  // section is.
  return {
    found: true,
    citation,
    catchline,
    status,
    temporalBasis,
    versionLabel,
    historyNote,
    ...(caveat && { sourceCaveat: caveat }),
    bodyText: capText(record.bodyText ?? "", BODY_CAP),
    disclaimer,
    note,
  };
}

type CorpusError = {
  code?: string;
  reason?: string;
  message?: string;
  didYouMean?: { citationKey?: string }[];
};

/**
 * Sorts a miss into three outcomes, the most definite first: material that is stated not to be
 * carried, a key with near matches, and a miss that proves nothing. An error without a code, such
 * as one from an unreadable body, counts as "no_edition_on_file" and so ends in one of the latter
 * two.
 */
function missedLookup(error: CorpusError) {
  const { code = "no_edition_on_file", reason, message, didYouMean } = error;
  if (code === "not_carried") {
    // Spreading an undefined reason adds no key, so reason appears in the result only when the
    // source gave one.
    return { found: false, code, ...(reason && { reason }), note: notCarriedNote(error, "lookup") };
  }
  // The suggestions are unchecked JSON: something other than an array counts as none, and null
  // entries or those without a citationKey are dropped. A list of one keyed entry and one {}
  // leaves one candidate.
  const candidates = (Array.isArray(didYouMean) ? didYouMean : []).filter((each) => each?.citationKey);
  if (candidates.length > 0) {
    return {
      found: false,
      code,
      candidates,
      note: `${message ?? "No exact match for that citation key."} Retry lookupStatute with one of the candidate citationKeys EXACTLY as given — they are different instruments; pick by publication, never by assuming the first.`,
    };
  }
  // The source's message, if there is one, goes in front with a blank; the warning itself stands
  // in either case.
  return {
    found: false,
    code,
    note: `${message ? `${message} ` : ""}This is COULD-NOT-VERIFY, not proof the section doesn't exist — flag [AUTHORITY NEEDED: verify manually] if you cite it anyway.`,
  };
}

/**
 * Shared by lookup and search; operation only changes the wording, so the advice for a given
 * reason is the same in both.
 */
function notCarriedNote({ message, reason }: CorpusError, operation: "lookup" | "search"): string {
  const verb = operation === "lookup" ? "look" : "search";
  // A reason that is unknown or absent falls through to the general advice at the end.
  const advice =
    reason === "vendor_exclusive"
      ? "tell the user the official text is published only by a legal research vendor (Lexis/Westlaw) — they should check it in their own subscription — and use [AUTHORITY NEEDED: …] if you must reference it."
      : reason === "in_progress"
        ? "tell the user this material is being added to the corpus now and to check back shortly, and use [AUTHORITY NEEDED: …] if you must reference it."
        : "tell the user the material isn't carried and use [AUTHORITY NEEDED: …] if you must reference it.";
  return `${message ?? "stattera does not carry this material for this jurisdiction."} This is a STATED GAP, not a ${operation} failure — do NOT hunt the open web for a substitute copy. If the message above names another corpus or section range where the text lives (e.g. a state that enacts its procedure rules as statutes), ${verb} THERE next; otherwise ${advice}`;
}

export const createSearchStatutesTool = (deps: StatuteDeps) =>
  buildTool({
    ...shared,
    name: "searchStatutes",
    userFacingName: () => "Search statutes",
    timeout: SEARCH_TIMEOUT_MS,
    prompt: () => searchStatutesPrompt(corpusSection(manifestOf(deps))),
    inputSchema: () => searchInput,
    async *call({ jurisdiction: place, query, corpus: name = "statutes", asOf: wanted }): ToolStream {
      yield searching("statutes-search");
      // With no date, or a withheld one, "-" holds its place, so the query stays the fourth piece:
      // "dc:statutes:-:notice to quit tenant". The query goes last because it is free text and may
      // hold colons.
      const { date = "-" } = effectiveAsOf(deps, name, wanted);
      const answer = await deps.probe("statutes-search", [place, name, date, query].join(":"));
      if ("error" in answer) throw new Error(answer.error);
      // Only a 404 is read for a reason. One with a code other than "not_carried" falls through to
      // the status check below and fails the call.
      const gap = answer.status === 404 ? readError(answer) : undefined;
      if (gap?.code === "not_carried") {
        const { code, reason } = gap;
        // resultsJson stays a string of JSON here too, so a reader can treat a gap and a result
        // alike.
        return { resultsJson: "[]", code, ...(reason && { reason }), note: notCarriedNote(gap, "search") };
      }
      if (answer.status !== 200) throw new Error(`Statute search returned ${answer.status}. Try simpler terms.`);
      return {
        resultsJson: reserializeJsonCapped(
          answer.body,
          BODY_CAP,
          "Statute search returned an unreadable (non-JSON) response — try again or rephrase.",
        ),
        note: "Cite anything you use as [verified: stattera] after pulling full text with lookupStatute. If nothing here supports the proposition, use [AUTHORITY NEEDED: …] — no silent supplement.",
      };
    },
  });

/**
 * The values are unknown because they are handed on to the model without being interpreted.
 */
type Holding = Record<"jurisdiction" | "corpus" | "name" | "sections" | "latestVersion" | "temporalBasis", unknown>;
type Coverage = { coverage?: Partial<Holding>[]; gaps?: unknown[]; paused?: unknown[] };

/**
 * Starts with a blank because it is appended to a finished sentence, as is PAUSED_NOTE.
 */
const GAP_NOTE =
  " `gaps` lists what is NOT carried and why: vendor_exclusive = official text only via Lexis/Westlaw (tell the user to check their own subscription); access_blocked = the publisher refuses access; in_progress = being added now; not_yet_built = not started.";
const PAUSED_NOTE =
  " `paused` holdings are still served but frozen at their last retrieval — say so when currency matters.";

/**
 * Takes probe alone: what is covered comes from the live answer, not from the manifest.
 */
export const createStatuteCoverageTool = ({ probe }: StatuteDeps) =>
  buildTool({
    ...shared,
    name: "statuteCoverage",
    userFacingName: () => "Check statute coverage",
    timeout: COVERAGE_TIMEOUT_MS,
    prompt: () => STATUTE_COVERAGE_PROMPT,
    inputSchema: () => coverageInput,
    async *call({ jurisdiction: place }): ToolStream {
      yield searching("statutes-coverage");
      const answer = await probe("statutes-coverage", place ?? "all");
      if ("error" in answer) throw new Error(answer.error);
      if (answer.status !== 200) throw new Error(`Coverage lookup returned ${answer.status}.`);
      const { coverage, gaps, paused } = readJson<Coverage>(
        answer.body,
        "Coverage lookup returned an unreadable (non-JSON) response — try again.",
      );
      const gapNote = gaps?.length ? GAP_NOTE : "";
      // An empty answer means different things: for one asked jurisdiction it says that nothing is
      // served there, but for the whole corpus it is treated as unknown, so that the model doesn't
      // conclude that nothing is covered.
      if (!coverage?.length) {
        const note = place
          ? `The corpus serves nothing for "${place}". Cite it only with [AUTHORITY NEEDED: verify manually].`
          : "Coverage came back empty — treat as unknown, not as 'nothing is covered'.";
        // When gaps is missing or empty, the spread receives undefined or 0 and adds no key.
        return { served: false, ...(gaps?.length && { gaps }), note: note + gapNote };
      }
      // Several rows may share a jurisdiction, so the Set names it once and rows without one are
      // skipped. The holdings are rebuilt field by field, so extra fields in the source's rows
      // don't reach the model.
      return {
        served: true,
        jurisdictions: [...new Set(coverage.map((row) => row.jurisdiction).filter(Boolean))],
        holdings: coverage.map(({ jurisdiction, corpus, name, sections, latestVersion, temporalBasis }) => ({
          jurisdiction,
          corpus,
          name,
          sections,
          latestVersion,
          temporalBasis,
        })),
        ...(gaps?.length && { gaps }),
        ...(paused?.length && { paused }),
        note: `This is the live list. Anything here can be pulled with lookupStatute and cited [verified: stattera] — do not disclaim it as unsupported.${gapNote}${paused?.length ? PAUSED_NOTE : ""}`,
      };
    },
  });

/** A miss whose reason can't be read is a miss without one. */
function readError({ body }: SourceAnswer): CorpusError {
  try {
    // The optional chaining covers a body that is the JSON value null, which parses without an
    // error. A body without an error field likewise gives {}.
    return (JSON.parse(body) as { error?: CorpusError } | null)?.error ?? {};
  } catch {
    return {};
  }
}

function readJson<Value>(body: string, unreadable: string): Value {
  try {
    // null becomes {}, so callers can take the value apart without a check. The type is a cast:
    // the fields may still be missing or of another kind.
    return (JSON.parse(body) ?? {}) as Value;
  } catch {
    throw new Error(unreadable);
  }
}
