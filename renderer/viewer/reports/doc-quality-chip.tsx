/** The verdict on a draft's layout in a few words; what the checks flagged can be reviewed from here. */
import { useState } from "react";
import { lazyPart } from "../../platform/pages";
import type { DocumentId } from "../document-record";
import { qualityChip, reviewOf } from "./doc-quality";
import { ReportChip } from "./report-chip";
import { useDocQuality } from "./use-doc-quality";

const DocQualityReviewModal = lazyPart(() => import("./doc-quality-review-modal"), "DocQualityReviewModal");

type DocQualityChipProps = {
  documentId: DocumentId;
  /** Opens the document; without it the chip opens the review of what was flagged. */
  onOpen?: () => void;
  filename?: string;
};

export function DocQualityChip({ documentId, onOpen, filename }: DocQualityChipProps) {
  const quality = useDocQuality(documentId);
  const [isReviewing, setIsReviewing] = useState(false);
  if (quality === undefined) return null;
  const chip = qualityChip(quality);
  const canReview = !onOpen && chip.isOpen && filename !== undefined;
  const hasVerdict = chip.tone !== "grey";
  return (
    <>
      <ReportChip
        tone={chip.tone}
        busy={chip.busy}
        short={chip.short}
        tip={canReview ? "Automatic formatting checks flagged this document — click to review and decide." : chip.tip}
        onClick={canReview ? () => setIsReviewing(true) : hasVerdict ? onOpen : undefined}
      >
        {chip.text}
      </ReportChip>
      {isReviewing && quality && filename !== undefined && (
        <DocQualityReviewModal
          documentId={documentId}
          matterId={quality.matterId}
          filename={filename}
          {...reviewOf(quality)}
          onClose={() => setIsReviewing(false)}
        />
      )}
    </>
  );
}
