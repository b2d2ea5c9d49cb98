/**
 * Which citations of a paper are handed back to be mended, and which an attorney has to look at: those not found,
 * ambiguous or misquoted, and quotations that could not be checked.
 */
import type { ReviewHit } from "../../../bridge/records";
import { unitLocator } from "../../../shared/legal/citations/plain-text";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import { isUnlocatedQuote, verifyCitationsInText } from "../../../shared/legal/verifier/verify";
import { shortenAtWord } from "../../../shared/text/cut-text";
import { reportCaught } from "../../shell/report";
import { readDraftAside } from "../citation-check/read-aside";
import { MATCH_CAP } from "./scan/placeholders";
import type { CitationItemsDeps, DeliverableChecks } from "./types";

const MAX_CITATION_ITEMS = 15;
const SNIPPET_CAP = 200;
/** A source that is silent says nothing about a citation. */
const FLAGGED = new Set<CitationVerdict["verdict"]>(["not_found", "ambiguous", "misquoted"]);

export const citationReviewItems: DeliverableChecks["citationReviewItems"] = async (units, unitKind, deps) => {
  const { assumeIrcForBareSections = false } = deps;
  // `readDraft` and `reportCaught` come after the spread, so they replace any that the caller's
  // `deps` bring along.
  const verifier = { ...deps, readDraft: readDraftAside, reportCaught };
  const verdicts = await verifyCitationsInText(units.join("\n"), verifier, { assumeIrcForBareSections });
  // The callback gets the verdicts in full, before they are filtered and cut to
  // `MAX_CITATION_ITEMS`.
  tell(deps, verdicts);
  const unitAt = unitLocator(units);
  return verdicts
    .filter((result) => FLAGGED.has(result.verdict) || isUnlocatedQuote(result))
    .slice(0, MAX_CITATION_ITEMS)
    .map((result): ReviewHit => {
      const { raw, verdict, occurrences } = result;
      const place = occurrences[0]?.start;
      // Units count from 1, and 0 stands for a citation without a known place. A citation in the
      // third unit gives index 2 and unit 3, and the snippet reads `units[2]`; with unit 0 that
      // lookup finds nothing and the snippet shows the citation itself.
      const unit = place === undefined ? 0 : unitAt(place) + 1;
      return {
        pattern: `citation_${isUnlocatedQuote(result) ? "quote_unlocated" : verdict}`,
        match: shortenAtWord(raw, MATCH_CAP),
        unit,
        unitKind,
        snippet: `${noteOn(result).replace(/\.$/, "")}: ${units[unit - 1] ?? raw}`.slice(0, SNIPPET_CAP),
      };
    });
};

function tell({ onVerdicts }: CitationItemsDeps, verdicts: CitationVerdict[]): void {
  try {
    // A callback that throws must not cost the paper its review items, so the error ends here and
    // a fixed code is reported in its place.
    onVerdicts?.(verdicts);
  } catch {
    reportCaught("citations-telemetry", "host-callback-threw");
  }
}

/**
 * The note opens the snippet, so it survives the cut at `SNIPPET_CAP`. The one on unlocated
 * quotations has 130 characters, which leaves 68 of the 200 for the unit's text after the colon
 * and space.
 */
function noteOn(result: CitationVerdict): string {
  if (isUnlocatedQuote(result)) {
    return "a quotation attributed to this authority could not be checked — fix the quotation marks or shorten the quote so it can be verified";
  }
  return result.verdict === "misquoted"
    ? "quoted text does not match the authority — fix the quotation to the source's exact words or drop the quotation marks"
    : (result.detail ?? result.verdict);
}
