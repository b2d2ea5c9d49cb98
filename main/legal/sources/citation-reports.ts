/** What the checks of citations tell the backend on the side. Nobody waits for it, and a failure changes nothing. */
import type { ConvexHttpClient } from "convex/browser";
import { makeFunctionReference } from "convex/server";
import { toPublishedChecks } from "../../../shared/legal/verifier/published-checks";
import type { CitationVerdict } from "../../../shared/legal/verifier/verdict";
import type { ReportError } from "../../../shared/reports";
import type { StatuteCheckCount } from "../citation-check/verify-tool";

/**
 * Both kinds of report go through `send`, and their callers get nothing back to wait for.
 */
export function createCitationReports({
  getAccessToken,
  newBackendClient,
  buildTag,
  reportError,
}: {
  getAccessToken: () => string | null | undefined;
  newBackendClient: () => Pick<ConvexHttpClient, "setAuth" | "mutation">;
  buildTag: () => string;
  reportError: ReportError;
}) {
  /** Files whose checks the backend may hold; a file that has none left must not keep its old ones. */
  const published = new Set<string>();

  // Catches what the client throws or rejects with and hands it to `reportError`, which is why
  // callers can drop the promise with `void`. Without a token the report is lost, neither queued
  // nor reported.
  const send = async (area: string, name: string, args: Record<string, unknown>): Promise<void> => {
    const token = getAccessToken();
    if (!token) return;
    try {
      const client = newBackendClient();
      client.setAuth(token);
      await client.mutation(makeFunctionReference<"mutation">(name), args);
    } catch (error) {
      reportError(area, error);
    }
  };

  return {
    withStatuteTelemetry: <Deps extends object>(deps: Deps, matterId: string) => ({
      ...deps,
      // Stands after the spread, so it replaces a recorder of the same name in `deps`.
      recordStatuteChecks: (counts: StatuteCheckCount[]) =>
        void send("citation-telemetry", "citationStats:recordStatuteChecks", { matterId, counts }),
      recordUnresolved: (patterns: string[]) =>
        void send("citation-telemetry", "citationStats:recordUnresolvedCitations", { matterId, patterns }),
    }),

    publishCorpusCiteChecks: (
      matterId: string,
      filename: string,
      verdicts: readonly CitationVerdict[],
      asOf?: string,
    ): void => {
      const cites = toPublishedChecks(verdicts);
      // The pair is written as JSON so that a separator inside a name can't make two files look
      // like one.
      const file = JSON.stringify([matterId, filename]);
      // An empty list goes out only for a file sent earlier in this process, where it replaces
      // what the backend holds.
      if (cites.length === 0 && !published.has(file)) return;
      // Marked before the answer is known: a send that seems to fail may still have arrived.
      published.add(file);
      const failing = cites.filter(({ verdict }) => verdict === "misquoted" || verdict === "not_found").length;
      console.log(`[citecheck] ${buildTag()} — ${cites.length} cite(s), ${failing} failing`);
      void send("citecheck-publish", "corpusCiteChecks:upsertForFile", {
        matterId,
        filename,
        ...(asOf && { asOf }),
        cites,
      });
    },
  };
}
