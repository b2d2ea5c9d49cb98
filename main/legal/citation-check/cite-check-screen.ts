/** Checks the citations of a text that somebody pastes into the Cite-Check screen. */
import { channels } from "../../../bridge/channels";
import type { CitecheckResult } from "../../../bridge/records";
import { MAX_CITE_CHECK_CHARS } from "../../../shared/legal/cite-check-limit";
import { ensureLiveRuleForms } from "../../../shared/legal/verifier/laws/live-rule-forms";
import type { UnrecognizedRuleCite } from "../../../shared/legal/verifier/laws/unrecognized-rules";
import type { CitationVerdict, SourceHealthTally } from "../../../shared/legal/verifier/verdict";
import { verifyDraft } from "../../../shared/legal/verifier/verify";
import { capitalized } from "../../../shared/text/capitalized";
import { handle } from "../../shell/channels";
import { reportCaught } from "../../shell/report";
import { reportSourceHealth } from "../paper-checks/source-alerts";
import { citationTransport } from "../sources";
import { readDraftAside } from "./read-aside";
import { UNRECOGNIZED_RULE_NOTE } from "./unrecognized-court-rules";
import { openCitationCache } from "./verdict-files";

/**
 * Also the file name of these verdicts: underscore and hyphen survive the filter in the id's path,
 * so they lie in _citecheck-screen.json, apart from the matters' files.
 */
const CITECHECK_SCREEN_CACHE_ID = "_citecheck-screen";

export function registerCiteCheckHandlers(): void {
  // Opened once at registration, so successive checks on this screen share one table of verdicts.
  const cache = openCitationCache(CITECHECK_SCREEN_CACHE_ID);
  handle(channels.citecheck.verify, async (text): Promise<CitecheckResult> => {
    // Refusals are returned as values, not thrown, so the caller gets a sentence it can show.
    if (typeof text !== "string" || text.trim() === "") return { error: "Nothing to check." };
    if (text.length > MAX_CITE_CHECK_CHARS) {
      return { error: `Over the ${MAX_CITE_CHECK_CHARS / 1000}k-character limit — check a section at a time.` };
    }
    const onSourceHealth = (tally: SourceHealthTally) => reportSourceHealth(tally, "citecheck-screen");
    // Awaited before the reading, because readDraftAside hands its thread the rule forms learned
    // by that moment.
    await ensureLiveRuleForms(citationTransport, reportCaught);
    const reading = await readDraftAside(text, {});
    const verdicts = await verifyDraft(reading, {
      transport: citationTransport,
      cache,
      onSourceHealth,
      reportCaught,
    });
    // Verdicts come first and unread rules after them, not in the order of the text; each carries
    // its own place in occurrences.
    return { results: [...verdicts, ...reading.unrecognizedRules.map(unreadRule)] };
  });
}

/** Left out of the list it would pass for checked. */
function unreadRule({ raw, start, end }: UnrecognizedRuleCite): CitationVerdict {
  // The note begins in lower case because elsewhere it stands inside a snippet; here it becomes a
  // sentence of its own.
  const detail = `${capitalized(UNRECOGNIZED_RULE_NOTE)}.`;
  return { kind: "court_rule", raw, verdict: "unverifiable", source: "none", detail, occurrences: [{ start, end }] };
}
