/*
 * Shows how a draft's citations fared as one chip that calls back on click, and draws nothing
 * while no citation is counted.
 */
import type { DocumentId } from "../document-record";
import { RECHECK_TEXT } from "./citation-summary";
import { ReportChip } from "./report-chip";
import { useCitationSummary } from "./use-citation-summary";

/** How a draft's citations fared, in one line under its card. */
export function CitationSummaryChip({ documentId, onOpen }: { documentId: DocumentId; onOpen: () => void }) {
  const { summary, recheck } = useCitationSummary(documentId);
  if (!summary.visible) return null;
  const isCurrent = recheck === "current";
  // A running check is grey and busy and an outdated one amber, so an old green never shows.
  const tone = isCurrent ? summary.tone : recheck === "stale" ? "amber" : "grey";
  return (
    <ReportChip tone={tone} busy={recheck === "checking"} onClick={onOpen}>
      Citations: {isCurrent ? summary.label : RECHECK_TEXT[recheck]}
    </ReportChip>
  );
}
