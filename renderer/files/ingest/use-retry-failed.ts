/** Has documents that could not be read tried again, up to a limit with each press. */
import { useMutation } from "convex/react";
import { useState } from "react";
import { api as backend } from "../../../backend/_generated/api";
import { errName, reportCaught } from "../../kit";
import type { IngestDocument } from "./reading-progress";
import { runBatch } from "./run-batch";

/**
 * With 120 failed documents, one press takes the first 50 and leaves 70 for later ones.
 */
const RETRY_BATCH_MAX = 50;

export function useRetryFailed() {
  const retryExtraction = useMutation(backend.documents.retryExtraction);
  const [retried, setRetried] = useState<{ done: number; total: number }>();
  const [error, setError] = useState<string>();
  const retry = async (documents: readonly IngestDocument[]) => {
    const targets = documents.slice(0, RETRY_BATCH_MAX);
    // Set before the first call, so the button is disabled and shows the total at once.
    setRetried({ done: 0, total: targets.length });
    setError(undefined);
    // Needs no try, because runBatch catches each failed call and returns the count. Documents
    // with "needs_ocr" are sent with forceOcr, the others without it.
    const { failed } = await runBatch(
      targets,
      ({ _id, status }) =>
        retryExtraction({ documentId: _id, ...(status === "needs_ocr" && { forceOcr: true as const }) }),
      {
        // Also called after a failed item, so done reaches total either way.
        onProgress: (done, total) => setRetried({ done, total }),
        onError: (failure, { _id }) => reportCaught("ingest-retry", errName(failure), { documentId: _id }),
      },
    );
    // Frees the button again, whether or not some documents failed.
    setRetried(undefined);
    if (failed > 0) setError(`Couldn't restart ${failed} of ${targets.length} — try again.`);
  };
  return { retried, error, retry };
}
