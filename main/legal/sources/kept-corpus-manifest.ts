/**
 * Which legal texts the corpus serves, as the model is told. It is asked for once at each start: with another text in its
 * tools, every chat's history would have to be read, and paid for, anew.
 */
import { inTime } from "../../../shared/in-time";
import type { CitationTransport } from "../../../shared/legal/verifier/transport";
import type { ReportCaught } from "../../../shared/reports";

/** The first chat of a start waits no longer for it: what is built in has to do then. */
const LONGEST_WAIT_MS = 3000;

export function createCorpusManifest<Entry>(
  parse: (answer: unknown) => Entry[] | undefined,
  probe: CitationTransport["probe"],
  report: ReportCaught,
  longestWaitMs = LONGEST_WAIT_MS,
) {
  let first: Promise<Entry[] | undefined> | undefined;

  async function ask(): Promise<Entry[] | undefined> {
    try {
      const answer = await probe("statutes-coverage", "all");
      if ("error" in answer) throw new Error(`probe: ${answer.error}`);
      if (answer.status !== 200) throw new Error(`status ${answer.status}`);
      return parse(JSON.parse(answer.body));
    } catch (error) {
      report("corpus-manifest", error instanceof Error ? error.name : "unknown");
      return undefined;
    }
  }

  return (): Promise<Entry[] | undefined> => {
    first ??= inTime(ask(), longestWaitMs);
    return first;
  };
}
