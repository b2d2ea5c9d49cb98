/**
 * Which court rules, cases known only by a Westlaw or Lexis number, and quotations could not be verified in a paper,
 * so that a person looks at them before it is filed.
 */
import type { ReviewHit } from "../../../bridge/records";
import type { ParsedCitation } from "../../../shared/legal/citations/citation";
import { unitLocator } from "../../../shared/legal/citations/plain-text";
import { ensureLiveRuleForms } from "../../../shared/legal/verifier/laws/live-rule-forms";
import { QUOTE_UNCHECKED_DETAIL } from "../../../shared/legal/verifier/laws/statute-verdicts";
import {
  findUnrecognizedRuleCitations,
  type UnrecognizedRuleCite,
} from "../../../shared/legal/verifier/laws/unrecognized-rules";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { isDatabaseCite, isQuoteUnchecked, verifyDraft } from "../../../shared/legal/verifier/verify";
import type { CitationVerifierDeps } from "../../../shared/legal/verifier/verify-run";
import { reportCaught } from "../../shell/report";
import { readDraftAside } from "./read-aside";

/**
 * Counted after sorting by place, so the earliest findings in the paper are the ones kept.
 */
const MAX_ITEMS = 15;
const MATCH_CHARS = 120;
const SNIPPET_CHARS = 200;

/**
 * Used twice: as the note of a review item below, and as the detail of an unverifiable verdict on
 * the Cite-Check screen.
 */
export const UNRECOGNIZED_RULE_NOTE =
  'court-rule citation in a form the checker does not recognize, so it was NOT verified — write it in the court\'s standard form (e.g. "Del. Ch. Ct. R. 173(a)", "Fed. R. Civ. P. 56(a)") so it can be checked, or confirm it by hand';
const DATABASE_CITE_NOTE =
  "case cited only by a Westlaw/Lexis number, which cannot be checked here — NOT verified; confirm it in Westlaw or Lexis before filing";
const QUOTE_UNCHECKED_NOTE =
  "the cited section exists, but the quotation attributed to it was NOT compared with its text — check the quoted words against the official text";

type ReviewOptions = {
  /** Also the rules that are wrong, not only those that could not be confirmed. */
  includeFailing?: boolean;
  /** The citations of the text, where they are known already. */
  parsed?: readonly ParsedCitation[];
};

/** `results` are the verdicts for the units joined by line feeds. */
export function courtRuleReviewItems(
  units: readonly string[],
  unitKind: ReviewHit["unitKind"],
  results: readonly CitationVerdict[],
  { includeFailing = false, parsed }: ReviewOptions = {},
): ReviewHit[] {
  // Joined by line feeds like the text behind the results, so that the places of both lists count
  // from the same start.
  const unrecognized = findUnrecognizedRuleCitations(units.join("\n"), parsed);
  // Without isForAssistant the snippets show the text of the unit and are cut to length.
  return reviewItems(units, unitKind, results, unrecognized, { includeFailing });
}

/** Checks a document's court rules, and only those. Fails when that can't be done. */
export async function courtRuleGateFindings(
  units: readonly string[],
  unitKind: ReviewHit["unitKind"],
  deps: CitationVerifierDeps,
): Promise<ReviewHit[]> {
  // Has to come before the reading, which takes along the rule forms known by then.
  await ensureLiveRuleForms(deps.transport, reportCaught);
  const reading = await readDraftAside(units.join("\n"), { onlyKinds: new Set(["court_rule"]) });
  const results = await verifyDraft(reading, deps);
  // The gate also reports rules that are ambiguous, not found or misquoted. The const assertion
  // keeps the literal type true, which the parameter asks for; a plain boolean would not compile.
  const options = { includeFailing: true, isForAssistant: true as const };
  return reviewItems(units, unitKind, results, reading.unrecognizedRules, options);
}

/**
 * Merges three lists into one in the order of the paper: court rules that did not verify, rules in
 * unknown forms, and citations that could not be fully checked. Places are offsets into the units
 * joined by line feeds, and they serve for sorting and for finding the unit; the hits returned no
 * longer carry them.
 */
function reviewItems(
  units: readonly string[],
  unitKind: ReviewHit["unitKind"],
  results: readonly CitationVerdict[],
  unrecognized: readonly UnrecognizedRuleCite[],
  { includeFailing, isForAssistant }: { includeFailing: boolean; isForAssistant?: true },
): ReviewHit[] {
  const unitAt = unitLocator(units);
  const item = (pattern: string, match: string, place: number, note: string) => {
    // Units count from 1, and 0 means that the place is unknown. For 0 the lookup below asks for
    // index -1, finds nothing and falls back to the citation itself.
    const unit = place < 0 ? 0 : unitAt(place) + 1;
    return {
      place,
      hit: {
        pattern,
        match: match.slice(0, MATCH_CHARS),
        unit,
        unitKind,
        // The assistant is told no place, so that it needs the citation, and the whole note.
        snippet: isForAssistant ? `${match} — ${note}` : `${note}: ${units[unit - 1] ?? match}`.slice(0, SNIPPET_CHARS),
      },
    };
  };
  // A verdict without occurrences gets -1 and so sorts before everything that has a place.
  const placeOf = ({ occurrences }: CitationVerdict) => occurrences[0]?.start ?? -1;

  // A rule whose quotation went unchecked stays in this list only if its source failed, because
  // then the note must say that the source did not answer. The filter of the unchecked list is the
  // reverse, which keeps the same result from being told twice as a quotation and as a rule.
  const rules = results
    .filter(({ kind, verdict }) => kind === "court_rule" && verdict !== "verified")
    // Told as a quotation below.
    .filter((result) => !isQuoteUnchecked(result) || result.sourceFailure)
    .filter(({ verdict }) => includeFailing || verdict === "unverifiable")
    .map((result) => {
      const { raw, verdict, pinpoints, pinpointsMissing } = result;
      // The subdivision that is missing from the rule says more than the first one cited, so it
      // goes first. With raw "Fed. R. Civ. P. 56" and pinpoint "(a)" the match reads "Fed. R. Civ.
      // P. 56(a)"; a pinpoint already in raw is not added again, and the empty string counts as
      // contained.
      const pinpoint = pinpointsMissing?.[0] ?? pinpoints?.[0] ?? "";
      // A not_found verdict, for example, gives the pattern court_rule_not_found.
      const pattern = verdict === "unverifiable" ? "court_rule_unverified" : `court_rule_${verdict}`;
      return item(pattern, raw.includes(pinpoint) ? raw : raw + pinpoint, placeOf(result), courtRuleNote(result));
    });
  const unknownForms = unrecognized.map(({ raw, start }) =>
    item("court_rule_unrecognized", raw, start, UNRECOGNIZED_RULE_NOTE),
  );
  // Goes over the results of every kind, not only court rules, and regardless of includeFailing.
  const unchecked = results.flatMap((result) => {
    if (result.verdict === "unverifiable" && isDatabaseCite(result)) {
      return [item("citation_database_unverified", result.raw, placeOf(result), DATABASE_CITE_NOTE)];
    }
    return isQuoteUnchecked(result) && !result.sourceFailure
      ? [item("citation_quote_unchecked", result.raw, placeOf(result), quoteNote(result))]
      : [];
  });
  // Sorting must come before the cut, or late rules would push out early citations of the other
  // two lists. At equal places the order of the three lists stands, since the sort is stable.
  return [...rules, ...unknownForms, ...unchecked]
    .sort((a, b) => a.place - b.place)
    .slice(0, MAX_ITEMS)
    .map(({ hit }) => hit);
}

/** The verdict names the quotation, where it isn't that the section's text can't be had. */
const quoteNote = ({ detail }: CitationVerdict) =>
  detail && detail !== QUOTE_UNCHECKED_DETAIL ? detail : QUOTE_UNCHECKED_NOTE;

/**
 * Words the reason for one court rule. Verified results never get here, as the caller filters them
 * out.
 */
function courtRuleNote({ verdict, detail, sourceFailure, coverageMiss }: CitationVerdict): string {
  switch (verdict) {
    case "unverifiable":
      // Asked before coverageMiss: a source that did not answer says nothing about whether the
      // rule exists.
      if (sourceFailure) {
        return `court rule NOT checked — the rules source did not answer (${sourceFailure}); confirm it against the court's current rules before filing, or mark it [AUTHORITY NEEDED: verify manually]`;
      }
      return coverageMiss
        ? `court rule not confirmed against the current rules — ${detail ?? "no current rule found under this number"}`
        : `court rule not confirmed — ${detail ?? "could not be checked"}`;
    case "ambiguous":
      return detail ?? "court rule needs confirmation against the current rules";
    case "not_found":
      return detail ?? "court rule not found";
    // The detail is passed over here, so the reader gets the same instruction for each misquoted
    // rule.
    case "misquoted":
      return "quoted text does not match the current rule — fix the quotation to the rule's exact words or drop the quotation marks";
    default:
      return detail ?? verdict;
  }
}
