/** Checks the citations of a text that somebody pastes into the Cite-Check screen. */
import { channels } from "../../../bridge/channels";
import type { CitecheckResult } from "../../../bridge/records";
import type { SourceHealthTally } from "../../../shared/legal/verifier/verdict";
import { verifyCitationsInText } from "../../../shared/legal/verifier/verify";
import { handle } from "../../shell/channels";
import { reportCaught } from "../../shell/report";
import { reportSourceHealth } from "../paper-checks/source-alerts";
import { citationTransport } from "../sources";
import { openCitationCache } from "./verdict-files";

const MAX_TEXT_CHARS = 60_000;
const CITECHECK_SCREEN_CACHE_ID = "_citecheck-screen";

export function registerCiteCheckHandlers(): void {
  const cache = openCitationCache(CITECHECK_SCREEN_CACHE_ID);
  handle(channels.citecheck.verify, async (text): Promise<CitecheckResult> => {
    if (typeof text !== "string" || text.trim() === "") return { error: "Nothing to check." };
    if (text.length > MAX_TEXT_CHARS) {
      return { error: `Over the ${MAX_TEXT_CHARS / 1000}k-character limit — check a section at a time.` };
    }
    const onSourceHealth = (tally: SourceHealthTally) => reportSourceHealth(tally, "citecheck-screen");
    return {
      results: await verifyCitationsInText(text, { transport: citationTransport, cache, onSourceHealth, reportCaught }),
    };
  });
}
