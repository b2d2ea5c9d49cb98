/** How a draft's citations fare at this moment, and whether that was found out of its words as they stand. */
import { useQuery } from "convex/react";
import { useEffect, useMemo, useState } from "react";
import { api } from "../../../backend/_generated/api";
import type { DocumentId } from "../document-record";
import { awaitedSince, onlyFindings, RECHECK_PATIENCE_MS, recheckState, summarizeCitations } from "./citation-summary";
import { useDocQuality } from "./use-doc-quality";

export function useCitationSummary(documentId: DocumentId) {
  const report = useQuery(api.citationReport.getForDocument, { documentId });
  const corpus = useQuery(api.corpusCiteChecks.getForDocument, { documentId });
  // The file is checked in one go, its form and its citations.
  const checked = useDocQuality(documentId);
  // Either half alone would say "all verified", or "not checked", for the moment until the other has loaded.
  const isLoaded = report !== undefined && corpus !== undefined;
  const summary = useMemo(
    () => (isLoaded ? summarizeCitations(report, corpus) : summarizeCitations(undefined, undefined)),
    [report, corpus, isLoaded],
  );
  const since = isLoaded ? awaitedSince(report, corpus) : undefined;
  useRedrawAt(since === undefined ? undefined : since + RECHECK_PATIENCE_MS);
  const recheck = recheckState(since);
  if (recheck !== "current" || !checked?.isEditedSince) return { report, corpus, summary, recheck };
  // Whoever mends what was found still needs the findings.
  if (!summary.allClear) return { report, corpus, summary: onlyFindings(summary), recheck };
  return { report, corpus, summary, recheck: "edited" as const };
}

/** Nothing else would tell the screen that a check takes too long. */
function useRedrawAt(time: number | undefined): void {
  const [, redraw] = useState(0);
  useEffect(() => {
    if (time === undefined || time <= Date.now()) return;
    const timer = setTimeout(() => redraw((count) => count + 1), time - Date.now());
    return () => clearTimeout(timer);
  }, [time]);
}
